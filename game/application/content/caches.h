#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

#include <optional>

class CGameCtnApp;
class CSystemFid;

// Functions that bring lists and caches up to date with the files on the disk.

bool UpdateUserFidCache(const CGameCtnApp& app); // true: the cache was missing or out of date, and was saved
void ScanLightMapCache();
void RegisterNewFiles(std::span<CSystemFid* const> files); // adds new maps and replays to their lists

// If the cache for downloaded files is nearly full, asks the player whether it may become larger. Then deletes files
// that do not fit.
CMwRoutine CheckCacheSize(CMwNodRef<CGameCtnApp> app);
std::optional<u64> ProposeCacheLimit(u64 limit, u64 size, u64 freeBytes);
