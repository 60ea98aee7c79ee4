#pragma once

#include "function/puff_lull.h"

// The puffs and lulls of a scene's wind.
class CMotionManagerMeteoPuffLull : public CMwNod {
    MW_CLASS(CMotionManagerMeteoPuffLull, CMwNod)

    void UpdateWind(u32 timeMs, float windAngle);
    void UpdateDisplay(u32 timeMs, float windAngle);
    float GetWindFactor(GmVec2 point) const { return FuncPuffLull ? FuncPuffLull->GetWindFactor(point) : 1; }

    CMwNodRef<CFuncPuffLull> FuncPuffLull;
    bool IsVisible = true;
};
