/*
 * Lists the campaigns for several players in a grid and opens the picked one as a split-screen
 * game. Opening the page fills the grid and binds the back button. A click on a card runs the pick
 * handler, which reads the focused card, empties the grid, prepares the split screen and hands the
 * campaign to CCampaignPage in its coop form. The way back empties the grid too and returns to the
 * choice of the split-screen players.
 */
#include "game/application/ctn_app.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menu_pages/page_grids.h"
#include "game/menu_pages/solo/campaign_page.h"
#include "game/menu_pages/solo/campaign_rows.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "system/fids.h"

// The page with the campaigns for several players who play together.
class CCoopCampaignPage : public CGameMenusPart {
    MW_PART(CCoopCampaignPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { EmptyPageGrid(FindGrid()); }

private:
    void MenuCoopCampaign();
    void MenuCoopCampaign_OnBack();
    void OnCampaignPicked();
    CGameControlGridCard* FindGrid() const;
};

// clang-format off
MW_PART_TABLE(CCoopCampaignPage, MenusPart<CCoopCampaignPage>) = { 0x4E8, {
    ACTION(MenuCoopCampaign),
    ACTION(MenuCoopCampaign_OnBack),
} };
// clang-format on

CGameControlGridCard* CCoopCampaignPage::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindPage("FrameCoopCampaign"), "GridCampaigns");
}

void CCoopCampaignPage::MenuCoopCampaign()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameCoopCampaign");
    BindMenuControls(Menus, frame, { { "CardBack", "MenuCoopCampaign_OnBack" } });
    ShowCampaigns(FindGrid(), ListCampaigns(Menus.App.Get(), true), { *this, &CCoopCampaignPage::OnCampaignPicked });
    Menus.CurrentPage = EMenuPage::CoopCampaigns;
    Menus.ShowPageFrame(frame);
}

void CCoopCampaignPage::OnCampaignPicked()
{
    // Read before Clean, because the focused card is gone once the grid is empty. Without a
    // campaign in focus the page stays as it is.
    const CMwNodRef<CGameCtnCampaign> campaign = GetFocusedCampaign(FindGrid());
    if (!campaign) return;
    Clean();
    Menus.Part<CSplitScreenPages>().SetUpGame();
    Menus.Part<CCampaignPage>().OpenCampaign(campaign.Get(), CCampaignPage::EForm::Coop);
}

void CCoopCampaignPage::MenuCoopCampaign_OnBack()
{
    Clean();
    Menus.ShowPage(EMenuPage::SplitScreenPlayers);
}
