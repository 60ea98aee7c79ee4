#pragma once

#include "core/id.h"
#include "game/scores/zone_scores.h"

#include <map>
#include <optional>

class CGamePlayerOfficialScores;
class CGameSkillScoreComputer;

// The best players and the rankings of zones, over all campaigns of a title.
class CGameGeneralScores : public CMwNod {
    MW_CLASS(CGameGeneralScores, CMwNod)

    CGameZoneScoresList List;
};

class CGameCampaignScores : public CMwNod {
    MW_CLASS(CGameCampaignScores, CMwNod)

    CMwId CampaignId;
    bool HasCampaignEnded = false;
    std::vector<CMwId> Maps;
    CGameZoneScoresList List;
};

class CGameLadderScores : public CMwNod {
    MW_CLASS(CGameLadderScores, CMwNod)

    bool SetPlayerPoints(std::u16string_view zone, u32 rank, float points); // true if the curve has changed
    bool CorrectKnownRank(std::u16string_view zone, u32 rank, float points);

    CFastStringInt Name;
    CGameZoneScoresList List;
};

// The records of a map, zone by zone.
class CGameChallengeScores : public CMwNod {
    MW_CLASS(CGameChallengeScores, CMwNod)

    struct SZone {
        CFastStringInt Key;
        u32 PlayersCount = 0;
        std::vector<CMwNodRef<CGameHighScore>> Scores; // the best first
        void Archive(CClassicArchive& archive);
    };
    const SZone* FindZone(std::u16string_view key) const;
    bool NeedsUpdate(u32 refreshAge, u32 retryDelay) const; // both arguments are in seconds
    struct SPlace {
        u32 Place, SameRecords; // SameRecords: how many of the listed players have the same record
    };
    // Returns the place that `record` has in the zone, or nothing if it is unknown. A list may hold only the best
    // players of its zone: then the place of a record behind all of them is unknown. So is every place in a zone
    // without a list.
    std::optional<SPlace> PlaceRecord(std::u16string_view zone, u32 record) const;
    u32 FindRecordOf(std::string_view login, std::u16string_view zone) const; // kNoScore if the player is not listed

    CFastString ChallengeId;
    CFastStringInt WorldZone;
    u32 ScoreKind = 0;
    bool IsOfficial = false;
    SPackedDateTime FetchDate; // UTC
    u64 FailureTime = 0;       // when a request last failed, or 0; not stored
    std::vector<SZone> Zones;
};

// A title's scores from the master server: those of zones, campaigns and maps.
class CGameCampaignsScoresManager : public CMwNod {
    MW_CLASS(CGameCampaignsScoresManager, CMwNod)

    CGameCampaignsScoresManager();

    CGameCampaignScores* FindCampaign(CMwId campaign) const;
    CGameCampaignScores& GetCampaign(CMwId campaign);
    CGameChallengeScores* FindMap(std::string_view uid) const;
    CGameChallengeScores& GetMap(const CFastString& uid);
    // Removes all campaigns except those in `kept`. Maps that belong to no campaign any more go, too, unless other code
    // holds them.
    void PurgeCampaigns(std::span<const CMwId> kept);

    // Finds the rank of the player's own record in each of `zones`. Without `force`, does nothing if the record has not
    // changed.
    void ApplyCampaignPlayerScores(CMwId campaign, u32 mapTypeCode, CGamePlayerOfficialScores& record,
                                   std::span<const CFastStringInt> zones, bool force);
    void ApplyGeneralPlayerScores(CGamePlayerOfficialScores& record, std::span<const CFastStringInt> zones, bool force);
    bool ComputeMapSkill(const CGameChallengeScores& map, u32 record, std::u16string_view zone, u32* skill);

    CFastStringInt Name;
    CMwNodRef<CGameGeneralScores> General;
    CMwNodRef<CGameSkillScoreComputer> SkillComputer;

private:
    void ArchiveScores(CClassicArchive& archive);

    std::vector<CMwNodRef<CGameCampaignScores>> m_Campaigns;
    std::map<CFastString, CMwNodRef<CGameChallengeScores>, std::less<>> m_Maps; // sorted by the uid of the map
};
