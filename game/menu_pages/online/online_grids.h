#pragma once

#include "game/cards/grid_card.h"

// Lists of the master server on the Internet page.
CFastString NameOnlineCard(CMwNod* nod); // "ClassicServer", "PlayerRanking", ...
void ResetOnlineGrid(CGameControlGridCard& grid);
void RestartOnlineGrid(CGameControlGridCard* grid, const CGameMasterServerRequestParams& params); // with other objects
