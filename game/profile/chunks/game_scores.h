#pragma once

#include "game/profile/chunks/map_records.h"
#include "game/scores/map_score.h"
#include "game/scores/player_scores.h"

class CGameCtnChallengeInfo;

class CGamePlayerProfileChunk_ChallengesScores : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_ChallengesScores, CGamePlayerProfileChunk)

    using SRecord = SGamePlayerMapScore;
    void OnArchiveRead() override { ++NbTimesRead; }
    void ForgetAccount(); // keeps the best times and medals, but no official records
    std::vector<SRecord> Records;
    u32 NbTimesRead = 0;

protected:
    bool Merge(const CGamePlayerProfileChunk& saved, const CGamePlayerProfileChunk& former) override;

private:
    void ArchiveRecords(CClassicArchive& archive);
    u32 GetCount() const { return u32(Records.size()); }
};

// The player's scores in a title: for each campaign, for the whole title, and for each map.
class CGamePlayerProfileChunk_GameScores : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_GameScores, CGamePlayerProfileChunk)

    void AddPendingRecords(std::span<const SGamePlayerMapScore> records); // the records count after MergePendingRecords
    void MergePendingRecords();
    void RecordMapResult(const CGameCtnChallengeInfo& map); // copies the official result from `map` into its record

    CGamePlayerOfficialScores* FindPlayerScores(CMwId campaign, u32 mapTypeCode) const;
    CGamePlayerOfficialScores& GetPlayerScores(CMwId campaign, u32 mapTypeCode);
    CGameCampaignPlayerScores& GetCampaignPlayerScores(CMwId campaign);
    void ResetPlayerScores();
    void ForgetAccount(); // the scores of the next account are then fetched at once
    void ClearZoneEntries();
    void PurgeCampaigns(std::span<const CMwId> kept);

    void WantCampaignPlayerRecords(CMwId campaign);
    void OnCampaignPlayerRecords(CMwId campaign, bool hasSucceeded);
    // `delay`: how many seconds must have passed since the last request failed
    bool NeedsCampaignPlayerRecords(CMwId campaign, u32 delay) const;

    CMwNodRef<CGamePlayerOfficialScores> SoloRecord, LadderRecord; // null while the player has none
    CMapRecords<CGamePlayerProfileChunk_ChallengesScores> Maps;

private:
    struct SPlayerScores {
        CMwId Campaign;
        u32 MapTypeCode = 0;
        CMwNodRef<CGamePlayerOfficialScores> Scores; // never null
    };
    struct SRecordsToFetch {
        CMwId Campaign;
        u32 IsWanted = 1;
        u64 FailureTime = 0; // when the last request for these scores failed, as GetFileTimeNow returns it; not stored
        void Archive(CClassicArchive& archive);
    };
    void ArchiveScores(CClassicArchive& archive);
    u32 GetGlobalSkillPoints() const;
    const CFastBuffer<CMwNodRef<CGamePlayerProfileChunk_ChallengesScores>>& ListChunks() const { return Maps.Chunks; }

    std::vector<SPlayerScores> m_PlayerScores;
    std::vector<CMwNodRef<CGameCampaignPlayerScores>> m_Campaigns;
    std::vector<SRecordsToFetch> m_RecordsToFetch;
    std::vector<SGamePlayerMapScore> m_PendingRecords;
};
