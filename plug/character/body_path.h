#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"

// Where a character is at each time of a recorded way. Times ascend, one for each point.
class CPlugBodyPath : public CMwNod {
    MW_CLASS(CPlugBodyPath, CMwNod)

    // Leaves out the standing at both ends and begins at time 0. Lists that are no path change nothing.
    void SetPath(std::span<const GmVec3> points, std::span<const u32> times);
    std::span<const GmVec3> GetPoints() const { return Points; }
    std::span<const u32> GetTimes() const { return Times; }

    u32 FindTimeIndex(u32 time, bool* isExact = nullptr) const; // of the first time not before it; else their number
    GmVec3 GetPositionAt(u32 time, bool isReverse) const;       // the origin without points

private:
    CFastBuffer<GmVec3> Points;
    CFastBuffer<u32> Times;
};
