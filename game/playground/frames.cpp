#include "game/playground/frames.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/ctn_app.h"
#include "game/cameras/player_camera_set.h"
#include "game/players/terminal.h"
#include "game/playground/playground_basic.h"
#include "game/scene/game_scene.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"

template <auto Method> static CMwNodRef<CMwCmdFastCall> Each(CPlaygroundFrames& frames, EMwMoment moment)
{
    const CMwNodRef<CMwCmdFastCall> command = new CMwCmdFastCall(MwBind<Method>(frames));
    command->SelectBuffer(moment);
    command->Start();
    return command;
}

CPlaygroundFrames::CPlaygroundFrames(CGamePlaygroundBasic& playground)
    : m_Playground(playground), m_Commands{ Each<&CPlaygroundFrames::StepBodies>(*this, kMomentPhysicsPlayers),
                                            Each<&CPlaygroundFrames::Move>(*this, kMomentUpdate),
                                            Each<&CPlaygroundFrames::Show>(*this, kMomentScenes) }
{
}

CPlaygroundFrames::~CPlaygroundFrames()
{
    for (const auto& command : m_Commands) command->Stop();
}

static CGameScene* GetPlayedScene(const CGamePlayground& playground)
{
    CGameScene* const scene = playground.App ? playground.App->GameScene.Get() : nullptr;
    return scene && scene->GetScene() ? scene : nullptr;
}

void CPlaygroundFrames::StepBodies()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    CGameScene* const game = GetPlayedScene(m_Playground);
    if (!game || !game->GetScene()->ScenePhy) return;
    CScene3d& scene = *game->GetScene();
    scene.ScenePhy->Step(scene, core.SimulationTimeMs, float(core.CurrentPeriodMs) / 1000);
}

void CPlaygroundFrames::Move()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    CGameScene* const scene = GetPlayedScene(m_Playground);
    if (!scene) return;
    m_Playground.MovePlayers();
    scene->BeginFrame(core.GetGameTime(), core.ScaledTimer.ScaledStepSeconds());
    scene->UpdateManagers();
}

void CPlaygroundFrames::Show()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    CGameScene* const scene = GetPlayedScene(m_Playground);
    if (!scene) return;
    std::vector<SGameSceneEntry> seen;
    for (const auto& seat : m_Playground.GameTerminals) {
        CGamePlayerCameraSet& cameras = *seat->CameraSet;
        const CGamePlayer* const shown = m_Playground.GetShownPlayer(*seat);
        const u32 mobil = shown && shown->Mobil ? shown->Mobil->GameMobilId : cameras.GetFollowedMobilId();
        if (mobil != cameras.GetFollowedMobilId()) cameras.SetFollowedMobilId(mobil);
        cameras.Update(core.GetGameTime(), core.ScaledTimer.ScaledStepSeconds());
        SGameCameraState state;
        if (cameras.CamsMaster->GetCameraState(&state) && seat->GameCamera) {
            cameras.GetCameraState(&state);
            seat->GameCamera->SetCameraState(state);
        }
        seen.push_back({ .FollowedMobilId = state.FollowedMobilId });
    }
    scene->UpdateVisuals(seen);
}
