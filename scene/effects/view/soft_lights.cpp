/*
 * Spreads the directional lights of a zone over the samples of a picture. The constructor notes
 * the location and intensity of each light, strengthens it and prepares its directions, one for
 * each sample. Turn then points the lights along the directions of one sample, and the destructor
 * puts everything back, so the object has to live until the last sample is drawn, and the zone
 * longer still.
 */
#include "scene/effects/view/soft_lights.h"

#include "hms/zone.h"
#include "plug/geometry/points_in_sphere_opt.h"

#include <algorithm>

SFxSoftLight::SFxSoftLight(float angularSize, SHmsNat2 grid)
{
    constexpr float kLargestFactor = 8;
    float reached = 0;
    for (u32 row = 0; row < grid.y; ++row) {
        for (u32 column = 0; column < grid.x; ++column) {
            // The square root gives each ring the same share of the disc's area: four columns lie
            // at about 0.35, 0.61, 0.79 and 0.94 of the radius. Odd columns are turned by half a
            // step, so that neighbouring rings do not line up.
            const float radius = std::sqrt((float(column) + 0.5f) / float(grid.x));
            const float around = 2 * kPi * (float(row) + (column % 2 ? 0.5f : 0)) / float(grid.y);
            const float aside = radius * angularSize * kPi / 180;
            RayDirections.push_back(
                { std::sin(aside) * std::cos(around), std::sin(aside) * std::sin(around), std::cos(aside) });
            reached += std::max(0.f, RayDirections.back().z);
        }
    }
    const float count = float(RayDirections.size());
    // This is the inverse of the mean cosine: a mean of 0.5 gives 2. The test also covers a sum of
    // 0, which gives the largest factor instead of a division by zero.
    Factor = reached * kLargestFactor > count ? count / reached : kLargestFactor;
}

CFxSoftLights::CFxSoftLights(CHmsZone& zone, SHmsNat2 grid, bool withSphereLight,
                             const CPlugPointsInSphereOpt* lightDirectionSets)
    : m_Zone(zone)
{
    constexpr float kHalfTheSky = 170, kFactorOfAllAround = 4;
    constexpr u32 kFewestForSphere = 16;
    // The light is added before the loop over the directional lights; there, a size of 360 counts
    // as all around if a set of directions fits.
    if (withSphereLight && grid.GetArea() >= kFewestForSphere && !zone.CorpusLights[GxLight::Ambient].empty()) {
        const CMwNodRef<GxLightDirectional> light = new GxLightDirectional;
        light->EmittAngularSize = 360;
        m_SphereLight = new CHmsLight;
        m_SphereLight->SetMainGxLight(light.Get());
        zone.AddCorpusLight(*m_SphereLight, {});
    }
    const std::span<const GmVec3> allAround =
        lightDirectionSets ? lightDirectionSets->FindSet(grid.GetArea()) : std::span<const GmVec3>();
    for (CHmsCorpusLight* const corpusLight : zone.CorpusLights[GxLight::Directional]) {
        GxLight* const light = corpusLight->Light ? corpusLight->Light->GetMainGxLight() : nullptr;
        if (!light) continue;
        SLight& soft = m_Lights.emplace_back(SLight{ corpusLight, light, corpusLight->Location, light->Intensity });
        const float size = static_cast<const GxLightDirectional&>(*light).EmittAngularSize;
        if (size >= kHalfTheSky && !allAround.empty()) {
            soft.Factor = kFactorOfAllAround;
            soft.RayDirections.assign(allAround.begin(), allAround.end());
        } else {
            SFxSoftLight cone(size, grid);
            soft.Factor = cone.Factor;
            soft.RayDirections = std::move(cone.RayDirections);
            // The cone was built around the z axis, so it is turned to the light's own direction.
            // The sets above cover all directions and need no turn.
            for (GmVec3& direction : soft.RayDirections) direction.MultMat3(soft.Location);
        }
        light->Intensity *= soft.Factor;
    }
}

CFxSoftLights::~CFxSoftLights()
{
    // The lights are restored in reverse order, because two of them may share a GxLight: then only the first one has
    // noted its original intensity.
    for (; !m_Lights.empty(); m_Lights.pop_back()) {
        const SLight& soft = m_Lights.back();
        soft.CorpusLight->SetLocation(soft.Location);
        soft.Light->Intensity = soft.Intensity;
    }
    if (m_SphereLight) m_Zone.RemoveCorpusLight(*m_SphereLight);
}

void CFxSoftLights::Turn(u32 sample)
{
    for (const SLight& soft : m_Lights) {
        // Starting from the noted location keeps the turns of earlier samples from adding up.
        // `sample` must be below the area of the grid.
        GmIso4 location = soft.Location;
        location.SetFromDir(soft.RayDirections[sample]);
        soft.CorpusLight->SetLocation(location);
    }
}

float CFxSoftLights::GetLargestIntensityFactor() const
{
    float largest = 1;
    for (const SLight& soft : m_Lights) largest = std::max(largest, soft.Factor);
    return largest;
}
