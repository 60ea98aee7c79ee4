#pragma once

#include "core/gm/gm_frustum.h"

// Where a shining sphere stands on the screen. For `Center`, each side of the screen reaches from 0 to 1. A `Radius` of
// 1 is half of the screen's height.
struct SFxGlare {
    float Radius = 0;
    GmVec2 Center{ 0.5f, 0.5f };
};

// Projects a sphere to the screen. `center` is relative to the camera, along the camera's axes. With `quality` 0, the
// radius is what it would be in the middle of the screen. Otherwise, radius and centre are those of the ellipse which
// the sphere's outline makes.
SFxGlare ProjectGlare(const GmVec3& center, float radius, const GmFrustum& frustum, u32 quality);
