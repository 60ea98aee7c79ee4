/*
 * Manages the bitmaps and shaders of an effect and draws with them. CreateResources fills both
 * lists through CreateBitmaps and CreateShaders, and Render brings them into line with the
 * viewport before it calls Draw. m_ResourceViewport tells for which viewport the lists were made;
 * when Rebuild clears it, CreateResources starts afresh. The free functions set up shaders,
 * samplers and lookup bitmaps for effects.
 */
#include "scene/effects/fx_compo.h"

#include "plug/file/file_gen.h"
#include "scene/effects/fx_nod.h"

#include <algorithm>
#include <cstring>

MW_CLASS_TABLE(CSceneFxCompo) = {
    .ClassId = 0x0A076000,
};

void CSceneFxCompo::CreateResources()
{
    if (!Viewport) return;
    if (m_ResourceViewport.Get() != Viewport.Get()) {
        m_ResourceViewport = Viewport.Get();
        m_Bitmaps.clear();
        m_Shaders.clear();
        // Forgetting the size makes the next Render call OnViewportResized for the new bitmaps
        // too.
        m_LastViewportSize = {};
    }
    if (m_Bitmaps.empty() && m_Shaders.empty()) {
        // The bitmaps come first, because AddShader looks them up by number.
        CreateBitmaps();
        CreateShaders();
    }
    if (!m_CreatesDeviceResourcesEarly) return;
    for (const SBitmap& bitmap : m_Bitmaps)
        if (bitmap.Bitmap) Viewport->CreateBitmap(*bitmap.Bitmap, bitmap.SizeRatio);
    for (const SShader& shader : m_Shaders) Viewport->CreateShader(*shader.Shader);
}

void CSceneFxCompo::Rebuild()
{
    // If nothing has been made yet, the new settings simply count when the resources are first
    // made.
    if (!m_ResourceViewport) return;
    m_ResourceViewport = nullptr;
    CreateResources();
}

void CSceneFxCompo::Render(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (m_ResourceViewport.Get() != Viewport.Get()) CreateResources(); // the camera moved to another viewport
    if (Viewport && m_LastViewportSize != Viewport->GetSize()) {
        m_LastViewportSize = Viewport->GetSize();
        OnViewportResized();
    }
    // A failed Draw must not break the chain: the picture then goes on without this effect.
    if (!Draw(nod, target)) nod.PassInputOn(target);
}

CPlugBitmap& CSceneFxCompo::AddBitmap(const SFxTarget& target)
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    if (target.IsFloat)
        bitmap->InitAsFloatRenderTarget(target.FixedSize.x, target.FixedSize.y, target.NbComp, true);
    else
        bitmap->InitAsRenderTarget(target.FixedSize.x, target.FixedSize.y, target.NbComp == 4, true);
    bitmap->WantedColorDepth = target.ColorDepth;
    bitmap->SetRenderOption(false);
    // The bitmap follows the size of the screen only if neither Mul nor Div is 0. Otherwise it
    // keeps the FixedSize given above.
    bitmap->SetRenderAutoFit(target.Mul && target.Div, false);
    SetDeviceOrigin(*bitmap);
    m_Bitmaps.push_back({ target.Label, bitmap, { target.Mul, target.Div } });
    return *bitmap;
}

void CSceneFxCompo::AddBitmap(const char* label, CMwNodRef<CPlugBitmap> bitmap)
{
    // A null bitmap is added as well, so that the later ones keep their numbers. CreateResources
    // skips it.
    m_Bitmaps.push_back({ label, std::move(bitmap), { 1, 1 } });
}

void CSceneFxCompo::AddBitmaps(std::span<const SFxTarget> targets)
{
    for (const SFxTarget& target : targets) AddBitmap(target);
}

void CSceneFxCompo::SetDeviceOrigin(CPlugBitmap& bitmap) const
{
    bitmap.SetOriginFlags(Viewport && Viewport->Device.IsOriginTop, true);
}

CPlugShaderApply& CSceneFxCompo::AddShader(const SFxPass& pass)
{
    const CMwNodRef<CPlugShaderApply> shader = MakeFxShader();
    // A Target without a bitmap gives the sampler a null bitmap, which SetFxBitmap can replace
    // later.
    for (const SFxPass::SSampler& sampler : pass.Samplers) AddFxSampler(*shader, GetBitmap(sampler.Target), sampler);
    SetFxPrograms(*shader, pass.PixelProgram, pass.VertexProgram);
    shader->SetBlend(pass.Blend);
    AddShader(pass.Label, shader);
    return *shader;
}

void CSceneFxCompo::AddShader(const char* label, CMwNodRef<CPlugShaderApply> shader)
{
    m_Shaders.push_back({ label, std::move(shader) });
}

void CSceneFxCompo::AddShaders(std::span<const SFxPass> passes)
{
    for (const SFxPass& pass : passes) AddShader(pass);
}

void CSceneFxCompo::DrawFullScreen(CHmsTextureTarget& target, CPlugShader& shader, u32 flags) const
{
    // In a pass that draws nothing, the destination is only created on the device, so that it
    // exists once drawing begins. A null destination needs no creating.
    if (target.AreEffectsDrawn)
        target.DrawFullScreen(target.CurrentEffectDestination, shader, flags);
    else if (target.CurrentEffectDestination && Viewport)
        Viewport->CreateBitmap(*target.CurrentEffectDestination);
}

GmVec2 GetFxScaleToEvenSize(SHmsNat2 size)
{
    // A side of 5 gives 6 / 5 = 1.2, and an even side gives 1. A side of 0 also gives 1, which
    // avoids a division by zero.
    const auto get = [](u32 side) { return side ? float(side + side % 2) / float(side) : 1; };
    return { get(size.x), get(size.y) };
}

CMwNodRef<CPlugShaderApply> MakeFxShader()
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyVertex, {});
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->RenderFlags.IsFogEyeZEnable = shader->RenderFlags.IsFogPlaneEnable = false;
    return shader;
}

void SetFxPrograms(CPlugShaderApply& shader, const SFxProgram* pixelProgram, const SFxProgram* vertexProgram)
{
    // The casts are unchecked, so each program must be of the kind that its parameter names. A
    // null program leaves that stage of the shader as it is.
    if (vertexProgram) shader.SetPassVertexShader(0, static_cast<CPlugFileGPUV*>(vertexProgram->Build().Get()));
    if (pixelProgram) shader.SetPassPixelShader(0, static_cast<CPlugFileGPUP*>(pixelProgram->Build().Get()));
}

static void SetTexels(CPlugBitmap& bitmap, EPlugImgFormat format, u32 count, std::span<const std::byte> texels)
{
    std::vector<u8> pixels(texels.size());
    // The bytes are copied unchanged, so the numbers must already have the form that `format`
    // demands.
    std::memcpy(pixels.data(), texels.data(), pixels.size());
    CPlugFileGen& image = bitmap.InitAsGenerated(count, 1, format, 1);
    image.SetPixels(image.Layout(), std::move(pixels));
}

void SetFxTexels(CPlugBitmap& bitmap, std::span<const float> texels)
{
    SetTexels(bitmap, EPlugImgFormat::Rgba32F, u32(texels.size()), std::as_bytes(texels));
}

void SetFxTexels(CPlugBitmap& bitmap, std::span<const u16> texels)
{
    SetTexels(bitmap, EPlugImgFormat::Rgba16, u32(texels.size()), std::as_bytes(texels));
}

void SetFxBitmap(const CPlugShader& shader, u32 sampler, CPlugBitmap* bitmap)
{
    if (sampler < shader.BitmapApply.size()) shader.BitmapApply[sampler]->Bitmap = bitmap;
}

void SetFxBitmap(const CPlugShader& shader, const char* sampler, CPlugBitmap* bitmap)
{
    if (CPlugBitmapApply* const found = shader.FindSampler(sampler)) found->Bitmap = bitmap;
}

bool RequestFxBitmap(CHmsTextureTarget& target, CHmsTextureTarget::EContent content, const CPlugShader& shader,
                     const char* sampler)
{
    const CPlugBitmapApply* const found = shader.FindSampler(sampler);
    // Without a bitmap, the renderer would have nowhere to draw the content, so nothing is
    // requested.
    if (!found || !found->Bitmap) return false;
    target.BitmapRequests.push_back({ content, found->Bitmap, 0 });
    return true;
}

CPlugBitmapApply& AddFxSampler(CPlugShaderApply& shader, const CMwNodRef<CPlugBitmap>& bitmap,
                               const SFxPass::SSampler& settings)
{
    CPlugBitmapApply& sampler = *shader.AddBitmapApply(bitmap, CPlugBitmapApply::ETextureOp(settings.TextureOp), 0);
    SetUpFxSampler(sampler, bitmap.Get(), settings.Filtering);
    return sampler;
}

void SetUpFxSampler(CPlugBitmapSampler& sampler, CPlugBitmap* bitmap, CPlugBitmapSampler::EFiltering filtering)
{
    sampler.Bitmap = bitmap;
    sampler.Flags.UseBitmapDefaults = false;
    // Clamping keeps a blur near the border from picking up colours of the opposite edge.
    sampler.TexAddressU = sampler.TexAddressV = EPlugTexAddress::Clamp;
    sampler.TexAddressW = EPlugTexAddress::Wrap;
    sampler.WantedFiltering = filtering;
}
