/*
 * Draws the input once per eye and joins the two pictures. Draw settles the order of the eyes and
 * the part of the target that each one fills, GetEye supplies the camera, and DrawEye renders
 * either straight to the destination or into one of two bitmaps, which a composition shader then
 * joins. SetOutputAndSplit keeps the fields and their copies in the viewport's stereo state equal.
 * Bitmaps and shaders are found by number, so the enums must follow the order in which they are
 * created.
 */
#include "scene/effects/view/stereoscopy.h"

#include "core/chunk_rows.h"
#include "hms/view/camera_scope.h"
#include "plug/shading/device_level.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy_programs.h"

// clang-format off
MW_CLASS_TABLE(CSceneFxStereoscopy) = {
    .ClassId = 0x0A043000,
    .Factory = MwNew<CSceneFxStereoscopy>,
    .Members = {
        FIELD(Output, SET(SetOutput)),
        FIELD(ExternalControl),
        VALUE(float, EyeSeparation, .Access = kRead, GET(GetEyeSeparation)),
        VALUE(float, SeparationUserScale, GET(GetUserScale), SET(SetUserScale)),
        VALUE(float, SeparationGameScale, .Access = kRead, GET(GetStereoStrength)),
        FIELD(MarginPixelCount),
        FIELD(SplitRatio, SET(SetSplitRatio)),
        FIELD(AnaglyphColor),
        FIELD(AnaglyphColorFactor, .Min = 0, .Max = 1),
        NODE(PHlsl_AnaglyphFullColor, CPlugFilePHlsl, SET(SetPart<&Self::PHlsl_AnaglyphFullColor>)),
        NODE(PHlsl_AnaglyphHalfColor, CPlugFilePHlsl, SET(SetPart<&Self::PHlsl_AnaglyphHalfColor>)),
        NODE(PHlsl_AnaglyphLinear, CPlugFilePHlsl, SET(SetPart<&Self::PHlsl_AnaglyphLinear>)),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.PHlsl_AnaglyphFullColor, it.PHlsl_AnaglyphHalfColor)},
        {0x001, kSaved, STORES(it.PHlsl_AnaglyphFullColor, it.PHlsl_AnaglyphHalfColor, it.PHlsl_AnaglyphLinear)},
    },
};
// clang-format on

static constexpr u32 kLevelOfInterlacing = 768;
enum : u32 { kLeft, kRight };
// kAnaglyph is the first of three shaders, one for each EAnaglyphMethod, which is why kInterlace
// is 3.
enum : u32 { kAnaglyph, kInterlace = 3, kBlend };
static constexpr SFxPass kAnaglyphPass = { .Label = "Anaglyph", .Samplers = { { kLeft }, { kRight } } };
static constexpr SFxPass kPasses[] = {
    { .Label = "Interlace",
      .Samplers = { { kLeft }, { kRight } },
      .PixelProgram = &kInterlacePixelProgram,
      .VertexProgram = &kInterlaceVertexProgram },
    { .Label = "Blend", .Samplers = { { kLeft }, { kRight } }, .PixelProgram = &kDbgBlendPixelProgram },
};

// Matrices that correct the colours of each eye in advance for what red and cyan glasses do to them.
static constexpr GmVec4 kColorsOfLeftEye[] = {
    { 0.4561f, 0.500484f, 0.176381f, 0 },
    { -0.0400822f, -0.0378246f, -0.0157589f, 0 },
    { -0.0152161f, -0.0205971f, -0.00546856f, 0 },
};
static constexpr GmVec4 kColorsOfRightEye[] = {
    { -0.0434706f, -0.0879388f, -0.00155529f, 0 },
    { 0.378476f, 0.73364f, -0.0184503f, 0 },
    { -0.0721527f, -0.112961f, 1.2264f, 0 },
};

// Below this level, no bitmaps and shaders are created, and red and cyan are separated by colour
// masks in DrawEye instead.
static bool HasPrograms() { return SPlugDeviceLevel::GetCurrent().Major >= 3; }

void CSceneFxStereoscopy::OnActiveChanged(bool isActive)
{
    if (Viewport) Viewport->Stereo.IsEffectActive = isActive;
}

void CSceneFxStereoscopy::SetOutputAndSplit(EOutput output, EPictureAspectRatio pictureAspectRatio)
{
    Output = output;
    SplitRatio = pictureAspectRatio;
    if (!Viewport) return;
    Viewport->Stereo.EffectOutput = output;
    Viewport->Stereo.EffectSplit = pictureAspectRatio;
}

void CSceneFxStereoscopy::SetUserScale(float scale)
{
    if (Viewport) Viewport->Stereo.UserScale = scale;
}

void CSceneFxStereoscopy::CreateBitmaps()
{
    if (!HasPrograms()) return;
    AddBitmap({ "FxStereoLeft" });
    AddBitmap("FxStereoRight", GetSceneBitmap(0));
}

void CSceneFxStereoscopy::CreateShaders()
{
    if (!HasPrograms()) return;
    // A shader is added even for a program that is null, so that the numbers of the later shaders
    // stay the same. GetCompositionShader turns such a shader down.
    for (CPlugFilePHlsl* program :
         { PHlsl_AnaglyphFullColor.Get(), PHlsl_AnaglyphHalfColor.Get(), PHlsl_AnaglyphLinear.Get() })
        AddShader(kAnaglyphPass).SetPassPixelShader(0, program);
    AddShaders(kPasses);
}

bool CSceneFxStereoscopy::NeedsComposition() const
{
    return Output == LineEvenOdd || Output == LineOddEven || Output == DbgBlend || (Output == RedCyan && HasPrograms());
}

CPlugShaderApply* CSceneFxStereoscopy::GetCompositionShader() const
{
    if (Output == DbgBlend) return GetShader(kBlend);
    // Callers ask only if NeedsComposition is true, so what remains here are the two interlaced
    // outputs.
    if (Output != RedCyan) return GetShader(kInterlace);
    CPlugFilePHlsl* const programs[] = { PHlsl_AnaglyphFullColor.Get(), PHlsl_AnaglyphHalfColor.Get(),
                                         PHlsl_AnaglyphLinear.Get() };
    return AnaglyphColor < std::size(programs) && programs[AnaglyphColor] ? GetShader(kAnaglyph + u32(AnaglyphColor))
                                                                          : nullptr;
}

bool CSceneFxStereoscopy::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (target.StereoPassCount < 2 || !target.Camera || !Viewport) return false;
    const bool isInterlaced = Output == LineEvenOdd || Output == LineOddEven;
    // This has to come before NeedsComposition and GetCompositionShader, because both depend on
    // the output.
    if (isInterlaced && GetDeviceLevel() < kLevelOfInterlacing) Output = RedCyan;
    CPlugShaderApply* const composition = NeedsComposition() ? GetCompositionShader() : nullptr;
    if (NeedsComposition() && !composition) return false;

    CHmsCamera& camera = *target.Camera;
    SFxEyeCamera view{ camera.Projection, camera.Location };
    // Each eye gets half the width or height of the target, so its frustum is halved too and
    // shapes keep their proportions: XMin and XMax of -1 and 1 become -0.5 and 0.5.
    if (SplitRatio == Split) {
        if (Output == LeftRight || Output == RightLeft) view.Frustum.XMin *= 0.5f, view.Frustum.XMax *= 0.5f;
        if (Output == TopBottom || Output == BottomTop) view.Frustum.YMin *= 0.5f, view.Frustum.YMax *= 0.5f;
    }

    const u32 count = Output == Left || Output == Right ? 1 : 2;
    // With LineOddEven, pass 0 draws the right eye and pass 1 the left one. With Right, the single
    // pass 0 draws the right eye.
    const bool isRightFirst = Output == RightLeft || Output == BottomTop || Output == LineOddEven || Output == Right;
    const bool nextShowedSameMoment = target.NextShowsSameMoment;
    for (u32 pass = 0; pass < count; ++pass) {
        // The restorer lives for one pass, so the second eye starts from the original camera and
        // not from that of the first eye.
        const CHmsCameraRestorer restorer(camera);
        const bool isRight = (pass == 1) != isRightFirst;
        const GmScaleOffset2 window = CHmsCamera::GetSplitScreenRect(isRight, Output);
        camera.DrawRect.Map(window);
        if (camera.FovRectEnable) camera.FovRect.Map(window);
        const SFxEyeCamera eye = GetEye(view, isRight, camera);
        // This needs the location of the camera between the eyes, so it must be computed before
        // SetLocationNow replaces it.
        target.ZoneToEye = GmIso4(eye.Location).Invert().MultLeft(camera.Location).MultLeft(camera.ViewIso);
        camera.SetLocationNow(eye.Location);
        camera.Projection = eye.Frustum;
        // During the first of two passes, effects further in learn that the same moment is drawn
        // once more. CSceneFxSuperSample then waits with its next sample. The last pass hands on
        // what the caller had set.
        target.NextShowsSameMoment = nextShowedSameMoment || pass + 1 < count;
        DrawEye(nod, target, pass);
    }
    target.NextShowsSameMoment = nextShowedSameMoment;
    target.EyePass = 0;
    target.ZoneToEye.reset();
    if (!composition) return true;

    SetGpuParam(*composition, "GrayToFullColor", { AnaglyphColorFactor, 0, 0, 1 });
    SetGpuParam(*composition, "ColorRotLeft", kColorsOfLeftEye);
    SetGpuParam(*composition, "ColorRotRight", kColorsOfRightEye);
    DrawFullScreen(target, *composition);
    return true;
}

SFxEyeCamera CSceneFxStereoscopy::GetEye(SFxEyeCamera camera, bool isRight, const CHmsCamera& convergenceCamera) const
{
    // These cameras already contain the distance between the eyes, so separation and convergence
    // are not applied again. Index 0 is the left eye, 1 the right one.
    if (ExternalControl && ExternalEyes) {
        camera = (*ExternalEyes)[isRight];
    } else {
        const CHmsStereo& stereo = Viewport->Stereo;
        const SHmsStereoView eye =
            CHmsCamera::GetStereoEye({ camera.Frustum, camera.Location, stereo.GetStereoSeparation(),
                                       stereo.GetStereoConvergence(convergenceCamera) },
                                     isRight);
        camera = { eye.Frustum, eye.Location };
    }
    // In an interlaced picture, one eye has the lower line of each pair, so the view of this eye moves down by one
    // line.
    if (Output == (isRight ? LineEvenOdd : LineOddEven)) {
        // For a frustum 2 high and 1080 lines, one line is about 0.00185. The lower limit of 1
        // avoids a division by zero.
        const float line = (camera.Frustum.YMax - camera.Frustum.YMin) / float(std::max(Viewport->GetSize().y, 1u));
        camera.Frustum.YMin -= line;
        camera.Frustum.YMax -= line;
    }
    return camera;
}

void CSceneFxStereoscopy::DrawEye(CSceneFxNod& nod, CHmsTextureTarget& target, u32 pass) const
{
    using P = SHmsDrawParams;
    target.EyePass = 0;
    if (NeedsComposition()) {
        target.EyePass = pass;
        // The pass chooses the bitmap, not the eye: with LineOddEven, the right eye comes first
        // and lands in kLeft, which the interlace program shows on even lines.
        return nod.RenderInputTo(target, GetBitmap(pass == 0 ? kLeft : kRight));
    }
    // Both eyes go to the same destination here. The second pass must therefore leave the first
    // picture alone: it either writes other colour channels or does not clear.
    P params = nod.GetDrawParams();
    if (Output == RedCyan) { // one eye writes red, the other one the remaining colours
        params.Flags &= ~P::kWritesAll;
        if (pass == 0)
            params.Flags |= P::kWritesRed | P::kWritesAlpha;
        else
            params.Flags = (params.Flags & ~0x4u) | P::kWritesGreen | P::kWritesBlue | P::kWritesAlpha | 0x18;
    } else if (pass == 1)
        params.Flags &= ~P::kClears;
    nod.RenderInputTo(target, target.CurrentEffectDestination, &params);
}
