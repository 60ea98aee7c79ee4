/*
 * Shows a grid of cards in a menu frame and waits until the player answers. SetUpDialogCardGrid
 * labels the controls and hands out the grid, which is filled before the frame is shown. The
 * buttons answer through the table, and a picked card answers through OnPick, so one awaited
 * number carries either kind of result.
 */
#include "game/dialogs/card_grid_dialog.h"

#include "game/current_game.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/resources.h"

// clang-format off
MW_PART_TABLE(CCardGridDialog, MenusPart<CCardGridDialog>) = { 0x200, {
    ANSWER(DialogCardGrid_OnOk, CDialogLayer::kOk),
    ANSWER(DialogCardGrid_OnCancel, CDialogLayer::kCancel),
    ACTION(DialogCardGrid_OnRefresh),
} };
// clang-format on

CMwNodRef<CGameControlCardManager> MakeCardManager(CFastString (*nameType)(CMwNod* nod))
{
    // Carries the plain function, because the callback is bound to an object and one of its
    // methods.
    struct CManager : CGameControlCardManager {
        void NameCard(CMwNod* nod, CFastString* name) { *name = NameType(nod); }
        CFastString (*NameType)(CMwNod* nod) = nullptr;
    };
    const CMwNodRef<CManager> manager = new CManager;
    manager->NameType = nameType;
    manager->TypeNameCallback = { *manager, &CManager::NameCard };
    const CGameResources* const resources = CurrentGame().Resources.Get();
    // Without the game's general manager, the new one keeps its default card types.
    if (resources && resources->GeneralCardManager) manager->DataTypes = resources->GeneralCardManager->DataTypes;
    return manager.Get();
}

CGameControlGridCard* CCardGridDialog::FindGrid() const
{
    return FindNamed<CGameControlGridCard>(GetFrame(), "CardsGrid");
}

CGameControlGridCard* CCardGridDialog::SetUpDialogCardGrid(const SButtons& buttons)
{
    CGameMenuFrame* const frame = GetFrame();
    // Every call sets all texts and visibilities anew, because the frame is looked up by a fixed
    // name and may still show what an earlier caller set.
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogCardGrid_OnOk", { .IsHidden = buttons.Ok.empty() } },
                       { "ButtonCancel", "DialogCardGrid_OnCancel", { .IsHidden = buttons.Cancel.empty() } },
                       { "ButtonRefresh", "DialogCardGrid_OnRefresh", { .IsHidden = !buttons.CanRefresh } } });
    SetControlText(FindControlByName(frame, "ButtonOk"), buttons.Ok);
    SetControlText(FindControlByName(frame, "ButtonCancel"), buttons.Cancel);
    CControlBase* const title = FindControlByName(frame, "LabelTitle");
    SetControlText(title, buttons.Title);
    SetControlVisible(title, !buttons.Title.empty());
    return FindGrid();
}

// Requests the first page of a remote list again. Does nothing for local items.
void CCardGridDialog::DialogCardGrid_OnRefresh()
{
    CGameControlGridCard* const grid = FindGrid();
    if (grid && grid->GetDataMode() == CGameControlGrid::kRemoteItems) grid->GoToFirstPage(true);
}

void CCardGridDialog::OnPick()
{
    const CGameControlGridCard* const grid = FindGrid();
    const u32 index = grid ? grid->GetFocusedItemIndex() : kNoPlace;
    // The offset keeps cards apart from button answers: index 2 is answered as 0x10002. Without a
    // focused card there is no answer, and the dialog goes on waiting.
    if (index != kNoPlace) Menus.Answer(kFirstCard + index);
}

// The parameters are taken by value, because the routine outlives the call: it keeps the menus and
// cards while it waits for the player.
CMwRoutineOf<u32> CCardGridDialog::DialogCardGridLocal(CMwNodRef<CGameCtnMenus> menus, SCards cards)
{
    if (cards.Nods.empty()) co_return CDialogLayer::kOk;
    auto& dialog = menus->Part<CCardGridDialog>();
    // If the menu has no grid, the dialog is still shown, and only its buttons can answer.
    if (CGameControlGridCard* const grid = dialog.SetUpDialogCardGrid(cards.Buttons)) {
        if (cards.Rows != 0 && cards.Columns != 0) grid->TryToSetPageSize(cards.Rows, cards.Columns);
        grid->SetSelectCallback({ dialog, &CCardGridDialog::OnPick });
        grid->Setup(CGameControlGrid::kLocalItems, cards.Manager.Get(), cards.Nods);
        // Relies on the page size set above: with 12 cards a page, card 25 is on page 2, counted
        // from 0. The lower limit of 1 prevents a division by zero.
        grid->SetCurrentPage(cards.FirstShownCard / std::max(grid->GetItemsPerPage(), 1u));
    }
    co_return co_await WaitForAnswer(menus, menus->ShowDialog(dialog.GetFrame()));
}
