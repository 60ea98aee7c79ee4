#include "plug/ambience/fur_wind.h"

// clang-format off
MW_CLASS_TABLE(CPlugFurWind) = {
    .ClassId = 0x090A6000,
    .Factory = MwNew<CPlugFurWind>,
    .Members = {
        FIELD(WorldDir),
        FIELD(Intensity),
        NODE(NoiseFunc, CFuncNoise),
    },
};
// clang-format on
