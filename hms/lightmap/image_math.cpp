/*
 * Does arithmetic on images of four real channels, stored as 16-bit or 32-bit floats, and turns
 * them into 8-bit colours. Sums and scaling go through Combine, which hides the two formats and
 * leaves an image unchanged if either one holds no reals. Tone mapping and averaging make new
 * images instead, and return null for input they can't use. Alpha follows rules of its own and is
 * not scaled with the colours.
 */
#include "hms/lightmap/image_math.h"

#include "core/gm/gm_color.h"
#include "core/gm/gm_real.h"
#include "plug/file/block_compression.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>

namespace {

std::vector<float> MakeHalfTable()
{
    std::vector<float> table(0x10000);
    for (u32 half = 0; half < table.size(); ++half) {
        const int exponent = half >> 10 & 31, mantissa = half & 0x3FF;
        // The mantissa counts in units of 2^-10 of the leading bit, hence 25 = 15 + 10. For 0x3C00
        // the exponent is 15, and 1024 * 2^-10 gives 1. Exponent 0 has no hidden leading bit and
        // uses the scale of exponent 1.
        float size = std::ldexp(float(exponent ? mantissa | 0x400 : mantissa), std::max(exponent, 1) - 25);
        if (exponent == 31) size = mantissa ? NAN : INFINITY;
        table[half] = half & 0x8000 ? -size : size;
    }
    return table;
}

bool HoldsHalves(const CPlugFileImg& image) { return image.Layout().Format == EPlugImgFormat::Rgba16F; }

SRealTexel ReadTexel(const u8* at, bool isHalf)
{
    SRealTexel texel;
    if (!isHalf) {
        // Copied bytewise, because the pixel bytes needn't be aligned for floats.
        std::memcpy(&texel, at, sizeof texel);
        return texel;
    }
    std::array<u16, 4> halves;
    std::memcpy(&halves, at, sizeof halves);
    std::ranges::transform(halves, texel.begin(), HalfToReal);
    return texel;
}

void WriteTexel(u8* at, const SRealTexel& texel, bool isHalf)
{
    if (!isHalf) {
        std::memcpy(at, &texel, sizeof texel);
        return;
    }
    std::array<u16, 4> halves;
    std::ranges::transform(texel, halves.begin(), FloatToHalf);
    std::memcpy(at, &halves, sizeof halves);
}

u32 SizeOfTexel(bool isHalf) { return isHalf ? 8 : 16; }

// Calls change(texel, texel of the other image) for each texel that both have.
template <class F> void Combine(CPlugFileImg& image, const CPlugFileImg& other, const F& change)
{
    if (!HoldsReals(image) || !HoldsReals(other)) return;
    const bool isHalf = HoldsHalves(image), isOtherHalf = HoldsHalves(other);
    const u32 width = std::min(image.Layout().Width, other.Layout().Width);
    const u32 height = std::min(image.Layout().Height, other.Layout().Height);
    // The work is done on a copy, so `image` and `other` may be the same object, as in ScaleImage.
    std::vector<u8> pixels = image.Pixels();
    for (u32 y = 0; y < height; ++y) {
        // Rows are found by their pitch, which can be larger than the texels of a row.
        u8* at = &pixels[size_t(y) * image.Mips()[0].Pitch];
        const u8* from = &other.Pixels()[size_t(y) * other.Mips()[0].Pitch];
        for (u32 x = 0; x < width; ++x, at += SizeOfTexel(isHalf), from += SizeOfTexel(isOtherHalf)) {
            SRealTexel texel = ReadTexel(at, isHalf);
            change(texel, ReadTexel(from, isOtherHalf));
            WriteTexel(at, texel, isHalf);
        }
    }
    // The layout is copied first, because SetPixels changes the image that it belongs to.
    image.SetPixels(SPlugImgLayout(image.Layout()), std::move(pixels));
}

// NaN, infinity, zero and negative values become 1, so that Map can divide by the result.
float GetValidMaxHDR(float max) { return IsRealValid(max) && max > 0 ? max : 1; }

} // namespace

bool HoldsReals(const CPlugFileImg& image)
{
    const SPlugImgLayout& layout = image.Layout();
    return image.IsInSystemMemory() && layout.NbComp == 4 &&
           (HoldsHalves(image) || layout.Format == EPlugImgFormat::Rgba32F);
}

float HalfToReal(u16 half)
{
    static const std::vector<float> s_Table = MakeHalfTable();
    return s_Table[half];
}

// Nothing is checked here: the image must pass HoldsReals, and x and y must lie inside it.
SRealTexel GetRealTexel(const CPlugFileImg& image, u32 x, u32 y)
{
    const bool isHalf = HoldsHalves(image);
    return ReadTexel(&image.Pixels()[size_t(y) * image.Mips()[0].Pitch + size_t(x) * SizeOfTexel(isHalf)], isHalf);
}

void AddScaled(CPlugFileImg& sum, const CPlugFileImg& image, float weight)
{
    Combine(sum, image, [weight](SRealTexel& texel, const SRealTexel& added) {
        for (u32 i = 0; i < 3; ++i) texel[i] += weight * added[i];
        // The weight applies to the colours only; alpha is added in full.
        texel[3] += added[3];
    });
}

void ScaleImage(CPlugFileImg& image, float factor)
{
    Combine(image, image, [factor](SRealTexel& texel, const SRealTexel&) {
        for (u32 i = 0; i < 3; ++i) texel[i] *= factor;
    });
}

// Returns the largest alpha of `image`, or -FLT_MAX if no texels were combined. With a sum of 1, a
// bounce of 2 and both weights at 0.5, a colour becomes (1 + 0.5 * 2) * 0.5 = 1.
float AddBounce(CPlugFileImg& sum, const CPlugFileImg& image, SHmsBounceWeights weights)
{
    // FLT_MIN is smaller than the smallest positive half, so for halves only zero or less counts
    // as no alpha.
    const float noAlpha = HoldsHalves(sum) ? FLT_MIN : 1e-6f;
    float largest = -FLT_MAX;
    Combine(sum, image, [&](SRealTexel& texel, const SRealTexel& added) {
        for (u32 i = 0; i < 3; ++i) texel[i] = (texel[i] + weights.BounceScale * added[i]) * weights.SumScale;
        if (texel[3] < noAlpha) texel[3] = added[3];
        largest = std::max(largest, added[3]);
    });
    return largest;
}

u8 SHmsToneMapping::Map(float light) const
{
    // Catches NaN as well as negative light.
    if (!(light >= 0)) return 0;
    const float part = 1 / GetValidMaxHDR(MaxHDR);
    // Both ways reach 1 where the light equals MaxHDR, but the curve brightens dim light. With a
    // maximum of 4, light of 1 gives 0.25 in mode 3 and 1 * 1.25 / 2 = 0.625 otherwise.
    float shown = Mode == 3 ? light * part : light * (part + 1) / (light + 1);
    if (!(shown < 1)) shown = 1; // not `shown >= 1`, because infinite light can make `shown` NaN
    return IsSrgb ? LinearToSrgbByte(shown) : u8(shown * 255);
}

CMwNodRef<CPlugFileImg> ToneMapToRgb8(const CPlugFileImg& image, const SHmsToneMapping& mapping)
{
    if (!HoldsReals(image)) return nullptr;
    const bool isHalf = HoldsHalves(image);
    // There are only 65536 halves, so each is mapped once and then looked up for every channel.
    std::vector<u8> ofHalf(isHalf ? 0x10000 : 0);
    for (u32 half = 0; half < ofHalf.size(); ++half) ofHalf[half] = mapping.Map(HalfToReal(u16(half)));

    const SPlugImgLayout layout{ EPlugImgFormat::Bgra, 3, image.Layout().Width, image.Layout().Height };
    std::vector<u8> pixels(layout.ByteCount());
    // The output has no gaps between rows. Its channels run blue, green, red, while the source
    // starts with red, and alpha is dropped.
    u8* to = pixels.data();
    for (u32 y = 0; y < layout.Height; ++y) {
        const u8* from = &image.Pixels()[size_t(y) * image.Mips()[0].Pitch];
        for (u32 x = 0; x < layout.Width; ++x, from += SizeOfTexel(isHalf))
            for (const u32 channel : { 2, 1, 0 }) {
                if (isHalf) {
                    u16 half;
                    std::memcpy(&half, from + channel * sizeof half, sizeof half);
                    *to++ = ofHalf[half];
                } else {
                    *to++ = mapping.Map(ReadTexel(from, false)[channel]);
                }
            }
    }
    const CMwNodRef<CPlugFileImg> mapped = new CPlugFileImg;
    mapped->SetPixels(layout, std::move(pixels));
    mapped->IsTopFirst = image.IsTopFirst;
    return mapped;
}

// Gives null for an empty list, a missing or undecodable image, or images of different sizes.
CMwNodRef<CPlugFileImg> AverageColors(std::span<const CMwNodRef<CPlugFileImg>> images)
{
    std::vector<CPlugFileImg> decoded(images.size());
    for (size_t i = 0; i < images.size(); ++i) {
        if (!images[i] || !images[i]->IsInSystemMemory() || !DecodeLevelToBgra(*images[i], 0, decoded[i]))
            return nullptr;
        if (decoded[i].Layout().Width != decoded[0].Layout().Width ||
            decoded[i].Layout().Height != decoded[0].Layout().Height)
            return nullptr;
    }
    if (decoded.empty()) return nullptr;
    const SPlugImgLayout layout{ EPlugImgFormat::Bgra, 3, decoded[0].Layout().Width, decoded[0].Layout().Height };
    const CMwNodRef<CPlugFileImg> mean = new CPlugFileImg;
    mean->SetPixels(layout, std::vector<u8>(layout.ByteCount()));
    mean->IsTopFirst = images[0]->IsTopFirst;
    const float share = 1 / float(images.size());
    for (u32 y = 0; y < layout.Height; ++y)
        for (u32 x = 0; x < layout.Width; ++x) {
            u32 argb = 0;
            for (const u32 shift : { 0, 8, 16 }) {
                // The mean is taken of linear light, not of the stored bytes: 0 and 255 average to
                // about 188 instead of 127.
                float sum = 0;
                for (const CPlugFileImg& image : decoded) sum += SrgbByteToLinear(u8(image.GetPixel(x, y) >> shift));
                argb |= u32(LinearToSrgbByte(sum * share)) << shift;
            }
            mean->SetPixel(x, y, argb);
        }
    return mean;
}
