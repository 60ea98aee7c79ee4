/*
 * Fills a ranking entry from the short-named children of an XML element. Logos are kept as data
 * objects made from their URLs, and their images are looked up only when a getter asks for them.
 */
#include "game/scores/ladder_ranking.h"

#include "game/player_name.h"
#include "game/scores/logo.h"
#include "net/master/account_rules.h"
#include "system/packs/data.h"
#include "xml/fields.h"

MW_CLASS_TABLE(CGameLadderRanking) = {
    .ClassId = 0x03076000,
    .Factory = MwNew<CGameLadderRanking>,
    .Members = {
        FIELD(Name),
        FIELD(Path),
        FIELD(Login),
        FIELD(ScoreStr),
        FIELD(Ranking),
        FIELD(Ranking2),
        FIELD(Score),
        FIELD(Stars),
        FIELD(ChildsCount),
        FIELD(IsFolder),
    },
};

// All fields are assigned even when the result is false, so an entry without a name has lost its
// earlier values.
bool CGameLadderRanking::ReadXml(const TiXmlElement& entry)
{
    const CXmlShortNameChildFields fields(entry);
    Name = fields.TextInt("n");
    NormalizePlayerName(Name);
    Path = fields.TextInt("pa");
    Login = NormalizeLogin(fields.Text("w"), false);
    ScoreStr = fields.Text("h");
    Ranking = fields.Number("g");
    Ranking2 = fields.Number("k");
    Score = fields.Number("x");
    Stars = fields.Number("j");
    ChildsCount = fields.Number("cc");
    IsFolder = fields.Flag("fo");
    Logo = MakeLogo(fields.Text("lo"));
    SubGroupLogo = MakeLogo(fields.Text("sl"));
    return !Name.empty();
}

// The `::` is needed because the member of the same name hides the free function.
CPlugFileImg* CGameLadderRanking::GetLogoImage() const { return ::GetLogoImage(Logo.Get()); }
CPlugFileImg* CGameLadderRanking::GetSubGroupLogoImage() const { return ::GetLogoImage(SubGroupLogo.Get()); }
