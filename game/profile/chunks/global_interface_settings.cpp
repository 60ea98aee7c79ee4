/*
 * Stores a list of named vectors. Chunk 0x000 is only read and supplies names without values,
 * while chunk 0x001 is the form that is saved.
 */
#include "game/profile/chunks/global_interface_settings.h"

#include "core/chunk_rows.h"

MW_CLASS_TABLE(CGamePlayerProfileChunk_GlobalInterfaceSettings) = {
    .ClassId = 0x03179000,
    .Factory = MwNew<CGamePlayerProfileChunk_GlobalInterfaceSettings>,
    .Chunks = {
        {0x000, kReadOnly | kSkippable, VERSIONED(1, it.ReadOldNames(archive))},
        {0x001, kSaved | kSkippable, VERSIONED(1, it.ArchiveEntries(archive))},
    },
};

void CGamePlayerProfileChunk_GlobalInterfaceSettings::SEntry::Archive(CClassicArchive& archive)
{
    DoFields(archive, Name, Value);
}

void CGamePlayerProfileChunk_GlobalInterfaceSettings::ReadOldNames(CClassicArchive& archive)
{
    Entries.clear();
    // All three names are read even if some are empty, since each takes up space in the archive.
    for (int i = 0; i < 3; ++i)
        if (const CFastString name = ReadField<CFastString>(archive); !name.empty()) Entries.push_back({ name, {} });
}

void CGamePlayerProfileChunk_GlobalInterfaceSettings::ArchiveEntries(CClassicArchive& archive)
{
    DoList(archive, Entries, 16);
    if (archive.IsWriting) return;
    for (size_t i = 0; i < Entries.size();) { // removes entries without a name: the last entry takes their place
        if (!Entries[i].Name.empty()) {
            ++i;
            continue;
        }
        // `i` stays where it is, so the entry moved here is checked next. If the nameless entry is
        // itself the last, it is simply removed.
        Entries[i] = Entries.back();
        Entries.pop_back();
    }
}
