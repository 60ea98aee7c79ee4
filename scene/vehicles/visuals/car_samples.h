#pragma once

#include "hms/physics/vehicle_state.h"
#include "scene/vehicles/visuals/vehicle_vis_state.h"

#include <optional>

// How ghosts and replays store a car: for each moment its place, then its state in a few bytes. The version of a
// recording tells the form of its samples, but in versions 0 and 1 the first byte of each state tells the form of that
// state.

// The formats in which samples are written. The numbers are the versions of recordings.
enum class ECarSampleFormat : u32 {
    Full = 12,
    Compact = 13, // smaller: without velocities, steering and damage
};
ECarSampleFormat GetCarSampleFormat(u32 recordKind);
u32 GetCarSampleSize(u32 recordKind); // without the parts that came off; 0 for unknown kinds

// What hit the car since the sample before.
struct SCarSampleEvents {
    std::array<u8, 2> Materials{}; // the materials that touched the body and the wheels
    // how hard the blows were to the front wheels, the rear wheels and the body
    std::array<u8, 3> ImpactLevels{};
    // Only for compact samples: how many samples so far brought a splash or a blow, and whether the last one of these
    // samples brought only a blow.
    u8 ImpulseCount = 0;
    bool IsLastImpulseBlow = false;
};

// The revolutions between which the engine turns.
struct SCarRpmRange {
    float Idle = 0, Max = 0;
};

bool WriteCarSample(CClassicBufferMemory& buffer, ECarSampleFormat format, const SVehicleState& place,
                    const SVehicleVisState& state, const SCarSampleEvents& events, const SCarRpmRange& rpm);

struct SCarSample {
    std::optional<SVehicleState> Place; // none in the oldest recordings
    bool HasVelocity = false;
    bool IsCompact = false;
    // ReadCarSample sets the values that the version of the data holds, and leaves most others as they are.
    SVehicleVisState State;
    SCarSampleEvents Events;
};
// Returns false, and leaves `sample` as it was, if the data are cut short, hold invalid numbers, or are of an unknown
// version.
bool ReadCarSample(CClassicBufferMemory& buffer, u32 version, const SCarRpmRange& rpm, SCarSample* sample);
