/*
 * Checks the small cache against hand-built files, hand-computed texels and the texts of its error
 * messages. A test creates a CPlainCodec for each image format that it encodes or decodes; without
 * one, the setters and decoders return false. Most images are plain grey with single texels
 * changed, so that each expected value can be worked out by hand. The last test drives
 * CHmsLightMapCacheSmallTest, which shows variants of the compression built from one image and a
 * small cache.
 */
#include "hms/lightmap/cache/cache_small.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_small_tuning.h"
#include "hms/lightmap/param.h"
#include "plug/file/bitmap.h"
#include "tests/fixtures.h"
#include "tests/plain_codec.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

using SBytes = CFastBuffer<u8>;
constexpr EHmsLightMapQuality kQuality = EHmsLightMapQuality::Default;

// The three bytes of a texel are equal, and there is no alpha. GetPixel reports such texels with
// an alpha of 0xFF, which the expected values below include.
CMwNodRef<CPlugFileImg> Grey(u8 value, u32 size = 1024)
{
    CMwNodRef<CPlugFileImg> image(new CPlugFileImg);
    image->SetPixels({ EPlugImgFormat::Bgra, 3, size, size }, std::vector<u8>(size * size * 3, value));
    return image;
}

// Returns a cache with two blocks. The first block covers texels 5 to 10 of a small image along both axes. The second
// block reaches beyond the atlas.
SHmsLightMapCacheSmall WithTwoBlocks()
{
    SHmsLightMapCacheSmall small;
    CHmsLightMapCache cache;
    // SetCache keeps a copy, so the local `cache` may end with this function.
    small.SetCache(&cache);
    small.Cache->Fill(small.Cache->Key, CHmsLightMapParam(), kQuality, {});
    small.Cache->Mapping.Version = 3;
    // Positions and sizes count texels at twice the resolution of the small image. The first block
    // runs from 11 / 2 = 5.5 to 21 / 2 = 10.5, so it touches texels 5 to 10. The second one starts
    // at 2040 / 2 = 1020 and would end at 1070, but the image ends at texel 1023.
    small.Cache->Mapping.Entries = { { {}, 0, { 11, 11 }, { 10, 10 } }, { {}, 0, { 2040, 2040 }, { 100, 100 } } };
    return small;
}

template <class F> std::vector<u8> Written(const F& write)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    write(archive);
    return buffer.Bytes;
}

SHmsLightMapCacheSmall Read(std::vector<u8> bytes)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    SHmsLightMapCacheSmall small;
    small.Archive(archive);
    // All bytes must be used up. A field that is in the file but is not read for its version would
    // leave some over.
    EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
    return small;
}

} // namespace

TEST(LightMapCacheSmall, ReadsEachVersionAndWritesTheLast)
{
    CHmsLightMapCache cache;
    cache.Key.ChallengeJointId = 42;
    // Builds a file field by field, without the small cache's own Archive, so that the layout of
    // each version is pinned down independently. The version and the arrays Diffuse { 1, 2 } and
    // Bump { 3 } come first, and the rest is in the zlib block.
    const auto stored = [&](u32 version) {
        return Written([&](CClassicArchive& archive) {
            DoFields(archive, version, 2u, u8(1), u8(2));
            if (version >= 3) DoFields(archive, 1u, u8(3));
            DoZlibBlock(archive, 9, kMaxBlockSize, [&](CClassicArchive& block) {
                cache.Archive(block);
                DoFields(block, 85u);
                // The sizes are 512 by 256 for Diffuse and 128 by 64 for Bump, followed by the
                // quality of Bump. They differ from each other so that a swapped field would show.
                if (version >= 3) DoFields(block, 512u, 256u, 128u, 64u, 40u);
                if (version >= 4) DoFields(block, 5u);
                DoFields(block, 1u, u8(4), 32u, 16u, 2.5f);
            });
        });
    };
    for (u32 version : { 2, 3, 4 }) {
        SCOPED_TRACE(version);
        SHmsLightMapCacheSmall small = Read(stored(version));
        EXPECT_EQ(small.Cache->Key.ChallengeJointId, 42u);
        // Version 2 has no Bump, and a cache without Bump counts as empty even though its other
        // fields were read.
        EXPECT_EQ(small.IsEmpty(), version < 3);
        EXPECT_EQ(small.DiffuseSize.Height, version < 3 ? 1024u : 256u);
        EXPECT_EQ(small.DiffuseFormat, version < 4 ? 2u : 5u);
        EXPECT_EQ(std::tuple(small.Sprite, small.SpriteSize.Height, small.SpriteScale),
                  std::tuple(SBytes{ 4 }, 16u, 2.5f));
    }

    SHmsLightMapCacheSmall small = Read(stored(4));
    const auto write = [&](CClassicArchive& archive) { small.Archive(archive); };
    EXPECT_EQ(small.ByteSize, stored(4).size() - 8); // ByteSize leaves out the element counts of Diffuse and Bump
    // Reading and writing again must give the same bytes, which also shows that the block is
    // compressed with the same level and block size as in `stored`.
    EXPECT_EQ(Written(write), stored(4));
    small.Cache = nullptr;
    // This is version 4, followed by a count of 0 for Diffuse and another for Bump.
    EXPECT_EQ(Written(write), Hex("04 00 00 00  00 00 00 00  00 00 00 00"));
    // Writing without Cache leaves out the images in the file only, not in memory.
    EXPECT_EQ(small.Diffuse, (SBytes{ 1, 2 }));
    EXPECT_FALSE(Read(Written(write)).Cache);

    // In files of version 1, a reference to `Cache` comes before `Diffuse`. The data of this test lacks the reference,
    // because a plain CClassicArchive neither writes nor reads references.
    small = Read(
        Written([](CClassicArchive& archive) { DoFields(archive, 1u, 1u, u8(1), 85u, 1u, u8(4), 32u, 16u, 2.5f); }));
    // ByteSize is 1 byte of Diffuse, 1 byte of Sprite and the flat 200 that stands for the other
    // fields.
    EXPECT_EQ(std::tuple(small.DiffuseQuality, small.SpriteScale, small.ByteSize), std::tuple(85u, 2.5f, 202u));
}

// From the wrong format on, each new fault is added while the former ones remain, and its message
// must replace theirs. This pins the order of the checks: key first, then sprites, then format and
// quality.
TEST(LightMapCacheSmall, ReportsWhyItIsInvalid)
{
    SHmsLightMapCacheSmall small = WithTwoBlocks();
    CHmsLightMapParam param;
    param.OutsideBlockMode = 1;
    SHmsLightMapCacheKey key; // this key has BumpMode 0, unlike the key of the cache
    // CheckDiffuseFormat runs only if IsValid has passed, so `error` holds the first reason found.
    const auto validity = [&] {
        CFastString error;
        return small.IsValid(key, kQuality, 0, &param, &error) && small.CheckDiffuseFormat(&error) ? "valid" : error;
    };
    // Bump is still missing, and Diffuse alone is not enough.
    small.Diffuse = { 1 };
    EXPECT_EQ(validity(), "empty cache");
    small.Bump = { 1 };
    small.DiffuseQuality = 90;
    EXPECT_EQ(validity(), "DiffuseWebp quality is not enough, we want 91% (90% was saved)");
    small.DiffuseQuality = 91;
    EXPECT_EQ(validity(), "valid");
    small.DiffuseFormat = SHmsLightMapCacheSmall::kJpeg;
    EXPECT_EQ(validity(), "Diffuse format has changed, we want 5% (2% was saved)");
    // The parameters now ask for sprites, while SpriteSize was never set.
    param.AllocT3Sprite = std::make_unique<CHmsLightMapAllocT3>();
    EXPECT_EQ(validity(), "missing or wrong sprite alloc");
    key.ChallengeJointId = 1;
    EXPECT_EQ(validity(), "ChallengeJointId has changed");
}

TEST(LightMapCacheSmall, BlocksAreBrightenedWhenSavedAndRestoredWhenRead)
{
    SHmsLightMapCacheSmall small = WithTwoBlocks();
    const CMwNodRef<CPlugFileImg> image = Grey(17);
    image->SetPixel(10, 10, 0x003300);
    CPlugBitmap bitmap;
    // There is no WebP codec yet, so encoding fails and leaves no bytes to decode.
    EXPECT_FALSE(small.SetDiffuseWebP(*image));
    EXPECT_FALSE(small.DecodeDiffuse(bitmap));

    const CPlainCodec codec(EImageCodec::WebP);
    ASSERT_TRUE(small.SetDiffuseWebP(*image));
    // The green texel of 0x33 is the brightest in the first block. The second block is plain grey,
    // 17.
    EXPECT_EQ(small.Cache->Mapping.BrightestValues, (SBytes{ 0x33, 17 }));
    const CMwNodRef<CPlugFileImg> stored = CPlainCodec::Decode(small.Diffuse);
    // Texels 4 and 11 lie just outside the first block and stay 0x11. Inside it the factor is 255
    // / 51 = 5, so 0x11 becomes 0x55 and 0x33 becomes 0xFF. In the second block the factor is 255
    // / 17 = 15, so 0x11 becomes 0xFF.
    for (const auto& [at, rgb] :
         { std::pair{ 4, 0x111111 }, { 5, 0x555555 }, { 10, 0x00FF00 }, { 11, 0x111111 }, { 1023, 0xFFFFFF } })
        EXPECT_EQ(stored->GetPixel(at, at), 0xFF000000 | rgb) << at;
    ASSERT_TRUE(small.DecodeDiffuse(bitmap));
    // The factors 5 and 15 are whole numbers, so rounding loses nothing and the texels can be
    // compared exactly.
    EXPECT_TRUE(bitmap.Image->Pixels() == image->Pixels());

    // With one value for two blocks, the values cannot belong to this mapping. The image is then
    // shown as it was stored, still brightened.
    small.Cache->Mapping.BrightestValues.pop_back();
    ASSERT_TRUE(small.DecodeDiffuse(bitmap));
    EXPECT_TRUE(bitmap.Image->Pixels() == stored->Pixels()) << "maxima of other blocks";
    // The pointer is kept to show that a failed decode does not replace the image of the bitmap.
    const CPlugFileImg* const shown = bitmap.Image.Get();
    small.DiffuseSize.Height = 512;
    EXPECT_FALSE(small.DecodeDiffuse(bitmap)) << "not of the size that it claims";
    EXPECT_EQ(bitmap.Image.Get(), shown);

    // DecodeDiffuse does not convert 100,000 large blocks: that would take half an hour.
    small.DiffuseSize.Height = 1024;
    small.Cache->Mapping.Entries.assign(100'000, { {}, 0, {}, { 2048, 2048 } });
    // The value must not be 255, because restoring with 255 changes nothing and the comparison
    // below would pass even if the blocks were converted.
    small.Cache->Mapping.BrightestValues.assign(100'000, 254);
    ASSERT_TRUE(small.DecodeDiffuse(bitmap));
    EXPECT_TRUE(bitmap.Image->Pixels() == stored->Pixels()) << "blocks that all lie on each other";
}

TEST(LightMapCacheSmall, DoesNotChangeTheFullCache)
{
    const CPlainCodec codec(EImageCodec::WebP);
    CHmsLightMapParam param;
    param.OutsideBlockMode = 1;
    CHmsLightMapCache full;
    const SHmsLightMapCacheKey key{ .ChallengeJointId = 7, .Bump = true, .BumpMode = 0 };
    full.Fill(key, param, kQuality, {});
    full.Mapping = WithTwoBlocks().Cache->Mapping;
    // The saved bytes cover the whole description, so a change to the key or to the mapping of
    // `full` would show.
    const auto before = Save(full);
    SHmsLightMapCacheSmall small;
    small.SetCache(&full);
    ASSERT_TRUE(small.SetDiffuseWebP(*Grey(17)));
    EXPECT_EQ(small.Cache->Mapping.BrightestValues, (SBytes{ 17, 17 }));
    EXPECT_EQ(small.Cache->Key.BumpMode, 1u);
    EXPECT_TRUE(full.IsValid(key, kQuality, 0, &param));
    EXPECT_EQ(Save(full), before);
    // Here the source is the cache's own description, which must survive until it has been copied.
    small.SetCache(small.Cache.Get());
    EXPECT_EQ(small.Cache->Key.ChallengeJointId, 7u);
}

TEST(LightMapCacheSmall, BumpImageHoldsTheLightShareOfEachDirection)
{
    const CPlainCodec codec(EImageCodec::Jpeg);
    const CMwNodRef<CPlugBitmap> targets[] = { new CPlugBitmap, new CPlugBitmap, new CPlugBitmap };
    targets[0]->SetImage(Grey(150));
    targets[1]->SetImage(Grey(50, 512)); // this image is too small, so that this target and the next one are left out
    // If this target counted, its ratio of 1 would put 0x55 into the blue channel.
    targets[2]->SetImage(Grey(100));
    const CMwNodRef<CPlugFileImg> reference = Grey(100);
    // A black texel in the reference would mean a division by zero, so it needs a rule of its own.
    reference->SetPixel(1, 0, 0);
    SHmsLightMapCacheSmall small;
    CPlugBitmap bitmap;
    ASSERT_TRUE(small.SetBump(targets, *reference) && small.DecodeBump(bitmap));
    // 150 is 1.5 times the reference; a third of this ratio is stored
    EXPECT_EQ(bitmap.Image->GetPixel(0, 0), 0xFF7F0000);
    // the reference is black at this texel, so the ratio counts as 1, and a third of this ratio is stored
    EXPECT_EQ(bitmap.Image->GetPixel(1, 0), 0xFF550000);
    small.BumpSize.Width = 1023;
    EXPECT_FALSE(small.DecodeBump(bitmap));
}

TEST(LightMapCacheSmall, SpriteImageKeepsValuesAboveOne)
{
    const CPlainCodec codec(EImageCodec::Png);
    // The first texel holds 4, 1, 0 and 1/2. The third one holds 32, but only the first two columns are packed.
    const u16 halves[7 * 3][4] = { { 0x4400, 0x3C00, 0, 0x3800 }, {}, { 0x5000 } };
    CPlugFileImg image;
    image.SetPixels({ EPlugImgFormat::Rgba16F, 4, 7, 3 }, { (const u8*)halves, (const u8*)halves + sizeof halves });
    SHmsLightMapCacheSmall small;
    ASSERT_TRUE(small.SetSprite(&image));
    // A third of 7 columns is 2, rounded down, and a third of 3 rows is 1.
    EXPECT_EQ(small.SpriteSize, (SHmsAtlasSize{ 2, 1 }));
    // The scale is the red value of the first texel. If the third column were packed too, it would
    // be 32.
    EXPECT_EQ(small.SpriteScale, 4);
    // Red is 4 / 4 = 1, or 0xFF. Green is 1 / 4, which is 0.537 in sRGB, or 0x88. Alpha is neither
    // divided nor turned into sRGB: 1/2 gives 0x7F.
    EXPECT_EQ(CPlainCodec::Decode(small.Sprite)->GetPixel(0, 0), 0x7FFF8800u);

    CPlugBitmap bitmap;
    ASSERT_TRUE(small.DecodeSprite(bitmap));
    // Unpacking makes the image three times as wide and high as the 2 by 1 atlas, so the seventh
    // column of the source does not come back.
    EXPECT_EQ(bitmap.Image->Layout(), (SPlugImgLayout{ EPlugImgFormat::Rgba16F, 4, 6, 3 }));
    u16 first[4];
    std::memcpy(first, bitmap.Image->Pixels().data(), sizeof first);
    // A half has 1,024 steps between two powers of two, so 40 steps are at most about 4 %.
    for (u32 i = 0; i < 4; ++i) EXPECT_NEAR(first[i], halves[0][i], 40) << i; // the stored values are up to 4 % off

    small.SpriteSize.Width = 1;
    EXPECT_FALSE(small.DecodeSprite(bitmap));
    // Null means a map without sprites. This succeeds, and it removes the image stored before.
    EXPECT_TRUE(small.SetSprite(nullptr));
    EXPECT_TRUE(small.Sprite.empty());
}

TEST(LightMapCacheSmall, TuningShowsTheSelectedCompressionVariant)
{
    // Only these two codecs exist here, which is why a variant that needs another one fails below.
    const CPlainCodec jpeg(EImageCodec::Jpeg), webP(EImageCodec::WebP);
    SHmsLightMapCacheSmall small = WithTwoBlocks();
    // The width of 20 tells this image apart from those that Build makes from `image`.
    const std::vector<u8> old = CPlainCodec::Encode(*Grey(7, 20), 85);
    small.Diffuse.assign(old.begin(), old.end());
    small.DiffuseFormat = SHmsLightMapCacheSmall::kJpeg;
    const CMwNodRef<CPlugFileImg> image = Grey(0, 2048);
    // When the image is halved, this texel is averaged with three black ones into texel (6, 6):
    // 0x40 / 4 = 0x10. That texel lies in the first block.
    image->SetPixel(12, 13, 0x404040);
    CHmsLightMapCacheSmallTest tuning;
    tuning.Build(*image, {}, *small.Cache, small);

    CPlugBitmap shown, second;
    ASSERT_TRUE(tuning.SelectDiffuse(0, shown));
    EXPECT_EQ(shown.Image->Layout().Width, 20u); // the JPEG image that `small` holds, not one made from `image`
    EXPECT_EQ(Member<u32>(tuning, "KBytesDiffuse"), 2u);
    // this variant is stored brightened by NormaliseBlocks, and darkened again when it is shown
    ASSERT_TRUE(tuning.SelectDiffuse(3, shown));
    EXPECT_EQ(shown.Image->GetPixel(6, 6), 0xFF101010);
    // This variant keeps the full width of `image` instead of halving it.
    ASSERT_TRUE(tuning.SelectDiffuse(6, shown));
    EXPECT_EQ(shown.Image->Layout().Width, 2048u);
    EXPECT_FALSE(tuning.SelectDiffuse(2, shown)); // this variant needs JPEG XR, which is missing
    EXPECT_EQ(tuning.Diffuse, 11u);

    ASSERT_TRUE(tuning.SelectBump(0, shown, second));
    EXPECT_EQ(Member<u32>(tuning, "KBytesTotal"), 3 * 1024u + 1);
    ASSERT_TRUE(tuning.SelectBump(-2, shown, second));
    for (const CPlugBitmap* bitmap : { &shown, &second }) EXPECT_EQ(bitmap->Image->GetPixel(0, 0), 0x55555555u);
    EXPECT_TRUE(tuning.NeedsRefresh);
}
