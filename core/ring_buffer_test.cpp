/*
 * Compares a buffer limited to three values with an unlimited one.
 */
#include "core/ring_buffer.h"

#include <gtest/gtest.h>

TEST(RingBuffer, DropsItsOldestOnlyWhenFull)
{
    CFastRingBuffer<int> bounded(3), open;
    for (int value : { 1, 2, 3, 4 }) {
        bounded.PushFront(value);
        open.PushFront(value);
    }
    EXPECT_EQ(bounded, std::deque({ 4, 3, 2 }));
    // Drops 2 first, then puts 9 before 3.
    EXPECT_TRUE(bounded.InsertAt(1, 9));
    EXPECT_FALSE(bounded.InsertAt(3, 8));
    EXPECT_EQ(bounded, std::deque({ 4, 9, 3 }));
    EXPECT_TRUE(open.InsertAt(4, 9));
    // With five values, 5 is the highest index allowed.
    EXPECT_FALSE(open.InsertAt(6, 8));
    EXPECT_EQ(open, std::deque({ 4, 3, 2, 1, 9 }));
}
