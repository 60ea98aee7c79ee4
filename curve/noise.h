#pragma once

#include "curve/func.h"

// How something jitters over space and time. Files store none of it.
class CFuncNoise : public CFunc {
    MW_CLASS(CFuncNoise, CFunc)

    float ScaleX = 1, ScaleY = 1, ScaleZ = 1, ScaleT = 1;
    float PeriodX = 1000, PeriodY = 1000, PeriodZ = 1000, PeriodT = 1000;
    float ValMin = 0, ValMax = 1;
};
