#pragma once

#include "game/cards/grid_card.h"

// Lists of the master server on the Internet page.
CFastString NameOnlineCard(CMwNod* nod); // "ClassicServer", "PlayerRanking", ...
void ResetOnlineGrid(CGameControlGridCard& grid);
