#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "core/text/text.h"

class CGameCtnApp;
class CGameCtnMenuProfileScene;
class CGameCtnPainterSetting;
class CHmsPaintDevice;
class CHmsSolidVisCst_BoBody;
class CHmsSolidVisCst_Dynamic;
class CSystemPackDesc;
enum class EHmsVisKind : u32;

// The model that is painted, in its surroundings, and the cameras that look at it: the player's, and one for the icon
// of the skin.
class CPaintScene {
public:
    CPaintScene(CGameCtnApp& app, CHmsPaintDevice& device, CGameCtnPainterSetting& setting,
                const CGameCtnArticle& article);
    CPaintScene(const CPaintScene&) = delete;
    ~CPaintScene();

    // Call this once. Returns false if the skin cannot be painted.
    bool Load(CGameCtnArticle& article, CSystemPackDesc& skin);
    void Update(u32 timeMs, float period); // called in each frame

    CSceneCamera& GetCamera() const;
    CSceneCamera& GetIconCamera() const { return *m_IconCamera; }
    CHmsSolidVisCst_BoBody* GetCharacterConstants() const; // the shader constants of a character; null for other models

    const CMwNodRef<CSceneMobil> Mobil;
    CMwNodRef<CPlugBitmap> OriginalTexture; // the texture of the skin, as `Load` has found it
    GmVec2 EnergyAndTeamHue{ -1, -1 };      // x: the SPlugTeamHues::Energy of a character, y: its Team; -1: unknown
    const CMwNodRef<CGameControlCameraOrbital3d> Orbit;

private:
    void SetUpCameras(bool drawsOnlyAboveControls, float controlsTop);
    CMwNodRef<CPlugSolid> BuildSolidOf(CSceneMobil& wearer);
    void LookAt(const GmVec3& point);

    CGameCtnApp& m_App;
    CHmsPaintDevice& m_Device;
    const std::unique_ptr<CGameCtnMenuProfileScene> m_Surroundings;
    const CMwNodRef<CGameScene> m_Scene;
    const CMwNodRef<CGameCamera> m_Camera;
    const CMwNodRef<CSceneCamera> m_IconCamera;
    const CMwNodRef<CGameMobil> m_GameMobil;
    CMwNodRef<CPlugSolid2Model> m_Model; // the shown model; the destructor releases it in the zone of the scene
    EHmsVisKind m_Kind = {};
    std::unique_ptr<CHmsSolidVisCst_Dynamic> m_Constants; // the values with which the device draws the model
};

// Loads the image `name` of the skin. Returns null if the skin has no such image.
CMwNodRef<CPlugFileImg> LoadSkinImage(CSystemPackDesc& skin, const CFastString& name);
