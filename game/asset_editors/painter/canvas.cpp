/*
 * Lays the painter's tools onto the texture: each tool sets the samplers and constants of a
 * shader, and m_Surfaces then draws with it. The constructor puts the output bitmap in place of
 * the model's own texture, and the destructor puts the texture back. The shaders read the target
 * bitmap, while the model shows the output bitmap. Project draws the unwrapped solid through
 * DrawTool, as a preview or for good; the other tools go through DrawShader.
 */
#include "game/asset_editors/painter/canvas.h"

#include "game/asset_editors/painter/paint_solid.h"
#include "game/asset_editors/painter/surfaces.h"
#include "game/menus/painter_setting.h"
#include "plug/geometry/solid.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

static CMwNodRef<CPlugShader> LoadShader(FidNodRef<CPlugMaterial>& material)
{
    return material.GetOrLoad() ? material.Nod->GetShader() : nullptr;
}

// Does nothing if the shader is null or has no sampler of this name. The constructor relies on
// this when it offers the same two names to three shaders.
static void SetSampler(CPlugShader* shader, std::string_view name, CPlugBitmap* bitmap)
{
    CPlugBitmapApply* const sampler = shader ? shader->FindSampler(name) : nullptr;
    if (!sampler) return;
    sampler->Bitmap = bitmap;
    shader->MarkChanged();
}

// Writes the value into each place where a pass of the shader keeps this constant. Returns false
// if there is no such place, so that Project can choose another way to set the colour.
static bool SetConstant(CPlugShader& shader, const char* name, const GmVec4& value)
{
    const std::vector<std::span<GmVec4>> places = shader.CollectPassGpuParams(CMwId(name));
    for (const std::span<GmVec4> place : places)
        if (!place.empty()) place[0] = value;
    if (!places.empty()) shader.MarkChanged();
    return !places.empty();
}

static GmVec4 WithAlpha(const GmColor& color, float alpha) { return { color.r, color.g, color.b, alpha }; }

CPaintCanvas::CPaintCanvas(CPaintSurfaces& surfaces, CGameCtnPainterSetting& setting, CPlugTree& model)
    : ToolImageShader(LoadShader(setting.MaterialPaint)), m_Surfaces(surfaces), m_Model(&model),
      m_OriginalTexture(surfaces.Target.Render->Bitmap), m_Mask(new CPlugBitmap),
      m_FillShader(LoadShader(setting.MaterialFillColor)), m_LayerShader(LoadShader(setting.MaterialLayerBlend))
{
    // This must come before BuildPaintSolid, which picks the parts of the model by the output
    // bitmap and would find none while they still show the original texture.
    ReplaceTreeBitmap(model, *m_OriginalTexture, *surfaces.Output.Bitmap);
    UnwrappedSolid = BuildPaintSolid(model, *surfaces.Output.Bitmap);
    surfaces.Output.Render->AddSolid(*UnwrappedSolid, {});
    m_Mask->TexAddressU = m_Mask->TexAddressV = EPlugTexAddress::Clamp;
    SetMask({});
    // The mask bitmap is bound once here. SetMask later changes the image inside it, so the
    // samplers need no update.
    for (CPlugShader* const shader : { ToolImageShader.Get(), m_FillShader.Get(), m_LayerShader.Get() }) {
        SetSampler(shader, "Diffuse", surfaces.Target.Bitmap.Get());
        SetSampler(shader, "SubObject", m_Mask.Get());
    }
}

// The members still exist while this body runs, so m_OriginalTexture and m_Model can be used here.
CPaintCanvas::~CPaintCanvas() { ReplaceTreeBitmap(*m_Model, *m_Surfaces.Output.Bitmap, *m_OriginalTexture); }

void CPaintCanvas::SetMask(CMwNodRef<CPlugFileImg> image)
{
    if (image)
        m_Mask->SetImage(std::move(image));
    else
        m_Mask->SetGeneratedImage({ 1, 1, 1, 1 }, 16, 16);
}

void CPaintCanvas::SetImage(CPlugBitmap* image) { SetSampler(ToolImageShader.Get(), "Sticker", image); }
void CPaintCanvas::SetDepthFade(CPlugBitmap* picture) { SetSampler(ToolImageShader.Get(), "Fading", picture); }

const CPlugFileImg* CPaintCanvas::GetImage() const
{
    const CPlugBitmapApply* const sampler = ToolImageShader ? ToolImageShader->FindSampler("Sticker") : nullptr;
    return sampler && sampler->Bitmap ? sampler->Bitmap->Image.Get() : nullptr;
}

const CPlugBitmap& CPaintCanvas::GetShown() const { return *m_Surfaces.Output.Bitmap; }
bool CPaintCanvas::ShowsTexture(const CPlugTree& tree) const { return FindTexCoordLayer(tree, GetShown()) >= 0; }

static void SetMatrix(CPlugBitmapApply& sampler, const GmMat4& matrix)
{
    // The transform is a plain list of 16 numbers, row after row. Without clearing it, each call
    // would append another 16.
    sampler.TexCoordTransform.clear();
    for (const auto& [x, y, z, w] : matrix.Rows)
        sampler.TexCoordTransform.insert(sampler.TexCoordTransform.end(), { x, y, z, w });
}

// Needs an image and a depth picture. If either is missing, nothing is drawn, and the surfaces
// stay as they were.
void CPaintCanvas::Project(const SProjection& projection, bool commit)
{
    CPlugBitmapApply* const fading = ToolImageShader ? ToolImageShader->FindSampler("Fading") : nullptr;
    if (!GetImage() || !fading || !fading->Bitmap) return;
    // This sampler exists, because GetImage has just found a bitmap in it.
    SetMatrix(*ToolImageShader->FindSampler("Sticker"), projection.Image);
    SetMatrix(*fading, projection.Fade);
    auto* const generic = NodAs<CPlugShaderGeneric>(ToolImageShader.Get());
    // A shader without the constant "ToModulate" gets colour and opacity as its global colour
    // instead, provided that it is a generic shader.
    if (!SetConstant(*ToolImageShader, "ToModulate", WithAlpha(projection.Color, projection.Opacity)) && generic)
        generic->SetGlobalColor(projection.Color, projection.Opacity, false, false);
    SetConstant(*ToolImageShader, "Shiny", { 0, 0, 0, projection.Shininess });
    // Set anew for each drawing, because ToolImageShader can be replaced from outside, and
    // CPaintGutter::Fill leaves a white shader on the solid that it gets.
    SetChildShaders(*UnwrappedSolid->GetTree(), ToolImageShader.Get());
    m_Surfaces.DrawTool(commit);
}

void CPaintCanvas::Fill(const GmColor& color, float shininess)
{
    if (!m_FillShader) return;
    // The alpha of the fill colour carries the shininess, not an opacity.
    SetConstant(*m_FillShader, "FillColor", WithAlpha(color, shininess));
    m_Surfaces.DrawShader(*m_FillShader);
}

void CPaintCanvas::BlendLayer(CPlugBitmap& layer, float shininess)
{
    if (!m_LayerShader || !m_LayerShader->FindSampler("Layer")) return;
    SetSampler(m_LayerShader.Get(), "Layer", &layer);
    SetConstant(*m_LayerShader, "FillAlpha", { shininess, 0, 0, 1 });
    SetConstant(*m_LayerShader, "Shiny", { 0, 0, 0, shininess });
    m_Surfaces.DrawShader(*m_LayerShader);
}

// Builds its own shader for each call, with the target as the first texture and the layer
// multiplied onto it. It does not use the mask.
void CPaintCanvas::Multiply(CPlugBitmap& layer)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { 1, 1, 1 });
    const auto add = [&](CPlugBitmap* bitmap, CPlugBitmapApply::ETextureOp operation) {
        CPlugBitmapApply& texture = *shader->AddBitmapApply(bitmap, operation, 0);
        // Otherwise the bitmap's own settings would take the place of the clamping and filtering
        // chosen here.
        texture.Flags.UseBitmapDefaults = false;
        texture.TexAddressU = texture.TexAddressV = EPlugTexAddress::Clamp;
        return &texture;
    };
    // Point filtering takes each texel of the target as it is, so that drawing the texture onto
    // itself does not blur it.
    add(m_Surfaces.Target.Bitmap.Get(), CPlugBitmapApply::Replace)->WantedFiltering = CPlugBitmapSampler::Point;
    add(&layer, CPlugBitmapApply::Modulate);
    m_Surfaces.DrawShader(*shader);
}
