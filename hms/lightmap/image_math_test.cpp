/*
 * Checks tone mapping and the sums over light images against results worked out by hand. Both
 * tests build images of a single row from lists of texels, in half reals and in full reals. The
 * numbers of the second test fit half reals exactly, so its comparisons need no tolerance.
 */
#include "hms/lightmap/image_math.h"

#include "core/gm/gm_real.h"
#include "tests/nearly.h"

#include <cstring>

namespace {

CMwNodRef<CPlugFileImg> ImageOf(const std::vector<SRealTexel>& texels, bool isHalf)
{
    std::vector<u8> pixels;
    for (const SRealTexel& texel : texels)
        for (const float value : texel) {
            const u16 half = FloatToHalf(value);
            const u8* const bytes = isHalf ? reinterpret_cast<const u8*>(&half) : reinterpret_cast<const u8*>(&value);
            pixels.insert(pixels.end(), bytes, bytes + (isHalf ? 2 : 4));
        }
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    image->SetPixels({ isHalf ? EPlugImgFormat::Rgba16F : EPlugImgFormat::Rgba32F, 4, u32(texels.size()), 1 }, pixels);
    return image;
}

} // namespace

TEST(LightMapImages, ToneMappingKeepsToItsBounds)
{
    // In mode 3, light 2 of at most 4 is half the range: 127.5, cut to 127, or 187 after the sRGB
    // curve. A MaxHDR of 0 or NAN has to give the same results as a MaxHDR of 1.
    const struct {
        u32 Mode;
        bool IsSrgb;
        float MaxHDR, Light;
        u8 Shown;
    } cases[] = {
        { 0, false, 1, 1, 255 },        { 0, false, 1, 0.5f, 170 },     { 0, false, 1, -1, 0 },
        { 0, false, 1, NAN, 0 },        { 0, false, 1, INFINITY, 255 }, { 3, false, 4, 2, 127 },
        { 3, false, 4, INFINITY, 255 }, { 3, true, 4, 2, 187 },         { 3, false, 0, 0.5f, 127 },
        { 0, false, NAN, 0.5f, 170 },
    };
    for (const auto& [mode, isSrgb, maxHDR, light, shown] : cases) {
        const SHmsToneMapping mapping = { mode, isSrgb, maxHDR };
        EXPECT_EQ(mapping.Map(light), shown) << mode << ' ' << light;
        for (const bool isHalf : { false, true }) {
            const auto image = ToneMapToRgb8(*ImageOf({ { 0, 0, 0, 1 }, { light, 0, 0, 1 } }, isHalf), mapping);
            ASSERT_TRUE(image);
            EXPECT_EQ(image->GetPixel(1, 0), 0xFF000000 | u32(shown) << 16);
        }
    }
    EXPECT_FALSE(ToneMapToRgb8(CPlugFileImg(), {}));
}

TEST(LightMapImages, BouncesAddUp)
{
    for (const bool isHalf : { false, true }) {
        const auto sum = ImageOf({ { 1, 2, 3, 0 }, { 1, 1, 1, 0.5f } }, isHalf);
        // The two images differ in format, so each pass also mixes half reals with full reals.
        const auto bounce = ImageOf({ { 4, 4, 8, 0.25f }, { 2, 2, 2, 1 } }, !isHalf);
        // Red of the first texel becomes (1 + 0.5 * 4) * 2 = 6.
        EXPECT_EQ(AddBounce(*sum, *bounce, { 0.5f, 2 }), 1);
        EXPECT_EQ(GetRealTexel(*sum, 0, 0), (SRealTexel{ 6, 8, 14, 0.25f }));
        EXPECT_EQ(GetRealTexel(*sum, 1, 0), (SRealTexel{ 4, 4, 4, 0.5f }));
        // Alpha is added whatever the weight: 0.25 + 0.25 = 0.5 here, and 0.75 after the next
        // call.
        AddScaled(*sum, *bounce, 0);
        EXPECT_EQ(GetRealTexel(*sum, 0, 0), (SRealTexel{ 6, 8, 14, 0.5f }));
        AddScaled(*sum, *bounce, -1);
        ScaleImage(*sum, 2);
        EXPECT_EQ(GetRealTexel(*sum, 0, 0), (SRealTexel{ 4, 8, 12, 0.75f }));
    }
}
