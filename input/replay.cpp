/*
 * Describes to the class system how a replay is saved, as one chunk that holds its event store,
 * and reads past input states in an older layout, whose values are dropped.
 */
#include "input/replay.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CInputReplay) = {
    .ClassId = 0x1300D000,
    .Factory = MwNew<CInputReplay>,
    .Members = {VALUE(u32, NbEvents, .Access = kRead, GET(GetNbEvents))},
    .Chunks = {
        {0x000, kSaved, VERSIONED(1, it.EventStore.Archive(archive))},
    },
};
// clang-format on

void SkipLegacyInputStates(CClassicArchive& archive)
{
    // Kept from the first table because the kind decides how a state's value is read below.
    std::vector<u32> kinds;
    DoFields(archive, u32());
    archive.DoCount(&kinds, 12);
    for (u32& kind : kinds) DoFields(archive, kind, u32(), CFastString());
    for (u32 count = ReadField<u32>(archive); count != 0; --count) {
        // A zero ends this state; no entry or value follows it.
        if (ReadField<u32>(archive) == 0) continue;
        const u32 entry = ReadField<u32>(archive);
        if (entry >= kinds.size()) archive.ThrowCorrupted("The state of an unknown input is stored");
        if (kinds[entry] == 0)
            DoFields(archive, bool());
        else
            DoFields(archive, u32()); // the value of the input: a real or an integer
    }
}
