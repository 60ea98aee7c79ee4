#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"

// A way for characters: its points, and the time at which each is reached. The times ascend.
class CPlugBodyPath : public CMwNod {
    MW_CLASS(CPlugBodyPath, CMwNod)

    // Leaves out the time that the character stands still at both ends, and lets the times begin at 0. Changes nothing
    // if the lists are empty or have different lengths, or if the times do not ascend.
    void SetPath(std::span<const GmVec3> points, std::span<const u32> times);
    std::span<const GmVec3> GetPoints() const { return Points; }
    std::span<const u32> GetTimes() const { return Times; }

    // Returns the index of `minTime` in the list of times. If the list lacks it, returns the index of the next later
    // time, or the number of times if there is none.
    u32 FindTimeIndex(u32 minTime, bool* isExact = nullptr) const;
    GmVec3 GetPositionAt(u32 time, bool isReverse) const; // (0, 0, 0) without points

private:
    CFastBuffer<GmVec3> Points;
    CFastBuffer<u32> Times;
};
