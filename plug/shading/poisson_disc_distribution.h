#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/plug.h"

// Points in a plane that keep a distance from each other. Other tools compute them.
class CPlugPoissonDiscDistribution : public CPlug {
    MW_CLASS(CPlugPoissonDiscDistribution, CPlug)

    float DiscValue = 0;
    bool DiscFlag = false;
    CFastBuffer<GmVec2> Points;
};
