/*
 * Computes what a weather looks like at one moment, as plain values that others then apply to the
 * scene. Colours come from gradient images sampled at the time of day, while most numbers are
 * blended from a night and a day value by Mix. SetLight must run before SetSky, which reads the
 * light's source, colour and flare; the fog and the sea depend on neither.
 */
#include "motion/weather/weather_look.h"

#include "function/day_time.h"
#include "function/light.h"
#include "function/weather.h"
#include "plug/file/bitmap.h"

// Returns the colour of `gradient` at `time`. The first row of its pixels holds the colours for TimeRemapped from 0 to
// 1. Returns white if there are no pixels.
static SAlphaColor Sample(FidNodRef<CPlugFileImg>& gradient, SMotionTimeOfDay time)
{
    const CPlugFileImg* const image = gradient.GetOrLoad();
    return (image ? SampleColorRow(*image, time.TimeRemapped) : std::nullopt).value_or(SAlphaColor{ { 1, 1, 1 } });
}

// The squared length is enough for a comparison: {1, 1, 0} gives 2 and {0, 0, 1} gives 1.
static float Brightness(const GmColor& color) { return SquaredLength({ color.r, color.g, color.b }); }

SMotionWeatherLook::SMotionWeatherLook(CFuncWeather& weather, const CFuncDayTime* sharedDayTime, SMotionTimeOfDay time,
                                       float latitude)
    : Time(time), AmbientColor(Sample(weather.ImageLightAmb, time))
{
    SetLight(weather, latitude);
    SetSky(weather, sharedDayTime);
    SetFog(weather);
    SetSea(weather);
}

float SMotionWeatherLook::Mix(float night, float day) const
{
    const float dayFactor = Time.GetDayFactor();
    // A quarter into the dawn the factor is 0.25, so 100 by night and 500 by day give 75 + 125 =
    // 200.
    return day * dayFactor + night * (1 - dayFactor);
}

void SMotionWeatherLook::SetLight(CFuncWeather& weather, float latitude)
{
    // The division by 1.2 makes this a unit vector, since 0.64 + 0.16 + 0.64 = 1.44.
    constexpr GmVec3 kMoonDir{ 0.8f / 1.2f, -0.4f / 1.2f, 0.8f / 1.2f };
    const GmColor sun = Sample(weather.ImageLightDirSun, Time), moon = Sample(weather.ImageLightDirMoon, Time);
    const float angle = Time.SunPathFraction * kPi;
    // On a tie the moon wins. This happens even at noon if neither gradient has pixels, because
    // both colours are then white.
    IsSun = Brightness(sun) > Brightness(moon);
    // Before the tilt by the latitude, the sun shines along +x at sunrise, straight down at noon
    // and along -x at sunset.
    LightDir = IsSun ? GmVec3{ std::cos(angle), -std::sin(angle), 0 }.MultMat3(GmMat3().RotateX(-latitude * kPi / 180))
                     : kMoonDir;
    LightColor = IsSun ? sun : moon;
    DblSidedColor = weather.ImageLightDirDblSided ? Sample(weather.ImageLightDirDblSided, Time) : sun;
    SpecularIntens = Mix(weather.LDirSpecIntens.x, weather.LDirSpecIntens.y);
    SpecularPower = Mix(weather.LDirSpecPower.x, weather.LDirSpecPower.y);
    // True for a sun outside the night and for a moon at night. A bright moon by day, or a sun at
    // night, gets no flare.
    if (IsSun != (Time.Period == EMotionDayPeriod::Night))
        Flare = (IsSun ? weather.BitmapFlareSun : weather.BitmapFlareMoon).GetOrLoad();
    FlareAngularSize = IsSun ? weather.FlareAngularSizeSun : weather.FlareAngularSizeMoon;
}

void SMotionWeatherLook::SetSky(CFuncWeather& weather, const CFuncDayTime* sharedDayTime)
{
    const bool isSunStrong = sharedDayTime && sharedDayTime->HdrSunPower > 1,
               hasOwnColors = sharedDayTime && sharedDayTime->HdrSunAtmoUseRgb;
    // A moon that has a flare rules out the HDR sun, however strong the sun is.
    HasHdrSun = isSunStrong && (IsSun || !Flare);
    AtmosphereColors[0] = hasOwnColors ? sharedDayTime->HdrSunAtmo1RgbLinear : LightColor;
    AtmosphereColors[1] = hasOwnColors ? sharedDayTime->HdrSunAtmo2RgbLinear : LightColor;
    AreStarsVisible = Time.Period == EMotionDayPeriod::Night || Time.Period == EMotionDayPeriod::Dusk;
    if (!weather.FuncClouds) return;
    CloudsMinColor = Sample(weather.FuncClouds->ImageColorMin, Time);
    CloudsMaxColor = Sample(weather.FuncClouds->ImageColorMax, Time);
}

void SMotionWeatherLook::SetFog(CFuncWeather& weather)
{
    const SGxFogDesc &night = weather.Fog, &day = weather.DayFog;
    // Fields of the fog that are not blended below keep their night value.
    Fog = night;
    Fog.Color = weather.ImageFogColor ? Sample(weather.ImageFogColor, Time)
                                      : BlendColors(night.Color, day.Color, Time.GetDayFactor());
    // Density is divided where the distances are multiplied: a scale of 2 doubles Start and End
    // and halves Density, so both kinds of value let one see farther.
    Fog.Start = Mix(night.Start, day.Start) * s_FogDistanceScale;
    Fog.End = Mix(night.End, day.End) * s_FogDistanceScale;
    Fog.Density = Mix(night.Density, day.Density) / s_FogDistanceScale;
}

void SMotionWeatherLook::SetSea(CFuncWeather& weather)
{
    WaterColor = BlendColors(weather.SeaTwkWaterColor_Night, weather.SeaTwkWaterColor_Day, Time.GetDayFactor());
    ReflecIntens = Mix(weather.SeaTwkReflecIntensNight, weather.SeaTwkReflecIntensDay);
    ReflecIntensMid = Mix(weather.SeaTwkReflecIntensMidNight, weather.SeaTwkReflecIntensMidDay);
    ReflecIntensTM = Mix(weather.SeaTwkReflecIntensTMNight, weather.SeaTwkReflecIntensTMDay);
    ReflecIntensTMmid = Mix(weather.SeaTwkReflecIntensTMmidNight, weather.SeaTwkReflecIntensTMmidDay);
    // An image replaces the blended water colour and, through its alpha, ReflecIntens. The other
    // three reflection values stay blended.
    if (!weather.ImageSeaColor) return;
    const SAlphaColor sampled = Sample(weather.ImageSeaColor, Time);
    WaterColor = sampled;
    ReflecIntens = sampled.a;
}
