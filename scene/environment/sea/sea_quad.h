#pragma once

#include "plug/geometry/tree.h"

// The corners of the water that a view shows, as the camera sees them: near left, far left, far right, near right. The
// water stands between plus and minus half the wave height, and is seen up to farZ.
std::array<GmVec3, 4> FindSeaInView(const SPlugTreeView& view, float farZ, float waveHeight);
