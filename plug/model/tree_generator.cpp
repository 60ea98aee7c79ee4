/*
 * Registers the abstract generator class under its id and passes its whole flag word to one saved
 * chunk.
 */
#include "plug/model/tree_generator.h"

#include "core/bits.h"

MW_CLASS_TABLE(CPlugTreeGenerator) = {
    .ClassId = 0x09051000,
    .Members = {
        BITS(IsSaveGenerated, Flags),
        BITS(IsToKeepInSaveAsRelease, Flags),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& generator, CClassicArchive& archive) { DoBits(archive, &generator.Flags); }},
    },
};
