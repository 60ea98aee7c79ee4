/*
 * Keeps the player's results: records for single maps in one chunk class, and scores for campaigns
 * and map types in the other. Records that find no place yet wait in m_PendingRecords until
 * MergePendingRecords can hand them to `Maps`. Wishes for campaign records go from
 * WantCampaignPlayerRecords through NeedsCampaignPlayerRecords to OnCampaignPlayerRecords, which
 * ends them or notes the failure. Both classes have a ForgetAccount that drops what belongs to the
 * account, and archiving leaves some data out of the master server's form.
 */
#include "game/profile/chunks/game_scores.h"

#include "core/chunk_rows.h"
#include "game/map/lists/challenge_info.h"
#include "system/fids.h"

MW_CLASS_TABLE(CGamePlayerProfileChunk_ChallengesScores) = {
    .ClassId = 0x03149000,
    .Factory = MwNew<CGamePlayerProfileChunk_ChallengesScores>,
    .Members = {
        VALUE(u32, ChallengesScoresCount, .Access = kRead, GET(GetCount)),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveRecords(archive))},
    },
};

MW_CLASS_TABLE(CGamePlayerProfileChunk_GameScores) = {
    .ClassId = 0x03146000,
    .Factory = MwNew<CGamePlayerProfileChunk_GameScores>,
    .Members = {
        VALUE(u32, GlobalSkillPoints, .Access = kRead, GET(GetGlobalSkillPoints)),
        VALUE(CFastBuffer<CMwNodRef<CGamePlayerProfileChunk_ChallengesScores>>, ChallengesScoresChunks, .Access = kRead,
              GET(ListChunks)),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveScores(archive))},
    },
};

// Records for the master server are written without IsUnsent, because they are no longer unsent once they have
// arrived.
void CGamePlayerProfileChunk_ChallengesScores::ArchiveRecords(CClassicArchive& archive)
{
    if (!archive.IsWriting || !IsArchivingOnlineForm()) return DoList(archive, Records, 72);
    // The flags are cleared in a copy, because the upload can still fail and `Records` must then
    // go on showing what is unsent.
    std::vector<SGamePlayerMapScore> uploaded = Records;
    for (SGamePlayerMapScore& record : uploaded) record.IsUnsent = false;
    DoList(archive, uploaded, 72);
}

void CGamePlayerProfileChunk_ChallengesScores::ForgetAccount()
{
    // Fields not named here return to their defaults. What the player achieved on the map stays,
    // along with whether it is still to be sent.
    for (SRecord& each : Records)
        each = { .Map = each.Map, .BestTime = each.BestTime, .Medal = each.Medal, .IsUnsent = each.IsUnsent };
}

// Requires `saved` to be a chunk of this same class, as the cast does not check it. Records for
// which `maps` yields nothing are passed over.
bool CGamePlayerProfileChunk_ChallengesScores::Merge(const CGamePlayerProfileChunk& saved,
                                                     const CGamePlayerProfileChunk&)
{
    CMapRecords<CGamePlayerProfileChunk_ChallengesScores> maps;
    maps.Bind({ this });
    for (const SRecord& theirs : static_cast<const CGamePlayerProfileChunk_ChallengesScores&>(saved).Records)
        if (SRecord* const own = maps.Get(theirs.Map)) own->Merge(theirs);
    return true;
}

void CGamePlayerProfileChunk_GameScores::SRecordsToFetch::Archive(CClassicArchive& archive)
{
    // FailureTime is not stored, so a failure in an earlier run of the program does not delay the
    // next attempt.
    DoFields(archive, Campaign, IsWanted);
}

void CGamePlayerProfileChunk_GameScores::ArchiveScores(CClassicArchive& archive)
{
    DoFields(archive, SoloRecord, LadderRecord);
    archive.DoCount(&m_PlayerScores, 12);
    for (SPlayerScores& each : m_PlayerScores) {
        DoFields(archive, each.Campaign, each.MapTypeCode, each.Scores);
        // Other methods use Scores without a check, so an entry that was read without them gets
        // empty ones.
        if (!each.Scores) each.Scores = new CGamePlayerOfficialScores;
    }
    archive.DoUnversionedNodList(&m_Campaigns);
    // Null entries are dropped because the methods below dereference every campaign.
    std::erase(m_Campaigns, CMwNodRef<CGameCampaignPlayerScores>());
    DoList(archive, m_RecordsToFetch, 8);
    if (!IsArchivingOnlineForm())
        DoList(archive, m_PendingRecords, 72); // scores on maps that MergePendingRecords will take over
}

// Gives 0 both when there is no solo record and when the record has no score yet.
u32 CGamePlayerProfileChunk_GameScores::GetGlobalSkillPoints() const
{
    return SoloRecord && SoloRecord->HasScore() ? SoloRecord->Value.Current : 0;
}

// Appends without looking for duplicates; several records of one map are merged one after another
// later.
void CGamePlayerProfileChunk_GameScores::AddPendingRecords(std::span<const SGamePlayerMapScore> records)
{
    m_PendingRecords.insert(m_PendingRecords.end(), records.begin(), records.end());
}

// The condition does the merging, too, which works because it is applied exactly once to each
// record. A record goes when it was merged, or when its map has no assigned Id and so could never
// be matched. The others wait for a later call.
void CGamePlayerProfileChunk_GameScores::MergePendingRecords()
{
    std::erase_if(m_PendingRecords, [this](const SGamePlayerMapScore& pending) {
        SGamePlayerMapScore* const record = Maps.Get(pending.Map);
        if (record) record->Merge(pending);
        return record || !pending.Map.Id.IsAssigned();
    });
}

void CGamePlayerProfileChunk_GameScores::RecordMapResult(const CGameCtnChallengeInfo& map)
{
    SGamePlayerMapScore* const record = Maps.Get(map.MapIdent);
    if (!record) return;
    // Medal keeps the best value so far, while OfficialMedal below takes the map's value even if
    // it is lower. With Medal at 3 and a map value of 2, Medal stays 3 and OfficialMedal becomes
    // 2.
    record->Medal = std::max(record->Medal, u32(map.OfficialMedal));
    record->OfficialRankingDate = map.OfficialRankingDate;
    record->OfficialRecordDate = map.OfficialRecordDate;
    record->OfficialFormerSkillPoints = map.OfficialRank;
    record->OfficialSkillPoints = map.OfficialRankCount;
    record->OfficialFormerPlace = map.OfficialSecondRank;
    record->OfficialPlace = map.OfficialSecondRankCount;
    record->OfficialMedal = u32(map.OfficialMedal);
    record->OfficialRecordExtra = map.OfficialRecordExtra;
    record->OfficialPrevBestRecord = map.OfficialPrevBestRecord;
    record->OfficialBestRecord = map.OfficialBestRecord;
}

// An entry is identified by campaign and map type together. The scores belong to m_PlayerScores;
// null means that there is no such entry.
CGamePlayerOfficialScores* CGamePlayerProfileChunk_GameScores::FindPlayerScores(CMwId campaign, u32 mapTypeCode) const
{
    const auto found = std::ranges::find_if(m_PlayerScores, [&](const SPlayerScores& each) {
        return each.Campaign == campaign && each.MapTypeCode == mapTypeCode;
    });
    return found == m_PlayerScores.end() ? nullptr : found->Scores.Get();
}

// The reference outlasts growth of m_PlayerScores, since the scores are separate objects, but not
// the removal of the entry by PurgeCampaigns.
CGamePlayerOfficialScores& CGamePlayerProfileChunk_GameScores::GetPlayerScores(CMwId campaign, u32 mapTypeCode)
{
    if (CGamePlayerOfficialScores* const known = FindPlayerScores(campaign, mapTypeCode)) return *known;
    return *m_PlayerScores.emplace_back(SPlayerScores{ campaign, mapTypeCode, new CGamePlayerOfficialScores }).Scores;
}

CGameCampaignPlayerScores& CGamePlayerProfileChunk_GameScores::GetCampaignPlayerScores(CMwId campaign)
{
    const auto found =
        std::ranges::find_if(m_Campaigns, [&](const auto& scores) { return scores->CampaignId == campaign; });
    if (found != m_Campaigns.end()) return **found;
    CGameCampaignPlayerScores& scores = *m_Campaigns.emplace_back(new CGameCampaignPlayerScores);
    // Must be set before returning, or the next call would not find this entry and would add
    // another.
    scores.CampaignId = campaign;
    return scores;
}

// Clears the values only: zones and the state of fetching stay, and so does LadderRecord.
// ForgetAccount clears those as well.
void CGamePlayerProfileChunk_GameScores::ResetPlayerScores()
{
    if (SoloRecord) SoloRecord->Value = {};
    for (const SPlayerScores& each : m_PlayerScores) each.Scores->Value = {};
    for (const auto& campaign : m_Campaigns) campaign->Reset();
}

void CGamePlayerProfileChunk_GameScores::ForgetAccount()
{
    ResetPlayerScores();
    ClearZoneEntries();
    if (LadderRecord) LadderRecord->Value = {};
    // The list holds copies of the references, but they lead to the same objects, so the
    // assignment reaches the real records.
    for (const auto& record : { SoloRecord, LadderRecord })
        if (record) record->Fetch = {};
    for (const SPlayerScores& each : m_PlayerScores) each.Scores->Fetch = {};
    for (const auto& campaign : m_Campaigns) campaign->Fetch = {};
}

void CGamePlayerProfileChunk_GameScores::ClearZoneEntries()
{
    for (const auto& record : { SoloRecord, LadderRecord })
        if (record) record->ClearZones();
    for (const SPlayerScores& each : m_PlayerScores) each.Scores->ClearZones();
}

// Removes what belongs to campaigns outside `kept` from all three lists that are sorted by
// campaign. An empty `kept` removes everything in them; m_PendingRecords is not touched.
void CGamePlayerProfileChunk_GameScores::PurgeCampaigns(std::span<const CMwId> kept)
{
    const auto isGone = [&](CMwId campaign) { return std::ranges::find(kept, campaign) == kept.end(); };
    std::erase_if(m_PlayerScores, [&](const SPlayerScores& each) { return isGone(each.Campaign); });
    std::erase_if(m_Campaigns, [&](const auto& scores) { return isGone(scores->CampaignId); });
    std::erase_if(m_RecordsToFetch, [&](const SRecordsToFetch& toFetch) { return isGone(toFetch.Campaign); });
}

// An existing entry is used again with its FailureTime, so asking once more does not shorten the
// wait after a failure.
void CGamePlayerProfileChunk_GameScores::WantCampaignPlayerRecords(CMwId campaign)
{
    const auto found = std::ranges::find(m_RecordsToFetch, campaign, &SRecordsToFetch::Campaign);
    (found == m_RecordsToFetch.end() ? m_RecordsToFetch.emplace_back(SRecordsToFetch{ .Campaign = campaign }) : *found)
        .IsWanted = 1;
}

// Success removes the entry, so NeedsCampaignPlayerRecords returns false until the records are
// wanted again. After a failure the entry stays wanted, and the time noted here holds back the
// next attempt. An answer for a campaign without an entry is ignored.
void CGamePlayerProfileChunk_GameScores::OnCampaignPlayerRecords(CMwId campaign, bool hasSucceeded)
{
    const auto found = std::ranges::find(m_RecordsToFetch, campaign, &SRecordsToFetch::Campaign);
    if (found == m_RecordsToFetch.end()) return;
    if (hasSucceeded)
        m_RecordsToFetch.erase(found);
    else
        found->FailureTime = GetFileTimeNow();
}

// True only for a campaign that is still wanted and whose last failure, if any, lies far enough
// back for `delay`.
bool CGamePlayerProfileChunk_GameScores::NeedsCampaignPlayerRecords(CMwId campaign, u32 delay) const
{
    const auto found = std::ranges::find(m_RecordsToFetch, campaign, &SRecordsToFetch::Campaign);
    return found != m_RecordsToFetch.end() && found->IsWanted != 0 && IsRetryDue(found->FailureTime, delay);
}
