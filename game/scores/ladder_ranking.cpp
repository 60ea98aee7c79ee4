#include "game/scores/ladder_ranking.h"

#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/player_name.h"
#include "game/scores/logo.h"
#include "net/master/account_rules.h"
#include "system/packs/data.h"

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

bool CGameLadderRanking::ReadXml(const TiXmlElement& entry)
{
    const auto text = [&](const char* key) { return XmlReadElementText(entry.FirstChildElement(key)); };
    const auto number = [&](const char* key) {
        u32 value = 0;
        ParseNatural(text(key), &value);
        return value;
    };
    Name = FromUtf8(text("n"));
    NormalizePlayerName(Name);
    Path = FromUtf8(text("pa"));
    Login = NormalizeLogin(text("w"), false);
    ScoreStr = text("h");
    Ranking = number("g");
    Ranking2 = number("k");
    Score = number("x");
    Stars = number("j");
    ChildsCount = number("cc");
    IsFolder = number("fo") != 0;
    Logo = MakeLogo(text("lo"));
    SubGroupLogo = MakeLogo(text("sl"));
    return !Name.empty();
}

CPlugFileImg* CGameLadderRanking::GetLogoImage() const { return ::GetLogoImage(Logo.Get()); }
CPlugFileImg* CGameLadderRanking::GetSubGroupLogoImage() const { return ::GetLogoImage(SubGroupLogo.Get()); }
