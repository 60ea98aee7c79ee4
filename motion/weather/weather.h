#pragma once

#include "motion/managed.h"
#include "motion/weather/time_of_day.h"

#include <optional>

// Shows the current weather on its object. On a sky dome or a sea, the trees that show a material of any weather get
// the material of the current weather. A cloud layer gets the clouds.
class CMotionWeather : public CMotionManaged {
    MW_CLASS(CMotionWeather, CMotionManaged)

    void OnRemovedFromScene() override;

    void FindWeatherTrees(std::span<const CMwNodRef<CFuncWeather>> weathers);
    void ApplyWeather(CFuncWeather& weather, EMotionDayPeriod period, CPlugFxLightning* lightning);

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
