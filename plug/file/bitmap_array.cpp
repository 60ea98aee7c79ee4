/*
 * Saves and loads the list of bitmap references as one versioned chunk; a refused version leaves
 * the list alone.
 */
#include "plug/file/bitmap_array.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugBitmapArray) = {
    .ClassId = 0x09106000,
    .Factory = MwNew<CPlugBitmapArray>,
    .Chunks = {
        {0x000, kSaved, [](Self& array, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodList(&array.Bitmaps);
        }},
    },
};
