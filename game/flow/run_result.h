#pragma once

#include "game/flow/scores/official_records.h"

#include <optional>

// Return whether this player, or any player at this machine, has reached the finish in the current run.
bool HasFinished(const CGameCtnApp& app, const CMwNodRef<CGamePlayerInfo>& player);
bool HasAnyLocalPlayerFinished(const CGameCtnApp& app);

// After a race on a known map, keeps the new records of the players at this machine. Returns the result to show, if
// there is one.
std::optional<SPlaygroundResult> StoreRunResult(CGameCtnApp& app);
// Takes the time of a run that was driven to validate an edited map as the author's time. The run shows that others can
// finish the map, too. In a puzzle, keeps the run of any test drive as the solution, and leaves the author's time.
void StoreValidationRun(CGameCtnApp& app);
// Saves a run that was driven for the ghost editor, so that the cut scenes of the map can show it as a further ghost.
CMwRoutine StoreCreatedGhost(CGameCtnApp& app);
void StoreRunForCutScenes(CGameCtnApp& app); // keeps the run if it was driven for the editor of cut scenes
