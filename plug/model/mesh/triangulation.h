#pragma once

#include "core/gm/gm.h"

// Covers a polygon of any shape with triangles: triples of its corners, in the same sense, added to the list.
// A convex polygon becomes the fan (0, 1, 2), (0, 2, 3)...
void SplitPolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);

// By a simpler rule, which editable meshes rely on: it takes off the first corner that points outwards before one that
// points inwards, and does not look whether others lie in between.
void TriangulatePolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);
