/*
 * Blurs the picture according to depth, in one of two ways chosen by m_Level. CreateBitmaps and
 * CreateShaders build the parts for the current level, and a change of level builds them anew. For
 * each picture, Draw lets one of the two Prepare functions obtain the input and set the shader
 * constants, then draws shader 0 over the full screen. Both take the lens from GetLens, which uses
 * the camera's values until SetLens replaces them.
 */
#include "scene/effects/depth/depth_of_field.h"

#include "core/chunk_rows.h"
#include "plug/shading/device_level.h"
#include "scene/effects/fx_nod.h"
#include "system/machine/graphics_adapter.h"

#include <algorithm>

// The order of the fields is the file format. The nameless float in chunk 0x005 holds the place of
// an unused value; without it the level would be read four bytes too early.
MW_CLASS_TABLE(CSceneFxDepthOfField) = {
    .ClassId = 0x0A077000,
    .Factory = MwNew<CSceneFxDepthOfField>,
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kReadOnly},
        {0x004, kSaved, STORES(it.Programs[SceneAlone])},
        {0x005, kSaved, STORES(it.m_Lens.FocusZ, it.m_BlurAmount, float(), it.m_Level)},
        {0x006, kSaved, STORES(it.DepthBitmap, it.Programs[AfterOtherEffects])},
    },
};

// These are positions in the list of bitmaps, so CreateBitmaps must add them in this order. For
// AfterOtherEffects, kBlur is the depth bitmap.
enum : u32 { kScene, kBlur };
static constexpr SFxTarget kTargets[] = {
    { .Label = "FxDOF RGBA", .ColorDepth = CPlugBitmap::kColor32b },
    { .Label = "FxDOF DepthBlur", .NbComp = 2, .ColorDepth = CPlugBitmap::kColor32b },
};
static constexpr SFxPass kPass = { .Label = "DepthOfField",
                                   .Samplers = { { kScene },
                                                 { kBlur, CPlugBitmapApply::Modulate, CPlugBitmapSampler::Point } } };

// The points lie irregularly inside a circle of radius 1. With a scale of { 0.3, 0.4 } the first
// becomes about { -0.098, -0.162 }; z and w stay 0.
std::array<GmVec4, 12> GetFxBlurTaps(GmVec2 scale)
{
    std::array<GmVec4, 12> taps = { {
        { -0.326212f, -0.405805f },
        { -0.840144f, -0.07358f },
        { -0.695914f, 0.457137f },
        { -0.203345f, 0.620716f },
        { 0.96234f, -0.194983f },
        { 0.473434f, -0.480026f },
        { 0.519456f, 0.767022f },
        { 0.185461f, -0.893124f },
        { 0.507431f, 0.064425f },
        { 0.89642f, 0.412458f },
        { -0.32194f, -0.932615f },
        { -0.791559f, -0.597705f },
    } };
    for (GmVec4& tap : taps) tap = { tap.x * scale.x, tap.y * scale.y };
    return taps;
}

std::span<const u32> CSceneFxDepthOfField::GetLeastDeviceLevels() const
{
    static constexpr u32 kLevels[] = { 512, 512 };
    return kLevels;
}

void CSceneFxDepthOfField::SetLens(float focusZ, float size)
{
    m_Lens = { focusZ, size };
    m_UsesCamera = false;
}

void CSceneFxDepthOfField::OnActiveChanged(bool isActive)
{
    if (!isActive) m_UsesCamera = true;
}

// The other effect must be of this same class, as the cast does not check it. Its lens matters
// only if it was set by SetLens, because GetLens otherwise reads the camera.
void CSceneFxDepthOfField::CopySettingsFrom(const CSceneFx& other)
{
    const auto& first = static_cast<const CSceneFxDepthOfField&>(other);
    m_UsesCamera = first.m_UsesCamera;
    if (!m_UsesCamera) m_Lens = first.m_Lens;
}

bool CSceneFxDepthOfField::CanBeActive() const
{
    if (!CSceneFxCompo::CanBeActive() || !ArePostEffectsEnabled()) return false;
    if (m_Level == SceneAlone && (SPlugDeviceLevel::GetCurrent().Major < 3 || !Programs[SceneAlone])) return false;
    return GraphicsAdapter.VideoMemoryMB >= 300;
}

void CSceneFxDepthOfField::CreateBitmaps()
{
    if (m_Level == SceneAlone) return AddBitmaps(kTargets);
    AddBitmap("Scene", GetSceneBitmap(0));
    // The depth may be missing, which is why PrepareBlurAfterOtherEffects tests the bitmap before
    // requesting it.
    CPlugBitmap* const depth = DepthBitmap.GetOrLoad();
    if (depth) SetDeviceOrigin(*depth);
    AddBitmap("Depth", depth);
}

void CSceneFxDepthOfField::CreateShaders()
{
    // The level can come from a file, so it is compared before it indexes the array. Without a
    // program no shader is added, and Draw then returns false.
    CPlugFilePHlsl* const program = m_Level <= AfterOtherEffects ? Programs[m_Level].GetOrLoad() : nullptr;
    if (program) AddShader(kPass).SetPassPixelShader(0, program);
}

CSceneFxDepthOfField::SLens CSceneFxDepthOfField::GetLens(const CHmsTextureTarget& target) const
{
    SLens lens = m_Lens;
    if (m_UsesCamera) lens = { target.Camera->DofFocusZ, target.Camera->DofLensSize * target.DofLensScale };
    // Both Prepare functions divide by the focus distance, so it must stay above zero.
    return { std::max(0.01f, lens.FocusZ), std::max(0.f, lens.Size) }; // in this order, std::max also replaces NaN
}

bool CSceneFxDepthOfField::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    constexpr float kLeastBlur = 0.01f;
    // Written as a negated comparison so that a NaN blur amount also counts as too small.
    if (!GetShader(0) || !target.Camera || !(m_BlurAmount >= kLeastBlur)) return false;
    m_Level == SceneAlone ? PrepareBlurOfSceneAlone(nod, target) : PrepareBlurAfterOtherEffects(nod, target);
    DrawFullScreen(target, *GetShader(0));
    return true;
}

void CSceneFxDepthOfField::PrepareBlurOfSceneAlone(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!target.AreEffectsDrawn) return;
    const auto [focusZ, size] = GetLens(target);
    const GmFrustum& view = target.Projection;
    // With a view height of 1, a size of 0.05 and a focus of 10, this is |20 - 0.1| = 19.9, and
    // `most` becomes about 0.0025. The lower limits keep both divisions finite; a size of 0 gives
    // no blur.
    const float steepness = std::fabs((view.YMax - view.YMin) / std::max(size, 1e-6f) - 1 / focusZ);
    const float most = size / std::max(steepness, 1e-6f);
    target.DepthBlur = { most, -most / focusZ, 0, 1 };
    target.BitmapRequests.push_back({ target.kDepthBlur, GetBitmap(kBlur), 0 });
    target.CopyScene(GetBitmap(kScene), nod.GetDrawParams());

    // The taps are scaled to pixels, at least 1 per side so that an empty viewport divides by no
    // zero. The defaults give MaxCoC 0.7 * 12 = 8.4 at intensity 1.
    const SHmsNat2 pixels = Viewport->GetSize();
    SetGpuParam(*GetShader(0), "MaxCoC", { m_BlurAmount * 12 * Intensity, 0, 0, 1 });
    SetGpuParam(*GetShader(0), "FilterTaps",
                GetFxBlurTaps({ 1 / float(std::max(pixels.x, 1u)), 1 / float(std::max(pixels.y, 1u)) }));
}

void CSceneFxDepthOfField::PrepareBlurAfterOtherEffects(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    // The request has to be in the list before RenderInput draws the scene.
    if (CPlugBitmap* const depth = GetBitmap(kBlur)) target.BitmapRequests.push_back({ target.kDepth, depth, 0 });
    nod.RenderInput(target);

    const auto [focusZ, size] = GetLens(target);
    const GmFrustum& view = target.Projection;
    // In this way the strength comes from Intensity alone; m_BlurAmount only decides in Draw
    // whether anything is drawn.
    const float slope = size / (view.YMax - view.YMin), scale = Intensity * 0.8f * 0.5f;
    const CPlugShaderApply& shader = *GetShader(0);
    SetGpuParam(shader, "FilterTaps", GetFxBlurTaps({ scale / Viewport->GetAspect(), scale }));
    // Scale and offset turn a depth of 0 into ZNear and a depth of 1 into ZFar.
    SetGpuParam(shader, "Depth01_ST_CameraZ", { view.ZFar - view.ZNear, view.ZNear, 0, 1 });
    SetGpuParam(shader, "CameraZ_ST_BlurNum", { slope / focusZ, -slope, 0, 1 });
    SetFxBitmap(shader, 0u, nod.GetInputBitmap(target));
}
