/*
 * Blurs moving things by one of two techniques, chosen by m_Level. Tech2 has the scene drawn with
 * motion data, computes the motion length in a pass of its own, and can apply shadows during the
 * blur; Tech3 needs only a motion bitmap and a single pass. CreateBitmaps and CreateShaders build
 * the parts for the current technique, and a new level rebuilds them. Draw then hands over to
 * DrawTech2 or DrawTech3, which put their requests in the target's list before they render the
 * input.
 */
#include "scene/effects/depth/motion_blur.h"

#include "core/chunk_rows.h"
#include "plug/shading/device_level.h"
#include "scene/effects/fx_nod.h"
#include "system/config/config_display.h"
#include "system/machine/graphics_adapter.h"

// clang-format off
MW_CLASS_TABLE(CSceneFxMotionBlur) = {
    .ClassId = 0x0A078000,
    .Factory = MwNew<CSceneFxMotionBlur>,
    .Members = {
        VALUE(ETechnique, Technique, GET(GetTechnique), SET(SetTechnique)),
        FIELD_AS(T2_MotionScale, m_Tech2.MotionScale),
        FIELD_AS(T2_MotionMaxLen, m_Tech2.MotionMaxLen),
        FIELD_AS(T2_DelayShadows, m_Tech2.DelayShadows),
        NODE(T2_Fid_PHlsl_MotionLenCmp, CPlugFilePHlsl, SET(SetPart<&Self::T2_Fid_PHlsl_MotionLenCmp>)),
        NODE(T3_PHlsl_MotionBlur, CPlugFilePHlsl, SET(SetPart<&Self::T3_PHlsl_MotionBlur>)),
        NODE(T3_BitmapDepth, CPlugBitmap),
        NODE(T3_BitmapMotion, CPlugBitmap, SET(SetPart<&Self::T3_BitmapMotion>)),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kReadOnly},
        {0x004, kReadOnly, STORES(it.T2_Fid_PHlsl_MotionLenCmp, FidNodRef<CPlugFilePHlsl>())},
        {0x005, kReadOnly, RUNS(it.ReadOldSettings(archive))},
        {0x006, kSaved, STORES(it.T2_Fid_PHlsl_MotionLenCmp)},
        {0x007, kReadOnly, STORES(it.T3_BitmapDepth, it.T3_PHlsl_MotionBlur)},
        {0x008, kSaved, STORES(it.m_Level)},
        {0x009, kSaved, STORES(it.m_Tech2)},
        {0x00A, kSaved, VERSIONED(0, DoFields(archive, it.T3_BitmapDepth, it.T3_BitmapMotion, it.T3_PHlsl_MotionBlur))},
    },
};
// clang-format on

enum : u32 { kScene, kMotion, kLength, kShadows };
// The order follows kMotion, kLength and kShadows, since CreateBitmaps adds these right after the
// scene.
static constexpr SFxTarget kTech2Targets[] = {
    { .Label = "FxMotionB Depth Motion MLen", .ColorDepth = CPlugBitmap::kColor16b, .IsFloat = true },
    { .Label = "FxMotionB MLen MInvLen", .NbComp = 2, .ColorDepth = CPlugBitmap::kColor16b, .IsFloat = true },
    { .Label = "FxMotionB Shadows", .NbComp = 3, .ColorDepth = CPlugBitmap::kColor16b },
};
static constexpr SFxTarget kTech3Target = {
    .Label = "FxMotionB Motion", .NbComp = 2, .ColorDepth = CPlugBitmap::kColor16b, .IsFloat = true
};

// clang-format off
static constexpr SFxProgram kLengthProgram = {
    .Input = {"float2 TcDepth_Motion_MotionLen : TEXCOORD0"},
    .Output = {"float4 MotionLenInvLen\t\t: COLOR0"},
    .Declarations = {"sampler2D MapDepth_Motion_MotionLen"},
    .Body = {
        "fpart MotionLen = tex2D(MapDepth_Motion_MotionLen, v.TcDepth_Motion_MotionLen).w",
        "Output.MotionLenInvLen.x  = MotionLen",
        "Output.MotionLenInvLen.yzw= 1.f/(MotionLen+0.001f)",
    },
};
// clang-format on
static constexpr auto kPoint = CPlugBitmapSampler::Point;
// Positions in kTech2Passes. The only pass of Tech3 is also at kBlur, so Draw can test that one
// shader for both techniques.
enum : u32 { kBlur, kBlurThenShadows, kGetLength };
static constexpr SFxPass kTech2Passes[] = {
    { .Label = "MotionBlur",
      .Samplers = { { kScene, CPlugBitmapApply::Replace, kPoint },
                    { kMotion, CPlugBitmapApply::Modulate, kPoint },
                    { kLength, CPlugBitmapApply::Modulate, kPoint } } },
    { .Label = "MBShadows",
      .Samplers = { { kScene, CPlugBitmapApply::Replace, kPoint },
                    { kMotion, CPlugBitmapApply::Modulate, kPoint },
                    { kLength, CPlugBitmapApply::Modulate, kPoint },
                    { kShadows, CPlugBitmapApply::Modulate, kPoint } } },
    { .Label = "MLenW->(MLen,1/MLen)",
      .Samplers = { { kMotion, CPlugBitmapApply::Modulate, kPoint } },
      .PixelProgram = &kLengthProgram },
};
static constexpr SFxPass kTech3Pass = { .Label = "MotionBlur",
                                        .Samplers = { { kScene }, { kMotion, CPlugBitmapApply::Modulate, kPoint } } };

// Used for chunk 0x009 and by ReadOldSettings, so a change to these fields changes how both
// formats are read.
void CSceneFxMotionBlur::STech2::Archive(CClassicArchive& archive)
{
    DoFields(archive, MotionScale, MotionMaxLen, DelayShadows);
}

void CSceneFxMotionBlur::ReadOldSettings(CClassicArchive& archive)
{
    constexpr u32 kFormerTech3 = 3;
    // A stored 3 becomes Tech3, and any other number becomes Tech2.
    m_Level = ReadField<u32>(archive) == kFormerTech3 ? Tech3 : Tech2;
    // The three unnamed values are read only to move on to the settings of Tech2 that follow them.
    DoFields(archive, u32(), u32(), float(), m_Tech2);
}

void CSceneFxMotionBlur::OnArchiveRead()
{
    CSceneFxCompo::OnArchiveRead();
    ApplyIntensitySetting();
}

void CSceneFxMotionBlur::ApplyIntensitySetting()
{
    // Only Tech3 follows the user's setting. Tech2, or a missing configuration, gets 1, which
    // leaves its own MotionScale unchanged.
    const CSystemConfigDisplay* const display = GetDisplaySettings();
    Intensity = m_Level == Tech3 && display ? display->FxMotionBlurIntens : 1;
}

bool CSceneFxMotionBlur::IsAlwaysActive() const
{
    const CSystemConfigDisplay* const display = GetDisplaySettings();
    return display && display->FxMotionBlur >= 1;
}

bool CSceneFxMotionBlur::CanBeActive() const
{
    if (!CSceneFxCompo::CanBeActive()) return false;
    const u32 programs = SPlugDeviceLevel::GetCurrent().Major;
    if (m_Level != Tech2) {
        // Tech3 needs both abilities, so the masked bits are compared with the whole mask; a test
        // for non-zero would accept either one alone.
        constexpr u32 kNeeded = SHmsDeviceState::kDrawsSeveralBitmaps | SHmsDeviceState::kKnowsMotion;
        return programs >= 1 && Viewport && (Viewport->Device.Caps & kNeeded) == kNeeded;
    }
    // The fixed 50 MB applies to any screen, while the last test takes the screen into account: at
    // 1024 by 768 it refuses 129 MB and accepts 130.
    return ArePostEffectsEnabled() && programs >= 3 && GraphicsAdapter.VideoMemoryMB >= 50 &&
           T2_Fid_PHlsl_MotionLenCmp && HasVideoMemoryForScreen(130);
}

void CSceneFxMotionBlur::OnLevelChanged(u32, u32)
{
    // A change of technique puts the settings of Tech2 back to their defaults, so values to be
    // kept must be set after it.
    m_Tech2 = {};
    Rebuild();
}

void CSceneFxMotionBlur::CreateBitmaps()
{
    // The scene has to be added first, as kScene is 0, and the motion second for both techniques.
    AddBitmap("Scene", GetSceneBitmap(0));
    if (m_Level == Tech2) {
        AddBitmaps(kTech2Targets);
        GetBitmap(kShadows)->SetRenderRequireBlending(true);
    } else if (CPlugBitmap* const motion = T3_BitmapMotion.GetOrLoad())
        AddBitmap("Motion", motion);
    else
        AddBitmap(kTech3Target);
}

void CSceneFxMotionBlur::CreateShaders()
{
    if (m_Level == Tech2) {
        CPlugFilePHlsl* const program = T2_Fid_PHlsl_MotionLenCmp.GetOrLoad();
        // Leaving before any pass is added keeps GetShader(kBlur) empty, and so Draw passes the
        // picture on instead of drawing without a program.
        if (!program) return;
        AddShaders(kTech2Passes);
        GetShader(kBlur)->SetPassPixelShader(0, program);
        // The define must apply only to the pass with shadows. Setting it on the loaded program
        // would also change the plain blur, so it goes on a copy.
        const CMwNodRef<CPlugFilePHlsl> withShadows = CloneNodViaArchive(*program);
        withShadows->SetDefine("DFxDelayShadows", "1");
        GetShader(kBlurThenShadows)->SetPassPixelShader(0, withShadows.Get());
    } else if (CPlugFilePHlsl* const program = T3_PHlsl_MotionBlur.GetOrLoad())
        AddShader(kTech3Pass).SetPassPixelShader(0, program);
}

bool CSceneFxMotionBlur::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    // A level read from a file can lie beyond Tech3, and it must not reach DrawTech3.
    if (!target.AllowsMotionBlur || !GetShader(kBlur) || m_Level > Tech3) return false;
    return m_Level == Tech2 ? DrawTech2(nod, target) : DrawTech3(nod, target);
}

bool CSceneFxMotionBlur::DrawTech2(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    const float scale = m_Tech2.MotionScale * Intensity;
    target.MotionBlur = { scale, scale, m_Tech2.MotionMaxLen, 1 };
    // A copy of the node's parameters, so that the added flags hold for this rendering only.
    SHmsDrawParams params = nod.GetDrawParams();
    params.Flags |= params.kWithMotion;
    target.BitmapRequests.push_back({ target.kDepthAndMotion, GetBitmap(kMotion), 0 });
    // The scene is drawn without its shadows, which go to a bitmap of their own. The flag and the
    // request belong together, as does the choice of kBlurThenShadows below.
    if (m_Tech2.DelayShadows) {
        params.Flags |= params.kWithoutShadows;
        target.BitmapRequests.push_back({ target.kShadows, GetBitmap(kShadows), 0 });
    }
    nod.RenderInput(target, &params);
    // Reads the length from w of the motion bitmap and writes it with 1 / (length + 0.001). The
    // small addend prevents a division by zero: a point at rest gives 1000, and a length of 0.25
    // gives about 3.98.
    if (target.AreEffectsDrawn) target.DrawFullScreen(GetBitmap(kLength), *GetShader(kGetLength), kDrawFlags);
    CPlugShaderApply& blur = *GetShader(m_Tech2.DelayShadows ? kBlurThenShadows : kBlur);
    // The input bitmap is set for each picture, after RenderInput has produced it, and replaces
    // the one that CreateBitmaps put at sampler 0.
    SetFxBitmap(blur, 0u, nod.GetInputBitmap(target));
    DrawFullScreen(target, blur);
    return true;
}

bool CSceneFxMotionBlur::DrawTech3(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    // The depth is optional: without this bitmap only the motion is requested.
    if (CPlugBitmap* const depth = T3_BitmapDepth.GetOrLoad())
        target.BitmapRequests.push_back({ target.kDepth, depth, 0 });
    target.BitmapRequests.push_back({ target.kMotion, GetBitmap(kMotion), 0 });
    nod.RenderInput(target);
    CPlugShaderApply& blur = *GetShader(kBlur);
    // An intensity of 1 gives a scale of 0.5. T2_MotionScale has no influence on this technique.
    SetGpuParam(blur, "MotionScale", { Intensity * 0.5f, 0, 0, 1 });
    SetFxBitmap(blur, 0u, nod.GetInputBitmap(target));
    DrawFullScreen(target, blur);
    return true;
}
