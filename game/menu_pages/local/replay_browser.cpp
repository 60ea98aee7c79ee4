/*
 * Lists the player's replays folder by folder, keeps track of which ones are selected and hands
 * the choice to the menus. Opening the page, entering a folder, going up and refreshing end in
 * MenuReplay_FilterAndRedraw, which rebuilds the lists and grids from the shared replay infos and
 * m_Folder. The selection is a flag on those shared infos, so it outlasts a change of folder until
 * MenuReplay_Clear resets it. Menus.CurrentPage decides whether the chosen replay is raced against
 * or watched.
 */
#include "game/menu_pages/local/replay_browser.h"

#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/user_folders.h"
#include "system/machine/shell.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CReplayBrowser, MenusPart<CReplayBrowser>) = { 0x15F, {
    ACTION(MenuReplay_OnBack),
    ACTION(MenuReplay_OnRefresh),
    ACTION(MenuReplay_OnSelectDir),
    ACTION(MenuReplay_OnSelectReplay),
    ACTION(MenuReplay_OnOk),
    ACTION(MenuReplay_OnSelectAll),
    ACTION(MenuReplay_OnRollingDemo),
    ACTION(MenuReplay_FilterAndRedraw),
    ACTION(MenuReplay_OnPathUp),
    ACTION(MenuReplay_OnOpenInExplorer),
    FIELD_THEN(MenuReplay_Flatten, MenuReplay_FilterAndRedraw),
    FIELD(MenuReplay_CurPath, .Access = kRead),
    FIELD(MenuReplay_ReplaysCount, .Access = kRead),
    NODE(ReplayList, CGameFid, .Access = kRead),
    NODE(ReplayDirsList, CGameFid, .Access = kRead),
    AtNumber(0x4E4, ACTION(MenuReplayEditor)),
    AtNumber(0x111, NODE(ReplayInfos, CGameFid, .Access = kRead)),
} };
// clang-format on

constexpr const char *kReplayGrid = "GridReplays", *kFolderGrid = "GridHierarchy";

// The page with the list of replays.

void CReplayBrowser::MenuReplayEditor()
{
    // IsForOpponent reads this later: with Replays set here, OK leads to watching and Back leads
    // to the editors.
    Menus.CurrentPage = EMenuPage::Replays;
    MenuReplay_Open(true, false);
}

// A free place in the grid, or a nod that is no CGameFid, gets the card "Empty".
static CFastString NameReplayCard(CMwNod* nod)
{
    const auto* const file = NodAs<CGameFid>(nod);
    return !file ? "Empty" : file->IsFolder() ? "ReplayDir" : "Replay";
}

// m_Folder and MenuReplay_Flatten keep their values, so the page opens again in the folder that
// was listed last. The grids need their card names and callbacks before MenuReplay_FilterAndRedraw
// fills them.
void CReplayBrowser::MenuReplay_Open(bool isMultiple, bool hasFolderGrid)
{
    m_IsMultiple = isMultiple;
    m_HasFolderGrid = hasFolderGrid;
    CGameMenuFrame* const frame = Menus.FindPage("FrameViewReplay2");
    BindMenuControls(Menus, frame,
                     { { "ButtonSelectAll", "MenuReplay_OnSelectAll" },
                       { "ButtonFlat", "MenuReplay_Flatten" },
                       { "ButtonOpenInExplorer", "MenuReplay_OnOpenInExplorer" },
                       { "ButtonUp", "MenuReplay_OnPathUp" },
                       { "ButtonRefresh", "MenuReplay_OnRefresh" },
                       { "EntryPath", "MenuReplay_CurPath", { .IsDisabled = true } },
                       { "EntryCount", "MenuReplay_ReplaysCount", { .IsDisabled = true } },
                       { "CardBack", "MenuReplay_OnBack" },
                       { "CardOk", "MenuReplay_OnOk" } });
    if (hasFolderGrid)
        SetUpPageGrid(FindGrid(kFolderGrid), NameReplayCard, { *this, &CReplayBrowser::MenuReplay_OnSelectDir });
    CGameControlGridCard* const replays = FindGrid(kReplayGrid);
    SetUpPageGrid(replays, NameReplayCard, { *this, &CReplayBrowser::MenuReplay_OnSelectReplay });
    // Has to be set before the grid is filled, so that the cards made for the replays report when
    // they gain the focus.
    if (replays) replays->GetCardManager()->CardCreatedCallback = { *this, &CReplayBrowser::OnCardCreated };
    MenuReplay_Clear();
    MenuReplay_FilterAndRedraw();
    Menus.ShowPageFrame(frame);
}

void CReplayBrowser::MenuReplay_OnBack()
{
    Menus.ShowPage(IsForOpponent() ? EMenuPage::LocalGames : EMenuPage::Editors);
}

// Resets the flags of all infos and not just of the listed ones, because replays in other folders
// can be selected too. It also empties Menus.ChosenReplays, so a caller that hands over a choice
// must store it after this call.
void CReplayBrowser::MenuReplay_Clear()
{
    for (const char* const grid : { kReplayGrid, kFolderGrid }) EmptyPageGrid(FindGrid(grid));
    for (const CMwNodRef<CGameFid>& info : ReplayRecordInfos().GetInfos()) info->Selected = false;
    Menus.ChosenReplays.clear();
    m_Single = {};
    ReplayInfos.clear();
    ReplayList.clear();
    ReplayDirsList.clear();
}

// The lists.

CGameControlGridCard* CReplayBrowser::FindGrid(const char* name) const
{
    return FindNamed<CGameControlGridCard>(Menus.FindPage("FrameViewReplay2"), name);
}

// The split relies on FilterFids putting folders before replays. With 2 folders and 5 replays, the
// first replay is at index 2, so ReplayDirsList gets 2 items, ReplayList keeps 5 and the count is
// 5. If there are only folders, the search ends at end() and ReplayList becomes empty.
void CReplayBrowser::MenuReplay_FilterAndRedraw()
{
    // Leaves out the replays that came with the game. The cast requires that FilterFids passes
    // nothing but replay infos to this function.
    const auto accept = [](void*, const CGameFid& replay) {
        return !static_cast<const CGameCtnReplayRecordInfo&>(replay).CameWithGame;
    };
    ReplayInfos = ReplayRecordInfos().GetInfos();
    ReplayList = CGameFid::FilterFids(ReplayInfos, { .ListedFolder = m_Folder,
                                                     .IsFlat = MenuReplay_Flatten,
                                                     .DropsEmptyFolders = true,
                                                     .Accept = { this, accept } });
    MenuReplay_CurPath = m_Folder;
    // A single grid shows folders and replays together, so it must be filled before the folders
    // are taken out of ReplayList.
    if (!m_HasFolderGrid) FillPageGrid(FindGrid(kReplayGrid), ReplayList);
    const auto firstReplay = std::ranges::find_if(ReplayList, [](const auto& item) { return !item->IsFolder(); });
    ReplayDirsList.assign(ReplayList.begin(), firstReplay);
    ReplayList.erase(ReplayList.begin(), firstReplay);
    MenuReplay_ReplaysCount = u32(ReplayList.size());
    if (!m_HasFolderGrid) return;
    FillPageGrid(FindGrid(kFolderGrid), ReplayDirsList);
    FillPageGrid(FindGrid(kReplayGrid), ReplayList);
}

// Reads the folders again, because files may have come or gone.
void CReplayBrowser::MenuReplay_OnRefresh()
{
    // Clears first, so that the page holds no old entries while the folders are read. The
    // selection is lost with them.
    MenuReplay_Clear();
    UserFolders().Refresh(kReplaysFolder, true);
    ReplayRecordInfos().RefreshReplayInfos();
    MenuReplay_FilterAndRedraw();
}

void CReplayBrowser::Enter(const CGameFid& folder)
{
    m_Folder = folder.Path + folder.Name;
    MenuReplay_FilterAndRedraw();
}

void CReplayBrowser::MenuReplay_OnPathUp()
{
    // Starts from m_Folder, because MenuReplay_CurPath may show the folder of a focused replay
    // instead of the listed one.
    PathRemoveLastFolder(m_Folder);
    MenuReplay_FilterAndRedraw();
}

void CReplayBrowser::MenuReplay_OnSelectDir()
{
    const CMwNodRef<CMwNod> folder = GetFocusedNod(FindGrid(kFolderGrid));
    if (folder) Enter(static_cast<const CGameFid&>(*folder));
}

void CReplayBrowser::MenuReplay_OnOpenInExplorer()
{
    CGameSystemOverlay* const overlay = Menus.App ? Menus.App->SystemOverlay.Get() : nullptr;
    // A full-screen game would cover the Explorer window.
    if (overlay && overlay->IsFullScreen()) overlay->GoWindowed();
    CSystemFids* const replays = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kReplaysFolder);
    // Uses the path on display, so once a replay has got the focus, its own folder opens, even
    // from the flat list.
    if (replays) ShellShowInExplorer(replays->GetOrCreateFolderByPath(MenuReplay_CurPath).GetFullDirName());
}

// Selecting replays.

void CReplayBrowser::OnCardCreated(CControlBase* card)
{
    if (auto* const replay = NodAs<CGameControlCard>(card))
        replay->FocusGainedCallback = { *this, &CReplayBrowser::ShowFolderOfFocusedReplay };
}

// Changes only the path on display; the listed folder stays. This matters in the flat list, where
// neighbouring replays can come from different folders.
void CReplayBrowser::ShowFolderOfFocusedReplay(CGameControlCard* card)
{
    const CMwNod* const replay = card->GetDisplayedNod();
    if (replay) MenuReplay_CurPath = static_cast<const CGameFid*>(replay)->Path;
}

void CReplayBrowser::MenuReplay_OnSelectReplay()
{
    const CMwNodRef<CMwNod> picked = GetFocusedNod(FindGrid(kReplayGrid));
    if (!picked) return;
    auto& replay = static_cast<CGameFid&>(*picked);
    if (replay.IsFolder()) return Enter(replay);
    // Where one replay is allowed, the old choice gives way: with A selected, a click on B clears
    // A and selects B. A second click on B finds m_Single equal to it, skips this line and clears
    // B below.
    if (!m_IsMultiple && m_Single && m_Single.Get() != &replay) m_Single->Selected = false;
    replay.Selected = !replay.Selected;
    m_Single = replay.Selected ? &replay : nullptr;
}

// The first listed replay decides for all: if it is not selected, all become selected, otherwise
// all are cleared. Replays outside the list keep their state.
void CReplayBrowser::MenuReplay_OnSelectAll()
{
    const bool isSelected = !ReplayList.empty() && !ReplayList[0]->Selected;
    for (const CMwNodRef<CGameFid>& replay : ReplayList) replay->Selected = isSelected;
}

// Searches all infos, so replays selected in other folders count too. With none selected, a
// message appears and MenuResult stays unset, which leaves the player on the page.
void CReplayBrowser::MenuReplay_OnOk()
{
    CFastBuffer<CMwNodRef<CGameCtnReplayRecordInfo>> chosen;
    for (const CMwNodRef<CGameFid>& info : ReplayRecordInfos().GetInfos())
        if (info->Selected && !info->IsFolder())
            chosen.emplace_back(static_cast<CGameCtnReplayRecordInfo*>(info.Get()));
    if (chosen.empty()) {
        Menus.BasicDialogs->DoMessage(
            Translated(m_IsMultiple ? u"You must select at least one replay!" : u"You must select a replay first!"),
            u"OK");
        return;
    }
    // Must stand between collecting and storing: earlier it would wipe the flags read above, later
    // it would empty Menus.ChosenReplays again.
    MenuReplay_Clear();
    if (IsForOpponent() && Menus.App) Menus.App->PendingReplayInfo = chosen[0];
    Menus.MenuResult = IsForOpponent() ? EMenuResult::RaceReplay : EMenuResult::WatchReplays;
    Menus.ChosenReplays = std::move(chosen);
}

void CReplayBrowser::MenuReplay_OnRollingDemo()
{
    MenuReplay_Clear();
    Menus.MenuResult = EMenuResult::RollingDemo;
}
