#pragma once

#include "core/gm/gm_box.h"

// The reach of a spot light: up to a distance, and to an angle from its direction.
struct GmCone {
    GmVec3 Apex;
    GmVec3 Dir{ 0, 0, 1 }; // of length 1
    float CosAngle = 0;
    float Range = 0;

    bool IntersectsSphere(const GmVec3& center, float radius) const;
    GmBoxAligned GetBoundingBox(float range) const;
};
