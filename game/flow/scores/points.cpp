#include "game/flow/scores/points.h"

#include "game/map/lists/campaign.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/scores.h"
#include "system/fids.h"

#include <algorithm>

void TakeOwnRanking(CGameCtnChallengeInfo& map, const CGameCtnChallengeInfo::SRanking& ranking)
{
    const EMedal medal = map.Medal;
    map.SetOfficialRanking(ranking);
    if (!IsOwnTurn()) map.Medal = medal;
    if (CGamePlayerProfileChunk_GameScores* const own = GetOwnScores()) own->RecordMapResult(map);
}

bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign)
{
    CGamePlayerProfileChunk_GameScores* const own = GetOwnScores();
    if (!own || !campaign.CampaignScores || !campaign.CampaignPlayerScores) return false;
    if (campaign.CampaignScores->IsFixed) return true;
    const u32 kind = CampaignTypeToMapTypeCode(campaign.Type);
    const u32 medals = campaign.CountMedalsForMapType(EMapTypeCode(kind)).NbMedals;
    SGameScoreValue& value = campaign.CampaignPlayerScores->GetValue(kind);
    CGamePlayerOfficialScores& record = own->GetPlayerScores(campaign.CampaignId, kind);
    RefreshPlayerScoresIdentity(record);
    record.Value.Server = value.Server;
    for (SGameScoreValue* const score : { &value, &record.Value }) {
        score->Adopt();
        score->Commit();
        score->Set(medals);
        score->Commit();
    }
    scores.ApplyCampaignPlayerScores(campaign.CampaignId, kind, record, GetPlayerZones(), true);
    return true;
}

// Skill points.

static bool HasRankings(const CGameCtnCampaign& campaign)
{
    constexpr u32 kSkills = 2;
    if (!GetOwnScores() || !campaign.CampaignScores || !campaign.CampaignPlayerScores) return false;
    if (campaign.CampaignScores->IsFixed) return true;
    const auto* const account = GetOwnAccount();
    const SGameZoneScores* const zone = account ? campaign.CampaignScores->List.Find(account->OnlinePath) : nullptr;
    return zone && (zone->Fetch.Kinds & kSkills) != 0 && !IsPackedTimeZero(zone->Fetch.ServerDate) &&
           ComparePackedTimes(zone->Fetch.ServerDate, campaign.CampaignPlayerScores->Date) >= 0;
}

// How many points more the player has on the map than before. Without a result he keeps those he has.
static s64 UpdateMapSkill(CGameCampaignsScoresManager& scores, CGameCtnChallengeInfo& map)
{
    const CGameChallengeScores* const records = map.GeneralOfficialScores.Get();
    if (!records || records->Zones.empty() || map.OfficialBestRecord == kNoScore) return 0;
    const u32 formerSkill = map.OfficialRankCount, formerPlace = map.OfficialSecondRankCount;
    u32 skill = 0, place = 0, sameRecords = 0;
    if (!scores.ComputeMapSkill(*records, map.OfficialBestRecord, records->ZoneText, &skill) ||
        !records->PlaceRecord(records->ZoneText, map.OfficialBestRecord, &place, &sameRecords)) {
        skill = formerSkill;
        place = formerPlace;
    }
    TakeOwnRanking(map, { .Rank = formerSkill,
                          .SecondRank = formerPlace,
                          .Record = map.OfficialBestRecord,
                          .Count = skill,
                          .SecondCount = place });
    const auto points = [](u32 value) { return value == kNoScore ? 0 : s64(value); };
    return points(skill) - points(formerSkill);
}

static void AddPoints(SGameScoreValue& value, s64 change)
{
    const u32 amount = u32(std::min<s64>(std::abs(change), kNoScoreEither - 1));
    change < 0 ? value.Subtract(amount) : value.Add(amount);
    value.Commit();
}

static void ApplySkillChange(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign, s64 change)
{
    if (change == 0) return;
    SGameScoreValue& points = campaign.CampaignPlayerScores->Skill;
    AddPoints(points, change);
    points.IsChanged = false;
    CMwNodRef<CGamePlayerOfficialScores>& general = GetOwnScores()->SoloRecord;
    if (!general) general = new CGamePlayerOfficialScores;
    RefreshPlayerScoresIdentity(*general);
    AddPoints(general->Value, change);
    scores.ApplyGeneralPlayerScores(*general, GetPlayerZones(), true);
}

bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign)
{
    if (!HasRankings(campaign)) return false;
    if (campaign.CampaignScores->IsFixed) return true;
    s64 change = 0;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : campaign.ChallengeGroups)
        for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps) change += UpdateMapSkill(scores, *map);
    ApplySkillChange(scores, campaign, change);
    return true;
}

bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map)
{
    const auto campaign =
        std::ranges::find_if(campaigns, [&](const auto& each) { return each && each->GetMapGlobalIndex(&map) >= 0; });
    if (campaign == campaigns.end() || !HasRankings(**campaign)) return false;
    ApplySkillChange(scores, **campaign, UpdateMapSkill(scores, map));
    return true;
}
