#pragma once

#include "game/map/cells.h"

struct SGameCtnMediaClipTrigger;

// The offset that is added to a position, so that somebody who stands on the ground counts as being in the cell above
// the ground.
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

// Returns which triggers a run enters, and when. A run that leaves a trigger and comes back only counts again if it has
// entered another trigger meanwhile. Where several triggers overlap, the first one counts. The trigger of the clip
// `excluded` never counts. All cells without a trigger count as the trigger of the clip `elsewhere`.
std::vector<SMediaTriggerHit> FindTriggerHits(std::span<const SGameCtnMediaClipTrigger> triggers,
                                              std::span<const SMediaPathPoint> path, const SCellGeometry& grid,
                                              const GmNat3& mapSize, u32 excluded = kNoTriggeredClip,
                                              u32 elsewhere = kNoTriggeredClip);
