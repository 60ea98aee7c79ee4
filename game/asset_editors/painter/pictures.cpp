/*
 * Renders two pictures on the graphics device: a typed text and an icon of the model. Each
 * constructor prepares a bitmap with its render, CreateSurfaces asks the device for the surface,
 * and Draw renders into it. CPaintText leaves the result in its bitmap, whereas CPaintIcon reads
 * its bitmap back twice and returns a new image put together from both passes.
 */
#include "game/asset_editors/painter/pictures.h"

#include "game/asset_editors/painter/gutter.h"
#include "hms/view/camera.h"
#include "hms/view/paint_device.h"
#include "hms/visual_id.h"
#include "plug/file/file_gen.h"
#include "plug/font/font.h"
#include "plug/geometry/solid.h"
#include "plug/shading/shader_apply.h"

// The device is kept as a reference, so it must outlive this object.
CPaintText::CPaintText(CHmsPaintDevice& device) : m_Device(device), m_Picture(512, 512, 4)
{
    m_Picture.Render->InvertY = m_Picture.Render->OnePixBorder = true;
    m_Picture.Bitmap->TexAddressU = m_Picture.Bitmap->TexAddressV = EPlugTexAddress::Clamp;
    m_Picture.Bitmap->SetForceBorderAlpha(true, 0);
    m_Picture.Bitmap->SetCanBeDeletedFromSystemMemory(true);
}

bool CPaintText::CreateSurfaces() { return m_Device.CreateSurface(*m_Picture.Bitmap); }

void CPaintText::Restore() { m_Device.RestoreSurface(*m_Picture.Bitmap); }

void CPaintText::Draw(const CPlugFont& font, std::u16string_view text)
{
    constexpr float kWidest = 1.8f; // how much of the picture a text may fill; the picture is 2 wide
    SPlugFontSize size = { 0.4f, 1 };
    float width = font.MeasureText(text, size);
    // A text that is too wide is made lower in proportion. At a width of 3.6 the height becomes
    // 0.4 * 1.8 / 3.6 = 0.2; the exchange hands the old width to the division and leaves 1.8 for
    // the centring below.
    if (width >= kWidest) size.Height *= kWidest / std::exchange(width, kWidest);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    font.BuildTextOnce(tree.Get(), text, { .Size = size }, { 1, 1, 1, 1 });
    GmIso4 place;
    // Half the width brings the middle of the text to x = 0.
    place.Transl.x = width / 2;
    tree->SetLocation(place);
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(tree.Get());

    CPlugBitmapRenderSolid& render = *m_Picture.Render;
    // Without this, the former text would be drawn along with the new one.
    render.Solids.clear();
    render.AddSolid(*solid, {});
    render.ClearColor = 0x00010101;
    // The triggers last for one render, so each call has to set them again.
    render.TriggerClearRGBA = render.TriggerSolid = EPlugTrigger::Once;
    m_Device.RenderBitmap(*m_Picture.Bitmap);
}

CPaintIcon::CPaintIcon(CHmsPaintDevice& device, CHmsCamera& camera)
    : m_Device(device), m_Render(new CPlugBitmapRenderCamera), m_Bitmap(new CPlugBitmap)
{
    constexpr u32 kSize = 128;
    m_Render->Camera = &camera;
    m_Render->InvertY = true;
    // The render leaves alpha out; Draw fills it in from a separate pass.
    m_Render->WriteAlpha = false;
    m_Render->VisibleMask = m_Render->VisibleRef = kVIdReflected;
    m_Bitmap->InitAsRenderTarget(kSize, kSize, true, false);
    m_Bitmap->SetPixelUpdate(CPlugBitmap::kRendered, m_Render.Get());
    m_Bitmap->WantedColorDepth = CPlugBitmap::kColor32b;
    m_Bitmap->Flags.IsOneBitAlpha = true;
}

bool CPaintIcon::CreateSurfaces() { return m_Device.CreateSurface(*m_Bitmap); }

// Draws the model first in plain white, to learn its shape, and then with its own shaders for the
// colours. The first pass becomes the alpha of the second.
CMwNodRef<CPlugFileImg> CPaintIcon::Draw(CPlugTree& model)
{
    const std::vector<CPlugTree*> trees = model.GetHierarchy();
    std::vector<CMwNodRef<CPlugShader>> shaders;
    // The old shaders are stored in the order of the trees, so the same index puts each one back.
    for (CPlugTree* const tree : trees) shaders.push_back(std::exchange(tree->Shader, NewWhiteShader().Get()));
    const auto draw = [this] {
        m_Device.RenderBitmap(*m_Bitmap);
        return m_Device.ReadBackBitmap(*m_Bitmap) ? m_Bitmap->Image->Pixels() : std::vector<u8>();
    };
    const std::vector<u8> shape = draw();
    // The shaders return before the second pass and before the early exit below, so a failed
    // read-back does not leave the model white.
    for (size_t i = 0; i < trees.size(); ++i) trees[i]->Shader = shaders[i];
    std::vector<u8> pixels = draw();
    if (pixels.empty() || shape.size() != pixels.size()) return {};
    // A pixel has four bytes. The first byte of the white picture becomes the fourth of the
    // coloured one, so a white pixel gives an alpha of 255.
    for (size_t i = 0; i + 3 < pixels.size(); i += 4) pixels[i + 3] = shape[i];
    const CMwNodRef<CPlugFileImg> icon = new CPlugFileGen;
    icon->SetPixels(m_Bitmap->Image->Layout(), std::move(pixels));
    // The pixels are copied as they lie, so the order of their rows must be copied with them.
    icon->IsTopFirst = m_Bitmap->Image->IsTopFirst;
    return icon;
}
