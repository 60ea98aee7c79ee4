/*
 * Feeds files written as hex to the TGA reader and compares the result with the picture that each
 * file should show. Good files are also written back and read once more, which checks the writer
 * through the reader instead of against fixed bytes. Damaged files only have to be refused; what
 * the image holds afterwards is not looked at.
 */
#include "plug/file/file_tga.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

static bool Read(CPlugFileImg& image, std::vector<u8> bytes)
{
    // The bytes arrive by value and are moved on, so a caller that passes a named vector, such as
    // `written.Bytes`, keeps its own.
    CClassicBufferMemory buffer(std::move(bytes));
    return image.ReadFromBuffer(buffer);
}

// Each file is a picture of two columns and two rows.
TEST(FileTga, ReadsPlainIndexedAndCompressedFiles)
{
    // The top byte of a colour is alpha. Pictures without alpha expect FF there, and a grey value
    // fills the other three bytes: 40 gives 0xFF404040.
    const struct {
        const char* Name;
        const char* File;
        u32 NbComp;
        u32 Colors[4]; // as shown, from the top
    } cases[] = {
        { "24 bits, bottom row first",
          "00 00 02 0000 0000 00 0000 0000 0200 0200 18 00  FF0000 FFFFFF 0000FF 00FF00",
          3,
          { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF } },
        { "32 bits, top row first",
          "00 00 02 0000 0000 00 0000 0000 0200 0200 20 28  0000FFFF 00FF00FF FF0000FF FFFFFF80",
          4,
          { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0x80FFFFFF } },
        { "16 bits with alpha, right column first, after a remark",
          "02 00 02 0000 0000 00 0000 0000 0200 0200 10 31  4142 E083 00FC FF7F 1F80",
          4,
          { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0x00FFFFFF } },
        { "grey",
          "00 00 03 0000 0000 00 0000 0000 0200 0200 08 20  00 40 80 FF",
          1,
          { 0xFF000000, 0xFF404040, 0xFF808080, 0xFFFFFFFF } },
        { "colour map that begins at 5",
          "00 01 01 0500 0400 18 0000 0000 0200 0200 08 20  0000FF 00FF00 FF0000 FFFFFF  05 06 07 08",
          3,
          { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF } },
        { "packed colours",
          "00 00 0A 0000 0000 00 0000 0000 0200 0200 18 20  82 0000FF  00 FF0000",
          3,
          { 0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0xFF0000FF } },
        { "packed grey",
          "00 00 0B 0000 0000 00 0000 0000 0200 0200 08 20  01 10 20  81 30",
          1,
          { 0xFF101010, 0xFF202020, 0xFF303030, 0xFF303030 } },
        { "packed indices",
          "00 01 09 0000 0200 20 0000 0000 0200 0200 08 20  0000FFFF FFFFFF80  82 00 00 01",
          4,
          { 0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0x80FFFFFF } },
    };
    for (const auto& [name, file, nbComp, colors] : cases) {
        SCOPED_TRACE(name);
        CPlugFileTga image;
        ASSERT_TRUE(Read(image, Hex(file)));
        EXPECT_EQ(image.Layout().NbComp, nbComp);
        // The files use either row order, but once read, the bottom row comes first.
        EXPECT_FALSE(image.IsTopFirst);
        // Row 0 is the bottom one, so the rows are turned round here: colour 0 is looked up at (0,
        // 1) and colour 3 at (1, 0).
        for (u32 i = 0; i < 4; ++i) EXPECT_EQ(image.GetPixel(i % 2, 1 - i / 2), colors[i]) << i;

        CClassicBufferMemory written;
        CPlugFileTga again;
        ASSERT_TRUE(image.WriteToBuffer(written));
        ASSERT_TRUE(Read(again, written.Bytes));
        // Only pixels are compared, so the writer need not keep the packing or the colour map of
        // the source.
        EXPECT_EQ(again.Pixels(), image.Pixels());
    }
}

TEST(FileTga, RefusesDamagedFiles)
{
    // The damage lies in the pixel data, in a colour index or in the header, inside which the last
    // file ends.
    const char* cases[] = {
        "00 00 02 0000 0000 00 0000 0000 0200 0200 18 00  FF0000 FFFFFF 0000FF 00FF", // a byte is missing
        "00 00 0A 0000 0000 00 0000 0000 0200 0200 18 20  84 0000FF",                 // a run of five for four pixels
        "00 00 0A 0000 0000 00 0000 0000 0200 0200 18 20  82 0000FF 00 FF",           // ends inside a run
        "00 00 0A 0000 0000 00 0000 0000 0040 0040 18 20  FF 0000FF",                 // far more pixels than runs
        // the pixel has colour 4, but the table begins with colour 5
        "00 01 01 0500 0400 18 0000 0000 0100 0100 08 20  0000FF 00FF00 FF0000 FFFFFF  04",
        "00 00 02 0000 0000 00 0000 0000 0000 0200 18 00",
        "00 00 02 0000",
    };
    for (const char* file : cases) {
        SCOPED_TRACE(file);
        CPlugFileTga image;
        EXPECT_FALSE(Read(image, Hex(file)));
    }
}
