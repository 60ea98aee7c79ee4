#pragma once

#include "curve/color.h"

enum class EFuncColorSpace : u32 { Linear, sRGB };
template <> inline constexpr SMwEnum EnumOf<EFuncColorSpace> = { "", { "Linear", "sRGB" } };

// A gradient that gives particles and their lights their colours.
class CFuncColorGradient : public CFunc {
    MW_CLASS(CFuncColorGradient, CFunc)

    void OnArchiveRead() override { SetColorSpace(EFuncColorSpace::Linear); }

    GmColor Evaluate(float time) const; // `time` goes from 0 to 1
    void SetColorSpace(EFuncColorSpace space);

    EFuncColorSpace ColorSpace = EFuncColorSpace::Linear; // the space that the colours of the keys are in
    GmColor KeyFrameValue0{ 1, 1, 1 }, KeyFrameValue1{ 1, 1, 1 }, KeyFrameValue2{ 1, 1, 1 }, KeyFrameValue3{ 1, 1, 1 };
    float KeyFramePos1 = 1, KeyFramePos2 = 1;
};

// A gradient of colours that may be transparent, as menus use it.
class CFuncFullColorGradient : public CFunc {
    MW_CLASS(CFuncFullColorGradient, CFunc)

    SAlphaColor Evaluate(float time) const; // `time` goes from 0 to 1

    SAlphaColor KeyFrameValue0{ { 1, 1, 1 }, 1 }, KeyFrameValue1{ { 1, 1, 1 }, 1 }, KeyFrameValue2{ { 1, 1, 1 }, 1 },
        KeyFrameValue3{ { 1, 1, 1 }, 1 };
    float KeyFramePos1 = 1, KeyFramePos2 = 1;
};
