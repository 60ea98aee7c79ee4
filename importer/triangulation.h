#pragma once

#include "core/gm.h"

// Covers a polygon of any shape with triangles: triples of its corners, in the same sense, added to the list.
// A convex polygon becomes the fan (0, 1, 2), (0, 2, 3)...
void SplitPolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);
