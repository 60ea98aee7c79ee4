#pragma once

#include "curve/func.h"

// Computes a sine: SetIn also updates Out.
class CFuncSin : public CFunc {
    MW_CLASS(CFuncSin, CFunc)

    void SetIn(float angle);

    float In = 0, Out = 0;
};
