#pragma once

#include "game/flow/scores/official_records.h"

#include <optional>

// The player's best run of the game on the current map counts from now on. Nothing: he has not finished any.
std::optional<SPlaygroundResult> KeepRunResult(CGameCtnApp& app);
