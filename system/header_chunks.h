#pragma once

#include "core/archive.h"

// The chunks in the header of a resource file. They tell something of the object in the file, and can be read without
// loading that object. The heavy ones, such as the picture of a map, are left in the file until they are asked for.
struct SSystemHeaderChunks {
    struct SChunk {
        u32 Id;
        u32 Size;
        bool IsHeavy;
        u32 FileOffset; // where the chunk's data stands in the file
        std::vector<u8> Data;
    };
    std::vector<SChunk> Chunks;

    // Makes the chunks of an object. One chunk lists the `folderReferences`, the folders that the object refers to, if
    // there are any. Returns false if a chunk cannot be written, or if the chunks are too many or too large for a file.
    bool Build(CMwNod& nod, const std::vector<CFastStringInt>& folderReferences);
    void Archive(CClassicArchive& archive);
    const SChunk* Find(u32 chunkId) const; // also finds a chunk of an older file, where its class had another id
};
