#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"

// How traffic flows on one lane.
class CPlugTrafficFlowDescriptor : public CMwNod {
    MW_CLASS(CPlugTrafficFlowDescriptor, CMwNod)

    u32 InitialRandSeed = 42;
    float InitialOffset = 0;
    float Speed = 50, Density = 0.1f, MinVehiclesSpacing = 2;
    bool DrivingDirection = true;
};

// The traffic lanes of a map and, index for index, the flow on each.
class CPlugTrafficGraph : public CMwNod {
    MW_CLASS(CPlugTrafficGraph, CMwNod)

    void OnArchiveRead() override;

    void AddSpline(CPlugSpline3D* spline, CPlugTrafficFlowDescriptor* flow); // does nothing if one of the two is null
    void RemoveSpline(u32 index);
    // returns the index of the first spline that begins or ends at `point`, or -1
    s32 FindSplineByEndPoint(const GmVec3& point, bool* isAtStart) const;

    CFastBuffer<CMwNodRef<CPlugSpline3D>> Splines;
    CFastBuffer<CMwNodRef<CPlugTrafficFlowDescriptor>> FlowDescriptors;
};
