#pragma once

#include "core/file_budget.h"

// Returns how much an archive of that size may unpack to, with all that is made of it. Even a small archive may hold
// the largest skin, because plain pictures pack to almost nothing: such a skin has five of 4096 x 4096 pixels, with
// their smaller levels.
inline CFileBudget GetZipBudget(u64 archiveSize)
{
    constexpr u64 kLargestSkin = 448 << 20;
    return CFileBudget(archiveSize, kLargestSkin);
}
