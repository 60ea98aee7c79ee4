#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Joins several replays that were driven on the same map, and leaves out those that cannot be loaded. Returns null if
// none is left, or if several files do not fit together: their maps differ (HasSameLayout), or one of them has inputs,
// but no samples. For several files, `Why` is then a whole message. For a single file, it is only the reason.
SMwNodResult<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files);
