#pragma once

#include "core/archive.h"

// Skips records that are no longer read. Their count stands before them, and each has `size` bytes.
inline void SkipOldRecords(CClassicArchive& archive, u32 size)
{
    u32 count = 0;
    archive.DoNat32(&count);
    archive.CheckBytesLeft(u64(count) * size);
    archive.SkipData(count * size);
}
