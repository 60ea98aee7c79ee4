#pragma once

#include "curve/func.h"

// The sine of what is written to it.
class CFuncSin : public CFunc {
    MW_CLASS(CFuncSin, CFunc)

    void SetIn(float angle);

    float In = 0, Out = 0;
};
