/*
 * Finds edges from normals and depth, widens them in repeated passes and blends the result with
 * the picture. CreateBitmaps must run before CreateShaders, which adds the blending pass only if
 * the edge bitmap exists. Draw requests its bitmaps before the input is rendered, because they are
 * filled along with the scene.
 */
#include "scene/effects/depth/edge_blender.h"

#include "core/chunk_rows.h"
#include "scene/effects/fx_nod.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneFxEdgeBlender) = {
    .ClassId = 0x0A07D000,
    .Factory = MwNew<CSceneFxEdgeBlender>,
    .Members = {
        FIELD(EdgeDotMax, .Min = 0, .Max = 1),
        FIELD(EdgeDepthMax),
        FIELD(GutterPassCount),
        FIELD(GutterWeight, .Min = 0, .Max = 1),
        NODE(ShaderEdgeDetect, CPlugShaderApply, SET(SetPart<&Self::ShaderEdgeDetect>)),
        NODE(ShaderEdgeGutter, CPlugShaderApply),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ShaderEdgeDetect.ArchiveNod(archive); it.ShaderEdgeGutter.ArchiveNod(archive))},
        {0x001, kSaved, STORES(it.EdgeDotMax, it.EdgeDepthMax, it.GutterWeight, it.GutterPassCount)},
        {0x002, kSaved, STORES(it.ShaderEdgeDetect, it.ShaderEdgeGutter)},
    },
};
// clang-format on

enum : u32 { kEdges, kWider, kScene };
// Both targets have the same format because Draw swaps them after each widening pass.
static constexpr SFxTarget kTargets[] = {
    { .Label = "FxEdgeBlender Edge", .ColorDepth = CPlugBitmap::kColor32b },
    { .Label = "FxEdgeBlender Temp", .ColorDepth = CPlugBitmap::kColor32b },
};
static constexpr SFxPass kBlendEdges = { .Label = "BlendEdges",
                                         .Samplers = { { kScene, CPlugBitmapApply::Replace }, { kEdges, 4 } } };

void CSceneFxEdgeBlender::CreateBitmaps()
{
    // Without this shader nothing is created, so CreateShaders adds no pass and Draw returns
    // false.
    if (!ShaderEdgeDetect.GetOrLoad()) return;
    AddBitmaps(kTargets);
    AddBitmap("Scene", GetSceneBitmap(0));
}

void CSceneFxEdgeBlender::CreateShaders()
{
    if (GetBitmap(kEdges)) AddShader(kBlendEdges);
}

bool CSceneFxEdgeBlender::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    CPlugShaderApply *const detect = ShaderEdgeDetect.GetOrLoad(), *const gutter = ShaderEdgeGutter.GetOrLoad();
    if (!detect || !GetShader(0)) return false;
    // The normals are accepted under either sampler name. Depth is requested only if one of the
    // two was found.
    if (RequestFxBitmap(target, target.kVertexNormals, *detect, "VertexNormalInC") ||
        RequestFxBitmap(target, target.kVertexNormals, *detect, "FaceNormalInC"))
        RequestFxBitmap(target, target.kDepth, *detect, "Depth");
    nod.RenderInput(target);

    if (target.AreEffectsDrawn) {
        // The limit is given as a distance and sent as a share of the far distance: 1 at a far
        // plane of 500 gives 0.002.
        const float depth = EdgeDepthMax / std::max(target.Projection.ZFar, 1e-3f);
        SetGpuParam(*detect, "Edge_DotMax_DepthMax", { EdgeDotMax, depth, 0, 1 });
        SetFxBitmap(*detect, "Color", nod.GetInputBitmap(target));
        target.DrawFullScreen(GetBitmap(kEdges), *detect, kDrawFlags);
        constexpr u32 kMaxPasses = 64;
        // Without the second shader there are no passes, and the edges stay as they were found.
        // The limit keeps a huge count from a file from stalling the picture.
        for (u32 i = gutter ? std::min(GutterPassCount, kMaxPasses) : 0; i > 0; --i) {
            SetGpuParam(*gutter, "EdgeDepthMax", { depth, 0, 0, 1 });
            SetGpuParam(*gutter, "GutterWeight", { GutterWeight, 0, 0, 1 });
            SetFxBitmap(*gutter, "Color", GetBitmap(kEdges));
            target.DrawFullScreen(GetBitmap(kWider), *gutter, kDrawFlags);
            // A shader cannot well read the bitmap it draws to, so the result goes to kWider and
            // the swap makes it the input of the next pass.
            Viewport->SwapBitmaps(*GetBitmap(kEdges), *GetBitmap(kWider));
        }
    }
    SetFxBitmap(*GetShader(0), 0u, nod.GetInputBitmap(target));
    DrawFullScreen(target, *GetShader(0));
    return true;
}
