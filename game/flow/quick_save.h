#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// The player's best run on the current map. It lies in a file of its own, one for each player and map, and shows that
// the map can still be solved.

// That of the game that runs, or of the one before.
CMwNodRef<CGameCtnGhost> FindPlayerBestGhost(const CGameCtnApp& app, bool isFormer);
CMwNodRef<CGameCtnGhost> FindBestGhost(const CGameCtnApp& app, const CGamePlayerInfo& player, bool isFormer);
CMwRoutine QuickSavePlayerBestGhost(CGameCtnApp& app, bool isFormer, bool isTold);
// Null when there is none, or when the map is another one by now.
CMwRoutineOf<CMwNodRef<CGameCtnGhost>> QuickLoadPlayerBestGhost(CGameCtnApp& app);
