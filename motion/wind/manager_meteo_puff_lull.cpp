#include "motion/wind/manager_meteo_puff_lull.h"

// clang-format off
MW_CLASS_TABLE(CMotionManagerMeteoPuffLull) = {
    .ClassId = 0x08057000,
    .Factory = MwNew<CMotionManagerMeteoPuffLull>,
    .Members = {
        NODE(FuncPuffLull, CFuncPuffLull, .Access = kRead),
        FIELD(IsVisible, .Access = kRead),
    },
};
// clang-format on

void CMotionManagerMeteoPuffLull::UpdateWind(u32 timeMs, float windAngle)
{
    if (FuncPuffLull) FuncPuffLull->UpdateCells(timeMs, CFuncPuffLull::kWind, windAngle);
}

void CMotionManagerMeteoPuffLull::UpdateDisplay(u32 timeMs, float windAngle)
{
    if (FuncPuffLull) FuncPuffLull->UpdateCells(timeMs, CFuncPuffLull::kDisplay, windAngle);
}
