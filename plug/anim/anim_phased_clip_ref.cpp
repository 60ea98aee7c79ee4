/*
 * Saves and compares references to phased clips, and finds their clips in an animation file by
 * name.
 */
#include "plug/anim/anim_phased_clip_ref.h"

#include "core/gm/gm_real.h"
#include "plug/anim/anim_file.h"

bool SPlugAnimPhasedClipRef::Equals(const SPlugAnimPhasedClipRef& other) const
{
    for (u32 axis = 0; axis < 3; ++axis)
        if (!RealsAreNearlyEqual(Position[axis], other.Position[axis])) return false;
    // ClipIndex is left out, so resolving a reference does not make it differ.
    return Yaw == other.Yaw && Value1 == other.Value1 && Value2 == other.Value2 && ClipName == other.ClipName;
}

void SPlugAnimPhasedClipRef::Archive(CClassicArchive& archive)
{
    archive.DoReal(&Yaw);
    Position.Archive(archive);
    archive.DoReal(&Value1);
    archive.DoReal(&Value2);
    ClipName.Archive(archive);
}

void DoPhasedClipRefs(CClassicArchive& archive, CFastBuffer<SPlugAnimPhasedClipRef>* refs)
{
    // Yaw, three coordinates, Value1, Value2 and the name make seven.
    constexpr u32 kSmallestRef = 7 * sizeof(u32);
    archive.DoCount(refs, kSmallestRef);
    for (SPlugAnimPhasedClipRef& ref : *refs) ref.Archive(archive);
}

void ResolvePhasedClipRefs(std::span<SPlugAnimPhasedClipRef> refs, CPlugAnimFile* file)
{
    // Without a file, each ClipIndex keeps its value.
    if (!file) return;
    file->BakeChangedClips();
    for (SPlugAnimPhasedClipRef& ref : refs) ref.ClipIndex = file->FindPhasedClip(ref.ClipName);
}
