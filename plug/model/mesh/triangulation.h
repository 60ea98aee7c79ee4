#pragma once

#include "core/gm/gm.h"

// Splits a polygon of any shape into triangles, which run in the same direction as the polygon. Adds the numbers of
// their corners to the list. A convex polygon becomes the fan (0, 1, 2), (0, 2, 3)...
void SplitPolygonIntoTriangles(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);

// Does the same by a simpler rule, which editable meshes rely on: it cuts off the first corner that points outwards
// before one that points inwards. It does not check whether other corners lie in between.
void TriangulatePolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles);
