#pragma once

#include "core/archive.h"

// A list of references that is no longer used: written empty, read and dropped.
inline void SkipNodList(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CMwNod>> unused;
    archive.DoNodList(&unused);
}
