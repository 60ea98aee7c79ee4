#pragma once

#include "core/file_budget.h"

// What an archive of that size may unpack to, with all that is made of it. Plain pictures pack to nothing: the largest
// skins have five of 4096 x 4096 pixels, with their smaller levels.
inline CFileBudget GetZipBudget(u64 archiveSize)
{
    constexpr u64 kLargestSkin = 448 << 20;
    return CFileBudget(archiveSize, kLargestSkin);
}
