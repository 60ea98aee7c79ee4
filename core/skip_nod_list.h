#pragma once

#include "core/archive.h"

// Archives a list of references that is no longer used: an empty list is written, and one that is read is dropped.
inline void DoUnusedNodList(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CMwNod>> unused;
    archive.DoNodList(&unused);
}
