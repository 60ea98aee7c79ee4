/*
 * Compresses and expands whole blocks in memory with zlib, and computes CRC-32 sums of memory and
 * of streams. A block in an archive is two numbers, the expanded and the compressed size, followed
 * by the compressed bytes. ReadZlibBlock hands the first number to Inflate as the limit of the
 * output, and then requires exactly that size.
 */
#include "core/compress.h"

#include <algorithm>

#include <zlib.h>

std::vector<u8> Deflate(std::span<const u8> data, int level, EZlib form, std::span<const u8> dictionary)
{
    z_stream stream = {};
    if (deflateInit2(&stream, level, Z_DEFLATED, int(form), 8, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
    if (!dictionary.empty()) deflateSetDictionary(&stream, dictionary.data(), uInt(dictionary.size()));
    // deflateBound gives the largest possible result, so a single call of deflate with Z_FINISH
    // completes the stream.
    std::vector<u8> out(deflateBound(&stream, data.size()));
    stream.next_in = const_cast<u8*>(data.data());
    stream.avail_in = uInt(data.size());
    stream.next_out = out.data();
    stream.avail_out = uInt(out.size());
    deflate(&stream, Z_FINISH);
    out.resize(stream.total_out);
    deflateEnd(&stream);
    return out;
}

bool Inflate(std::span<const u8> data, std::vector<u8>* out, u32 maxSize, EZlib form, std::span<const u8> dictionary)
{
    out->clear();
    z_stream stream = {};
    if (inflateInit2(&stream, int(form)) != Z_OK) throw std::bad_alloc();
    // A raw stream has no header that could ask for a dictionary, so it is set before the first
    // byte. The zlib form asks with Z_NEED_DICT in the loop below.
    if (form == EZlib::Raw && !dictionary.empty())
        inflateSetDictionary(&stream, dictionary.data(), uInt(dictionary.size()));
    stream.next_in = const_cast<u8*>(data.data());
    stream.avail_in = uInt(data.size());
    int result = Z_OK;
    while (result == Z_OK) {
        // There is room for one byte more than allowed. If this byte gets filled, the data is too long.
        const size_t done = out->size(),
                     room = std::min<size_t>(std::max<size_t>(done, 0x10000), maxSize + 1ull - done);
        // With a maxSize of 100, the first room is 101 bytes; once all are filled, no room is left
        // and the size check below refuses the data.
        if (room == 0) break;
        out->resize(done + room);
        stream.next_out = out->data() + done;
        stream.avail_out = uInt(room);
        // Input that breaks off ends the loop too: when no progress is possible, inflate returns
        // Z_BUF_ERROR.
        result = inflate(&stream, Z_NO_FLUSH);
        out->resize(out->size() - stream.avail_out);
        if (result == Z_NEED_DICT && !dictionary.empty())
            result = inflateSetDictionary(&stream, dictionary.data(), uInt(dictionary.size()));
    }
    inflateEnd(&stream);
    if (result == Z_STREAM_END && out->size() <= maxSize) return true;
    out->clear();
    return false;
}

u32 ComputeCrc32(std::span<const u8> data) { return u32(crc32_z(0, data.data(), data.size())); }

bool ComputeCrc32OfStream(CClassicBuffer& stream, u32 end, u32* crc)
{
    uLong sum = 0;
    u8 piece[4096];
    for (u32 at = stream.GetPosition(), last = std::min(end, stream.GetSize()); at < last;) {
        const u32 size = std::min<u32>(last - at, sizeof piece);
        if (!stream.ReadAll(piece, size)) return false;
        sum = crc32(sum, piece, size);
        at += size;
    }
    *crc = u32(sum);
    return true;
}

void WriteZlibBlock(CClassicArchive& archive, int level, std::span<const u8> data)
{
    std::vector<u8> compressed = Deflate(data, level);
    u32 sizes[] = { u32(data.size()), u32(compressed.size()) };
    for (u32& size : sizes) archive.DoNat32(&size);
    archive.DoData(compressed.data(), sizes[1]);
}

std::vector<u8> ReadZlibBlock(CClassicArchive& archive, u64 maxSize)
{
    u32 sizes[2];
    for (u32& size : sizes) archive.DoNat32(&size);
    archive.TakeFromBudget(sizes[0]);
    std::vector<u8> data;
    // The claimed size is checked before anything is expanded. Inflate also accepts output that is
    // shorter than its limit, so the size is compared once more.
    if (sizes[0] > std::min<u64>(maxSize, kMaxBlockSize) || !Inflate(archive.ReadBlock(sizes[1]), &data, sizes[0]) ||
        data.size() != sizes[0])
        archive.ThrowCorrupted("Damaged compressed block");
    return data;
}
