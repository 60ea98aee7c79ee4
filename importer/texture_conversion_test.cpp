/*
 * Runs whole conversions on files in a temporary installation and checks the returned text, the
 * written texture and the log. Most pictures are small and of one colour, so that the expected
 * sizes, mip counts and block bytes can be worked out by hand. The other tests cover a picture far
 * larger than its file, a misnamed one, the plain copy of .dds files, and the result that an
 * import run keeps.
 */
#include "importer/texture_conversion.h"

#include "core/log.h"
#include "importer/import_run.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_tga.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

using enum EPlugImgFormat;

// Writes a picture of one colour, which is given as 0xAARRGGBB.
static void WriteTga(CSystemFid& fid, u32 width, u32 height, u32 nbComp, u32 color)
{
    std::vector<u8> pixels(size_t(width) * height * nbComp);
    // Both % and * bind tighter than >>, so the shift is 0, 8, 16 or 24 bits. The lowest byte
    // comes first: 0xFF4080C0 gives C0 (blue), 80 (green), 40 (red) and, with four channels, FF
    // (alpha).
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8(color >> i % nbComp * 8);
    CPlugFileTga image;
    image.SetPixels({ .Format = Bgra, .NbComp = nbComp, .Width = width, .Height = height }, std::move(pixels));
    ASSERT_TRUE(image.SaveToFid(fid));
}

TEST(TextureConversion, ConvertsTgaPicturesToDdsTextures)
{
    // An empty message means success. The messages are compared to the last character, with their
    // odd spacing and line ends.
    const struct {
        const char16_t* Name;
        u32 Width, Height, NbComp;
        STextureConversion Wanted;
        std::string Message;
        // The count includes the full size: 64 x 32 has 7 levels, for 64, 32, 16, 8, 4, 2 and 1.
        // Reduced to 16, a picture of 64 keeps 5 of its 7, and a side of 1 stays 1. The ATI2 case
        // ends at 4 x 4 and so has 2.
        u32 ResultWidth = 0, ResultHeight = 0, MipCount = 0; // 0: the conversion fails
    } cases[] = {
        { u"Rock_D.tga", 64, 32, 3, { Bc1Dxt1, 64 }, "", 64, 32, 7 },
        { u"Rock_D.tga", 64, 16, 3, { Bc1Dxt1, 16 }, "", 16, 4, 5 },
        { u"Rock_D.tga", 64, 1, 1, { Bc1Dxt1, 16 }, "", 16, 1, 5 },
        { u"Rock_S.tga", 8, 8, 4, { Bc3Dxt5, 8, true }, "", 8, 8, 4 },
        { u"Rock_N.tga", 8, 8, 4, { Bc5Ati2n }, "", 8, 8, 2 },
        { u"Rock_D.tga",
          1000,
          1000,
          3,
          { Bc1Dxt1, 8192 },
          "Rock_D.tga : Non power of 2 dimensions (1000,1000) : \r\n" },
        { u"Rock_D.tga",
          64,
          16,
          3,
          { Bc1Dxt1, 24 },
          "Rock_D.tga : ImageSize (64) is not a multiple of MaxSize(24)\r\n" },
        { u"Rock_S.tga", 8, 8, 4, { Bc1Dxt1, 8, true }, "Rock_S.tga: Format must be BC3_DXT5 for swizzle\r\n" },
        { u"Rock_N.tga",
          8,
          8,
          1,
          { Bc5Ati2n },
          "Rock_N.tga : The picture has too few colour channels for this texture\r\n" },
    };
    for (const auto& [name, width, height, nbComp, wanted, expected, resultWidth, resultHeight, mipCount] : cases) {
        SCOPED_TRACE(expected);
        // Made anew for each case, so that no Out.dds of an earlier case can hide a failure to
        // write one.
        CInstallation installation;
        CSystemFids& folder = *installation->GetUserFolder();
        CSystemFid &source = *folder.GetOrCreateFidByPath(name), &target = *folder.GetOrCreateFidByPath(u"Out.dds");
        ASSERT_TRUE(folder.CreateOnDisk());
        WriteTga(source, width, height, nbComp, 0xFF4080C0);
        EXPECT_EQ(ToUtf8(ConvertTextureToDds(source, target, wanted).Why), expected);
        ASSERT_EQ(target.Exists(), mipCount != 0);
        if (!mipCount) continue;
        CPlugFileDds texture;
        ASSERT_TRUE(texture.LoadFromFid(target));
        EXPECT_EQ(texture.Layout().Format, wanted.Format);
        EXPECT_EQ(texture.Layout().Width, resultWidth);
        EXPECT_EQ(texture.Layout().Height, resultHeight);
        EXPECT_EQ(texture.Layout().MipCount, mipCount);
        const std::vector<u8>& block = texture.Pixels();
        // A block of this format has 8 bytes of alpha and then 8 of colour. Byte 8 is the low half
        // of the first colour, whose lowest five bits are blue.
        if (wanted.MovesBlueToAlpha) {
            EXPECT_EQ(block[0], 0xC0);   // the alpha, which holds the blue of the source
            EXPECT_EQ(block[8] & 31, 0); // no blue is left in the colours
        }
        if (wanted.Format == Bc5Ati2n) {
            EXPECT_EQ(block[0], 0x80); // the green of the source
            EXPECT_EQ(block[8], 0x40); // the red of the source
        }
    }
}

// Plain areas take so little room in a file that a picture may be a hundred times larger than its file. Such pictures
// are read all the same, because they are the artist's own.
TEST(TextureConversion, ReadsPicturesMuchLargerThanTheirFiles)
{
    CInstallation installation;
    CSystemFids& folder = *installation->GetUserFolder();
    constexpr u32 kWidth = 7000, kHeight = 8192; // no power of 2: the picture is refused once it is read
    // The length is given because the text contains zero bytes, and the first of them would
    // otherwise end it.
    std::string file("\0\0\x0A\0\0\0\0\0\0\0\0\0", 12);
    for (const u32 size : { kWidth, kHeight }) file += { char(size), char(size >> 8) };
    file += { 32, 8 };
    // Each run takes 5 bytes and stands for 128 pixels of 4 bytes. The 448000 runs make a file of
    // about 2.2 MB, which unpacks to about 229 MB.
    for (u32 run = 0; run < kWidth * kHeight / 128; ++run) file += "\xFF\x40\x80\xC0\xFF";
    installation.Disk.Write("user/Rock_D.tga", file);
    const SResult converted = ConvertTextureToDds(*folder.GetFidByPath(u"Rock_D.tga"),
                                                  *folder.GetOrCreateFidByPath(u"Out.dds"), { Bc1Dxt1, 8192 });
    // This message proves that the picture was read: a failed read returns another one, before the
    // sides are tested.
    EXPECT_EQ(ToUtf8(converted.Why), "Rock_D.tga : Non power of 2 dimensions (7000,8192) : \r\n");
}

// A PNG picture whose name ends in ".tga" is refused, and the log tells its real kind. Blender takes the format from
// its settings, whatever ending the name has.
TEST(TextureConversion, NamesTheRealFormatOfAMisnamedPicture)
{
    CInstallation installation;
    CSystemFids& folder = *installation->GetUserFolder();
    installation.Disk.Write("user/Rock_D.tga", "\x89PNG\r\n");
    const CLogCapture notes;
    EXPECT_FALSE(ConvertTextureToDds(*folder.GetFidByPath(u"Rock_D.tga"), *folder.GetOrCreateFidByPath(u"Out.dds"),
                                     { Bc1Dxt1 }));
    EXPECT_NE(notes.Text.find("/Rock_D.tga is a PNG picture"), std::string::npos) << notes.Text;
}

TEST(TextureConversion, CopiesDdsTexturesUnchanged)
{
    CInstallation installation;
    CSystemFids& folder = *installation->GetUserFolder();
    // The capitals in the ending show that the case of letters does not matter. The content fails
    // the check, which only warns, so the copy still succeeds.
    installation.Disk.Write("user/Rock_N.DDS", "not even a picture");
    CSystemFid& target = *folder.GetOrCreateFidByPath(u"Out.dds");
    EXPECT_TRUE(ConvertTextureToDds(*folder.GetFidByPath(u"Rock_N.DDS"), target, { Bc5Ati2n }));
    EXPECT_EQ(installation.Disk.Read("user/Out.dds"), "not even a picture");
    EXPECT_FALSE(ConvertTextureToDds(*folder.GetOrCreateFidByPath(u"None.tga"), target, { Bc1Dxt1 }));

    CSystemFid& half = *folder.GetOrCreateFidByPath(u"Half_D.dds");
    CPlugFileDds picture;
    picture.SetPixels({ .Format = Bgra, .NbComp = 4, .Width = 8, .Height = 8 }, std::vector<u8>(256));
    ASSERT_TRUE(picture.SaveToFid(half));
    EXPECT_TRUE(ConvertTextureToDds(half, target, { Bc1Dxt1 }));
    // The whole file has a header of 128 bytes and 8 x 8 x 4 = 256 bytes of pixels, 384 in all. At
    // 300 bytes, part of the pixels is missing.
    resize_file(installation.Disk.Host / "user/Half_D.dds", 300);
    const CLogCapture notes;
    EXPECT_FALSE(ConvertTextureToDds(half, target, { Bc1Dxt1 }));
    EXPECT_NE(notes.Text.find("Half_D.dds is cut off: save it again."), std::string::npos) << notes.Text;
    // The refused file did not touch the target, which still holds the complete copy from before.
    EXPECT_EQ(installation.Disk.Read("user/Out.dds").size(), 128u + 256);
}

TEST(TextureConversion, RunsOnceForAllItemsOfACommand)
{
    CInstallation installation;
    CSystemFids& folder = *installation->GetUserFolder();
    CSystemFid &source = *folder.GetOrCreateFidByPath(u"Rock_D.tga"),
               &target = *folder.GetOrCreateFidByPath(u"Out.dds");
    ASSERT_TRUE(folder.CreateOnDisk());
    // 17 - size swaps the two sizes, so the second call would give the opposite result if it read
    // the file again. Thus the test shows that a success is kept, and a failure too.
    for (const u32 size : { 8, 9 }) {
        const CFastStringInt expected = size == 8 ? u"" : u"Rock_D.tga : Non power of 2 dimensions (9,9) : \r\n";
        // A new run for each size, because the result kept for 8 must not answer for 9.
        CImportRun run;
        WriteTga(source, size, size, 3, 0);
        EXPECT_EQ(run.ConvertTexture(source, target, { Bc1Dxt1 }).Why, expected);
        WriteTga(source, 17 - size, 17 - size, 3, 0); // the second call does not read the changed file
        EXPECT_EQ(run.ConvertTexture(source, target, { Bc1Dxt1 }).Why, expected);
    }
}
