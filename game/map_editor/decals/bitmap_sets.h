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

// Returns the decals of a set as they lie on the plane. With a lower `keptShare` it returns a part of them, which is
// evenly spread and always the same. Decals that cannot be placed are left out.
std::vector<SBitmapDecal> LayDecalsOnPlane(const SDecalPlane& plane, const std::vector<SDecalPlacement>& set,
                                           float keptShare = 1);
// Returns the set with the edited `decals`. Decals of `former` that were not edited stay as they were, and so do those
// that cannot be placed.
std::vector<SDecalPlacement> MakeEditedDecalSet(const SDecalPlane& plane, const std::vector<SBitmapDecal>& decals,
                                                const std::vector<SDecalPlacement>& former);
// Among the decals that are not flat, removes those that stand nearer than `distance` to an earlier one that stays. The
// distance counts in U and V of the bitmap.
void RemoveTooCloseDecals(std::vector<SDecalPlacement>& set, float distance);
