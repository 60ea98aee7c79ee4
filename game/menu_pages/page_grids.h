#pragma once

#include "game/cards/grid_card.h"

// Functions for the grids of pages. Grids may have their own cards. If a screen lacks the grid, it is null, and nothing
// happens.

// Returns the type of the card that shows `nod`, which is null for an empty cell.
using FNameCard = CFastString (*)(CMwNod* nod);

// Returns what makes the cards of `grid`. The types of cards come from the grid, or else from the game's resources.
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
