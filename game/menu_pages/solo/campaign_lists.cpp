/*
 * Shows the two pages from which a campaign is picked, one for solo play and one for groups, and
 * hands the choice to CCampaignPage. The Show methods fill a page and bind its buttons to action
 * names, which lead back here through the table of actions, while the cards of the grids call
 * their methods directly. The ways out of a page call Clean first, which empties both grids.
 * Whether the solo page shows campaigns or game modes is kept in one flag that outlasts a visit.
 */
#include "game/menu_pages/solo/campaign_lists.h"

#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/cards/kinds/league.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/page_grids.h"
#include "game/menu_pages/solo/campaign_page.h"
#include "game/menu_pages/solo/campaign_rows.h"
#include "game/menu_pages/solo/solo_scores.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "game/scores/league_manager.h"

// clang-format off
MW_PART_TABLE(CCampaignLists, MenusPart<CCampaignLists>) = { 0x4DC, {
    ACTION(MenuCampaigns_Show),
    ACTION(MenuSolo_OnBrowse),
    ACTION(MenuSolo_OnBack),
    ACTION(MenuGroupCampaigns_Show),
    ACTION(MenuGroupCampaigns_OnBack),
    MENU_RESULT(MenuGroupCampaigns_OnAdd, AddCampaignGroup),
} };
// clang-format on

constexpr const char *kSoloList = "FrameSoloCampaign", *kGroupList = "FrameGroupCampaign";

CGameControlGridCard* CCampaignLists::FindGrid(const char* frame) const
{
    // Both pages use the same name for their grid, so the search has to start at the frame of the
    // page.
    return FindNamed<CGameControlGridCard>(Menus.FindPage(frame), "GridCampaigns");
}

void CCampaignLists::ShowNoCampaign() const
{
    Menus.BasicDialogs->DoMessage(Translated(u"Error: the campaign was not found"), u"OK");
}

// Campaigns for one player.

void CCampaignLists::MenuCampaigns_Show()
{
    constexpr u32 kOwnIcon = 47;
    if (Menus.App) {
        Menus.App->Scores->StartUpdateSoloScores();
        Menus.App->Scores->StartUpdateScoresComputerScripts();
    }
    CGameMenuFrame* const frame = Menus.FindPage(kSoloList);
    // Applies the stored flag again, so a page that was left with the game modes open comes back
    // that way.
    MenuCampaigns_ShowGameModes(m_AreGameModesShown);
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame, { { "CardBrowse", "MenuSolo_OnBrowse" }, { "CardBack", "MenuSolo_OnBack" } });
    auto rows = ListCampaigns(Menus.App.Get(), false);
    // This last row carries no campaign. MenuSolo_OnItemSelected recognizes it by exactly that.
    CControlListItem& own = *rows.emplace_back(new CControlListItem);
    own.StrInt1 = Translated(u"My Campaign");
    own.Nat1 = kOwnIcon;
    ShowCampaigns(FindGrid(kSoloList), rows, { *this, &CCampaignLists::MenuSolo_OnItemSelected });
    Menus.Part<CSoloScores>().ShowSkillsAlone(frame);
    Menus.CurrentPage = EMenuPage::Campaigns;
    Menus.ShowPageFrame(frame);
}

// Opens the campaign that was picked. If it is the player's own one, and the page has a choice of game modes, shows
// that choice instead.
void CCampaignLists::MenuSolo_OnItemSelected()
{
    CGameControlGridCard* const grid = FindGrid(kSoloList);
    // Without this check, a call with nothing focused would look like a click on the player's own
    // campaign, because neither gives a campaign.
    if (!GetFocusedNod(grid)) return;
    if (CGameCtnCampaign* const campaign = GetFocusedCampaign(grid)) return MenuCampaigns_OpenCampaign(campaign);
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile || !Menus.App) return;
    if (FindControlByName(Menus.FindPage(kSoloList), "FrameGameModesSK"))
        MenuCampaigns_ShowGameModes(true);
    else
        MenuCampaigns_OpenCampaign(profile->GetOwnCampaign(Menus.App->VehicleCollection).Get());
}

void CCampaignLists::MenuCampaigns_ShowGameModes(bool areShown)
{
    // MenuSolo_OnBack reads this flag, so it must change together with the two frames, of which
    // one is shown at a time.
    m_AreGameModesShown = areShown;
    CGameMenuFrame* const frame = Menus.FindPage(kSoloList);
    SetControlVisible(FindControlByName(frame, "FrameCampaigns"), !areShown);
    SetControlVisible(FindControlByName(frame, "FrameGameModesSK"), areShown);
}

void CCampaignLists::MenuCampaigns_OpenCampaign(CGameCtnCampaign* campaign)
{
    if (!campaign) return ShowNoCampaign();
    // Clean empties the grid, whose rows may hold the last reference to the campaign.
    const CMwNodRef<CGameCtnCampaign> held = campaign;
    Clean();
    // The last argument tells the campaign page that it was opened from this list, so that its
    // back button returns here and not to the main menu.
    Menus.Part<CCampaignPage>().OpenCampaign(campaign, CCampaignPage::EForm::Solo, true);
}

void CCampaignLists::MenuSolo_OnBrowse()
{
    Clean();
    Menus.RunAction("MenuPlayChallenge_OnDefault");
}

void CCampaignLists::MenuSolo_OnBack()
{
    // The first step back only closes the choice of game modes; the next one leaves the page.
    if (m_AreGameModesShown) return MenuCampaigns_ShowGameModes(false);
    Clean();
    Menus.ShowPage(EMenuPage::Main);
}

void CCampaignLists::Clean()
{
    // Empties the grids of both pages, so the method can be called without knowing which of them
    // is open.
    for (const char* const frame : { kSoloList, kGroupList }) EmptyPageGrid(FindGrid(frame));
    Menus.Part<CSoloScores>().Clean();
}

// Campaigns for groups of players.

static CFastString NameGroupCard(CMwNod* nod)
{
    // Null and nods of other kinds get the card "Empty".
    return nod && nod->IsKindOf(ClassIdOf<CGameLeague>) ? "GroupWithSettings" : "Empty";
}

void CCampaignLists::MenuGroupCampaigns_Show()
{
    CGameMenuFrame* const frame = Menus.FindPage(kGroupList);
    Menus.SetupCardHeader(frame, {}, {}, {});
    for (const char* const hidden : { "FrameLadder", "SubFrameZones", "FrameScores" })
        SetControlVisible(FindControlByName(frame, hidden), false);
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuGroupCampaigns_OnBack" },
                       { "CardAdd", "MenuGroupCampaigns_OnAdd", { .IsHidden = true } } });
    CGameControlGridCard* const grid = FindGrid(kGroupList);
    SetUpPageGrid(grid, NameGroupCard, { *this, &CCampaignLists::MenuGroupCampaigns_OpenGroup });
    // Set before the grid is filled, so that cards created by FillPageGrid are reported to
    // OnGroupCardCreated.
    if (grid) grid->GetCardManager()->CardCreatedCallback = { *this, &CCampaignLists::OnGroupCardCreated };
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // Without a server or its manager of groups, the page still opens, but no groups are filled
    // in.
    if (server && server->SubscribedGroupsManager) FillPageGrid(grid, server->SubscribedGroupsManager->GetLeagues());
    Menus.CurrentPage = EMenuPage::GroupCampaigns;
    Menus.ShowPageFrame(frame);
}

void CCampaignLists::OnGroupCardCreated(CControlBase* card)
{
    // Cards that are not for a group, such as the empty ones, are skipped. On the others, the
    // control for unsubscribing leads to ManageGroup, which does not unsubscribe by itself.
    if (auto* const group = NodAs<CGameControlCardLeague>(card))
        group->UnsubscribeCallback = { *this, &CCampaignLists::ManageGroup };
}

void CCampaignLists::ManageGroup(CGameLeague* group)
{
    // Null clears the group of an earlier call and leaves the menu result alone. The group is
    // stored before the result is set, so it is there for whoever handles the result.
    GroupToManage = group;
    if (group) Menus.MenuResult = EMenuResult::ManageCampaignGroup;
}

void CCampaignLists::MenuGroupCampaigns_OpenGroup()
{
    const auto* const group = NodAs<CGameLeague>(GetFocusedNod(FindGrid(kGroupList)));
    if (!group || !Menus.App) return;
    // The login identifies the campaign and the name is passed along with it. The reference is
    // taken before Clean, and `group` is not used after it, because Clean empties the grid that
    // the group came from.
    const CMwNodRef<CGameCtnCampaign> campaign =
        &Menus.App->Scores->GetOrCreateExtraCampaign(group->Name, CMwId(group->Login));
    Clean();
    Menus.Part<CCampaignPage>().OpenCampaign(campaign.Get(), CCampaignPage::EForm::Group);
}

void CCampaignLists::MenuGroupCampaigns_OnBack()
{
    Clean();
    Menus.ShowPage(EMenuPage::Main);
}
