#pragma once

#include "gx/fog.h"
#include "motion/weather/time_of_day.h"

// The values of a weather at one moment. Values that a CFuncDayTime has for the whole day are not copied here.
struct SMotionWeatherLook {
    SMotionWeatherLook(CFuncWeather& weather, const CFuncDayTime* dayTime, SMotionTimeOfDay time, float latitude);

    SMotionTimeOfDay Time;
    GmColor AmbientColor;

    // The sun or the moon, whichever is brighter.
    bool IsSun;
    GmVec3 LightDir; // the direction in which the sun or moon shines
    GmColor LightColor, DblSidedColor;
    float SpecularIntens, SpecularPower;
    CMwNodRef<CPlugBitmap> Flare; // the glare around the sun, seen only by day, or around the moon, seen only at night
    float FlareAngularSize;

    bool HasHdrSun;
    GmColor AtmosphereColors[2];
    bool AreStarsVisible;
    GmColor CloudsMinColor, CloudsMaxColor;
    SGxFogDesc Fog;
    static inline float s_FogScale = 1; // how far the player wants to see through the fog
    float FogScale = s_FogScale;        // the value of s_FogScale when this look was made

    // These values are passed on to the shader of the sea.
    GmColor WaterColor;
    float ReflecIntens, ReflecIntensMid, ReflecIntensTM, ReflecIntensTMmid;

private:
    float Mix(float night, float day) const;
    void SetLight(CFuncWeather& weather, float latitude);
    void SetSky(CFuncWeather& weather, const CFuncDayTime* dayTime);
    void SetFog(CFuncWeather& weather);
    void SetSea(CFuncWeather& weather);
};
