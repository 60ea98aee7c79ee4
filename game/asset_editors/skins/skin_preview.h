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

// Shows a vehicle or a character in a skin. It stands on a turntable, or the user goes round it.
class CSkinPreview {
public:
    CSkinPreview(CGameSkinnedMobils& mobils, const SMenuSceneContext& context, CControlContainer* card);
    ~CSkinPreview();
    CSkinPreview(const CSkinPreview&) = delete;

    void Clear(); // lets go of all files, too
    void Show(CGameCtnObjectInfo& info, CSystemPackDesc* skin);
    void ResetCamera();
    bool OnInputEvent(const SInputValue& event);
    void Update(u32 timeMs, const CFastStringInt& help);
    void PostEvent(u32 type) { m_Events.push_back(type); } // happens to the character

    CScene3d* GetScene() const { return m_Scene.GetScene(); }
    CSceneVehicle* GetVehicle() const;        // null: a character,
    CSceneToyCharacter* GetCharacter() const; // or nothing
    u32 GetLodCount() const;                  // of a character; 0: it has one form only
    CFastStringInt GetText() const;           // what is shown, for artists

    SGameSkinChooserPreview Settings;

private:
    void TakeAway();
    CPlugSolid2Model* GetModel() const;
    void Pose(u32 timeMs, float period);
    void PostEvents(u32 timeMs);
    void TakeReferencePose() const;
    void Draw(const SSceneHelperDrawSet& set) const;
    void DrawHelpers(const SSceneHelperDrawSet& set) const;

    CGameSkinnedMobils& m_Mobils;
    CGameCtnMenuProfileScene m_Scene;
    const CMwNodRef<CGameScene> m_GameScene;
    const CMwNodRef<CGameControlCameraEditorOrbital> m_Camera = new CGameControlCameraEditorOrbital;
    CGameCtnMenuProfileScene::SStand m_Stand;
    GmIso4 m_Place; // where it is before it is turned
    std::unique_ptr<CSceneHelperDrawer> m_InScene, m_OverPicture;
    std::vector<u32> m_Events;
    u32 m_LastTime = 0;
};
