#include "core/radix_sort.h"

#include <array>
#include <bit>
#include <numeric>

static constexpr u32 kSign = 0x80000000;

void CFastRadixSort::SortNat32(std::span<const u32> keys) { SortBits({ keys.begin(), keys.end() }); }

void CFastRadixSort::SortIntegers(std::span<const s32> keys)
{
    std::vector<u32> bits(keys.begin(), keys.end());
    for (u32& key : bits) key ^= kSign;
    SortBits(std::move(bits));
}

// The bits of a real are in its order, those of a negative one backwards.
void CFastRadixSort::SortReals(std::span<const float> keys)
{
    std::vector<u32> bits(keys.size());
    for (size_t i = 0; i < keys.size(); ++i) {
        const u32 key = std::bit_cast<u32>(keys[i]);
        bits[i] = key & kSign ? ~key : key | kSign;
    }
    SortBits(std::move(bits));
}

void CFastRadixSort::SortBits(std::vector<u32> keys)
{
    if (Ranks.size() != keys.size()) {
        Ranks.resize(keys.size());
        std::iota(Ranks.begin(), Ranks.end(), 0);
    }
    std::vector<u32> sorted(Ranks.size());
    for (u32 shift = 0; shift < 32; shift += 8) {
        const auto digit = [&](u32 rank) { return keys[rank] >> shift & 0xFF; };
        std::array<u32, 257> starts = {};
        for (u32 rank : Ranks) ++starts[digit(rank) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        for (u32 rank : Ranks) sorted[starts[digit(rank)]++] = rank;
        Ranks.swap(sorted);
    }
}
