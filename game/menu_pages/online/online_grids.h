#pragma once

#include "game/cards/grid_card.h"

// Functions for lists that the master server fills on the Internet page.
CFastString NameOnlineCard(CMwNod* nod); // "ClassicServer", "PlayerRanking", ...
void ResetOnlineGrid(CGameControlGridCard& grid);
// Shows what `params` ask for, from the first page on.
void RestartOnlineGrid(CGameControlGridCard* grid, const CGameMasterServerRequestParams& params);
