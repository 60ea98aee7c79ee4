/*
 * Makes images from computed colours, and stores them in archives. The functions that paint set
 * Kind to kPlain and hand SetPixels a layout, then or earlier packing each colour with ToArgb,
 * whose lowest byte is blue, as Bgra needs. Images of other kinds have a layout but no pixels,
 * both when they are constructed and when they are loaded.
 */
#include "plug/file/file_gen.h"

#include "core/archive_fields.h"
#include "core/gm/gm_real.h"

// clang-format off
MW_CLASS_TABLE(CPlugFileGen) = {
    .ClassId = 0x0902F000,
    .Factory = MwNew<CPlugFileGen>,
    .Chunks = {
        {0x000, kSaved, [](Self& image, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) image.ArchiveImage(archive);
        }},
    },
};
// clang-format on

u32 ToArgb(const GmColor& color, float alpha)
{
    const auto byte = [](float value) { return u32(UnitToByte(value)); };
    return byte(alpha) << 24 | byte(color.r) << 16 | byte(color.g) << 8 | byte(color.b);
}

// Returns 0 for the first of `count` indices, 1 for the last one, and the share of the way for those between.
static float Fraction(u32 index, u32 count) { return count > 1 ? float(index) / float(count - 1) : 0; }

CPlugFileGen::CPlugFileGen(EKind kind, const SPlugImgLayout& layout) : Kind(kind)
{
    if (kind == kPlain)
        SetPixels(layout, {});
    else
        SetLayoutAndDropPixels(layout);
}

void CPlugFileGen::ArchiveImage(CClassicArchive& archive)
{
    SPlugImgLayout layout = Layout();
    std::vector<u8> pixels = Pixels();
    DoFields(archive, Kind, layout.Format, layout.NbComp, layout.Width, layout.Height, layout.Depth, layout.MipCount,
             layout.Shape, IsTopFirst);
    // Layout and pixels pass through local copies, so that what was read can be checked before
    // SetPixels computes offsets from it.
    archive.DoArray(&pixels);
    // A default layout belongs to an image that was never filled. IsValid would refuse its width
    // of 0, so it has to leave here.
    if (archive.IsWriting || layout == SPlugImgLayout()) return;
    const bool isKnown =
        layout.Format < EPlugImgFormat::None && layout.Shape >= layout.Plane && layout.Shape <= layout.Cube;
    // IsValid must come before ByteCount, which needs at least one level. Kinds other than kPlain
    // must bring no bytes.
    if (!isKnown || !layout.IsValid() || pixels.size() != (Kind == kPlain ? layout.ByteCount() : 0))
        archive.ThrowCorrupted("The pixels of an image do not fit its size");
    if (Kind == kPlain)
        SetPixels(layout, std::move(pixels));
    else
        SetLayoutAndDropPixels(layout);
}

void CPlugFileGen::SetFlatColor(const GmVec4& color)
{
    const u32 argb = ToArgb({ color.x, color.y, color.z }, color.w), nbComp = Layout().NbComp;
    std::vector<u8> pixels(Layout().ByteCount());
    // With three components, byte 4 is component 1, so it gets argb >> 8, the green.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8(argb >> 8 * (i % nbComp));
    Kind = kPlain;
    SetPixels(Layout(), std::move(pixels));
}

void CPlugFileGen::GenerateHueStrip(u32 width, float saturation, float value, float firstHue, float lastHue)
{
    Kind = kPlain;
    SetPixels({ EPlugImgFormat::Bgra, 3, width, 1 }, {});
    for (u32 x = 0; x < width; ++x) {
        float hue = std::lerp(firstHue, lastHue, Fraction(x, width));
        // Wraps by one turn at most, so a strip may start at -0.1, which becomes 0.9.
        hue += hue < 0 ? 1.f : hue > 1 ? -1.f : 0.f;
        SetPixel(x, 0, ToArgb(GmColor().SetRgbFromHsv({ hue, saturation, value })));
    }
}

void CPlugFileGen::GenerateSvImage(u32 width, u32 height, float hue)
{
    Kind = kPlain;
    SetPixels({ EPlugImgFormat::Bgra, 3, width, height }, {});
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x)
            SetPixel(x, y, ToArgb(GmColor().SetRgbFromHsv({ hue, Fraction(x, width), Fraction(y, height) })));
}
