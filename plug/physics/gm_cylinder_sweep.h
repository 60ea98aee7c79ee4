#pragma once

#include "plug/physics/gm_convex_set.h"

struct GmCylinder {
    GmVec3 Base, Up; // the middle of the lower end, and the direction of the axis, of length 1
    float Radius, Height;
};

// Finds when the cylinder meets the triangle if the cylinder goes on with `motionPerStep`. Returns false only if the
// two never meet. The meeting lies within this step if `overlap->Begin` is at most 1 and not above `overlap->End`.
bool GmCylinderSweepTest(const GmCylinder& cylinder, const GmVec3& motionPerStep, const std::array<GmVec3, 3>& corners,
                         const GmVec3& normal, SGmSweptOverlap* overlap);
