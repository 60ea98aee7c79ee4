/*
 * Holds the scores of a title and turns a player's own results into ranks and skill points. The
 * manager owns the general scores, the campaigns and the maps, creates entries on demand and drops
 * those no longer wanted. Applying a player's record walks over the zones, asks the curve of each
 * for a rank and writes the result into the record's own zone entries. Skill points for a map take
 * another path: the record is first placed among the listed ones, and that place goes to the skill
 * computer.
 */
#include "game/scores/scores.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "game/scores/known_scores.h"
#include "game/scores/player_scores.h"
#include "game/scores/skill_score_computer.h"

#include <algorithm>
#include <unordered_set>

MW_CLASS_TABLE(CGameGeneralScores) = {
    .ClassId = 0x03065000,
    .Factory = MwNew<CGameGeneralScores>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.List.Archive(archive))},
    },
};

MW_CLASS_TABLE(CGameCampaignScores) = {
    .ClassId = 0x03063000,
    .Factory = MwNew<CGameCampaignScores>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.CampaignId, it.HasCampaignEnded);
            DoList(archive, it.Maps);
            it.List.Archive(archive);
        })},
    },
};

MW_CLASS_TABLE(CGameLadderScores) = {
    .ClassId = 0x030EE000,
    .Factory = MwNew<CGameLadderScores>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, DoFields(archive, it.Name, it.List))},
    },
};

MW_CLASS_TABLE(CGameChallengeScores) = {
    .ClassId = 0x03064000,
    .Factory = MwNew<CGameChallengeScores>,
    .MemberTags = kReadOnlyForScripts,
    .Members = {
        FIELD(ChallengeId, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.ChallengeId, it.WorldZone, it.ScoreKind, it.IsOfficial, it.FetchDate);
            DoList(archive, it.Zones, 12);
        })},
    },
};

MW_CLASS_TABLE(CGameCampaignsScoresManager) = {
    .ClassId = 0x03061000,
    .Factory = MwNew<CGameCampaignsScoresManager>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveScores(archive))},
    },
};

bool CGameLadderScores::SetPlayerPoints(std::u16string_view zone, u32 rank, float points)
{
    SGameZoneScores* const scores = List.Find(zone);
    // Ladder rankings have no map types; their curve is looked up under code 0.
    SGameRankingCurve* const curve = scores ? scores->FindCurve(0) : nullptr;
    return curve && curve->SetPlayerPoints(points, rank);
}

bool CGameLadderScores::CorrectKnownRank(std::u16string_view zone, u32 rank, float points)
{
    SGameZoneScores* const scores = List.Find(zone);
    SGameRankingCurve* const curve = scores ? scores->FindCurve(0) : nullptr;
    return curve && curve->CorrectKnownRank(points, rank);
}

void CGameChallengeScores::SZone::Archive(CClassicArchive& archive)
{
    DoFields(archive, Key, PlayersCount);
    archive.DoUnversionedNodList(&Scores);
    // Null entries are dropped after reading, because the searches below dereference each score
    // without a check.
    std::erase(Scores, CMwNodRef<CGameHighScore>());
}

const CGameChallengeScores::SZone* CGameChallengeScores::FindZone(std::u16string_view key) const
{
    const auto found = std::ranges::find(Zones, key, &SZone::Key);
    return found == Zones.end() ? nullptr : &*found;
}

bool CGameChallengeScores::NeedsUpdate(u32 refreshAge, u32 retryDelay) const
{
    u64 fetched = 0;
    PackedTimeToFileTime(FetchDate, &fetched);
    // Both waits must be over: the one since the last failure and the one since the last fetch. A
    // fresh failure therefore delays a new request even if the data is old.
    return IsRetryDue(FailureTime, retryDelay) && IsRetryDue(fetched, refreshAge);
}

std::optional<CGameChallengeScores::SPlace> CGameChallengeScores::PlaceRecord(std::u16string_view zone,
                                                                              u32 record) const
{
    const SZone* const list = FindZone(zone);
    if (!list || !KnownScore(record)) return {};
    SPlace place{ .Place = 1, .SameRecords = 0 };
    for (const auto& score : list->Scores) {
        // Players with an equal record share a place, since only strictly better times count.
        // Among 1000, 2000 and 2000, a record of 1500 gets place 2 with no equals, and 2000 gets
        // place 2 with two equals.
        place.Place += score->Time < record;
        place.SameRecords += score->Time == record;
    }
    // With three listed scores, 2001 comes to place 4. That holds only if the zone has no more
    // than three players; otherwise unlisted players may be ahead. An empty list of a zone with
    // players thus gives no place at all.
    const bool isBehindAll = place.Place > list->Scores.size();
    return isBehindAll && list->PlayersCount > list->Scores.size() ? std::nullopt : std::optional(place);
}

u32 CGameChallengeScores::FindRecordOf(std::string_view login, std::u16string_view zone) const
{
    u32 record = kNoScore;
    if (const SZone* const list = FindZone(zone))
        for (const auto& score : list->Scores)
            if (EqualsNoCase(score->Login, login)) record = std::min(record, score->Time);
    return record;
}

CGameCampaignsScoresManager::CGameCampaignsScoresManager()
    : General(new CGameGeneralScores), SkillComputer(new CGameSkillScoreComputer)
{
}

void CGameCampaignsScoresManager::ArchiveScores(CClassicArchive& archive)
{
    DoFields(archive, Name, General, SkillComputer);
    archive.DoUnversionedNodList(&m_Campaigns);
    // The maps are stored as a plain list without their uids. Reading rebuilds the keys from
    // `ChallengeId`, which therefore has to equal the key, as `GetMap` ensures.
    std::vector<CMwNodRef<CGameChallengeScores>> maps;
    for (const auto& [uid, map] : m_Maps) maps.push_back(map);
    archive.DoUnversionedNodList(&maps);
    // When writing, this must end here, as the steps below replace the contents with what was
    // read.
    if (archive.IsWriting) return;
    m_Maps.clear();
    for (const auto& map : maps)
        if (map) m_Maps.emplace(map->ChallengeId, map);
    // Other methods use `General` and `SkillComputer` without a null check, so a file that lacks
    // them must not leave them null.
    if (!General) General = new CGameGeneralScores;
    if (!SkillComputer) SkillComputer = new CGameSkillScoreComputer;
    std::erase(m_Campaigns, CMwNodRef<CGameCampaignScores>());
}

CGameCampaignScores* CGameCampaignsScoresManager::FindCampaign(CMwId campaign) const
{
    const auto found =
        std::ranges::find_if(m_Campaigns, [&](const auto& scores) { return scores->CampaignId == campaign; });
    return found == m_Campaigns.end() ? nullptr : found->Get();
}

CGameCampaignScores& CGameCampaignsScoresManager::GetCampaign(CMwId campaign)
{
    if (CGameCampaignScores* const known = FindCampaign(campaign)) return *known;
    // The list holds references to separate objects, so the returned campaign stays in place when
    // the list grows.
    CGameCampaignScores& scores = *m_Campaigns.emplace_back(new CGameCampaignScores);
    scores.CampaignId = campaign;
    return scores;
}

CGameChallengeScores* CGameCampaignsScoresManager::FindMap(std::string_view uid) const
{
    const auto found = m_Maps.find(uid);
    return found == m_Maps.end() ? nullptr : found->second.Get();
}

CGameChallengeScores& CGameCampaignsScoresManager::GetMap(const CFastString& uid)
{
    if (CGameChallengeScores* const known = FindMap(uid)) return *known;
    const CMwNodRef<CGameChallengeScores> map(new CGameChallengeScores);
    map->ChallengeId = uid;
    return *m_Maps.emplace(uid, map).first->second;
}

void CGameCampaignsScoresManager::PurgeCampaigns(std::span<const CMwId> kept)
{
    std::erase_if(m_Campaigns,
                  [&](const auto& scores) { return std::ranges::find(kept, scores->CampaignId) == kept.end(); });
    // The campaigns have to be purged first: only the maps of those that remain are collected
    // here.
    std::unordered_set<CFastString> maps;
    for (const auto& campaign : m_Campaigns)
        for (const CMwId map : campaign->Maps) maps.insert(map.GetText());
    // A reference count of 1 means that only `m_Maps` holds the map. A map in use elsewhere
    // survives even if no campaign lists it, so that `FindMap` and its holder keep sharing one
    // object.
    std::erase_if(m_Maps,
                  [&](const auto& each) { return each.second->GetRefCount() == 1 && !maps.contains(each.first); });
}

static void ApplyTo(CGameZoneScoresList& list, u32 mapTypeCode, CGamePlayerOfficialScores& record,
                    std::span<const CFastStringInt> zones, bool force)
{
    // `force` is for the case that the curves have changed but the player's score has not.
    if (!force && !record.Value.IsChanged) return;
    for (const CFastStringInt& key : zones) {
        CGameHighScore& entry = record.EnsureZone(key);
        entry.SetName(record.NickName);
        entry.Login = record.Login;
        entry.Time = record.Value.Current;
        SGameZoneScores* const zone = list.Find(key);
        const SGameRankingCurve* const curve = zone ? zone->FindCurve(mapTypeCode) : nullptr;
        // Without a curve the entry still receives name, login and time, but its rank and count
        // stay as they were.
        if (!curve) continue;
        entry.SetRank(record.HasScore() ? curve->RankForPoints(float(record.Value.Current)) : 0xFFFFFFFF);
        entry.Count = zone->PlayersCount;
    }
    // Clearing the mark makes the next call without `force` do nothing, and lets the next `Commit`
    // that changes the score take a new `Previous`.
    record.Value.IsChanged = false;
}

void CGameCampaignsScoresManager::ApplyCampaignPlayerScores(CMwId campaign, u32 mapTypeCode,
                                                            CGamePlayerOfficialScores& record,
                                                            std::span<const CFastStringInt> zones, bool force)
{
    // For an unknown campaign nothing is applied, and the record stays marked as changed for a
    // later call.
    if (CGameCampaignScores* const scores = FindCampaign(campaign))
        ApplyTo(scores->List, mapTypeCode, record, zones, force);
}

void CGameCampaignsScoresManager::ApplyGeneralPlayerScores(CGamePlayerOfficialScores& record,
                                                           std::span<const CFastStringInt> zones, bool force)
{
    ApplyTo(General->List, 0, record, zones, force);
}

bool CGameCampaignsScoresManager::ComputeMapSkill(const CGameChallengeScores& map, u32 record, std::u16string_view zone,
                                                  u32* skill)
{
    const auto place = map.PlaceRecord(zone, record);
    // A place exists only if the zone was found, so the second lookup cannot return null here. A
    // player count of 0 ends the computation below, and `skill` is then 0.
    const u32 players = place ? map.FindZone(zone)->PlayersCount : 0;
    *skill = 0;
    return players != 0 &&
           SkillComputer->ComputeSkillScore(record, players, place->SameRecords, place->Place, map.ScoreKind, skill);
}
