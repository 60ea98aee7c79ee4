#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// One replay of several that were driven on the same map. Null with a text for the user.
CMwNodRef<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files, CFastStringInt* error);
