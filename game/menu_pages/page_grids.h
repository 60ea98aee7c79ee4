#pragma once

#include "game/cards/grid_card.h"

// Grids of pages, which come with cards of their own. Where a screen lacks the grid, nothing happens.

using FNameCard = CFastString (*)(CMwNod* nod); // the type of card for an object

// A grid without cards gets those of the game's resources.
CMwNodRef<CGameControlCardManager> MakePageCards(const CGameControlGridCard& grid, FNameCard nameCard);
void SetUpPageGrid(CGameControlGridCard* grid, FNameCard nameCard, const CMwNodCall<>& onSelect = {});
void EmptyPageGrid(CGameControlGridCard* grid);

template <class List> void FillPageGrid(CGameControlGridCard* grid, const List& nods)
{
    if (!grid) return;
    grid->SetSelectedIndex(kNoPlace);
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
    grid->AddNodsToDisplay(nods, true);
}
