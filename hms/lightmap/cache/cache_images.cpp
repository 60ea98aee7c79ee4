/*
 * Converts light map images between the form in which they are computed and the compact form in
 * which they are stored. Images of real numbers become sRGB bytes, with a scale if light may be
 * brighter than 1. NormaliseBlocks stretches each block of an atlas to the full range of a byte
 * and notes its brightest value, which DenormaliseBlocks needs to reverse this. MakeBumpRatios
 * reduces the light of up to three directions to one small image of ratios. The conversions return
 * new images, or null if they cannot work, while the two block functions change the image in
 * place.
 */
#include "hms/lightmap/cache/cache_images.h"

#include "core/gm/gm_color.h"
#include "core/gm/gm_real.h"
#include "hms/lightmap/image_math.h"
#include "hms/lightmap/mapping.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

using STexel = std::array<u8, 4>; // in the order blue, green, red, alpha

STexel GetTexel(const CPlugFileImg& image, u32 x, u32 y) { return std::bit_cast<STexel>(image.GetPixel(x, y)); }
void SetTexel(CPlugFileImg& image, u32 x, u32 y, STexel texel) { image.SetPixel(x, y, std::bit_cast<u32>(texel)); }

// Takes just the direction of the rows from `model`. Format and size come from `layout`.
CMwNodRef<CPlugFileImg> NewImageLike(const CPlugFileImg& model, const SPlugImgLayout& layout,
                                     std::vector<u8> pixels = {})
{
    CMwNodRef<CPlugFileImg> image(new CPlugFileImg);
    image->SetPixels(layout, std::move(pixels));
    image->IsTopFirst = model.IsTopFirst;
    return image;
}

// Returns a texel in which infinite values and NaN have become 0.
SRealTexel GetFiniteTexel(const CPlugFileImg& image, u32 x, u32 y)
{
    // An infinite value would otherwise become the scale in PackMeanSpriteLight, and all finite
    // light divided by it would turn black.
    SRealTexel texel = GetRealTexel(image, x, y);
    std::ranges::replace_if(
        texel, [](float value) { return !IsRealValid(value); }, 0.f);
    return texel;
}

// Converts the first `width` columns and `height` rows of an image. Light as bright as `white` gets the highest value.
CMwNodRef<CPlugFileImg> RealsToSrgb(const CPlugFileImg& reals, u32 width, u32 height, float white)
{
    // Light as bright as `white` is set to 255 directly, because LinearToSrgb(1) is slightly below 1, and would give
    // 254.
    const auto toSrgb = [&](float value) { return value >= white ? u8(255) : UnitToByte(LinearToSrgb(value / white)); };
    const auto image = NewImageLike(reals, { EPlugImgFormat::Bgra, 4, width, height });
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            const auto [red, green, blue, alpha] = GetFiniteTexel(reals, x, y);
            // Reals come as red, green, blue, but texels begin with blue. Alpha is no light, so it
            // gets neither the sRGB curve nor the division by `white`.
            SetTexel(*image, x, y, { toSrgb(blue), toSrgb(green), toSrgb(red), UnitToByte(alpha) });
        }
    return image;
}

// Texels along one axis.
struct SRange {
    // End is the first texel after the range, so an empty range has Begin == End.
    u32 Begin, End;
};

// Neither range may be empty, because the sums are divided by the number of texels. Adding half of
// the count rounds to the nearest value: a sum of 10 over 4 texels gives (10 + 2) / 4 = 3.
STexel GetMean(const CPlugFileImg& image, SRange columns, SRange rows)
{
    std::array<u64, 4> sums{};
    for (u32 y = rows.Begin; y < rows.End; ++y)
        for (u32 x = columns.Begin; x < columns.End; ++x)
            for (u32 i = 0; u8 channel : GetTexel(image, x, y)) sums[i++] += channel;
    const u64 count = u64(columns.End - columns.Begin) * (rows.End - rows.Begin);
    STexel mean;
    for (u32 i = 0; i < mean.size(); ++i) mean[i] = u8((sums[i] + count / 2) / count);
    return mean;
}

struct STexelRect {
    SRange Columns, Rows;
};

// The texels that a block touches. Files may claim blocks outside the atlas.
STexelRect GetTexelsOfBlock(const CPlugFileImg& image, const SHmsLightMapMapping& mapping, size_t block)
{
    const auto along = [&entry = mapping.Entries[block]](u32 axis, u32 imageSize, u32 atlasSize) {
        const u32 first = entry.RectPosition[axis], last = first + entry.RectSize[axis];
        // In an image of 256 texels for an atlas of 1024, a block from 100 to 150 begins at 25 and
        // ends at 37 + 1 = 38, so the texel that it covers in part is included. Begin is limited
        // first, because clamp needs a lower bound that is not above the upper one. A block that
        // starts beyond the image gets an empty range.
        const u32 begin = std::min(imageSize * first / atlasSize, imageSize);
        return SRange{ begin, std::clamp(imageSize * last / atlasSize + 1, begin, imageSize) };
    };
    return { along(0, image.Layout().Width, mapping.Atlas.Width),
             along(1, image.Layout().Height, mapping.Atlas.Height) };
}

// Returns whether the blocks can lie side by side. Neighbours share the texels at their borders, so a texel may belong
// to several blocks, but to no more than 64 on average. This limit is needed because files may claim a million blocks
// that each cover the whole image, which would take hours of work.
bool AreSideBySide(const CPlugFileImg& image, const SHmsLightMapMapping& mapping)
{
    constexpr u64 kMaxPerTexel = 64;
    u64 touched = 0;
    for (size_t block = 0; block < mapping.Entries.size(); ++block) {
        const auto [columns, rows] = GetTexelsOfBlock(image, mapping, block);
        touched += u64(columns.End - columns.Begin) * (rows.End - rows.Begin);
    }
    return touched <= kMaxPerTexel * image.Layout().Width * image.Layout().Height;
}

template <class F>
void ForTexelsOfBlock(const CPlugFileImg& image, const SHmsLightMapMapping& mapping, size_t block, const F& visit)
{
    const auto [columns, rows] = GetTexelsOfBlock(image, mapping, block);
    for (u32 y = rows.Begin; y < rows.End; ++y)
        for (u32 x = columns.Begin; x < columns.End; ++x) visit(x, y);
}

template <class F>
void ConvertBlock(CPlugFileImg& image, const SHmsLightMapMapping& mapping, size_t block, const F& convert)
{
    // A block with 0 is black and cannot be scaled; returning here also avoids a division by 0 in
    // NormaliseBlocks. With 255, the conversion would change nothing.
    if (mapping.BrightestValues[block] == 0 || mapping.BrightestValues[block] == 255) return;
    ForTexelsOfBlock(image, mapping, block, [&](u32 x, u32 y) {
        const auto [blue, green, red, alpha] = GetTexel(image, x, y);
        SetTexel(image, x, y, { convert(blue), convert(green), convert(red), alpha });
    });
}

float GetBrightness(const CPlugFileImg& image, u32 x, u32 y)
{
    const STexel texel = GetTexel(image, x, y);
    // The three bytes are added as int, so the sum can reach 765, which gives 1.
    return float(texel[0] + texel[1] + texel[2]) / (3 * 255);
}

CMwNodRef<CPlugFileImg> CopyTargetResized(const CPlugBitmap* target)
{
    const CPlugFileImg* const image = target ? target->Image.Get() : nullptr;
    // A target that is smaller than the result along either side is refused and not enlarged.
    if (!image || std::min(image->Layout().Width, image->Layout().Height) < kSmallLightMapSize) return nullptr;
    return CopyAsSquareBgra(*image, kSmallLightMapSize);
}

} // namespace

CMwNodRef<CPlugFileImg> CopyAsBgra(const CPlugFileImg& image)
{
    // Light above 1 is cut off at 255 here. PackMeanSpriteLight passes the brightest value
    // instead, to keep it.
    if (HoldsReals(image)) return RealsToSrgb(image, image.Layout().Width, image.Layout().Height, 1);
    const CMwNodRef<CPlugFileImg> copy(new CPlugFileImg);
    return DecodeToBgra(image, *copy) ? copy : nullptr;
}

CMwNodRef<CPlugFileImg> CopyAsSquareBgra(const CPlugFileImg& image, u32 size)
{
    const CMwNodRef<CPlugFileImg> source = CopyAsBgra(image);
    if (!source) return nullptr;
    const SPlugImgLayout& from = source->Layout();
    // The source is already a copy of its own, so it can be returned directly. One with several
    // mip levels is still rebuilt.
    if (from.Width == size && from.Height == size && from.MipCount == 1) return source;
    const auto covered = [size](u32 i, u32 side) {
        // The part of the source that one new texel covers. From 10 to 4 texels, the ranges are
        // 0-2, 2-5, 5-7 and 7-10, without gaps. When the image grows, the plain formula can give
        // an empty range, so at least one texel is taken: from 2 to 4, texel 1 covers 0-1.
        return SRange{ i * side / size, std::max((i + 1) * side / size, i * side / size + 1) };
    };
    const auto copy = NewImageLike(image, { EPlugImgFormat::Bgra, from.NbComp, size, size });
    for (u32 y = 0; y < size; ++y)
        for (u32 x = 0; x < size; ++x)
            SetTexel(*copy, x, y, GetMean(*source, covered(x, from.Width), covered(y, from.Height)));
    return copy;
}

void NormaliseBlocks(CPlugFileImg& image, SHmsLightMapMapping& mapping)
{
    // If the mapping cannot be used, the list becomes empty, and the loop below leaves the image
    // as it is.
    mapping.BrightestValues.assign(mapping.IsUsable() ? mapping.Entries.size() : 0, 0);
    for (size_t block = 0; block < mapping.BrightestValues.size(); ++block) {
        u8& brightest = mapping.BrightestValues[block];
        // Look for the maximum only when the block's turn comes, and not for all blocks in
        // advance. Neighbours share border texels, which an earlier block may have brightened;
        // with an outdated maximum, the result below could exceed 255 and wrap around.
        ForTexelsOfBlock(image, mapping, block, [&](u32 x, u32 y) {
            const STexel texel = GetTexel(image, x, y);
            brightest = std::max({ brightest, texel[0], texel[1], texel[2] });
        });
        // With a maximum of 51, a channel of 20 becomes 100. DenormaliseBlocks turns it back: (100
        // * 51 + 127) / 255 = 20.
        ConvertBlock(image, mapping, block, [&](u8 channel) { return u8(channel * 255 / brightest); });
    }
}

void DenormaliseBlocks(CPlugFileImg& image, const SHmsLightMapMapping& mapping)
{
    // The mapping may come from a file. The list must have a value for each entry, because the
    // loop uses the same index for both.
    if (!mapping.IsUsable() || mapping.BrightestValues.size() != mapping.Entries.size() ||
        !AreSideBySide(image, mapping))
        return;
    for (size_t block = 0; block < mapping.BrightestValues.size(); ++block)
        ConvertBlock(image, mapping, block,
                     [&](u8 channel) { return u8((channel * mapping.BrightestValues[block] + 127) / 255); });
}

CMwNodRef<CPlugFileImg> MakeBumpRatios(std::span<const CMwNodRef<CPlugBitmap>> targets, const CPlugFileImg& reference)
{
    constexpr u32 kSize = kSmallLightMapSize, kDirectionCount = 3;
    const CMwNodRef<CPlugFileImg> whole = CopyAsSquareBgra(reference, kSize);
    if (!whole) return nullptr;
    const auto ratios = NewImageLike(reference, { EPlugImgFormat::Bgra, kDirectionCount, kSize, kSize });
    for (u32 direction = 0; direction < kDirectionCount && direction < targets.size(); ++direction) {
        const CMwNodRef<CPlugFileImg> part = CopyTargetResized(targets[direction].Get());
        // The first target that cannot be used ends the loop, so later directions are not written
        // even if their targets exist.
        if (!part) break;
        for (u32 y = 0; y < kSize; ++y)
            for (u32 x = 0; x < kSize; ++x) {
                const float light = GetBrightness(*whole, x, y);
                // The darkest texel that is not black has a brightness of 1 / 765, about 0.0013,
                // so the limit catches just black ones. They get a ratio of 1, as there is nothing
                // to divide by.
                const float ratio = light > 0.001f ? GetBrightness(*part, x, y) / light : 1;
                STexel texel = GetTexel(*ratios, x, y);
                // Directions 0, 1 and 2 go to red, green and blue. Dividing by 3 makes room for
                // ratios up to 3; equal brightness is stored as a third of the range.
                texel[2 - direction] = UnitToByte(ratio / kDirectionCount);
                SetTexel(*ratios, x, y, texel);
            }
    }
    return ratios;
}

SHmsPackedMeanSpriteLight PackMeanSpriteLight(const CPlugFileImg& image)
{
    // Only the first of the atlases in the image is packed, the one that begins at texel (0, 0).
    const u32 width = image.Layout().Width / kSpriteAtlasesPerSide,
              height = image.Layout().Height / kSpriteAtlasesPerSide;
    if (!HoldsReals(image) || width == 0 || height == 0) return {};
    // Starting above 0 keeps the division by this value valid for a black image, and keeps very
    // faint light from being stretched to full brightness.
    float brightest = 0.01f;
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            const SRealTexel texel = GetFiniteTexel(image, x, y);
            brightest = std::max({ brightest, texel[0], texel[1], texel[2] });
        }
    return { RealsToSrgb(image, width, height, brightest), brightest };
}

// Reverses PackMeanSpriteLight. The packed image must exist, although packing returns none for
// unsuitable input.
CMwNodRef<CPlugFileImg> UnpackMeanSpriteLight(const SHmsPackedMeanSpriteLight& packed)
{
    const u32 width = packed.Image->Layout().Width, height = packed.Image->Layout().Height;
    const SPlugImgLayout layout{ EPlugImgFormat::Rgba16F, 4, width * kSpriteAtlasesPerSide,
                                 height * kSpriteAtlasesPerSide };
    // The size is a multiple of that of the packed image, so it is checked before memory is
    // reserved for it.
    if (!layout.IsValid()) return nullptr;
    const auto toHalf = [&](u8 channel) { return FloatToHalf(SrgbByteToLinear(channel) * packed.Scale); };
    std::vector<u8> pixels(layout.ByteCount());
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            const auto [blue, green, red, alpha] = GetTexel(*packed.Image, x, y);
            const u16 halves[] = { toHalf(red), toHalf(green), toHalf(blue), FloatToHalf(float(alpha) / 255) };
            // Rows are as wide as the full image, so the packed texels fill just the first atlas.
            // The bytes of the others stay 0, which is also 0 as a half float.
            std::memcpy(&pixels[(size_t(y) * layout.Width + x) * sizeof halves], halves, sizeof halves);
        }
    return NewImageLike(*packed.Image, layout, std::move(pixels));
}

bool ShowImage(CPlugBitmap& bitmap, CMwNodRef<CPlugFileImg> image)
{
    // Without an image, the bitmap keeps what it shows.
    if (!image) return false;
    // Must be read before the image is moved into the bitmap below.
    bitmap.Flags.WantMipMapping = image->Layout().MipCount > 1;
    bitmap.Flags.IsImageFromFile = false;
    bitmap.SetImage(std::move(image));
    bitmap.SetChanged();
    return true;
}
