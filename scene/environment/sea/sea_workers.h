#pragma once

#include "platform/types.h"

#include <barrier>
#include <functional>
#include <thread>
#include <vector>

struct SSeaRows {
    u32 First, End;
};
// Divides the rows of a sea into shares, one for each thread, and returns the rows of one share. The shares are equal
// but for one row: later ones may have one more.
SSeaRows GetSeaShare(u32 rowCount, u32 share, u32 shareCount);

// Threads that help the drawing thread to compute the rows of a sea.
class CSeaWorkers {
public:
    static constexpr u32 kMaxShares = 4;
    // `shareCount` includes the share of the drawing thread. There are at most kMaxShares shares, and fewer if no more
    // threads can be made.
    explicit CSeaWorkers(u32 shareCount);
    ~CSeaWorkers();

    using FStep = std::function<void(SSeaRows)>; // must not throw
    // The second step begins when the first one is done in all rows.
    void Run(u32 rowCount, const FStep& first, const FStep& second);

private:
    void Work(u32 share);
    void Wait() { m_Barrier.arrive_and_wait(); }

    u32 m_ShareCount;
    std::barrier<> m_Barrier; // all threads wait here: before the first step, between the steps, and after the second
    u32 m_RowCount = 0;
    const FStep *m_First = nullptr, *m_Second = nullptr; // null tells the threads to end
    std::vector<std::jthread> m_Threads;
};
