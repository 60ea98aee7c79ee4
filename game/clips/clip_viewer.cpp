/*
 * Plays a main clip and, beside it, one clip at a time from a group, started when the local player
 * reaches a trigger on the map. A frame has two halves: Tick moves clips, ghosts and scene on and
 * then looks at triggers and inputs, and ApplyAndRenderCamera applies the other blocks and chooses
 * the camera. Either the owner calls Frame, or two commands of the engine run the halves. Init
 * comes before Start; Stop keeps the clips for another Start, and Release lets them go. Callbacks
 * can stop or release the viewer in mid-frame, so the steps keep asking whether a clip is still
 * installed.
 */
#include "game/clips/clip_viewer.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_real.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/config_script.h"
#include "game/clips/trigger_hits.h"
#include "game/scene/game_scene.h"
#include "input/clicks.h"
#include "input/port.h"
#include "plug/sound/audio_balance.h"
#include "scene/effects/fx_nod.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaClipViewer) = {
    .ClassId = 0x030AD000,
    .Factory = MwNew<CGameCtnMediaClipViewer>,
    .Members = {
        FIELD(DoInputs),
        FIELD(ViewerStatus, .Access = kRead),
        NODE(Clip, CGameCtnMediaClip, .Access = kRead),
        NODE(ClipPlayer, CGameCtnMediaClipPlayer, .Access = kRead),
        FIELD(PlaySpeed, SET(SetPlaySpeed)),
        NODE(ClipGroup, CGameCtnMediaClipGroup, .Access = kRead),
        NODE(ClipGroupClip, CGameCtnMediaClip, .Access = kRead),
        NODE(ClipGroupPlayer, CGameCtnMediaClipPlayer, .Access = kRead),
        FIELD(ClipGroupIndex, .Access = kRead),
        FIELD(ClipGroupStartTime, .Access = kRead),
    },
};
// clang-format on

// Returns a clip with the tracks of `clip` and `other`. The tracks themselves are shared, not copied. Returns `clip` if
// it cannot be copied.
static CMwNodRef<CGameCtnMediaClip> Join(CGameCtnMediaClip& clip, const CGameCtnMediaClip& other)
{
    // The nodes that the copy shares with the original.
    std::vector<CMwNod*> tracks;
    for (const auto& track : clip.Tracks) tracks.push_back(track.Get());
    const CMwNodRef<CGameCtnMediaClip> joined = CloneNodViaArchive(clip, tracks);
    // The main clip then plays without the tracks of `other`.
    if (!joined) return &clip;
    joined->PlayStartTime = clip.PlayStartTime;
    joined->StopTime = clip.StopTime;
    // The tracks go to the copy, so `clip` stays unchanged for its other users.
    joined->AppendTracksFrom(other);
    return joined;
}

CMwNodRef<CGameCtnMediaClipPlayer> CGameCtnMediaClipViewer::MakePlayer(bool autoAdvance) const
{
    const CMwNodRef<CGameCtnMediaClipPlayer> player = new CGameCtnMediaClipPlayer;
    player->SetMediaContext(m_Context.Get());
    player->SetViewportRect(m_ViewportRect);
    // Without AutoAdvance, Update leaves the time alone, and it has to come from SetTime.
    player->AutoAdvance = autoAdvance;
    return player;
}

void CGameCtnMediaClipViewer::Init(CGameCtnMediaContext* context, CGameCtnMediaClip* clip,
                                   CGameCtnMediaClipGroup* group, bool isRunByEngine)
{
    // Drops the viewer's own references first, so the caller must hold the arguments itself.
    Release();
    m_Context = context;
    Clip = clip;
    ClipGroup = group;
    const u32 excluded = group ? group->ExcludedClipIndex : kNone;
    // The excluded clip of the group has no trigger of its own here but plays as a part of the
    // main clip. With three clips and index 1, clip 1 is joined to the main clip, and clips 0 and
    // 2 go to the group's player. Without a group the index is kNone.
    if (clip && group && excluded < group->Clips.size()) Clip = Join(*clip, *group->Clips[excluded]);
    if (Clip) {
        ClipPlayer = MakePlayer(isRunByEngine);
        ClipPlayer->AttachContextToClip(*Clip);
    }
    if (group) {
        ClipGroupPlayer = MakePlayer(isRunByEngine);
        for (u32 i = 0; i < group->Clips.size(); ++i)
            if (i != excluded) ClipGroupPlayer->AttachContextToClip(*group->Clips[i]);
    }
    if (isRunByEngine) {
        // The commands are made here but wait for Start. They sit in two buffers, so the engine
        // can do other work between the two halves of a frame.
        m_TickCommand = new CMwCmdFastCall(MwBind<&CGameCtnMediaClipViewer::TickByEngine>(*this));
        m_TickCommand->SelectBuffer(kMomentUpdate);
        m_ApplyCommand = new CMwCmdFastCall(MwBind<&CGameCtnMediaClipViewer::ApplyAndRenderCamera>(*this));
        m_ApplyCommand->SelectBuffer(kMomentScenes);
    }
    if (Clip) CGameCtnMediaClipConfigScriptContext(context).Run(Clip->ConfigScript);
}

void CGameCtnMediaClipViewer::Start(float playSpeed)
{
    // Makes Start usable as a restart: the old blocks and the old audio balance are gone before
    // new ones come.
    Stop();
    PlaySpeed = playSpeed;
    ClipGroupIndex = kNone;
    // Otherwise the way from the last position of the former run could count as a jump.
    m_HasLastPlayerPosition = false;
    if (ClipPlayer) {
        ClipPlayer->SetEndCallback(MwBind<&CGameCtnMediaClipViewer::OnClipEnd>(*this));
        // Stop removes this balance again, provided that the main clip is installed.
        if (m_Context && m_Context->AudioPort) m_Context->AudioPort->PushBalance(m_Context->AudioBalance.Get());
        ClipPlayer->Show(Clip.Get(), playSpeed);
        if (ClipGroup) ClipPlayer->SetEndTime(Clip->GetDuration());
    }
    // After Show, because the local player can be a ghost of the clip.
    SwitchToLocalPlayerCamera();
    if (DoInputs && Listener && Clip) Listener->OnClipStarts(*Clip);
    if (m_TickCommand) {
        const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
        // The clock, not the time of the frame, so that the work done so far in this frame does
        // not become a first step of the clip.
        m_LastTickMs = core ? core->Timer.GetClockTimeMs() : 0;
        m_TickCommand->Start();
        m_ApplyCommand->Start();
    }
    SetStatus(EStatus::Running);
    SetDepthOfField(true);
}

// Selects the camera that follows the local player, or else the first one. Changes nothing if there is neither anybody
// to follow nor a current camera.
void CGameCtnMediaClipViewer::SwitchToLocalPlayerCamera()
{
    CGamePlayerCameraSet* const cameras = m_Context ? m_Context->CameraSet.Get() : nullptr;
    if (!cameras) return;
    const CGameMobil* const player = ClipPlayer ? ClipPlayer->FindLocalPlayerEntry() : nullptr;
    // A mobil that the cameras already follow is kept.
    if (cameras->GetFollowedMobilId() == kNoMobil) {
        if (player) cameras->SetFollowedMobilId(player->GameMobilId);
        if (!player && cameras->GetCurrentCamIndex() == kNoCam) return;
    }
    // The loop runs down without a break, so the lowest match wins: with matches at 3 and 1, index
    // ends as 1. Without a player it does not run, and camera 0 is taken.
    u32 index = 0;
    for (u32 i = cameras->GetCamCount(); player && i-- > 0;)
        if (cameras->GetCam(i) && cameras->GetCam(i)->FollowedGameMobilId == player->GameMobilId) index = i;
    cameras->SwitchTo(index, 0);
    cameras->ResetAll();
}

void CGameCtnMediaClipViewer::SetDepthOfField(bool isOn)
{
    // Without ControlDepthOfField the scene is left as it is.
    CScene3d* const scene = ControlDepthOfField && m_Context ? m_Context->GetScene3d() : nullptr;
    CSceneFxNod* effect = nullptr;
    if (scene && scene->GetSceneFx(ClassIdOf<CSceneFxDepthOfField>, &effect)) effect->SetIsActive(isOn);
}

void CGameCtnMediaClipViewer::Stop()
{
    // The status is reset first. If the listener calls Stop again from OnClipStops, that call
    // finds the viewer idle and does not notify it a second time.
    const bool wasRunning = std::exchange(ViewerStatus, EStatus::Idle) == EStatus::Running;
    if (m_TickCommand) {
        m_TickCommand->Stop();
        m_ApplyCommand->Stop();
    }
    StopGroupPlayer();
    // The check pairs the removal of the balance with the push in Start, so a second Stop does not
    // remove it twice.
    if (IsMainClipInstalled()) {
        ClipPlayer->Stop();
        ClipPlayer->UninstallAll();
        if (m_Context && m_Context->AudioPort) m_Context->AudioPort->RemoveBalance(m_Context->AudioBalance.Get());
    }
    if (!wasRunning) return;
    SetDepthOfField(false);
    // Comes last, as the listener may release the viewer here.
    if (DoInputs && Listener) Listener->OnClipStops();
}

void CGameCtnMediaClipViewer::Release()
{
    // Must come first: stopping still needs the clip players, the commands and the context.
    Stop();
    ClipPlayer = ClipGroupPlayer = nullptr; // destroys the clip players, which detach themselves from their clips
    Clip = ClipGroupClip = nullptr;
    ClipGroup = nullptr;
    m_TickCommand = m_ApplyCommand = nullptr;
    // Takes back what the script of the clip has configured, for which the context is still
    // needed.
    if (m_Context) CGameCtnMediaClipConfigScriptContext(m_Context.Get()).Reset();
    m_Context = nullptr;
}

void CGameCtnMediaClipViewer::SetStatus(EStatus status)
{
    // Stop sets the status to Idle, so the new status has to be written after it. During
    // OnClipStops the listener therefore still sees Idle.
    if (status == EStatus::Exit || status == EStatus::Next) Stop();
    ViewerStatus = status;
}

void CGameCtnMediaClipViewer::SetPlaySpeed(float speed)
{
    if (!IsRealValid(speed)) return;
    // Kept for the clips of the group that start later. The players get the raw speed, which does
    // not restart their camera effects.
    PlaySpeed = speed;
    if (ClipPlayer) ClipPlayer->SetPlaySpeedRaw(speed);
    if (ClipGroupPlayer) ClipGroupPlayer->SetPlaySpeedRaw(speed);
}

void CGameCtnMediaClipViewer::SetViewportRect(const GmRect& rect)
{
    // Kept for the players that a later Init makes.
    m_ViewportRect = rect;
    if (ClipPlayer) ClipPlayer->SetViewportRect(rect);
    if (ClipGroupPlayer) ClipGroupPlayer->SetViewportRect(rect);
}

void CGameCtnMediaClipViewer::Frame(float time, float dt)
{
    // Tick holds a reference for its own duration, but the second half still needs the viewer
    // afterwards.
    const CMwNodRef<CGameCtnMediaClipViewer> held = this;
    SetTime(time);
    Tick(dt);
    ApplyAndRenderCamera();
}

void CGameCtnMediaClipViewer::SetTime(float time)
{
    if (ClipPlayer) ClipPlayer->SetTimeFromOutside(time);
    // The clip of the group counts from its own start: if it started at 10 s of the main clip, it
    // is at 2 s when the main clip is at 12 s.
    if (IsGroupClipInstalled()) ClipGroupPlayer->SetTimeFromOutside(time - ClipGroupStartTime);
}

// Moves the clip on by all the time that has passed, even after a long frame, because the sound has gone on as well.
void CGameCtnMediaClipViewer::TickByEngine()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    // if the viewer has started during this frame, m_LastTickMs is later than the time of the frame
    const s32 passedMs = std::max(s32(core.Timer.NowMs - m_LastTickMs), 0);
    // Moves on by the counted time, not to NowMs. If the last tick lies ahead of the frame, it
    // stays there until the frames catch up. From 1000 to 1016 ms at half simulation speed, Tick
    // gets 0.008 s.
    m_LastTickMs += u32(passedMs);
    Tick(core.GetSimulationRelativeSpeed() * float(passedMs) * 0.001f);
}

void CGameCtnMediaClipViewer::Tick(float dt)
{
    const CMwNodRef<CGameCtnMediaClipViewer> held =
        this; // so that `Listener` may release the viewer when the clip stops
    // Held separately, because a release during the update drops the context.
    const CMwNodRef<CGameScene> scene = m_Context ? m_Context->GameScene : nullptr;
    if (IsMainClipInstalled()) ClipPlayer->Update(dt);
    // Asked again, because Update can run OnClipEnd, which may have uninstalled the clip.
    if (IsMainClipInstalled()) {
        const auto [gameTimeMs, period] = ClipPlayer->GetTimeMsAndStep();
        // The scene needs the new game time before the ghosts are placed, and the managers run
        // after the ghosts of both players.
        if (scene) scene->BeginFrame(u32(gameTimeMs), period);
        ClipPlayer->UpdateGhosts();
    }
    if (IsGroupClipInstalled()) ClipGroupPlayer->Update(dt);
    if (IsGroupClipInstalled()) ClipGroupPlayer->UpdateGhosts();
    if (scene) scene->UpdateManagers();
    // Comes after the ghosts, so that a local player who is a ghost is tested at the position of
    // this frame.
    if (IsMainClipInstalled() && ClipGroup) CheckTriggers();
    if (IsMainClipInstalled() && DoInputs) HandleInputs();
}

void CGameCtnMediaClipViewer::ApplyAndRenderCamera()
{
    if (IsMainClipInstalled()) ClipPlayer->ApplyRest();
    if (IsGroupClipInstalled()) ClipGroupPlayer->ApplyRest();
    if (!IsMainClipInstalled() || !m_Context) return;

    const auto [gameTimeMs, period] = ClipPlayer->GetTimeMsAndStep();
    CGamePlayerCameraSet* const cameras = m_Context->CameraSet.Get();
    if (cameras) cameras->Update(u32(gameTimeMs), period);

    // A shot of the group's clip replaces a shot of the main clip, which replaces the view of the player's cameras.
    // Without any shot or view, the game's own camera stays as it is.
    SGameCameraState shot;
    bool hasShot = cameras && cameras->CamsMaster->GetCameraState(&shot);
    // The main player comes first, so that the shot of the group's clip overwrites its shot.
    for (CGameCtnMediaClipPlayer* player : { ClipPlayer.Get(), ClipGroupPlayer.Get() }) {
        if (!player || !player->AreBlocksInstalled() || !player->GetBlockContext().HasCameraShot) continue;
        shot = player->GetBlockContext().CameraShot;
        hasShot = true;
    }
    // A loop of its own, after the choice, so that the effects of both clips act on the chosen
    // shot, even if it came from the other clip or from the player's cameras.
    for (CGameCtnMediaClipPlayer* player : { ClipPlayer.Get(), ClipGroupPlayer.Get() })
        if (player && player->AreBlocksInstalled()) player->GetBlockContext().CameraMaster->ApplyGlobalEffects(&shot);
    if (cameras) cameras->GetCameraState(&shot);
    if (hasShot && m_Context->Camera) m_Context->Camera->SetCameraState(shot);
    if (m_Context->GameScene) m_Context->GameScene->UpdateVisuals(std::array{ MakeScreenView(shot) });
}

void CGameCtnMediaClipViewer::CheckTriggers()
{
    // A player who moves farther than this between two frames, in metres, has jumped, for example back to the start.
    // Then the clip of the group stops, and every trigger can start its clip again.
    constexpr float kJump = 100;
    const CMwNodRef<CGameMobil> player = ClipPlayer->FindLocalPlayerEntry();
    if (!player || !player->SceneMobil) return;
    const GmVec3 position = player->SceneMobil->GetLocation().Transl;
    if (m_HasLastPlayerPosition && Length(position - m_LastPlayerPosition) > kJump) {
        StopGroupPlayer();
        // Forgets the last trigger, so that even the same one can start its clip again.
        ClipGroupIndex = kNone;
    }
    m_LastPlayerPosition = position;
    m_HasLastPlayerPosition = true;

    if (!m_Context->HasMap()) return;
    const GmNat3 cell = m_Context->Grid.WorldToCell(position + kAboveGround, m_Context->MapSize);
    const u32 index = ClipGroup->FindTriggeredClip(cell);
    // The index stays set when the player leaves the cell or the clip ends. Staying in a trigger,
    // or coming back to it with no other in between, does not start its clip again, while going
    // from 0 to 1 and back to 0 starts three clips.
    if (index == kNone || index == ClipGroupIndex) return;
    ClipGroupIndex = index;
    StartGroupClip(*ClipGroup->Clips[index]);
}

void CGameCtnMediaClipViewer::StartGroupClip(CGameCtnMediaClip& clip)
{
    // One player serves all clips of the group, so the former clip has to go first.
    StopGroupPlayer();
    ClipGroupClip = &clip;
    ClipGroupStartTime = ClipPlayer->GetTime();
    ClipGroupPlayer->SetEndCallback(MwBind<&CGameCtnMediaClipViewer::StopGroupPlayer>(*this));
    // The clip follows the local player of the main clip, unless it names a ghost of its own.
    ClipGroupPlayer->Show(&clip, PlaySpeed, ClipPlayer->EntryIdOfGhostIndex(0));
}

// Also the end callback of the group's clip, so it can run inside that player's Update. The player
// is kept for the next trigger.
void CGameCtnMediaClipViewer::StopGroupPlayer()
{
    if (!IsGroupClipInstalled()) return;
    ClipGroupPlayer->Stop();
    ClipGroupPlayer->UninstallAll();
}

void CGameCtnMediaClipViewer::OnClipEnd()
{
    if (EndMode == EEndMode::Next || EndMode == EEndMode::SameAsNext) SetStatus(EStatus::Next);
    if (EndMode != EEndMode::Restart) return;
    // The callback would otherwise come again in the next frame, since the time would still be
    // past the end. In modes other than Restart and the two handled above, nothing happens, and
    // the clip stays installed.
    ClipPlayer->ResetTimeToStart();
    if (m_Context && m_Context->CameraSet) m_Context->CameraSet->ResetAll();
    ++m_LoopCount;
    // In the new round the trigger that fired last can fire again.
    ClipGroupIndex = kNone;
}

void CGameCtnMediaClipViewer::HandleInputs()
{
    // Held, because the listener or a change of status can release the context while the events
    // are read.
    const CMwNodRef<CInputPort> port = m_Context && m_Context->InputPort ? m_Context->InputPort.Get() : nullptr;
    if (!port || InputMode == EInputMode::None) return;
    SInputEvent event;
    // The second condition ends the loop once an event has stopped the clip, so the events after
    // it cannot change the status again.
    for (SInputEventIterator events = port->GetFrameEvents(); events.Next(&event) && IsMainClipInstalled();) {
        if (Listener && Listener->TakesInput(event)) continue;
        const auto isPressed = [&event](SInputName input) {
            // A value of 0 means that the button is up, so letting go does not count.
            return AsSingleClick(event).Input == Input(input) && event.Value != 0;
        };
        const bool isClickExit = isPressed("_MouseButLeft") || event.Input == Input("_TextChar");
        // Tested first, so that a right click leads to the next clip. Otherwise Escape exits in
        // all modes that get here, while AnyExits also accepts the release of a button.
        if (InputMode == EInputMode::ClickExits && isPressed("_MouseButRight"))
            SetStatus(EStatus::Next);
        else if (InputMode == EInputMode::AnyExits || isPressed("_Escape") ||
                 (InputMode == EInputMode::ClickExits && isClickExit))
            SetStatus(EStatus::Exit);
    }
}
