// The light that surfaces reflect, and the light of the sky behind them. From each direction the scenery is peeled,
// layer by layer, to find out which surface lights which.
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/lightmap/image_math.h"
#include "hms/lightmap/mood.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/points_in_sphere_opt.h"

namespace {

// Side of the shadow map and of both peeling targets. They must agree, as each layer's depth is
// copied from one to the other.
constexpr u32 kShadowSize = 2048;

// The directions in drawing order, each with the number of the place that it samples within a texel.
struct SOrder {
    // Spreads the directions over grid * grid columns and lists them column by column. All
    // directions of a column share one place within the texel, so every place gets directions of
    // its own column. Cells beyond RowsInColumn are not read, since the last rows need not be
    // full.
    SOrder(std::span<const GmVec3> directions, u32 grid)
    {
        SPointColumns columns;
        columns.Build(directions, grid * grid);
        for (u32 column = 0; column < columns.ColumnCount; ++column)
            for (u32 row = 0; row < columns.RowsInColumn(column); ++row)
                Steps.emplace_back(directions[columns.Grid[row * columns.ColumnCount + column]], column);
    }
    std::vector<std::pair<GmVec3, u32>> Steps;
};

} // namespace

// Keeps the running sums in images in main memory, while the targets hold just the latest bounce.
// Each round turns the latest light into a source, renders the dome from it and adds the result to
// the sums. The direct light must already be in m_Targets at the start, because the sums begin
// with it.
CMwRoutine CHmsLightMapComputation::RenderLightIndirectBounces(SLightDirect direct, GmBoxAligned receivers)
{
    constexpr float kNoLight = 0.01f;
    GxLight::SFlags noLighting = m_Sky ? m_Sky->Flags : GxLight::SFlags();
    noLighting.DoLighting = false;
    // Gives the scoped value something to refer to when there is no sky. It is declared before
    // skyIsOff and so outlives it.
    GxLight::SFlags noSky;
    const CScopedValue skyIsOff(m_Sky ? m_Sky->Flags : noSky, noLighting);

    CHmsLightMapParam& param = m_Map.Param;
    const BitmapRef sprites = param.AllocT3Sprite ? m_Map.PassBitmaps.Sprite : nullptr;
    const float scale = param.Mood ? param.Mood->BounceScale : 1;
    const bool isSunIndirect = m_Map.IsOnlyIndirectDir0() && !direct.Suns.empty();
    for (const BitmapRef& target : m_Targets) m_TargetImages.push_back(ReadBack(*target));
    if (sprites) m_SpriteImage = ReadBack(*sprites);
    co_await YieldWhenDue();
    // Number 0 stands for the direct light alone; the loop below saves bounce n under number n,
    // counted from 1.
    if (m_Map.SavesEachBounce) m_Map.SaveLightAfterBounces(0, m_TargetImages, m_SpriteImage.Get());

    SetUpPeeling();
    SetUpTarget(m_Map.PassBitmaps.BounceSource, m_TileSize, { .IsFloat = true });
    SetUpTarget(m_Map.PassBitmaps.PeeledLighting, m_TileSize, { .IsFloat = true });
    if (sprites) {
        const SPlugImgLayout& layout = sprites->Image->Layout();
        SetUpTarget(m_SpriteBounce, { layout.Width, layout.Height }, { .IsFloat = true });
        SetUpTarget(m_Map.PassBitmaps.SpritePeel, param.AllocT3Sprite->Size, { .IsFloat = true });
    }
    if (m_Map.ProbeInput) {
        const SPlugImgLayout& probes = m_Map.ProbeInput->Image->Layout();
        // Three times the probe image on each side leaves room for nine coefficients: 32 x 16
        // texels become 96 x 48.
        SetUpTarget(m_ProbeBounce, { 3 * probes.Width, 3 * probes.Height }, { .IsFloat = true });
    }

    const std::span<const u32> counts = SHmsLightMapSampling::Of(m_Map.Quality).BounceDirectionCounts;
    for (m_BounceIndex = 0; m_BounceIndex < counts.size(); ++m_BounceIndex) {
        MakeBounceDirections(counts[m_BounceIndex]);
        if (m_Request.StepText) {
            const CFastStringInt progress = FromUtf8(Format("%u/%u", m_BounceIndex + 1, u32(counts.size())));
            *m_Request.StepText = FormatArgs(CClassicI18n::s_Instance.Translate(u"Lighting bounce %1"), { progress });
        }
        co_await YieldWhenDue();
        // Must come before the dome, which draws over the same targets. What is added to the
        // source below lights the next bounce without entering the sums in m_TargetImages
        // directly.
        CopyLatestLightToBounceSource();
        if (m_BounceIndex == 0 && isSunIndirect) {
            co_await RenderLightDir0ToBitmap(direct.Suns[0], receivers, m_Map.LightMap);
            DrawImage(*m_Map.PassBitmaps.BounceSource, m_Map.LightMap, EHmsImageProgram::Normalise);
            if (sprites) m_SpriteImage = ReadBack(*sprites);
        }
        if (m_EmittedLight) DrawImage(*m_Map.PassBitmaps.BounceSource, m_EmittedLight, EHmsImageProgram::Copy);
        // The gutters are filled last, when the source has all its light, so that texels at the
        // edge of a block carry the same light as the block.
        FillGutter(*m_Map.PassBitmaps.BounceSource);
        co_await YieldWhenDue();

        co_await RenderLightIndirectDome(receivers);
        for (size_t i = 0; i < m_Targets.size(); ++i) {
            const ImageRef bounce = ReadBack(*m_Targets[i]);
            // Alpha stays 0 if either image is missing, so a bounce without a sum to join counts
            // as one without light in the check below.
            const float alpha = bounce && m_TargetImages[i] ? AddBounce(*m_TargetImages[i], *bounce, { scale, 1 }) : 0;
            // Written as a negation so that a NaN also counts as a failure; alpha < kNoLight would
            // let it pass. Just the first bounce is judged, since later ones may well be dark.
            if (m_BounceIndex == 0 && bounce && !(alpha >= kNoLight)) {
                // Once this is not zero, RenderLightIndirectPeel offers to yield after each layer
                // and not just after each direction.
                ++m_Map.YieldOnTimeOut.RenderErrorCount;
                ++Errors.BounceFailCount;
            }
            co_await YieldWhenDue();
        }
        AddBounceToSum(m_SpriteBounce, m_SpriteImage, scale);
        AddBounceToSum(m_ProbeBounce, m_ProbeImage, scale);
        if (m_Map.SavesEachBounce) m_Map.SaveLightAfterBounces(m_BounceIndex + 1, m_TargetImages, m_SpriteImage.Get());
        co_await YieldWhenDue();
    }
    // During the loop the sprite sum lives in main memory alone, so it has to go back to the
    // bitmap before the image is dropped.
    if (sprites && m_SpriteImage) Check(m_Renderer->WriteBack(*sprites, *m_SpriteImage));
    if (m_ProbeImage) m_Map.ZoneVPacker->GetZone()->GetLightProbePartition().SetShOrder(3);
    m_SpriteImage = m_ProbeImage = nullptr;
}

// m_PeelDepth keeps the depth of the former layer and m_Shadow receives that of the current one.
// ColorPeeled takes the colour drawn along with it, as floats.
void CHmsLightMapComputation::SetUpPeeling()
{
    SetUpShadows(kShadowSize);
    m_PeelDepth = m_Map.ExtraTarget;
    SetUpTarget(m_PeelDepth, { kShadowSize, kShadowSize });
    SetUpTarget(m_Map.ColorPeeled, { kShadowSize, kShadowSize }, { .IsFloat = true });
}

void CHmsLightMapComputation::MakeBounceDirections(u32 count)
{
    // Without a set of points the former directions stay in place.
    if (m_Map.PointsInSphere) m_Map.Directions = MakeSphereDirections(*m_Map.PointsInSphere, count, false);
}

// Puts the direct light, or that of the last bounce, into one target, from which the next bounce takes its light.
void CHmsLightMapComputation::CopyLatestLightToBounceSource()
{
    CPlugBitmap& source = *m_Map.PassBitmaps.BounceSource;
    // Forgetting that the source was drawn makes the new light replace that of the former bounce.
    m_Drawn.erase(&source);
    // With several targets, each holds the light for one direction of the surface, and the source
    // needs a single value per texel, so they are summed.
    if (m_Targets.size() > 1) return DrawImage(source, m_Targets[0], EHmsImageProgram::SumDirections);
    Check(m_Renderer->Copy(source, *m_Targets[0]));
    // The plain copy bypasses DrawImage, so the mark is set here; the draws that follow would
    // otherwise take the source for empty.
    MarkDrawnIfNotYet(source);
}

// The first bounce, once scaled, becomes the sum itself, and later ones are added to it. With a
// scale of 0.5, bounces of 0.8 and 0.2 give 0.4 and then 0.5. A missing target or a failed read
// leaves the sum as it was.
void CHmsLightMapComputation::AddBounceToSum(const BitmapRef& target, ImageRef& sum, float scale)
{
    const ImageRef bounce = target ? ReadBack(*target) : nullptr;
    if (!bounce) return;
    if (sum) return AddScaled(*sum, *bounce, scale);
    ScaleImage(*bounce, scale);
    sum = bounce;
}

// Averages over the directions in m_Map.Directions. For each one, the peeling first finds the
// light that arrives from there, and then the targets, sprites and probes add their share of it.
CMwRoutine CHmsLightMapComputation::RenderLightIndirectDome(GmBoxAligned receivers)
{
    float noSky = 0;
    const CScopedValue noSpecular(m_Sky ? m_Sky->SpecularIntens : noSky, 0.f);
    const u32 grid = GetSubSampleGrid();
    const bool isAtHarmonics = m_Map.ShCoefCount != 0;
    // A copy, so the list cannot change under the loop while the routine is suspended.
    const std::vector<GmVec3> directions = m_Map.Directions;
    if (directions.empty()) co_return;
    CollectAllBlocks();
    BeginSamples(1, 1);
    // Without these marks the first direction starts the targets afresh, and the others add to it.
    for (const BitmapRef& target : m_Targets) m_Drawn.erase(target.Get());
    for (const BitmapRef& target : { m_SpriteBounce, m_ProbeBounce }) m_Drawn.erase(target.Get());
    const SOrder order(directions, grid);
    for (const auto& [direction, column] : order.Steps) {
        co_await YieldWhenDue();
        // With a grid of 4, column 6 gives the offset (2, 1).
        SetTexelOffset({ column % grid, column / grid });
        m_Constants.PeelDirection = direction;
        co_await RenderLightIndirectPeel(direction, receivers);

        // Pass and weight are set anew for each direction, because the peeling has changed both.
        // With 200 directions each counts for 0.005.
        m_Pass = isAtHarmonics ? kPassShIndirect : kPassIndirect;
        m_Constants.SampleWeight = 1 / float(directions.size());
        DrawTargets();
        if (!isAtHarmonics) {
            DrawHarmonics(m_SpriteBounce);
            DrawHarmonics(m_ProbeBounce, true);
        }
        ++m_Map.Progress[SHmsLightMapProgress::Indirect].Done;
    }
    m_Constants.TexelOffset = {};
    ResolveSamples();
}

// Goes through the scenery along one direction, a layer per round. Each round first draws the
// receivers into PeeledLighting, then peels the next layer, using the depth of the one before. It
// stops at 20 layers or when too few texels remain visible.
CMwRoutine CHmsLightMapComputation::RenderLightIndirectPeel(GmVec3 direction, GmBoxAligned receivers)
{
    // The limit kFewest is 2048 * 2048 / 1000 = 4194 texels; a layer with less than that is not
    // worth another round.
    constexpr u32 kMaxLayers = 20, kLayersPerAnswer = 3, kFewest = kShadowSize * kShadowSize / 1000;
    const CMwNodRef<GxLightDirectional> light = new GxLightDirectional;
    light->EmittAngularSize = 360;
    GmIso4 location;
    location.SetFromDir(direction);
    Check(m_Renderer->Clear(*m_PeelDepth, { 1, 0, 0, 1 }));
    m_Pass = kPassPeel;
    m_Constants.SampleWeight = 1;
    // Erased once, before the loop, so that all layers of this direction gather in the same
    // targets.
    m_Drawn.erase(m_Map.PassBitmaps.PeeledLighting.Get());
    m_Drawn.erase(m_Map.PassBitmaps.SpritePeel.Get());
    const CHmsLightMapMood* const mood = m_Map.Param.Mood.Get();
    // Held outside the condition so that the blocks of the harmonics atlas stay in m_Blocks for
    // the whole loop. The former blocks return when the routine ends.
    std::optional<CScopedValue<std::vector<SBlock>>> placed;
    if (m_Map.ShCoefCount != 0) placed.emplace(m_Blocks, PlaceShBlocks(m_Constants.ShAtlas));
    for (u32 layer = 0; layer < kMaxLayers; ++layer) {
        DrawBlocks(*m_Map.PassBitmaps.PeeledLighting, 0);
        if (m_Map.Param.AllocT3Sprite) DrawHarmonics(m_Map.PassBitmaps.SpritePeel);
        // SkyFactor is 0 after the first bounce, so the light of the sky enters once and later
        // bounces carry just reflected light.
        Check(m_Renderer->DrawShadow(
            { .Target = m_Shadow.Get(),
              .Light = light.Get(),
              .Location = location,
              .Receivers = receivers,
              .Peel = CHmsLightMapRenderer::SPeel{ .Layer = layer,
                                                   .FormerDepth = m_PeelDepth.Get(),
                                                   .ColorTarget = m_Map.ColorPeeled.Get(),
                                                   .SkyFactor = m_BounceIndex == 0 && mood ? mood->PeelValue : 0,
                                                   .PeelContextFlag = m_Map.Param.PeelContextFlag,
                                                   .IsPeelSwitchOn =
                                                       m_Map.Param.IndirectPeelFlag && mood && mood->PeelSwitch } }));
        if (m_Map.YieldOnTimeOut.RenderErrorCount != 0) co_await YieldWhenDue();
        // The argument is true for layers 2, 5, 8 and so on, every third one.
        const std::optional<u32> visible = m_Renderer->CountVisibleTexels((layer + 1) % kLayersPerAnswer == 0);
        // No answer is not the same as no texels: without a count the loop goes on.
        if (visible && *visible < kFewest) break;
        if (!visible && !m_Renderer->CanDraw()) Check(false);
        // The next layer needs this depth to find what lies behind it. After the last layer
        // nothing would read the copy.
        if (layer + 1 < kMaxLayers) Check(m_Renderer->Copy(*m_PeelDepth, *m_Shadow));
    }
}

// Draws the light that the scenery gives off by itself.
void CHmsLightMapComputation::RenderEmittedLight()
{
    // Renders through m_Targets[0] and keeps the result in m_EmittedLight, which the bounces then
    // use as a source.
    m_Pass = kPassAmbient;
    BeginSamples(1, 1);
    DrawSubSamples({}, {});
    SetUpTarget(m_EmittedLight, m_TileSize);
    m_Drawn.erase(m_EmittedLight.Get());
    DrawImage(*m_EmittedLight, m_Targets[0], EHmsImageProgram::Normalise);
    // Drops the mark of m_Targets[0] too, so the next pass starts it afresh and the emitted light
    // does not mix with the direct light.
    m_Drawn.clear();
}
