/*
 * Reads the entries of the master server's rankings, where each kind adds its own fields to those
 * of CGameLadderRanking. An override calls the base ReadXml first and, if that fails, returns
 * false with its own fields untouched.
 */
#include "game/online/ladder_rankings.h"

#include "game/map/lists/map_info_cache.h"
#include "game/scores/high_score.h"
#include "system/packs/data.h"
#include "xml/fields.h"

MW_CLASS_TABLE(CGameLadderRankingPlayer) = {
    .ClassId = 0x03097000,
    .Factory = MwNew<CGameLadderRankingPlayer>,
};
MW_CLASS_TABLE(CGameLadderRankingSkill) = {
    .ClassId = 0x03099000,
    .Factory = MwNew<CGameLadderRankingSkill>,
};
MW_CLASS_TABLE(CGameLadderRankingLeague) = {
    .ClassId = 0x03096000,
    .Factory = MwNew<CGameLadderRankingLeague>,
};
MW_CLASS_TABLE(CGameLadderRankingCtnChallengeAchievement) = {
    .ClassId = 0x030CA000,
    .Factory = MwNew<CGameLadderRankingCtnChallengeAchievement>,
};

// The logo object is made once and never replaced. ReadXml only gives it another address.
CGameLadderRankingSkill::CGameLadderRankingSkill() : DynamicLeagueLogo(new CSystemData) {}

bool CGameLadderRankingSkill::ReadXml(const TiXmlElement& entry)
{
    if (!CGameLadderRanking::ReadXml(entry)) return false;
    const CXmlShortNameChildFields fields(entry);
    DynamicLeagueName = fields.TextInt("y");
    DynamicLeagueLogo->SetUrl(fields.Text("z"));
    // Must follow the base ReadXml. Only an entry that leaves ScoreStr empty gets a text made from
    // Score.
    if (ScoreStr.empty()) ScoreStr = ToUtf8(FormatNumberWithSuffix(Score, u"sp"));
    return true;
}

bool CGameLadderRankingLeague::ReadXml(const TiXmlElement& entry)
{
    if (!CGameLadderRanking::ReadXml(entry)) return false;
    Level = CXmlShortNameChildFields(entry).Number("l");
    return true;
}

bool CGameLadderRankingCtnChallengeAchievement::ReadXml(const TiXmlElement& entry)
{
    if (!CGameLadderRanking::ReadXml(entry)) return false;
    const CXmlShortNameChildFields fields(entry);
    UnusedLnText = fields.TextInt("ln");
    UnusedAText = fields.TextInt("a");
    MapUid = fields.Text("u");
    UnusedD = fields.Number("d");
    UnusedM = fields.Number("m");
    UnusedR = fields.Number("r", 0xFFFFFFFF);
    // Needs MapUid from above. The search runs only here, so a map that becomes known later is not
    // linked until the entry is read again.
    MapInfo = MapInfoCache().FindByUidText(MapUid);
    return true;
}
