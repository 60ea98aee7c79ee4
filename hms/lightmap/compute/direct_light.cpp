// The light that comes straight from suns, lamps and the sky. A light that has a size can be drawn from several places.
#include "gx/light_spot.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"

#include <algorithm>

namespace {

// Returns places from -1 to 1 on both axes. They form a grid, which is turned so that no two places share a row.
std::vector<GmVec2> MakePlaces(std::array<u32, 2> grid)
{
    std::vector<GmVec2> places;
    for (u32 i = 0; i < grid[0]; ++i)
        for (u32 j = 0; j < grid[1]; ++j) {
            const auto along = [](u32 index, u32 count) {
                return (2 * float(index) - float(count) + 1) / float(count);
            };
            places.push_back(TurnInSquare({ along(i, grid[0]), along(j, grid[1]) }));
        }
    return places;
}

GmVec3 GetPlaceOnLamp(const GxLightBall& lamp, std::span<const GmVec3> directions, u32 index, u32 count)
{
    if (lamp.EmittingCylinderLenZ <= lamp.EmittingRadius)
        return index < directions.size() ? directions[index] * lamp.EmittingRadius : GmVec3();
    const float along = count > 1 ? float(index) / float(count - 1) - 0.5f : 0, angle = float(index) * 0.75f * kPi;
    return { lamp.EmittingRadius * std::cos(angle), lamp.EmittingRadius * std::sin(angle),
             lamp.EmittingCylinderLenZ * along };
}

} // namespace

CMwRoutine CHmsLightMapComputation::RenderLightDirect(SLightDirect direct, GmBoxAligned receivers, ERadius radius)
{
    bool isCovered = false; // whether the alpha of the targets already tells how much of each texel the scenery covers
    for (const SLight& sun : direct.Suns) {
        m_Pass = m_Map.Param.AmbDirOccAsRedGreen ? kPassSunAsOcclusion : kPassSun;
        if (m_Map.IsOnlyIndirectDir0()) {
            if (!m_Map.UsePeeledIndirect() && m_Map.Param.AllocT3Sprite && m_Map.PassBitmaps.Sprite)
                co_await RenderLightDir0ToBitmap(sun, receivers, nullptr);
        } else if (sun.Light->Flags.DoLighting) {
            CollectAllBlocks();
            co_await RenderLightDirMulti(sun, receivers, nullptr);
            isCovered = true;
        }
    }
    if (!isCovered && GetSubSampleGrid() > 1 && !(direct.Spots.empty() && direct.Balls.empty())) RenderCoverage();

    for (const SLight& spot : direct.Spots) co_await RenderLightSpotMulti(spot, receivers, radius);
    if (m_Map.ShadowMap2)
        for (const SLight& ball : direct.Balls) co_await RenderLightBallMulti(ball, receivers, radius);
    for (const BitmapRef& target : m_Targets) ClearUnlessDrawn(*target);
    if (m_Map.Param.AllocT3Sprite && m_Map.PassBitmaps.Sprite && m_Map.ShCoefCount == 0)
        ClearUnlessDrawn(*m_Map.PassBitmaps.Sprite);
    ResolveSamples();
}

// Renders the light of `skyInsteadOfLight`, which comes from many directions. If `skyInsteadOfLight` is null, renders
// `light`.
CMwRoutine CHmsLightMapComputation::RenderLightDirMulti(SLight light, GmBoxAligned receivers,
                                                        CMwNodRef<GxLight> skyInsteadOfLight)
{
    const std::vector<GmVec3> directions = skyInsteadOfLight ? m_Map.Directions : m_Map.SunDiscDirections;
    const u32 count = std::max(u32(directions.size()), 1u);
    const CHmsZone& zone = *m_Map.ZoneVPacker->GetZone();
    const GmVec3 color =
        GetPassLightColor(m_Map, skyInsteadOfLight ? *skyInsteadOfLight : *light.Light, zone.LocalLightScale);
    BeginSamples(count, !skyInsteadOfLight ? 1 : m_Map.Param.UpperHemisphereOnly ? 2 : 4);
    for (u32 i = 0; i < count; ++i) {
        GmIso4 location = light.Location;
        if (count > 1) location.SetFromDir(directions[i]);
        DrawShadow(*light.Light, location, receivers, m_Shadow);
        co_await YieldWhenDue();
        DrawSubSamples(SHmsLightConstants::OfSun(location.GetAxisZ(), color), location);
        ++m_Map.Progress[SHmsLightMapProgress::Directional].Done;
        co_await YieldWhenDue();
    }
}

// Draws the sun into `bitmap` instead of the targets, and into the light of the sprites. If `bitmap` is null, only the
// sprites get the light of the sun.
CMwRoutine CHmsLightMapComputation::RenderLightDir0ToBitmap(SLight sun, GmBoxAligned receivers, BitmapRef bitmap)
{
    const CScopedValue targets(m_Targets, bitmap ? std::vector<BitmapRef>{ bitmap } : std::vector<BitmapRef>());
    m_Pass = kPassSun;
    CollectAllBlocks();
    if (bitmap) m_Drawn.erase(bitmap.Get());
    co_await RenderLightDirMulti(sun, receivers, nullptr);
}

CMwRoutine CHmsLightMapComputation::RenderLightAmbientDome(GmBoxAligned receivers)
{
    if (!m_Sky || !m_Sky->Flags.DoLighting) co_return;
    const CMwNodRef<GxLightDirectional> dome = new GxLightDirectional;
    dome->EmittAngularSize = 180;
    // with too few samples there are no directions, and the sky's light casts no shadows
    if (m_Map.Directions.empty()) {
        m_Pass = kPassAmbient;
        m_Constants.BumpAmbientScale = std::sqrt(3.f);
        m_Constants.SampleWeight = 1;
        m_Constants.Light = SHmsLightConstants::OfSun({}, GetPassLightColor(m_Map, *m_Sky, 1));
        DrawTargets();
        if (m_Map.Param.AllocT3Sprite && m_Map.PassBitmaps.Sprite) DrawSkyOfSprites(*m_Map.PassBitmaps.Sprite);
        co_return;
    }
    m_Pass = kPassSun;
    const SLight light{ dome.Get(), {}, {} };
    co_await RenderLightDirMulti(light, receivers, m_Sky);
}

CMwRoutine CHmsLightMapComputation::RenderLightSpotMulti(SLight spot, GmBoxAligned receivers, ERadius radius)
{
    const auto& lamp = static_cast<const GxLightSpot&>(*spot.Light);
    const u32 areaCount = m_Map.AreTargetsSized ? SHmsLightMapSampling::Of(m_Map.Quality).AreaCount : 0;
    const u32 weightsOnly = m_Pass & kPassWeightsOnly;
    const auto grid = weightsOnly ? std::nullopt : GetAreaGrid(lamp, areaCount);
    const std::vector<GmVec2> places = grid ? MakePlaces(*grid) : std::vector<GmVec2>{ {} };
    m_Pass =
        kPassSpot | weightsOnly | PassFlag(kPassHyperbolic, lamp.BallFlags.AttenuationType == GxLightBall::HyperNorm2);
    BeginSamples(u32(places.size()), 1);
    const float length = std::max(lamp.EmittingCylinderLenZ, lamp.EmittingRadius);
    for (const GmVec2& place : places) {
        RenderLocalLight(spot, { place.x * lamp.EmittingRadius, place.y * length, 0 }, receivers, radius);
        ++m_Map.Progress[SHmsLightMapProgress::Spots].Done;
        co_await YieldWhenDue();
    }
    m_Pass = weightsOnly;
}

CMwRoutine CHmsLightMapComputation::RenderLightBallMulti(SLight ball, GmBoxAligned receivers, ERadius radius)
{
    constexpr float kSmallestRadius = 0.01f;
    const auto& lamp = static_cast<const GxLightBall&>(*ball.Light);
    const u32 weightsOnly = m_Pass & kPassWeightsOnly;
    const bool isPoint = weightsOnly || lamp.EmittingRadius < kSmallestRadius;
    const u32 count = isPoint ? 1 : std::max(u32(m_Map.AreaSamples.size()), 1u);
    m_Pass =
        kPassBall | weightsOnly | PassFlag(kPassHyperbolic, lamp.BallFlags.AttenuationType == GxLightBall::HyperNorm2);
    BeginSamples(count, 1);
    for (u32 i = 0; i < count; ++i) {
        const GmVec3 offset = isPoint ? GmVec3() : GetPlaceOnLamp(lamp, m_Map.AreaSamples, i, count);
        RenderLocalLight(ball, offset, receivers, radius);
        ++m_Map.Progress[SHmsLightMapProgress::Balls].Done;
        co_await YieldWhenDue();
    }
    m_Pass = weightsOnly;
}

// Renders the light from one place on a lamp. `offset` leads from the lamp's centre to this place, along the lamp's own
// axes.
void CHmsLightMapComputation::RenderLocalLight(const SLight& light, GmVec3 offset, const GmBoxAligned& receivers,
                                               ERadius radius)
{
    constexpr float kNarrowCosine = 0.499f, kFarOutside = 0.05f;
    if (!CollectBlocksIn(light.Reach)) {
        m_Constants.SampleIndex += GetSubSampleGrid() * GetSubSampleGrid();
        return;
    }
    GmIso4 location = light.Location;
    location.Transl = offset.MultIso4(light.Location);
    const CHmsZone& zone = *m_Map.ZoneVPacker->GetZone();
    const bool weightsOnly = m_Pass & kPassWeightsOnly;
    const GmVec3 color = weightsOnly ? GmVec3{ 1, 1, 1 } : GetPassLightColor(m_Map, *light.Light, zone.LocalLightScale);
    if (light.Light->GetLightKind() == GxLight::Ball) {
        const auto& ball = static_cast<const GxLightBall&>(*light.Light);
        DrawShadow(ball, location, {}, m_Map.ShadowMap2);
        return DrawSubSamples(SHmsLightConstants::OfBall(ball, location.Transl, color, radius), location);
    }
    // The shadow is drawn into the cube ShadowMap2. If there is no such cube, if the light stands outside of the box
    // that it lights, or if its cone is narrow, the shadow is drawn into the flat `m_Shadow` instead.
    const auto& spot = static_cast<const GxLightSpot&>(*light.Light);
    const auto constants = SHmsLightConstants::OfSpot(spot, location, color, radius);
    const GmVec3 min = Max(light.Reach.Min(), receivers.Min()), max = Min(light.Reach.Max(), receivers.Max());
    const GmBoxAligned reached = { (min + max) * 0.5f, (max - min) * 0.5f };
    const float size = Length(reached.HalfDiag), distance = Length(reached.Center - location.Transl);
    const bool isOutside = distance - size > kFarOutside * size, isNarrow = constants.ConeBias > kNarrowCosine;
    const bool isCube = !isOutside && !isNarrow && m_Map.ShadowMap2;
    DrawShadow(spot, location, reached, isCube ? m_Map.ShadowMap2 : m_Shadow, !isOutside && isNarrow);
    m_Pass = (m_Pass & ~kPassCubeShadow) | PassFlag(kPassCubeShadow, isCube);
    DrawSubSamples(constants, location);
}

void CHmsLightMapComputation::RenderCoverage()
{
    m_Pass = kPassSun;
    CollectAllBlocks();
    BeginSamples(1, 1);
    m_Constants.Shadow = SHmsPassConstants::kNoShadow;
    DrawSubSamples({}, {});
}
