#pragma once

#include "game/cards/grid_card.h"

// Functions for the grids of cards on pages. If `grid` is null, because the page lacks it, the functions do nothing.

// Returns the type of the card that shows `nod`. For an empty cell, `nod` is null.
using FNameCard = CFastString (*)(CMwNod* nod);

// Returns a new manager that makes the cards of `grid`. The manager uses the types of cards that the grid has already,
// or else those of the game's resources.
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
