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

// The bits of positive reals are in the order of the reals, those of negative ones in the reverse order.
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
    // The keys move with their ranks, so that each pass reads memory in order.
    std::vector<u32> movedKeys(keys.size()), movedRanks(keys.size());
    std::array<u32, 257> starts[4] = {};
    for (size_t i = 0; i < keys.size(); ++i) {
        const u32 key = movedKeys[i] = keys[Ranks[i]];
        for (u32 byte = 0; byte < 4; ++byte) ++starts[byte][(key >> 8 * byte & 0xFF) + 1];
    }
    for (u32 byte = 0; byte < 4; ++byte) {
        keys.swap(movedKeys);
        std::partial_sum(starts[byte].begin(), starts[byte].end(), starts[byte].begin());
        for (size_t i = 0; i < keys.size(); ++i) {
            const u32 place = starts[byte][keys[i] >> 8 * byte & 0xFF]++;
            movedKeys[place] = keys[i];
            movedRanks[place] = Ranks[i];
        }
        Ranks.swap(movedRanks);
    }
}
