// The records of the maps that the player looks at.
#include "game/flow/scores/map_records.h"

#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/local_scores.h"
#include "game/flow/scores/points.h"
#include "game/map/lists/campaign.h"
#include "game/online/master_server.h"
#include "game/scores/scores.h"

#include <algorithm>

// Puts the map into the queue that GetChallengesScoresAndPlayerRecordsRequester works through. A
// map stays in the queue until its request has ended, so the search also keeps a map from being
// asked for twice while the answer is on its way.
void CGameOnlineScores::AddMapRecordsRequest(CGameCtnChallengeInfo& map)
{
    const CGameChallengeScores* const records = map.GeneralOfficialScores.Get();
    if (!records || std::ranges::find(m_MapsAwaitingRecords, &map, &CMwNodRef<CGameCtnChallengeInfo>::Get) !=
                        m_MapsAwaitingRecords.end())
        return;
    if (records->NeedsUpdate(g_OnlineSettings.MapRecordsAge, g_OnlineSettings.MapRecordsRetry))
        m_MapsAwaitingRecords.emplace_back(&map);
}

static CGameCtnChallengeInfo::SRanking ReadRanking(const TiXmlElement& entry)
{
    const CXmlShortNameChildFields fields(entry);
    // A number that the answer leaves out becomes kNoScore, not 0.
    const auto number = [&](const char* name) { return fields.Number(name, kNoScore); };
    return { .FormerSkillPoints = number("k"),
             .FormerPlace = number("k2"),
             .Record = number("r"),
             .SkillPoints = number("c"),
             .Place = number("c2") };
}

static void TakeRanking(const TiXmlElement& entry, CGameCtnChallengeInfo& map,
                        const CGameCtnChallengeInfo::SRanking& ranking)
{
    ParsePackedTimeDigits(map.OfficialRecordDate, CXmlShortNameChildFields(entry).Text("d"));
    StoreOfficialResults(map, ranking);
}

void ReadPlayerMapScore(const TiXmlElement& entry, CGameCtnChallengeInfo& map)
{
    TakeRanking(entry, map, ReadRanking(entry));
}

// Reads the records of a map, and returns the points that the answer tells for the player. The map itself keeps the
// former points until UpdateMapSkillPoints replaces them and adds the difference to the player's sums.
static std::optional<u32> ReadMapRecords(const TiXmlElement& entry, CGameCtnChallengeInfo& map)
{
    // The map must have its scores object here; AskForMapRecords checks that before the call.
    CGameChallengeScores& records = *map.GeneralOfficialScores;
    // The zones are replaced as a whole, so a zone that the new answer lacks disappears.
    records.Zones.clear();
    for (const TiXmlElement* const zone : CGameMasterAnswer::List(entry, "z")) {
        const CXmlShortNameChildFields fields(*zone);
        CGameChallengeScores::SZone& read = records.Zones.emplace_back();
        read.Key = fields.TextInt("k");
        read.PlayersCount = fields.Number("c");
        for (const TiXmlElement* const score : CGameMasterAnswer::List(*zone, "h"))
            read.Scores.emplace_back(new CGameHighScore)->ReadFromXml(*score);
    }
    const TiXmlElement* const own = entry.FirstChildElement("r");
    // Without an entry for the player, his results on the map stay as they are.
    if (!own) return {};
    CGameCtnChallengeInfo::SRanking ranking = ReadRanking(*own);
    // Puts the map's present points into the ranking in place of those from the answer. If the map
    // has 45 points and the answer says 40, the map is stored with 45 again, and 40 is returned
    // for UpdateMapSkillPoints to judge.
    ranking.FormerSkillPoints = map.OfficialRank;
    const u32 told = std::exchange(ranking.SkillPoints, map.OfficialRankCount);
    TakeRanking(*own, map, ranking);
    return KnownScore(told);
}

using FMaps = std::vector<CMwNodRef<CGameCtnChallengeInfo>>;
using FToldPoints = std::vector<std::optional<u32>>; // the points that the master server has told, for each map

// The parameters are taken by value because the routine is suspended while it waits. The vector of
// points is shared among the caller, this routine and the answer handler that fills it.
static CMwRoutineOf<bool> AskForMapRecords(FMaps maps, std::shared_ptr<FToldPoints> points)
{
    points->resize(maps.size());
    const CMwNodRef<CGameMasterServerRequest> request = new CGameMasterServerRequest(
        "GetChallengesScoresAndPlayerRecords", {}, [maps, points](const CGameMasterAnswer& answer) {
            for (const TiXmlElement* const entry : answer.List("m")) {
                const CFastString uid = CXmlShortNameChildFields(*entry).Text("u");
                // Entries are matched by uid, not by position, and the loop does not stop at the
                // first match, so two objects of the same map both get the records.
                for (size_t i = 0; i < maps.size(); ++i)
                    if (maps[i]->HasUid(uid) && maps[i]->GeneralOfficialScores)
                        (*points)[i] = ReadMapRecords(*entry, *maps[i]);
            }
        });
    request->AddList("m", maps, [](const auto& map) {
        return CGameMasterServerRequestParams{ { "u", map->MapIdent.Id.GetText() } };
    });
    const SGameMasterResult end = co_await AskMasterServer(request);
    // Success marks all maps that were asked for as fetched, even those that the answer does not
    // mention. A failure notes its time instead, which NeedsUpdate can weigh against the retry
    // time.
    for (const auto& map : maps)
        if (CGameChallengeScores* const records = map->GeneralOfficialScores.Get())
            end ? SetPackedTimeUtcNow(records->FetchDate) : void(records->FailureTime = GetFileTimeNow());
    co_return bool(end);
}

// Asks for the records of maps: as many at once as the master server takes, and not more often than it allows.
CMwRoutine CGameOnlineScores::GetChallengesScoresAndPlayerRecordsRequester()
{
    for (;; co_await NextFrame()) {
        // `continue` still runs the co_await in the loop header, so an idle requester waits for
        // the next frame instead of blocking the game.
        if (!IsConnected() || m_MapsAwaitingRecords.empty()) continue;
        // Taken before the request, so the time spent waiting for the answer counts towards the
        // period. The division at the end of the loop drops fractions: 4999 ms count as 4 s.
        const u32 start = MwGetTime(EMwClock::Computer);
        // A copy, because more maps may be queued during the wait. They are appended, so the first
        // maps.size() entries are still this batch when it is erased.
        const FMaps maps(m_MapsAwaitingRecords.begin(),
                         m_MapsAwaitingRecords.begin() +
                             std::min<size_t>(m_MapsAwaitingRecords.size(), g_OnlineSettings.MapRecordsMax));
        const auto points = std::make_shared<FToldPoints>();
        const bool isAnswered = co_await AskForMapRecords(maps, points);
        // The batch leaves the queue after a failure, too. AddMapRecordsRequest takes its maps
        // again once they are due.
        m_MapsAwaitingRecords.erase(m_MapsAwaitingRecords.begin(), m_MapsAwaitingRecords.begin() + maps.size());
        // The manager is checked after the wait, because the title may have been released
        // meanwhile.
        if (isAnswered && CampaignsScoresManager) {
            if (m_App.Game.MasterServer->HasFeature("SoloSkillsScores"))
                for (size_t i = 0; i < maps.size(); ++i)
                    UpdateMapSkillPoints(*CampaignsScoresManager, CollectCampaigns(), *maps[i], (*points)[i]);
            // the player may have won some medals at another computer
            for (const auto& map : maps) UpdateCampaignMedals(m_App, map.Get());
            SaveCampaignScores();
            NotifyMenus();
        }
        while ((MwGetTime(EMwClock::Computer) - start) / 1000 < g_OnlineSettings.MapRecordsPeriod) co_await NextFrame();
    }
}
