#pragma once

#include "plug/geometry/tree.h"

// Returns the corners of the water that a view shows, as places in the world. The corners go round the water: near,
// far, far, near. The water stands between plus and minus half the wave height. If the horizon is in view, the water
// ends `farZ` ahead of the camera.
std::array<GmVec3, 4> FindSeaInView(const SPlugTreeView& view, float farZ, float waveHeight);
