#pragma once

#include "core/id.h"

// Stands for no record. The records of an animation file refer to each other by their places in its lists, or by their
// names.
inline constexpr u32 kNoAnimIndex = 0xFFFFFFFF;

template <class List> u32 FindAnimRecord(const List& records, const CMwId& name)
{
    for (u32 i = 0; i < records.size(); ++i)
        if (records[i].Name == name) return i;
    return kNoAnimIndex;
}

void DoAnimNames(CClassicArchive& archive, std::vector<CMwId>* names);
