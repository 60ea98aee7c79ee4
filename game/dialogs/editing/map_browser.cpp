/*
 * Runs the page on which the player browses, searches, selects and deletes maps, and the card of
 * the selected map. MenuChooseChallenge_Show takes over the parameters and sets up the grids;
 * MenuChooseChallenge_FillLists builds their items from the map cache, and ShowFound narrows them
 * to the search text. The selection lives in m_Selection, in the Selected flag of the maps and in
 * Menus.SelectedChallengeInfo, which have to agree. MenuChooseChallenge_OnOk hands the choice to a
 * callback or leaves a menu result. The loading page uses the same kind of card.
 */
#include "game/dialogs/editing/map_browser.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/translated.h"
#include "game/cards/kinds/map.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/card_leagues.h"
#include "game/local_game.h"
#include "game/map/collection_names.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_list.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/machine/shell.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CMapBrowser, MenusPart<CMapBrowser>) = { 0x260, {
    ACTION(MenuChooseChallenge_Show),
    ACTION(MenuChooseChallenge_OnSelect),
    ACTION(MenuChooseChallenge_OnBack),
    ACTION(MenuChooseChallenge_OnRefresh),
    ACTION(MenuChooseChallenge_OnOk),
    ACTION(MenuChooseChallenge_OnPathUp),
    ACTION(MenuChooseChallenge_OnOpenInExplorer),
    ACTION(MenuChooseChallenge_OnChallengeRemoved),
    ACTION(MenuChooseChallenge_OnChallengeRemovedConfirmed),
    ACTION(MenuChooseChallenge_SelectOrUnselectAll),
    FIELD(MenuChooseChallenge_ChallengesCount, .Access = kRead),
    FIELD(MenuChooseChallenge_FilterString, SET(SetFilter)),
    FIELD_THEN(MenuChooseChallenge_Flatten, MenuChooseChallenge_FillLists),
    FIELD(HierarchyPath, .Access = kRead),
    VALUE(bool, SelectAll, GET(AreAllSelected), SET(SelectAll)),
    ACTION(LoadingChallenge_Show),
    ACTION(LoadingChallenge_Hide),
    ACTION(MenuChooseChallenge_OnDownloadReplay),
    ACTION(MenuChooseChallenge_OnChangeLeague),
} };
// clang-format on

constexpr const char *kMapGrid = "GridChallenges", *kFolderGrid = "GridHierarchy";

void CMapBrowser::ShowMessage(std::u16string_view text) const
{
    Menus.BasicDialogs->DoMessage(Translated(text), u"OK");
}

// The page that lists the maps.

void CMapBrowser::SetSource(ESource source)
{
    const CMwId title = Menus.App ? Menus.App->GetCurrentTitleId() : CMwId();
    // exchange stores the new title and returns the former one. The remembered paths belong to one
    // title, so they start anew when it changes.
    if (std::exchange(m_TitleOfPaths, title) != title) m_SourcePaths = s_FirstPaths;
    m_Source = source;
    HierarchyPath = m_SourcePaths[source];
}

// Opens the page at HierarchyPath as SetSource or earlier browsing left it, while the search text
// and the flat view start anew. The parameters come first, because labels, hidden controls and the
// filter of the lists depend on them.
void CMapBrowser::MenuChooseChallenge_Show()
{
    m_Params = Menus.MapBrowserParams;
    // Held here because ClearSelection below empties Menus.SelectedChallengeInfo, and the map may
    // be selected again after that.
    const CMwNodRef<CGameCtnChallengeInfo> current = Menus.SelectedChallengeInfo;
    MenuChooseChallenge_Flatten = false;
    MenuChooseChallenge_FilterString.clear();
    CGameMenuFrame* const frame = GetFrame();
    Menus.SetupCardHeader(frame, Translated(u"Solo"),
                          Translated(m_Params.MultiSelect ? u"Select maps" : u"Select a map"), "Solo");
    const SControlAvailability folders{ .IsHidden = m_Params.FlatOnly };
    const SControlAvailability several{ .IsHidden = !m_Params.MultiSelect };
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuChooseChallenge_OnBack" },
                       { "ButtonOk", "MenuChooseChallenge_OnOk" },
                       { "ButtonFlat", "MenuChooseChallenge_Flatten", folders },
                       { "ButtonUp", "MenuChooseChallenge_OnPathUp", folders },
                       { "ButtonOpenInExplorer", "MenuChooseChallenge_OnOpenInExplorer" },
                       { "ButtonSelectAll", "SelectAll", { folders.IsHidden || several.IsHidden } },
                       { "EntryPath", "HierarchyPath", { folders.IsHidden, true } },
                       { "EntryCount", "MenuChooseChallenge_ChallengesCount", { .IsDisabled = true } },
                       { "ButtonRefresh", "MenuChooseChallenge_OnRefresh" },
                       { "ButtonSaveSettings", "MenuChooseChallenge_OnSaveSettings", several } });
    SetControlText(FindControlByName(frame, "ButtonOk"), Translated(m_Params.OnChosen   ? u"OK"
                                                                    : m_Params.EditMode ? u"Edit"
                                                                                        : u"Play"));
    // Starts from an empty selection, then puts the former map back by way of the usual check, so
    // that m_Selection and the map's flag agree with the card. With multiple selection nothing is
    // taken over.
    ClearSelection();
    if (current && !m_Params.MultiSelect) TryToSelectOrUnselect(*current);
    InitGrid(kMapGrid, { *this, &CMapBrowser::MenuChooseChallenge_OnSelect });
    InitGrid(kFolderGrid, { *this, &CMapBrowser::MenuChooseChallenge_EnterFolder });
    ShowSelectedMapCard(frame);
    MenuChooseChallenge_FillLists();
    Menus.ShowPageFrame(frame);
}

// Takes the maps off the page before it is left, both by MenuChooseChallenge_OnBack and by
// MenuChooseChallenge_OnOk.
void CMapBrowser::MenuChooseChallenge_Clean()
{
    for (const char* name : { kMapGrid, kFolderGrid })
        if (CGameControlGridCard* const grid = FindGrid(name)) grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    BindControlMember(FindControlByName(GetFrame(), "SelectedChallengeCard"), nullptr, "");
}

void CMapBrowser::MenuChooseChallenge_OnBack()
{
    ClearSelection();
    MenuChooseChallenge_Clean();
    Menus.RunAction("MenuChooseChallenge_Leave");
}

// Reads the folders again, because files may have come or gone.
void CMapBrowser::MenuChooseChallenge_OnRefresh()
{
    // The order matters: the folders are read first, then the cache, and the steps after that work
    // with the refreshed infos.
    UserFolders().Refresh(kMapsFolder, true);
    MapInfoCache().RefreshCache();
    if (Menus.App) {
        RefreshCampaigns(*Menus.App);      // notes where moved maps lie now, before others come to their old places
        RefreshChallengeInfos(*Menus.App); // the player may have records on the new maps
    }
    const size_t formerCount = m_Selection.size();
    Unselect([](const CGameCtnChallengeInfo& map) { return map.IsFileGone(); });
    // If no selected map is gone, the server keeps its maps, because a tool may have chosen other ones than the player.
    if (m_Selection.size() != formerCount) SetServerMapsFromSelection();
    ShowSelectedMapCard(GetFrame());
    MenuChooseChallenge_FillLists();
}

void CMapBrowser::MenuChooseChallenge_OnOk()
{
    const bool isEmpty = m_Params.MultiSelect ? m_Selection.empty() : !Menus.SelectedChallengeInfo;
    if (isEmpty)
        return ShowMessage(m_Params.MultiSelect ? u"You must select at least 1 map!\n" : u"You must select a map!");
    MenuChooseChallenge_Clean();
    // The temporary reference keeps the map alive during the call, even if the callback changes
    // the selection.
    if (m_Params.OnChosen) return m_Params.OnChosen(*CMwNodRef(Menus.SelectedChallengeInfo));
    // Several maps start a server, except on a page whose game has several players. There the
    // result is PlayMap, and the single map is cleared so that it does not stand for the whole
    // choice.
    const bool isForServer = m_Params.MultiSelect && !HasSeveralPlayers(GetMenuPage(Menus.CurrentPage).Game);
    if (m_Params.MultiSelect && !isForServer) Menus.SelectedChallengeInfo = {};
    Menus.MenuResult = isForServer ? EMenuResult::CreateServer : EMenuResult::PlayMap;
}

// The browser's lists.

CGameControlGridCard* CMapBrowser::FindGrid(const char* name) const
{
    return FindNamed<CGameControlGridCard>(GetFrame(), name);
}

static CFastString GetMapCard(CMwNod* nod)
{
    const auto* const map = NodAs<CGameCtnChallengeInfo>(nod);
    return !map ? "Empty" : map->IsFolder() ? "ClassicChallengeInfoDir" : "ClassicChallengeInfo";
}

void CMapBrowser::OnCardCreated(CControlBase* card)
{
    if (auto* const map = NodAs<CGameControlCardCtnChallengeInfo>(card))
        map->RemoveHook = { *this, &CMapBrowser::MenuChooseChallenge_OnChallengeRemoved };
}

void CMapBrowser::InitGrid(const char* name, const CMwNodCall<>& onSelect)
{
    CGameControlGridCard* const grid = FindGrid(name);
    if (!grid) return;
    const CMwNodRef<CGameControlCardManager> cards = MakeCardManager(GetMapCard);
    // Set before Setup, so that the first cards get their RemoveHook too.
    cards->CardCreatedCallback = { *this, &CMapBrowser::OnCardCreated };
    grid->SetSelectCallback(onSelect);
    // Another page shows other maps in the cards, so the marks have to be set again.
    grid->SetPageChangedCallback({ *this, &CMapBrowser::MarkSelectedCards });
    grid->Setup(CGameControlGrid::kLocalItems, cards.Get());
}

void CMapBrowser::FillGrid(const char* name, const CItems& items)
{
    CGameControlGridCard* const grid = FindGrid(name);
    if (!grid) return;
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
    grid->AddNodsToDisplay(items, true);
}

// Returns Custom for kinds that are not listed here, so that maps of old games are shown among those that players have
// made.
static EMapKind GetShownKind(EMapKind kind)
{
    using enum EMapKind;
    // Relies on the order of EMapKind: a kind inserted between InProgress and Site counts as
    // known.
    const bool isKnown = (kind >= InProgress && kind <= Site) || kind == OtherCampaign;
    return isKnown ? kind : Custom;
}

// Builds the items in a fixed order: folders, maps, extra maps. m_FirstMap, m_FirstExtraMap and
// m_ItemCount mark the borders. With 3 folders, 10 maps and 2 extra maps they are 3, 13 and 15; if
// ShowHierarchy moves the folders to their own grid, they are 0, 10 and 12.
void CMapBrowser::MenuChooseChallenge_FillLists()
{
    MapInfoCache().PruneCache();
    CItems folders, shown;
    CFastStringInt& folder = m_SourcePaths[m_Source];
    // In the flat view HierarchyPath may name the folder of the selected map, set by
    // MenuChooseChallenge_OnSelect, so the stored path is left alone then. Back in the folder
    // view, the page opens the folder that HierarchyPath names.
    if (!MenuChooseChallenge_Flatten) folder = HierarchyPath;
    // With FlatOnly nothing comes from the cache, and just the extra maps can fill the list.
    if (!m_Params.FlatOnly) {
        if (!m_Params.KindList.empty())
            for (const CMwNodRef<CGameFid>& info : MapInfoCache().GetInfos()) {
                // The new kind is written into the cached info itself, so it stays after this
                // call. This has to happen before the filter compares the kinds with KindList.
                EMapKind& kind = static_cast<CGameCtnChallengeInfo&>(*info).Kind;
                kind = GetShownKind(kind);
            }
        const auto accept = [](void* self, const CGameFid& map) {
            return static_cast<CMapBrowser*>(self)->MenuChooseChallenge_Filter(map);
        };
        shown = CGameFid::FilterFids(
            MapInfoCache().GetInfos(),
            { .ListedFolder = folder, .IsFlat = MenuChooseChallenge_Flatten, .Accept = { this, accept } });
    }
    // This is a binary search, which is right only if FilterFids puts all folders before the maps.
    auto firstMap = std::ranges::partition_point(shown, &CGameFid::IsFolder, &CMwNodRef<CGameFid>::operator*);
    if (m_Params.ShowHierarchy) { // the page shows folders in a list of their own
        folders.assign(shown.begin(), firstMap);
        firstMap = shown.erase(shown.begin(), firstMap);
    }
    m_FirstMap = u32(firstMap - shown.begin());
    // Built before the extra maps are added, because they are not searched and emplace_back may
    // invalidate `firstMap`. The search counts its maps from 0.
    m_Search = CMapSearch({ firstMap, shown.end() });
    m_FirstExtraMap = u32(shown.size());
    if (m_Params.UseExtraList)
        for (const auto& map : ExtraMaps)
            if (!map->IsFileGone()) shown.emplace_back(map.Get());
    m_ItemCount = u32(shown.size());
    FillGrid(kMapGrid, shown);
    FillGrid(kFolderGrid, folders);
    ShowFound();
}

// Shows the maps that the player looks for. The search hides neither folders nor extra maps.
void CMapBrowser::ShowFound()
{
    std::optional<std::vector<u32>> places;
    if (!MenuChooseChallenge_FilterString.empty()) {
        places.emplace();
        for (u32 i = 0; i < m_FirstMap; ++i) places->push_back(i);
        // Turns a number within the search into a place in the grid: with 3 folders, number 4 of
        // the search is item 7.
        for (u32 map : m_Search.Find(MenuChooseChallenge_FilterString)) places->push_back(m_FirstMap + map);
        for (u32 i = m_FirstExtraMap; i < m_ItemCount; ++i) places->push_back(i);
    }
    // Counts maps and extra maps but no folders: 3 folders, 2 found maps and 2 extra maps give 7 -
    // 3 = 4. Has to come before ShowOnly, because `places` is moved away there.
    MenuChooseChallenge_ChallengesCount = u32(places ? places->size() : m_ItemCount) - m_FirstMap;
    if (CGameControlGridCard* const grid = FindGrid(kMapGrid)) grid->ShowOnly(std::move(places));
    MarkSelectedCards();
}

// Shows only the maps whose name or id contains `text`, besides folders and extra maps.
void CMapBrowser::SetFilter(const CFastStringInt& text)
{
    MenuChooseChallenge_FilterString = text;
    // The search may leave fewer pages than the number of the one now open.
    if (CGameControlGridCard* const grid = FindGrid(kMapGrid)) grid->GoToFirstPage(false);
    ShowFound();
}

// An empty list sets no limit.
template <class List, class Value> static bool Allows(const List& list, const Value& value)
{
    return list.empty() || std::ranges::find(list, value) != list.end();
}

// A map must meet all limits in m_Params, and a limit that is not set lets it pass. When KindList
// is in use, MenuChooseChallenge_FillLists has replaced the unlisted kinds by Custom before this
// runs.
bool CMapBrowser::MenuChooseChallenge_Filter(const CGameFid& mapInfo) const
{
    const auto& map = static_cast<const CGameCtnChallengeInfo&>(mapInfo);
    if (!map.GetFid() || (m_Params.LapRaceOnly && !map.LapRace)) return false;
    const bool isOfType =
        m_Params.MapTypeNames.empty() ||
        std::ranges::any_of(m_Params.MapTypeNames, [&](const auto& type) { return EqualsNoCase(type, map.MapType); });
    return Allows(m_Params.KindList, map.Kind) && !(m_Params.NoSecondFlag && map.HasOldLightMap) &&
           Allows(m_Params.CategoryList, map.GetMapTypeCode()) && isOfType &&
           (m_Params.RequiredName.empty() || GetCollectionName(map.MapIdent.Collection) == m_Params.RequiredName) &&
           (!m_Params.StoredOnlyFilter || map.GetFid()->IsKindOf(ClassIdOf<CSystemFidFile>));
}

// Folders.

void CMapBrowser::GoTo(const CFastStringInt& path)
{
    // Both paths change, because MenuChooseChallenge_FillLists uses the stored one in the flat
    // view and HierarchyPath otherwise.
    HierarchyPath = m_SourcePaths[m_Source] = path;
    if (CGameControlGridCard* const grid = FindGrid(kMapGrid)) grid->GoToFirstPage(false);
    MenuChooseChallenge_FillLists();
}
void CMapBrowser::EnterFolder(const CGameFid& folder) { GoTo(folder.Path + folder.Name); }

void CMapBrowser::MenuChooseChallenge_EnterFolder()
{
    if (const CGameCtnChallengeInfo* const folder = GetFocusedInfo(kFolderGrid)) EnterFolder(*folder);
}

void CMapBrowser::MenuChooseChallenge_OnPathUp()
{
    // Starts from the stored path, because HierarchyPath may follow the selected map in the flat
    // view.
    CFastStringInt path = m_SourcePaths[m_Source];
    PathRemoveLastFolder(path);
    GoTo(path);
}

void CMapBrowser::MenuChooseChallenge_OnOpenInExplorer()
{
    // In full screen the game could cover the window that is about to open.
    if (CGameSystemOverlay* const overlay = Menus.App ? Menus.App->SystemOverlay.Get() : nullptr)
        if (overlay->IsFullScreen()) overlay->GoWindowed();
    CSystemFids* const maps = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder);
    if (maps) ShellShowInExplorer(maps->GetOrCreateFolderByPath(HierarchyPath).GetFullDirName());
}

// The selection.

CGameCtnChallengeInfo* CMapBrowser::GetFocusedInfo(const char* name) const
{
    return NodAs<CGameCtnChallengeInfo>(::GetFocusedNod(FindGrid(name)));
}

// Reacts to a click in the map grid: a folder is opened, a map is selected or unselected. If the
// map is refused, nothing after that runs, so the server's maps and the marks stay as they were.
void CMapBrowser::MenuChooseChallenge_OnSelect()
{
    // Keeps the map alive while TryToSelectOrUnselect empties the selection, which may hold other
    // references to it.
    const CMwNodRef<CGameCtnChallengeInfo> map = GetFocusedInfo(kMapGrid);
    if (!map) return;
    if (map->IsFolder()) return EnterFolder(*map);
    if (!TryToSelectOrUnselect(*map)) return;
    SetServerMapsFromSelection();
    const CGameCtnChallengeInfo* const current = Menus.SelectedChallengeInfo.Get();
    // Shows where the map lies. The stored path stays, so the flat list keeps its folder.
    if (MenuChooseChallenge_Flatten && current) HierarchyPath = current->Path;
    MarkSelectedCards();
    if (!m_Params.MultiSelect && m_Params.AutoValidate) MenuChooseChallenge_OnOk();
}

// Returns false only if the network refuses the map. With multiple selection, a second click takes
// a map out; with single selection it selects the map anew. The check runs before anything
// changes, so a refusal leaves the selection as it was.
bool CMapBrowser::TryToSelectOrUnselect(CGameCtnChallengeInfo& map)
{
    const auto found = std::ranges::find(m_Selection, &map, &CMwNodRef<CGameCtnChallengeInfo>::Get);
    if (m_Params.MultiSelect && found != m_Selection.end()) {
        map.Selected = false;
        m_Selection.erase(found);
        Menus.SelectedChallengeInfo = m_Selection.empty() ? nullptr : m_Selection.back();
        return true;
    }
    const auto* const network = static_cast<const CGameCtnNetwork*>(Menus.Network.Nod());
    if (m_Params.CheckPlayable && network) {
        const CFastString reason = network->CheckMapSize(map.GetFid());
        if (!reason.empty()) return ShowMessage(FromUtf8(reason)), false;
    }
    if (!m_Params.MultiSelect) ClearSelection();
    map.Selected = true;
    m_Selection.emplace_back(&map);
    Menus.SelectedChallengeInfo = &map;
    return true;
}

void CMapBrowser::Unselect(bool (*isUnselected)(const CGameCtnChallengeInfo& map))
{
    // The comma expression clears the flag of a map that goes and yields true, so flag and list
    // change in one step.
    std::erase_if(m_Selection, [&](const auto& map) { return isUnselected(*map) && (map->Selected = false, true); });
    const CGameCtnChallengeInfo* const current = Menus.SelectedChallengeInfo.Get();
    // Tested apart from the list, because the current map need not be in it, for example when the
    // page has just been opened.
    if (current && isUnselected(*current))
        Menus.SelectedChallengeInfo = m_Selection.empty() ? nullptr : m_Selection.back();
}

void CMapBrowser::SetServerMapsFromSelection()
{
    auto* const network = static_cast<CGameCtnNetwork*>(Menus.Network.Nod());
    // The server's maps stay as they are during a network game and on pages without CheckPlayable.
    if (!m_Params.CheckPlayable || !network || network->IsInNetworkGame) return;
    std::vector<CGameServerMaps::SMap> maps;
    for (const auto& map : m_Selection) maps.push_back({ map });
    network->Maps->Set(std::move(maps));
}

void CMapBrowser::ClearSelection()
{
    Unselect([](const CGameCtnChallengeInfo&) { return true; });
}

static CGameCtnChallengeInfo* GetShownMap(const CGameControlGridCard& grid, u32 index) // null for a folder
{
    auto* const item = static_cast<CGameCtnChallengeInfo*>(grid.GetNodToDisplay(index));
    return item && !item->IsFolder() ? item : nullptr;
}

// Adds the maps of the grid to the selection, or drops the whole selection, including maps of
// other folders.
void CMapBrowser::SelectAll(bool isSelected)
{
    // Assigning false gives false, so the negation is true and all entries go. If isSelected is
    // true, the first operand is false and nothing is touched.
    std::erase_if(m_Selection, [&](const auto& map) { return !isSelected && !(map->Selected = false); });
    const CGameControlGridCard* const grid = FindGrid(kMapGrid);
    // exchange returns the former flag, so a map that is already selected is not added twice.
    for (u32 i = 0; isSelected && grid && i < grid->GetItemCount(); ++i)
        if (CGameCtnChallengeInfo* const map = GetShownMap(*grid, i); map && !std::exchange(map->Selected, true))
            m_Selection.emplace_back(map);
    if (m_Selection.empty()) Menus.SelectedChallengeInfo = {};
    SetServerMapsFromSelection();
    MarkSelectedCards();
}

bool CMapBrowser::AreAllSelected() const
{
    const CGameControlGridCard* const grid = FindGrid(kMapGrid);
    for (u32 i = 0; grid && i < grid->GetItemCount(); ++i)
        if (const auto* map = GetShownMap(*grid, i); map && !map->Selected) return false;
    // A list without maps counts as not selected, although the loop finds no unselected map in it.
    return MenuChooseChallenge_ChallengesCount != 0;
}

// Works on the cells of the open page, not on all items, so it has to run after each change of
// page, items or selection.
void CMapBrowser::MarkSelectedCards()
{
    const CGameControlGridCard* const grid = FindGrid(kMapGrid);
    for (u32 cell = 0; grid && cell < grid->GetItemsPerPage(); ++cell) {
        CGameControlCard* const card = grid->GetCard(cell);
        const CMwNod* const item = card ? card->GetDisplayedNod() : nullptr;
        if (item) card->SetCardSelected(static_cast<const CGameFid*>(item)->Selected);
    }
}

// The card of the selected map, with the records of a league.

void CMapBrowser::ShowSelectedMapCard(CControlBase* screen)
{
    auto* const card = FindNamed<CGameControlCardCtnChallengeInfo>(screen, "SelectedChallengeCard");
    // makes the card show everything anew, because the map may have been driven or saved since
    if (card) card->SetDisplayedNod(nullptr);
    BindMenuControls(Menus, screen, { { "SelectedChallengeCard", "SelectedChallengeInfo" } });
    if (card) card->GroupSelectedHook = { *this, &CMapBrowser::OnChangeLeague };
    BindMenuControls(Menus, card, { { "ButtonDownloadReplay", "MenuChooseChallenge_OnDownloadReplay" } });
    // Two pages have such a card. ShowLeagueRecords looks it up on the screen noted here, so this
    // line has to come before the call.
    m_SelectedMapCardScreen = screen;
    ShowLeagueRecords(Menus.Part<CCardLeagues>().Index);
}

// Shows the records of one league on the map's card. `index` counts the leagues between which the player can switch on
// the card: the world and the player's groups.
void CMapBrowser::ShowLeagueRecords(u32 index)
{
    auto& leagues = Menus.Part<CCardLeagues>();
    // Callers add steps to the index without checking its range, so the lines below use
    // leagues.Index as ChooseLeague leaves it.
    leagues.ChooseLeague(index);
    if (auto* const card =
            FindNamed<CGameControlCardCtnChallengeInfo>(m_SelectedMapCardScreen.Get(), "SelectedChallengeCard")) {
        card->SetGroups(leagues.BuildLeagueCycle(), leagues.Index);
        // The cycle starts with the current league, and OnChangeLeague adds the chosen place to
        // the index: place 2 at index 1 asks for league 3.
        card->SelectGroup(0);
        leagues.ShowLeagueOnMapCard(*card);
    }
    auto* const next = FindNamed<CGameControlCard>(m_SelectedMapCardScreen.Get(), "CardChangeGroup");
    SetControlVisible(next, bool(leagues.CurrentLeague));
    if (!next) return;
    next->SetDisplayedNod(leagues.CurrentLeague.Get());
    next->SetSelectionCallback({ *this, &CMapBrowser::MenuChooseChallenge_OnChangeLeague });
}

void CMapBrowser::OnScoresChanged()
{
    // Asking for the same league again makes the card show the new scores.
    if (Menus.IsPageShown(GetFrame())) ShowLeagueRecords(Menus.Part<CCardLeagues>().Index);
}
void CMapBrowser::OnChangeLeague(u32 leaguesAhead)
{
    ShowLeagueRecords(Menus.Part<CCardLeagues>().Index + leaguesAhead);
}
void CMapBrowser::MenuChooseChallenge_OnChangeLeague() { ShowLeagueRecords(Menus.Part<CCardLeagues>().Index + 1); }

// Leaves the menus to download the replay of the selected record. Does nothing if the page lets the player select
// several maps, because this selection would be lost.
void CMapBrowser::MenuChooseChallenge_OnDownloadReplay()
{
    CControlBase* const card = FindControlByName(GetFrame(), "SelectedChallengeCard");
    const auto* const records = FindNamed<CGameControlGridCard>(card, "GridAllOfficialRecords");
    const CMwNod* const record = records ? records->GetNodToDisplay(records->GetSelectedIndex()) : nullptr;
    if (!record || !Menus.SelectedChallengeInfo || m_Params.MultiSelect) return;
    // The name of the record and the result stay in Menus for the code that goes on after the
    // page.
    Menus.SelectedName = static_cast<const CControlListItem*>(record)->Str1;
    Menus.MenuResult = EMenuResult::FetchReplay;
}

void CMapBrowser::LoadingChallenge_Show()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameLoadingChallengeInfo");
    if (!frame) return;
    SetControlVisible(FindControlByName(frame, "CardBack"), false);
    ShowSelectedMapCard(frame);
    // ShowSelectedMapCard binds the card even if no map is selected, so it is hidden in that case.
    SetControlVisible(FindControlByName(frame, "SelectedChallengeCard"), bool(Menus.SelectedChallengeInfo));
    Menus.ShowPageFrame(frame);
}

void CMapBrowser::LoadingChallenge_Hide()
{
    CControlBase* const card = FindControlByName(Menus.FindPage("FrameLoadingChallengeInfo"), "SelectedChallengeCard");
    BindControlMember(card, nullptr, "");
    SetControlVisible(card, false);
}

// Deleting maps.

void CMapBrowser::MenuChooseChallenge_OnChallengeRemoved()
{
    CGameCtnChallengeInfo* const map = GetFocusedInfo(kMapGrid);
    if (!map || map->IsFolder()) return;
    // Noted now, because the focus may be on another map by the time the player agrees.
    m_MapToDelete = map;
    DoAskConsent(*Menus.BasicDialogs,
                 { .Message = Translated(u"Warning, the map will be permanently deleted.\nContinue?"),
                   .OnYes = { *this, &CMapBrowser::MenuChooseChallenge_OnChallengeRemovedConfirmed } });
}

// Deletes the file of the map first. If that fails, the profile and the cache keep the map.
void CMapBrowser::MenuChooseChallenge_OnChallengeRemovedConfirmed()
{
    // Emptying the member makes one consent count for one map. The local reference keeps the map
    // alive while the profile and the cache drop it.
    const CMwNodRef<CGameCtnChallengeInfo> map = std::exchange(m_MapToDelete, {}).Get();
    const CMwNodRef<CSystemFid> file = map ? map->GetFid() : nullptr;
    if (!file) return;
    // The first test keeps a protected file from reaching the deletion, and both failures lead to
    // the same message.
    if (IsWriteProtected(*file) || !DeleteFileAndRemoveFid(*file)) {
        Menus.BasicDialogs->DoMessage(FormatArgs(Translated(u"\"$<%1$>\"\n is read-only."), { map->Name }), u"OK");
        return;
    }
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) profile->RemoveMap(*map);
    MapInfoCache().RemoveFromCache(*map);
    // Also takes the map out of the selection, now that its file is gone, and fills the lists
    // anew.
    MenuChooseChallenge_OnRefresh();
    ShowMessage(u"Map deleted");
}
