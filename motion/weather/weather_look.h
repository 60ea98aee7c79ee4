#pragma once

#include "gx/fog.h"
#include "motion/weather/time_of_day.h"

// The values of a weather at one moment. Most values of CFuncDayTime are not copied here, because they hold for the
// whole day.
struct SMotionWeatherLook {
    SMotionWeatherLook(CFuncWeather& weather, const CFuncDayTime* sharedDayTime, SMotionTimeOfDay time, float latitude);

    SMotionTimeOfDay Time;
    GmColor AmbientColor;

    // true if the sun is now brighter than the moon: the light is then that of the sun, otherwise that of the moon
    bool IsSun;
    GmVec3 LightDir; // the direction in which the sun or moon shines
    GmColor LightColor, DblSidedColor;
    float SpecularIntens, SpecularPower;
    // the glare around the sun, from dawn to dusk, or around the moon, at night; may be null
    CMwNodRef<CPlugBitmap> Flare;
    float FlareAngularSize;

    bool HasHdrSun;
    GmColor AtmosphereColors[2];
    bool AreStarsVisible;
    GmColor CloudsMinColor, CloudsMaxColor;
    SGxFogDesc Fog;
    static inline float s_FogDistanceScale = 1; // factor for how far one sees through the fog, as the player has set it
    float FogDistanceScale = s_FogDistanceScale; // the value of s_FogDistanceScale when this look was made

    // Values for the shader of the sea.
    GmColor WaterColor;
    float ReflecIntens, ReflecIntensMid, ReflecIntensTM, ReflecIntensTMmid;

private:
    float Mix(float night, float day) const;
    void SetLight(CFuncWeather& weather, float latitude);
    void SetSky(CFuncWeather& weather, const CFuncDayTime* sharedDayTime);
    void SetFog(CFuncWeather& weather);
    void SetSea(CFuncWeather& weather);
};
