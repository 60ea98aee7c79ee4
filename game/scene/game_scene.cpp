#include "game/scene/game_scene.h"

#include "game/map/document/challenge.h"
#include "game/scene/stage/map_stage.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "scene/bullets/mgr_bullet_vis.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/map_coloring.h"
#include "scene/mobil_owner.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/listener.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "system/engine.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameScene) = {
    .ClassId = 0x03018000,
    .Members = {
        NODE(GameMobils, CGameMobil, .Access = kRead),
        NODE(Scene, CScene3d, .Access = kRead),
        NODE(EnvironmentManager, CGameEnvironmentManager),
        NODE(Hud3d, CGameHud3d),
        NODE(MarksMobil, CSceneMobil),
        NODE(ChallengeDecals_Models, CPlugDecalModel),
    },
};
// clang-format on

CGameScene::~CGameScene()
{
    Stage = nullptr; // ended first, because it uses the other members
    // other code may still hold the mobils, which are in no list any more
    for (const CMwNodRef<CGameMobil>& mobil : GameMobils) mobil->m_ListIndex = kNoPlace;
}

void CGameScene::Setup(CScene3d* scene, const CMwNodLink<CGameCamera>& camera, const CMwNodLink<CHmsViewport>& viewport)
{
    Scene = scene;
    m_Camera = camera;
    m_Viewport = viewport;
}

bool CGameScene::IsRegistered(const CGameMobil& mobil) const
{
    return mobil.m_ListIndex < GameMobils.size() && GameMobils[mobil.m_ListIndex].Get() == &mobil;
}

void CGameScene::AddGameMobil(CGameMobil& mobil, const GmIso4& location)
{
    if (mobil.m_ListIndex != kNoPlace) return;
    SetListed(GameMobils, mobil, &CGameMobil::m_ListIndex, true);
    mobil.GameMobilId = m_NextMobilId++;
    if (!Scene || !mobil.SceneMobil) return;
    Scene->AddObject(*mobil.SceneMobil, { location });
    if (CPlugTree* const tree = mobil.SceneMobil->GetTree(); tree && OnTreeAdded) OnTreeAdded(*tree);
    mobil.SceneMobil->SetLocation(location); // also moves the physics of cars, and the visuals of cars and characters
}

void CGameScene::RemoveGameMobil(CGameMobil& mobil)
{
    if (!IsRegistered(mobil)) return;
    const CMwNodRef<CGameMobil> held = &mobil;
    SetListed(GameMobils, mobil, &CGameMobil::m_ListIndex, false);
    // The mobil may still be in a scene that was `Scene` before.
    if (mobil.SceneMobil) mobil.SceneMobil->RemoveFromScene();
}

CGameMobil* CGameScene::FindGameMobil(u32 id) const
{
    if (id == 0xFFFFFFFF) return nullptr;
    const auto found = std::ranges::find(GameMobils, id, [](const auto& mobil) { return mobil->GameMobilId; });
    return found == GameMobils.end() ? nullptr : found->Get();
}

CSceneMobil* CGameScene::FindSceneMobil(u32 id) const
{
    const CGameMobil* const mobil = FindGameMobil(id);
    return mobil ? mobil->SceneMobil.Get() : nullptr;
}

template <class T> T* CGameScene::GetManager() const { return Scene ? Scene->GetManager<T>() : nullptr; }

CHmsCollZone* CGameScene::GetMgrCollision() const
{
    return Scene && Scene->ScenePhy ? Scene->ScenePhy->MgrCollision.Get() : nullptr;
}

CSceneMgrCharVis* CGameScene::GetMgrCharVis() const
{
    auto* const manager = GetManager<CSceneMgrCharVis>();
    if (manager) manager->LodMaxVert = 0;
    return manager;
}

CHmsZone* CGameScene::GetZone() const { return Scene ? Scene->GetDefaultZone() : nullptr; }

void CGameScene::BeginFrame(u32 timeMs, float period)
{
    if (!Scene) return;
    Scene->BeginFrame(timeMs, period);
    if (auto* const coloring = GetManager<CSceneMgrMapColoring>()) coloring->AssignHuesToBases();
}

void CGameScene::UpdateManagers()
{
    if (Scene) Scene->UpdateSim();
}

// Tells each camera's listener whose sounds to prefer: those of the mobil that the camera follows. If the camera
// follows no mobil, all sounds count alike.
static void TellEars(const CGameScene& game, std::span<const SScreenView> entries)
{
    for (const CMwNodRef<CSceneCamera>& camera : game.GetScene()->Cameras) {
        const SScreenView* const entry = FindViewOfCamera(entries, *camera);
        if (camera->Listener)
            camera->Listener->GetHmsListener().AudioGroupIdOfInterrest =
                GetAudioGroup(entry ? game.FindSceneMobil(entry->FollowedMobilId) : nullptr);
    }
}

// Hides the mobil out of which the only screen looks. With several screens nothing is hidden, because the others show
// the same scene and need to see the mobil.
static void HideSeer(const CGameScene& game, std::span<const SScreenView> entries)
{
    const CGameMobil* const seer = entries.size() == 1 ? game.FindGameMobil(entries[0].FirstPersonMobilId) : nullptr;
    for (const CMwNodRef<CGameMobil>& mobil : game.GetGameMobils())
        if (SSceneVisItemFlags* const flags = FindVisItemFlags(mobil->SceneMobil.Get()))
            flags->IsCameraInside = mobil.Get() == seer;
}

void CGameScene::UpdateVisuals(std::span<const SScreenView> entries)
{
    if (!Scene) return;
    if (Stage) Stage->UpdateChallengeBlockMobils();
    if (EnvironmentManager) EnvironmentManager->Update(*this, entries);
    TellEars(*this, entries);
    HideSeer(*this, entries);
    for (const SScreenView& entry : entries)
        if (entry.FirstPersonPlayerId != SScreenView::kNobody && GetManager<CSceneMgrBulletVis>())
            Scene->FirstPersonOwners.push_back(entry.FirstPersonPlayerId);
    Scene->UpdateVis();
}

void CGameScene::UpdateMapColoringBases(u32 baseCount, std::span<CSceneMobil* const> capturableMobils)
{
    if (!Scene) return;
    constexpr u32 kManager = ClassIdOf<CSceneMgrMapColoring>;
    // The lighting has one group for all that is in no base, and then one for each base of the map (CMapBases).
    if (CHmsZone* const zone = GetZone()) zone->LightingState.GroupCount = baseCount + 1;
    if (baseCount == 0 && capturableMobils.empty()) return Scene->DeleteManager(kManager);
    auto& coloring = static_cast<CSceneMgrMapColoring&>(*Scene->CreateManager(kManager));
    coloring.Init(baseCount, capturableMobils);
    coloring.AssignHuesToBases();
    if (!coloring.EmblemBitmap) SetTeamEmblems({});
}

void CGameScene::SetTeamEmblems(const std::array<CSystemFid*, 3>& files)
{
    constexpr const char16_t* kUsual[] = { u"Teams\\Emblem_Trelm.dds", u"Teams\\Emblem_Blue.dds",
                                           u"Teams\\Emblem_Red.dds" };
    auto* const coloring = GetManager<CSceneMgrMapColoring>();
    if (!coloring) return;
    std::array<CSystemFid*, 3> shown = files;
    for (u32 team = 0; team < shown.size(); ++team)
        if (!shown[team]) shown[team] = CSystemEngine::s_Instance->GetDataFolder()->GetFidByPath(kUsual[team]);
    coloring->SetEmblems(shown);
}
