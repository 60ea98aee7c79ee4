/*
 * Checks block compression and DDS files against decoders written here, which follow the block
 * formats by themselves and do not use squish, so an error in the use of the library cannot hide.
 * MakePicture supplies smooth pictures, Decode reads single pixels of any format under test, and
 * SignalToNoise sums up the difference. The tests of files save and load images, compare header
 * bytes, flip rows inside blocks and read pixels with foreign channel orders.
 */
#include "plug/file/file_dds.h"

#include "plug/file/block_compression.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

using enum EPlugImgFormat;

// Decodes an interpolated channel of one pixel: BC4, half of BC5, or the alpha of BC3.
static u32 DecodeChannel(const u8* block, u32 pixel)
{
    u64 bits;
    std::memcpy(&bits, block, 8);
    // Two end values come first, then 16 indices of three bits. The index of pixel 5 starts at bit
    // 16 + 15 = 31.
    const u32 a = block[0], b = block[1], index = bits >> (16 + 3 * pixel) & 7;
    if (index < 2) return index ? b : a;
    // Indices 2 to 7 are six steps from a to b. With a = 210 and b = 0, index 2 gives 6 * 210 / 7
    // = 180.
    if (a > b) return ((8 - index) * a + (index - 1) * b) / 7;
    // In the other order there are only four steps, and the last two indices stand for 0 and 255.
    // With a = 0 and b = 100, index 5 gives 4 * 100 / 5 = 80.
    return index == 6 ? 0 : index == 7 ? 255 : ((6 - index) * a + (index - 1) * b) / 5;
}

static u32 DecodeColor(const u8* block, u32 pixel, bool canHaveHoles)
{
    const u32 ends[] = { block[0] | u32(block[1]) << 8, block[2] | u32(block[3]) << 8 };
    // Each row of pixels has one byte with two bits per pixel. Pixel 6 is found in byte 5, from
    // bit 4 on.
    const u32 index = block[4 + pixel / 4] >> pixel % 4 * 2 & 3;
    // Only BC1 chooses by the order of its end colours. The colour half of BC2 and BC3 always has
    // four colours.
    const bool isThreeColors = canHaveHoles && ends[0] <= ends[1];
    if (isThreeColors && index == 3) return 0;
    u32 color = 0xFF000000;
    for (u32 i = 0; i < 3; ++i) { // the first channel is blue
        // The end colours have 5 bits of blue, 6 of green and 5 of red. Dividing by `top`
        // stretches them to 255, so 31 becomes 255 and 16 becomes 131.
        const u32 shift = i == 0 ? 0 : i == 1 ? 5 : 11, top = i == 1 ? 63 : 31;
        const u32 a = (ends[0] >> shift & top) * 255 / top, b = (ends[1] >> shift & top) * 255 / top;
        const u32 values[] = { a, b, isThreeColors ? (a + b) / 2 : (2 * a + b) / 3, (a + 2 * b) / 3 };
        color |= values[index] << 8 * i;
    }
    return color;
}

// Returns a pixel as 0xAARRGGBB. The two channels of BC5 become green and red.
static u32 Decode(const CPlugFileImg& image, u32 x, u32 y, u32 level = 0)
{
    const SPlugImgMip& mip = image.Mips()[level];
    const EPlugImgFormat format = image.Layout().Format;
    // Both coordinates are divided before they are multiplied, which leads to the start of the
    // block. The row is counted as it is stored.
    const u8* block = &image.Pixels()[mip.OffsetInFace + y / 4 * mip.Pitch + x / 4 * BytesPerBlockOrZero(format)];
    const u32 pixel = y % 4 * 4 + x % 4;
    switch (format) {
    case Bc1Dxt1:
        return DecodeColor(block, pixel, true);
    case Bc2Dxt3:
        // BC2 keeps four bits of alpha per pixel, the even pixel in the lower half of the byte.
        // Multiplying by 17 maps 15 to 255.
        return (DecodeColor(block + 8, pixel, false) & 0xFFFFFF) | (block[pixel / 2] >> pixel % 2 * 4 & 15) * 17u << 24;
    case Bc3Dxt5:
        return (DecodeColor(block + 8, pixel, false) & 0xFFFFFF) | DecodeChannel(block, pixel) << 24;
    case Bc5Ati2n:
        // The first channel goes to green and the second to red, as in OrderFor and DecodeBlock.
        // Blue and alpha stay 0 and must be left out of a comparison.
        return DecodeChannel(block, pixel) << 8 | DecodeChannel(block + 8, pixel) << 16;
    default:
        return image.GetPixel(x, y, level);
    }
}

// Makes a picture in which every component changes slowly and in its own way.
static CMwNodRef<CPlugFileImg> MakePicture(u32 width, u32 height, u32 nbComp)
{
    std::vector<u8> pixels;
    for (u32 i = 0; i < width * height * nbComp; ++i) {
        const float x = float(i / nbComp % width) / float(width), y = float(i / nbComp / width) / float(height);
        // In the order of the bytes, blue grows to the right, green with the rows, red falls to
        // the right, and alpha is the mean of x and y. Two swapped channels or a flipped picture
        // would therefore show up as a large error.
        const float waves[] = { x, y, 1 - x, (x + y) / 2 };
        pixels.push_back(u8(255 * waves[i % nbComp]));
    }
    const CMwNodRef<CPlugFileImg> image(new CPlugFileDds);
    image->SetPixels({ .Format = Bgra, .NbComp = nbComp, .Width = width, .Height = height }, std::move(pixels));
    image->IsTopFirst = true;
    return image;
}

static double SignalToNoise(const CPlugFileImg& image, const CPlugFileImg& source, u32 mask)
{
    double sum = 0, count = 0;
    const SPlugImgLayout& layout = source.Layout();
    for (u32 y = 0; y < layout.Height; ++y)
        for (u32 x = 0; x < layout.Width; ++x)
            for (u32 bits = 0; bits < 32; bits += 8) {
                // The mask leaves out whole channels that a format does not keep, or keeps only
                // roughly.
                if (!(mask >> bits & 0xFF)) continue;
                const double error =
                    double(Decode(image, x, y) >> bits & 0xFF) - double(source.GetPixel(x, y) >> bits & 0xFF);
                sum += error * error;
                ++count;
            }
    // This is the ratio in decibels for a peak of 255. The tiny addend avoids a division by zero
    // for equal pictures. The limit of 32 used below allows a typical error of about 6.4 steps of
    // 255.
    return 10 * std::log10(255 * 255 * count / (sum + 1e-9));
}

TEST(BlockCompression, DecodedPicturesResembleTheSourceInEveryFormat)
{
    // A picture of 64 x 32 has 7 levels down to 1 x 1. The alpha of BC2 is not compared because it
    // has only 16 steps.
    const struct {
        EPlugImgFormat Format;
        u32 Kept; // the bits of 0xAARRGGBB that are compared, because the format keeps them well
        u32 MipCount;
    } cases[] = {
        { Bc1Dxt1, 0x00FFFFFF, 7 },
        { Bc2Dxt3, 0x00FFFFFF, 7 },
        { Bc3Dxt5, 0xFFFFFFFF, 7 },
        { Bc5Ati2n, 0x00FFFF00, 4 }, // the smallest level of this picture has 8 x 4 pixels
    };
    for (u32 nbComp : { 3, 4 }) {
        const CMwNodRef<CPlugFileImg> picture = MakePicture(64, 32, nbComp);
        picture->BuildMips();
        for (const auto& [format, kept, mipCount] : cases) {
            SCOPED_TRACE(u32(format) * 10 + nbComp);
            CPlugFileDds blocks;
            ASSERT_TRUE(CompressToBlocks(*picture, format, blocks));
            EXPECT_GT(SignalToNoise(blocks, *picture, kept), 32);
            EXPECT_EQ(blocks.Mips().size(), mipCount);
            CPlugFileDds best;
            ASSERT_TRUE(CompressToBlocks(*picture, format, best, 0));
            // Equality must pass as well, because `speed` makes no difference for BC5.
            EXPECT_GE(SignalToNoise(best, *picture, kept), SignalToNoise(blocks, *picture, kept));
            CPlugFileDds fromBelow;
            // The same picture with its rows stored the other way round must give the very same
            // blocks, since CompressRow works from the top down in both cases.
            picture->SwitchRowOrder();
            ASSERT_TRUE(CompressToBlocks(*picture, format, fromBelow));
            EXPECT_EQ(fromBelow.Pixels(), blocks.Pixels());
            // The picture is shared by all formats, so it is turned back before the next one.
            picture->SwitchRowOrder();
        }
    }
}

TEST(BlockCompression, NormalMapsNeedNoAlpha)
{
    CPlugFileDds blocks[2];
    for (u32 nbComp : { 3, 4 }) {
        const CMwNodRef<CPlugFileImg> picture = MakePicture(16, 16, nbComp);
        picture->BuildMips();
        ASSERT_TRUE(CompressToBlocks(*picture, Bc5Ati2n, blocks[nbComp - 3]));
    }
    EXPECT_EQ(blocks[0].Pixels(), blocks[1].Pixels());
    // Of the levels 16, 8, 4, 2 and 1, the last two are left out.
    EXPECT_EQ(blocks[0].Mips().size(), 3u);
    CPlugFileDds grey;
    // A grey picture has no separate red and green to take the two channels from.
    EXPECT_FALSE(CompressToBlocks(*MakePicture(16, 16, 1), Bc5Ati2n, grey));
}

// A picture smaller than a block fills it by repeating its edges, so that the block needs no other colours.
TEST(BlockCompression, CompressesPicturesSmallerThanABlock)
{
    const CMwNodRef<CPlugFileImg> picture = MakePicture(2, 1, 3);
    CPlugFileDds blocks;
    ASSERT_TRUE(CompressToBlocks(*picture, Bc1Dxt1, blocks));
    EXPECT_GT(SignalToNoise(blocks, *picture, 0xFFFFFF), 32);
}

TEST(FileDds, SavesWhatItLoads)
{
    // The loop relies on the formats being numbered without gaps from Bgra up to None, so a new
    // format there is tested without a change here.
    for (u32 format = u32(Bgra); format < u32(None); ++format)
        for (const auto shape : { SPlugImgLayout::Plane, SPlugImgLayout::Volume, SPlugImgLayout::Cube }) {
            // This format has no entry in the table of codes, so WriteToBuffer refuses it.
            if (EPlugImgFormat(format) == FileJpg) continue;
            SCOPED_TRACE(format * 10 + shape);
            SPlugImgLayout layout{
                .Format = EPlugImgFormat(format), .NbComp = 4, .Width = 16, .Height = 16, .MipCount = 5, .Shape = shape
            };
            if (shape == SPlugImgLayout::Volume) layout.Depth = 4;
            std::vector<u8> pixels(layout.ByteCount());
            // With i * 7 alone the bytes would repeat every 256, and rows or levels in the wrong
            // place could look right. The slow second term breaks that up.
            for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8(i * 7 + i / 251);
            CPlugFileDds image, again;
            image.SetPixels(layout, pixels);
            CClassicBufferMemory file;
            ASSERT_TRUE(image.WriteToBuffer(file));
            // Writing may turn the rows of the image for a while, so this checks that they are
            // turned back.
            EXPECT_EQ(image.Pixels(), pixels);
            file.Close();
            ASSERT_TRUE(again.ReadFromBuffer(file));
            EXPECT_EQ(again.Pixels(), pixels);
            EXPECT_EQ(again.Layout().Shape, shape);
            EXPECT_EQ(again.Layout().Format, layout.Format);

            // A file that is one byte short must be refused, not loaded with its last pixel
            // missing.
            file.Bytes.pop_back();
            file.Close();
            EXPECT_FALSE(again.ReadFromBuffer(file));
        }
}

TEST(FileDds, WritesSizeFormatAndMipCountToTheHeader)
{
    const auto headOf = [](u32 mipCount) {
        CPlugFileDds image;
        // The header depends on the layout alone, so the image can do without pixels.
        image.SetPixels({ .Format = Bc5Ati2n, .NbComp = 2, .Width = 16, .Height = 8, .MipCount = mipCount }, {});
        CClassicBufferMemory file;
        image.WriteToBuffer(file);
        file.Bytes.resize(128);
        return ToHex(file.Bytes);
    };
    const std::string unused = std::string(11 * 8, '0'),
                      format = "20000000 04000000 41544932" + std::string(5 * 8, '0');
    // The size 0x80 is that of 4 x 2 blocks with 16 bytes each.
    EXPECT_EQ(headOf(1), ToHex(Hex("44445320 7C000000 07100A00 08000000 10000000 80000000 00000000 01000000" + unused +
                                   format + "08100000" + std::string(4 * 8, '0'))));
    // The second level has 8 x 4 pixels, two more blocks, which makes the size 0xA0. Caps also
    // gains the bit for mip maps.
    EXPECT_EQ(headOf(2), ToHex(Hex("44445320 7C000000 07100A00 08000000 10000000 A0000000 00000000 02000000" + unused +
                                   format + "08104000" + std::string(4 * 8, '0'))));
}

TEST(FileDds, FlipRowsAlsoFlipsRowsInsideBlocks)
{
    const CMwNodRef<CPlugFileImg> picture = MakePicture(16, 16, 4);
    picture->BuildMips();
    for (const auto format : { Bc1Dxt1, Bc2Dxt3, Bc3Dxt5, Bc5Ati2n }) {
        CPlugFileDds blocks, turned;
        ASSERT_TRUE(CompressToBlocks(*picture, format, blocks));
        turned.SetPixels(blocks.Layout(), blocks.Pixels());
        turned.SwitchRowOrder();
        for (u32 level = 0; level < blocks.Mips().size(); ++level) {
            // Except with BC5, the levels go down to sides of 2 and 1. There the flipped pixels
            // must stay in the first rows of the block, which CountFillingRows relies on for
            // heights up to four.
            const u32 side = 16 >> level;
            for (u32 i = 0; i < side * side; ++i)
                ASSERT_EQ(Decode(turned, i % side, i / side, level),
                          Decode(blocks, i % side, side - 1 - i / side, level))
                    << u32(format) << ' ' << level << ' ' << i;
        }
    }
}

// Other programs store red first, or nothing where alpha would be.
TEST(FileDds, ReadsColorsByTheChannelMasksOfTheHeader)
{
    // The header describes one pixel and has no flag for mip maps, so its count of 0 is not used.
    const std::string head = "44445320 7C000000 07100000 01000000 01000000" + std::string(8 * 14, '0') + "20000000 ";
    const std::string tail = "00100000" + std::string(8 * 4, '0');
    const struct {
        const char* Format;
        // A colour of 0 marks a header that must be refused.
        u32 Color;
    } cases[] = {
        { "41000000 00000000 20000000 FF000000 00FF0000 0000FF00 000000FF", 0x44112233 },
        { "40000000 00000000 20000000 0000FF00 00FF0000 FF000000 00000000", 0xFF332211 },
        { "40000000 00000000 20000000 00F80000 E0070000 1F000000 00000000", 0 }, // masks of 5 and 6 bits cannot be read
    };
    for (const auto& [format, color] : cases) {
        SCOPED_TRACE(format);
        CClassicBufferMemory file(Hex(head + format + tail + "11223344"));
        CPlugFileDds image;
        ASSERT_EQ(image.ReadFromBuffer(file), color != 0);
        if (color) {
            EXPECT_EQ(image.GetPixel(0, 0), color);
        }
    }
}
