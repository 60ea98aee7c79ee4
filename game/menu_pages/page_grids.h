#pragma once

#include "game/cards/grid_card.h"

// Functions for the grids of pages. Grids may have their own cards. If a screen lacks the grid, it is null, and nothing
// happens.

using FNameCard = CFastString (*)(CMwNod* nod); // the type of card for an object

// Makes the cards for `grid`. If it has none of its own, it gets those of the game's resources.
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
