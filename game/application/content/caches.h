#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

#include <optional>

class CGameCtnApp;
class CSystemFid;

// What the program remembers of the disk.

bool UpdateUserFidCache(const CGameCtnApp& app); // of the user's files; true when these have changed since
void ScanLightMapCache();
void RegisterNewFiles(std::span<CSystemFid* const> files); // maps and replays that have come

// When downloaded files need nearly all the room that they may have, the player is asked for more. Then those that do
// not fit go.
CMwRoutine CheckCacheSize(CMwNodRef<CGameCtnApp> app);
std::optional<u64> ProposeCacheLimit(u64 limit, u64 size, u64 freeBytes);
