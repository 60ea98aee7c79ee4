#pragma once

#include "scene/decals/layer.h"

#include <unordered_map>

// Returns whether two decals look the same and lie at the same place.
bool AreAlike(const SBitmapDecal& a, const SBitmapDecal& b);

// Searches many decals for one that is like a given decal. The searched decals must not change as long as the finder is
// used.
class CDecalFinder {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;

    explicit CDecalFinder(const std::vector<SBitmapDecal>& decals);
    u32 Find(const SBitmapDecal& decal) const; // the index of the first decal that is like `decal`, or kNone

private:
    const std::vector<SBitmapDecal>& m_Decals;
    std::unordered_multimap<u64, u32> m_IndicesByHash; // the indices of the decals, by a hash of their Id and Location
};
