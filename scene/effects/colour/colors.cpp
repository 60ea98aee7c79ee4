/*
 * Recolours the picture through a shader taken from MaterialColors, with one colour transform for
 * near parts and another for distant ones. CreateShaders binds the scene and depth bitmaps to that
 * shader. On each Draw, UpdateParams rebuilds m_Params from UserParams, and the far set is then
 * mixed from m_Params and FarParams. Both sets become shader constants, together with a depth
 * scale that tells the shader where the change from near to far begins and ends. m_Params
 * therefore has to be updated before the far set is computed.
 */
#include "scene/effects/colour/colors.h"

#include "core/chunk_rows.h"
#include "scene/effects/fx_nod.h"

// clang-format off
#define COLOR_PARAMS(prefix, record) \
    FIELD_AS(prefix##InverseRGB, record.InverseRGB, .Min = 0, .Max = 1), \
    FIELD_AS(prefix##Hue, record.Hue, .Min = 0, .Max = 1), \
    FIELD_AS(prefix##Saturation, record.Saturation, .Min = -1, .Max = 1), \
    FIELD_AS(prefix##Brightness, record.Brightness, .Min = -1, .Max = 1), \
    FIELD_AS(prefix##Contrast, record.Contrast, .Min = -1, .Max = 1), \
    FIELD_AS(prefix##ModulateRGB, record.Modulate), \
    FIELD_AS(prefix##ModulateR, record.Modulate.r, .Min = 0, .Max = 1), \
    FIELD_AS(prefix##ModulateG, record.Modulate.g, .Min = 0, .Max = 1), \
    FIELD_AS(prefix##ModulateB, record.Modulate.b, .Min = 0, .Max = 1), \
    FIELD_AS(prefix##BlendRGB, record.Blend), \
    FIELD_AS(prefix##BlendAlpha, record.BlendAlpha, .Min = 0, .Max = 1)

// The order within STORES is the order in the file: 0x00A holds CloudsIntensity before
// UserIntensity. Chunk 0x009 names three temporary parameter sets, not members, so UserParams and
// FarParams are not tied to it.
MW_CLASS_TABLE(CSceneFxColors) = {
    .ClassId = 0x0A034000,
    .Factory = MwNew<CSceneFxColors>,
    .Members = {
        COLOR_PARAMS(Param, m_Params),
        FIELD(ParamUserEnable),
        FIELD(UserIntensity, .Min = 0, .Max = 1),
        FIELD(CloudsIntensity, .Min = 0, .Max = 1),
        FIELD(ZFarIntensity, .Min = 0, .Max = 1),
        FIELD(ParamZFar_StartZ),
        FIELD(ParamZFar_StopZ),
        COLOR_PARAMS(ParamZFar, FarParams),
        NODE(MaterialColors, CPlugMaterial, SET(SetPart<&Self::MaterialColors>)),
        NODE(ShaderAutoSaturateWithLight, CPlugShaderApply),
        NODE(BitmapDepth, CPlugBitmap),
        NODE(BitmapSbch, CPlugBitmap),
        FIELD(BitmapTcScale),
        FIELD(BitmapTcPeriod),
        FIELD(BitmapRangeR),
        FIELD(BitmapRangeG),
        FIELD(BitmapRangeB),
        FIELD(BitmapRangeA),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kSaved, RUNS(it.ArchiveBitmapSbch(archive))},
        {0x003, kReadOnly},
        {0x004, kReadOnly},
        {0x005, kReadOnly, STORES(it.MaterialColors, OldNod())},
        {0x006, kReadOnly},
        {0x007, kReadOnly},
        {0x008, kReadOnly, STORES(OldReals<11>(), OldReals<12>(), OldReals<12>())},
        {0x009, kSaved, STORES(SSceneFxColorParams(), SSceneFxColorParams(), SSceneFxColorParams())},
        {0x00A, kSaved, STORES(it.CloudsIntensity, it.UserIntensity)},
        {0x00B, kSaved, STORES(it.ShaderAutoSaturateWithLight)},
        {0x00C, kSaved, RUNS(it.BitmapDepth.Archive(archive))},
        {0x00D, kSaved, STORES(it.MaterialColors)},
    },
};
// clang-format on

void CSceneFxColors::ArchiveBitmapSbch(CClassicArchive& archive)
{
    // The reference has to go first, because the test below uses the value just read. After a null
    // reference the file holds none of the six pairs, and they keep their values.
    DoFields(archive, BitmapSbch);
    if (BitmapSbch)
        DoFields(archive, BitmapTcScale, BitmapTcPeriod, BitmapRangeR, BitmapRangeG, BitmapRangeB, BitmapRangeA);
}

bool CSceneFxColors::CanBeActive() const
{
    // The figure 92 is in megabytes for a screen of 1024 x 768 and scales with the number of
    // pixels: 640 x 480 needs 36.
    return CSceneFxCompo::CanBeActive() && ArePostEffectsEnabled() && MaterialColors &&
           MaterialColors->GetEntryIndexForDevice() >= 0 && HasVideoMemoryForScreen(92);
}

void CSceneFxColors::CreateBitmaps()
{
    if (CPlugBitmap* const depth = BitmapDepth.GetOrLoad()) SetDeviceOrigin(*depth);
}

void CSceneFxColors::CreateShaders()
{
    // Without a material, or with a shader of another class, no shader is added, and Draw then
    // returns false.
    auto* const shader = MaterialColors ? NodAs<CPlugShaderApply>(MaterialColors->GetShader()) : nullptr;
    if (!shader) return;
    AddShader("Colors", shader);
    CPlugBitmap* const bitmaps[] = { GetSceneBitmap(0), BitmapDepth.GetOrLoad() };
    // The shader's first slot gets the scene and its second the depth. A shader with fewer slots
    // gets only as many bitmaps as it has slots.
    for (u32 i = 0; i < std::size(bitmaps) && i < shader->BitmapApply.size(); ++i)
        SetUpFxSampler(*shader->BitmapApply[i], bitmaps[i], CPlugBitmapSampler::Point);
}

// Computes m_Params for this frame. In a zone without lights, the parameters change nothing.
void CSceneFxColors::UpdateParams(const CHmsZone* zone)
{
    // The reset comes before the early return, so nothing of the last frame stays when the zone is
    // missing or dark.
    m_Params = {};
    if (!zone || zone->CorpusLights.size() == 0) return;
    m_Params.BlendFromIdentity(UserParams, ParamUserEnable ? UserIntensity : 0);
    m_Params.Clamp();
}

GmVec4 GetFxDepthScale(const GmFrustum& frustum, float startZ, float stopZ)
{
    constexpr float kThinnest = 0.001f;
    // Keeps the divisor away from 0 when both distances are equal. With ZNear 1, ZFar 1001 and a
    // range from 100 to 1000, the scale is 1000 / 900 and the offset -99 / 900, so the depth 0.099
    // gives 0.
    const float thickness = std::fabs(stopZ - startZ) < kThinnest ? kThinnest : stopZ - startZ;
    return { (frustum.ZFar - frustum.ZNear) / thickness, (frustum.ZNear - startZ) / thickness, 0, 1 };
}

bool CSceneFxColors::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    CPlugShaderApply* const shader = GetShader(0);
    if (!shader) return false;
    // The request has to be in the list before RenderInput draws the scene, since the depth is
    // filled along with it.
    if (CPlugBitmap* const depth = BitmapDepth.GetOrLoad())
        target.BitmapRequests.push_back({ target.kDepth, depth, 0 });
    nod.RenderInput(target);

    UpdateParams(target.Camera ? target.Camera->Zone : nullptr);
    const float farShare = ZFarIntensity * UserIntensity;
    SSceneFxColorParams far;
    // With ZFarIntensity and UserIntensity both 0.5, farShare is 0.25: three quarters of the near
    // changes plus a quarter of FarParams.
    far.BlendFromIdentity(m_Params, 1 - farShare).AddFromIdentity(FarParams, farShare);
    const SFxColorTransform near = ComputeColorTransform(m_Params, Intensity);
    const SFxColorTransform beyond = ComputeColorTransform(far, Intensity);
    SetGpuParam(*shader, "LinearTransfo", near.Rows);
    SetGpuParam(*shader, "ContrastPower", near.Contrast);
    SetGpuParam(*shader, "LinearTransfoZFar", beyond.Rows);
    SetGpuParam(*shader, "ContrastPowerZFar", beyond.Contrast);
    SetGpuParam(*shader, "Depth_Scale_Bias", GetFxDepthScale(target.Projection, ParamZFar_StartZ, ParamZFar_StopZ));
    DrawFullScreen(target, *shader);
    return true;
}
