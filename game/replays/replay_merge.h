#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Joins several replays that were driven on the same map, and leaves out those that cannot be loaded. Returns null if
// no replay is left, or if the replays do not fit together. `error` may then have a text for the user.
CMwNodRef<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files, CFastStringInt* error);
