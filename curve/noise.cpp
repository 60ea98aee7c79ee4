#include "curve/noise.h"

// clang-format off
MW_CLASS_TABLE(CFuncNoise) = {
    .ClassId = 0x05044000,
    .Factory = MwNew<CFuncNoise>,
    .Members = {
        FIELD(ScaleX),
        FIELD(ScaleY),
        FIELD(ScaleZ),
        FIELD(ScaleT),
        FIELD(PeriodX),
        FIELD(PeriodY),
        FIELD(PeriodZ),
        FIELD(PeriodT),
        FIELD(ValMin),
        FIELD(ValMax),
    },
};
// clang-format on
