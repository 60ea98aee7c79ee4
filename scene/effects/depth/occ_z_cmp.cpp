/*
 * Computes an occlusion picture over the full screen from a depth bitmap and a face normal bitmap,
 * and blurs it if that is wanted. Both bitmaps come from the first two samplers of Shader, so
 * another Shader means other bitmaps. Draw relies on the order in which CreateBitmaps and
 * CreateShaders add the resources, and sets the camera's parameters and the sample points before
 * it draws.
 */
#include "scene/effects/depth/occ_z_cmp.h"

#include "core/chunk_rows.h"
#include "scene/effects/fx_nod.h"

#include <algorithm>

// Shader is set through SetPart, which rebuilds the resources, since they are taken from its
// samplers. The other members are read anew at each Draw.
MW_CLASS_TABLE(CSceneFxOccZCmp) = {
    .ClassId = 0x0A07E000,
    .Factory = MwNew<CSceneFxOccZCmp>,
    .Members = {
        FIELD(UsePointsInSphere),
        FIELD(ImageRadius, .Min = 0, .Max = 0.2),
        FIELD(BlurTexelCount),
        NODE(Shader, CPlugShaderApply, SET(SetPart<&Self::Shader>)),
        NODE(PointsInSphere, CPlugPointsInSphereOpt),
        FIELD(Blend),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Shader)},
        {0x001, kSaved, STORES(it.PointsInSphere)},
        {0x002, kSaved, STORES(it.BlurTexelCount, it.ImageRadius)},
    },
};

enum : u32 { kDepth, kFaceNormals, kToBlur };
static constexpr SFxTarget kTarget = { .Label = "FxOccZCmp OccToBlur",
                                       .NbComp = 3,
                                       .ColorDepth = CPlugBitmap::kColor32b };
static constexpr SFxPass kCopyBlur = { .Label = "CopyBlur", .Samplers = { { kToBlur, CPlugBitmapApply::Replace } } };

SHmsOcclusionParams GetFxOcclusionParams(const CHmsCamera& camera, float imageRadius)
{
    SHmsOcclusionParams result{ camera.Projection, imageRadius, {} };
    if (camera.DrawRect.GetSize().x > 0 && camera.DrawRect.GetSize().y > 0) {
        const GmRect window = camera.Projection.GetWindowAtDepth(1);
        // DrawRect may cover a part of the screen, so its window is extended to the whole: if
        // DrawRect is the left half, `whole` is twice as wide as `window`.
        const GmRect whole = GmRect(kWholeScreen).Map(GmScaleOffset2().SetFromRects(camera.DrawRect, window));
        result.View.SetPerspectiveRect(whole, camera.Projection.ZNear, camera.Projection.ZFar);
    }
    const SHmsNat2 index = camera.SubSampleIndex, grid = camera.SubSampleGrid;
    if (!camera.SubSampleEnable || grid.GetArea() == 0) return result;
    // The factors average 1 over a row of samples: with grid.x = 4, they are 0.4, 0.8, 1.2 and
    // 1.6. The horizontal offsets are then 0, 0.25, 0.5 and 0.75.
    result.ImageRadius *= float(index.x + 1) * 2 / float(grid.x + 1);
    result.Offset = { float(index.x) / float(grid.x), float(index.y) / float(grid.y) };
    return result;
}

void CSceneFxOccZCmp::CreateBitmaps()
{
    if (!Shader) return;
    const char* const labels[] = { "FxOccZCmp Z", "FxOccZCmp FaceNormalC" };
    for (u32 i = 0; i < std::size(labels); ++i) {
        const auto bitmap = i < Shader->BitmapApply.size() ? Shader->BitmapApply[i]->Bitmap : nullptr;
        if (bitmap) SetDeviceOrigin(*bitmap);
        // A missing bitmap is added as null, so that kToBlur keeps its number 2.
        AddBitmap(labels[i], bitmap);
    }
    AddBitmap(kTarget);
}

void CSceneFxOccZCmp::CreateShaders()
{
    if (Shader) AddShader(kCopyBlur);
}

void CSceneFxOccZCmp::SetSpherePoints() const
{
    const auto found = Shader->CollectPassGpuParams(CMwId("SpherePoints"));
    if (found.empty()) return;
    std::vector<GmVec4> points;
    if (UsePointsInSphere && PointsInSphere) {
        for (const GmVec3& point : PointsInSphere->FindSet(u32(found[0].size())))
            points.push_back({ point.x, point.y, point.z });
    } else {
        // Takes the corners of a cube at distance 1 from its centre, as 3 * (1 / sqrt(3))^2 = 1.
        // Corner 5, binary 101, has a negative x and z.
        const float side = 1 / std::sqrt(3.f);
        for (u32 corner = 0; corner < 8; ++corner)
            points.push_back({ corner & 1 ? -side : side, corner & 2 ? -side : side, corner & 4 ? -side : side });
    }
    SetGpuParam(*Shader, "SpherePoints", points);
}

bool CSceneFxOccZCmp::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    CPlugBitmap *const depth = GetBitmap(kDepth), *const normals = GetBitmap(kFaceNormals);
    if (!Shader || !GetShader(0) || !depth || !normals || !target.Camera) return false;
    Shader->SetBlend(Blend == Modulate ? kBlendModulate : kBlendOpaque);
    if (Blend == Modulate) {
        // The requests must come before PassInputOn, so that both bitmaps are filled together with
        // the scene's picture.
        target.BitmapRequests.push_back({ target.kFaceNormals, normals, 0 });
        target.BitmapRequests.push_back({ target.kDepth, depth, 0 });
        nod.PassInputOn(target);
    } else {
        target.BitmapRequests.push_back({ target.kDepth, depth, 0 });
        target.Content = target.kFaceNormals;
        nod.RenderInputTo(target, normals);
        target.Content = target.kColors;
    }
    target.OcclusionParams = GetFxOcclusionParams(*target.Camera, ImageRadius);
    SetSpherePoints();

    if (BlurTexelCount <= 1) {
        DrawFullScreen(target, *Shader);
        return true;
    }
    // If nothing is to be drawn, the last call is enough, as it then just creates the destination.
    if (target.AreEffectsDrawn) {
        target.DrawFullScreen(GetBitmap(kToBlur), *Shader, kDrawFlags);
        target.Blur(*GetBitmap(kToBlur), { .Radius = float(std::min(BlurTexelCount, kLargestFxBlurRadius)) });
    }
    DrawFullScreen(target, *GetShader(0));
    return true;
}
