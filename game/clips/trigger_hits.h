#pragma once

#include "game/map/cells.h"

struct SGameCtnMediaClipTrigger;

// Whoever stands on the ground is in the cell above it.
constexpr GmVec3 kAboveGround{ 0, 0.6f, 0 };

struct SMediaPathPoint {
    float Time; // in seconds
    GmVec3 Position;
};
struct SMediaTriggerHit {
    float Time;
    u32 Clip;
    bool operator==(const SMediaTriggerHit&) const = default;
};

constexpr u32 kNoTriggeredClip = 0xFFFFFFFF;

// Which triggers a run comes into, each until it comes into another one. Where several lie over each other, it is the
// first. One may be left out, and one may take all other cells.
std::vector<SMediaTriggerHit> FindTriggerHits(std::span<const SGameCtnMediaClipTrigger> triggers,
                                              std::span<const SMediaPathPoint> path, const SGameCtnGrid& grid,
                                              const GmNat3& mapSize, u32 excluded = kNoTriggeredClip,
                                              u32 elsewhere = kNoTriggeredClip);
