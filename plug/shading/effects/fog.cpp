/*
 * Describes fog matters and fog volumes to the class system: the members that can be reached by
 * name, and the chunks that files hold. Density and colour go through SFogMatter::Archive for
 * reading and writing alike. A volume's saved chunk holds either the id of a matter or a reference
 * to the volume's own.
 */
#include "plug/shading/effects/fog.h"

#include "core/archive.h"

void SFogMatter::Archive(CClassicArchive& archive)
{
    archive.DoReal(&Density);
    ColorLinear.Archive(archive);
}

// clang-format off
MW_CLASS_TABLE(CPlugFogMatter) = {
    .ClassId = 0x090D3000,
    .Factory = MwNew<CPlugFogMatter>,
    .Members = {
        FIELD_AS(Density, Matter.Density),
        FIELD_AS(ColorLinear, Matter.ColorLinear),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& matter, CClassicArchive& archive) {
            // The chunk begins with a word that has no member. It is dropped on reading and
            // written as 0.
            u32 unused = 0;
            archive.DoNat32(&unused);
            matter.Matter.Archive(archive);
        }},
    },
};

MW_CLASS_TABLE(CPlugFogVolume) = {
    .ClassId = 0x090D4000,
    .Factory = MwNew<CPlugFogVolume>,
    .Members = {
        FIELD(MatterId),
        NODE(Matter, CPlugFogMatter),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& volume, CClassicArchive& archive) { archive.DoNodRef(&volume.Matter); }},
        {0x001, kSaved, [](Self& volume, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            volume.MatterId.Archive(archive);
            // The id has to come first, since on reading it decides whether a reference follows.
            // With an id assigned, Matter is neither written nor read.
            if (!volume.MatterId.IsAssigned()) archive.DoNodRef(&volume.Matter);
        }},
    },
};

MW_CLASS_TABLE(CPlugFogVolumeBox) = {
    .ClassId = 0x090D5000,
    .Factory = MwNew<CPlugFogVolumeBox>,
    .Members = {
        FIELD(OffsetMinY),
        FIELD(OffsetMaxY),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& box, CClassicArchive& archive) {
            archive.DoReal(&box.OffsetMinY);
            archive.DoReal(&box.OffsetMaxY);
        }},
    },
};
// clang-format on
