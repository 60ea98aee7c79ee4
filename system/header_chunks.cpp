/*
 * Builds, writes, reads and searches the block of chunks in the header of a resource file. The
 * block is its size, then a count, a table of ids and sizes, and the data in the order of the
 * table. Build must have returned true before Archive writes, because Archive checks the limits
 * just when it reads. Archive runs the same steps in both directions, and when reading it fills
 * Chunks for Find.
 */
#include "system/header_chunks.h"

#include "core/class_registry.h"
#include "system/archive_nod.h"

#include <algorithm>

constexpr u32 kMaxBlock = 0x200000;
constexpr u32 kMaxChunks = 50;
constexpr u32 kHeavyBit = 0x80000000;

// Chunks of the base classes come first. On false, `chunks` keeps what was added before the
// failure.
static bool AppendChunks(const CMwClassInfo& info, CMwNod& nod, std::vector<SSystemHeaderChunks::SChunk>& chunks)
{
    if (info.ChunksInheritedFrom && !AppendChunks(*info.ChunksInheritedFrom, nod, chunks)) return false;
    for (const SMwChunkInfo& chunk : info.HeaderChunks) {
        if (!(chunk.Flags & kWrite) || !chunk.Archive.Run) continue;
        CClassicBufferMemory data;
        // Each chunk has an archive of its own, because each is read by itself.
        CSystemArchiveNod archive(data, CClassicArchive::Writes);
        chunk.Archive.Run(nod, archive);
        if (archive.HasWriteFailed) return false;
        if (data.Bytes.empty()) continue;
        // Ids below 0x1000 count within their class: class 0x01234000 and chunk 5 give 0x01234005.
        const u32 id = chunk.Id < 0x1000 ? info.ClassId | chunk.Id : chunk.Id;
        chunks.push_back({ id, data.GetSize(), (chunk.Flags & kHeavy) != 0, 0, std::move(data.Bytes) });
    }
    return true;
}

static u64 BlockSize(const std::vector<SSystemHeaderChunks::SChunk>& chunks)
{
    // Two chunks of 10 and 20 bytes give 4 + 16 + 30 = 50. The sum has 64 bits, so that sizes from
    // a damaged file cannot wrap around to a fitting one.
    u64 size = 4 + 8 * chunks.size();
    for (const auto& chunk : chunks) size += chunk.Size;
    return size;
}

bool SSystemHeaderChunks::Build(CMwNod& nod, const std::vector<CFastStringInt>& folderReferences)
{
    Chunks.clear();
    if (!folderReferences.empty()) {
        CClassicBufferMemory data;
        CClassicArchive archive(data, CClassicArchive::Writes);
        u32 count = u32(folderReferences.size());
        archive.DoNat32(&count);
        for (CFastStringInt path : folderReferences) archive.DoStringInt(&path);
        Chunks.push_back({ CMwNod::ClassInfo.ClassId, data.GetSize(), false, 0, std::move(data.Bytes) });
    }
    return AppendChunks(nod.GetClassInfo(), nod, Chunks) && Chunks.size() < kMaxChunks && BlockSize(Chunks) < kMaxBlock;
}

void SSystemHeaderChunks::Archive(CClassicArchive& archive)
{
    u32 size = Chunks.empty() ? 0 : u32(BlockSize(Chunks));
    archive.DoNat32(&size);
    if (size == 0) return Chunks.clear();
    if (!archive.IsWriting && size >= kMaxBlock) archive.ThrowCorrupted("The header is too large");

    // This block is binary even if the archive is a text file.
    const u32 start = archive.Buffer->GetPosition();
    const auto doWord = [&](u32* word) { archive.DoData(word, sizeof *word); };
    u32 count = u32(Chunks.size());
    doWord(&count);
    if (!archive.IsWriting) {
        if (count >= kMaxChunks) archive.ThrowCorrupted("The header has too many chunks");
        Chunks.assign(count, {});
    }
    // With two chunks and a start of 100, the first data stands at 120.
    u32 offset = start + 4 + 8 * count;
    for (SChunk& chunk : Chunks) {
        u32 sizeAndKind = chunk.Size | (chunk.IsHeavy ? kHeavyBit : 0);
        doWord(&chunk.Id);
        doWord(&sizeAndKind);
        chunk.Size = sizeAndKind & ~kHeavyBit;
        chunk.IsHeavy = sizeAndKind & kHeavyBit;
        chunk.FileOffset = offset;
        offset += chunk.Size;
    }
    // This comes before the data is touched, so no single size can lead out of the block.
    if (!archive.IsWriting && BlockSize(Chunks) != size)
        archive.ThrowCorrupted("The header's chunks do not fit its size");
    for (SChunk& chunk : Chunks)
        if (archive.IsWriting)
            archive.DoData(chunk.Data.data(), chunk.Size);
        else if (chunk.IsHeavy)
            archive.SkipData(chunk.Size);
        else
            chunk.Data = archive.ReadBlock(chunk.Size);
}

const SSystemHeaderChunks::SChunk* SSystemHeaderChunks::Find(u32 chunkId) const
{
    // Both sides are mapped to current class ids, while the low 12 bits, the chunk's number, stay.
    const auto current = [](u32 id) { return RemapLegacyClassId(id & ~0xFFFu) | (id & 0xFFF); };
    const auto found = std::ranges::find(Chunks, current(chunkId), [&](const SChunk& c) { return current(c.Id); });
    return found == Chunks.end() ? nullptr : &*found;
}
