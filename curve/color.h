#pragma once

#include "core/gm/gm.h"
#include "curve/func.h"

// A colour whose fourth value is stored, but not shown to tools.
struct SAlphaColor : GmColor {
    float a = 1;

    void Archive(CClassicArchive& archive);
};
template <> inline constexpr EMwParam ParamKind<SAlphaColor> = EMwParam::Color;

GmColor BlendColors(const GmColor& from, const GmColor& to, float blend);

// Blends two colours. The setters also update OutColor.
class CFuncColor : public CFunc {
    MW_CLASS(CFuncColor, CFunc)

    void SetBlend(float blend); // a value outside 0 to 1 becomes the nearer limit
    void SetColor0(const GmColor& color);
    void SetColor1(const GmColor& color);

    float Blend = 0;
    SAlphaColor Color0, Color1{ { 1, 1, 1 }, 1 };
    SAlphaColor OutColor;

private:
    void UpdateOutColor();
};
