/*
 * Defines how a mood is stored and how its values become the constants that renderers read. Chunks
 * 0x001 to 0x003 are only read, so a mood loaded from them is saved as 0x000 and 0x004.
 */
#include "hms/lightmap/mood.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CHmsLightMapMood) = {
    .ClassId = 0x06023000,
    .Factory = MwNew<CHmsLightMapMood>,
    .Chunks = {
        {0x000, kSaved, STORES(it.LAmbOccPower, it.LDirOccPower, it.ShadeOffset, it.ShadeTop, it.ShadeParam)},
        {0x001, kReadOnly, STORES(it.LAmbOccPower, it.LDirOccPower, it.ShadeOffset, it.ShadeTop, it.ShadeParam, it.MaxHDR)},
        {0x002, kReadOnly, STORES(it.MaxHDR, it.AuxValue0, it.AuxValue1, it.AuxValue2)},
        {0x003, kReadOnly, STORES(it.MaxHDR, it.BounceScale, it.PeelValue, it.AuxValue0, it.AuxValue1, it.AuxValue2)},
        {0x004, kSaved, VERSIONED(0, DoFields(archive, it.MaxHDR, it.BounceScale, it.PeelValue, it.PeelSwitch,
                                              it.AuxValue0, it.AuxValue1, it.AuxValue2))},
    },
};
// clang-format on

void CHmsLightMapMood::PublishShadeConstants() const
{
    // A scale of 0 with an offset of 1 leaves no influence to the texel. Otherwise the defaults
    // give a scale of 1 - 0.35 = 0.65.
    if (ShadeBypass)
        s_ShadeConstants = { .Scale = 0, .Param = 0, .LightMapBypass = 1, .Offset = 1, .MaxHDR = MaxHDR };
    else
        s_ShadeConstants = { ShadeTop - ShadeOffset, ShadeParam, 0, ShadeOffset, MaxHDR };
}
