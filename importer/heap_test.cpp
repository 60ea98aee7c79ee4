/*
 * Checks by their contents that lists in use keep their own memory while others are let go and
 * taken anew.
 */
#include <algorithm>

#include <gtest/gtest.h>

TEST(Heap, KeepsListsIntactBeyondItsMaximumOfBlocks)
{
    // Each list has 16 KiB, just enough for the heap to take it, and 4100 lists exceed its 4000
    // blocks, so some come from malloc.
    constexpr size_t kSize = (16 << 10) / sizeof(size_t), kCount = 4100;
    std::vector<std::unique_ptr<size_t[]>> lists(kCount);
    for (size_t round = 0; round < 3; ++round) { // each round but the first takes memory that was let go before
        for (size_t i = round; i < kCount; i += round + 1) {
            // Lets go first, because the new list would otherwise be taken before the old one is
            // freed.
            lists[i] = nullptr;
            lists[i].reset(new size_t[kSize]);
            lists[i][0] = i;
        }
        for (size_t i = 0; i < kCount; ++i) ASSERT_EQ(lists[i][0], i);
    }
}

TEST(Heap, LargeListInFormerGapsLeavesOtherListsIntact)
{
    constexpr size_t kSize = (3 << 20) / sizeof(size_t), kCount = 40;
    std::vector<std::unique_ptr<size_t[]>> lists(kCount);
    for (size_t round = 1; round < 4; ++round) {
        for (size_t i = 0; i < kCount; ++i) {
            lists[i] = std::make_unique_for_overwrite<size_t[]>(kSize);
            std::fill_n(lists[i].get(), kSize, i);
        }
        for (size_t i = 0; i < kCount; i += 2) lists[i] = nullptr;
        const auto large = std::make_unique_for_overwrite<size_t[]>(round * 10 * kSize);
        // No small list holds kCount, so a page shared with this one would spoil the counts below.
        std::fill_n(large.get(), round * 10 * kSize, kCount);
        for (size_t i = 1; i < kCount; i += 2)
            ASSERT_EQ(size_t(std::count(lists[i].get(), lists[i].get() + kSize, i)), kSize);
    }
}
