// The records of the maps that the player looks at.
#include "game/flow/scores/map_records.h"

#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/flow/scores/points.h"
#include "game/map/lists/campaign.h"
#include "game/online/master_server.h"
#include "game/scores/scores.h"

#include <algorithm>

void CGameOnlineScores::AddMapRecordsRequest(CGameCtnChallengeInfo& map)
{
    const CGameChallengeScores* const records = map.GeneralOfficialScores.Get();
    if (!records || std::ranges::find(m_Maps, &map, &CMwNodRef<CGameCtnChallengeInfo>::Get) != m_Maps.end()) return;
    if (records->NeedsUpdate(OnlineSettings.MapRecordsAge, OnlineSettings.MapRecordsRetry)) m_Maps.emplace_back(&map);
}

void ReadPlayerMapScore(const TiXmlElement& entry, CGameCtnChallengeInfo& map)
{
    const CXmlFields fields(entry);
    const auto number = [&](const char* name) { return fields.Number(name, kNoScore); };
    ParsePackedTimeDigits(map.OfficialRecordDate, fields.Text("d"));
    TakeOwnRanking(map, { .Rank = number("k"),
                          .SecondRank = number("k2"),
                          .Record = number("r"),
                          .Count = number("c"),
                          .SecondCount = number("c2") });
}

static void ReadMapRecords(const TiXmlElement& entry, CGameCtnChallengeInfo& map)
{
    CGameChallengeScores& records = *map.GeneralOfficialScores;
    records.Zones.clear();
    for (const TiXmlElement* const zone : CGameMasterAnswer::List(entry, "z")) {
        const CXmlFields fields(*zone);
        CGameChallengeScores::SZone& read = records.Zones.emplace_back();
        read.Key = fields.TextInt("k");
        read.PlayersCount = fields.Number("c");
        for (const TiXmlElement* const score : CGameMasterAnswer::List(*zone, "h"))
            read.Scores.emplace_back(new CGameHighScore)->ReadFromXml(*score);
    }
    if (const TiXmlElement* const own = entry.FirstChildElement("r")) ReadPlayerMapScore(*own, map);
}

using FMaps = std::vector<CMwNodRef<CGameCtnChallengeInfo>>;

static CMwRoutineOf<bool> AskForMapRecords(FMaps maps)
{
    const CMwNodRef<CGameMasterServerRequest> request = new CGameMasterServerRequest(
        "GetChallengesScoresAndPlayerRecords", {}, [maps](const CGameMasterAnswer& answer) {
            for (const TiXmlElement* const entry : answer.List("m")) {
                const CFastString uid = CXmlFields(*entry).Text("u");
                for (const auto& map : maps)
                    if (map->HasUid(uid) && map->GeneralOfficialScores) ReadMapRecords(*entry, *map);
            }
        });
    request->AddList("m", maps, [](const auto& map) {
        return CGameMasterServerRequestParams{ { "u", map->MapIdent.Id.GetText() } };
    });
    const SGameMasterEnd end = co_await AskMasterServer(request);
    for (const auto& map : maps)
        if (CGameChallengeScores* const records = map->GeneralOfficialScores.Get())
            end ? SetPackedTimeUtcNow(records->FetchDate) : void(records->FailureTime = GetFileTimeNow());
    co_return bool(end);
}

// As many at once as the master server takes, and not more often.
CMwRoutine CGameOnlineScores::GetChallengesScoresAndPlayerRecordsRequester()
{
    for (;; co_await NextFrame()) {
        if (!IsConnected() || m_Maps.empty()) continue;
        const u32 start = MwGetTime(EMwClock::Computer);
        const FMaps maps(m_Maps.begin(),
                         m_Maps.begin() + std::min<size_t>(m_Maps.size(), OnlineSettings.MapRecordsMax));
        const bool isAnswered = co_await AskForMapRecords(maps);
        m_Maps.erase(m_Maps.begin(), m_Maps.begin() + maps.size());
        if (isAnswered && CampaignsScoresManager) {
            if (m_App.Game.MasterServer->HasFeature("SoloSkillsScores"))
                for (const auto& map : maps) UpdateMapSkillPoints(*CampaignsScoresManager, CollectCampaigns(), *map);
            SaveCampaignScores();
            TellMenus();
        }
        while ((MwGetTime(EMwClock::Computer) - start) / 1000 < OnlineSettings.MapRecordsPeriod) co_await NextFrame();
    }
}
