#pragma once

#include "core/gm/gm.h"

// The limits for what the readers of mesh files pass on to the conversion.
inline constexpr u32 kMaxModelDepth = 500;                     // levels of nodes, which are walked by recursion
inline constexpr u32 kMaxVerticesOrPolygons = 0x10000000 / 32; // resource files cannot hold many more

// Return whether all numbers are finite. Vertices with other numbers cannot be sorted or measured.
inline bool IsUsable(const GmVec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
inline bool IsUsable(const GmIso4& place)
{
    return IsUsable(place.GetAxisX()) && IsUsable(place.GetAxisY()) && IsUsable(place.GetAxisZ()) &&
           IsUsable(place.Transl);
}
