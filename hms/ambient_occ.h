#pragma once

#include "core/nod.h"

// Settings of ambient occlusion, which darkens the corners of a scene. Only renderers know what the numbered values
// mean.
class CHmsAmbientOcc : public CMwNod {
    MW_CLASS(CHmsAmbientOcc, CMwNod)

    float AoValue0 = 0.024f, AoValue1 = 0, AoValue2 = 3;
    u32 AoCount = 15;
    float AoValue4 = 0.5f, AoValue5 = 0.5f, AoValue6 = 0.5f;
};
