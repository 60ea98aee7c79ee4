/*
 * Registers the wind and lightning settings and stores their parameter arrays in a fixed order.
 */
#include "plug/shading/effects/weather.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CPlugFxWindOnTreeSprite) = {
    .ClassId = 0x090E1000,
    .Factory = MwNew<CPlugFxWindOnTreeSprite>,
};

MW_CLASS_TABLE(CPlugFxWindOnDecal) = {
    .ClassId = 0x090D9000,
    .Factory = MwNew<CPlugFxWindOnDecal>,
    .Chunks = {
        {0x000, kSaved, [](Self& wind, CClassicArchive& archive) {
            // Written as 0 and dropped on reading, but it must stay: without it the eight
            // parameters would start one number too early.
            u32 unused = 0;
            archive.DoNat32(&unused);
            DoFields(archive, wind.Params);
        }},
    },
};

MW_CLASS_TABLE(CPlugFxLightning) = {
    .ClassId = 0x090D8000,
    .Factory = MwNew<CPlugFxLightning>,
    .Chunks = {
        {0x000, kSaved, [](Self& lightning, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&lightning.Node);
            archive.DoNodList(&lightning.NodeList);
            DoFields(archive, lightning.ParamsC);
            // Comes after ParamsC because version 0 ends there; ParamsA then keeps its defaults.
            if (version >= 1) DoFields(archive, lightning.ParamsA);
        }},
    },
};
// clang-format on
