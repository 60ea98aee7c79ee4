#include "game/flow/scores/points.h"

#include "game/map/lists/campaign.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/scores.h"
#include "system/fids.h"

#include <algorithm>

void StoreOfficialResults(CGameCtnChallengeInfo& map, const CGameCtnChallengeInfo::SRanking& ranking)
{
    const EMedal medal = map.Medal;
    map.SetOfficialRanking(ranking);
    if (!IsSignedInPlayersTurn()) map.Medal = medal;
    if (CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores()) own->RecordMapResult(map);
}

// Returns how many medals the player has on the campaign's maps of the type `kind`, an EMapTypeCode. The player's place
// in the campaign depends on this number. For campaigns that are made from a folder, `kind` is Script, and the medals
// on all maps count.
u32 CountMedalsOnMapsOfKind(const CGameCtnCampaign& campaign, u32 kind)
{
    const bool isOwnKind = kind == CampaignTypeToMapTypeCode(campaign.Type);
    if (!isOwnKind || EMapTypeCode(kind) != EMapTypeCode::Script)
        return campaign.CountMedalsForMapType(EMapTypeCode(kind)).NbMedals;
    SMedalCounts counts;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : campaign.ChallengeGroups)
        for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps) counts.CountMedalAndLowerOnes(map->Medal);
    return counts.NbMedals;
}

bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign)
{
    CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    if (!own || !campaign.CampaignScores || !campaign.CampaignPlayerScores) return false;
    if (campaign.CampaignScores->HasCampaignEnded) return true;
    const u32 kind = CampaignTypeToMapTypeCode(campaign.Type);
    const u32 medals = CountMedalsOnMapsOfKind(campaign, kind);
    SGameScoreValue& value = campaign.CampaignPlayerScores->GetValue(kind);
    CGamePlayerOfficialScores& record = own->GetPlayerScores(campaign.CampaignId, kind);
    RefreshPlayerScoresIdentity(record);
    record.Value.Server = value.Server;
    for (SGameScoreValue* const score : { &value, &record.Value }) {
        score->SetNewFromServer();
        score->Commit();
        score->SetNew(medals);
        score->Commit();
    }
    scores.ApplyCampaignPlayerScores(campaign.CampaignId, kind, record, GetZonesForScores(), true);
    return true;
}

// Skill points.

static bool HasRankings(const CGameCtnCampaign& campaign)
{
    constexpr u32 kSkills = 2;
    if (!GetSignedInOrCurrentScores() || !campaign.CampaignScores || !campaign.CampaignPlayerScores) return false;
    if (campaign.CampaignScores->HasCampaignEnded) return true;
    const auto* const account = GetSignedInOrCurrentAccount();
    const SGameZoneScores* const zone = account ? campaign.CampaignScores->List.Find(account->OnlinePath) : nullptr;
    return zone && (zone->Fetch.Kinds & kSkills) != 0 && !IsPackedTimeZero(zone->Fetch.ServerDataDate) &&
           ComparePackedTimes(zone->Fetch.ServerDataDate, campaign.CampaignPlayerScores->ServerDataDate) >= 0;
}

// Updates the player's skill points on a map, and returns how many more there are than before. If they cannot be
// computed, the points in `told` count, or else the former ones.
static s64 UpdateMapSkill(CGameCampaignsScoresManager& scores, CGameCtnChallengeInfo& map, std::optional<u32> told = {})
{
    const CGameChallengeScores* const records = map.GeneralOfficialScores.Get();
    if (!records || records->Zones.empty() || !KnownScore(map.OfficialBestRecord)) return 0;
    const u32 formerSkill = map.OfficialRankCount, formerPlace = map.OfficialSecondRankCount;
    const auto place = records->PlaceRecord(records->WorldZone, map.OfficialBestRecord);
    u32 skill = 0;
    if (!scores.ComputeMapSkill(*records, map.OfficialBestRecord, records->WorldZone, &skill))
        skill = told.value_or(formerSkill);
    StoreOfficialResults(map, { .FormerSkillPoints = formerSkill,
                                .FormerPlace = formerPlace,
                                .Record = map.OfficialBestRecord,
                                .SkillPoints = skill,
                                .Place = place ? place->Place : formerPlace });
    return s64(KnownScore(skill).value_or(0)) - KnownScore(formerSkill).value_or(0);
}

static void AddPoints(SGameScoreValue& value, s64 change)
{
    const u32 amount = u32(std::min<s64>(std::abs(change), kAlsoNoScore - 1));
    change < 0 ? value.SubtractFromNewest(amount) : value.AddToNewest(amount);
    value.Commit();
}

static void ApplySkillChange(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign, s64 change)
{
    if (change == 0) return;
    SGameScoreValue& points = campaign.CampaignPlayerScores->Skill;
    AddPoints(points, change);
    points.IsChanged = false;
    CMwNodRef<CGamePlayerOfficialScores>& general = GetSignedInOrCurrentScores()->SoloRecord;
    if (!general) general = new CGamePlayerOfficialScores;
    RefreshPlayerScoresIdentity(*general);
    AddPoints(general->Value, change);
    scores.ApplyGeneralPlayerScores(*general, GetZonesForScores(), true);
}

bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign)
{
    if (!HasRankings(campaign)) return false;
    if (campaign.CampaignScores->HasCampaignEnded) return true;
    s64 change = 0;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : campaign.ChallengeGroups)
        for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps) change += UpdateMapSkill(scores, *map);
    ApplySkillChange(scores, campaign, change);
    return true;
}

bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map, std::optional<u32> told)
{
    const auto found =
        std::ranges::find_if(campaigns, [&](const auto& each) { return each && each->GetMapGlobalIndex(&map) >= 0; });
    if (found == campaigns.end()) return false;
    const CGameCtnCampaign& campaign = **found;
    const bool hasEnded = campaign.CampaignScores && campaign.CampaignScores->HasCampaignEnded;
    // True if the master server, after the player's points for the campaign, also sends the player's records on its
    // maps.
    const bool areRecordsTold = IsOfferedOnline("OfficialRecords") && !hasEnded;
    const CGameCampaignPlayerScores* const sums = campaign.CampaignPlayerScores.Get();
    // The player's points for the campaign, as the master server has sent them, already include `told`, the points on
    // this map. If `map` has no points yet, it gets them here. Otherwise, UpdateMapSkill would take them for new
    // points, and they would be added to the campaign's once more.
    if (!areRecordsTold && told && sums && KnownScore(sums->Skill.Server) && !KnownScore(map.OfficialRankCount))
        map.OfficialRankCount = *told;
    if (!HasRankings(campaign)) return false;
    // Adds nothing until the master server has sent the player's records on the campaign's maps. The points for the
    // campaign already include those on the maps, which would be counted twice.
    if (areRecordsTold && GetSignedInOrCurrentScores()->NeedsCampaignPlayerRecords(campaign.CampaignId, 0))
        return false;
    ApplySkillChange(scores, campaign, UpdateMapSkill(scores, map, told));
    return true;
}
