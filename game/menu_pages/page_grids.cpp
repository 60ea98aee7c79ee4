/*
 * Gives the grids of menu pages their cards, their callback and local items to show, and empties
 * them again, doing nothing for a null grid.
 */
#include "game/menu_pages/page_grids.h"

#include "game/dialogs/card_grid_dialog.h"

CMwNodRef<CGameControlCardManager> MakePageCards(const CGameControlGridCard& grid, FNameCard nameCard)
{
    const CGameControlCardManager* const own = grid.GetCardManager();
    const CMwNodRef<CGameControlCardManager> cards = MakeCardManager(nameCard);
    // The new manager replaces the grid's own, so data types declared there are carried over.
    if (own && !own->DataTypes.empty()) cards->DataTypes = own->DataTypes;
    return cards;
}

void SetUpPageGrid(CGameControlGridCard* grid, FNameCard nameCard, const CMwNodCall<>& onSelect)
{
    if (!grid) return;
    grid->SetSelectCallback(onSelect);
    grid->SetDataMode(CGameControlGrid::kLocalItems);
    grid->Setup(CGameControlGrid::kLocalItems, MakePageCards(*grid, nameCard).Get());
}

void EmptyPageGrid(CGameControlGridCard* grid)
{
    if (grid) grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
}
