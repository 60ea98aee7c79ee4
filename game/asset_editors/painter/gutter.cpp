/*
 * Widens the painted parts of a texture beyond their edges, in three steps on the graphics device.
 * Fill first draws the solid in white as a mask, then makes one masked picture of the target's
 * colours and one of its alpha, which both grow by the gutter width, and at last joins the two in
 * the target. Alpha travels as a grey picture of its own, because the alpha of the masked pictures
 * holds the mask. On weak devices there are no pictures, and the class does nothing.
 */
#include "game/asset_editors/painter/gutter.h"

#include "game/asset_editors/painter/paint_solid.h"
#include "hms/view/paint_device.h"
#include "plug/geometry/solid.h"
#include "plug/shading/device_level.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/shader_apply.h"

// Programs for the graphics device. The comments inside their texts name the samplers.
static const std::string kMasked = "ps_1_1\t\t\t\t\r\n"
                                   "// Decl(t0, Src)\t\r\n"
                                   "// Decl(t1, Mask)\t\r\n"
                                   "tex t0\t\t\t\t\r\n"
                                   "tex t1\t\t\t\t\r\n";
// Keeps the colour where the mask is white and gives black with alpha 0 where it is black. The
// blue of the mask serves as alpha, because the mask has three components and no alpha of its own.
static const std::string kMaskedColor = kMasked + "mul r0.rgb, t0, t1\t\r\n"
                                                  "+mov r0.a , t1.b\t\r\n";
// Spreads the alpha of the target over red, green and blue: an alpha of 0.5 under a white mask
// becomes the grey (0.5, 0.5, 0.5) with alpha 1.
static const std::string kMaskedAlpha = kMasked + "mul r0.rgb, t0.a, t1\t\r\n"
                                                  "+mov r0.a , t1.b\t\t\r\n";
// Joins the pictures again: colour from the first, and alpha from the blue of the second, which is
// as good as its red or green because that picture is grey.
static const std::string kBoth = "ps_1_1\t\t\t\t\t\r\n"
                                 "// Decl(t0, RgbMask)\t\r\n"
                                 "// Decl(t1, AlphaMask)\t\r\n"
                                 "tex t0\t\t\t\t\t\r\n"
                                 "tex t1\t\t\t\t\t\r\n"
                                 "mov r0.rgb, t0\t\t\t\r\n"
                                 "+mov r0.a , t1.b\t\t\r\n";

CMwNodRef<CPlugShaderApply> NewWhiteShader()
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { 1, 1, 1 });
    shader->RenderFlags.ProjectorReceiver = false;
    shader->RenderFlags.IsFogEyeZEnable = shader->RenderFlags.IsFogPlaneEnable = false;
    // Mirrored parts of a texture turn their triangles round when the model is spread out, and a
    // single-sided shader would leave those out.
    shader->RenderFlags.IsDoubleSided = true;
    shader->SetShadowRecvGroups(0);
    return shader;
}

// Returns a shader that combines `first` and `second` by `program`, and draws the result over a whole picture.
static CMwNodRef<CPlugShader> NewShader(const std::string& program, const SPaintPicture& first,
                                        const SPaintPicture& second, CPlugBitmapApply::ETextureOp operation)
{
    const CMwNodRef<CPlugShaderApply> shader = NewWhiteShader();
    shader->AddBitmapApply(first.Bitmap, CPlugBitmapApply::Replace, 0);
    shader->AddBitmapApply(second.Bitmap, operation, 0);
    const CMwNodRef<CPlugFilePsh> file = new CPlugFilePsh;
    file->Text = program;
    shader->SetPassPixelShader(0, file.Get());
    return shader.Get();
}

CPaintGutter::CPaintGutter(CHmsPaintDevice& device, const SPaintPicture& target) : m_Device(device)
{
    if (SPlugDeviceLevel::GetCurrent().Major <= 2) return; // weak devices do without the gutter
    constexpr u32 kWidth = 64;                             // in texels
    const SPlugImgLayout& size = target.Bitmap->Image->Layout();
    // The order must match EPicture: three components for kMask, four each for kColor and kAlpha,
    // which need an alpha to hold the mask.
    for (const u32 nbComp : { 3, 4, 4 }) {
        const SPaintPicture& picture = m_Pictures.emplace_back(size.Width, size.Height, nbComp);
        picture.Bitmap->SetWantMipMapping(false);
    }
    // These shaders stay bound to the target given here and to the mask, so Fill has to get the
    // same target.
    m_Pictures[kColor].Render->Shader = NewShader(kMaskedColor, target, m_Pictures[kMask], CPlugBitmapApply::Modulate);
    m_Pictures[kAlpha].Render->Shader = NewShader(kMaskedAlpha, target, m_Pictures[kMask], CPlugBitmapApply::Modulate);
    m_Pictures[kColor].Render->GutterTexelCount = m_Pictures[kAlpha].Render->GutterTexelCount = kWidth;
}

// Also returns true if there are no pictures, so a weak device does not count as a failure.
bool CPaintGutter::CreateSurfaces()
{
    return std::ranges::all_of(m_Pictures, [this](const auto& each) { return m_Device.CreateSurface(*each.Bitmap); });
}

void CPaintGutter::Fill(SPaintPicture& target, CPlugSolid& solid)
{
    if (m_Pictures.empty()) return;
    // This replaces the shaders of the solid's children and does not put them back. Whoever draws
    // the solid next must set its shader first.
    SetChildShaders(*solid.GetTree(), NewWhiteShader().Get());
    CPlugBitmapRenderSolid& mask = *m_Pictures[kMask].Render;
    // The solid of the previous call is still in the list and would be drawn as well.
    mask.Solids.clear();
    mask.AddSolid(solid, {});
    mask.TriggerClearRGBA = mask.TriggerSolid = EPlugTrigger::Once;
    m_Device.RenderBitmap(*m_Pictures[kMask].Bitmap);

    // The device must not draw `target` anew while it makes the colour and alpha pictures from `target`.
    target.Render->TriggerRender = EPlugTrigger::None;
    // Both pictures must be finished before the target is drawn below, since they read the target
    // and the drawing overwrites it.
    for (const EPicture each : { kColor, kAlpha }) {
        m_Pictures[each].Render->TriggerShader = EPlugTrigger::Once;
        m_Device.RenderBitmap(*m_Pictures[each].Bitmap);
    }
    target.Render->TriggerRender = EPlugTrigger::EachFrame;

    target.Render->Shader = NewShader(kBoth, m_Pictures[kColor], m_Pictures[kAlpha], CPlugBitmapApply::Replace);
    target.Render->TriggerShader = EPlugTrigger::Once;
    m_Device.RenderBitmap(*target.Bitmap);
    // The joining shader serves just this one drawing. Later drawings of the target do without it.
    target.Render->Shader = nullptr;
}
