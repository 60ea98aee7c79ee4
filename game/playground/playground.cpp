#include "game/playground/playground.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/translated.h"
#include "game/cameras/player_camera_set.h"
#include "game/hud/ui_config_mgr.h"
#include "game/map/document/challenge.h"
#include "game/menu_pages/editing/sound_editor.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/menus/system_overlay.h"
#include "game/players/terminal.h"
#include "game/playground/analyzer.h"
#include "game/playground/films.h"
#include "game/playground/interface.h"
#include "game/playground/net_playground.h"
#include "game/playground/terminals.h"
#include "game/replays/replay_record.h"
#include "game/scene/game_scene.h"
#include "game/session/ctn_network.h"
#include "game/session/players.h"
#include "input/keys.h"
#include "input/port.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGamePlayground) = {
    .ClassId = 0x0300D000,
    .Members = {
        VALUE(bool, InDialogs, .Access = kRead, GET(IsInDialogs)),
        VALUE(CGamePlaygroundInterface*, Interface, .Access = kRead, GET(GetInterface)),
        NODE(Players, CGamePlayer, .Access = kRead),
        NODE(GameTerminals, CGameTerminal, .Access = kRead),
        NODE(ReplayRecord, CGameCtnReplayRecord, .Access = kRead),
        NODE(PrevReplayRecord, CGameCtnReplayRecord, .Access = kRead),
        VALUE(CMwNod*, Spectating, .Access = kRead, GET(GetNoSpectatedObject)),
        NODE(Analyzer, CGameAnalyzer, .Access = kRead),
        ACTION(EditSoundClose),
        ACTION(EditSoundInit),
        ACTION(EditSoundSolo),
        ACTION(EditSoundOnLineSelected),
        VALUE(CFastBuffer<CMwNodRef<CSystemFid>>, SoundsToEdit, .Access = kRead, GET(GetSoundsToEdit)),
    },
};
// clang-format on

CGamePlayground::CGamePlayground() = default;
CGamePlayground::~CGamePlayground() = default;

// Start and end of a game.

void CGamePlayground::SetContext(CGameCtnApp& app) { App = &app; }

void CGamePlayground::Begin(const SStart& start)
{
    m_IsRunning = true;
    m_IsPausedByPlayer = m_IsSuspended = m_IsAltHeld = false;
    m_FrameRateWatch.Reset();
    if (!App->Flow->SplitScreen.Players.empty()) ScreenLayout = App->Flow->SplitScreen.ScreenLayout;
    if (GameTerminals.empty()) CreateGameTerminals(*this, ScreenLayout);
    m_StartPlace = start;
    AddLocalPlayers();
    SyncPlayersWithSession();
    // Reads the sound parameters again, because sound designers may have changed their file since the last game.
    if (App->AudioPort) App->AudioPort->LoadExternalSoundParam();
    if (s_BeginsWithAnalyzer) ShowAnalyzer();
    m_AccessForSession = std::make_unique<CNetPlayground>(*this);
    m_Films = std::make_unique<CPlaygroundFilms>(*this);
}

// Adds the players at this machine, but for those who only watch, and gives each a screen. If all players share one
// screen, this screen belongs to the first of them.
void CGamePlayground::AddLocalPlayers()
{
    const auto local = App->Flow->GetLocalPlayers();
    for (size_t i = 0; i < local.size(); ++i) {
        CGamePlayer* const player = AddPlayer(local[i].User.Get());
        CGameTerminal& screen = *GameTerminals[std::min(i, GameTerminals.size() - 1)];
        if (player && !screen.ControlledPlayer) screen.SetControlledPlayer(player);
    }
}

CGamePlayer* CGamePlayground::AddPlayer(CGamePlayerInfo* user)
{
    const CMwNodRef<CGamePlayer> player = user && !user->WishSpectator ? NewPlayer(*user, m_StartPlace) : nullptr;
    if (!player) return nullptr;
    player->SetUser(user);
    return Players.emplace_back(player).Get();
}

void CGamePlayground::RemovePlayer(const CMwNodRef<CGamePlayer>& player)
{
    std::erase(Players, player);
    if (player->Mobil && App && App->GameScene) App->GameScene->RemoveGameMobil(*player->Mobil);
    player->SetUser(nullptr);
}

// Makes room in a full replay, because a map may run for days. Runs without a result go first, if their drivers have
// left. A player who is still in the session keeps the latest run and all runs with a result.
static void ForgetRun(CGameCtnReplayRecord& replay, const CGameNetwork& session)
{
    constexpr int kStays = 3;
    const auto getWorth = [&](const CMwNodRef<CGameCtnGhost>& run) {
        const CFastString& login = run->Driver.Login;
        const bool isHere = FindPlayerInfoByLogin(session, login);
        const bool hasResult = run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown;
        if (run->GetIsRecording() || (isHere && (hasResult || replay.FindGhostByLogin(login) == run))) return kStays;
        return hasResult ? 2 : int(isHere);
    };
    const auto least = std::ranges::min_element(replay.Ghosts, {}, getWorth);
    if (getWorth(*least) != kStays) replay.Ghosts.erase(least);
}

// Adds a player to the running replay, and records what the player does from now on.
static void RecordNewcomer(CGameCtnReplayRecord& replay, CGamePlayer& player, const CGameNetwork& session)
{
    if (replay.GetRecordStartTime() == replay.kNone) return; // this replay is not being recorded
    constexpr size_t kMaxGhosts = 64;
    auto& ghosts = replay.Ghosts;
    if (ghosts.size() >= kMaxGhosts) ForgetRun(replay, session);
    CGameCtnGhost& run = replay.CreatePlayerGhost(player.GetUser(), {});
    run.StartRecord(&player, replay.GetRecordStartTime());
    // The new run takes the place of the player's former one, because kinds of games give the result to the first run
    // that has the player's login.
    const auto getLogin = [](const auto& each) { return each->Driver.Login; };
    std::swap(*std::ranges::find(ghosts, run.Driver.Login, getLogin), ghosts.back());
}

bool CGamePlayground::IsOnline() const { return App->Network && App->Network->IsInNetworkGame; }

const CGameCtnNetServerInfo* CGamePlayground::GetTeams() const
{
    const CGameCtnNetwork* const session = App ? GetSession(*App) : nullptr;
    const bool isPlayed = session && session->ServerInfo && session->GetCtnServerInfo().IsTeamMode;
    return isPlayed ? &session->GetCtnServerInfo() : nullptr;
}

// Adds and removes players as they come and go, or watch for a while.
void CGamePlayground::SyncPlayersWithSession()
{
    if (!IsOnline() || GameTerminals.empty()) return;
    std::vector<CGamePlayerInfo*> playing;
    for (const auto& user : App->Network->PlayerInfos)
        if (!user->IsRelay && !user->WishSpectator) playing.push_back(static_cast<CGamePlayerInfo*>(user.Get()));
    // A player who comes back before the former connection has ended has another id then, and starts anew.
    const auto isStillHere = [&](const CGamePlayer& player) {
        const u8 id = player.GetUser()->GetPlayerId();
        return std::ranges::find(playing, player.GetUser()) != playing.end() &&
               (id == SNetPlayerIdPool::kNone || player.GetPlayerIndex() == id);
    };
    for (const auto& player : std::vector(Players.begin(), Players.end()))
        if (player->GetUser() && !isStillHere(*player)) RemovePlayer(player);
    for (CGamePlayerInfo* const user : playing) {
        CGamePlayer* const player = user->PlayerLink ? nullptr : AddPlayer(user);
        if (player && player->Mobil && ReplayRecord) RecordNewcomer(*ReplayRecord, *player, *App->Network);
    }

    const CGamePlayerInfo* const local = GetLocalPlayerInfo();
    CGamePlayer* const own = local ? local->PlayerLink.Get() : nullptr;
    if (GameTerminals[0]->ControlledPlayer.Get() != own) GameTerminals[0]->SetControlledPlayer(own);
}

void CGamePlayground::End()
{
    m_AccessForSession = nullptr;
    m_Films = nullptr;
    if (ReplayRecord) ReplayRecord->StopRecord();
    m_IsRunning = m_IsAltHeld = false;
    m_FrameRateWatch.Reset();
    HideAnalyzer();
    DestroyGameTerminals(*this);
    for (const auto& player : std::vector(Players.begin(), Players.end())) RemovePlayer(player);
}

void CGamePlayground::Clear()
{
    m_AccessForSession = nullptr;
    m_Films = nullptr;
    HideAnalyzer();
    SetReplayRecord(nullptr);
    PrevReplayRecord = {};
    Players.clear();
    App = nullptr;
}

void CGamePlayground::Pause() { SetPaused(&m_IsSuspended, true); }
void CGamePlayground::Resume() { SetPaused(&m_IsSuspended, false); }
void CGamePlayground::TogglePauseByPlayer() { SetPaused(&m_IsPausedByPlayer, !m_IsPausedByPlayer); }

void CGamePlayground::SetPaused(bool* reason, bool isPaused)
{
    *reason = isPaused;
    ApplyPause();
    OnStateChanged();
}

void CGamePlayground::StartNewReplayRecord()
{
    constexpr u32 kNow = 0xFFFFFFFF;
    SetReplayRecord(CMwNodRef<CGameCtnReplayRecord>(new CGameCtnReplayRecord).Get());
    std::vector<CGamePlayer*> players;
    for (const auto& player : Players) players.push_back(player.Get());
    ReplayRecord->StartRecord(App->GetChallenge(), players, kNow, !IsOnline());
}

// Ends a replay that is full after hours on one map. Begins a new replay, unless somebody has reached the finish in the
// full one.
void CGamePlayground::EndOrRestartReplayIfFull()
{
    const auto isFull = [](const auto& ghost) { return ghost->GetIsRecording() && ghost->GetSamples().IsFull(); };
    if (!ReplayRecord || std::ranges::none_of(ReplayRecord->Ghosts, isFull)) return;
    const bool stays = ReplayRecord->GetBestGhost();
    stays ? ReplayRecord->StopRecord() : StartNewReplayRecord();
    GetInterface()->ShowMessage(
        Translated(stays ? u"The replay is full: it ends here." : u"The replay is full: a new one begins."));
}

void CGamePlayground::SetReplayRecord(CGameCtnReplayRecord* record)
{
    const auto former = std::exchange(ReplayRecord, record);
    if (!former || former == ReplayRecord) return;
    former->StopRecord();
    PrevReplayRecord = former;
}

// What happens in each frame.

void CGamePlayground::Update()
{
    const CMwNodRef<CGamePlaygroundInterface> interface = GetInterface();
    if (!interface || !App) return;
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    const CInputPort* const port = App->InputPort.Get();
    m_IsAltHeld = port && !IsInterrupted() && port->IsKeyDown(SInputKey("LMENU"));
    // While networking is disabled, the playground itself has to pass on what a mode's script shows to the player.
    if (CGameNetwork* const network = App->Network.Get(); network && !network->Client) {
        network->UIConfigMgr->SyncToPlayers(core.Timer.NowMs);
        network->UIConfigMgr->UpdateSequenceCompletion(core.GetGameTime());
    }
    for (const auto& screen : GameTerminals)
        screen->SetFreeCameraIgnoresInputs(IsOccupied() ||
                                           !(screen->KeysMoveFreeCam || GetTarget(*screen).IsForSpectator()));
    // On a server, the players first wait for each other. The replay begins when they may drive.
    if (IsOnline() && ReplayRecord && !m_Films->HasBegun()) ReplayRecord->RestartRecord();
    SyncPlayersWithSession();
    EndOrRestartReplayIfFull();
    UpdateSpectatedPlayer();
    interface->Update();
    if (IsPaused() || IsOccupied() || !core.IsLagForbidden) return;
    if (!m_FrameRateWatch.IsActive()) m_FrameRateWatch.Start();
    m_FrameRateWatch.Tick();
}

bool CGamePlayground::IsInDialogs() const { return App && App->GetTopMenu(); }
bool CGamePlayground::IsInterrupted() const { return !App || IsInDialogs() || App->SystemOverlay->HasFocus(); }

bool CGamePlayground::IsOccupied() const
{
    const CGamePlaygroundInterface* const interface = GetInterface();
    return IsInterrupted() || (interface && interface->IsTyping()) || (App->InputPort && App->InputPort->IsDoingIME);
}

// Functions that call the editor of sounds.

static CSoundEditor* FindSoundEditor(const CGamePlayground& playground)
{
    const CGameCtnApp* const app = playground.App;
    return app && app->Menus ? &app->Menus->Part<CSoundEditor>() : nullptr;
}

template <auto Action> static void CallSoundEditor(const CGamePlayground& playground)
{
    if (CSoundEditor* const editor = FindSoundEditor(playground)) (editor->*Action)();
}

const CFastBuffer<CMwNodRef<CSystemFid>>& CGamePlayground::GetSoundsToEdit() const
{
    static const CFastBuffer<CMwNodRef<CSystemFid>> s_None;
    const CSoundEditor* const editor = FindSoundEditor(*this);
    return editor ? editor->GetSoundsToEdit() : s_None;
}

void CGamePlayground::EditSoundInit() { CallSoundEditor<&CSoundEditor::EditSoundInit>(*this); }
void CGamePlayground::EditSoundClose() { CallSoundEditor<&CSoundEditor::EditSoundClose>(*this); }
void CGamePlayground::EditSoundSolo() { CallSoundEditor<&CSoundEditor::EditSoundSolo>(*this); }
void CGamePlayground::EditSoundOnLineSelected() { CallSoundEditor<&CSoundEditor::EditSoundOnLineSelected>(*this); }
