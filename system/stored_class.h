#pragma once

#include "core/nod.h"

inline constexpr u32 kMaxDepth = 1000; // objects within objects; each takes its share of the stack

// What only its owner makes comes back as the class that it extends, unless it has more to store.
inline u32 GetStoredClassId(const CMwNod& nod)
{
    const CMwClassInfo* info = &nod.GetClassInfo();
    while (!info->Factory && info->Base && std::empty(info->Chunks)) info = info->Base;
    return info->ClassId;
}
