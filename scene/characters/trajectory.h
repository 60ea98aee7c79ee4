#pragma once

#include "core/buffer.h"
#include "scene/characters/char_phy_state.h"

// How characters fly. Servers and players work out the same jumps: all of it goes by steps of a given length, in
// 32-bit floats.

struct SWishMove {
    GmVec3 Direction;
    float Length = 0; // a stick pushed into its corner has 1 too
};
SWishMove WishMoveWorld(float yaw, float pitch, float walk, float strafe);

struct SCharAirForces {
    GmVec3 AirControl;
    GmVec3 Total; // with that and the friction, but without gravity
};
SCharAirForces ComputeAirForces(const SCharPhyInput& input, const GmVec3& airControlVel, const CPlugCharPhyModel& model,
                                float scale, const GmVec3& velocity);

struct SCharTrajectory {
    CFastBuffer<GmVec3> Positions, Velocities; // the start, then one for each step
    float Seconds = 0;
};
// Ends at the first static wall of the zone, and where it would cross the plane through its start that has the given
// normal; with a normal of 0, at its highest point.
SCharTrajectory SimulateTrajectory(const CPlugCharPhyModel& model, const SCharPhyState& start, u32 durationMs,
                                   u32 stepMs, const CHmsCollZone* zone = nullptr, const GmVec3* stopNormal = nullptr);

struct SCharLaunch {
    GmVec3 Velocity;
    float Seconds = 0;
};
// What it takes to come to a target, seen from the start. The lift leads from straight on, 0, to straight up, 1. All 0
// where no speed reaches the target.
SCharLaunch SolveLaunch(const CPlugCharPhyModel& model, const GmVec3& target, float lift, u32 stepMs);
