#include "core/hash.h"

#include <gtest/gtest.h>

#include <array>

// The published check of the algorithm: the hashes of 256 growing keys, hashed once more.
TEST(Hash, IsMurmurHash2)
{
    std::array<u8, 256> key = {};
    std::array<u32, 256> hashes = {};
    for (u32 i = 0; i < 256; ++i) {
        key[i] = u8(i);
        hashes[i] = MurmurHash2(key.data(), i, 256 - i);
    }
    EXPECT_EQ(MurmurHash2(hashes.data(), sizeof hashes, 0), 0x27864C1Eu);
}
