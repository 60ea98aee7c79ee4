#pragma once

#include "core/gm/gm_2d.h"
#include "scene/decals/layer.h"

// Where a bitmap lies while its decals are edited: flat, and seen from above.
struct SDecalPlane {
    static constexpr float kWidth = 16;

    SDecalPlane(const GmVec3& center, GmVec2 imageSize) : Center(center), Length(kWidth * imageSize.y / imageSize.x) {}

    bool Contains(const GmVec3& point) const; // whether the point lies within the plane's edges, at whatever height
    SDecalPlacement GetPlacementOnBitmap(const SBitmapDecal& decal) const;
    SBitmapDecal GetDecalOnPlane(const SDecalPlacement& placement) const;

    const GmVec3 Center;
    const float Length;
};

// Returns the decals of a set as they lie on the plane. If `keptShare` is below 1, returns only a part of the decals,
// which is evenly spread and always the same. Decals that cannot be placed are left out.
std::vector<SBitmapDecal> LayDecalsOnPlane(const SDecalPlane& plane, const std::vector<SDecalPlacement>& set,
                                           float keptShare = 1);
// Returns the set with the edited `decals`. Decals of `former` stay as they were if they were not edited, or if they
// cannot be placed.
std::vector<SDecalPlacement> MakeEditedDecalSet(const SDecalPlane& plane, const std::vector<SBitmapDecal>& decals,
                                                const std::vector<SDecalPlacement>& former);
// Removes decals that stand nearer than `distance` to an earlier one that stays. Flat decals do not count, and all of
// them stay. The distance counts in U and V of the bitmap.
void RemoveTooCloseDecals(std::vector<SDecalPlacement>& set, float distance);
