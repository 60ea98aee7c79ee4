#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"

class CClassicArchive;

// Something animated that stands on a map object, and which of the animation file's phased clips it plays.
struct SPlugAnimPhasedClipRef {
    float Angle = 0;
    GmVec3 Position; // in the object's space
    float Value1 = 1, Value2 = 1;
    CMwId ClipName;

    void Archive(CClassicArchive& archive);
};
void DoPhasedClipRefs(CClassicArchive& archive, CFastBuffer<SPlugAnimPhasedClipRef>* refs);
