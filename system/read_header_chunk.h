#pragma once

#include "core/archive_fields.h"
#include "system/archive_nod.h"

// Reads a chunk from the header of a file, without loading its object. Returns false if there is no such chunk, or a
// damaged one.
template <class Record> bool ReadHeaderChunk(CSystemFid& fid, u32 chunkId, Record& record)
{
    const std::unique_ptr<CClassicBufferMemory> chunk = fid.OpenHeaderChunk(chunkId);
    if (!chunk) return false;
    // A CClassicArchive would leave out references to folders.
    CSystemArchiveNod archive(*chunk, CClassicArchive::Reads);
    try {
        DoField(archive, record);
        return true;
    } catch (const CClassicBufferException&) {
        return false;
    }
}

// Like ReadHeaderChunk, for a chunk that begins with its version. Returns an empty record if the chunk is missing or
// has another version.
template <class Record> Record ReadVersionedHeaderChunk(CSystemFid& fid, u32 chunkId, u32 version)
{
    struct {
        void Archive(CClassicArchive& archive) { DoFields(archive, Version, Content); }

        u32 Version = 0;
        Record Content = {};
    } record;
    const bool isKnown = ReadHeaderChunk(fid, chunkId, record) && record.Version == version;
    return isKnown ? std::move(record.Content) : Record();
}
