#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// The wind that moves fur. Its values are not saved.
class CPlugFurWind : public CMwNod {
    MW_CLASS(CPlugFurWind, CMwNod)

    GmVec3 WorldDir{ 0, 1, 0 };
    float Intensity = 0;
    CMwNodRef<CFuncNoise> NoiseFunc;
};
