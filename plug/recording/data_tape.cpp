/*
 * Reads a tape in two layouts and saves it in one. Chunk 0x001 puts a version before the first
 * half, and a word and a stream after it.
 */
#include "plug/recording/data_tape.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CPlugDataTape) = {
    .ClassId = 0x090CE000,
    .Factory = MwNew<CPlugDataTape>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveFirstHalf(archive); it.TapeWord2 = 0)},
        {0x001, kSaved, [](Self& tape, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            tape.ArchiveFirstHalf(archive);
            archive.DoNat32(&tape.TapeWord2);
            archive.DoArray(&tape.StreamB);
        }},
    },
};
// clang-format on

void CPlugDataTape::ArchiveFirstHalf(CClassicArchive& archive)
{
    // Both chunks run through here, so a change of order changes both layouts.
    archive.DoNat32(&TapeWord);
    archive.DoArray(&ListA);
    archive.DoArray(&ListB);
    archive.DoArray(&StreamA);
}
