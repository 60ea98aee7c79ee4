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
    Full,    // 26 bytes
};

bool PackVehicleState(CClassicBufferMemory& buffer, const SVehicleState& state, EVehicleStateKind kind);

// Both leave the state alone and answer false when the record is cut short or of an unknown kind, which reads nothing,
// or when its position is no number.
bool UnpackVehicleState(CClassicBufferMemory& buffer, SVehicleState* state, EVehicleStateKind kind);
inline constexpr u8 kVehicleFlagsInRecord = 255;
bool UnpackVehicleStateFlagged(CClassicBufferMemory& buffer, SVehicleState* state, u8 flags = kVehicleFlagsInRecord);
