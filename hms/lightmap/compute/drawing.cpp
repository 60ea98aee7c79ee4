// How the passes draw: the scenery in its places of the atlas, and targets into each other.
#include "hms/item.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/lightmap/sub_sample.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/spherical_harmonics.h"

#include <algorithm>

// Collects the lit meshes and passes them, with the light and shader settings, to the renderer. A
// collecting method has to fill `m_Blocks` first, because the draws take their geometry from there
// and their settings from `m_Pass` and `m_Constants`. For one light the order is BeginSamples,
// DrawShadow and DrawSubSamples, which goes through DrawTargets to DrawBlocks for every
// sub-sample. The first draw into a target replaces what it held, and later ones add weighted
// samples to it, a state that is kept in `m_Drawn`. ResolveSamples comes last and turns the sums
// into averages.
GmScaleOffset2 CHmsLightMapComputation::GetCellOf(u32 coef)
{
    // Cells are numbered row by row. With four cells per side, for example, coefficient 6 gets the
    // scale 0.25 and the offset (0.5, 0.25).
    constexpr float kCell = 1.f / kCellsPerSide;
    return { { kCell, kCell }, { float(coef % kCellsPerSide) * kCell, float(coef / kCellsPerSide) * kCell } };
}

void CHmsLightMapComputation::CollectBlocks(const CHmsVPackerOutput& found)
{
    // The place of a block includes the current tile, so the blocks must be collected again when
    // TileX or TileY changes.
    const GmScaleOffset2 toScreen =
        GetScreenTransform(m_TileSize, { m_Map.TileCountX, m_Map.TileCountY }, { m_Map.TileX, m_Map.TileY });
    m_Blocks.clear();
    for (const auto& record : found.GetRecords()) {
        GmScaleOffset2 place = toScreen;
        // The mesh of a batch, which was merged from several surfaces, has texture coordinates of the atlas. Those of a
        // single surface are mapped into the atlas here.
        if (record.BatchEntryCountToDraw == 0) {
            const auto& constants = record.Corpus->VisCst;
            const auto own = constants ? constants->GetLightMapTransform() : std::nullopt;
            // Without a transform of its own, a single surface has no place in the atlas and is
            // left out.
            if (!own) continue;
            place.PreConcat(*own);
        }
        m_Blocks.push_back({ record.Tree, record.Location, place });
    }
}

void CHmsLightMapComputation::CollectAllBlocks()
{
    // For harmonics the meshes come from ReceiversFlagged instead of the packer. Null means that
    // no box limits them.
    if (m_Map.ShCoefCount != 0) return CollectShBlocks(nullptr);
    CHmsVPackerOutput found;
    m_Map.ZoneVPacker->QueryAll(found, GetLitFilter());
    CollectBlocks(found);
}

// Returns false if nothing lit lies in the box. The caller can then skip the light, but still has
// to advance SampleIndex by the samples it leaves out.
bool CHmsLightMapComputation::CollectBlocksIn(const GmBoxAligned& box)
{
    if (m_Map.ShCoefCount != 0) {
        CollectShBlocks(&box);
    } else {
        CHmsVPackerOutput found;
        m_Map.ZoneVPacker->QueryBox(true, found, box, GetLitFilter());
        CollectBlocks(found);
    }
    return !m_Blocks.empty();
}

// Unlike CollectBlocks, this stores places in the atlas that do not yet lead to the screen.
// PlaceShBlocks has to add that step before the blocks are drawn.
void CHmsLightMapComputation::CollectShBlocks(const GmBoxAligned* box)
{
    m_Blocks.clear();
    for (const auto& receiver : m_Map.ReceiversFlagged) {
        const auto place = receiver.Constants->GetLightMapTransform(EHmsLightMapSet::Second);
        if (!place || (box && !box->Intersects(receiver.Box))) continue;
        // One receiver can yield several blocks, one for each node that has a visual and a
        // suitable shader. They share the same place in the atlas.
        for (CPlugTree* node : receiver.Solid->GetTree()->GetHierarchy())
            if (node->Visual && node->GetShader() && node->GetShader()->VIdFlags.VIdLightGenP)
                m_Blocks.push_back({ node, node->GetLocationToAncestor().MultLeft(receiver.Corpus->Location), *place });
    }
}

// Works on a copy, so `m_Blocks` keeps its atlas places and can be placed again for the next
// coefficient or another target.
std::vector<CHmsLightMapRenderer::SBlock> CHmsLightMapComputation::PlaceShBlocks(SHmsAtlasSize target,
                                                                                 const GmScaleOffset2& cell) const
{
    const GmScaleOffset2 toScreen = GetScreenTransform(target, { 1, 1 }, { 0, 0 }, cell);
    std::vector<SBlock> placed = m_Blocks;
    for (SBlock& block : placed) block.ToTarget = GmScaleOffset2().SetConcat(block.ToTarget, toScreen);
    return placed;
}

// The result is ordered by coefficient and repeats all blocks for each: 5 blocks and 4
// coefficients give 20 entries.
std::vector<CHmsLightMapRenderer::SBlock> CHmsLightMapComputation::PlaceForAllCoefs() const
{
    std::vector<SBlock> all;
    for (u32 coef = 0; coef < m_Map.ShCoefCount; ++coef)
        std::ranges::copy(PlaceShBlocks(m_TileSize, GetCellOf(coef)), std::back_inserter(all));
    return all;
}

void CHmsLightMapComputation::DrawBlocks(CPlugBitmap& target, u32 dirTargetNumber)
{
    m_Constants.DirTargetNumber = dirTargetNumber;
    const u32 pass = m_Pass | PassFlag(kPassDirectional, dirTargetNumber != 0);
    // The shader of a surface is selected only during the draw, so the constants are set
    // beforehand on both variants and all three layers. Combinations without a shader are passed
    // over.
    const std::vector<u32> variants =
        dirTargetNumber ? std::vector<u32>{ kPassDirectional, kPassComputedNormals } : std::vector<u32>{ 0 };
    for (const u32 variant : variants)
        for (u32 layer = 0; layer < 3; ++layer)
            if (const CPlugShader* shader =
                    m_Shaders.Get((pass & ~kPassDirectional) | variant | layer << kPassLayerShift))
                m_Constants.Apply(*shader);

    SDraw draw;
    draw.Target = &target;
    draw.Pass = pass;
    draw.Blocks = m_Blocks;
    draw.SelectShader = [this, pass](const CPlugShader& surface) { return m_Shaders.GetFor(surface, pass); };
    // This call also changes `m_Drawn`, so it may run just once per draw. A second call would make
    // the first draw add to old content.
    draw.Replaces = MarkDrawnIfNotYet(target);
    draw.Weight = m_Constants.SampleWeight;
    draw.TexelOffset = m_Constants.TexelOffset;
    Check(m_Renderer->Draw(draw));
}

// Gives a target that no light has reached a defined content. It also counts as drawn from then
// on, so later draws add to the cleared target.
void CHmsLightMapComputation::ClearUnlessDrawn(CPlugBitmap& target)
{
    if (MarkDrawnIfNotYet(target)) Check(m_Renderer->Clear(target, {}));
}

void CHmsLightMapComputation::DrawTargets()
{
    if (m_Targets.empty()) return;
    if (m_Map.ShCoefCount == 0) {
        // A lone target gets the number 0, which means no directional pass. Three targets get 1, 2
        // and 3.
        for (u32 i = 0; i < m_Targets.size(); ++i) DrawBlocks(*m_Targets[i], m_Targets.size() > 1 ? i + 1 : 0);
        return;
    }
    for (u32 coef = 0; coef < m_Map.ShCoefCount; ++coef) {
        m_Constants.ShCoefIndex = coef;
        m_Constants.AccumGrid = GetCellOf(coef);
        // The placed blocks last for one coefficient only. Without the return to the atlas places,
        // the next cell's transform would be applied on top of this one.
        const CScopedValue placed(m_Blocks, PlaceShBlocks(m_TileSize, m_Constants.AccumGrid));
        // The index takes six bits, and the old one is cleared first. Otherwise 2 after 1 would
        // read as 3.
        m_Pass = (m_Pass & ~(63u << kPassCoefShift)) | coef << kPassCoefShift;
        DrawBlocks(*m_Targets[0], 0);
    }
    m_Pass &= ~(63u << kPassCoefShift);
}

void CHmsLightMapComputation::DrawImage(CPlugBitmap& target, const BitmapRef& source, EHmsImageProgram program,
                                        u32 channels)
{
    // The shader is made at the first use and kept under its program and source, so repeated draws
    // share it.
    CMwNodRef<CPlugShaderApply>& shader = m_ImageShaders[{ program, source.Get() }];
    if (!shader) {
        const bool sumsDirections = program == EHmsImageProgram::SumDirections;
        shader =
            MakeImageShader(program, sumsDirections ? std::span<const BitmapRef>(m_Targets) : std::span(&source, 1),
                            m_Map.Param.BumpNorm != 0);
    }
    SDraw draw;
    draw.Target = &target;
    draw.Source = CHmsLightMapRenderer::ESource::Image;
    draw.QuadShaders = { shader.Get() };
    draw.Replaces = MarkDrawnIfNotYet(target);
    draw.Channels = channels;
    Check(m_Renderer->Draw(draw));
}

void CHmsLightMapComputation::DrawHarmonics(const BitmapRef& target, bool isForProbes)
{
    constexpr u32 kSunInAlpha = 256;
    if (!target || m_Map.ShCoefCount != 0) return;
    SDraw draw;
    draw.Target = target.Get();
    draw.Source = CHmsLightMapRenderer::ESource::Harmonics;
    draw.Pass = m_Pass;
    draw.Replaces = MarkDrawnIfNotYet(*target);
    draw.Weight = m_Constants.SampleWeight;
    const bool isIndirect = (m_Pass & kPassKindMask) == kPassIndirect || isForProbes;
    const bool isSunAlone =
        m_Map.Param.IsSpriteLDirInAlpha && m_Constants.Light.Kind == SHmsLightConstants::Directional;
    for (u32 coef = 0; coef < (isSunAlone ? 1 : kCoefCount); ++coef) {
        CPlugShader* const shader = m_Shaders.GetForCoef(isIndirect, isSunAlone ? kSunInAlpha : coef);
        // ShCoefCount is 0 here outside of this scope, and DrawTargets relies on the map's own
        // count, so both values are lent to the shader only while it is applied.
        const CScopedValue count(m_Constants.ShCoefCount, kCoefCount), index(m_Constants.ShCoefIndex, coef);
        if (shader) m_Constants.Apply(*shader);
        // A missing shader is stored too, so that the position in QuadShaders stays equal to the
        // coefficient.
        draw.QuadShaders.push_back(shader);
    }
    Check(m_Renderer->Draw(draw));
}

void CHmsLightMapComputation::DrawSkyOfSprites(CPlugBitmap& target)
{
    CPlugSphericalHarmonics sky;
    // On failure the target is not yet marked as drawn, so ClearUnlessDrawn can still clear it.
    if (!Check(m_Renderer->ComputeSkyHarmonics(sky))) return;
    SDraw draw;
    draw.Target = &target;
    draw.Source = CHmsLightMapRenderer::ESource::Harmonics;
    draw.Replaces = MarkDrawnIfNotYet(target);
    // The smaller count keeps the loop within the sky's coefficients: 3 bands hold 9 of them.
    for (u32 coef = 0; coef < std::min(kCoefCount, sky.BandCount * sky.BandCount); ++coef)
        draw.QuadColors.push_back({ sky.GetChannel(0)[coef], sky.GetChannel(1)[coef], sky.GetChannel(2)[coef] });
    Check(m_Renderer->Draw(draw));
}

void CHmsLightMapComputation::DrawShadow(const GxLight& light, const GmIso4& location, const GmBoxAligned& receivers,
                                         const BitmapRef& target, bool isClippedToReceivers)
{
    // Set before anything can fail, so that a light without a shadow map is drawn unshadowed and
    // not with the matrix of the previous light.
    m_Constants.Shadow = SHmsPassConstants::kNoShadow;
    if (!m_Map.AreTargetsSized || !target) return;
    if (Check(m_Renderer->DrawShadow({ .Target = target.Get(),
                                       .Light = &light,
                                       .Location = location,
                                       .Receivers = receivers,
                                       .LodBias = m_ShadowSharpeningLodBias,
                                       .IsClippedToReceivers = isClippedToReceivers })))
        m_Constants.Shadow = m_Renderer->GetShadowMatrix();
}

void CHmsLightMapComputation::BeginSamples(u32 samplesPerLight, float sumOfSampleWeights)
{
    m_SampleCount = GetSubSampleGrid() * GetSubSampleGrid() * std::max(samplesPerLight, 1u);
    m_Constants.SampleIndex = 0;
    // With a grid of 2, 8 places and a sum of 1, there are 32 samples that weigh 1/32 each.
    m_Constants.SampleWeight = sumOfSampleWeights / float(m_SampleCount);
    m_ShadowSharpeningLodBias = GetShadowSharpeningLodBias(samplesPerLight);
}

void CHmsLightMapComputation::SetTexelOffset(std::array<u32, 2> subSample)
{
    const u32 grid = GetSubSampleGrid();
    const GmVec2 offset = grid > 1 ? SubSampleOffsetRotated(subSample, { grid, grid }) : GmVec2();
    // The screen is 2 units wide, from -1 to 1. Half a texel in a tile of 1024 texels is thus 2 *
    // 0.5 / 1024, or about 0.001.
    m_Constants.TexelOffset = { 2 * offset.x / float(m_TileSize.Width), 2 * offset.y / float(m_TileSize.Height) };
}

// Each texel is made of one or several samples, which lie a little beside each other.
void CHmsLightMapComputation::DrawSubSamples(const SHmsLightConstants& light, const GmMat3& frame)
{
    const u32 grid = GetSubSampleGrid();
    m_Constants.Light = light;
    for (u32 y = 0; y < grid; ++y)
        for (u32 x = 0; x < grid; ++x) {
            SetTexelOffset({ x, y });
            DrawTargets();
            const auto [shift, direction] = m_SpriteJitter.Get(m_Constants.SampleIndex, m_SampleCount);
            // For a directional light the jitter is given along the light's axes and has to be
            // turned into the world by `frame`.
            const bool turns = light.Kind == SHmsLightConstants::Directional;
            m_Constants.SpriteOffset = turns ? GmVec3(shift).MultMat3(frame) : shift;
            m_Constants.SpriteDirection = turns ? GmVec3(direction).MultMat3(frame) : direction;
            if (m_Map.Param.AllocT3Sprite) DrawHarmonics(m_Map.PassBitmaps.Sprite);
            // The index runs on through all places of a light until BeginSamples resets it, so
            // each sample gets its own jitter.
            ++m_Constants.SampleIndex;
        }
    // Draws that follow without sub-samples must not be shifted.
    m_Constants.TexelOffset = {};
}

// Divides the sum of the samples by the share of the texel that was covered.
void CHmsLightMapComputation::ResolveSamples()
{
    if (GetSubSampleGrid() < 2) return;
    for (const BitmapRef& target : m_Targets) {
        // One helper target serves all targets in turn. Forgetting that it was drawn makes the
        // next image replace the previous one instead of adding to it.
        m_Drawn.erase(m_ResolvedTarget.Get());
        DrawImage(*m_ResolvedTarget, target, EHmsImageProgram::Normalise);
        Check(m_Renderer->Copy(*target, *m_ResolvedTarget));
    }
}
