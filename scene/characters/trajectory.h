#pragma once

#include "core/buffer.h"
#include "scene/characters/char_phy_state.h"

// Computes how characters fly, in steps of a given length and in 32-bit floats.

struct SWishMove {
    GmVec3 Direction;
    float Length = 0; // at most 1, even if the stick is in a corner, where both of its values are 1
};
SWishMove WishMoveWorld(float yaw, float pitch, float walk, float strafe);

struct SCharAirForces {
    GmVec3 AirControl;
    GmVec3 TotalWithoutGravity; // the acceleration by air control and friction
};
SCharAirForces ComputeAirForces(const SCharPhyInput& input, const GmVec3& airControlVel, const CPlugCharPhyModel& model,
                                float scale, const GmVec3& velocity);

struct SCharTrajectory {
    CFastBuffer<GmVec3> Positions, Velocities; // the values at the start, then those after each step
    float Seconds = 0;
};
// Simulates a flight of at most `durationMs`. The flight ends earlier at the first solid part of the map in `zone`, and
// where it would cross the plane through its start that has the normal `stopPlaneNormal`. If that normal is (0, 0, 0),
// the flight ends at its highest point.
SCharTrajectory SimulateTrajectory(const CPlugCharPhyModel& model, const SCharPhyState& start, u32 durationMs,
                                   u32 stepMs, const CHmsCollZone* zone = nullptr,
                                   const GmVec3* stopPlaneNormal = nullptr);

struct SCharLaunch {
    GmVec3 Velocity;
    float Seconds = 0;
};
// Finds the velocity with which a character flies to `target`, which is relative to the start. With a `steepness` of 0
// the character starts towards the target. With 1 it starts straight up, and does not reach a target that lies aside.
// Returns only zeros if no speed is enough.
SCharLaunch SolveLaunch(const CPlugCharPhyModel& model, const GmVec3& target, float steepness, u32 stepMs);
