#pragma once

#include "core/archive_fields.h"
#include "system/archive_nod.h"

// What a file tells of its object without loading it. False when it has no such chunk, or a damaged one.
template <class Record> bool ReadHeaderChunk(CSystemFid& fid, u32 chunkId, Record& record)
{
    const std::unique_ptr<CClassicBufferMemory> chunk = fid.OpenHeaderChunk(chunkId);
    if (!chunk) return false;
    CSystemArchiveNod archive(*chunk, CClassicArchive::Reads); // others step over folders
    try {
        DoField(archive, record);
        return true;
    } catch (const CClassicBufferException&) {
        return false;
    }
}
