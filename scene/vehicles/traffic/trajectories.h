#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// The rays that find the ground under a car of the traffic.
struct STrafficProbes {
    // The places of the wheels, where the rays start: front left, front right, back left, back right. The height of
    // these places is ignored.
    std::array<GmVec3, 4> Wheels = { { { 1, 0, 1.5f }, { -1, 0, 1.5f }, { 1, 0, -1.5f }, { -1, 0, -1.5f } } };
    GmVec3 Ray{ 0, -1024, 0 }; // the direction and length of the rays that begin at the wheels
};

// Returns how a car that drives along `direction` stands on the ground at `origin`. If `direction` is 0, the car looks
// along z.
GmTransQuat FitToGround(const CHmsCollZone& zone, const STrafficProbes& probes, const GmVec3& origin,
                        const GmVec3& direction);

// Returns the way that cars take along a lane, fitted to the ground. Returns null if the lane is too short.
CMwNodRef<CPlugTrafficShapedTrajectory> BuildTrajectory(const CHmsCollZone& zone, const STrafficProbes& probes,
                                                        CPlugSpline3D& lane, bool isForward);
// Returns the way along each lane, in the direction of its flow. It is null for a lane on which no traffic can drive.
std::vector<CMwNodRef<CPlugTrafficShapedTrajectory>>
BuildTrajectories(const CHmsCollZone& zone, const STrafficProbes& probes, const CPlugTrafficGraph& graph);
