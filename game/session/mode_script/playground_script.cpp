/*
 * Connects the script of a mode with the session that plays it. `SetScript` compiles a text and
 * replaces the former script, and `Script_RunScript` then goes one step further in each frame: it
 * refreshes the lists that the script reads, starts the script if it is not running, executes it
 * and passes on what it has changed. Larger wishes, such as loading a map, are only noted in
 * `Request` for the code that runs the game. `StartScript` and `EndScript` form a pair around each
 * run, with `m_IsRunning` between them.
 */
#include "game/session/mode_script/playground_script.h"

#include "core/log.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/maps/running_map.h"
#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/challenge_info.h"
#include "game/online/ctn_server_info.h"
#include "game/player_name.h"
#include "game/players/player_info.h"
#include "game/players/team_profile.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/script_text.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/score.h"
#include "game/session/mode_script/xml_rpc.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/seats.h"
#include "game/session/sending.h"
#include "game/session/tuning.h"
#include "net/http/script.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "script/script.h"
#include "script/traits/containers.h"
#include "system/fid.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"
#include "xml/script.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundScript) = {
    .ClassId = 0x03138000,
    .MemberTags = kForScripts,
    .Members = {
        NODE(Script, CPlugFileTextScript, .Access = kRead),
        VALUE(CFastStringInt, MapName, .Access = kRead, .Tags = kForScripts | kUserText, GET(GetMapName)),
        VALUE(CGameCtnChallenge*, Map, .Access = kRead, GET(GetMap)),
        NODE(Users, CGamePlayerInfo, .Access = kRead),
        NODE(Teams, CGameTeamProfile, .Access = kRead),
        FIELD(NeutralEmblemUrl, .Access = kReadWrite, SET(SetNeutralEmblemUrl)),
        FIELD(Now, .Access = kRead),
        FIELD(Period, .Access = kRead),
        VALUE(bool, MatchEndRequested, .Access = kReadWrite, GET(ReadMatchEndRequest), SET(SetMatchEndRequest)),
        FIELD(ServerShutdownRequested, .Access = kRead),
        VALUE(bool, MapLoaded, .Access = kRead, GET(IsMapLoaded)),
        METHOD(RequestLoadMap),
        METHOD(RequestUnloadMap),
        NODE(MapList, CGameCtnChallengeInfo, .Access = kRead),
        VALUE(u32, NextMapIndex, .Access = kReadWrite, GET(GetNextMapIndex), SET(SetNextMapIndex)),
        VALUE(CGamePlaygroundUIConfigMgr*, UIManager, .Access = kRead, GET(GetUIManager)),
        METHOD(Ladder_OpenMatch_Request),
        METHOD(Ladder_AddPlayer, "Score"),
        METHOD(Ladder_OpenMatch_BeginRequest),
        METHOD(Ladder_OpenMatch_AddPlayer, "Score"),
        METHOD(Ladder_OpenMatch_EndRequest),
        METHOD(Ladder_CloseMatchRequest),
        METHOD(Ladder_CancelMatchRequest),
        VALUE(bool, Ladder_RequestInProgress, .Access = kRead, GET(IsLadderRequestInProgress)),
        ACTION(AutoTeamBalance),
        METHOD(Solo_SetNewRecord, "Score", "Medal"),
        NODE(XmlRpc, CGamePlaygroundScriptXmlRpc, .Access = kRead),
        NODE(Xml, CXmlScriptManager, .Access = kRead),
        NODE(Http, CNetScriptHttpManager, .Access = kRead),
        METHOD(Synchro_AddBarrier, "Barrier"),
        METHOD(Synchro_BarrierReached, "Reached", "Barrier"),
        VALUE(bool, IsTeamMode, .Access = kReadWrite, GET(IsTeamMode), SET(SetTeamMode)),
        NODE(Scores, CGamePlaygroundScore, .Access = kRead),
    },
};
// clang-format on

CGamePlaygroundScript::CGamePlaygroundScript(CGameCtnNetwork* session)
    : m_Session(session), XmlRpc(new CGamePlaygroundScriptXmlRpc(session))
{
}

// Ends the script first, so that the session gets back its team mode, emblem and interface. The
// engine may already be gone at this point.
CGamePlaygroundScript::~CGamePlaygroundScript()
{
    EndScript();
    if (CScriptEngine* const engine = CScriptEngine::Get()) engine->DestroyScript(m_Compiled);
}

// Compiling and running the script

CPlugFileTextScript* CGamePlaygroundScript::GetScript() const { return Script.Get(); }

SScriptCompilationParams CGamePlaygroundScript::GetCompileSettings() const
{
    return { .ContextClassId = GetClassId(),
             .IsGameMode = true,
             .DebuggerVisible = true,
             .KeepSource = true,
             .EngineLibraries = { "MathLib", "TextLib" },
             .FindText = FindScriptText };
}

// Returns the record of the server, by which all players know what is played. Returns null if there is no session, or
// if another machine rules the game.
static CGameCtnNetServerInfo* FindOwnServer(const CGameCtnNetwork* session)
{
    // On a guest this gives null, which turns the setters below into calls without effect there.
    const bool isOwn = session && session->ServerInfo && (!session->IsInNetworkGame || session->IsServer);
    return isOwn ? &session->GetCtnServerInfo() : nullptr;
}

static void NameInServerInfo(const CGameCtnNetwork* session, const CFastStringInt& mode, const CScript* script)
{
    CGameCtnNetServerInfo* const server = FindOwnServer(session);
    if (!server) return;
    server->ModeName = mode;
    // Without a compiled script the header is empty, so the record does not keep the version of a
    // former mode.
    server->ModeVersion = ReadScriptHeader(script).Version;
    server->UpgradeInfoLevel(EServerInfoUpdate::Settings);
}

bool CGamePlaygroundScript::IsTeamMode() const
{
    // The server's record is the only place that holds this value, so without an own record the
    // answer is false.
    const CGameCtnNetServerInfo* const server = FindOwnServer(m_Session.Get());
    return server && server->IsTeamMode;
}

// Sends the change at once, so that guests know whether teams play before they see a page that depends on it.
void CGamePlaygroundScript::SetTeamMode(const bool& isTeamMode)
{
    CGameCtnNetServerInfo* const server = FindOwnServer(m_Session.Get());
    // Nothing is sent if the value stays the same, so a script may set it in every frame.
    if (!server || std::exchange(server->IsTeamMode, isTeamMode) == isTeamMode) return;
    server->UpgradeInfoLevel(EServerInfoUpdate::State);
    SendServerInfo(*m_Session);
}

// Gives the picture at `url` to the bases that belong to no team. They lose it when the script ends.
void CGamePlaygroundScript::SetNeutralEmblemUrl(const CFastString& url)
{
    CGameCtnNetServerInfo* const server = FindOwnServer(m_Session.Get());
    // `NeutralEmblemUrl` changes only if there is a record to change with it. A script that has
    // set no emblem leaves the text empty, and the reset in `EndScript` then stops here.
    if (!server || std::exchange(NeutralEmblemUrl, url) == url) return;
    CGameTeamProfile& neutral = server->GetTeamProfile(0);
    neutral.SetEmblem(CSystemPackManager::s_Instance->GetPackDescForUrl(url));
    neutral.MarkChanged(true);
}

// Replaces the script by `script`, where null or an empty text leaves the mode without one and
// counts as success. If compiling fails and `errors` is given, nothing changes. If it fails
// without `errors`, the former script is gone all the same and `HasCompileError` is set.
bool CGamePlaygroundScript::SetScript(CPlugFileTextScript* script, CFastString* errors)
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine) return false;
    CScript* compiled = nullptr;
    const bool hasText = script && !script->Text.empty();
    if (hasText) {
        SScriptCompilationLog log;
        compiled = engine->CompileScript(script->Text, GetCompileSettings(), &log);
        if (!compiled && errors) return *errors = log.GetText(), false;
    }
    HasCompileError = hasText && !compiled;
    // To be read before `m_Context` is cleared below. A context exists once a script has been
    // started here, and only then is the new script a restart.
    const bool isNext = m_Context;
    // Must come before the former script is destroyed and `m_Compiled` changes. The context of
    // that script must not be used after it, so the pointer is cleared right away.
    EndScript();
    engine->DestroyScript(std::exchange(m_Compiled, compiled));
    m_Context = nullptr;
    m_ErrorTime.reset();
    // Writes into the settings of the new script, so it has to follow the exchange of
    // `m_Compiled`.
    ApplyServerSettings();
    XmlRpc->ForgetVariables();
    XmlRpc->EndRun(); // the new script gets no events that have waited for the former one
    m_ScoresOfAll.clear();
    // Brings `Users` up to date first, so that players who have come since the last run also lose
    // their old variables.
    UpdateLists();
    for (const auto& player : Users) player->GetScriptTraits()->Local.Clear();
    // Also forgets the variables of players who have left, because they may come back.
    if (m_Session) m_Session->ForgetModeVariables();
    Script = script;
    m_ModeName = script && script->Fid ? PathGetFileNameNoExt(script->Fid->FileName) : CFastStringInt();
    NameInServerInfo(m_Session.Get(), m_ModeName, m_Compiled);
    if (isNext && compiled) Restart();
    return !HasCompileError;
}

// Starts nothing itself: the next `Script_RunScript` finds `m_IsRunning` false and calls
// `StartScript`. Variables of players stay, and `GetMap` gives null until other code shows the map
// again.
void CGamePlaygroundScript::Restart()
{
    EndScript();
    Request = ERequest::None;
    IsMapHiddenFromScript = true;
    OnMatchRestart();
}

void CGamePlaygroundScript::ApplyServerSettings()
{
    if (!m_Compiled || !m_Session || !m_Session->ServerInfo) return;
    for (const auto& told : m_Session->GetCtnServerInfo().ScriptSettings)
        for (const auto& own : m_Compiled->Settings)
            if (own->Name == told->Name && own->Value.Type == told->Value.Type) own->Value = told->Value;
}

void CGamePlaygroundScript::StartScript()
{
    CScriptEngine& engine = *CScriptEngine::Get();
    // The context of the last run is destroyed only here and not in `EndScript`, so its log and
    // its error can be read after the script has ended.
    if (m_Context) engine.DestroyContext(m_Context);
    m_Context = engine.CreateContext(*m_Compiled, this);
    m_Context->Name = m_ModeName.empty() ? u"Mode" : u"Mode:" + m_ModeName;
    m_IsRunning = true;
    // cancels a ladder match that was still open when the script last ended
    if (m_Ladder != ELadder::None) Ladder_CancelMatchRequest();
    // Each start gets new managers, so the script does not meet documents or requests of its
    // former run.
    Xml = new CXmlScriptManager;
    Http = new CNetScriptHttpManager;
    Http->RequestLimit = m_RequestLimit;
    // Scripts on a server may reach services in its own network, because its owner has chosen the mode. Players who
    // host nothing may play modes of strangers.
    Http->ReachesPrivateHosts = m_Session && m_Session->IsHosting;
    if (m_Session) LetModeScriptRuleUI(*m_Session, true);
}

void CGamePlaygroundScript::EndScript()
{
    // Several paths lead here for the same run, for instance the end of the script and then
    // `Restart`. The exchange lets only the first of them take effect.
    if (!std::exchange(m_IsRunning, false)) return;
    SetTeamMode(false);
    SetNeutralEmblemUrl({});
    if (m_Session) LetModeScriptRuleUI(*m_Session, false);
}

static CMwNodRef<CGamePlayerProfile> FindLocalProfile(const CGameCtnApp* app, const CGamePlayerInfo& player)
{
    if (app)
        for (const auto& local : app->Flow->GetLocalPlayers())
            if (local.User.Get() == &player) return local.Profile;
    return {};
}

// Returns the persistent variables that modes have declared for `player`. Players at this machine have them in their
// own profiles, whatever logins they use. The variables of all other players lie in the profile of the player who hosts
// the game, by login, because guests bring no files.
static CScriptTraitStorage* FindVariables(const CGameCtnApp* app, const CGamePlayerInfo& player)
{
    constexpr const char* kFormerEnd = "_127.0.0.1"; // older programs added this to logins without an account
    const CMwNodRef<CGamePlayerProfile> local = FindLocalProfile(app, player);
    const CMwNodRef<CScriptTraitsPersistent> variables =
        GetPlayerVariables(local ? local.Get() : CurrentGame().Profile.Get());
    if (!variables) return nullptr;
    // A profile of a local player needs no login in the name, because it belongs to that player.
    // In the host's profile the login keeps the guests apart, as in "Player bob".
    const CFastString name = local ? "Player" : "Player " + player.GetLogin();
    // Once a container of this name exists, no former one is looked for, even if the present one
    // is empty.
    if (variables->HasContainer(name)) return &variables->GetContainer(name);
    std::vector<CFastString> formerLogins = { MakeLoginFromName(player.Name) + kFormerEnd };
    if (local)
        for (const CFastString& login : local->EnsureAccountSettings().GetOwnLogins())
            formerLogins.insert(formerLogins.end(), { login, login + kFormerEnd });
    CScriptTraitStorage& storage = variables->GetContainer(name);
    // Takes over the first former container that holds anything, and empties it so that its values
    // are not taken twice. For an own login, the plain form is tried before the one with
    // `kFormerEnd`.
    for (const CFastString& login : formerLogins) {
        const CFastString former = "Player " + login;
        if (!variables->HasContainer(former) || variables->GetContainer(former).GetCount() == 0) continue;
        storage.CopyFrom(variables->GetContainer(former));
        variables->GetContainer(former).Clear();
        break;
    }
    return &storage;
}

// Returns true while the script goes on or pauses after an error. Returns false if there is
// nothing to run, and in the frame in which the script ends. `Request` then tells whether it is
// over (`ScriptEnded`) or will start anew on a dedicated server (`None`).
bool CGamePlaygroundScript::Script_RunScript(u32 nowMs, u32 periodMs)
{
    constexpr u32 kRestartPause = 1000, kPauseOnEmptyServer = 60'000; // in ms
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine) return false;
    if (!m_Compiled) {
        if (HasCompileError && !CurrentGame().IsDedicatedServer && GetServices()) GetServices()->EditModeScript();
        return false;
    }
    // Must precede the test below, which depends on whether there are users.
    UpdateLists();
    // The unsigned difference stays right when the time wraps around. After an error at 10000 the
    // next start is at 11000, or at 70000 if nobody is there. `Now` does not move during the
    // pause.
    if (m_ErrorTime && nowMs - *m_ErrorTime < (Users.empty() ? kPauseOnEmptyServer : kRestartPause)) return true;
    m_ErrorTime.reset();

    Now = nowMs;
    Period = periodMs;
    UpdateScores();
    BeforeRun(nowMs, periodMs);
    if (!m_IsRunning) StartScript();
    // Looks for profiles only if the script declares persistent variables at all.
    if (std::ranges::count(m_Compiled->Traits, EScriptTraitKind::Persistent, &SScriptTrait::Kind))
        for (const auto& player : Users)
            player->GetScriptTraits()->Persistent = FindVariables(m_Session ? m_Session->App.Get() : nullptr, *player);
    // Remembers the teams by position in `Users`, which `SendNewTeams` compares after the run. The
    // list must not be rebuilt in between.
    std::vector<u32> teams;
    for (const auto& player : Users) teams.push_back(player->PlaygroundTeamRequested);
    engine->ExecuteContext(*m_Context, nowMs);
    SendNewTeams(teams);
    // only the running script may use the persistent variables
    for (const auto& player : Users) player->GetScriptTraits()->Persistent = nullptr;
    AfterRun(nowMs, periodMs);
    if (!m_Context || !m_Context->HasOnlyWaited()) XmlRpc->EndRun(); // events wait until the script goes on
    Http->Update();
    // `SetScript` clears `m_Context`, so it is tested again after the run. If the context is gone,
    // the pointer converts to false, and otherwise the script simply goes on.
    if (!m_Context || !m_Context->IsOver()) return m_Context;
    // Keeps the context, from which the next lines still read how the script ended.
    EndScript();
    if (m_Context->GetState() == EScriptExecState::Error && CurrentGame().IsDedicatedServer)
        RestartAfterRuntimeError();
    else
        Request = ERequest::ScriptEnded;
    return false;
}

// Gives a running script one last step, in which it sees `ServerShutdownRequested` while no time
// passes. The session then holds the web requests, including those of this step, so that they can
// outlast the mode.
void CGamePlaygroundScript::OnServerShutdown()
{
    ServerShutdownRequested = true;
    if (m_IsRunning) Script_RunScript(Now, 0);
    if (m_Session) m_Session->RequestsOfLastMode = Http;
}

// Still works after the script has ended, until the next start or another script replaces the
// context.
CFastStringInt CGamePlaygroundScript::GetRuntimeError() const
{
    return m_Context ? m_Context->GetErrorText() : CFastStringInt();
}

void CGamePlaygroundScript::RestartAfterRuntimeError()
{
    m_ErrorTime = Now;
    Log("The mode has failed: " + ToUtf8(m_Context->GetErrorText()));
    const CFastStringInt line =
        FormatArgs("Runtime error: %1\nRestarting the match....", { m_Context->GetErrorText() });
    SGameUISession* const players = m_Session ? m_Session->UIConfigMgr->Session : nullptr;
    if (players) players->SendServerChat(CGamePlaygroundUIConfig::kAll, line);
    Restart();
}

// Sends the teams that the script has just given to players. Each player's machine then tells all others.
void CGamePlaygroundScript::SendNewTeams(const std::vector<u32>& former) const
{
    for (size_t i = 0; m_Session && i < Users.size(); ++i) {
        const u32 team = Users[i]->PlaygroundTeamRequested;
        // A change from team 1 to 2 is sent, but a value other than 1 or 2 stays on this machine.
        if (team != former[i] && (team == 1 || team == 2)) SetTeam(*m_Session, Users[i]->GetPlayerId(), team);
    }
}

// What the script sees

void CGamePlaygroundScript::UpdateScores()
{
    // Follows the order of `Users`, so that `Scores[i]` belongs to `Users[i]`. `m_ScoresOfAll`
    // also keeps the scores of players who have left, and gives them back when the same record
    // returns.
    Scores.clear();
    for (const auto& player : Users) {
        CMwNodRef<CGamePlaygroundScore>& score = m_ScoresOfAll[player.Get()];
        // The User is gone if a new player's record lies where that of another one was.
        if (!score || !score->User) (score = new CGamePlaygroundScore)->User = player.Get();
        Scores.push_back(score);
    }
}

void CGamePlaygroundScript::UpdateLists()
{
    m_Players.clear();
    Users.clear();
    Teams.clear();
    MapList.clear();
    // Without a session the local player is the only user, and there are no teams or maps.
    if (!m_Session) {
        if (CGamePlayerInfo* const player = CurrentGame().LocalPlayer.Get()) Users.push_back(player);
        m_Players.assign(Users.begin(), Users.end());
        return;
    }
    for (const auto& player : m_Session->PlayerInfos) {
        if (!player->IsPerson()) continue;
        m_Players.emplace_back(static_cast<CGamePlayerInfo*>(player.Get()));
        // `Users` holds only players who are synchronised, while `m_Players` also has those who
        // are still joining. Barriers wait for the longer list.
        if (MemberOf(*m_Session, *player).Sync == SGameNetMember::Synchronised) Users.push_back(m_Players.back());
    }
    if (!m_Session->ServerInfo) return;
    const auto& server = static_cast<const CGameCtnNetServerInfo&>(*m_Session->ServerInfo);
    // Team 0 is the neutral one, so `Teams[1]` and `Teams[2]` are the two that play.
    for (u32 team = 0; team < 3; ++team) Teams.push_back(&server.GetTeamProfile(team));
    if (const CGameCtnApp* const app = m_Session->IsInNetworkGame ? nullptr : m_Session->App.Get()) {
        MapList = app->Flow->Playlist;
        // A local game may run a single map without a playlist. The script then still finds this
        // map in the list.
        if (MapList.empty() && app->LocalGame.Map) MapList.push_back(app->LocalGame.Map);
    } else if (server.Maps)
        for (const CGameServerMaps::SMap& map : server.Maps->GetServerMaps()) MapList.push_back(map.Info);
}

u32 CGamePlaygroundScript::GetNextMapIndex() const
{
    if (!m_Session || !m_Session->IsHosting) return NextMap.PlaylistIndex;
    const u32 count = u32(m_Session->Maps->Get().size());
    // An index past the end begins again at the first map: with 5 maps, 5 becomes 0. An empty list
    // is handled apart, because the remainder would divide by zero.
    return count == 0 ? 0 : m_Session->Maps->GetNextIndex() % count;
}
void CGamePlaygroundScript::SetNextMapIndex(const u32& index)
{
    if (m_Session && m_Session->IsHosting)
        m_Session->Maps->SetNextIndex(index);
    else
        NextMap = { index, true };
}

CGameCtnChallenge* CGamePlaygroundScript::GetMap() const
{
    return IsMapHiddenFromScript ? nullptr : CurrentGame().Map.Get();
}
CFastStringInt CGamePlaygroundScript::GetMapName() const { return GetMap() ? GetMap()->MapName : CFastStringInt(); }

CGamePlaygroundUIConfigMgr* CGamePlaygroundScript::GetUIManager() const
{
    return m_Session ? m_Session->UIConfigMgr.Get() : nullptr;
}

SGameModeServices* CGamePlaygroundScript::GetServices() const { return m_Session ? m_Session->ModeServices : nullptr; }
CGamePlaygroundScriptXmlRpc& CGamePlaygroundScript::GetXmlRpc() const { return *XmlRpc; }

// Maps, ladder and records

static EMwParamResult Refuse(const char* why)
{
    // The caller gets only the failure as a result. The reason lies in this global text, which
    // must be set before returning.
    MwMethodErrorText = why;
    return kParamFailed;
}

// `isLoaded` is the state that the script wants. Nothing is loaded here: the wish waits in
// `Request`, which holds one wish at a time, so a second one is refused until the first has been
// dealt with.
EMwParamResult CGamePlaygroundScript::RequestMap(bool isLoaded)
{
    if (Request != ERequest::None) return Refuse("MainLoop request already in progress");
    if (IsMapLoaded() == isLoaded) return Refuse(isLoaded ? "There's a map already loaded" : "No map currently loaded");
    Request = isLoaded ? ERequest::LoadMap : ERequest::UnloadMap;
    return kParamDone;
}

EMwParamResult CGamePlaygroundScript::Ladder_OpenMatch_Request()
{
    if (m_Ladder != ELadder::None) return Refuse("Match already in progress.");
    // Without services nobody would answer the request, so the match counts as open at once. The
    // state is set before the call, so an answer during that call would already find it.
    m_Ladder = GetServices() ? ELadder::Requested : ELadder::Open;
    if (GetServices()) GetServices()->OpenLadderMatch();
    return kParamDone;
}

EMwParamResult CGamePlaygroundScript::Ladder_AddPlayer(CGamePlaygroundScore* score)
{
    if (!score) return Refuse("score invalid.");
    if (GetServices()) GetServices()->AddLadderPlayer(*score);
    return kParamDone;
}

void CGamePlaygroundScript::Ladder_CloseMatchRequest()
{
    // Only an open match can be closed. One that is still being requested is cancelled instead,
    // and so is any match if there are no services.
    if (!GetServices() || m_Ladder != ELadder::Open) return Ladder_CancelMatchRequest();
    m_Ladder = ELadder::Closing;
    GetServices()->CloseLadderMatch();
}

void CGamePlaygroundScript::Ladder_CancelMatchRequest()
{
    m_Ladder = ELadder::None;
    if (GetServices()) GetServices()->CancelLadderMatch();
}

void CGamePlaygroundScript::OnLadderRequestDone()
{
    // The same answer serves both requests: after opening, the match is open, and after closing,
    // there is none. An answer that comes after a cancellation leaves the state at `None`.
    m_Ladder = m_Ladder == ELadder::Requested ? ELadder::Open : ELadder::None;
}

bool CGamePlaygroundScript::IsLadderRequestInProgress() const
{
    return m_Ladder == ELadder::Requested || m_Ladder == ELadder::Closing;
}

void CGamePlaygroundScript::AutoTeamBalance()
{
    if (GetServices()) GetServices()->BalanceTeams();
}

EMwParamResult CGamePlaygroundScript::Solo_SetNewRecord(CGamePlaygroundScore* score, EMedal medal)
{
    if (medal > EMedal::Author) return Refuse("Medal invalid.");
    if (!score) return Refuse("score invalid.");
    // The record is stored even if another request is pending, and a later call replaces it.
    SoloRecord = { score, medal };
    if (Request == ERequest::None) Request = ERequest::SoloRecord; // does not replace an earlier request
    return kParamDone;
}

void CGamePlaygroundScript::AddReplayGhosts(const CGameCtnReplayRecord& replay)
{
    // A map that is hidden from the script counts as none, so ghosts can be added only after the
    // map has been shown.
    if (!GetMap() || replay.Map.GetSummary().Identifier.Id != GetMap()->Identifier.Id) return;
    for (const CMwNodRef<CGameCtnGhost>& ghost : replay.GetGhosts()) {
        // Ghosts are told apart by `GhostUid`, so reading the same replay twice adds nothing.
        const auto isSame = [&](const CMwNodRef<CGameCtnGhost>& known) { return known->GhostUid == ghost->GhostUid; };
        if (std::ranges::none_of(m_ReplayGhosts, isSame)) m_ReplayGhosts.push_back(ghost);
    }
}

// Barriers, where the players of a session wait for each other

u32 CGamePlaygroundScript::Synchro_AddBarrier()
{
    // Numbers begin at 1, which leaves 0 free for "no barrier". There is a single start time, so a
    // new barrier also begins the wait anew for earlier ones.
    ++m_BarrierCount;
    m_BarrierTime = Now;
    for (const CMwNodRef<CGamePlayerInfo>& player : m_Players) TellPlayerOfNewBarrier(*player, m_BarrierCount);
    return m_BarrierCount;
}

EMwParamResult CGamePlaygroundScript::Synchro_BarrierReached(bool& isReached, u32 barrier)
{
    isReached = false;
    if (barrier > m_BarrierCount) return Refuse("Invalid barrier.");
    if (barrier == 0) return kParamDone;
    const u32 waited = Now - m_BarrierTime;
    // Both limits must be exceeded, not just met. Once the long one has passed, nobody is waited
    // for. If there are no players, the barrier is reached at once.
    isReached = waited > g_GameNetTuning.BarrierTimeOut ||
                std::ranges::all_of(m_Players, [&](const CMwNodRef<CGamePlayerInfo>& player) {
                    return HasReachedBarrier(*player, barrier) ||
                           (waited > g_GameNetTuning.ShortBarrierTimeOut && HasShortBarrierTimeOut(*player));
                });
    return kParamDone;
}

// By default, players of the type `Net` count as not arrived, so a barrier lets them pass only by
// its time limits. Modes that know more about their players override this.
bool CGamePlaygroundScript::HasReachedBarrier(const CGamePlayerInfo& player, u32) const
{
    return player.PlayerType != CGameNetPlayerInfo::EPlayerType::Net;
}

// A barrier waits up to `BarrierTimeOut` for players who want to play, but are still in the menus. Returns true for all
// others, for whom it waits only up to `ShortBarrierTimeOut`.
bool CGamePlaygroundScript::HasShortBarrierTimeOut(const CGamePlayerInfo& player) const
{
    return !m_Session || IsSyncState(player.State) || player.WishSpectator;
}

// How a script describes itself in its `#Setting` lines

SGameModeHeader ReadScriptHeader(const CScript* script)
{
    SGameModeHeader header;
    if (!script) return header;
    const auto read = [script](std::string_view name, CFastStringInt* text) {
        const auto setting = std::ranges::find(
            script->Settings, name, [](const auto& one) -> auto& { return one->Name; });
        // A setting of another type counts as missing, and `text` then keeps its value.
        const bool isText = setting != script->Settings.end() && (*setting)->GetType() == EScriptSettingType::String;
        if (isText) *text = (*setting)->GetText();
        return isText;
    };
    // The second name is tried only if the first is missing or is no text.
    if (!read("CompatibleMapTypes", &header.MapTypes)) read("CompatibleChallengeTypes", &header.MapTypes);
    read("Description", &header.Description);
    read("Version", &header.Version);
    return header;
}
