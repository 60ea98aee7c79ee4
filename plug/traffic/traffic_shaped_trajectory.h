#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// The poses along a lane, by the distance driven. The scene computes the poses from a spline; files do not hold them.
class CPlugTrafficShapedTrajectory : public CMwNod {
    MW_CLASS(CPlugTrafficShapedTrajectory, CMwNod)

    struct SPoint {
        float Distance = 0; // never smaller than at the point before
        GmTransQuat Pose;
    };

    // Returns the distance of the last point. If Closed is set, adds the way back to the first point, and takes it to
    // be as long as the way between the last two points.
    float GetLength() const;
    // Returns the pose at `distance`. If `distance` lies beyond an end of the lane, returns the pose at that end.
    // `cursor` tells where the search begins, and receives where it has ended. It may hold any value at first. A caller
    // that passes it again finds the next pose faster.
    GmTransQuat GetLocationAt(float distance, u32* cursor) const;

    bool Closed = false;
    std::vector<SPoint> Points;

private:
    u32 GetPointsCount() const { return u32(Points.size()); }
    u32 GetAllocatedSize() const { return u32(Points.capacity()); }
};
