#pragma once

#include "motion/managed.h"
#include "motion/weather/weather_look.h"

#include <optional>

// Shows the current weather on its object. If trees of the object show the sky or sea material of some weather, they
// get that of the current weather. An object without such trees gets the clouds, which only a cloud layer shows.
class CMotionWeather : public CMotionManaged {
    MW_CLASS(CMotionWeather, CMotionManaged)

    void OnRemovedFromScene() override;

    void FindWeatherTrees(std::span<const CMwNodRef<CFuncWeather>> weathers);
    void ApplyWeather(CFuncWeather& weather, const SMotionWeatherLook& look, CPlugFxLightning* lightning);
    void ColorSea(const SMotionWeatherLook& look) const; // does nothing if the object is no sea

private:
    enum ERole { kSky, kSea0, kSea1 };

    u32 GetManagerClassId() const override { return ClassIdOf<CMotionManagerWeathers>; }

    ERole m_Role = kSky;
    std::vector<CMwNodLink<CPlugTree>> m_SkyOrSeaTrees;
};

// Returns nothing if the weather has no solids for clouds.
std::optional<SMotionClouds> LoadClouds(CFuncWeather& weather, CPlugFxLightning* lightning);
// Returns whether the material was loaded from `fid`, whatever its load parameters were.
bool IsLoadedFrom(const CPlugMaterial& material, const CMwNodRef<CSystemFid>& fid);
