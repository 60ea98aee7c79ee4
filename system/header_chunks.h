#pragma once

#include "core/archive.h"

// What a resource file tells of its object before the body: a few chunks that tools read without loading it.
// The heavy ones, icons for example, are left in the file until somebody asks.
struct SSystemHeaderChunks {
    struct SChunk {
        u32 Id;
        u32 Size;
        bool IsHeavy;
        u32 FileOffset; // where its data stands in the file
        std::vector<u8> Data;
    };
    std::vector<SChunk> Chunks;

    // With the folders that the object refers to. False when it is more than a file can hold.
    bool Build(CMwNod& nod, const std::vector<CFastStringInt>& folders);
    void Archive(CClassicArchive& archive);
    const SChunk* Find(u32 chunkId) const; // also by the id that its class had in older files
};
