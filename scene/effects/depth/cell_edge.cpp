/*
 * Darkens the picture along edges that a loaded shader finds in the depth and normals of the
 * scene. Draw writes the edges to a bitmap of its own, blurs them into wider lines and blends
 * these over the picture. The parts depend on each other in order: without the detection shader
 * there is no bitmap, without the bitmap no blend shader, and without that Draw returns false.
 */
#include "scene/effects/depth/cell_edge.h"

#include "core/chunk_rows.h"
#include "scene/effects/fx_nod.h"

#include <algorithm>

// The chunk stores the shader only, neither of the two blur values.
MW_CLASS_TABLE(CSceneFxCellEdge) = {
    .ClassId = 0x0A084000,
    .Factory = MwNew<CSceneFxCellEdge>,
    .Members = {
        FIELD(BlurTexelCount),
        FIELD(BlurCenterOverEdges),
        NODE(ShaderEdgeDetect, CPlugShaderApply, SET(SetPart<&Self::ShaderEdgeDetect>)),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ShaderEdgeDetect)},
    },
};

static constexpr SFxTarget kEdges = { .Label = "FxCellEdge Edge", .ColorDepth = CPlugBitmap::kColor32b };
// Multiplies the picture by 1 minus the edge's alpha and adds no colour: alpha 0.25 leaves 75
// percent, alpha 1 gives black.
static constexpr SFxPass kBlendEdges = { .Label = "BlendEdges",
                                         .Samplers = { { 0, CPlugBitmapApply::Replace } },
                                         .Blend = { EGxBlendFactor::Zero, EGxBlendFactor::OneMinusSrcAlpha } };

// Zero, negative, infinite and NaN ratios become 1, which means equal weights and keeps the
// logarithm finite.
static float GetBlurRatio(float centerOverEdges)
{
    return centerOverEdges > 0 && std::isfinite(centerOverEdges) ? centerOverEdges : 1;
}

// Returns the sum of the blur's weights, divided by the middle one. If `centerOverEdges` is above 1, the weights fall
// from the middle to the ends like a bell curve.
float GetOutlineBlurGain(u32 texelCount, float centerOverEdges)
{
    const u32 count = std::clamp(texelCount, 1u, kLargestFxBlurRadius);
    // The lower limit avoids a division by 0 for a single texel, whose gain is then 1.
    const float middle = std::max(float(count - 1) / 2, 0.5f);
    // Chosen so that the end weights are 1/ratio: 5 texels and ratio 4 give about 0.25, 0.71, 1,
    // 0.71, 0.25 and a gain of 2.91.
    const float steepness = std::log(GetBlurRatio(centerOverEdges)) / (middle * middle);
    const auto weigh = [&](u32 texel) {
        const float aside = float(texel) - middle;
        return std::exp(-aside * aside * steepness);
    };
    float sum = 0;
    for (u32 i = 0; i < count; ++i) sum += weigh(i);
    return sum / weigh(count / 2);
}

static void SetEdgeConstants(const CPlugShader& shader, const GmFrustum& view, u32 height)
{
    // The limits keep the divisions by near and far valid.
    const float near = std::max(view.ZNear, 1e-3f), far = std::max(view.ZFar, near), depth = far - near;
    const GmRect farthest = view.GetWindowAtDepth(far);
    SetGpuParam(shader, "EyeToFarPlaneC_U0_V0", { farthest.XMin, farthest.YMin, far });
    SetGpuParam(shader, "FarPlaneC_U", { farthest.GetSize().x });
    SetGpuParam(shader, "FarPlaneC_V", { 0, farthest.GetSize().y });
    SetGpuParam(shader, "VCameraZ_Min_Max_MaxInv_MaxSubMin", { near, far, 1 / far, depth });
    const float pixelSlope = (view.YMax - view.YMin) / 2 / float(std::max(height, 1u));
    // The second value times z*z is the distance that one step of a 24-bit perspective depth
    // covers at distance z.
    SetGpuParam(shader, "PixelDepthToRadius_ZBiasScale", { pixelSlope, std::ldexp(depth / near / far, -24), 0, 1 });
}

void CSceneFxCellEdge::CreateBitmaps()
{
    if (ShaderEdgeDetect.GetOrLoad()) AddBitmap(kEdges);
}

void CSceneFxCellEdge::CreateShaders()
{
    if (GetBitmap(0)) AddShader(kBlendEdges);
}

bool CSceneFxCellEdge::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    CPlugShaderApply* const detect = ShaderEdgeDetect.GetOrLoad();
    if (!detect || !GetShader(0)) return false;
    // The requests are made even if AreEffectsDrawn is false, and before the input is passed on.
    RequestFxBitmap(target, target.kVertexNormals, *detect, "VertexNormalInC");
    RequestFxBitmap(target, target.kDepth, *detect, "Depth");
    nod.PassInputOn(target);
    if (target.AreEffectsDrawn) {
        SetEdgeConstants(*detect, target.Projection, Viewport->GetSize().y);
        target.DrawFullScreen(GetBitmap(0), *detect, kDrawFlags);
        // Makes up for the blur's thinning: if its weights sum to 1, a line one texel wide keeps
        // its full strength in the middle.
        const float scale = GetOutlineBlurGain(BlurTexelCount, BlurCenterOverEdges);
        target.Blur(*GetBitmap(0), { .Radius = float(std::clamp(BlurTexelCount, 1u, kLargestFxBlurRadius)),
                                     .CenterWeight = GetBlurRatio(BlurCenterOverEdges),
                                     .Scale = { scale, scale, scale, scale } });
    }
    // The picture must already be in the destination, since this blend can only darken what is
    // there.
    DrawFullScreen(target, *GetShader(0));
    return true;
}
