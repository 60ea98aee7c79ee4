#include "plug/model/tree_generator.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugTreeGenerator) = {
    .ClassId = 0x09051000,
    .Members = {
        VALUE(bool, IsSaveGenerated, GET(IsSaveGenerated), SET(SetIsSaveGenerated)),
        VALUE(bool, IsToKeepInSaveAsRelease, GET(IsToKeepInSaveAsRelease), SET(SetIsToKeepInSaveAsRelease)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& generator, CClassicArchive& archive) { archive.DoNat32(&generator.Flags); }},
    },
};
