/*
 * Stores a player's tags and then the places of the shown ones, behind a version number.
 */
#include "game/tag_selection.h"

#include "core/archive_fields.h"

static void DoField(CClassicArchive& archive, SPlayerTagSelection::SEntry& entry)
{
    DoFields(archive, entry.Name, entry.Flag);
}

void SPlayerTagSelection::Archive(CClassicArchive& archive)
{
    u32 version = 0;
    if (!CheckChunkVersion(archive, &version)) return; // the data come from a newer version, whose layout is unknown
    archive.DoCount(&Entries, 8);
    for (SEntry& entry : Entries) DoField(archive, entry);
    archive.DoArray(&Shown);
    // With 3 entries, a Shown of 2, 3, 0 becomes 2, 0.
    if (!archive.IsWriting) std::erase_if(Shown, [this](u32 place) { return place >= Entries.size(); });
}
