#pragma once

#include "core/id.h"
#include "core/nod_link.h"
#include "game/scores/ladder_ranking.h"

class CGameCtnChallengeInfo;

// What the rankings of the master server list, each with what it tells besides.

class CGameLadderRankingPlayer : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingPlayer, CGameLadderRanking)

    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingPlayer; }
};

// By skill: in which league that puts a player.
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

// By what players achieved on a map, which may be here.
class CGameLadderRankingCtnChallengeAchievement : public CGameLadderRanking {
    MW_CLASS(CGameLadderRankingCtnChallengeAchievement, CGameLadderRanking)

    CMwNodRef<CGameLadderRanking> NewRanking() const override { return new CGameLadderRankingCtnChallengeAchievement; }
    bool ReadXml(const TiXmlElement& entry) override;

    CFastStringInt LnText, AText;
    u32 M = 0, D = 2, R = 0xFFFFFFFF;
    CFastString MapUid;
    CMwNodLink<CGameCtnChallengeInfo> MapInfo;
};
