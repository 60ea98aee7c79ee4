#pragma once

#include "core/nod.h"

// How deep objects may lie within each other, because each takes its share of the stack.
inline constexpr u32 kMaxObjectDepth = 1000;

// Returns the class that a file stores for an object. A class without a factory is stored as the class that it extends,
// unless it has chunks of its own.
inline u32 GetStoredClassId(const CMwNod& nod)
{
    const CMwClassInfo* info = &nod.GetClassInfo();
    while (!info->Factory && info->Base && std::empty(info->Chunks)) info = info->Base;
    return info->ClassId;
}
