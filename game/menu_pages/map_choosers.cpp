/*
 * Opens the map browser with the kinds of maps that fit the purpose, and leads the player back
 * when the browser is left without a choice. The ways in fill SMenuChooseChallengeParams and hand
 * them to ShowBrowser, which stores them in Menus before it runs the browser's action.
 * MenuPlayChallenge also remembers the former page, on which MenuChooseChallenge_Leave relies.
 */
#include "game/menu_pages/map_choosers.h"

#include "game/application/ctn_app.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/map/document/map_kinds.h"
#include "game/menu_pages/online/session_menus.h"
#include "system/fids.h"

// clang-format off
MW_PART_TABLE(CMapBrowserOpener, MenusPart<CMapBrowserOpener>) = { 0x030, {
    ACTION(MenuPlayChallenge),
    ACTION(MenuPlayChallenge_Edit),
    ACTION(MenuChooseChallenge_Leave),
    MENUS_ACTION(MenuPlayChallenge_OnDefault, ChooseMapToPlayFrom<CMapBrowser::kDefaultMaps>),
    MENUS_ACTION(MenuPlayChallenge_OnMyMaps, ChooseMapToPlayFrom<CMapBrowser::kMyMaps>),
    MENUS_ACTION(MenuPlayChallenge_OnDownloaded, ChooseMapToPlayFrom<CMapBrowser::kDownloadedMaps>),
} };
// clang-format on

template <u32 Source> void CMapBrowserOpener::ChooseMapToPlayFrom()
{
    // The source has to be set first, because MenuPlayChallenge opens the browser right away.
    Menus.Part<CMapBrowser>().SetSource(CMapBrowser::ESource(Source));
    MenuPlayChallenge();
}

void CMapBrowserOpener::ShowBrowser(SMenuChooseChallengeParams params)
{
    params.CategoryList = { EMapTypeCode::Race, EMapTypeCode::Script };
    Menus.MapBrowserParams = std::move(params);
    Menus.RunAction("MenuChooseChallenge_Show");
}

void CMapBrowserOpener::MenuChooseChallenge_Open(EPurpose purpose, SMenuChooseChallengeParams params)
{
    using enum EMapKind;
    const bool isServer = purpose == EPurpose::Server || purpose == EPurpose::MoreForServer;
    const bool isEditor = purpose == EPurpose::Edit, isAny = purpose == EPurpose::Any;
    params.KindList = { Custom, OtherCampaign };
    // Play gets Custom and OtherCampaign, Server also gets Campaign and can select several maps,
    // and Edit gets InProgress as a fourth kind.
    if (purpose != EPurpose::Play) params.KindList.push_back(Campaign);
    if (isEditor || isAny) params.KindList.push_back(InProgress);
    params.MultiSelect = isServer || purpose == EPurpose::HotSeat || purpose == EPurpose::SplitScreen;
    params.CheckPlayable = isServer;
    params.NoSecondFlag = !isEditor && !isAny;
    params.EditMode = isEditor;
    ShowBrowser(std::move(params));
}

void CMapBrowserOpener::MenuPlayChallenge()
{
    using enum EMapKind;
    // A change of source comes here again while Maps is already current. Without this check, Maps
    // would be remembered as its own former page and leaving would not lead back.
    if (Menus.CurrentPage != EMenuPage::Maps) m_PageBeforeMaps = std::exchange(Menus.CurrentPage, EMenuPage::Maps);
    Menus.SelectedChallengeInfo = {};
    SMenuChooseChallengeParams params{ .KindList = { OtherCampaign, Custom } };
    if (Menus.App && Menus.App->OffersMapsOfAllKinds())
        params.KindList = { Custom, OtherCampaign, Campaign, InProgress };
    ShowBrowser(std::move(params));
}

void CMapBrowserOpener::MenuPlayChallenge_Edit()
{
    using enum EMapKind;
    Menus.Part<CMapBrowser>().SetSource(CMapBrowser::kMyMaps);
    Menus.SelectedChallengeInfo = {};
    ShowBrowser({ .KindList = { OtherCampaign, Custom, InProgress }, .EditMode = true });
}

// Returns to the page from which the browser was opened. If the maps were meant for a server, shows the list of servers
// instead.
void CMapBrowserOpener::MenuChooseChallenge_Leave()
{
    const EMenuPage page = Menus.CurrentPage == EMenuPage::Maps ? m_PageBeforeMaps : Menus.CurrentPage;
    // Cleared so that the last line can tell whether a page was really shown. If the frame is
    // still empty there, the main page steps in.
    Menus.CurrentFrame = {};
    if (page == EMenuPage::Servers)
        Menus.Part<CSessionMenus>().ShowServers();
    else
        Menus.ShowPage(page == EMenuPage::GhostMaps ? EMenuPage::Editors : page);
    if (!Menus.CurrentFrame) Menus.ShowPage(EMenuPage::Main);
}
