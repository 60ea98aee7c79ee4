#pragma once

#include "core/file_budget.h"

// Returns how much memory the files in an archive of this size may take, unpacked and decoded. Even a small archive may
// hold the largest skin, because plain pictures pack to almost nothing. The largest skin has five pictures of 4096 x
// 4096 pixels, with their mipmaps.
inline CFileBudget GetZipBudget(u64 archiveSize)
{
    constexpr u64 kLargestSkin = 448 << 20;
    return CFileBudget(archiveSize, kLargestSkin);
}
