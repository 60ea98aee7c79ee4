#pragma once

#include "control/style/simi2.h"
#include "core/nod_link.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/key_controls.h"

class CGameCtnMediaBlock;
class CGameCtnMediaBlockCameraGame;
class CGameCtnZizuzUzeveda;
struct SEditorHelperDrawContext;

// Through what the editor of cut scenes shows them: the clip's own cameras, or a free one. With mouse and keys its user
// flies that, the selected key of a camera, or a text on the screen.
class CTrackerCameras : SCameraKeyOwner {
public:
    explicit CTrackerCameras(CGameCtnZizuzUzeveda& editor);

    void Start(const SCameraOrbital& view); // with the editor
    void Update(const SEditorHelperDrawContext& context);
    void Show(); // the view, once the clip has moved on
    bool OfferToText(const SInputValue& event);
    bool OnInputEvent(const SInputValue& event);

    void ChangeSpeed(s32 by);
    void ForEachKeyControl(void (CGameCtnEdControlCam::*change)()); // of those that are in use
    void ResetAngle(void (CGameCtnEdControlCam::*ofKey)(), float SCameraFreeKey::*ofFreeCamera);
    void GiveFreeView(CGameCtnMediaBlock& block) const; // to the keys of a new camera
    bool IsFree() const;
    void StartFree(); // from what is seen while control is held

    CMwNodRef<CGameControlCameraFree> ControlCamFree;

private:
    s32 GetNextMobil(s32 index) const override;
    s32 GetPreviousMobil(s32 index) const override;
    bool GetMobilLocation(s32 index, GmIso4* location) const override;

    void UpdateText();
    void FollowFreeBlock();

    CGameCtnZizuzUzeveda& m_Editor;
    const CMwNodRef<CGameCtnEdControlCamCustom> m_Custom = new CGameCtnEdControlCamCustom;
    const CMwNodRef<CGameCtnEdControlCamPath> m_Path = new CGameCtnEdControlCamPath;
    const CMwNodRef<CControlSimi2> m_TextControl = new CControlSimi2;
    CControlSimi2::SSimilarity m_TextPlace;
    bool m_IsTextHeld = false;
    CMwNodLink<CGameCtnMediaBlockCameraGame> m_FreeBlock; // which shows what this free camera does
    float m_FreeBlockTime = 0;
};
