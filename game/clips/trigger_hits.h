#pragma once

#include "game/map/cells.h"

struct SGameCtnMediaClipTrigger;

struct SMediaPathPoint {
    float Time; // in seconds
    GmVec3 Position;
};
struct SMediaTriggerHit {
    float Time;
    u32 Clip;
    bool operator==(const SMediaTriggerHit&) const = default;
};

// Which triggers a run comes into, each until it comes into another one. Where several lie over each other, it is the
// first.
std::vector<SMediaTriggerHit> FindTriggerHits(std::span<const SGameCtnMediaClipTrigger> triggers,
                                              std::span<const SMediaPathPoint> path, const SGameCtnGrid& grid,
                                              const GmNat3& mapSize);
