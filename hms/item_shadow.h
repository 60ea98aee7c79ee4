#pragma once

#include "core/nod.h"

#include <algorithm>

// The shadow settings of one item.
class CHmsItemShadow : public CMwNod {
    MW_CLASS(CHmsItemShadow, CMwNod)

    void SetFallOffStart(float distance) { FallOffStart = std::min(distance, FallOffEnd * 0.99f); }
    void SetFallOffEnd(float distance) { FallOffEnd = std::max(distance, FallOffStart * 1.01f); }

    float Intensity = 1;
    // the shadow fades between these distances from the camera
    float FallOffStart = 1000, FallOffEnd = 1100;
    float VolumeMaxZ = 0;
    CMwNodRef<CHmsShadowGroup> GroupOverride;
};
