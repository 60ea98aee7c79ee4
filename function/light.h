#pragma once

#include "curve/color.h"

#include <optional>

// Returns the colour at `x`, from 0 to 1, in the first row of an image. Returns none if the pixels are not in memory,
// or neither Bgra nor block-compressed.
std::optional<SAlphaColor> SampleColorRow(const CPlugFileImg& image, float x);

enum class EFuncLightType : u32 { Sinus, Flick };
template <> inline constexpr SMwEnum EnumOf<EFuncLightType> = { "CFuncLight::EFctType", { "Sinus", "Flick" } };

class CFuncLight : public CFuncPlug {
    MW_CLASS(CFuncLight, CFuncPlug)

    virtual void Apply(float x, GxLight& light, CFuncStateRef& state) = 0;

    EFuncLightType FctType = EFuncLightType::Sinus;
    float FlickPeriod = 0.1f; // in seconds: how long a CFuncLightColor of the type Flick flashes in each cycle
    u32 FlickCount = 2;
};

class CFuncLightColor : public CFuncLight {
    MW_CLASS(CFuncLightColor, CFuncLight)

    void Apply(float x, GxLight& light, CFuncStateRef& state) override;

    SAlphaColor Color0, Color1{ { 1, 1, 1 }, 1 };
    CMwNodRef<CPlugFileImg> Image; // if set, its first row of pixels gives the colours, not Color0 and Color1

private:
    void ArchiveColors(CClassicArchive& archive);
    float GetBlend(float x) const;
};

class CFuncLightIntensity : public CFuncLight {
    MW_CLASS(CFuncLightIntensity, CFuncLight)

    void Apply(float x, GxLight& light, CFuncStateRef& state) override;

    float Intensity0 = 0, Intensity1 = 1;
    float FlickerDuration = 0.02f; // for Flick: the longest time between two changes, as a part of the period
};
