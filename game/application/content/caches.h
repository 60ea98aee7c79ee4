#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

#include <optional>

class CGameCtnApp;
class CSystemFid;

// What the program remembers of the files on the disk.

bool UpdateUserFidCache(const CGameCtnApp& app); // true: the cache was missing or out of date, and was saved
void ScanLightMapCache();
void RegisterNewFiles(std::span<CSystemFid* const> files); // adds new maps and replays to their lists

// Asks the player for a larger cache if the downloaded files nearly fill it. Then deletes files that do not fit.
CMwRoutine CheckCacheSize(CMwNodRef<CGameCtnApp> app);
std::optional<u64> ProposeCacheLimit(u64 limit, u64 size, u64 freeBytes);
