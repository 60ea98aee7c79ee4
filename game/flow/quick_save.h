#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// The player's best run on the current map. It lies in a file of its own, one for each player and map, and shows that
// the map can still be solved.

// Return the best run of the current game or, with `isFormer`, of the one before it.
CMwNodRef<CGameCtnGhost> FindPlayerBestGhost(const CGameCtnApp& app, bool isFormer);
CMwNodRef<CGameCtnGhost> FindBestGhost(const CGameCtnApp& app, const CGamePlayerInfo& player, bool isFormer);
CMwRoutine QuickSavePlayerBestGhost(CGameCtnApp& app, bool isFormer, bool isTold);
// Loads the saved run. In the puzzle editor, the blocks that the player had placed for this run also replace those on
// the map. Returns null if there is no run, or if it cannot be used on the current map.
CMwRoutineOf<CMwNodRef<CGameCtnGhost>> QuickLoadPlayerBestGhost(CGameCtnApp& app);
