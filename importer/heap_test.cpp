#include <gtest/gtest.h>

TEST(Heap, HoldsMoreListsThanItKeepsCountOf)
{
    constexpr size_t kSize = (16 << 10) / sizeof(size_t), kCount = 4100;
    std::vector<std::unique_ptr<size_t[]>> lists(kCount);
    for (size_t round = 0; round < 3; ++round) { // each takes what others have let go
        for (size_t i = round; i < kCount; i += round + 1) {
            lists[i] = nullptr;
            lists[i].reset(new size_t[kSize]);
            lists[i][0] = i;
        }
        for (size_t i = 0; i < kCount; ++i) ASSERT_EQ(lists[i][0], i);
    }
}
