/*
 * Tests the export of drafts from the written archive to the bytes of the copy, on the disk of a
 * test installation. The fixture writes small archives as "#Red.zip", and the tests read "Red.zip"
 * back through the game's own ZIP and DDS readers. Besides the conversion, they check that a
 * failed export leaves the older copy as it was.
 */
#include "game/asset_editors/skins/skin_archive.h"

#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_tga.h"
#include "system/zip/zip_reader.h"
#include "tests/full_disk.h"
#include "tests/installation.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

namespace {

// Fills all four channels with the same value, alpha too, so a test can foresee each byte after
// shading.
CMwNodRef<CPlugFileTga> GreyPicture(u32 width, u32 height, u8 value)
{
    const CMwNodRef<CPlugFileTga> image = new CPlugFileTga;
    image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = width, .Height = height },
                     std::vector<u8>(size_t(width) * height * 4, value));
    return image;
}

// Returns the picture as the bytes of a TGA file, ready to be put into an archive.
std::string TgaOf(u32 width, u32 height, u8 value)
{
    CClassicBufferMemory buffer;
    GreyPicture(width, height, value)->WriteToBuffer(buffer);
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

struct SkinArchives : testing::Test {
    // Each call replaces the same "#Red.zip", so one test can try several drafts in turn.
    CSystemFid& WriteDraft(std::initializer_list<std::pair<std::string, std::string>> files)
    {
        Installation.Disk.Write("user/Skins/#Red.zip", ZipOf(files));
        return *Installation->GetUserFolder()->GetFidByPath(u"Skins\\#Red.zip");
    }
    std::string GetCopy() const { return Installation.Disk.Read("user/Skins/Red.zip"); }

    CInstallation Installation;
};

} // namespace

TEST_F(SkinArchives, ExportTgaPicturesAsDds)
{
    // The files cover a picture in a folder whose sides are no powers of two, a file that is no
    // picture, and a picture that cannot be read.
    CSystemFid& draft = WriteDraft({ { "Body/Skin.tga", TgaOf(300, 200, 200) },
                                     { "Icon.tga", TgaOf(4, 4, 9) },
                                     { "Icon.dds", "made by hand" },
                                     { "Readme.txt", "hello" },
                                     { "Torn.tga", "torn" } });
    EXPECT_TRUE(HasTgaPictures(draft));
    // The shading has the size that the 300 x 200 picture gets by scaling, not its first size.
    // Otherwise it would not be applied.
    const CMwNodRef<CPlugFileTga> shading = GreyPicture(256, 128, 128);
    const CMwNodRef<CSystemFid> copy = ExportSkinAsDds(draft, shading.Get());
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->FileName, u"Red.zip");

    const auto archive = CZipReader::Open(copy->OpenForReading());
    ASSERT_TRUE(archive);
    std::string names;
    for (const CZipReader::SEntry& entry : archive->GetEntries()) names += ToUtf8(entry.Path) + ' ';
    // The unreadable picture keeps its name, and the files follow each other as in the draft.
    EXPECT_EQ(names, "Body\\Skin.dds Icon.dds Readme.txt Torn.tga ");
    CClassicBufferMemory bytes(*archive->Unpack(archive->GetEntries()[0]));
    CPlugFileDds texture;
    ASSERT_TRUE(texture.ReadFromBuffer(bytes));
    EXPECT_EQ(texture.Layout().Width, 256u);
    EXPECT_EQ(texture.Layout().Height, 128u);
    // From 256 down to 1, halving gives 256, 128, 64, 32, 16, 8, 4, 2 and 1, which are 9 levels.
    EXPECT_EQ(texture.Layout().MipCount, 9u);
    // Shading 200 with 128 gives 100. The tolerance is for the loss in block compression.
    EXPECT_NEAR(*DecodePixel(texture, 7, 7) & 0xFF, 100, 4) << "blocks know fewer colours";
    EXPECT_EQ(archive->Unpack(archive->GetEntries()[1])->size(), 12u);

    const std::string first = GetCopy();
    ASSERT_TRUE(ExportSkinAsDds(draft, shading.Get()));
    // A second export must give the same bytes, however the threads shared the work.
    EXPECT_TRUE(GetCopy() == first);
}

TEST(SkinArchive, ShadingDarkensThePicture)
{
    const CMwNodRef<CPlugFileTga> image = GreyPicture(1, 1, 200);
    MultiplyImage(*image, *GreyPicture(1, 1, 128));
    // (200 * 128 + 127) / 255 is 100, or 0x64, in each of the four channels.
    EXPECT_EQ(image->GetPixel(0, 0), 0x64646464u);
}

TEST_F(SkinArchives, FailedExportsKeepTheOldCopy)
{
    Installation.Disk.Write("user/Skins/Red.zip", "old");
    // The first path leads out of the folder, and the whole export must fail, although the second
    // file is a good picture.
    EXPECT_FALSE(ExportSkinAsDds(WriteDraft({ { "..\\..\\x", "" }, { "Skin.tga", TgaOf(4, 4, 1) } }), nullptr));
    std::string noise;
    // Pseudo-random bytes hardly shrink when packed, so the archive stays far larger than the 1000
    // bytes allowed below. The fixed start value makes each run the same.
    for (u32 i = 0, state = 1; i < 100000; ++i) noise += char((state = state * 1664525 + 1013904223) >> 24);
    CSystemFid& draft = WriteDraft({ { "Noise.bin", noise } });
    EXPECT_FALSE(HasTgaPictures(draft));
    {
        // The limit applies only within this block, so the copy is read with the normal disk
        // again.
        const CFullDisk disk(1000);
        EXPECT_EQ(ExportSkinAsDds(draft, nullptr).Why, u"File too large");
    }
    EXPECT_EQ(GetCopy(), "old");
    EXPECT_FALSE(IsSkinDraft(*Installation->GetUserFolder()->GetFidByPath(u"Skins\\Red.zip")));
    // Nothing may have been written at the place to which the path in the first draft pointed.
    EXPECT_FALSE(std::filesystem::exists(Installation.Disk.Host / "x"));
}
