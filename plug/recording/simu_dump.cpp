#include "plug/recording/simu_dump.h"

#include "core/archive_fields.h"

constexpr u32 kStoredStateSize = 84;

// clang-format off
MW_CLASS_TABLE(CPlugSimuDump) = {
    .ClassId = 0x0905D000,
    .Factory = MwNew<CPlugSimuDump>,
    .Members = {
        VALUE(u32, StateCount, .Access = kRead, GET(GetStateCount)),
    },
    .Chunks = {
        // In files, the id of this chunk is from the range of another class, CPlugBulletModel.
        {0x090CD000, kSaved, [](Self& dump, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNat32(&dump.SimuWord);
            DoList(archive, dump.States, kStoredStateSize);
        }},
    },
};
// clang-format on

void CPlugSimuDump::SState::Archive(CClassicArchive& archive) { DoFields(archive, Rotation, Vectors, Flags, Reals); }
