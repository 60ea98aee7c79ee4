#include "game/flow/mode_rules.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/local_game.h"
#include "game/flow/scores/script_record.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map_editor/editor_common.h"
#include "game/players/player_info.h"
#include "game/playground/playground_basic.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/play/round_start.h"
#include "game/session/players.h"
#include "plug/file/file_text_script.h"
#include "system/archive_nod.h"

CFastStringInt GetModeScriptName(const CGameCtnApp& app)
{
    const CGameFlow& flow = *app.Flow;
    if (dynamic_cast<const CGameCtnEditorCommon*>(app.Editor.Nod())) return flow.EditorModeScriptName;
    if (app.LocalGameKind == kLocalServerMode) return flow.NetworkModeScriptName;
    if (app.LocalGameKind == kLocalSplitScreen) {
        if (!flow.SplitScreen.ModeScriptName.empty()) return flow.SplitScreen.ModeScriptName;
        return flow.SplitScreen.Mode == CGameFlow::SSplitScreen::kParty ? u"SKSplitScreen_Party"
                                                                        : u"SKSplitScreen_Competition";
    }
    if (!IsPlayMode(app.LocalGameKind)) return {};
    const bool isOfCampaign = app.CurrentCampaign && !app.CurrentCampaign->ModeScriptName.empty();
    return isOfCampaign ? app.CurrentCampaign->ModeScriptName : app.SoloModeScriptName;
}

// What others have driven here before.
static void AddOpponents(CGamePlaygroundScript& rules, const CGameCtnChallenge& map)
{
    for (const auto& each : ReplayRecordInfos().GetInfos()) {
        const auto& info = static_cast<const CGameCtnReplayRecordInfo&>(*each);
        if (info.IsFolder() || !info.GetFid() || info.Summary.Map.Id != map.Identifier.Id) continue;
        const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(*info.GetFid());
        const bool isRun = replay && replay->Ghosts.size() == 1 &&
                           replay->Ghosts[0]->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown;
        if (isRun) rules.AddReplayGhosts(*replay);
    }
}

namespace {

// The session goes by the rules, and tools reach them there, as long as this stands.
class CRulesOfSession {
public:
    CRulesOfSession(CGameCtnNetwork* session, CGamePlaygroundScript& rules) : m_Session(session)
    {
        if (session) session->ModeScript = &rules;
    }
    CRulesOfSession(const CRulesOfSession&) = delete;
    ~CRulesOfSession()
    {
        if (m_Session) m_Session->ModeScript = nullptr;
    }

private:
    const CMwNodLink<CGameCtnNetwork> m_Session;
};

} // namespace

CMwRoutineOf<CGameFlow::SPlayed> PlayByScript(CGameCtnApp& app)
{
    using ERequest = CGamePlaygroundScript::ERequest;
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const auto script = LoadScriptFile(app, u"Modes", GetModeScriptName(app));
    if (!script || map->IsRaceMapType()) co_return co_await app.Flow->LocalLoopAfterPlay();
    auto* const session = dynamic_cast<CGameCtnNetwork*>(app.Network.Nod());
    if (session && !co_await NetLoop_Synchronize(*session)) co_return {};
    const CMwNodRef<CGamePlaygroundScript> rules = app.Flow->CreateModeRules();
    const CRulesOfSession ruling(session, *rules);
    rules->SetScriptFromFile(script.Get());
    AddOpponents(*rules, *map);
    for (CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;; co_await NextFrame()) {
        const auto* const playground = dynamic_cast<CGamePlaygroundBasic*>(app.CurrentPlayground.Nod());
        if (!playground || playground->IsQuitRequested) co_return {};
        const bool isRunning = rules->Script_RunScript(core.GetGameTime(), core.Timer.StepMs);
        if (rules->SoloRecord.Score) KeepScriptRecord(app, std::exchange(rules->SoloRecord, {}));
        if (std::exchange(rules->Request, ERequest::None) == ERequest::UnloadMap || !isRunning) break;
    }
    co_return { .Next = app.Flow->Playlist.size() > 1 ? kStateLocalInit : kStateLocalEnd };
}

CMwNodRef<CGamePlaygroundScript> CGameFlow::CreateModeRules()
{
    return new CGamePlaygroundScript(dynamic_cast<CGameCtnNetwork*>(App.Network.Nod()));
}

// Split screen.

CSplitScreenPlayers::CSplitScreenPlayers(CGameCtnApp& app) : m_App(app)
{
    if (app.LocalGameKind != kLocalSplitScreen || !app.Network) return;
    std::vector<CMwNodRef<CGamePlayerProfile>> profiles;
    for (const auto& screen : app.Flow->SplitScreen.Profiles)
        for (const auto& profile : screen)
            if (profile) profiles.push_back(profile);
    if (profiles.size() < 2) return;
    CGameNetwork& session = *app.Network;
    std::erase(session.PlayerInfos, session.LocalPlayer);
    std::erase(session.PlayingPlayers, session.LocalPlayer);
    constexpr u32 kFirstIndex = 100;
    for (const auto& profile : profiles) {
        const u32 index = u32(m_Players.size());
        const CFastString login = Format("*splitscreen_%u*", index);
        CMwNodRef<CGamePlayerInfo> player = app.CreateSplitScreenPlayer(*profile, login);
        if (!player) {
            player = new CGamePlayerInfo;
            player->FillFromProfile(*profile);
        }
        player->SetLogin(login);
        player->SetPlayerId(u8(kFirstIndex + index));
        player->State = kStateLocalPlaying;
        player->RelatedRecord = static_cast<CGamePlayerInfo*>(session.LocalPlayer.Nod());
        m_Players.push_back(player);
        session.PlayerInfos.push_back(player.Get());
        session.AdmitPlayer(*player);
    }
}

CSplitScreenPlayers::~CSplitScreenPlayers()
{
    if (m_Players.empty() || !m_App.Network) return;
    CGameNetwork& session = *m_App.Network;
    for (const auto& player : m_Players) RemovePlayer(session, *player);
    session.PlayerInfos.insert(session.PlayerInfos.begin(), session.LocalPlayer);
    session.AdmitPlayer(*session.LocalPlayer);
}
