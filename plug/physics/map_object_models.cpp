/*
 * Registers two classes that each archive their fields in one saved chunk; the order of the calls
 * is the order in the file, for loading as for saving, so it must stay as it is.
 */
#include "plug/physics/map_object_models.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugMapObjectVisModel) = {
    .ClassId = 0x090E4000,
    .Factory = MwNew<CPlugMapObjectVisModel>,
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) {
            archive.DoNodRef(&model.Solid);
            archive.DoNodRef(&model.AnimFile);
        }},
    },
};

MW_CLASS_TABLE(CPlugMapObjectPhyModel) = {
    .ClassId = 0x090E3000,
    .Factory = MwNew<CPlugMapObjectPhyModel>,
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) {
            archive.DoNodRef(&model.Surface);
            DoPhasedClipRefs(archive, &model.AnimPlacements);
            archive.DoNodRef(&model.AnimFile);
        }},
    },
};
