/*
 * Checks the order in Ranks for negative keys and for repeated sorting by several keys.
 */
#include "core/radix_sort.h"

#include "core/gm/gm_random.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(RadixSort, NegativeRealsComeFirst)
{
    CFastRadixSort sort;
    sort.SortReals(std::array{ 0.5f, -1.0f, -2.0f, 3.0f });
    EXPECT_EQ(sort.Ranks, (std::vector<u32>{ 2, 1, 0, 3 }));
    // Three keys follow four, so Ranks starts afresh instead of using the former order.
    sort.SortIntegers(std::array{ 5, -70000, 3 });
    EXPECT_EQ(sort.Ranks, (std::vector<u32>{ 1, 2, 0 }));
}

TEST(RadixSort, SortsBySeveralKeysOneAfterTheOther)
{
    constexpr u32 kCount = 2000;
    u32 state = 7;
    std::array<std::vector<u32>, 3> keys;
    std::vector<float> areas;
    for (u32 i = 0; i < kCount; ++i) {
        for (auto& key : keys) key.push_back(u32(GmRandIntSeeded(&state, 0, 5)) * 1000);
        areas.push_back(float(GmRandIntSeeded(&state, -3, 3)));
    }
    CFastRadixSort sort;
    sort.SortReals(areas);
    for (u32 i = 3; i-- > 0;) sort.SortNat32(keys[i]);
    // The index comes last, so items whose four keys are equal must also keep their original
    // order.
    const auto keysOf = [&](u32 i) { return std::tuple(keys[0][i], keys[1][i], keys[2][i], areas[i], i); };
    EXPECT_TRUE(std::ranges::is_sorted(sort.Ranks, {}, keysOf));
}
