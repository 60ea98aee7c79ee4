/*
 * Loads and saves the occlusion settings as one chunk.
 */
#include "hms/ambient_occ.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsAmbientOcc) = {
    .ClassId = 0x06026000,
    .Factory = MwNew<CHmsAmbientOcc>,
    .Chunks = {
        {0x000, kSaved, [](Self& occlusion, CClassicArchive& archive) {
            // AoValue1 is not in the chunk, so a load leaves it unchanged.
            DoFields(archive, occlusion.AoValue0, occlusion.AoValue2, occlusion.AoCount, occlusion.AoValue4,
                     occlusion.AoValue5, occlusion.AoValue6);
        }},
    },
};
// clang-format on
