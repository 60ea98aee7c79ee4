#pragma once

#include "core/id.h"
#include "game/scores/zone_scores.h"

#include <map>
#include <optional>

class CGamePlayerOfficialScores;
class CGameSkillScoreComputer;

// Who is best in each zone, over all campaigns of a title.
class CGameGeneralScores : public CMwNod {
    MW_CLASS(CGameGeneralScores, CMwNod)

    CGameZoneScoresList List;
};

class CGameCampaignScores : public CMwNod {
    MW_CLASS(CGameCampaignScores, CMwNod)

    CMwId CampaignId;
    bool IsFixed = false; // it has ended
    std::vector<CMwId> Maps;
    CGameZoneScoresList List;
};

class CGameLadderScores : public CMwNod {
    MW_CLASS(CGameLadderScores, CMwNod)

    bool SetPlayerPoints(std::u16string_view zone, u32 rank, float points); // true when the zone changed
    bool SetZoneRanking(std::u16string_view zone, u32 rank, float points);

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
    bool NeedsUpdate(u32 refreshAge, u32 retryDelay) const; // s
    struct SPlace {
        u32 Place, SameRecords; // and how many share it
    };
    // Nothing without a list. Only the best are listed: behind them all, it is known only when there are no others.
    std::optional<SPlace> PlaceRecord(std::u16string_view zone, u32 record) const;
    u32 FindRecordOf(std::string_view login, std::u16string_view zone) const; // as it is listed

    CFastString ChallengeId;
    CFastStringInt ZoneText;
    u32 Mode = 0;
    bool IsOfficial = false;
    SPackedDateTime FetchDate; // UTC
    u64 FailureTime = 0;       // as files count it; 0: none. Not stored
    std::vector<SZone> Zones;
};

// All scores of a title that come from the master server.
class CGameCampaignsScoresManager : public CMwNod {
    MW_CLASS(CGameCampaignsScoresManager, CMwNod)

    CGameCampaignsScoresManager();

    CGameCampaignScores* FindCampaign(CMwId campaign) const;
    CGameCampaignScores& GetCampaign(CMwId campaign);
    CGameChallengeScores* FindMap(std::string_view uid) const;
    CGameChallengeScores& GetMap(const CFastString& uid);
    // Maps that no kept campaign has, and that nobody else holds, go too.
    void PurgeCampaigns(std::span<const CMwId> kept);

    // The player's own record takes its place in the zones. Without force, only when it changed.
    void ApplyCampaignPlayerScores(CMwId campaign, u32 kind, CGamePlayerOfficialScores& record,
                                   std::span<const CFastStringInt> zones, bool force);
    void ApplyGeneralPlayerScores(CGamePlayerOfficialScores& record, std::span<const CFastStringInt> zones, bool force);
    bool ComputeMapSkill(const CGameChallengeScores& map, u32 record, std::u16string_view zone, u32* skill);

    CFastStringInt Name;
    CMwNodRef<CGameGeneralScores> General;
    CMwNodRef<CGameSkillScoreComputer> SkillComputer;

private:
    void ArchiveScores(CClassicArchive& archive);

    std::vector<CMwNodRef<CGameCampaignScores>> m_Campaigns;
    std::map<CFastString, CMwNodRef<CGameChallengeScores>, std::less<>> m_Maps; // by uid
};
