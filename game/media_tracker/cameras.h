#pragma once

#include "control/style/simi2.h"
#include "core/nod_link.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/key_controls.h"

class CGameCtnMediaBlock;
class CGameCtnMediaBlockCameraGame;
class CGameCtnZizuzUzeveda;
struct SEditorHelperDrawContext;

// The cameras through which the editor of cut scenes shows a clip: the clip's own ones, or a free one. With mouse and
// keys the user moves the free camera, the selected key of a camera, or a text or an image on the screen.
class CTrackerCameras : SCameraKeyPlayers {
public:
    explicit CTrackerCameras(CGameCtnZizuzUzeveda& editor);

    void Start(const SCameraOrbital& view); // called when the editor opens
    void Update(const SEditorHelperDrawContext& context);
    void ShowView(); // shows the camera's view; to be called after the clip has moved on
    bool PassToTextOrImage(const SInputValue& event);
    bool OnInputEvent(const SInputValue& event);

    void ChangeSpeed(s32 by);
    // changes the selected key of a camera by `change`, such as NextTarget; does nothing if no such key is selected
    void ChangeCameraKey(void (CGameCtnEdControlCam::*change)());
    void ResetAngle(void (CGameCtnEdControlCam::*ofKey)(), float SCameraFreeKey::*ofFreeCamera);
    void SetKeysToFreeView(CGameCtnMediaBlock& block) const; // gives the free camera's view to the keys of a new camera
    bool IsFree() const;
    // shows the clip through the free camera, which takes over the present view if Ctrl is held
    void SwitchToFreeCamera();

    CMwNodRef<CGameControlCameraFree> ControlCamFree;

private:
    s32 GetNextPlayer(s32 index) const override;
    s32 GetPreviousPlayer(s32 index) const override;
    bool GetMobilLocation(s32 index, GmIso4* location) const override;

    void UpdateTextOrImage();
    void SyncFreeCameraBlock();

    CGameCtnZizuzUzeveda& m_Editor;
    const CMwNodRef<CGameCtnEdControlCamCustom> m_Custom = new CGameCtnEdControlCamCustom;
    const CMwNodRef<CGameCtnEdControlCamPath> m_Path = new CGameCtnEdControlCamPath;
    const CMwNodRef<CControlSimi2> m_TextOrImageControl = new CControlSimi2;
    CControlSimi2::SSimilarity m_TextOrImagePlace;
    bool m_CanMoveTextOrImage = false;
    CMwNodLink<CGameCtnMediaBlockCameraGame> m_FreeCameraBlock; // the block that shows the view of the free camera
    float m_SyncedClipTime = 0;
};
