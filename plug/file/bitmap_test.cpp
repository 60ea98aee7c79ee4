/*
 * Checks bitmaps through their public methods: generated pixels, a round trip through a saved
 * file, the number of notifications a renderer gets, saving to several kinds of file, and atlases.
 * A recording renderer and a test installation stand in for the real surroundings. Expected pixels
 * are written as 0xAARRGGBB, but raw bytes run blue, green, red.
 */
#include "plug/file/bitmap.h"

#include "plug/file/bitmap_atlas.h"
#include "plug/file/bitmap_render.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"
#include "plug/file/pixel_request.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/recording_renderer.h"

#include <gtest/gtest.h>

#include <set>

using enum EPlugImgFormat;

TEST(GeneratedImage, GeneratesHueStripsAndSaturationValueImages)
{
    CPlugFileGen image;
    image.GenerateHueStrip(3, 1, 1, -0.5f, 0.5f);
    // Hues -0.5, 0 and 0.5 give cyan, red and cyan, as -0.5 and 0.5 are the same point of the
    // colour circle.
    EXPECT_EQ(ToHex(image.Pixels()), ToHex(Hex("FF FF 00  00 00 FF  FF FF 00")));
    image.GenerateHueStrip(1, 1, 0.5f, 0, 1);
    // Half of 255 is 127.5, which is stored as 7F.
    EXPECT_EQ(image.GetPixel(0, 0), 0xFF7F0000);
    image.GenerateSvImage(2, 2, 0);
    // The first row has value 0 and is black; in the second, saturation grows from white to red.
    EXPECT_EQ(ToHex(image.Pixels()), ToHex(Hex("00 00 00  00 00 00  FF FF FF  00 00 FF")));
}

TEST(GeneratedImage, IsStoredWithinItsBitmap)
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetGeneratedImage({ 1, 0.5f, 0.25f, 0.5f }, 2, 1);
    // Makes one texel differ from the flat colour, so the test notices if only that colour were
    // restored.
    bitmap->Image->SetPixel(1, 0, 0x7FFFFE7E);
    CMwNodRef<CPlugBitmap> loaded = LoadFile<CPlugBitmap>(SaveFile(*bitmap));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Image->GetPixel(1, 0), 0x7FFFFE7Eu);
    EXPECT_TRUE(loaded->IsLdrColor());

    std::vector<u8> chunk = Save(*bitmap->Image);
    // The picture is 2 texels wide, so a width of 3 no longer agrees with the stored pixels, and
    // loading must fail.
    chunk[20] = 3; // the width of the picture
    CPlugFileGen damaged;
    EXPECT_FALSE(Load(damaged, chunk));

    bitmap->InitAsFloatRenderTarget(4096, 3000, 4, true);
    loaded = LoadFile<CPlugBitmap>(SaveFile(*bitmap));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Image->Layout().Height, 3000u);
    // A render target's pixels are not in system memory, isNonPow2 has turned mips off, and
    // kRenderFloat is no usage for colours.
    EXPECT_FALSE(loaded->Image->IsInSystemMemory() || loaded->Flags.WantMipMapping || loaded->IsLdrColor());
}

TEST(Bitmap, TellsTheRendererOfRealChanges)
{
    CRecordingRenderer renderer;
    CPlugBitmap source, target;
    source.InitAsGenerated(8, 8, Bgra, 3).BuildMips();
    for (u32 i = 0; i < 2; ++i) target.InitAsCopyTarget(4, 2, true, source);
    // The source has mips, so the target gets the full chain of three levels: 4x2, 2x1 and 1x1.
    EXPECT_EQ(target.Image->Layout(), (SPlugImgLayout{ Bgra, 3, 4, 2, 1, 3 }));
    // One notification comes from the source and one from the first copy; the second copy finds a
    // fitting image.
    EXPECT_EQ(renderer.Changed.size(), 2u);

    const CMwNodRef<CPlugBitmapRenderSolid> render = new CPlugBitmapRenderSolid;
    for (u32 i = 0; i < 2; ++i) target.SetPixelUpdate(target.kRendered, render.Get());
    // Only the first of the two equal calls adds a notification.
    EXPECT_EQ(renderer.Changed.size(), 3u);
    EXPECT_EQ(Member<u32>(target, "PixelUpdate"), 4u);
    target.SetPixelUpdate(target.kBlended);
    EXPECT_TRUE(!target.Render && target.GetPixelRequest());
}

TEST(Bitmap, SavesImagesAndBuildsAnAtlasFromThem)
{
    CInstallation files;
    const struct {
        const char16_t* Path;
        u32 Width, Height, Color;
    } pictures[] = {
        { u":user:\\Red.tga", 3, 5, 0xFFFF0000 },
        { u":user:\\Green.dds", 8, 6, 0xFF00FF00 },
        { u":user:\\Blue.tga", 4, 4, 0xFF0000FF },
    };
    CPlugBitmap bitmap;
    for (const auto& [path, width, height, color] : pictures) {
        CPlugFileGen& image = bitmap.InitAsGenerated(width, height, Bgra, 4);
        // The black first texel reveals a picture that is flipped or shifted. Black and one pure
        // colour are also values that Bc1 blocks keep exactly.
        for (u32 i = 0; i < width * height; ++i) image.SetPixel(i % width, i / width, i ? color : 0xFF000000);
        ASSERT_TRUE(CompressToBlocks(image, Bc1Dxt1, image));
        ASSERT_TRUE(bitmap.SaveImageToFile(path));
    }
    EXPECT_FALSE(bitmap.SaveImageToFile(u":user:\\Blue.jpg"));

    files.Restart();
    std::vector<CSystemFid*> fids;
    for (const auto& picture : pictures) fids.push_back(files->GetFidByPath(picture.Path));
    ASSERT_TRUE(BuildBitmapAtlasFromFiles(bitmap, fids));
    EXPECT_EQ(bitmap.Atlas->FindSpriteIndex(CMwId("Blue")), 2);
    for (u32 k = 0; k < std::size(pictures); ++k) {
        const CPlugBitmapAtlas::SSprite& sprite = bitmap.Atlas->Sprites[k];
        const u32 width = pictures[k].Width;
        // Walks each picture row by row relative to its sprite, so the test does not depend on
        // where the packing puts it.
        for (u32 i = 0; i < width * pictures[k].Height; ++i)
            ASSERT_EQ(bitmap.Image->GetPixel(sprite.X + i % width, sprite.Y + i / width),
                      i ? pictures[k].Color : 0xFF000000)
                << k << " " << i;
    }
    // One missing file makes the whole build fail, although the other three can be read.
    fids.push_back(nullptr);
    EXPECT_FALSE(BuildBitmapAtlasFromFiles(bitmap, fids));
}

TEST(Bitmap, NormalMapsDecodeToGreenAndRed)
{
    CPlugFileGen image(CPlugFileGen::kPlain, { Bgra, 3, 4, 4 });
    image.SetFlatColor({ 1, 0.5f, 1, 1 });
    ASSERT_TRUE(CompressToBlocks(image, Bc5Ati2n, image) && DecodeToBgra(image, image));
    // Bc5 keeps two channels, so red FF and green 7F survive while the blue of 1 comes back as 00.
    EXPECT_EQ(image.GetPixel(3, 3), 0xFFFF7F00);
}

TEST(BitmapAtlas, PicksAmongTheSpritesOfAGroup)
{
    CPlugBitmapAtlas atlas;
    for (const char* group : { "Sand", "Smoke", "Spark", "Smoke" }) atlas.Sprites.push_back({ {}, CMwId(group) });
    std::set<u32> picked;
    // With two equally likely sprites, 64 picks miss one of them with a chance of about 1 in 2^63.
    for (u32 i = 0; i < 64; ++i) picked.insert(atlas.PickCell(CMwId("Smoke")));
    EXPECT_EQ(picked, (std::set<u32>{ 1, 3 }));
    EXPECT_EQ(atlas.PickCell(CMwId("Spark")), 2u);
    EXPECT_EQ(atlas.PickCell(CMwId("Snow")), 0u);
}
