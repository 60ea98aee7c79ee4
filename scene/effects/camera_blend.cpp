/*
 * Works in two phases, which Draw chooses by CaptureEnable. While it is set, the live picture is
 * copied into the bitmap and shown from there; after that, the live picture passes through and the
 * bitmap is laid over it with CaptureWeight as its opacity. Blending waits until each linked
 * graphics processor has been counted as captured, and a new capture, a resize or a change of
 * activity resets that count.
 */
#include "scene/effects/camera_blend.h"

#include "scene/effects/fx_nod.h"
#include "system/machine/graphics_adapter.h"

MW_CLASS_TABLE(CSceneFxCameraBlend) = {
    .ClassId = 0x0A079000,
    .Factory = MwNew<CSceneFxCameraBlend>,
    .Members = {
        FIELD(CaptureEnable),
        FIELD(CaptureWeight, .Min = 0, .Max = 1),
    },
};

static constexpr SFxTarget kTarget = { "FxBlend" };
static constexpr SFxPass kPasses[] = {
    { .Label = "Copy", .Samplers = { { 0 } } },
    { .Label = "Blend", .Samplers = { { 0 } }, .Blend = kBlendAlpha },
};

void CSceneFxCameraBlend::SetCaptureEnable(bool isEnabled)
{
    // Only a switch from off to on starts anew; setting true again keeps the count.
    if (isEnabled && !CaptureEnable) m_CapturedGpuCount = 0;
    CaptureEnable = isEnabled;
}

void CSceneFxCameraBlend::CreateBitmaps() { AddBitmap(kTarget); }

void CSceneFxCameraBlend::CreateShaders()
{
    AddShaders(kPasses);
    GetShader(0)->SetVertexColorMode(CPlugShaderGeneric::Disabled, {});
}

bool CSceneFxCameraBlend::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    CPlugShaderApply *const copy = GetShader(0), *const blend = GetShader(1);
    if (!copy || !blend) return false;
    if (CaptureEnable) {
        nod.RenderInputTo(target, GetBitmap(0));
        DrawFullScreen(target, *copy);
        if (target.AreEffectsDrawn && m_CapturedGpuCount < GraphicsAdapter.LinkedGpuCount) ++m_CapturedGpuCount;
        return true;
    }
    nod.PassInputOn(target);
    if (m_CapturedGpuCount < GraphicsAdapter.LinkedGpuCount) return true;
    blend->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, {}, CaptureWeight);
    DrawFullScreen(target, *blend);
    return true;
}
