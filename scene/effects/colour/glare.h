#pragma once

#include "core/gm/gm_frustum.h"

// Where a shining sphere stands on the screen, which reaches from 0 to 1.
struct SFxGlare {
    float Radius = 0;
    GmVec2 Center{ 0.5f, 0.5f };
};

// How exactly: by its centre alone, or from 1 to 3 by the ellipse that its outline makes.
SFxGlare ProjectGlare(const GmVec3& center, float radius, const GmFrustum& frustum, u32 quality);
