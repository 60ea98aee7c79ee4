#include "game/session/mode_script/mode_rules.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/script_editor.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/replay_record_info.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/server_log.h"
#include "game/session/tools/kept_settings.h"
#include "system/archive_nod.h"

CMwNodRef<CGamePlaygroundScript> CGameFlow::CreateModeScript() { return new CGamePlaygroundScript(GetSession(App)); }

CModeRules::CModeRules(CGameCtnApp& app) : m_App(app), m_Session(GetSession(app)) {}
CModeRules::~CModeRules()
{
    if (m_ServerSettingsBeforeLocalGame && m_Session && m_Session->ServerInfo)
        m_Session->GetCtnServerInfo().ScriptSettings = std::move(*m_ServerSettingsBeforeLocalGame);
    if (m_Script) m_Script->LoadGhosts = {};
    if (!m_Session || !m_Script) return;
    if (!m_Script->GetRuntimeError().empty()) m_Session->FailedModeForDebugging = m_Script;
    m_Session->ModeScript = nullptr;
}

// Prepares the settings of `mode`. A networked game uses those that the server has for this mode. A local game begins
// with the values that stand in the script, except for the limits that the players of a split screen have set. The
// server gets its settings back afterwards.
void CModeRules::PrepareModeSettings(const CFastStringInt& mode)
{
    CScriptSettings& settings = m_Session->GetCtnServerInfo().ScriptSettings;
    if (!m_Session->IsInNetworkGame) {
        if (!m_ServerSettingsBeforeLocalGame) m_ServerSettingsBeforeLocalGame = std::move(settings);
        settings.clear();
        if (m_App.LocalGame.Kind != kLocalSplitScreen) return;
        for (const auto& [name, limit] : m_App.Flow->SplitScreen.Limits) {
            CScriptSetting& setting = *settings.emplace_back(new CScriptSetting);
            setting.Name = name;
            setting.Value = { EScriptType::Integer, limit };
        }
    } else
        RestoreModeSettings(*m_Session, mode);
}

CMwRoutineOf<bool> CModeRules::LoadScript(CFastStringInt name)
{
    if (m_Session) {
        // If the script of the last game failed, it was kept for debugging. It is released now, because its author may
        // have corrected it.
        m_Session->FailedModeForDebugging = nullptr;
        if (m_Session->ServerInfo) PrepareModeSettings(name);
    }
    const auto file = LoadScriptFile(m_App, u"Modes", name);
    if (!file) co_return false;
    const CMwNodRef<CGamePlaygroundScript> script = m_App.Flow->CreateModeScript();
    for (CFastString errors; !script->SetScript(file.Get(), &errors);) {
        const CFastString failure = "The mode does not compile: " + errors;
        if (m_App.Game.IsDedicatedServer) Log(failure);
        if (m_Session) LogServerLine(*m_Session, {}, failure);
        if (!co_await EditScript(m_App,
                                 { .Script = file, .Params = script->GetCompileSettings(), .CompilesAtOnce = true }))
            co_return false;
    }
    script->IsMapHiddenFromScript = true; // hides the map until the script asks for one
    m_Script = script;
    if (m_Session) m_Session->ModeScript = script;
    co_return true;
}

void CModeRules::ShowMapToScript()
{
    m_Script->IsMapHiddenFromScript = false;
    if (!m_Session || !m_Session->IsInNetworkGame) m_Script->LoadGhosts = [this] { LoadReplayGhosts(); };
}

// Gives the script the ghosts from replays of this map, but only from those that show a single, finished run. A replay
// is read again only if its best time has changed.
void CModeRules::LoadReplayGhosts()
{
    if (!m_App.GetChallenge()) return;
    for (const auto& each : ReplayRecordInfos().GetInfos()) {
        const auto& info = static_cast<const CGameCtnReplayRecordInfo&>(*each);
        const bool isOfMap = !info.IsFolder() && info.Summary.Map.Id == m_App.GetChallenge()->Identifier.Id;
        if (!isOfMap || !info.GetFid() || !m_LoadedReplays.emplace(info.GetFid(), info.Summary.BestTime).second)
            continue;
        const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(*info.GetFid());
        const auto ghosts = replay ? replay->GetGhosts() : std::vector<CMwNodRef<CGameCtnGhost>>();
        const bool isRun = ghosts.size() == 1 && ghosts[0]->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown;
        if (isRun) m_Script->AddReplayGhosts(*replay);
    }
}

void CModeRules::ResetGameTimeIfTooHigh()
{
    // In ms: the game time at which the clock starts anew between two maps. The clock could go on for some more days,
    // but the next map may last long.
    constexpr u32 kLongest = 20u * 24 * 60 * 60 * 1000;
    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    if (core.GetGameTime() < kLongest) return;
    core.InitSimulationSchedule(1);
    // The next map starts the script anew, because the script may have kept times of the old clock.
    m_MustRestart = true;
    m_WantsMap = false;
}

void CModeRules::BeginMap()
{
    if (std::exchange(m_MustRestart, false)) m_Script->Restart(); // each match starts the script anew
    m_IsMapOver = m_Script->MatchEndRequested = m_Script->KnowsOfMatchEnd = false;
    // The first run on the map covers only one frame, because the time in which the map was loaded does not count.
    m_LastRun = MwGetTime(EMwClock::Game) - CMwCmdBufferCore::s_Instance->ScaledTimer.ScaledStepMs();
    m_EndRequestTime.reset();
    if (std::exchange(m_WantsMap, false)) ShowMapToScript();
}

void CModeRules::EndMatch() { m_MustRestart = true; }

CModeRules::ENext CModeRules::Run()
{
    using enum CGamePlaygroundScript::ERequest;
    const u32 now = MwGetTime(EMwClock::Game), former = std::min(std::exchange(m_LastRun, now), now);
    m_Script->Script_RunScript(now, now - former);
    const auto request = std::exchange(m_Script->Request, None);
    if (request == UnloadMap) m_Script->IsMapHiddenFromScript = m_IsMapOver = true;
    m_MustRestart = request == ScriptEnded || !m_Script->GetCompiledScript();
    if (m_MustRestart) return m_Script->IsMapHiddenFromScript && !m_IsMapOver ? ENext::NoRules : ENext::Over;
    if (request != LoadMap) return ENext::GoOn;
    m_WantsMap = m_IsMapOver;
    if (m_WantsMap) return ENext::NextMap;
    ShowMapToScript();
    return ENext::GoOn;
}

bool CModeRules::TryToEndMatch()
{
    // In ms: how long the script may take to end the match. A script that knows of the request may still show films and
    // a ranking.
    constexpr u32 kPatience = 10'000, kPatienceForRanking = 60'000;
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    if (!m_EndRequestTime) m_EndRequestTime = now;
    m_Script->MatchEndRequested = true;
    if (now - *m_EndRequestTime < (m_Script->KnowsOfMatchEnd ? kPatienceForRanking : kPatience)) return false;
    if (!m_IsMapOver) m_Script->Restart();
    return true;
}
