/*
 * Draws a bitmap over the whole destination of an effect, with its channels mixed by a matrix and
 * its coordinates fitted to a camera window. SFxCopyPass::Draw makes its shader on first use and
 * then sets the source, the matrix and the switches again on each call.
 */
#include "scene/effects/copy_pass.h"

#include "scene/effects/copy_programs.h"
#include "scene/effects/fx_compo.h"

// Each vector holds the weights of the source channels for one channel of the result. One
// component is spread to all channels as grey; with two, blue and alpha become 0.
std::array<GmVec4, 4> GetFxCopyMatrix(u32 componentCount, bool showsAlpha, float colorScale)
{
    if (componentCount == 4 && showsAlpha)
        return {
            GmVec4{ 0, 0, 0, colorScale }, { 0, 0, 0, colorScale }, { 0, 0, 0, colorScale }, { 0, 0, 0, colorScale }
        };
    if (componentCount == 1) return { GmVec4{ colorScale }, { colorScale }, { colorScale }, { colorScale } };
    const float rest = componentCount == 2 ? 0 : colorScale;
    return { GmVec4{ colorScale }, { 0, colorScale }, { 0, 0, rest }, { 0, 0, 0, rest } };
}

// The window must not be empty. A window from -1 to 1 gives scale 1 and offset 0; YMin 0 and YMax
// 1 give scale 2 and offset 0, so the coordinates 0 to 0.5 cover the whole picture.
GmVec4 GetFxWindowScaleOffset(const GmRect& window)
{
    const float x = 2 / (window.XMax - window.XMin), y = 2 / (window.YMax - window.YMin);
    return { x, y, x * (window.XMax / 2 - 0.5f), y * (window.YMax / 2 - 0.5f) };
}

void SFxCopyPass::Draw(CHmsTextureTarget& target, CPlugBitmap& source, float colorScale, EColorSpace colorSpace,
                       bool usesCameraWindow)
{
    // Replaces OfSource by one of the other two, so the code below only has to test for AsShown.
    if (colorSpace > AsStored) colorSpace = source.IsLdrColor() && source.Flags.LdrColorSpace ? AsStored : AsShown;
    const CPlugBitmap* const out = target.CurrentEffectDestination;
    const bool isForScreen = !out || (out->IsLdrColor() && out->Flags.LdrColorSpace);
    if (!m_Shader) {
        m_Shader = MakeFxShader();
        m_Shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { 1, 1, 1 });
        AddFxSampler(*m_Shader, &source, { 0, CPlugBitmapApply::Replace });
        SetFxPrograms(*m_Shader, &kCopyPixelProgram, &kCopyVertexProgram);
    }
    CPlugBitmapApply& sampler = *m_Shader->BitmapApply[0];
    SetUpFxSampler(sampler, &source, IsFiltered ? CPlugBitmapSampler::Bilinear : CPlugBitmapSampler::Point);
    sampler.Flags.SrgbToLinear = isForScreen && colorSpace == AsShown && source.Flags.LdrColorSpace;

    // One stop doubles the colours: Exposure 1 and colorScale 0.5 cancel out.
    SetGpuParam(*m_Shader, "Mat4",
                GetFxCopyMatrix(source.GetImageNbComp(), ShowsAlpha, std::exp2(Exposure) * colorScale));
    SetGpuParam(*m_Shader, "IsHdrStops", { float(IsHdrStops) });
    SetGpuParam(*m_Shader, "IsInf", { float(IsInf) });
    SetGpuParam(*m_Shader, "IsNan", { float(IsNan) });
    const bool hasWindow = usesCameraWindow && target.Camera;
    SetGpuParam(*m_Shader, "TcScaleTrans",
                hasWindow ? GetFxWindowScaleOffset(target.Camera->DrawRect) : GmVec4{ 1, 1 });
    u32 flags = target.kDefault;
    if (source.Flags.IsOriginTop) flags |= target.kFromTop;
    if (target.AreEffectsDrawn) target.DrawFullScreen(target.CurrentEffectDestination, *m_Shader, flags);
}
