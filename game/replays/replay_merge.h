#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Joins several replays that were driven on the same map. If that fails, returns null, and `error` may have a text for
// the user.
CMwNodRef<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files, CFastStringInt* error);
