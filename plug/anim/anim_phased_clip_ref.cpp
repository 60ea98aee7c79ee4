#include "plug/anim/anim_phased_clip_ref.h"

#include "core/archive.h"

void SPlugAnimPhasedClipRef::Archive(CClassicArchive& archive)
{
    archive.DoReal(&Angle);
    Position.Archive(archive);
    archive.DoReal(&Value1);
    archive.DoReal(&Value2);
    ClipName.Archive(archive);
}

void DoPhasedClipRefs(CClassicArchive& archive, CFastBuffer<SPlugAnimPhasedClipRef>* refs)
{
    constexpr u32 kSmallestRef = 7 * sizeof(u32);
    archive.DoCount(refs, kSmallestRef);
    for (SPlugAnimPhasedClipRef& ref : *refs) ref.Archive(archive);
}
