// Which lights a computation has to render, from where, and how much work that is.
#include "hms/lightmap/compute/pass_shaders.h"
#include "hms/lightmap/compute/sampling.h"
#include "hms/lightmap/light_map.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap_array.h"
#include "plug/geometry/points_in_sphere_opt.h"
#include "plug/renderer.h"

// Peeling needs at least four directions in the first bounce, HDR, all its targets and a single
// tile, since surfaces may take light from anywhere in the atlas. Either of the two shadow
// abilities of the device is enough.
bool CHmsLightMap::UsePeeledIndirect() const
{
    const std::span<const u32> counts = SHmsLightMapSampling::Of(Quality).BounceDirectionCounts;
    const CPlugRenderer* const renderer = CPlugRenderer::Get();
    return !counts.empty() && counts[0] > 3 && Param.IsHdr && AreTargetsSized && !Param.AmbDirOccAsRedGreen &&
           PassBitmaps.BounceSource && PassBitmaps.PeeledLighting && ColorPeeled && TileCountX <= 1 &&
           TileCountY <= 1 && renderer &&
           renderer->GetDevice().Caps & (CPlugRenderer::kDepthShadows | CPlugRenderer::kFilteredShadows);
}

// Collects the sun and the lamps that reach the receivers, and writes the box around the receivers
// to receiverBox. On the first tile it also prepares the samples and the progress totals. Without
// a zone the box is reset and the result is empty.
CHmsLightMap::SLightDirect CHmsLightMap::PrepareLights(GmBoxAligned* receiverBox, CHmsCorpusLight::ERadius radius)
{
    constexpr u32 kDoLighting = 1, kDoSpecular = 8;
    SLightDirect direct;
    *receiverBox = {};
    CHmsZone* const zone = ZoneVPacker ? ZoneVPacker->GetZone() : nullptr;
    if (!zone) return direct;
    const auto add = [](std::vector<SLightDirect::SLight>& lights, const CHmsCorpusLight& light,
                        const GmBoxAligned& reach) {
        lights.push_back({ light.Light->GetMainGxLight(), light.Location, reach });
    };
    // Just the first directional light counts as the sun. It gets an empty reach box.
    if (const auto& suns = zone->CorpusLights[GxLight::Directional]; !suns.empty()) add(direct.Suns, *suns[0], {});

    const bool isFirstTile = TileX == 0 && TileY == 0, isAtHarmonics = ShCoefCount != 0;
    // Comes before the lamps are counted, because the steps of the balls below depend on
    // AreaSamples.
    if (isFirstTile) InitSamples(direct);
    if (isAtHarmonics) {
        // For harmonics the box comes from the list of receivers, as they do not lie in the atlas
        // that the packer knows.
        for (const auto& receiver : Receivers) receiverBox->AddBox(receiver.Box);
    } else {
        CHmsVPackerOutput lit;
        ZoneVPacker->QueryAll(lit, GetLitFilter(), receiverBox);
    }
    // This mode shows just sky and sun, so no lamps are collected.
    if (Param.AmbDirOccAsRedGreen) return direct;
    CHmsZoneVPacker::BallLights balls;
    CHmsZoneVPacker::SpotLights spots;
    // Lamps that give only specular light are asked for with the index radius alone.
    ZoneVPacker->QueryLights(balls, &spots, *receiverBox,
                             kDoLighting | (radius == CHmsCorpusLight::kIndex ? kDoSpecular : 0), radius);
    // The call to value() throws if a lamp has no influence box, so the query must return only
    // lamps that have one.
    for (const auto& ball : balls) add(direct.Balls, *ball.Corpus, ball.Corpus->GetInfluenceBox(radius).value());
    for (const auto& spot : spots) add(direct.Spots, *spot.Corpus, spot.Corpus->GetInfluenceBox(radius).value());
    // The totals below already include every tile, so they are set once. The harmonics leave them
    // alone.
    if (!isFirstTile || isAtHarmonics) return direct;

    const u32 areaCount = AreTargetsSized ? SHmsLightMapSampling::Of(Quality).AreaCount : 0;
    const u32 perSample = (ReceiversFlagged.empty() ? 1 : 2) * TileCountX * TileCountY;
    u32 ballSteps = 0, spotSteps = 0;
    // An area light takes one step per sample. With 16 samples, one area ball and two plain ones
    // make 18 steps; two receiver lists and 2 x 1 tiles turn these into 72.
    for (const auto& ball : balls)
        ballSteps += GetAreaGrid(*ball.Light, areaCount) && !AreaSamples.empty() ? u32(AreaSamples.size()) : 1;
    for (const auto& spot : spots) {
        const auto grid = GetAreaGrid(*spot.Light, areaCount);
        spotSteps += grid ? (*grid)[0] * (*grid)[1] : 1;
    }
    Progress[SHmsLightMapProgress::Balls].Total = ballSteps * perSample;
    Progress[SHmsLightMapProgress::Spots].Total = spotSteps * perSample;
    return direct;
}

// Chooses the directions and sample points for the whole computation and sets the progress totals
// that follow from them. For harmonics it renews the directions alone and keeps the rest.
void CHmsLightMap::InitSamples(const SLightDirect& direct)
{
    constexpr u32 kSavingWeight = 32, kIndirectWeight = 10;
    const SHmsLightMapSampling& sampling = SHmsLightMapSampling::Of(Quality);
    const bool isPeeled = UsePeeledIndirect(), samples = AreTargetsSized && PointsInSphere;
    const CPlugPointsInSphereOpt noPoints;
    const CPlugPointsInSphereOpt& points = samples ? *PointsInSphere : noPoints;
    // Left empty when peeling is used, since MakeBounceDirections fills the list before each
    // bounce.
    Directions = samples && !isPeeled
                     ? MakeSphereDirections(points, Param.GetAmbientSampleCount(Quality), Param.UpperHemisphereOnly)
                     : std::vector<GmVec3>();
    if (ShCoefCount != 0) return;

    SunDiscDirections.clear();
    if (!direct.Suns.empty() && AreTargetsSized && !IsOnlyIndirectDir0()) {
        const auto& [light, location, reach] = direct.Suns[0];
        SunDiscDirections =
            MakeSunDirections(points, sampling.SunCount, location,
                              static_cast<const GxLightDirectional&>(*light).EmittAngularSize, Param.SunDiscDownward);
    }
    const std::span<const GmVec3> area =
        samples && sampling.AreaCount >= 4 ? points.GetPoints(sampling.AreaCount) : std::span<const GmVec3>();
    AreaSamples.assign(area.begin(), area.end());

    using enum SHmsLightMapProgress::EStep;
    const u32 listCount = ReceiversFlagged.empty() ? 1 : 2;
    Progress[Saving] = { .Total = 1, .Weight = kSavingWeight };
    const u32 targetCount = Param.IsBump && DirTargets ? u32(DirTargets->Bitmaps.size()) : 1;
    // One step per target, and one more if there is a second list of receivers: three bump images
    // and flagged receivers give 4.
    Progress[Gutters].Total = targetCount + listCount - 1;
    u32& directional = Progress[Directional].Total;
    if (isPeeled) {
        Progress[Indirect].Weight = kIndirectWeight;
        // A second list repeats the first bounce only. Bounces of 200 and 100 points make 300
        // steps with one list and 500 with two.
        Progress[Indirect].Total = (listCount - 1) * u32(points.GetPoints(sampling.BounceDirectionCounts[0]).size());
        for (const u32 count : sampling.BounceDirectionCounts)
            Progress[Indirect].Total += u32(points.GetPoints(count).size());
    } else if (Directions.size() >= 2) {
        directional += u32(Directions.size());
    }
    // Counts at least one step per list, even when there are no sun directions.
    directional += listCount * std::max(u32(SunDiscDirections.size()), 1u);
    // Must come last, when the totals for a single tile are complete.
    for (const auto step : { Saving, Gutters, Directional, Indirect }) Progress[step].Total *= TileCountX * TileCountY;
}
