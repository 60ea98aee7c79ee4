#pragma once

#include "core/id.h"
#include "game/scores/fetch_state.h"
#include "game/scores/score_value.h"

// The player's own score of one kind, and its place in each of the player's zones.
class CGamePlayerOfficialScores : public CMwNod {
    MW_CLASS(CGamePlayerOfficialScores, CMwNod)

    struct SZone {
        CFastStringInt Zone;
        CMwNodRef<CGameHighScore> Score; // never null
    };

    CGameHighScore* FindZone(std::u16string_view zone) const;
    CGameHighScore& EnsureZone(const CFastStringInt& zone);
    void ClearZones() { m_Zones.clear(); }
    const std::vector<SZone>& GetZones() const { return m_Zones; }
    bool HasScore() const { return Value.Current != kNoScore; }

    CFastString Login;
    CFastStringInt NickName;
    SGameScoreValue Value;
    SGameFetchState Fetch; // not stored, so solo scores are asked for again after a start of the program

private:
    void ArchiveScores(CClassicArchive& archive);

    std::vector<SZone> m_Zones;
};

// The player's scores in a campaign: skill points, and the medals on each kind of map.
class CGameCampaignPlayerScores : public CMwNod {
    MW_CLASS(CGameCampaignPlayerScores, CMwNod)

    struct SMedalScore {
        u32 MapTypeCode = 0;
        SGameScoreValue Value = {};
        void Archive(CClassicArchive& archive);
    };
    SGameScoreValue& GetValue(u32 mapTypeCode); // kSkillPoints: skill points
    void Reset();

    static constexpr u32 kSkillPoints = 0xFFFFFFFF;

    CMwId CampaignId;
    SPackedDateTime ServerDataDate;
    SGameScoreValue Skill;
    std::vector<SMedalScore> MedalScores;
    SGameFetchState Fetch;
};
