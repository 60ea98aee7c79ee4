#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/plug.h"

// Points of the plane that keep a distance from each other, computed elsewhere.
class CPlugPoissonDiscDistribution : public CPlug {
    MW_CLASS(CPlugPoissonDiscDistribution, CPlug)

    float DiscValue = 0;
    bool DiscFlag = false;
    CFastBuffer<GmVec2> Points;
};
