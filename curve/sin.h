#pragma once

#include "curve/func.h"

// Computes the sine of In, an angle in radians. SetIn also updates Out.
class CFuncSin : public CFunc {
    MW_CLASS(CFuncSin, CFunc)

    void SetIn(float angle);

    float In = 0, Out = 0;
};
