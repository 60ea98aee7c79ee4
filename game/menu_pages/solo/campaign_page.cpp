/*
 * Runs the page that shows the maps of the current campaign, one group at a time, or its rankings
 * when no group is chosen. The campaign is kept in the app, while form, group, page number and
 * marked map are kept here. OpenCampaign resets the choice and shows the page: MenuCampaign_Init
 * prepares the grid, and MenuCampaign_Update fills it. Later clicks change the group, page or mark
 * and refresh what depends on it. The page number is saved under the current group, so it must be
 * saved before the group changes.
 */
#include "game/menu_pages/solo/campaign_page.h"

#include "control/frame_animated.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/cards/card_generic.h"
#include "game/cards/kinds/map.h"
#include "game/dialogs/card_leagues.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/dialogs/player/map_rankings.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/map_choosers.h"
#include "game/menu_pages/page_grids.h"
#include "game/menu_pages/solo/solo_scores.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CCampaignPage, MenusPart<CCampaignPage>) = { 0x4C0, {
    MENUS_ACTION(MenuCampaign_Show, ShowForm<EForm::Solo>),
    MENUS_ACTION(MenuCampaign_ShowCoop, ShowForm<EForm::Coop>),
    MENUS_ACTION(MenuCampaign_ShowGroup, ShowForm<EForm::Group>),
    ACTION(ResetCampaignSelection),
    ACTION(MenuCampaign_OnBack),
    ACTION(MenuCampaign_OnRankings),
    MENUS_ACTION(MenuSolo_SetModeStart, SelectGroup<0>),
    MENUS_ACTION(MenuSolo_SetModeEasy, SelectGroup<1>),
    MENUS_ACTION(MenuSolo_SetModeNormal, SelectGroup<2>),
    MENUS_ACTION(MenuSolo_SetModeHard, SelectGroup<3>),
    MENUS_ACTION(MenuSolo_SetModeExtreme, SelectGroup<4>),
    ACTION(MenuCampaignChallenges_OnChallengeGridPrevPage),
    ACTION(MenuCampaignChallenges_OnChallengeGridNextPage),
    ACTION(MenuCampaignChallenges_OnToggleLadder),
    ACTION(MenuCampaignChallenges_OnChallengeCardRemovedConfirmed),
} };
// clang-format on

static bool AreSkillsRanked() { return IsOfferedOnline("SoloSkillsScores"); }

CControlBase* CCampaignPage::Find(const char* control) const
{
    return FindControlByName(Menus.FindPage("FrameSolo"), control);
}
CGameControlGridCard* CCampaignPage::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindPage("FrameSolo"), "GridChallenges");
}
static CControlFrameAnimated* FindSlide(const CGameCtnMenus& menus)
{
    return FindNamed<CControlFrameAnimated>(menus.FindPage("FrameSolo"), "FrameAnimatedChallenges");
}
bool CCampaignPage::IsShown() const { return Menus.IsPageShown(Menus.FindPage("FrameSolo")); }

// The current campaign.

CGameCtnCampaign* CCampaignPage::GetCampaign() const { return Menus.App ? Menus.App->CurrentCampaign.Get() : nullptr; }
CGameCtnCampaign* CGameCtnMenusDrovaSphere::GetCurrentCampaign() const
{
    // Reads the same field as CCampaignPage::GetCampaign, so both give the same campaign, or null
    // without an app.
    return App ? App->CurrentCampaign.Get() : nullptr;
}

const std::vector<CMwNodRef<CGameCtnChallengeInfo>>& CCampaignPage::GetMaps() const
{
    // The method returns a reference, so it needs a list that outlives the call when there is no
    // campaign or group.
    static const std::vector<CMwNodRef<CGameCtnChallengeInfo>> s_None;
    const CGameCtnCampaign* const campaign = GetCampaign();
    const CGameCtnChallengeGroup* const group = campaign ? campaign->GetGroup(m_Group) : nullptr;
    return group ? group->Maps : s_None;
}

bool CCampaignPage::IsOwnCampaign() const
{
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameCtnCampaign* const campaign = GetCampaign();
    // A negative index means that the profile does not contain the campaign. Without a profile, no
    // campaign counts as the player's own.
    return profile && campaign && profile->IndexOfCampaign(*campaign) >= 0;
}

void CCampaignPage::OpenCampaign(CGameCtnCampaign* campaign, EForm form, bool isFromList)
{
    m_IsFromList = isFromList;
    // From here on GetCampaign returns the new campaign. The old page number is dropped and not
    // saved, since saving it now would store it for the wrong campaign.
    if (Menus.App) Menus.App->CurrentCampaign = campaign;
    m_Page = 0;
    m_Group = kNoGroup;
    MenuCampaign_Show(form);
}

// Keeps the campaign but returns to the rankings, and to the solo form whatever form was open
// before.
void CCampaignPage::ResetCampaignSelection() { OpenCampaign(GetCampaign(), EForm::Solo); }

// The page.

void CCampaignPage::MenuCampaign_Show(EForm form)
{
    // Stored first, because Mark reads it during MenuCampaign_Init to decide whether rankings are
    // shown.
    m_Form = form;
    const CGameCtnCampaign* const campaign = GetCampaign();
    if (form == EForm::Solo && Menus.App) {
        Menus.App->Scores->StartUpdateSoloScores();
        Menus.App->Scores->StartUpdateScoresComputerScripts();
        if (campaign) Menus.App->Scores->RequestCampaignScores(campaign->CampaignId);
    }
    CGameMenuFrame* const frame = Menus.FindPage("FrameSolo");
    const CFastStringInt title =
        form == EForm::Coop ? u"" : Translated(form == EForm::Solo ? u"Play Solo" : u"Group Play");
    Menus.SetupCardHeader(frame, title, {}, {});
    // SetupCardHeader ignores an empty title, so the page would still show the title of its last visit.
    if (title.empty()) SetCardTitleByName(frame, "CardHeader", title);
    // The coop form leaves CurrentPage as it was.
    if (form != EForm::Coop) Menus.CurrentPage = form == EForm::Solo ? EMenuPage::Campaign : EMenuPage::GroupCampaign;
    BindMenuControls(
        Menus, frame,
        { { "CardBack", "MenuCampaign_OnBack" },
          { "CardMyTracks", "MenuPlayChallenge_OnMyMaps" },
          { "CardDownloadedTracks", "MenuPlayChallenge_OnDownloaded" },
          { "CardDifficultyStart", "MenuSolo_SetModeStart" },
          { "CardDifficultyEasy", "MenuSolo_SetModeEasy" },
          { "CardDifficultyNormal", "MenuSolo_SetModeNormal" },
          { "CardDifficultyHard", "MenuSolo_SetModeHard" },
          { "CardDifficultyExtreme", "MenuSolo_SetModeExtreme" },
          { "CardBrowse", "", { .IsHidden = true } },
          { "CardRankings", "MenuCampaign_OnRankings" },
          { "ButtonPrev", "MenuCampaignChallenges_OnChallengeGridPrevPage" },
          { "ButtonNext", "MenuCampaignChallenges_OnChallengeGridNextPage" },
          { "ButtonToggleLadder", "MenuCampaignChallenges_OnToggleLadder", { .IsHidden = form != EForm::Solo } } });
    // Init comes before the frame is shown and Update after it, because Update does nothing while
    // the page is not shown.
    MenuCampaign_Init();
    Menus.ShowPageFrame(frame);
    MenuCampaign_Update();
}

// In a campaign of the player, a row follows the last map of a group. A click on it adds a map.
static bool IsRowToAddMap(const CMwNod* nod) { return nod && nod->IsKindOf(ClassIdOf<CControlListItem>); }

static CFastString NameMapPicture(CMwNod* nod)
{
    const auto* const map = NodAs<CGameCtnChallengeInfo>(nod);
    // A nod that is no map is either the row for adding a map or null, which stands for a cell
    // without content.
    if (!map) return IsRowToAddMap(nod) ? "ChallengeInfoPictureGetNew" : "ChallengeInfoPictureEmpty";
    return map->Unlocked ? "ChallengeInfoPicture" : "ChallengeInfoPictureLocked";
}

void CCampaignPage::MenuCampaign_Init()
{
    CMapBrowser& browser = Menus.Part<CMapBrowser>();
    // The map stays marked while the replay of one of its records is fetched. Maps from the browser are not marked.
    CMwNodRef<CGameCtnChallengeInfo> marked;
    // The selection of the browser has to be tested before it is cleared in the next step. The
    // local reference also keeps the map until Mark takes it over.
    if (browser.GetSelection().empty()) marked = Menus.SelectedChallengeInfo;
    browser.ClearSelection();
    SetUpPageGrid(FindGrid(), NameMapPicture, { *this, &CCampaignPage::MenuCampaign_OnMapClicked });
    // Hidden until ShowMaps knows how many pages there are.
    for (const char* const button : { "ButtonPrev", "ButtonNext" }) SetControlVisible(Find(button), false);
    Menus.Part<CSoloScores>().MenuSolo_InitScores(Menus.FindPage("FrameSolo"));
    // Called even with null, since that removes the mark left from an earlier visit. It comes last
    // because it also updates the cards of the grid.
    Mark(marked.Get());
}

void CCampaignPage::MenuCampaign_Update()
{
    if (!IsShown()) return;
    ShowGroups();
    // Has to run before SlideToCurrentPage, as it may correct m_Page, from which the position of
    // the grid is computed.
    ShowMaps();
    SlideToCurrentPage(0);
}

void CCampaignPage::Clean()
{
    // Saved first, while campaign, group and page still belong together.
    MenuCampaign_SavePage();
    // The campaign lists use the same CSoloScores. If another page is open, its scores must stay.
    if (IsShown()) Menus.Part<CSoloScores>().Clean();
    Mark(nullptr);
    EmptyPageGrid(FindGrid());
}

void CCampaignPage::MenuCampaign_OnBack()
{
    Clean();
    // Cleared so that the check below can tell whether the action opened a page. If it did not,
    // the main page is shown and the player is not left without one.
    Menus.CurrentFrame = {};
    Menus.RunAction(m_Form == EForm::Group  ? "MenuGroupCampaigns_Show"
                    : m_Form == EForm::Coop ? "MenuCoopCampaign"
                    : m_IsFromList          ? "MenuCampaigns_Show"
                                            : "MenuMain");
    if (!Menus.CurrentFrame) Menus.ShowPage(EMenuPage::Main);
}

// The groups of maps, one for each difficulty.

void CCampaignPage::ShowGroups()
{
    constexpr u32 kFirstPicture = 39, kNoPicture = 48;
    // Having no group is a state of its own: the maps are hidden, the card for the rankings looks
    // selected, and the score frames are told to show the whole campaign.
    const bool hasGroup = m_Group != kNoGroup;
    SetControlVisible(Find("FrameChallenges"), hasGroup);
    SetControlVisible(Find("FrameFirst"), hasGroup && m_Form != EForm::Group);
    SetControlSelected(Find("CardRankings"), !hasGroup);
    Menus.Part<CSoloScores>().MenuSolo_UpdateScoreFrames(!hasGroup);
    const auto* const groups = FindNamed<CControlContainer>(Menus.FindPage("FrameSolo"), "GridDifficulty");
    const CGameCtnCampaign* const campaign = GetCampaign();
    // The position of a card in the grid is the number of its group, so the order of the cards
    // must match the order of the groups in the campaign.
    for (u32 i = 0; groups && i < groups->GetChilds().size(); ++i) {
        CControlBase* const card = groups->GetChilds()[i].Get();
        SetControlSelected(card, i == m_Group);
        auto* const generic = NodAs<CGameControlCardGeneric>(card);
        if (!generic) continue;
        const CGameCtnChallengeGroup* const group = campaign ? campaign->GetGroup(i) : nullptr;
        // An unlocked group 2 gets picture 39 + 2 = 41. A locked group, or one that the campaign
        // does not have, gets kNoPicture.
        generic->GetOwnData().Nat1 = group && group->Unlocked ? kFirstPicture + i : kNoPicture;
        card->Draw();
    }
}

void CCampaignPage::MenuSolo_SetMode(u32 group)
{
    // Uses the old m_Group, so it must come before the assignment, just as MenuCampaign_LoadPage
    // must come after it.
    MenuCampaign_SavePage();
    m_Group = group;
    MenuCampaign_LoadPage();
    // Resets the scroll position, because it belongs to the group that was shown before.
    if (CControlFrameAnimated* const slide = FindSlide(Menus)) slide->ResetScroll();
    MenuCampaign_Update();
}

void CCampaignPage::MenuCampaign_OnRankings()
{
    // Without this, the page of the group that is being left would be lost when m_Page is set to
    // 0.
    MenuCampaign_SavePage();
    m_Group = kNoGroup;
    m_Page = 0;
    MenuCampaign_Update();
}

// The number of the open page of maps is saved for each group, so that the player finds that page again.

void CCampaignPage::MenuCampaign_SavePage() const
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameCtnCampaign* const campaign = GetCampaign();
    // The rankings have no pages of maps, so nothing is saved for them.
    if (!profile || !campaign || m_Group == kNoGroup) return;
    profile->GetInterfaceSettings().SetPage(campaign->CampaignId, m_Group, m_Page);
}

void CCampaignPage::MenuCampaign_LoadPage()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameCtnCampaign* const campaign = GetCampaign();
    const bool isKnown = profile && campaign && m_Group != kNoGroup;
    // The saved number may be too high by now, for example after maps were removed. ShowMaps
    // replaces it with the page of the window.
    m_Page = isKnown ? profile->GetInterfaceSettings().GetPage(campaign->CampaignId, m_Group) : 0;
}

// Maps.

SMapWindow CCampaignPage::GetWindow() const
{
    const CGameControlGridCard* const grid = FindGrid();
    // The row for adding a map counts as an entry: 7 maps give 8. If the maps fill their pages
    // exactly, the row therefore starts a new page.
    return { grid ? grid->GetItemsPerPage() : 0, u32(GetMaps().size()) + CanAddMap(), m_Page };
}

void CCampaignPage::ShowMaps()
{
    const auto& maps = GetMaps();
    CGameControlGridCard* const grid = FindGrid();
    const SMapWindow window = GetWindow();
    // Takes over the page that the window has settled on, so that saving, turning and sliding all
    // work with the same number.
    m_Page = window.Page;
    // The mark is dropped when its map is not in the group that is shown now, for example after a
    // change of group. Maps are compared by pointer.
    if (m_Marked && std::ranges::find(maps, m_Marked.Get(), &CMwNodRef<CGameCtnChallengeInfo>::Get) == maps.end())
        Mark(nullptr);

    // One entry for each card of the grid, which can hold more than the visible page, so that
    // neighboring pages are there while the grid slides. Entries that stay null become empty
    // cards.
    std::vector<CMwNodRef<CMwNod>> shown(grid && window.PageCount != 0 ? grid->GetItemsPerPage() : 0);
    for (u32 cell = 0; cell < shown.size(); ++cell) {
        // Signed, because cells before the first map have negative indices. With First at -4, cell
        // 1 gives -3 and stays empty, and cell 4 gets the first map.
        const s32 index = window.First + s32(cell);
        if (index >= 0 && size_t(index) < maps.size())
            shown[cell] = maps[size_t(index)].Get();
        else if (index == s32(maps.size()) && CanAddMap())
            shown[cell] = new CControlListItem;
    }
    FillPageGrid(grid, shown);
    // Comes after the filling, because the options depend on which cells are visible and on the
    // campaign that is shown now.
    UpdateCardOptions();
    const CGameCtnApp* const app = Menus.App.Get();
    const CMwNodRef<CGameCtnCampaign> campaign = GetCampaign();
    // Records are only requested for official campaigns. The request covers all maps in the grid,
    // including those on neighboring pages.
    if (app && std::ranges::find(app->OfficialCampaigns, campaign) != app->OfficialCampaigns.end())
        for (const auto& cell : shown)
            if (auto* const map = NodAs<CGameCtnChallengeInfo>(cell.Get())) app->Scores->AddMapRecordsRequest(*map);

    // With 3 pages, "ButtonPrev" is locked on page 0 and "ButtonNext" on page 2. With one page or
    // none, both are hidden.
    for (const auto& [button, isAtEnd] :
         { std::pair("ButtonPrev", window.Page == 0), std::pair("ButtonNext", window.Page + 1 >= window.PageCount) }) {
        SetControlVisible(Find(button), window.PageCount > 1);
        SetControlReadOnly(Find(button), isAtEnd);
    }
    // The same condition as in Mark, so both places must be changed together.
    SetControlVisible(Find("FrameChallengeRankings"), m_Marked && m_Form != EForm::Group && AreSkillsRanked());
}

// Lets the player click only on the cards of the visible page. Hides "LabelInfo" on all cards when the player has
// clicked on locked maps more than `kMaxNamed` times.
void CCampaignPage::UpdateCardOptions()
{
    constexpr u32 kMaxNamed = 5;
    CGameControlGridCard* const grid = FindGrid();
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const bool isOwn = IsOwnCampaign();
    const u32 clickCount = profile ? profile->GetGameSettings().UnlockClickCount : 0;
    const SMapWindow window = GetWindow();
    // Runs over all cards of the grid, not just the visible page, because cards outside it have to
    // be locked.
    for (u32 cell = 0; grid && cell < grid->GetItemsPerPage(); ++cell) {
        CGameControlCard* const card = grid->GetCard(cell);
        if (!card) continue;
        card->SetReadOnly(!window.IsSeen(cell));
        auto* const mapCard = NodAs<CGameControlCardCtnChallengeInfo>(card);
        if (!mapCard) continue;
        mapCard->ShowInfo = clickCount <= kMaxNamed;
        mapCard->RemoveAllowed = isOwn;
        // Cleared first, because the same card can be updated again for another campaign and must
        // not keep the hook from the player's own one.
        mapCard->RemoveHook = {};
        if (isOwn) mapCard->RemoveHook = { *this, &CCampaignPage::AskToRemoveMap };
        // Also shows the records that the master server has sent since the last update.
        Menus.Part<CCardLeagues>().ShowLeagueOnMapCard(*mapCard);
    }
}

void CCampaignPage::TurnPage(bool isForth)
{
    const SMapWindow window = GetWindow();
    // Also stops when there are no pages at all, because 0 + 1 >= 0.
    if (isForth ? window.Page + 1 >= window.PageCount : window.Page == 0) return;
    m_Page = isForth ? window.Page + 1 : window.Page - 1;
    ShowMaps();
    // ShowMaps has already arranged the grid around the new page. The slide therefore starts one
    // page off, where the old page now is, and ends on the new one.
    SlideToCurrentPage(isForth ? -1 : 1);
}

// Puts the grid where the current page is visible. With an offset other than 0, it starts that
// many pages away and slides back. If the current page is page 1 of the grid, an offset of -1
// starts at page 0 and moves forward by one step, and an offset of 1 starts at page 2 and moves
// back.
void CCampaignPage::SlideToCurrentPage(s32 startPageOffset)
{
    constexpr float kSlideTime = 0.3f; // seconds
    CControlFrameAnimated* const slide = FindSlide(Menus);
    CGameControlGridCard* const grid = FindGrid();
    if (!slide || !grid) return;
    if (startPageOffset == 0 && slide->IsScrolling())
        return; // the maps are only refreshed, so the page that was turned goes on sliding
    const SMapWindow window = GetWindow();
    slide->ResetScroll();
    // The first cards of two neighboring pages give the distance between pages. If the grid has no
    // second page, there is nothing to measure and the grid stays where it is.
    const CGameControlCard *const first = grid->GetCard(0), *const next = grid->GetCard(window.MapsPerPage);
    GmIso4 firstPlace, nextPlace;
    if (!first || !next || !grid->GetChildRelativeLocation(&firstPlace, *first) ||
        !grid->GetChildRelativeLocation(&nextPlace, *next))
        return;
    // The movement that brings the second page in the grid to the place of the first one.
    const GmVec3 step = firstPlace.Transl - nextPlace.Transl;
    const float place = float(s32(window.GetSeenPageInGrid()) + startPageOffset);
    slide->OffsetChildren(place * step.x, place * step.y);
    if (startPageOffset != 0)
        slide->StartScroll(float(-startPageOffset) * step.x, float(-startPageOffset) * step.y, kSlideTime);
}

// A click on the row behind the last map opens the browser, which reports the choice to AddMap.
// The first click on an unlocked map marks it, and a click on the marked map plays it.
void CCampaignPage::MenuCampaign_OnMapClicked()
{
    CMwNod* const clicked = GetFocusedNod(FindGrid());
    if (IsRowToAddMap(clicked))
        return Menus.Part<CMapBrowserOpener>().MenuChooseChallenge_Open(
            CMapBrowserOpener::EPurpose::Play, { .OnChosen = { *this, &CCampaignPage::AddMap } });
    auto* const map = NodAs<CGameCtnChallengeInfo>(clicked);
    if (!map) return;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!map->Unlocked) {
        if (profile) ++profile->GetGameSettings().UnlockClickCount;
        // The new count may just have passed the limit: after the sixth click on a locked map, the
        // info disappears from the cards at once.
        UpdateCardOptions();
    } else if (m_Marked.Get() == map)
        Play(*map);
    else
        Mark(map);
}

void CCampaignPage::Mark(CGameCtnChallengeInfo* map)
{
    // The old map loses its flag before the new one gets it, so at most one map looks selected,
    // and marking the same map twice leaves it selected.
    if (m_Marked) {
        m_Marked->Selected = false;
        Menus.Part<CMapRankings>().Clean();
    }
    m_Marked = map;
    if (map) map->Selected = true; // makes the map's card look selected
    // Needs the new m_Marked and flag to be in place, as the cards are brought up to date here.
    UpdateCardOptions();
    CControlBase* const rankings = Find("FrameChallengeRankings");
    const bool hasRankings = map && m_Form != EForm::Group && AreSkillsRanked();
    if (hasRankings && rankings) {
        SetControlUserText(FindControlByName(rankings, "LabelTitle"),
                           FormatArgs(Translated(u"Official time rankings for %1"), { map->Name }));
        Menus.Part<CMapRankings>().SetupRankingsGrid(rankings, { .Map = map });
    }
    SetControlVisible(rankings, hasRankings);
}

void CCampaignPage::Play(CGameCtnChallengeInfo& map)
{
    // Clean drops the mark and empties the grid, and both may hold the map.
    const CMwNodRef<CGameCtnChallengeInfo> held = &map;
    Clean();
    // An empty browser selection tells MenuCampaign_Init later that SelectedChallengeInfo was
    // started from this page, so the map is marked again.
    Menus.Part<CMapBrowser>().ClearSelection();
    Menus.SelectedChallengeInfo = held;
    Menus.MenuResult = EMenuResult::PlayMap;
}

// Changing a campaign of the player.

void CCampaignPage::AddMap(CGameCtnChallengeInfo& map)
{
    const CGameCtnCampaign* const campaign = GetCampaign();
    // Stays null for a campaign that is not the player's own, so official campaigns and those of
    // groups are never changed here.
    CGameCtnChallengeGroup* const group = campaign && IsOwnCampaign() ? campaign->GetGroup(m_Group) : nullptr;
    // A map that is already in the group is not added twice. The page is opened again in either
    // case.
    if (group && group->FindMap(&map) < 0) {
        group->AddChallenge(map, false);
        // Needs no check for null, because IsOwnCampaign is only true with a profile. In the same
        // way, a campaign is only found with an app.
        CurrentGame().Profile->RelinkCampaigns();
        Menus.App->SaveCurrentProfile();
    }
    Menus.ShowPage(EMenuPage::Campaign);
}

void CCampaignPage::AskToRemoveMap()
{
    auto* const picked = NodAs<CGameCtnChallengeInfo>(GetFocusedNod(FindGrid()));
    if (!picked) return;
    // The map is remembered now, because the focus may be on something else by the time the player
    // answers.
    m_Removed = picked;
    DoAskConsent(*Menus.BasicDialogs,
                 { .Message = Translated(u"Warning, the map will be removed from the campaign.\nContinue?"),
                   .OnYes = { *this, &CCampaignPage::MenuCampaignChallenges_OnChallengeCardRemovedConfirmed } });
}

void CCampaignPage::MenuCampaignChallenges_OnChallengeCardRemovedConfirmed()
{
    // Empties m_Removed, so a second call without a new question does nothing. The local reference
    // keeps the map alive until it has been removed.
    const CMwNodRef<CGameCtnChallengeInfo> map = std::exchange(m_Removed, {}).Get();
    if (!map) return;
    MenuCampaign_RemoveMap(*map);
    MenuCampaign_Update();
}

void CCampaignPage::MenuCampaign_RemoveMap(CGameCtnChallengeInfo& map)
{
    // Done while the map still exists in the campaign, so that its flag and its rankings are
    // cleared in the regular way.
    if (m_Marked.Get() == &map) Mark(nullptr);
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) profile->RemoveMap(map);
    Menus.App->SaveCurrentProfile();
}

// Scores.

void CCampaignPage::MenuCampaignChallenges_OnToggleLadder()
{
    // Passes on whether the rankings of the whole campaign are open, the same value that
    // ShowGroups gives to MenuSolo_UpdateScoreFrames.
    Menus.Part<CSoloScores>().ToggleBetweenMedalsAndSkills(m_Group == kNoGroup);
}
