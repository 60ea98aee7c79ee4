#pragma once

#include "game/profile/chunks/map_records.h"

// Play times in seconds, by what the player did.
struct SGamePlayTimes {
    u32 InSolo = 0, InSoloRace = 0, InSoloPuzzle = 0, InSoloPlatform = 0, InSoloScript = 0;
    u32 InSplitScreen = 0, InHotSeat = 0;
    u32 InNetwork = 0, InNetworkTimeAttack = 0, InNetworkRounds = 0, InNetworkLaps = 0, InNetworkStunts = 0;
    u32 InNetworkCup = 0, InNetworkScript = 0;
    u32 InEditChallenge = 0;

    bool operator==(const SGamePlayTimes&) const = default;
    u32 GetPlay() const; // all times of play, without those in editors
    void Add(const SGamePlayTimes& other);
    void Archive(CClassicArchive& archive);
};

struct SGamePlayCounts {
    void Add(const SGamePlayCounts& other);
    void Subtract(const SGamePlayCounts& other);
    void Archive(CClassicArchive& archive);
    bool operator==(const SGamePlayCounts&) const = default;

    SGamePlayTimes Times = {};
    u32 Resets = 0, Finishes = 0;
};

struct SGamePlayerMapStats {
    void Archive(CClassicArchive& archive, bool isOnlineForm);

    SGameCtnIdentifier Map;
    CFastStringInt Name;
    SGamePlayCounts Played = {};
    SGamePlayCounts Unsent = {}; // the part that the master server does not know yet
};

class CGamePlayerProfileChunk_ChallengesStats : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_ChallengesStats, CGamePlayerProfileChunk)

    using SRecord = SGamePlayerMapStats;
    void OnArchiveRead() override { ++NbTimesRead; }
    void MarkSent(); // called if the records were uploaded as they are now
    // `former` holds the records as they were uploaded. The records have changed since the upload, so only what
    // `former` holds is marked as sent.
    void MarkSent(const CGamePlayerProfileChunk_ChallengesStats& former);
    std::vector<SRecord> Records;
    u32 NbTimesRead = 0;

protected:
    bool Merge(const CGamePlayerProfileChunk& saved, const CGamePlayerProfileChunk& former) override;

private:
    void ArchiveRecords(CClassicArchive& archive);
    u32 GetCount() const { return u32(Records.size()); }
};

// How long the player has played a title, and which maps most. Most figures follow from the records of the maps.
class CGamePlayerProfileChunk_GameStats : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_GameStats, CGamePlayerProfileChunk)

    void Add(const SGamePlayerMapStats& played); // the next `MergeAddedStatsAndRefresh` counts `played`
    // Called before an online copy takes the place of `maps`. What only this machine knows is added to that copy with
    // the next refresh.
    void TakeUnsentStatsFrom(CGamePlayerProfileChunk_ChallengesStats& maps);
    void MergeAddedStatsAndRefresh();

    u32 TotalTimeInEditReplay = 0, TotalTimeInEditSkin = 0, TotalTimeInDrovaLink = 0;
    u32 TotalNbChallenges = 0; // how many maps the player has made
    CMapRecords<CGamePlayerProfileChunk_ChallengesStats> Maps;

private:
    struct SStatsOverMaps : SGamePlayCounts {
        u32 Play = 0;
    };
    const CFastBuffer<CMwNodRef<CGamePlayerProfileChunk_ChallengesStats>>& ListChunks() const { return Maps.Chunks; }

    SStatsOverMaps m_Total, m_AveragePerMap, m_MaxOfOneMap;
    CFastStringInt MostPlayed, MostRaced, MostEdited, MostNetted;
    std::vector<SGamePlayerMapStats> m_StatsToAdd;
};
