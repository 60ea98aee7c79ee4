/*
 * Runs a game on this machine by the rules of a mode script instead of the built-in flow. Play is
 * called once for a map: the first call loads the script through Begin, then each frame runs one
 * step of it and acts on what it asks for. GiveMap shows it the map, while a wish for another map
 * ends the call. m_Rules and m_WantsMap carry the script and this wish into the next Play, so the
 * object has to outlast the change of maps.
 */
#include "game/flow/mode_rules.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/local_game.h"
#include "game/application/script_editor.h"
#include "game/flow/scores/script_record.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map_editor/editor_common.h"
#include "game/playground/playground_basic.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/play/round_start.h"
#include "plug/file/file_text_script.h"
#include "system/archive_nod.h"

CFastStringInt GetModeScriptName(const CGameCtnApp& app)
{
    const CGameFlow& flow = *app.Flow;
    // The first match wins, so a test drive in an editor goes by the editor's script, whatever the
    // kind of local game. Further down, a campaign that names no script of its own falls back to
    // SoloModeScriptName.
    if (dynamic_cast<const CGameCtnEditorCommon*>(app.Editor.Nod())) return flow.EditorModeScriptName;
    if (app.LocalGameKind == kLocalServerMode) return flow.NetworkModeScriptName;
    if (app.LocalGameKind == kLocalSplitScreen) return flow.SplitScreen.GetScriptName();
    if (!IsPlayMode(app.LocalGameKind)) return {};
    const bool isOfCampaign = app.CurrentCampaign && !app.CurrentCampaign->ModeScriptName.empty();
    return isOfCampaign ? app.CurrentCampaign->ModeScriptName : app.SoloModeScriptName;
}

CModeRules::~CModeRules()
{
    if (m_Session) m_Session->ModeScript = nullptr;
}

// Whoever has broken the script may mend it.
CMwRoutineOf<bool> CModeRules::Begin()
{
    const auto script = LoadScriptFile(m_App, u"Modes", GetModeScriptName(m_App));
    if (!script) co_return false;
    const CMwNodRef<CGamePlaygroundScript> rules = m_App.Flow->CreateModeRules();
    while (!rules->SetScriptFromFile(script.Get()))
        if (!co_await EditScript(m_App, { .Script = script, .Params = rules->GetCompileSettings() })) co_return false;
    rules->IsMapHidden = true; // it asks for maps
    // The members are set only once the script has compiled. If the player gives up mending it,
    // m_Rules stays null and the session is untouched.
    m_Rules = rules;
    m_Session = GetSession(m_App);
    if (m_Session) m_Session->ModeScript = rules;
    co_return true;
}

bool CModeRules::IsPlayed() const
{
    const auto* const playground = dynamic_cast<CGamePlaygroundBasic*>(m_App.CurrentPlayground.Nod());
    return playground && !playground->IsQuitRequested;
}

// With what others have driven there before. Each run is read once.
void CModeRules::GiveMap()
{
    m_Rules->IsMapHidden = false;
    for (const auto& each : ReplayRecordInfos().GetInfos()) {
        const auto& info = static_cast<const CGameCtnReplayRecordInfo&>(*each);
        const bool isOfMap = !info.IsFolder() && info.Summary.Map.Id == m_App.GetChallenge()->Identifier.Id;
        // The set outlasts the map, so a run is not handed over again when its map returns. A file
        // with a new best time counts as unread: 61000 and later 59500 make two entries. Runs on
        // other maps drop out before emplace and can still be read later.
        if (!isOfMap || !info.GetFid() || !m_ReadRuns.emplace(info.GetFid(), info.Summary.BestTime).second) continue;
        const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(*info.GetFid());
        const bool isRun = replay && replay->Ghosts.size() == 1 &&
                           replay->Ghosts[0]->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown;
        if (isRun) m_Rules->AddReplayGhosts(*replay);
    }
}

CMwRoutineOf<CGameFlow::SPlayed> CModeRules::Play()
{
    using enum CGamePlaygroundScript::ERequest;
    const bool isRuled = !m_App.GetChallenge()->IsRaceMapType() && (m_Rules || co_await Begin());
    if (!isRuled) co_return co_await m_App.Flow->LocalLoopAfterPlay();
    if (m_Session && !co_await NetLoop_Synchronize(*m_Session)) co_return {};
    if (std::exchange(m_WantsMap, false)) GiveMap();
    for (bool wasPlayed = false; IsPlayed(); co_await NextFrame()) {
        const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
        const bool isOver = !m_Rules->Script_RunScript(core.GetGameTime(), core.Timer.StepMs);
        const auto request = std::exchange(m_Rules->Request, None);
        // Kept before any of the exits below, so that a record set in the script's last step is
        // not lost.
        if (m_Rules->SoloRecord.Score) KeepScriptRecord(m_App, std::exchange(m_Rules->SoloRecord, {}));
        if (request == UnloadMap) m_Rules->IsMapHidden = wasPlayed = true;
        const bool isLast = wasPlayed && m_App.Flow->Playlist.size() < 2;
        // The script has ended without taking the map, so the built-in loop plays it.
        if (isOver && m_Rules->IsMapHidden && !wasPlayed) co_return co_await m_App.Flow->LocalLoopAfterPlay();
        if (isOver || isLast) break;
        if (request != LoadMap) continue;
        // Before an unload, the script means the current map and gets it at once. After one it
        // means the next map, which the next Play hands over.
        m_WantsMap = wasPlayed;
        if (m_WantsMap) co_return { .Next = kStateLocalInit };
        GiveMap();
    }
    co_return {};
}

CMwNodRef<CGamePlaygroundScript> CGameFlow::CreateModeRules() { return new CGamePlaygroundScript(GetSession(App)); }
