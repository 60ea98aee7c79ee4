/*
 * Maps the rendered scene to screen colours and keeps an exposure that follows its mean
 * brightness. Draw sets the camera's exposure and film curve, then takes one of two paths: with
 * HDR it renders into the scene bitmap, measures that and draws it through the chosen shader;
 * without HDR the scene goes straight to the destination and is only measured. Both measurements
 * shrink logarithms of brightness to one texel and end in Adapt, which swaps the two exposure
 * bitmaps and blends from the former towards the new value. An empty m_AdaptedFrame makes the
 * adaptation start afresh.
 */
#include "scene/effects/colour/tone_mapping.h"

#include "core/chunk_rows.h"
#include "core/commands/timer.h"
#include "plug/shading/device_level.h"
#include "plug/shading/load_parameters.h"
#include "scene/effects/colour/tone_mapping_parts.h"
#include "scene/effects/colour/tone_mapping_programs.h"
#include "scene/effects/fx_nod.h"

#include <algorithm>

// Chunks 0x007 and 0x008 both fill m_DepthProgram: the first is only read, the second is the form
// that gets saved. A chunk number identifies its data in saved files, so giving a number to
// another member would make existing files load wrongly.
MW_CLASS_TABLE(CSceneFxToneMapping) = {
    .ClassId = 0x0A03D000,
    .Factory = MwNew<CSceneFxToneMapping>,
    .Chunks = {
        {0x000, kSaved, STORES(it.SurroundingsProgram)},
        {0x001, kSaved, STORES(it.ShowHistogramsProgram)},
        {0x002, kSaved, STORES(it.FilmProgram)},
        {0x003, kSaved, STORES(it.m_KeyValueCurve)},
        {0x004, kSaved, STORES(it.BoxesProgram)},
        {0x005, kSaved, STORES(it.m_AdaptedExposure)},
        {0x006, kSaved, STORES(it.m_SrgbToHdr)},
        {0x007, kReadOnly | kSkippable, RUNS(it.m_DepthProgram.ArchiveNod(archive))},
        {0x008, kSaved | kSkippable, STORES(it.m_DepthProgram)},
        {0x009, kSaved, STORES(it.m_SecondCurve)},
    },
};

using namespace ToneMapping;

static constexpr SFxTarget OfSize(const char* label, u32 side)
{
    return { .Label = label, .Mul = 0, .FixedSize = { side, side } };
}
static constexpr SFxTarget OfReals(const char* label, u32 side, u32 componentCount)
{
    return { .Label = label, .Mul = 0, .NbComp = componentCount, .IsFloat = true, .FixedSize = { side, side } };
}
// The order must match EBitmap, because GetBitmap is called with those numbers: the first entry is
// kLdrLog and the last is kKeyValues. CreateBitmaps adds the bitmaps from kExposure on.
// TM_Adapted_Prev needs the same size and format as TM_Adapted, since Adapt swaps the two.
static constexpr SFxTarget kTargets[] = {
    OfSize("TM_LdrALog_64x64", 64),      OfSize("TM_LdrALog_16x16", 16),      OfSize("TM_LdrALog_ 4x 4", 4),
    OfSize("TM_LdrALog_ 1x 1", 1),       OfSize("TM_LdrCopyFirst", 64),       OfReals("TM_Log2Lumi_256x256", 256, 1),
    OfReals("TM_Log2Lumi_64x64", 64, 1), OfReals("TM_Log2Lumi_16x16", 16, 1), OfReals("TM_Log2Lumi_ 4x 4", 4, 1),
    OfReals("TM_Log2Lumi_ 1x 1", 1, 1),  OfReals("TM_Adapted_Prev", 2, 4),    OfSize("TM_AvgLumiToKeyValue", 1),
};

static constexpr auto kPoint = CPlugBitmapSampler::Point;
static constexpr u32 kModulate = CPlugBitmapApply::Modulate;
// The order must match EPass. The two film entries name no pixel program, because CreateShaders
// sets one that comes from a file.
static constexpr SFxPass kPasses[] = {
    { .Label = "GlobalExponential", .Samplers = { { kScene, kModulate, kPoint } }, .PixelProgram = &kExponential },
    { .Label = "GlobalExponentialAutoExp",
      .Samplers = { { kScene }, { kExposure, kModulate, kPoint } },
      .PixelProgram = &kExponentialAuto },
    { .Label = "GlobalFilmCurveUC2", .Samplers = { { kScene, kModulate, kPoint } } },
    { .Label = "GlobalFilmCurveUC2_AutoExp",
      .Samplers = { { kScene, kModulate, kPoint }, { kExposure, kModulate, kPoint } } },
    { .Label = "GetLog2LumiDown1",
      .Samplers = { { kScene, kModulate, kPoint } },
      .PixelProgram = &kGetLogLumi,
      .VertexProgram = &kGetLogLumiVertices },
    { .Label = "GetAvgLumi_KeyValue_AutoScale_Adapted",
      .Samplers = { { kLogMean }, { kKeyValues }, { kFormerExposure, kModulate, kPoint } },
      .PixelProgram = &kAdapt },
    { .Label = "GetAutoScale_Adapted_VeryFast",
      .Samplers = { { kLdrMean }, { kKeyValues }, { kFormerExposure, kModulate, kPoint } },
      .PixelProgram = &kAdaptFromLdr },
    { .Label = "GetLdrALogFromCopyFirst",
      .Samplers = { { kLdrCopy, kModulate, kPoint }, { kSrgbToHdr, kModulate, kPoint } },
      .PixelProgram = &kLogOfLdr },
};

// The three weights add up to 1, so a white of 1 has a brightness of 1. The last number is a lower
// limit that keeps log2 finite for black pixels.
static constexpr GmVec4 kLumiVectAndEpsilon{ 0.27f, 0.67f, 0.06f, 0.0001f };
// An exposure texel holds the mean brightness, the key value and their quotient, the scale. All
// ones thus means a scale of 1, which leaves the picture unchanged.
static constexpr GmVec4 kUnadapted{ 1, 1, 1, 1 };
// Without HDR, the logarithm of the brightness is stored in 8 bits, which cover the range from -8 to 6.
static constexpr float kLogScale = 14, kLogOffset = -8;

// With a half-life of 0.2 s, a frame of 0.2 s gives 0.5 and one of 0.1 s gives about 0.29. Two
// such short frames together again cover half of the way, so the speed does not depend on the
// frame rate. A tiny half-life or time also gives 1, which avoids dividing by zero.
float GetFxAdaptation(float halfLife, float seconds, bool isNextFrame)
{
    return isNextFrame && halfLife > 0.001f && seconds > 0.00001f ? 1 - std::exp2(-seconds / halfLife) : 1;
}

// The window runs from -1 to 1. A full window has size 2, and 2 / 2 is above 0.75, so it reads at
// 0.25. A half window centred at -0.5 reads at 0.75 and one centred at 0.5 reads at 0.25, for each
// axis on its own.
GmVec2 GetFxExposureTexel(const GmRect& window)
{
    const auto get = [](float size, float center) { return size / 2 <= 0.75f && center <= 0 ? 0.75f : 0.25f; };
    return { get(window.GetSize().x, window.GetCenter().x), get(window.GetSize().y, window.GetCenter().y) };
}

bool CSceneFxToneMapping::CanBeActive() const { return SPlugDeviceLevel::GetCurrent().Major >= 3; }

void CSceneFxToneMapping::ApplyStaticSettings()
{
    m_Settings = s_Settings;
    UpdateKeyValueTexture();
    UpdateInverseLookup();
}

// The index is stored unchecked, as GetFilmCurve limits it on each reading. Only the lookup has to
// be rebuilt here, because ApplyCameraExposure fetches the constants of the curve anew at each
// drawing.
void CSceneFxToneMapping::SelectFilmCurve(u32 index)
{
    m_Settings.FilmCurve = index;
    UpdateInverseLookup();
}

u32 CSceneFxToneMapping::GetFilmCurve() const
{
    return std::clamp(m_Settings.FilmCurve, IsHdr() ? 0u : 1u, STmFilmCurve::kPresetCount - 1);
}

void CSceneFxToneMapping::SetKeyValueCurve(CFuncKeysReal* keyValueByBrightness)
{
    m_KeyValueCurve = keyValueByBrightness;
    UpdateKeyValueTexture();
}

// Does nothing before the bitmap exists; CreateBitmaps calls this again once it does. With a
// curve, texel i holds the key value for the brightness i / 1023, so the first and last texels are
// exactly 0 and 1. Without one, a single texel serves all brightnesses.
void CSceneFxToneMapping::UpdateKeyValueTexture()
{
    CPlugBitmap* const bitmap = GetBitmap(kKeyValues);
    if (!bitmap) return;
    std::vector<float> texels(m_KeyValueCurve ? 1024 : 1, m_Settings.KeyValue);
    if (m_KeyValueCurve)
        for (size_t i = 0; i < texels.size(); ++i) texels[i] = m_KeyValueCurve->Evaluate(float(i) / 1023);
    SetFxTexels(*bitmap, texels);
}

// The lookup leads from screen colours back to HDR ones, and the measurement without HDR depends
// on it. It must therefore belong to the same curve that GetFilmCurve returns for drawing.
void CSceneFxToneMapping::UpdateInverseLookup()
{
    if (CPlugBitmap* const bitmap = GetBitmap(kSrgbToHdr))
        SetFxTexels(*bitmap, STmFilmCurve::GetPreset(GetFilmCurve()).GetInverseLookup());
}

void CSceneFxToneMapping::CreateBitmaps()
{
    AddBitmaps(kTargets);
    const CMwNodRef<CPlugBitmap> exposure = m_AdaptedExposure ? m_AdaptedExposure : new CPlugBitmap;
    exposure->InitAsFloatRenderTarget(2, 2, 4, true);
    SetDeviceOrigin(*exposure);
    AddBitmap("TM_Adapted", exposure);
    AddBitmap("TM_SrgbToHdr", m_SrgbToHdr ? m_SrgbToHdr : new CPlugBitmap);
    AddBitmap("Scene", GetSceneBitmap(1));
    // These bitmaps have the numbers after kScene, so they must be added last. CreateShaders tests
    // the same condition, which has to stay equal in both places.
    if (m_Operator != Curve || m_ShowsHistograms) AddOperatorBitmaps();
    UpdateKeyValueTexture();
    UpdateInverseLookup();
}

void CSceneFxToneMapping::CreateShaders()
{
    AddShaders(kPasses);
    if (m_Operator != Curve || m_ShowsHistograms) AddOperatorShaders();
    for (const bool isAutomatic : { false, true })
        if (const CMwNodRef<CPlugFilePHlsl> program = LoadFilmProgram(isAutomatic))
            GetShader(isAutomatic ? kFilmAutoPass : kFilmPass)->SetPassPixelShader(0, program.Get());
}

// Loads the program that draws the film curve. One file gives two variants of the program: without the sampler
// AvgLumi_KeyValue, the program leaves out the automatic exposure.
CMwNodRef<CPlugFilePHlsl> CSceneFxToneMapping::LoadFilmProgram(bool isAutomatic)
{
    // Without a Fid there is no file to load a second variant from, so both film passes get the
    // same program.
    if (isAutomatic || !FilmProgram.Fid) return FilmProgram.GetOrLoad();
    CSystemFidParameters parameters;
    parameters.SetParam(SPlugGpuParamSkipSampler(CMwId("AvgLumi_KeyValue"), true));
    // The parameters must stay pushed until the load below has finished, hence the named object
    // that lives to the end of the function.
    const CSystemFidParameters::CPush push(parameters);
    return LoadNodRefFromFid<CPlugFilePHlsl>(FilmProgram.Fid->GetMaster());
}

// Index 0 means no film curve, and then the exponential programs take over, but only for the
// operator Curve. Surroundings and Boxes replace the pass whether or not the exposure is
// automatic.
CPlugShaderApply* CSceneFxToneMapping::GetOperatorShader(bool isAutomatic) const
{
    if (m_Operator == Histogram) return GetShader(kEqualizePass);
    if (m_Operator == DebugBrightness) return GetShader(kDebugBrightnessPass);
    u32 pass = isAutomatic ? kFilmAutoPass : kFilmPass;
    if (m_Operator == Surroundings) pass = kSurroundingsPass;
    if (m_Operator == Boxes) pass = kBoxesPass;
    if (m_Operator == Curve && GetFilmCurve() == 0) pass = isAutomatic ? kExponentialAutoPass : kExponentialPass;
    // Some shaders have their program from a file, which may be missing.
    CPlugShaderApply* const shader = GetShader(pass);
    return shader && !shader->Passes.empty() ? shader : nullptr;
}

bool CSceneFxToneMapping::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!target.Camera || !GetBitmap(kScene)) return false;
    const SHmsExposure& exposure = target.Camera->Exposure;
    // A changed count asks for a fresh start: the next adaptation then jumps to the right exposure
    // instead of gliding there.
    if (std::exchange(m_LastExposureRestartCount, exposure.RestartCount) != exposure.RestartCount) ResetAdaptation();
    CPlugShaderApply* const shader = GetOperatorShader(exposure.IsAutomatic);
    // Without HDR the shader is not used for drawing, so a missing one must not stop the
    // measurement.
    if (IsHdr() && !shader) return false;

    ApplyCameraExposure(target);
    // With a manual exposure, both bitmaps are set to a scale of 1, so that no earlier automatic
    // exposure lingers in them.
    if (!exposure.IsAutomatic && target.AreEffectsDrawn)
        for (const u32 bitmap : { kExposure, kFormerExposure })
            Viewport->ClearBitmap(*GetBitmap(bitmap), kUnadapted, 1);
    const bool wasInFirst = std::exchange(target.IsSceneInFirstBitmap, !IsHdr());
    if (IsHdr())
        DrawHdr(nod, target, *shader);
    else
        DrawLdr(nod, target);
    target.IsSceneInFirstBitmap = wasInFirst;
    return true;
}

// Must run before the scene is rendered, since it fills the exposure and film curve of the target.
// The texture coordinates go to all shaders because drawing reads the current exposure and
// adapting reads the former one at the same place.
void CSceneFxToneMapping::ApplyCameraExposure(CHmsTextureTarget& target)
{
    const CHmsCamera& camera = *target.Camera;
    target.Exposure = camera.Exposure.GetStops();
    const std::array<GmVec4, 2> curve =
        STmFilmCurve::GetPreset(GetFilmCurve()).GetShaderConstants(target.Exposure, camera.Desaturate01);
    std::ranges::copy(curve, target.FilmCurve);
    const GmVec2 texel = GetFxExposureTexel(camera.DrawRect);
    for (const SShader& shader : GetShaders()) SetGpuParam(*shader.Shader, "TcAutoScale", { texel.x, texel.y });
}

void CSceneFxToneMapping::DrawHdr(CSceneFxNod& nod, CHmsTextureTarget& target, CPlugShaderApply& shader)
{
    using EView = CHmsTextureTarget::EMaterialView;
    nod.RenderInputTo(target, GetBitmap(kScene));
    // A material view is copied as it is, so it leaves before the measurement and the film curve.
    if (target.MaterialView != EView::None)
        return m_DebugCopy.Draw(target, *GetBitmap(kScene), 1,
                                target.MaterialView == EView::Values ? m_DebugCopy.AsStored : m_DebugCopy.OfSource,
                                false);
    // While a camera has SubSampleEnable set, nothing is measured here and the last exposure stays
    // in use.
    if (NeedsExposure(target) && !target.Camera->SubSampleEnable) MeasureHdr(target);
    // Stops become a factor: 1 stop gives 2 and -1 stop gives 0.5. The gamma of 1 leaves the
    // curve's result as it is.
    SetGpuParam(shader, "UserScale_Gamma", { std::exp2(target.Exposure), 1, 0, 1 });
    SetGpuParam(shader, "A_B_BC_OutScale", target.FilmCurve[0]);
    for (const char* name : { "DE_DF_EoverF", "DE_DF_EoverF_GrayScale" })
        SetGpuParam(shader, name, target.FilmCurve[1]);
    if (target.AreEffectsDrawn) PrepareOperator(target);
    if (m_ShowsHistograms && target.AreEffectsDrawn) return DrawWithHistograms(target, shader);
    DrawFullScreen(target, shader);
}

void CSceneFxToneMapping::MeasureHdr(CHmsTextureTarget& target)
{
    const GmRect window = target.Camera->DrawRect;
    const GmVec2 half = window.GetSize() * 0.5f;
    const GmVec2 scale = GetFxScaleToEvenSize(Viewport->GetSize());
    CPlugShaderApply& getLog = *GetShader(kLogPass);
    // Limits the measurement to the camera's window. Apart from the even-size factor, a full
    // window gives scale 1 and offset 0, while one with XMin = -1 and XMax = 0 gives 0.5 and 0.5,
    // the half with the larger texture coordinates.
    SetGpuParam(getLog, "TcScale_Trans",
                { half.x * scale.x, half.y * scale.y, (1 - window.XMax) / 2, (1 - window.YMax) / 2 });
    SetGpuParam(getLog, "QuarterPixelSize", { 0.25f / 256, 0.25f / 256 });
    SetGpuParam(getLog, "LumiVect_Epsilon", kLumiVectAndEpsilon);
    target.DrawFullScreen(GetBitmap(kLog), getLog, kDrawFlags);
    // Each step shrinks the sides to a quarter: 256, 64, 16, 4, 1. The last texel is the mean for
    // the whole window.
    for (u32 i = kLog; i < kLogMean; ++i) target.Downsample(*GetBitmap(i + 1), *GetBitmap(i), 4, 1);
    Adapt(target, kAdaptPass);
}

void CSceneFxToneMapping::DrawLdr(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    const SHmsDrawParams params{ .Flags = SHmsDrawParams::kWritesAll | 0x42, .ClearColor = {} };
    nod.RenderInputTo(target, target.CurrentEffectDestination, &params);
    if (NeedsExposure(target)) MeasureLdr(target);
}

void CSceneFxToneMapping::MeasureLdr(CHmsTextureTarget& target)
{
    target.CopyWindow(*GetBitmap(kLdrCopy), target.Camera->DrawRect);
    CPlugShaderApply& getLog = *GetShader(kLdrLogPass);
    SetGpuParam(getLog, "LumiVect_Epsilon", kLumiVectAndEpsilon);
    // Maps -8..6 to 0..1: a brightness of 0.25 has the logarithm -2 and is stored as 6 / 14, about
    // 0.43. Adapt passes the reverse mapping.
    SetGpuParam(getLog, "ExposureAvg01_ST", { 1 / kLogScale, -kLogOffset / kLogScale, 0, 1 });
    target.DrawFullScreen(GetBitmap(kLdrLog), getLog, kDrawFlags);
    for (u32 i = kLdrLog; i < kLdrMean; ++i) target.Downsample(*GetBitmap(i + 1), *GetBitmap(i), 4, 1);
    Adapt(target, kAdaptLdrPass);
}

// Returns whether the exposure must be measured. The exposure is measured once in a frame: that of the first camera
// serves all cameras.
bool CSceneFxToneMapping::NeedsExposure(const CHmsTextureTarget& target) const
{
    // An empty m_AdaptedFrame differs from any frame number, so a reset always leads to a new
    // measurement.
    return target.AreEffectsDrawn && target.Camera->Exposure.IsAutomatic && m_AdaptedFrame != Viewport->FrameNumber;
}

void CSceneFxToneMapping::Adapt(CHmsTextureTarget& target, u32 pass)
{
    const u32 frame = Viewport->FrameNumber;
    CPlugBitmap &exposure = *GetBitmap(kExposure), &former = *GetBitmap(kFormerExposure);
    // After the swap, `former` holds the last result, and the new one can be drawn into the other
    // bitmap while it is read. On a fresh start both are cleared, because the program for LDR
    // divides by the former scale.
    if (m_AdaptedFrame)
        Viewport->SwapBitmaps(former, exposure);
    else
        for (CPlugBitmap* bitmap : { &exposure, &former }) Viewport->ClearBitmap(*bitmap, kUnadapted, 1);

    // After a reset or a pause this difference can be huge, but GetFxAdaptation then returns 1
    // without using it.
    const u64 ticks = Viewport->FrameTicks - std::exchange(m_AdaptedTicks, Viewport->FrameTicks);
    const float share = GetFxAdaptation(m_Settings.HalfLife, TicksToSeconds(ticks), m_AdaptedFrame == frame - 1);
    m_AdaptedFrame = frame;
    CPlugShaderApply& adapt = *GetShader(pass);
    // The default limits of -2 and 2 stops become scales of 0.25 and 4.
    SetGpuParam(adapt, "AutoScaleMinMax_BlendSrcF",
                { std::exp2(m_Settings.ExposureMin), std::exp2(m_Settings.ExposureMax), share, 1 });
    SetGpuParam(adapt, "Log2LumiScaleTrans", { kLogScale, kLogOffset, 0, 1 });
    target.DrawFullScreen(&exposure, adapt, kDrawFlags);
}
