#pragma once

#include "core/gm/gm_2d.h"
#include "scene/decals/layer.h"

// Where a bitmap lies while its decals are edited: flat, and seen from above.
struct SDecalPlane {
    static constexpr float kWidth = 16;

    SDecalPlane(const GmVec3& center, GmVec2 imageSize) : Center(center), Depth(kWidth * imageSize.y / imageSize.x) {}

    bool Contains(const GmVec3& point) const; // from above
    SDecalPlacement ToBitmap(const SBitmapDecal& decal) const;
    SBitmapDecal FromBitmap(const SDecalPlacement& placement) const;

    const GmVec3 Center;
    const float Depth;
};

// A part of them, evenly spread and always the same. Those that cannot be placed are left out.
std::vector<SBitmapDecal> LoadBitmapDecals(const SDecalPlane& plane, const std::vector<SDecalPlacement>& set,
                                           float density = 1);
// What was not edited stays in the set as it was, also what was left out.
std::vector<SDecalPlacement> StoreBitmapDecals(const SDecalPlane& plane, const std::vector<SBitmapDecal>& decals,
                                               const std::vector<SDecalPlacement>& former);
// Of the sprites that stand nearer to each other the first one stays.
void RemoveTooCloseDecals(std::vector<SDecalPlacement>& set, float distance);
