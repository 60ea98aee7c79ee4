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
    // Returns the pose at `distance`, or beyond an end the pose at that end. `cursor` may hold anything. A caller that
    // keeps it finds the next pose at once.
    GmTransQuat GetLocationAt(float distance, u32* cursor) const;

    bool Closed = false;
    std::vector<SPoint> Points;

private:
    u32 GetPointsCount() const { return u32(Points.size()); }
    u32 GetAllocatedSize() const { return u32(Points.capacity()); }
};
