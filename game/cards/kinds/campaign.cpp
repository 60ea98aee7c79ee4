#include "game/map/lists/campaign.h"
#include "game/cards/card.h"
#include "system/fids.h"

// A card that shows a campaign, and how many gold medals the player has won in it.
class CGameControlCardCtnCampaign : public CGameCardOf<CGameCtnCampaign> {
    MW_CLASS(CGameControlCardCtnCampaign, CGameControlCard)

    CGameControlCardCtnCampaign();

private:
    // Members that are set only through the class table.
    CFastStringInt StrRaceType, StrEnvironment, StrLeagueName, StrSkillRank, StrSkillScore;
};

MW_CLASS_TABLE(CGameControlCardCtnCampaign) = {
    .ClassId = 0x030D6000,
    .Factory = MwNew<CGameControlCardCtnCampaign>,
    .Members = {
        SHOWS(StrName, CGameCtnCampaign::Name),
        FIELD(StrRaceType),
        FIELD(StrEnvironment),
        FIELD(StrLeagueName),
        FIELD(StrSkillRank),
        FIELD(StrSkillScore),
        SHOWS(IconId, CGameCtnCampaign::IconId),
        SHOWS(NbMedals, CGameCtnCampaign::NbGoldMedals),
        SHOWS(Name, CGameCtnCampaign::Name),
    },
};

static constexpr SGameCardChild kCampaignChilds[] = {
    { "EnumIcon", "IconId" }, { "EntryRaceType", "StrRaceType" }, { "EntryEnvironment", "StrEnvironment" },
    { "EntryName", "Name" },  { "EntryNbMedals", "NbMedals" },    { "EntryLeagueName", "StrLeagueName" },
};
CGameControlCardCtnCampaign::CGameControlCardCtnCampaign() : CGameCardOf(kCampaignChilds) {}
