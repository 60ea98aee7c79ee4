/*
 * Out is recomputed only in SetIn, and no chunk saves either value.
 */
#include "curve/sin.h"

#include <cmath>

MW_CLASS_TABLE(CFuncSin) = {
    .ClassId = 0x0500F000,
    .Factory = MwNew<CFuncSin>,
    .Members = { FIELD(In, SET(SetIn)), FIELD(Out) },
};

void CFuncSin::SetIn(float angle)
{
    In = angle;
    Out = std::sin(angle);
}
