#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/anim/anim_index.h"

class CClassicArchive;

// A spot at a map object, where a character stops and plays a phased clip. The spot has the shape of a capsule.
struct SPlugAnimPhasedClipRef {
    float Yaw = 0;
    GmVec3 Position; // in the object's space, or in that of the map once the object stands there
    // The radius of the capsule, and its length without the round ends.
    float Value1 = 1, Value2 = 1;
    CMwId ClipName;
    u32 ClipIndex = kNoAnimIndex; // place in an animation file's PhasedClips, set by ResolvePhasedClipRefs; not saved

    bool Equals(const SPlugAnimPhasedClipRef& other) const; // positions need only be nearly equal
    void Archive(CClassicArchive& archive);
};
void DoPhasedClipRefs(CClassicArchive& archive, CFastBuffer<SPlugAnimPhasedClipRef>* refs);
// Bakes the clips of the file that have changed, and finds the clip of each reference.
void ResolvePhasedClipRefs(std::span<SPlugAnimPhasedClipRef> refs, CPlugAnimFile* file);
