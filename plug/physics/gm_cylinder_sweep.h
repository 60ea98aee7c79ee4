#pragma once

#include "plug/physics/gm_convex_set.h"

struct GmCylinder {
    GmVec3 Base, Up; // the middle of its lower end, and its axis of length 1
    float Radius, Height;
};

// False when the cylinder can't meet the triangle by the motion.
bool GmCylinderSweepTest(const GmCylinder& cylinder, const GmVec3& motion, const std::array<GmVec3, 3>& corners,
                         const GmVec3& normal, SGmSweptOverlap* overlap);
