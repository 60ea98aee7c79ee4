#pragma once

#include "core/id.h"
#include "core/nod_link.h"
#include "game/scores/ladder_ranking.h"

class CGameCtnChallengeInfo;

// The kinds of entries in the rankings of the master server.

class CGameLadderRankingPlayer : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingPlayer, CGameLadderRanking)

    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingPlayer; }
};

// An entry of a ranking by skill, with the name and the logo of a league.
class CGameLadderRankingSkill : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingSkill, CGameLadderRanking)

    CGameLadderRankingSkill();
    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingSkill; }
    bool ReadXml(const TiXmlElement& entry) override;

    CFastStringInt DynamicLeagueName;
    const CMwNodRef<CSystemData> DynamicLeagueLogo;
};

class CGameLadderRankingLeague : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingLeague, CGameLadderRanking)

    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingLeague; }
    bool ReadXml(const TiXmlElement& entry) override;

    u32 Level = 0;
};

// What a player has achieved on a map. `MapInfo` is null if the map is not known here.
class CGameLadderRankingCtnChallengeAchievement : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingCtnChallengeAchievement, CGameLadderRanking)

    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingCtnChallengeAchievement; }
    bool ReadXml(const TiXmlElement& entry) override;

    CFastStringInt UnusedLnText, UnusedAText;
    u32 UnusedM = 0, UnusedD = 2, UnusedR = 0xFFFFFFFF;
    CFastString MapUid;
    CMwNodLink<CGameCtnChallengeInfo> MapInfo;
};
