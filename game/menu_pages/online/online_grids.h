#pragma once

#include "game/cards/grid_card.h"

// Functions for lists that the master server fills on the Internet page.
CFastString NameOnlineCard(CMwNod* nod); // "ClassicServer", "PlayerRanking", ...
void SetUpOnlineGrid(CGameControlGridCard& grid);
// Empties the grid, and makes it ask for `params`. CInternetPage::ReloadIfVisible then loads the first page.
void SetOnlineGridRequestForReload(CGameControlGridCard* grid, const CGameMasterServerRequestParams& params);
