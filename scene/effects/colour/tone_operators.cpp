/*
 * Sets up and runs the GPU passes that the tone mapping operators need before the picture itself
 * is mapped. PrepareOperator picks the work: a histogram of brightness and its running sum, a
 * blurred brightness of the surroundings, or sums from which the mean of any box can be read. The
 * passes hand results to each other through the bitmaps of kTargets, and several are reused, so
 * the order of the calls matters. Running sums alternate between two bitmaps, an old and a new
 * one, because a pass reads one while it writes the other. DrawWithHistograms runs the counting a
 * second time, on the mapped picture.
 */
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_vertexs.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/effects/colour/tone_mapping_parts.h"
#include "scene/effects/colour/tone_operator_programs.h"

#include <algorithm>

using namespace ToneMapping;

// The size of the histogram bitmaps, the number of summing passes and the scale of the bin
// positions all follow from this.
static constexpr u32 kBinCount = 512;
static constexpr auto kPoint = CPlugBitmapSampler::Point;
static constexpr u32 kModulate = CPlugBitmapApply::Modulate;

// Describes a bitmap with one float channel, whose size is that of the view divided by `divisor`.
static constexpr SFxTarget OfReals(const char* label, u32 divisor, CPlugBitmap::EColorDepth depth)
{
    return { .Label = label, .Div = divisor, .NbComp = 1, .ColorDepth = depth, .IsFloat = true };
}
// Describes a float bitmap of `count` by 1 texels, whatever the size of the view.
static constexpr SFxTarget OfBins(const char* label, u32 count, u32 componentCount = 1)
{
    return { .Label = label,
             .Mul = 0,
             .NbComp = componentCount,
             .ColorDepth = CPlugBitmap::kColor32b,
             .IsFloat = true,
             .FixedSize = { count, 1 } };
}
// The entries are reached by index, so their order must match the constants such as kLumi. The
// first four must stay together, from large to small, because BlurSurroundings steps through them
// with kLumi + i. The running sums use 32 bits: they grow with the whole picture, while a small
// box is the difference of such large numbers and would suffer from rounding.
static constexpr SFxTarget kTargets[] = {
    OfReals("ToneMapping_Lumi", 1, CPlugBitmap::kColor16b),
    OfReals("TM_LumiDown1", 2, CPlugBitmap::kColor32b),
    OfReals("TM_LumiDown2", 4, CPlugBitmap::kColor32b),
    OfReals("TM_LumiDown3", 8, CPlugBitmap::kColor32b),
    OfBins("TM_LumiMinMax", 1, 4),
    OfBins("TM_Histogram", kBinCount),
    OfBins("TM_HistogramSatDst", kBinCount),
    OfBins("TM_HistogramSatSrc", kBinCount),
    OfBins("TM_HistogramMax", 1),
    OfReals("TM_LumiScaled", 1, CPlugBitmap::kColor16b),
    OfReals("TM_LumiSatDst", 1, CPlugBitmap::kColor32b),
    OfReals("TM_LumiSatSrc", 1, CPlugBitmap::kColor32b),
    { .Label = "DbgOutputForHisto" },
};

// The order must match the pass constants, as in kTargets. Sums are read with point sampling,
// since a mix of neighbouring texels would falsify them. The three passes without a PixelProgram
// get theirs in AddOperatorShaders. GenHistogram blends additively, so that points in the same bin
// add up.
static constexpr SFxPass kPasses[] = {
    { .Label = "GetLumi", .Samplers = { { kScene } }, .PixelProgram = &kGetLumiProgram },
    { .Label = "GetLumiMinMax",
      .Samplers = { { kLumiDown } },
      .PixelProgram = &kLumiRangeProgram,
      .VertexProgram = &kLumiRangeVertexProgram },
    { .Label = "GenHistogram",
      .Samplers = { { kLumiDown }, { kLumiRange } },
      .PixelProgram = &kHistogramProgram,
      .VertexProgram = &kHistogramVertexProgram,
      .Blend = kBlendAdditive },
    { .Label = "GetHistogramMax",
      .Samplers = { { kCounts } },
      .PixelProgram = &kHistogramMaxProgram,
      .VertexProgram = &kHistogramMaxVertexProgram },
    { .Label = "HistogramSat",
      .Samplers = { { kOldCountSum, kModulate, kPoint } },
      .PixelProgram = &kHistogramSumProgram },
    { .Label = "TM_HistogramSat",
      .Samplers = { { kScene, kModulate, kPoint },
                    { kLumiRange, kModulate, kPoint },
                    { kCountSum, kModulate, kPoint } },
      .PixelProgram = &kEqualizeHistogramProgram },
    { .Label = "ShowHistogram",
      .Samplers = { { kCounts, kModulate, kPoint },
                    { kHighestCount, kModulate, kPoint },
                    { kLumiRange, kModulate, kPoint },
                    { kCountSum, kModulate, kPoint },
                    { kExposure, kModulate, kPoint } } },
    { .Label = "LocalOp", .Samplers = { { kScene, kModulate, kPoint }, { kLumiDown } } },
    { .Label = "GetLumiScaled",
      .Samplers = { { kScene }, { kExposure, kModulate, kPoint } },
      .PixelProgram = &kExposedLumiProgram },
    { .Label = "LumiScaledSat2X",
      .Samplers = { { kOldLumiSum, kModulate, kPoint } },
      .PixelProgram = &kLumiSum2Program },
    { .Label = "LumiScaledSat4X",
      .Samplers = { { kOldLumiSum, kModulate, kPoint } },
      .PixelProgram = &kLumiSum4Program },
    { .Label = "DebugLumiSat", .Samplers = { { kLumiSum, kModulate, kPoint } }, .PixelProgram = &kShowLumiProgram },
    { .Label = "TM_LocalOpSat",
      .Samplers = { { kScene, kModulate, kPoint },
                    { kExposedLumi, kModulate, kPoint },
                    { kLumiSum, kModulate, kPoint },
                    { kExposure, kModulate, kPoint } } },
};

// The weights add up to 1, so white of brightness 1 stays 1.
static constexpr GmVec4 kLumiVect{ 0.27f, 0.67f, 0.06f, 1 };

void CSceneFxToneMapping::SetOperator(EOperator value, bool showHistograms)
{
    m_Operator = value;
    m_ShowsHistograms = showHistograms;
    Rebuild();
}

void CSceneFxToneMapping::AddOperatorBitmaps() { AddBitmaps(kTargets); }

void CSceneFxToneMapping::AddOperatorShaders()
{
    // Comes first, because the rest of the method changes the shaders that are created here.
    AddShaders(kPasses);
    GetShader(kShowCountsPass)->SetPassPixelShader(0, ShowHistogramsProgram.GetOrLoad());
    GetShader(kSurroundingsPass)->SetPassPixelShader(0, SurroundingsProgram.GetOrLoad());
    GetShader(kBoxesPass)->SetPassPixelShader(0, BoxesProgram.GetOrLoad());
    // The shaders that compute sums read 0 outside of a bitmap.
    for (const u32 pass : { kCountSumPass, kLumiSum2Pass, kLumiSum4Pass })
        GetShader(pass)->BitmapApply[0]->TexAddressU = EPlugTexAddress::BorderSM3;
    // Only the brightness sums also run downwards; the histogram is a single row and is never read
    // above it.
    for (const u32 pass : { kLumiSum2Pass, kLumiSum4Pass })
        GetShader(pass)->BitmapApply[0]->TexAddressV = EPlugTexAddress::BorderSM3;
    // kLumiRangePass draws all points onto one texel. The colour channels of the texel keep the smallest brightness,
    // its alpha channel keeps the largest.
    CPlugShaderApply& range = *GetShader(kLumiRangePass);
    // Min and Max don't use the blend factors, so the additive mode only serves to turn blending
    // on.
    range.SetBlend(kBlendAdditive, EGxBlendOp::Min);
    // Without a separate alpha rule, alpha would be blended with Min too and stay at the 0 it is
    // cleared to.
    range.AlphaBlendFlags.SeparateAlphaBlend = true;
    range.AlphaBlendFlags.AlphaBlendDst = EGxBlendFactor::One;
    range.AlphaBlendFlags.AlphaBlendOp = EGxBlendOp::Max;
}

void CSceneFxToneMapping::PrepareOperator(CHmsTextureTarget& target)
{
    // Counting comes before AccumulateCounts, which starts from kCounts. When the histograms are
    // shown for another operator, the counts are made but not summed.
    if (m_Operator == Histogram || m_ShowsHistograms) CountBrightness(target, *GetBitmap(kScene), false);
    if (m_Operator == Histogram) AccumulateCounts(target);
    if (m_Operator == Surroundings) BlurSurroundings(target);
    if (m_Operator == Boxes || m_Operator == DebugBrightness) PrepareBoxSums(target);
}

// Draws one point into `bitmap` for each texel of another one, which has the size `grid`. The vertex program of the
// shader looks up the texel.
void CSceneFxToneMapping::DrawPoints(CHmsTextureTarget& target, u32 bitmap, u32 pass, SHmsNat2 grid,
                                     const GmVec4& clear)
{
    // The visual and the tree are made anew for each call; the references keep them alive until
    // the draw is done.
    const CMwNodRef<CPlugVisualVertexs> points = new CPlugVisualVertexs;
    points->SetVertexCount(grid.GetArea());
    points->AddTexCoordLayer();
    const auto places = points->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    // Goes through the grid row by row and aims at texel centres: in a grid of 4 by 2, point 5 is
    // column 1 of row 1 and gets (0.375, 0.75).
    for (u32 i = 0; i < grid.GetArea(); ++i)
        places[i] = { (float(i % grid.x) + 0.5f) / float(grid.x), (float(i / grid.x) + 0.5f) / float(grid.y) };
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(points.Get(), GetShader(pass));
    CPlugTree* const trees[] = { tree.Get() };
    // The clear colour is the value that blending starts from: 0 for counts, and 1 for the
    // smallest and 0 for the largest brightness.
    target.DrawTrees(GetBitmap(bitmap), trees, { .Flags = SHmsDrawParams::kWritesAll | 4, .ClearColor = clear });
}

// Fills kCounts with the shares of the brightnesses in `source`. It overwrites kLumi, kLumiDown
// and kLumiRange on the way and leaves the brightness pass bound to `source`.
void CSceneFxToneMapping::CountBrightness(CHmsTextureTarget& target, CPlugBitmap& source, bool isSrgb)
{
    CPlugShaderApply& getLumi = *GetShader(kGetLumiPass);
    SetGpuParam(getLumi, "LumiVect", kLumiVect);
    SetFxBitmap(getLumi, 0u, &source);
    target.DrawFullScreen(GetBitmap(kLumi), getLumi, kDrawFlags);
    target.Downsample(*GetBitmap(kLumiDown), *GetBitmap(kLumi), 2, 1);

    // One point for each texel of the half-size brightness; the lower limit of 1 keeps a tiny view
    // from giving no points and a division by 0 below.
    const SHmsNat2 size = Viewport->GetSize(), grid{ std::max(size.x / 2, 1u), std::max(size.y / 2, 1u) };
    // Must be done before the counting pass, which reads the range. An sRGB picture gets the fixed
    // range 0 to 1, stored like a measured one: smallest in the colours, largest in alpha.
    if (isSrgb)
        Viewport->ClearBitmap(*GetBitmap(kLumiRange), { 0, 0, 0, 1 }, 1);
    else
        DrawPoints(target, kLumiRange, kLumiRangePass, grid, { 1, 1, 1, 0 });
    const CPlugShaderApply& count = *GetShader(kCountPass);
    // Makes the counts add up to 1 for any view size: 1920 by 1080 gives 960*540 = 518400 points
    // of 1/518400 each.
    const float share = 1 / float(grid.GetArea());
    // Maps 0 to the left edge and 1 to 2*511/512-1, which is the start of texel 511. A plain
    // factor of 2 would put the brightest points at 512, beyond the last bin.
    SetGpuParam(count, "Bin01_ScaleTrans_Raster", { 2 * float(kBinCount - 1) / kBinCount, -1, 0, 1 });
    SetGpuParam(count, "UseLogSpace", { 1 });
    SetGpuParam(count, "Is_sRGB", { float(isSrgb) });
    SetGpuParam(count, "ValueToAdd", { share, share, share, share });
    DrawPoints(target, kCounts, kCountPass, grid, {});
}

// Adds to each count the counts of all lower brightnesses. Each pass adds the value that lies twice as far to the left
// as in the pass before.
void CSceneFxToneMapping::AccumulateCounts(CHmsTextureTarget& target)
{
    // Works on a copy, so kCounts stays intact for the histogram display.
    target.CopyBitmap(*GetBitmap(kOldCountSum), *GetBitmap(kCounts), 1);
    // The steps 1, 2, 4 up to 256 make nine passes for 512 bins. The counts 1 2 3 4 become 1 3 5 7
    // after step 1 and 1 3 6 10 after step 2.
    for (u32 step = 1; step < kBinCount; step *= 2) {
        // Makes the last result the next source. The first pass already has its source from the
        // copy, and no swap follows the last pass, so the finished sum is in kCountSum.
        if (step > 1) Viewport->SwapBitmaps(*GetBitmap(kCountSum), *GetBitmap(kOldCountSum));
        SetGpuParam(*GetShader(kCountSumPass), "TcTrans", { -float(step) / kBinCount, 0, 0, 1 });
        target.DrawFullScreen(GetBitmap(kCountSum), *GetShader(kCountSumPass), kDrawFlags);
    }
    SetGpuParam(*GetShader(kEqualizePass), "LumiVect", kLumiVect);
    // Must agree with the value in CountBrightness, or the lookup would hit the wrong bins.
    SetGpuParam(*GetShader(kEqualizePass), "UseLogSpace", { 1 });
}

// Leaves in kLumiDown the sum of three blurred levels, at a half, a quarter and an eighth of the
// size. The same radius reaches further across the picture on a smaller level, so near and far
// surroundings both count.
void CSceneFxToneMapping::BlurSurroundings(CHmsTextureTarget& target)
{
    constexpr u32 kLevelCount = 3;
    constexpr float kLeast = 0.005f, kMiddle = 0.5f, kPower = 0.25f;
    SetGpuParam(*GetShader(kGetLumiPass), "LumiVect", kLumiVect);
    // Binds the scene again, because CountBrightness may have left the mapped picture here.
    SetFxBitmap(*GetShader(kGetLumiPass), 0u, GetBitmap(kScene));
    target.DrawFullScreen(GetBitmap(kLumi), *GetShader(kGetLumiPass), kDrawFlags);
    for (u32 i = 0; i < kLevelCount; ++i) target.Downsample(*GetBitmap(kLumi + i + 1), *GetBitmap(kLumi + i), 2, 1);
    // Runs from the smallest level up, since a level must receive the coarser one before it is
    // blurred and passed on itself.
    for (u32 i = kLevelCount; i > 0; --i) {
        target.Blur(*GetBitmap(kLumi + i), { .Radius = 11, .CenterWeight = 38 });
        if (i > 1) target.AddUpsampled(*GetBitmap(kLumi + i - 1), *GetBitmap(kLumi + i), { 1, 1, 1, 1 });
    }
    // kLumiDown holds a sum of three levels, hence the division of the second value: surroundings
    // of 0.5 sum up to 1.5, and 1.5 * 1/0.5/3 is 1.
    SetGpuParam(*GetShader(kSurroundingsPass), "LumiMin_InvLumiMed_NegPower",
                { kLeast / kLevelCount, 1 / kMiddle / kLevelCount, -kPower, 1 });
}

// Gives each texel the sum of all texels above and to the left, so that four such sums give the sum of any box.
void CSceneFxToneMapping::PrepareBoxSums(CHmsTextureTarget& target)
{
    const SHmsNat2 size = Viewport->GetSize();
    const GmVec2 texel{ 1 / float(std::max(size.x, 1u)), 1 / float(std::max(size.y, 1u)) };
    SetGpuParam(*GetShader(kExposedLumiPass), "LumiVect", kLumiVect);
    target.DrawFullScreen(GetBitmap(kExposedLumi), *GetShader(kExposedLumiPass), kDrawFlags);
    target.CopyBitmap(*GetBitmap(kOldLumiSum), *GetBitmap(kExposedLumi), 1);
    // Spans both directions: the first downward pass must swap too, to go on from the finished
    // rows.
    bool isFirst = true;
    for (const bool isDown : { false, true }) {
        const u32 count = isDown ? size.y : size.x;
        // `step` is the number of texels that a sum already covers. For a width of 1920 it goes 1,
        // 4, 16, 64, 256, 1024 with passes of four, and a last pass of two reaches 2048, which
        // covers the row.
        for (u32 step = 1; step < count;) {
            const bool isFour = step * 4 <= count;
            CPlugShaderApply& sum = *GetShader(isFour ? kLumiSum4Pass : kLumiSum2Pass);
            if (!std::exchange(isFirst, false)) Viewport->SwapBitmaps(*GetBitmap(kLumiSum), *GetBitmap(kOldLumiSum));
            SetGpuParam(sum, "TcTrans", { isDown ? 0 : -float(step) * texel.x, isDown ? -float(step) * texel.y : 0 });
            target.DrawFullScreen(GetBitmap(kLumiSum), sum, kDrawFlags);
            step *= isFour ? 4 : 2;
        }
    }

    const CPlugShaderApply& mean = *GetShader(kDebugBrightnessPass);
    // A box of one texel with surface 1, which gives back the brightness from before the summing.
    SetGpuParam(mean, "BoxTcPos_BoxTcNeg", { 0, 0, -texel.x, -texel.y });
    SetGpuParam(mean, "_InvBoxSurface", { 1 });
    // How many texels the boxes reach from their centre to each side. Reach 1 gives 3 by 3 texels,
    // reach 19 gives 39 by 39.
    constexpr u32 kReaches[] = { 1, 2, 3, 5, 8, 12, 19 };
    constexpr float kEpsilon = 0.005f, kConstant = 256;
    std::vector<GmVec4> corners, surfaces, constants;
    for (const u32 reach : kReaches) {
        // A running sum includes its own texel, so the part to take away ends one texel outside of
        // the box. For reach 1 the sums are read at +1 and -2, and the surface is (1+2)*(1+2) = 9.
        const float near = float(reach), far = near + 1, surface = (near + far) * (near + far);
        corners.push_back({ near * texel.x, near * texel.y, -far * texel.x, -far * texel.y });
        surfaces.push_back({ 1 / surface });
        constants.push_back({ kConstant / surface });
    }
    // The three arrays share the order of kReaches; entry i of each belongs to the same box.
    const CPlugShaderApply& boxes = *GetShader(kBoxesPass);
    SetGpuParam(boxes, "LumiVect_Epsilon", { kLumiVect.x, kLumiVect.y, kLumiVect.z, kEpsilon });
    SetGpuParam(boxes, "BoxTcPos_BoxTcNegs", corners);
    SetGpuParam(boxes, "_InvBoxSurfaces", surfaces);
    SetGpuParam(boxes, "ConstPerBoxs", constants);
}

// Draws the mapped picture, and over it two histograms: that of the scene and that of the mapped picture.
void CSceneFxToneMapping::DrawWithHistograms(CHmsTextureTarget& target, CPlugShaderApply& shader)
{
    // Comes before the second count, which overwrites bitmaps that the operator's shader may read.
    // The picture goes to kMapped first, so that the histograms drawn later are not counted
    // themselves.
    target.DrawFullScreen(GetBitmap(kMapped), shader, kDrawFlags);
    m_DebugCopy.Draw(target, *GetBitmap(kMapped), 1, m_DebugCopy.OfSource, false);
    CPlugShaderApply& show = *GetShader(kShowCountsPass);
    if (show.Passes.empty()) return;
    for (const bool isMapped : { false, true }) {
        // The first round uses the counts of the scene that PrepareOperator has left in kCounts.
        if (isMapped) CountBrightness(target, *GetBitmap(kMapped), true);
        DrawPoints(target, kHighestCount, kHighestCountPass, { kBinCount, 1 }, {});
        SetGpuParam(show, "UseLogSpace", { 1 });
        // kCountSum is only filled for the Histogram operator.
        SetGpuParam(show, "ShowSat", { float(m_Operator == Histogram) });
        SetGpuParam(show, "Is_sRGB", { float(isMapped) });
        SetGpuParam(show, "OutRectSTy", { 4, -float(isMapped), 0, 1 });
        target.DrawFullScreen(target.CurrentEffectDestination, show, kDrawFlags);
    }
}
