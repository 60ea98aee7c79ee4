#pragma once

#include "scene/decals/layer.h"

#include <unordered_map>

// Nobody could tell them apart where they lie.
bool AreAlike(const SBitmapDecal& a, const SBitmapDecal& b);

// Finds the like of a decal among many. The decals stay where they are as long as it is used.
class CDecalFinder {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;

    explicit CDecalFinder(const std::vector<SBitmapDecal>& decals);
    u32 Find(const SBitmapDecal& decal) const; // the place of the first one

private:
    const std::vector<SBitmapDecal>& m_Decals;
    std::unordered_multimap<u64, u32> m_Places; // by what must be equal
};
