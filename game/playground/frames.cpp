/*
 * Runs the played scene through three commands that the constructor registers at different moments
 * of the frame: one steps the bodies, one moves players and cameras' surroundings, and one shows
 * the result. Each callback looks the scene up anew and does nothing while there is none. Films
 * take part twice: they advance in the update, and are applied before the views are made. Showing
 * then yields one view for each terminal, and the scene updates its visuals from the whole list.
 */
#include "game/playground/frames.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/ctn_app.h"
#include "game/cameras/player_camera_set.h"
#include "game/map/document/challenge.h"
#include "game/players/terminal.h"
#include "game/playground/films.h"
#include "game/playground/playground_basic.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "hms/physics/coll_zone.h"
#include "scene/mobil_owner.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"

// The method is a template argument, so one helper serves all three callbacks. The command keeps a
// reference to the loop, so the caller must hold on to the result and stop it before the loop goes
// away.
template <auto Method> static CMwNodRef<CMwCmdFastCall> Each(CPlaygroundSceneLoop& frames, EMwMoment moment)
{
    const CMwNodRef<CMwCmdFastCall> command = new CMwCmdFastCall(MwBind<Method>(frames));
    command->SelectBuffer(moment);
    command->Start();
    return command;
}

// The callbacks reach everything through m_Playground, which is declared before m_Commands and is
// therefore set before the first command starts.
CPlaygroundSceneLoop::CPlaygroundSceneLoop(CGamePlaygroundBasic& playground)
    : m_Playground(playground), m_Commands{ Each<&CPlaygroundSceneLoop::StepBodies>(*this, kMomentPhysicsMotion),
                                            Each<&CPlaygroundSceneLoop::Move>(*this, kMomentUpdate),
                                            Each<&CPlaygroundSceneLoop::Show>(*this, kMomentScenes) }
{
    AddOffZoneCollision();
}

CPlaygroundSceneLoop::~CPlaygroundSceneLoop()
{
    for (const auto& command : m_Commands) command->Stop();
    // The zone is only set together with the item, so a map without an off-zone has nothing to
    // remove.
    if (m_CollZone) m_CollZone->RemoveItem(m_OffZone);
}

// A result that is not null also has a 3D scene, which is why callers use GetScene() without a
// check.
static CGameScene* GetPlayedScene(const CGamePlayground& playground)
{
    CGameScene* const scene = playground.App ? playground.App->GameScene.Get() : nullptr;
    return scene && scene->GetScene() ? scene : nullptr;
}

// Makes the off-zone solid, so that players cannot enter this part of the map. In editors, the off-zone is not solid,
// and the pointer goes through it.
void CPlaygroundSceneLoop::AddOffZoneCollision()
{
    const CGameScene* const scene = GetPlayedScene(m_Playground);
    if (!scene || !scene->Stage || !scene->Stage->OffZoneMesh || !scene->GetMgrCollision()) return;
    m_CollZone = scene->GetMgrCollision();
    m_OffZone = m_CollZone->AddItem(scene->Stage->OffZoneMesh, SHmsCollItem::kMapItemKind, nullptr,
                                    EHmsCollCategory::Static, SHmsCollItem::Build, {});
    m_CollZone->UpdateNewStatic();
}

void CPlaygroundSceneLoop::StepBodies()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    CGameScene* const game = GetPlayedScene(m_Playground);
    if (!game || !game->GetScene()->ScenePhy) return;
    CScene3d& scene = *game->GetScene();
    // The cast comes before the division, because whole numbers would give 0 for periods below
    // 1000 ms. For example, 10 ms becomes 0.01 s.
    scene.ScenePhy->Step(scene, core.SimulationTimeMs, float(core.CurrentPeriodMs) / 1000);
}

void CPlaygroundSceneLoop::Move()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    CGameScene* const scene = GetPlayedScene(m_Playground);
    if (!scene) return;
    m_Playground.MovePlayers();
    scene->BeginFrame(core.GetGameTime(), core.ScaledTimer.ScaledStepSeconds());
    m_Playground.GetFilms()->Update(core.GetGameTime());
    scene->UpdateManagers();
}

// Marks the vehicles and characters of the local players, because the settings for shadows treat them and others
// differently.
static void TellWhoseTheyAre(const CGamePlayground& playground)
{
    for (const auto& player : playground.Players) {
        const CGamePlayerInfo* const user = player->GetUser();
        SSceneVisItemFlags* const flags = player->Mobil ? FindVisItemFlags(player->Mobil->SceneMobil.Get()) : nullptr;
        // Every type but Net counts as local. Without a user, the flag keeps its last value.
        if (flags && user) flags->IsLocalPlayer = user->PlayerType != CGameNetPlayerInfo::EPlayerType::Net;
    }
}

void CPlaygroundSceneLoop::Show()
{
    CGameScene* const scene = GetPlayedScene(m_Playground);
    if (!scene) return;
    TellWhoseTheyAre(m_Playground);
    m_Playground.GetFilms()->Apply();
    std::vector<SScreenView> seen;
    // A terminal without a camera still adds an entry, so the views match the terminals in number
    // and order.
    for (const auto& seat : m_Playground.GameTerminals) seen.push_back(ShowTo(*seat, *scene));
    scene->UpdateVisuals(seen);
}

SScreenView CPlaygroundSceneLoop::ShowTo(CGameTerminal& seat, const CGameScene& scene) const
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    const CGamePlayground::STarget target = m_Playground.GetTarget(seat);
    CGamePlayerCameraSet& cameras = *seat.CameraSet;
    const CGameMobil* const shown = target.ShownPlayer ? target.ShownPlayer->Mobil.Get() : nullptr;
    // A film may show another car through one of the player's cameras. Until it ends, all of them follow that car.
    SGameCameraState ofFilm;
    // This call only asks whether a film is running for the seat, and its state is thrown away. It
    // is skipped if the cameras already follow the shown mobil.
    if (shown && shown->GameMobilId != cameras.GetFollowedMobilId() &&
        !m_Playground.GetFilms()->ChangeView(seat, &ofFilm))
        cameras.SetFollowedMobilId(shown->GameMobilId);
    seat.ShowChosenCamera(target.IsForSpectator() ? CGameTerminal::kWatching : CGameTerminal::kPlaying,
                          target.CameraType == u32(ESpectatorCameraType::Free));
    cameras.Update(core.GetGameTime(), core.ScaledTimer.ScaledStepSeconds());

    const CGameControlCamera* const current = cameras.GetCurrentCam();
    const bool isFollowing = current && current->IsFollowing;
    const u32 followed = isFollowing ? cameras.GetFollowedMobilId() : kNoMobil;
    SGameCameraState state;
    // A camera that follows nobody needs no mobil. If it follows mobil 7 and the scene has no such
    // mobil, this is false.
    const bool hasView = (!isFollowing || scene.FindSceneMobil(followed)) && cameras.CamsMaster->GetCameraState(&state);
    if (!seat.GameCamera) return { .FollowedMobilId = followed };
    if (hasView) cameras.GetCameraState(&state);
    // The film comes after the player's camera, so that its changes win.
    const bool isOfFilm = m_Playground.GetFilms()->ChangeView(seat, &state);
    // If the camera follows somebody who is not in the scene, the view stays as it is, unless a film changes it.
    if (hasView || isOfFilm) seat.GameCamera->SetCameraState(state);
    // During a film, the followed mobil is the one in the state that the film has changed.
    if (!isOfFilm) state.FollowedMobilId = followed;
    return MakeScreenView(state, seat.GameCamera->SceneCamera.Get());
}
