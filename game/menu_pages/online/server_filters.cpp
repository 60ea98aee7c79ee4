/*
 * Lets the player narrow the lists of the Internet page to one environment, picked from a grid in
 * a dialog. The choice is kept as a collection name in MenuInternet_EnvironmentFilter, where an
 * empty name lets everything through. Opening the dialog fills the grid, and picking a row stores
 * its name and empties the grid. ApplyFilters then brings the buttons, the list requests and the
 * page up to date, in that order.
 */
#include "game/menu_pages/online/server_filters.h"

#include "control/lists/list_item.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/map_choices.h"
#include "game/map/collection_names.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/online/internet_lists.h"
#include "game/menu_pages/online/internet_page.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"

// clang-format off
MW_PART_TABLE(CServerFilters, MenusPart<CServerFilters>) = { 0x4B0, {
    AtNumber(0x12D, ACTION(MenuInternetLeague_OnFilterGameMode)),
    AtNumber(0x12E, ACTION(MenuInternetLeague_OnFilterEnvironment)),
    AtNumber(0x13A, ACTION(DialogChooseGameModeFilter_OnGameModeChoosen)),
    AtNumber(0x13B, ACTION(DialogChooseEnvironmentFilter_OnEnvironmentChosen)),
} };
// clang-format on

void CServerFilters::ShowFiltersOnButtons()
{
    const auto& page = Menus.Part<CInternetPage>();
    const CFastStringInt all = Translated(u"All");
    CFastString& environment = MenuInternet_EnvironmentFilter;
    const auto isChosen = [&](const auto& chapter) { return GetCollectionName(chapter->CollectionId) == environment; };
    // This changes the filter as well as the buttons. With chapters named A and B, a filter of C
    // is cleared and the button shows "All" again.
    if (std::ranges::none_of(CNewMapDialogs::BuildEnvironmentChapters(), isChosen))
        environment.clear(); // the filter is from another title
    // The chosen value stands in brackets after the title: a filter of A reads "Filter environment
    // [A]", and an empty one shows the word for all.
    const struct {
        const char *Button, *Action, *Feature;
        CFastStringInt Text;
    } filters[] = {
        { "ButtonFilterGameMode", "MenuInternetLeague_OnFilterGameMode", "FilterGameMode",
          Translated(u"Filter game mode") + u" [" + all + u"]" },
        { "ButtonFilterEnvironment", "MenuInternetLeague_OnFilterEnvironment", "FilterEnvironment",
          Translated(u"Filter environment") + u" [" + (environment.empty() ? all : Widen(environment)) + u"]" },
    };
    for (const auto& [button, action, feature, text] : filters) {
        // Buttons are bound by name below a root, so the button's parent serves as that root. It
        // is null if the page lacks the button.
        CControlBase* const root = page.Find(button) ? page.Find(button)->GetParent() : nullptr;
        BindMenuControls(Menus, root, { { button, action, { .IsHidden = !IsOfferedOnline(feature) } } });
        SetControlText(page.Find(button), text);
    }
    for (const char* const hidden : { "ButtonOnlyPaying", "ButtonOnlyPayingCheck" })
        SetControlVisible(page.Find(hidden), false);
}

void CServerFilters::ApplyFilters()
{
    // Goes first because it may clear a filter that does not fit the title, and the requests
    // should not be updated with that one.
    ShowFiltersOnButtons();
    Menus.Part<CInternetLists>().MenuInternetLeague_UpdateRequests();
    Menus.Part<CInternetPage>().MenuInternetLeague_OnRefresh();
}

// The filter for game modes. It has no effect, because no code fills its list or reads what was chosen.

void CServerFilters::MenuInternetLeague_OnFilterGameMode()
{
    if (CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseGameModeFilter")) Menus.ShowDialog(frame);
}

void CServerFilters::DialogChooseGameModeFilter_OnGameModeChoosen()
{
    // The grid is not read, just required: without it the lists are not refreshed and the menus
    // stay open.
    if (!FindControlByName(Menus.FindDialog("FrameDialogChooseGameModeFilter"), "Grid")) return;
    ApplyFilters();
    Menus.QuitMenus();
}

// Environments.

static CGameControlGridCard* FindEnvironmentGrid(const CGameCtnMenus& menus)
{
    return FindNamed<CGameControlGridCard>(menus.FindDialog("FrameDialogChooseEnvironmentFilter"), "GridEnvironments");
}

void CServerFilters::MenuInternetLeague_OnFilterEnvironment()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseEnvironmentFilter");
    if (!frame) return;
    std::vector<CMwNodRef<CControlListItem>> rows;
    // StrInt1 is the text that the player sees, and Str1 is the value that becomes the filter.
    const auto add = [&rows](const CFastStringInt& text, const CFastString& environment) {
        rows.emplace_back(new CControlListItem)->StrInt1 = text;
        rows.back()->Str1 = environment;
    };
    // The empty name in this row is what removes the filter when the row is picked.
    add(u"All Environments", "");
    for (const auto& chapter : CNewMapDialogs::BuildEnvironmentChapters()) {
        const CFastString name = GetCollectionName(chapter->CollectionId); // the name that servers send
        add(Widen(name), name);
    }
    // Places in the grid without a row get the "Empty" card.
    const auto nameCard = [](CMwNod* row) -> CFastString { return row ? "Environment" : "Empty"; };
    CGameControlGridCard* const grid = FindEnvironmentGrid(Menus);
    SetUpPageGrid(grid, nameCard, { *this, &CServerFilters::DialogChooseEnvironmentFilter_OnEnvironmentChosen });
    FillPageGrid(grid, rows);
    Menus.ShowDialog(frame);
}

void CServerFilters::DialogChooseEnvironmentFilter_OnEnvironmentChosen()
{
    CGameControlGridCard* const grid = FindEnvironmentGrid(Menus);
    if (!grid) return;
    // The cast relies on MenuInternetLeague_OnFilterEnvironment, which fills this grid with
    // CControlListItem rows. If no row has the focus, the former filter stays.
    if (const CMwNod* const row = GetFocusedNod(grid))
        MenuInternet_EnvironmentFilter = static_cast<const CControlListItem*>(row)->Str1;
    // The name has to be copied out before this, because emptying the grid may release the row
    // that holds it.
    EmptyPageGrid(grid);
    ApplyFilters();
    Menus.QuitMenus();
}
