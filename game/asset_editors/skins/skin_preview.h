#pragma once

#include "core/text/text.h"
#include "game/asset_editors/skins/preview_settings.h"
#include "game/cameras/editor_camera.h"
#include "game/menus/scene/profile_scene.h"

class CGameSkinnedMobils;
class CSceneHelperDrawer;
class CSceneToyCharacter;
class CSceneVehicle;
struct SSceneHelperDrawSet;

// Shows a vehicle or a character in a skin. The model stands on a turntable, or the user moves the camera around it.
class CSkinPreview {
public:
    CSkinPreview(CGameSkinnedMobils& mobilFactory, const SMenuSceneContext& context, CControlContainer* card);
    ~CSkinPreview();
    CSkinPreview(const CSkinPreview&) = delete;

    void Clear(); // removes the shown object, and unused skinned models from the cache
    void Show(CGameCtnObjectInfo& info, CSystemPackDesc* skin);
    void AimCameraAtModel();
    bool OnInputEvent(const SInputValue& event);
    void Update(u32 timeMs, const CFastStringInt& help);
    // Sends an event, such as a gesture, to the shown character in the next `Update`.
    void PostCharacterEvent(u32 type) { m_CharacterEvents.push_back(type); }

    CScene3d* GetScene() const { return m_Scene.GetScene(); }
    CSceneVehicle* GetVehicle() const;        // null if a character or nothing is shown
    CSceneToyCharacter* GetCharacter() const; // null if a vehicle or nothing is shown
    u32 GetLodCount() const;                  // returns the number of levels of detail, or 0 if there is only one
    CFastStringInt GetText() const;           // figures about the model, for artists; empty without `Settings.Debug`

    SGameSkinChooserPreview Settings;

private:
    void RemoveMobil();
    CPlugSolid2Model* GetModel() const;
    void Pose(u32 timeMs, float period);
    void SendCharacterEvents(u32 timeMs);
    void ResetToReferencePose() const;
    void DrawArtistAids(const SSceneHelperDrawSet& set) const;
    void DrawHelpers(const SSceneHelperDrawSet& set) const;

    CGameSkinnedMobils& m_MobilFactory;
    CGameCtnMenuProfileScene m_Scene;
    const CMwNodRef<CGameScene> m_OwnGameScene;
    const CMwNodRef<CGameControlCameraEditorOrbital> m_Camera = new CGameControlCameraEditorOrbital;
    CGameCtnMenuProfileScene::SCameraSettings m_CameraSettings;
    GmIso4 m_Place; // where the model stands, without the turntable
    std::unique_ptr<CSceneHelperDrawer> m_InScene, m_OverPicture;
    std::vector<u32> m_CharacterEvents;
    u32 m_LastTime = 0;
};
