/*
 * Runs the dialog in which the player searches a list of the master server and picks an item.
 * `ShowDialogRemoteBrowser` stores the list's description, binds the controls and prepares the
 * grid. Typing changes the request's parameters, the find button makes the grid load anew, and a
 * pick goes to the list's own callback. Closing the dialog drops the description again.
 */
#include "game/dialogs/remote_browser.h"

#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/remote_buffer_pool.h"
#include "game/typed_name.h"

// clang-format off
MW_PART_TABLE(CMasterServerSearch, MenusPart<CMasterServerSearch>) = { 0x220, {
    FIELD(DialogRemoteBrowser_ToFind, SET(DialogRemoteBrowser_SetToFind)),
    ACTION(DialogRemoteBrowser_OnFind),
    ACTION(DialogRemoteBrowser_OnClose),
} };
// clang-format on

CGameControlGridCard* CMasterServerSearch::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogInternetBrowse"), "CardsGrid");
}

CGameCtnMenus::CAnswer CMasterServerSearch::ShowDialogRemoteBrowser(SSearchedList list)
{
    // Must come first, since the title, the manager, the pool and the parameters are all read from
    // the stored list below.
    m_SearchedList = std::move(list);
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogInternetBrowse");
    BindMenuControls(
        Menus, FindControlByName(frame, "FrameFind"),
        { { "ButtonFind", "DialogRemoteBrowser_OnFind" }, { "EntryToFind", "DialogRemoteBrowser_ToFind" } });
    BindMenuControls(Menus, frame, { { "ButtonClose", "DialogRemoteBrowser_OnClose" } });
    SetControlText(FindControlByName(frame, "LabelTitle"), m_SearchedList.Title);
    if (CGameControlGridCard* const grid = FindGrid()) {
        grid->Setup(CGameControlGrid::kRemoteItems, m_SearchedList.Manager.Get());
        grid->SetSelectCallback({ *this, &CMasterServerSearch::OnSelect });
        grid->SetRemotePool(m_SearchedList.Pool.Get());
    }
    // Removes the text of the former search and hands the list's parameters to the grid.
    DialogRemoteBrowser_SetToFind({});
    return Menus.ShowDialog(frame);
}

// Only prepares the search. The master server is not asked before the player presses "ButtonFind".
void CMasterServerSearch::DialogRemoteBrowser_SetToFind(const CFastStringInt& text)
{
    DialogRemoteBrowser_ToFind = text;
    if (m_SearchedList.SetSearchText) m_SearchedList.SetSearchText(m_SearchedList.Params, text);
    if (CGameControlGridCard* const grid = FindGrid()) grid->SetRemoteParams(m_SearchedList.Params);
}

void CMasterServerSearch::DialogRemoteBrowser_OnFind()
{
    CGameControlGridCard* const grid = FindGrid();
    // A text that fails the length check leaves the former results in place.
    if (!grid || !IsLongEnough(DialogRemoteBrowser_ToFind, 3)) return;
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true); // removes the results of the former search
    grid->GoToFirstPage(true);
}

// Without a focused card or a displayed item, nothing happens. If the callback returns false, the
// dialog stays open for another pick.
void CMasterServerSearch::OnSelect()
{
    const CGameControlGridCard* const grid = FindGrid();
    const CGameControlCard* const card = grid ? grid->GetFocusedCard() : nullptr;
    // This reference keeps the item while the callback uses it.
    const CMwNodRef<CMwNod> item = card ? card->GetDisplayedNod() : nullptr;
    const auto select = m_SearchedList.Select; // a copy, in case the call changes `m_SearchedList`
    if (item && select && select(*item)) DialogRemoteBrowser_OnClose();
}

void CMasterServerSearch::DialogRemoteBrowser_OnClose()
{
    // Cleans up before the answer is given, so whoever waits for it finds the search already
    // reset.
    Clean();
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

void CMasterServerSearch::Clean()
{
    // The grid lets go of the pool and the shown items before the list that they came from is
    // reset.
    if (CGameControlGridCard* const grid = FindGrid()) {
        grid->ClearRemotePool();
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    }
    m_SearchedList = {};
}
