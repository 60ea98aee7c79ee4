#pragma once

#include "game/flow/scores/official_records.h"

#include <optional>

bool HasPlayerFinished(const CGameCtnApp& app); // the game that runs, at least once: any of them

// The player's best run of the game on the current map counts from now on. Nothing: he has not finished any.
std::optional<SPlaygroundResult> KeepRunResult(CGameCtnApp& app);
// Whoever drives an edited map from start to finish to validate it shows that others can, too.
void KeepValidation(CGameCtnApp& app);
void KeepRunForCutScenes(CGameCtnApp& app); // if he has driven it for them
