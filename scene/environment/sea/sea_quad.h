#pragma once

#include "plug/geometry/tree.h"

// Returns the corners of the water that a view shows, as places in the world. They go round the water: near, far, far,
// near. The water stands between plus and minus half the wave height, and is seen up to farZ.
std::array<GmVec3, 4> FindSeaInView(const SPlugTreeView& view, float farZ, float waveHeight);
