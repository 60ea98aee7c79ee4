#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// What feels for the ground under a car of the traffic.
struct STrafficProbes {
    // From the car, on both sides of its way: front left, front right, back left, back right. Their height is ignored.
    std::array<GmVec3, 4> Wheels = { { { 1, 0, 1.5f }, { -1, 0, 1.5f }, { 1, 0, -1.5f }, { -1, 0, -1.5f } } };
    GmVec3 Ray{ 0, -1024, 0 }; // from each wheel to the ground
};

// How a car stands that is there and drives in that direction. Without one, it looks along z.
GmTransQuat FitToGround(const CHmsCollZone& zone, const STrafficProbes& probes, const GmVec3& origin,
                        const GmVec3& direction);

// The way along a lane as the ground makes cars drive it. Null for a lane that leads nowhere.
CMwNodRef<CPlugTrafficShapedTrajectory> BuildTrajectory(const CHmsCollZone& zone, const STrafficProbes& probes,
                                                        CPlugSpline3D& lane, bool isForward);
// One for each lane, in the direction of its flow.
std::vector<CMwNodRef<CPlugTrafficShapedTrajectory>>
BuildTrajectories(const CHmsCollZone& zone, const STrafficProbes& probes, const CPlugTrafficGraph& graph);
