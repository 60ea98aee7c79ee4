#pragma once

#include "curve/func.h"
#include "plug/shading/effects/fog.h"

struct SFuncFogMatter : SFogMatter {
    CMwId Id;
};

// Sunlight, cloud colours and fog that all weathers of a scene share. What differs from weather to weather stands in
// CFuncWeather.
class CFuncDayTime : public CFunc {
    MW_CLASS(CFuncDayTime, CFunc)

    static constexpr u32 kMaxFogMatters = 3;

    void SetCloudsX2minRgbScale(float scale); // a negative scale becomes 0
    void SetCloudsX2maxRgbScale(float scale);
    void SetFogMatterCount(u32 count);

    float HdrSunPower = 25000;
    bool HdrSunAtmoUseRgb = false;
    float HdrSunAtmo1Power = 50, HdrSunAtmo1Scale = 0.25f;
    GmColor HdrSunAtmo1RgbLinear{ 1, 1, 1 };
    float HdrSunAtmo2Power = 5, HdrSunAtmo2Scale = 0.125f;
    GmColor HdrSunAtmo2RgbLinear{ 1, 1, 1 };
    float SunThroughCloudIntens = 0.75f;
    GmColor CloudsX2minRgbLinear, CloudsX2maxRgbLinear{ 1, 1, 1 };
    float CloudsX2minRgbScale = 1, CloudsX2maxRgbScale = 1;
    GmColor CloudsVortex_RgbMinLinear, CloudsVortex_RgbMaxLinear{ 1, 1, 1 };
    float FxSmSelfIllumScaleGamePlay = 1;
    u32 FogMatterCount = 0;
    SFuncFogMatter FogMatters[kMaxFogMatters];
};
