/*
 * Checks that the JPEG and PNG readers accept small whole pictures with the expected pixels, and
 * refuse files that are cut off. A JPEG that claims a huge size must fail too.
 */
#include "plug/file/file_jpg.h"
#include "plug/file/file_png.h"
#include "tests/tiny_picture.h"

#include <gtest/gtest.h>

#include <algorithm>

// The files come from strangers, and may be cut off or lie about their size.
TEST(FileJpg, ReadsWholeJpegAndPngFilesOnly)
{
    CPlugFileJpg jpg;
    CPlugFilePng png;
    const auto read = [](CPlugFileImg& image, std::vector<u8> file) {
        CClassicBufferMemory buffer(std::move(file));
        return image.ReadFromBuffer(buffer);
    };
    const auto cut = [](std::vector<u8> file) {
        file.resize(file.size() - 20);
        return file;
    };
    ASSERT_TRUE(read(jpg, TinyJpeg()));
    // The bottom row comes first, so y = 15 is the top one.
    EXPECT_EQ(jpg.GetPixel(0, 15), 0xFFFE0000u);
    EXPECT_EQ(jpg.GetPixel(7, 0), 0xFF0000FEu);
    ASSERT_TRUE(read(png, TinyPng()));
    EXPECT_EQ(png.GetPixel(0, 1), 0xFFFF0000u);
    EXPECT_EQ(png.GetPixel(1, 0), 0x80FFFFFFu);
    EXPECT_FALSE(read(jpg, cut(TinyJpeg())));
    EXPECT_FALSE(read(png, cut(TinyPng())));

    std::vector<u8> huge = TinyJpeg();
    // 0x3E80 is 16000, which IsValid still accepts, so a later step must refuse the file.
    const std::vector<u8> size = Hex("0010 0008"), claim = Hex("3E80 3E80");
    std::ranges::copy(claim, std::ranges::search(huge, size).begin());
    EXPECT_FALSE(read(jpg, huge));
}
