#pragma once

#include "core/archive.h"

enum class EZlib : s8 { Stream = 15, Gzip = 31, Raw = -15 }; // zlib's own numbers for these forms

std::vector<u8> Deflate(std::span<const u8> data, int level = -1, EZlib form = EZlib::Stream,
                        std::span<const u8> dictionary = {});
// Returns false if the data is damaged or would give more than `maxSize` bytes.
bool Inflate(std::span<const u8> data, std::vector<u8>* out, u32 maxSize, EZlib form = EZlib::Stream,
             std::span<const u8> dictionary = {});

u32 ComputeCrc32(std::span<const u8> data);
bool ComputeCrc32OfStream(CClassicBuffer& stream, u32 end, u32* crc); // reads from the stream's position to `end`

// A packed block at the beginning of `Room`, which can be larger than the block. CompressLzoBlock returns a copy
// without the unused memory.
struct SLzoBlock {
    std::unique_ptr<u8[]> Room;
    u32 Size = 0;
    std::span<const u8> Bytes() const { return { Room.get(), Size }; }
};
SLzoBlock MakeLzoBlock(std::span<const u8> data);

// Write and read a zlib stream that follows its two sizes: unpacked, then packed.
void WriteZlibBlock(CClassicArchive& archive, int level, std::span<const u8> data);
std::vector<u8> ReadZlibBlock(CClassicArchive& archive, u64 maxSize);

// Archives a block in the form of WriteZlibBlock. `content` reads or writes what is in the block, through an
// archive of its own. Names inside the block have a table of their own.
template <class F> void DoZlibBlock(CClassicArchive& archive, int level, u32 maxSize, F content)
{
    CClassicBufferMemory bytes;
    if (!archive.IsWriting) bytes.Bytes = ReadZlibBlock(archive, maxSize);
    CClassicArchive inner(bytes, archive.IsWriting ? CClassicArchive::Writes : CClassicArchive::Reads);
    inner.Budget = archive.Budget;
    content(inner);
    if (archive.IsWriting) WriteZlibBlock(archive, level, bytes.Bytes);
    archive.HoldsMoreThanRead |= inner.HoldsMoreThanRead;
}
