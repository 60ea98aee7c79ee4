#pragma once

#include "game/menus/menus_part.h"

class CGameControlGridCard;

// The pages on which the player chooses a campaign. One page lists the campaigns of the game and the player's own one.
// The other page lists the player's groups, each of which has a campaign.
class CCampaignLists : public CGameMenusPart {
    MW_PART(CCampaignLists, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    void MenuCampaigns_Show();
    void MenuGroupCampaigns_Show();
    CMwNodRef<CGameLeague> GroupToManage;

private:
    void MenuSolo_OnItemSelected();
    void MenuSolo_OnBrowse();
    void MenuSolo_OnBack();
    void MenuCampaigns_ShowGameModes(bool areShown);
    void MenuCampaigns_OpenCampaign(CGameCtnCampaign* campaign);

    void MenuGroupCampaigns_OnBack();
    void MenuGroupCampaigns_OpenGroup();
    void OnGroupCardCreated(CControlBase* card);
    void ManageGroup(CGameLeague* group);
    CGameControlGridCard* FindGrid(const char* frame) const;
    void ShowNoCampaign() const;

    bool m_AreGameModesShown = false;
};
