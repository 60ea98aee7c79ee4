#pragma once

#include "control/style/effect.h"

// An effect that would enlarge letters. Menus keep its settings in their files, but nothing is enlarged.
class CGameMenuScaleEffect : public CControlEffect {
    MW_CLASS(CGameMenuScaleEffect, CControlEffect)

    bool AcceptsControl(const CControlBase& control) const override;
    std::unique_ptr<SParamEffect> NewParam(CControlBase&) override { return std::make_unique<SParamEffect>(); }
    bool Evaluate(CControlBase&, SParamEffect&, float) override { return true; }

    float LeftBorderScale = 1, RightBorderScale = 1, UpBorderScale = 1, DownBorderScale = 1;
    float Shift = 0;
    u32 Period = 500, MaxLetterScaling = 20;
    bool AllowDecalage = true, AllowHideBeforeEffect = false;
    bool IsHalf = false, IsInverse = false, ReCenter = false;
};
