#pragma once

#include "core/gm/gm.h"

// Splits a polygon of any shape into triangles, which run in the same direction as the polygon. Adds the numbers of
// their corners to the list. A convex polygon becomes the fan (0, 1, 2), (0, 2, 3)...
void TriangulateWithoutOverlaps(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);

// Splits a polygon like TriangulateWithoutOverlaps, but by a simpler rule: as long as a corner that points outwards is
// followed by one that points inwards, the first such corner is cut off. Does not check whether other corners lie in
// the triangle that is cut off.
void TriangulatePolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* maybeOverlappingTriangles);
