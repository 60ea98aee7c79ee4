#pragma once

#include "hms/view/paint_device.h"
#include "plug/file/bitmap_render.h"
#include "plug/file/block_compression.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"
#include "tests/recording_viewport.h"

// A device whose surfaces are arrays of pixels. It draws only roughly what the skin painter asks of it: a solid with a
// colour, for example, always covers the first half of the pixels.
class CPaintingViewport : public CRecordingViewport, public CHmsPaintDevice {
public:
    using CPicture = std::vector<u32>; // 0xAARRGGBB

    u32 Room = 1000; // how many surfaces fit into the viewport's memory
    const CHmsSolidVisCst_Dynamic* Constants = nullptr;
    bool ReadsBack = true;
    std::map<const CPlugBitmap*, CPicture> Surfaces;
    // The texts of the pixel programs of all shaders that were drawn over a whole picture, or "" for a shader without a
    // program. Shaders that only fill the picture with one colour are left out.
    std::vector<std::string> Programs;

    void SetModelConstants(CHmsItem&, const CHmsSolidVisCst_Dynamic* constants) override { Constants = constants; }
    bool CreateSurface(CPlugBitmap& bitmap) override
    {
        if (Surfaces.contains(&bitmap)) return true;
        if (Surfaces.size() == Room) return false;
        const SPlugImgLayout& size = bitmap.Image->Layout();
        Surfaces[&bitmap].resize(size_t(size.Width) * size.Height);
        return true;
    }
    bool RestoreSurface(CPlugBitmap& bitmap) override { return Surfaces.contains(&bitmap); }
    void ExchangeSurfaces(CPlugBitmap& a, CPlugBitmap& b) override { std::swap(Surfaces.at(&a), Surfaces.at(&b)); }
    bool ReadBackBitmap(CPlugBitmap& bitmap) override
    {
        if (!ReadsBack) return false;
        const SPlugImgLayout& size = bitmap.Image->Layout();
        std::vector<u8> bytes;
        for (const u32 pixel : Surfaces.at(&bitmap))
            for (const u32 shift : { 0, 8, 16, 24 }) bytes.push_back(u8(pixel >> shift));
        bitmap.Image->SetPixels({ EPlugImgFormat::Bgra, 4, size.Width, size.Height }, std::move(bytes));
        return true;
    }
    void RenderBitmap(CPlugBitmap& bitmap) override
    {
        CPicture& picture = Surfaces.at(&bitmap);
        const auto take = [](EPlugTrigger& trigger) {
            const bool isOn = trigger != EPlugTrigger::None;
            if (trigger == EPlugTrigger::Once) trigger = EPlugTrigger::None;
            return isOn;
        };
        auto* const render = NodAs<CPlugBitmapRenderSolid>(bitmap.Render.Get());
        if (!render) {
            // The painter makes the icon of a skin from two pictures: first the white shape of the model, then the
            // model in its colours. Here the model covers only one pixel.
            const bool isShape = m_CameraPictures++ % 2 == 0;
            std::ranges::fill(picture, 0);
            picture[picture.size() / 2] = isShape ? 0xFFFFFFFF : 0x00102030;
            return;
        }
        if (render->TriggerRender == EPlugTrigger::None) return;
        if (take(render->TriggerClearRGBA)) std::ranges::fill(picture, render->ClearColor);
        if (take(render->TriggerBitmap)) picture = Read(*render->Bitmap);
        if (take(render->TriggerShader)) DrawShader(*render->Shader, picture);
        if (take(render->TriggerSolid))
            for (const auto& solid : render->Solids) DrawSolid(*solid.Solid->GetTree(), picture);
    }

private:
    u32 m_CameraPictures = 0;

    CPicture Read(const CPlugBitmap& bitmap) const
    {
        if (const auto surface = Surfaces.find(&bitmap); surface != Surfaces.end()) return surface->second;
        const SPlugImgLayout& size = bitmap.Image->Layout();
        CPicture picture;
        for (u32 y = 0; y < size.Height; ++y)
            for (u32 x = 0; x < size.Width; ++x) picture.push_back(DecodePixel(*bitmap.Image, x, y).value_or(0));
        return picture;
    }

    static std::optional<u32> FindColor(const CPlugShader& shader, const char* constant)
    {
        const auto places = shader.CollectPassGpuParams(CMwId(constant));
        if (places.empty()) return {};
        const auto [r, g, b, a] = places[0][0];
        const auto byte = [](float x) { return u32(std::lround(x * 255)); };
        return byte(a) << 24 | byte(r) << 16 | byte(g) << 8 | byte(b);
    }

    void DrawShader(const CPlugShader& shader, CPicture& picture)
    {
        if (const std::optional<u32> color = FindColor(shader, "FillColor")) {
            std::ranges::fill(picture, *color);
            return;
        }
        const auto* const program = shader.Passes.empty() ? nullptr : shader.Passes[0]->GetPixelProgram();
        const std::string text = program ? program->Text : "";
        Programs.push_back(text);
        const CPicture first = Read(*shader.BitmapApply[0]->Bitmap), second = Read(*shader.BitmapApply[1]->Bitmap);
        for (size_t i = 0; i < picture.size(); ++i) {
            if (text.find("t0.a") != text.npos) // this program shows the alpha of the first picture as a grey
                picture[i] = 0xFF000000 | (first[i] >> 24) * 0x010101;
            else if (text.find("RgbMask") != text.npos)
                picture[i] = (first[i] & 0xFFFFFF) | second[i] << 24;
            else if (!text.empty())
                picture[i] = first[i] | 0xFF000000;
            else // a shader without a program multiplies the two pictures
                for (const u32 shift : { 0, 8, 16, 24 }) {
                    const u32 part = (first[i] >> shift & 0xFF) * (second[i] >> shift & 0xFF) / 255;
                    picture[i] = (picture[i] & ~(0xFFu << shift)) | part << shift;
                }
        }
    }

    static void DrawSolid(CPlugTree& tree, CPicture& picture)
    {
        if (tree.GetChilds().empty()) return;
        if (const std::optional<u32> color = FindColor(*tree.GetChilds()[0]->GetShader(), "ToModulate"))
            std::fill_n(picture.begin(), picture.size() / 2, *color);
        else
            std::ranges::fill(picture, 0xFFFFFFFF); // a shader without the constant `ToModulate` paints all white
    }
};
