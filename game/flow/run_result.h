#pragma once

#include "game/flow/scores/official_records.h"

#include <optional>

// The player's best run of the game on the current map counts from now on. Nothing: he has not finished any.
std::optional<SPlaygroundResult> KeepRunResult(CGameCtnApp& app);
void KeepSoloMedal(CGameCtnApp& app, u32 medal); // that the script of a mode has given him for the current map
void KeepValidation(CGameCtnApp& app);           // a run from start to finish shows that others can drive the map, too
