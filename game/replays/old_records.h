#pragma once

#include "core/archive.h"

// Records of a size that nobody reads any more, behind their count.
inline void SkipOldRecords(CClassicArchive& archive, u32 size)
{
    u32 count = 0;
    archive.DoNat32(&count);
    archive.CheckRoomFor(u64(count) * size);
    archive.SkipData(count * size);
}
