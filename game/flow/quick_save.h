#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// The player's run on the current map. The editor of puzzles saves it as the solution, in a file of its own.

// Return the player's latest run in the playground's newest replay or, with `usesFormerReplay`, in the replay before
// it.
CMwNodRef<CGameCtnGhost> FindLatestLocalPlayerGhost(const CGameCtnApp& app, bool usesFormerReplay);
CMwNodRef<CGameCtnGhost> FindLatestPlayerGhost(const CGameCtnApp& app, const CGamePlayerInfo& player,
                                               bool usesFormerReplay);
CMwRoutine QuickSavePlayerBestGhost(CGameCtnApp& app, bool usesFormerReplay, bool isAskedFor);
// Loads the saved run. In the puzzle editor, the blocks that the player had placed for this run also replace those on
// the map. Returns null if there is no run, or if it cannot be used on the current map.
CMwRoutineOf<CMwNodRef<CGameCtnGhost>> QuickLoadPlayerBestGhost(CGameCtnApp& app);
