/*
 * Hashes bytes into 32 bits, four at a time, then the remaining ones.
 */
#include "core/hash.h"

#include <cstring>

u32 MurmurHash2(const void* data, u32 size, u32 seed)
{
    constexpr u32 kFactor = 0x5BD1E995;
    const auto* bytes = static_cast<const u8*>(data);
    u32 hash = seed ^ size;
    for (; size >= 4; size -= 4, bytes += 4) {
        u32 word;
        // `data` need not be aligned to 4 bytes.
        std::memcpy(&word, bytes, 4);
        word *= kFactor;
        hash = hash * kFactor ^ (word ^ word >> 24) * kFactor;
    }
    if (size > 0) {
        u32 rest = 0;
        // One to three bytes remain; the others stay 0.
        std::memcpy(&rest, bytes, size);
        hash = (hash ^ rest) * kFactor;
    }
    hash = (hash ^ hash >> 13) * kFactor;
    return hash ^ hash >> 15;
}
