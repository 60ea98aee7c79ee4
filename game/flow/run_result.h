#pragma once

#include "game/flow/scores/official_records.h"

#include <optional>

bool HasAnyLocalPlayerFinished(
    const CGameCtnApp& app); // whether a player at this machine has reached the finish in this game

// After a race on a known map, keeps the new records of the players at this machine. Returns the result to show, if
// there is one.
std::optional<SPlaygroundResult> StoreRunResult(CGameCtnApp& app);
// Takes the time of a run that was driven to validate an edited map as the author's time. The run shows that others can
// finish the map, too.
void StoreValidationRun(CGameCtnApp& app);
// Saves a run that was driven for the ghost editor, so that the cut scenes of the map can show it as a further ghost.
CMwRoutine StoreCreatedGhost(CGameCtnApp& app);
void StoreRunForCutScenes(CGameCtnApp& app); // keeps the run if it was driven for the editor of cut scenes
