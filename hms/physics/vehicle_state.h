#pragma once

#include "core/gm/gm.h"

class CClassicBufferMemory;

// Where a vehicle is and how it moves, as packets, replays and ghosts tell it.
struct SVehicleState {
    GmVec3 Position;
    GmQuat Orientation;
    GmVec3 Velocity, AngularVelocity;
};

enum class EVehicleStateKind : u32 {
    Compact, // 15 bytes, without velocities
    Full,    // 26 bytes, with velocities
};

bool PackVehicleState(CClassicBufferMemory& buffer, const SVehicleState& state, EVehicleStateKind kind);

// UnpackVehicleState() and UnpackVehicleStateFlagged() return false and leave `state` as it is if the record is cut
// short, of an unknown kind, or has values that are not finite or far too large. In the first two cases they read
// nothing.
bool UnpackVehicleState(CClassicBufferMemory& buffer, SVehicleState* state, EVehicleStateKind kind);
inline constexpr u8 kReadFlagsFromBuffer = 255;
bool UnpackVehicleStateFlagged(CClassicBufferMemory& buffer, SVehicleState* state, u8 flags = kReadFlagsFromBuffer);

// Returns true if an object was put elsewhere between two states, because its velocities `before` and `after` do not
// explain the way. The object must then be shown at the first place until it is at the second, not in between.
bool IsTeleport(const GmVec3& way, const GmVec3& before, const GmVec3& after, float seconds);
