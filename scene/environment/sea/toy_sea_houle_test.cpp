/*
 * Checks how swells turn the texels of a texture into heights and foam, and how swells and their
 * table are stored. The fixture puts a swell with a generated texture into a table and prepares
 * its images, and the tests then sample the table or the swell itself. Amplitude and periods may
 * change after that, while a new texture needs PrepareImages again.
 */
#include "core/hash.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"
#include "scene/environment/sea/toy_sea_houle_fixe.h"
#include "scene/environment/sea/toy_sea_houle_table.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <zlib.h>

namespace {

// Makes a texture with heights in the alpha component and foam in the red one.
CMwNodRef<CPlugBitmap> MakeTexture(u32 size, u32 (*argb)(u32 x, u32 y))
{
    const CMwNodRef<CPlugBitmap> texture = new CPlugBitmap;
    CPlugFileGen& image = texture->InitAsGenerated(size, size, EPlugImgFormat::Bgra, 4);
    for (u32 y = 0; y < size; ++y)
        for (u32 x = 0; x < size; ++x) image.SetPixel(x, y, argb(x, y));
    return texture;
}

struct Swell : testing::Test {
    template <class T = CSceneToySeaHoule> T& Add(const CMwNodRef<CPlugBitmap>& texture, bool withCpuFoam = true)
    {
        T* const houle = new T;
        houle->TextureCPU = texture;
        Table->AppendHoule(houle);
        Table->PrepareImages(withCpuFoam);
        return *houle;
    }
    const CMwNodRef<CSceneToySeaHouleTable> Table = new CSceneToySeaHouleTable;
};

u32 High(u32, u32) { return 0xFF000000; }
// Alpha and red both get 10 * x + y, so each texel of an 8 by 8 texture has its own value, from 0
// to 77, and swapped axes would show.
u32 Slope(u32 x, u32 y) { return (x * 10 + y) << 24 | (x * 10 + y) << 16; }

u32 Crc(std::span<const u8> bytes) { return u32(crc32(0, bytes.data(), u32(bytes.size()))); }

} // namespace

TEST_F(Swell, HeightsFollowTheTexture)
{
    Add(MakeTexture(8, High));
    // Alpha 255 lies 127 above the zero level of 128, and 127 / 255 * 5 m = 2.4902 m.
    EXPECT_NEAR(Table->GetHeight({ 12, 34 }), 2.4902f, 1e-4f);
    Table->HouleGlobalScale = 2; // has no effect until the table has a field, which scales the heights by place
    EXPECT_NEAR(Table->GetHeight({ 12, 34 }), 2.4902f, 1e-4f);
    Table->FieldUncompressed = std::make_unique<GmField2>();
    Table->FieldUncompressed->Default.Length = 1;
    EXPECT_NEAR(Table->GetHeight({ 12, 34 }), 2 * 2.4902f, 1e-4f);
    // Scaling alone would leave 2 * 0.004 * 2.4902 = 0.02 m. The exact zero below demands that so
    // weak a field counts as none.
    Table->FieldUncompressed->Default.Length = 0.004f;
    EXPECT_EQ(Table->GetHeight({ 12, 34 }), 0);
}

TEST_F(Swell, HeightsFollowCompressedTextures)
{
    const CMwNodRef<CPlugBitmap> texture = MakeTexture(8, High);
    ASSERT_TRUE(CompressToBlocks(*texture->Image, EPlugImgFormat::Bc3Dxt5, *texture->Image));
    Add(texture);
    // Block compression is lossy, hence the wider tolerance.
    EXPECT_NEAR(Table->GetHeight({ 12, 34 }), 2.4902f, 0.02f);
}

TEST_F(Swell, WithoutTextureTheSeaIsFlat)
{
    Table->AddHoule();
    Table->PrepareImages(true);
    const SSeaPoint point = Table->GetHeightAndFoam({ 1, 2 });
    EXPECT_EQ(point.Height, 0);
    EXPECT_EQ(point.Foam, 1);
}

TEST_F(Swell, RepeatsItsTextureAndInterpolatesTexels)
{
    CSceneToySeaHoule& houle = Add(MakeTexture(8, Slope));
    // With this amplitude, a height in metres is the texel minus 128, and a period of 8 m puts one
    // texel on each metre.
    houle.Amplitude = 255;
    houle.RepresentedX = 8;
    houle.RepresentedZ = -8; // negative, so that the texture coordinate v grows with z
    const auto expected = [](double x, double z) {
        double sum = 0;
        for (int i : { 0, 1 })
            for (int j : { 0, 1 }) {
                const double fx = x - std::floor(x), fz = z - std::floor(z);
                // The mask also wraps negative numbers: x = -3.1 has the floor -4, and -4 & 7 = 4,
                // so columns 4 and 5 are blended with the weights 0.1 and 0.9.
                const int column = (int(std::floor(x)) + i) & 7, row = (int(std::floor(z)) + j) & 7;
                sum += (i ? fx : 1 - fx) * (j ? fz : 1 - fz) * (column * 10 + row - 128);
            }
        return sum;
    };
    for (const auto& [x, z] : { std::pair(0.25f, 0.5f), { 7.75f, 7.5f }, { -3.1f, 21.7f }, { 800.5f, -0.25f } })
        EXPECT_NEAR(houle.SampleHeight({ x, z }), expected(x, z), 0.02) << x << ' ' << z;
    houle.RepresentedX = 0;
    EXPECT_EQ(houle.SampleHeight({ 1, 2 }), 0);
}

TEST_F(Swell, AFixedSwellEndsAtItsRectangle)
{
    CSceneToySeaHouleFixe& harbour = Add<CSceneToySeaHouleFixe>(MakeTexture(8, Slope));
    harbour.Amplitude = 255;
    // Before it has a rectangle, a fixed swell adds no height anywhere.
    EXPECT_EQ(harbour.SampleHeight({}), 0);
    harbour.SetRect({ 10, 10 }, { 50, 90 });
    // The texture is stretched once over the rectangle: its last texel, 77, lies exactly on the
    // far corner and its first, 0, on the near one, without wrapping.
    EXPECT_EQ(harbour.SampleHeight({ 50, 90 }), 77 - 128);
    EXPECT_EQ(harbour.SampleHeight({ 10, 10 }), -128);
    const SSeaPoint outside = harbour.SampleHeightAndFoam({ 50.1f, 20 });
    EXPECT_EQ(outside.Height, 0);
    EXPECT_EQ(outside.Foam, 1);

    harbour.TextureCPU = MakeTexture(8, [](u32, u32) { return 0x80BF0000; });
    // The image was prepared from the former texture, so the new one has to be prepared as well.
    Table->PrepareImages(true);
    // Red 0xBF is 191, and 2 * 191 / 255 - 1 = 0.498. Foam starts from its neutral value 1, which
    // gives 2.24 here.
    EXPECT_NEAR(harbour.SampleHeightAndFoam({ 20, 20 }).Foam, 1 + 5 * 0.498f * 0.498f, 1e-3f);
}

// A wave with a speed of 10 m/s moves by 16 cm in 16 ms.
TEST_F(Swell, AfterTenDaysWavesStillMoveSmoothly)
{
    CSceneToySeaHoule& houle =
        Add(MakeTexture(64, [](u32, u32 y) { return u32(128 + 127 * std::sin(double(y) * kPi / 32)) << 24; }));
    houle.Amplitude = 255;
    constexpr u32 kTenDays = 864'000'000;
    for (float z = 0; z < 100; z += 7) {
        // At 864,000,000 ms, neighbouring floats are 64 ms apart, so a time kept as a float would
        // lose the step of 16 ms.
        Table->SetTime(kTenDays, true);
        const float before = houle.SampleHeight({ 0, z });
        Table->SetTime(kTenDays + 16, true);
        const float steepness = 13; // a wave rises by fewer metres than this within one metre
        // The wave runs towards negative z, so the old height at z is now found 0.16 m before it.
        // The tolerance allows an error of 1 mm in the position.
        EXPECT_NEAR(houle.SampleHeight({ 0, z - 0.16f }), before, 0.001f * steepness);
    }
}

TEST_F(Swell, SwellsOfOneTextureShareItsImage)
{
    const CMwNodRef<CPlugBitmap> texture = MakeTexture(8, Slope);
    const CSceneToySeaHoule &first = Add(texture, false), &second = Add(texture, false);
    EXPECT_EQ(first.Image, second.Image);
    EXPECT_TRUE(first.Image->Foams.empty());
    EXPECT_EQ(first.Image->FoamBitmap->Image->GetPixel(3, 2) & 0xFF, 32u);
    // The highest texel is 77, below the zero level, so the share is negative: -51 / 255 = -0.2.
    EXPECT_FLOAT_EQ(first.Image->HighestHeightShare, float(77 - 128) / 255);
}

TEST(SwellFiles, NewObjectsKeepTheirStoredLayout)
{
    const std::vector<u8> houle = Save(*CMwNodRef<CMwNod>(new CSceneToySeaHoule));
    // The size and the checksum change with the order, the width or the default value of a stored
    // field.
    EXPECT_EQ(houle.size(), 72u);
    EXPECT_EQ(Crc(houle), 0x9622A835) << ToHex(houle);
    const std::vector<u8> table = Save(*CMwNodRef<CMwNod>(new CSceneToySeaHouleTable));
    EXPECT_EQ(table.size(), 60u);
    EXPECT_EQ(Crc(table), 0xA43A2535) << ToHex(table);
}

TEST(SwellFiles, FoamOfOldSwellsScrollsLikeTheirHeights)
{
    const CMwNodRef<CSceneToySeaHoule> houle = new CSceneToySeaHoule;
    ASSERT_TRUE(Load(*houle, R"(00 A0 10 0A  FF FF FF FF
        00 00 00 42  00 00 80 42  00 00 80 3F  00 00 00 41  00 00 00 3F  01 DE CA FA)"));
    EXPECT_EQ(houle->RepresentedX, 32);
    // 28.6479 degrees are 0.5 radians.
    EXPECT_NEAR(Member<float>(*houle, "AngleWindDeltaInDegree"), 28.6479f, 1e-3f);
    EXPECT_EQ(houle->GetGpuTransform().U, houle->GetCpuTransform().U);
}
