// The player's place in solo games, and the script that turns places into points.
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/flow/scores/zone_update.h"
#include "game/map/lists/campaign.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/scores.h"
#include "game/scores/skill_score_computer.h"
#include "net/http/result.h"
#include "system/engine.h"

#include <algorithm>

void CGameOnlineScores::StartUpdateSoloScores()
{
    if (SoloScoresTask.IsIdle()) SoloScoresTask.Start(UpdateSoloScores());
}
void CGameOnlineScores::StartUpdateScoresComputerScripts()
{
    if (ScoresComputerScriptsTask.IsIdle()) ScoresComputerScriptsTask.Start(UpdateScoresComputerScripts());
}

namespace {

struct SServerValue {
    CMwId Campaign;
    u32 Kind, Value;
};

using FValues = std::vector<SServerValue>;
void ReadValues(const CGameMasterAnswer& answer, FValues& values)
{
    for (const TiXmlElement* const entry : answer.List("c")) {
        const CXmlShortNameChildFields fields(*entry);
        values.push_back({ CMwId(fields.Text("c")), fields.Number("k", CGameCampaignPlayerScores::kSkillPoints),
                           fields.Number("v", kNoScore) });
    }
}

void CommitServerScore(SGameScoreValue& value)
{
    value.SetNewFromServer();
    value.Commit();
}

CGamePlayerOfficialScores& GetSoloRecord(CGamePlayerProfileChunk_GameScores& own)
{
    if (!own.SoloRecord) own.SoloRecord = new CGamePlayerOfficialScores;
    RefreshPlayerScoresIdentity(*own.SoloRecord);
    return *own.SoloRecord;
}

// Takes over the scores of the master server. The player's skill points for the title are the sum of those for its
// campaigns.
void AdoptServerScores(CGameCampaignsScoresManager& scores, CGamePlayerProfileChunk_GameScores& own,
                       const std::vector<CMwId>& campaigns, const FValues& values)
{
    for (const auto& [id, kind, value] : values) {
        SGameScoreValue& score = own.GetCampaignPlayerScores(id).GetValue(kind);
        score.Server = value;
        CommitServerScore(score);
        if (kind == CGameCampaignPlayerScores::kSkillPoints) continue;
        CGamePlayerOfficialScores& record = own.GetPlayerScores(id, kind);
        RefreshPlayerScoresIdentity(record);
        record.Value.Server = value;
        CommitServerScore(record.Value);
        scores.ApplyCampaignPlayerScores(id, kind, record, GetZonesForScores(), true);
    }
    u64 sum = 0;
    bool hasPoints = false;
    for (const CMwId id : campaigns) {
        const u32 points = own.GetCampaignPlayerScores(id).Skill.Current;
        if (points == kNoScore) continue;
        hasPoints = true;
        sum += points;
    }
    CGamePlayerOfficialScores& record = GetSoloRecord(own);
    if (hasPoints) record.Value.Server = u32(std::min<u64>(sum, kAlsoNoScore - 1));
    CommitServerScore(record.Value);
}

} // namespace

// Returns whether the master server has answered with an error. If the master server cannot be reached, the player
// keeps the former scores.
static bool HasRefused(const CGameMasterServerRequest& request)
{
    const bool hasAnswered = request.HttpResult && request.HttpResult->Status == CNetHttpResult::EStatus::Done;
    return hasAnswered && request.ErrorCode > 0;
}

CMwRoutineOf<bool> CGameOnlineScores::UpdatePlayerScores()
{
    const SGameScoreRequest what = GetSoloRequest();
    std::vector<CMwId> campaigns;
    for (const auto& campaign : CollectCampaigns())
        if (std::ranges::find(campaigns, campaign->CampaignId) == campaigns.end())
            campaigns.push_back(campaign->CampaignId);
    const CMwNodRef<CGameMasterServerRequestFor<FValues>> request =
        new CGameMasterServerRequestFor<FValues>("GetPlayerScores", {}, ReadValues);
    request->AddList("c", campaigns, [](CMwId id) { return CGameMasterServerRequestParams{ { "c", id.GetText() } }; });
    const CMwNodRef<CGamePlayerProfileChunk_GameScores> own = GetSignedInOrCurrentScores();
    const SGameMasterResult end = co_await AskMasterServer(request);
    const auto note = [&](SGameFetchState& fetch) { end ? fetch.NoteSuccess(what) : fetch.NoteFailure(); };
    if (HasRefused(*request)) own->ResetPlayerScores();
    note(GetSoloRecord(*own).Fetch);
    for (const CMwId id : campaigns) {
        CGameCampaignPlayerScores& scores = own->GetCampaignPlayerScores(id);
        note(scores.Fetch);
        if (!end) continue;
        scores.ServerDataDate = what.ServerDataDate;
        own->WantCampaignPlayerRecords(id);
    }
    if (!end) co_return false;
    AdoptServerScores(*CampaignsScoresManager, *own, campaigns, request->Answer);
    SaveCampaignScores();
    m_App.SaveCurrentProfile();
    NotifyMenus();
    co_return true;
}

// Updates the player's points in solo games, and the rankings, once ScoresComputerScriptsTask has ended, which may
// fetch a new script for skill points. `UpdateCampaign` waits until this update has ended.
CMwRoutine CGameOnlineScores::UpdateSoloScores()
{
    while (!ScoresComputerScriptsTask.IsIdle()) co_await NextFrame();
    const CMwNodRef<CGamePlayerProfileChunk_GameScores> own = GetSignedInOrCurrentScores();
    if (!IsConnected() || !own || !CampaignsScoresManager) co_return;
    const SGameScoreRequest what = GetSoloRequest();
    const auto isCampaignDue = [&](const auto& campaign) {
        return own->GetCampaignPlayerScores(campaign->CampaignId).Fetch.NeedsUpdate(what);
    };
    const bool areSkillsDue = (what.Kinds & kSkillScores) != 0 && GetSoloRecord(*own).Fetch.NeedsUpdate(what);
    const bool areMedalsDue =
        (what.Kinds & kMedalScores) != 0 && std::ranges::any_of(CollectCampaigns(), isCampaignDue);
    if ((areSkillsDue || areMedalsDue) && !co_await UpdatePlayerScores()) co_return;
    if ((what.Kinds & kSkillScores) == 0) co_return;
    const CMwNodRef<CGameCampaignsScoresManager> scores = CampaignsScoresManager;
    const bool isNew = co_await FetchNewZoneScores(
        Downloads, scores->General.Get(), scores->General->List,
        { "GetGeneralScores", CGameZoneScoresList::EFile::General, what, GetZonesForScores() });
    scores->ApplyGeneralPlayerScores(GetSoloRecord(*own), GetZonesForScores(), true);
    if (isNew) SaveCampaignScores();
    // Tells the menus even if no new rankings have come, because the player's place in the old ones may have changed.
    NotifyMenus();
}

// The scripts that compute scores.

static bool TakeScript(CGameSkillScoreComputer& computer, const CFastString& script)
{
    // the former script stays if the new one has errors
    if (!CGameSkillScoreComputer().CompileScript(script)) return false;
    computer.CompileScript(script);
    CSystemFids& shared = *CSystemEngine::s_Instance->GetSharedFolder();
    return bool(shared.GetOrCreateFidByPath(u"CampaignsScores\\SkillScoreComputer.Script.txt")->WriteContent(script));
}

CMwRoutine CGameOnlineScores::UpdateScoresComputerScripts()
{
    const CMwNodRef<CGameSkillScoreComputer> computer =
        CampaignsScoresManager ? CampaignsScoresManager->SkillComputer : nullptr;
    if (!IsConnected() || !computer || !computer->IsScriptOutdated()) co_return;
    using FFiles = std::vector<SDownloadedData>;
    const CMwNodRef<CGameMasterServerRequestFor<FFiles>> request = new CGameMasterServerRequestFor<FFiles>(
        "GetSkillScoreScript", {},
        [](const CGameMasterAnswer& answer, FFiles& files) { files = ReadDownloadList(answer, u".Script.txt"); });
    if (!co_await AskMasterServer(request)) co_return;
    // true if the master server has no script: the one that is here then counts as up to date
    bool isTaken = request->Answer.empty();
    for (const CFastString& script : co_await FetchFiles(Downloads, request->Answer))
        isTaken |= TakeScript(*computer, script);
    if (!isTaken) co_return;
    computer->AcceptScriptTime();
    SaveCampaignScores();
}
