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
u32 GetCarSampleSize(u32 recordKind); // in bytes, without the parts that came off; 0 if `recordKind` is unknown

// What hit the car since the sample before.
struct SCarSampleEvents {
    std::array<u8, 2> Materials{}; // the materials that touched the body and the wheels
    // how hard the blows were to the front wheels, the rear wheels and the body
    std::array<u8, 3> ImpactLevels{};
    // Compact samples store these two values instead of those above. `ImpulseCount` grows with each sample that had a
    // splash or a blow. `IsLastImpulseBlow` is true if the last one of these had only a blow.
    u8 ImpulseCount = 0;
    bool IsLastImpulseBlow = false;
};

// The speed of the idling engine, and its highest speed, in revolutions per minute.
struct SCarRpmRange {
    float Idle = 0, Max = 0;
};

bool WriteCarSample(CClassicBufferMemory& buffer, ECarSampleFormat format, const SVehicleState& place,
                    const SVehicleVisState& state, const SCarSampleEvents& events, const SCarRpmRange& rpm);

struct SCarSample {
    std::optional<SVehicleState> Place; // none in the oldest recordings
    bool HasVelocity = false;
    bool IsCompact = false;
    // Most values that a sample does not store stay as they were before ReadCarSample.
    SVehicleVisState State;
    SCarSampleEvents Events;
};
// Returns false, and leaves `sample` as it was, if the data are cut short, hold invalid numbers, or are of an unknown
// version.
bool ReadCarSample(CClassicBufferMemory& buffer, u32 version, const SCarRpmRange& rpm, SCarSample* sample);
