/*
 * Checks that packing and unpacking undo each other, that damaged or oversized data is refused,
 * and that blocks in an archive stay within the memory budget of their file. Data written into a
 * memory stream is read again after Close, which goes back to the beginning and keeps the bytes.
 * Bad input is either spelled out in hex or made by cutting or changing good data.
 */
#include "core/compress.h"

#include "core/id.h"
#include "core/log.h"
#include "tests/fixtures.h"

#include <random>

#include <gtest/gtest.h>

static std::vector<u8> RandomBytes(size_t size)
{
    // The size is the seed, so the same size gives the same bytes in each run.
    std::mt19937 random(size);
    std::vector<u8> bytes(size);
    for (u8& byte : bytes) byte = u8(random());
    return bytes;
}

// A stream that can only be read and written from its beginning to its end.
class CUnseekable : public CClassicBufferMemory {
    using CClassicBufferMemory::CClassicBufferMemory;
    bool IsSeekable() const override { return false; }
};

TEST(CompressedBlocks, ShareTheMemoryBudgetOfTheirFile)
{
    constexpr u32 kSize = 40000, kCount = 4;
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    for (u32 i = 0; i < kCount; ++i) WriteZlibBlock(writer, 1, std::vector<u8>(kSize));
    file.Close();
    CClassicArchive reader(file, CClassicArchive::Reads);
    // A file size of 0 adds nothing, so the budget is exactly 100000 bytes. Two blocks take 80000,
    // and the third finds only 20000 of the 40000 it needs.
    CFileBudget budget(0, 100000);
    reader.Budget = &budget;
    // Stands outside the lambda, so the count survives the exception.
    u32 read = 0;
    const auto readAll = [&] {
        for (; read < kCount; ++read) DoZlibBlock(reader, 1, kSize, [](CClassicArchive&) {});
    };
    EXPECT_THROW(readAll(), CClassicBufferException);
    EXPECT_EQ(read, 2u);
}

TEST(LzoBlocks, GiveBackTheirData)
{
    // Nothing at all, data that packs very well, and data that hardly packs, whose block can be
    // larger than the data.
    for (const std::vector<u8>& data : { std::vector<u8>(), std::vector<u8>(5000000, 'a'), RandomBytes(100000) }) {
        CUnseekable block;
        ASSERT_TRUE(WriteLzoBlock(block, data));
        u32 sizes[2];
        block.Close();
        ASSERT_TRUE(block.ReadAll(sizes, sizeof sizes));
        EXPECT_EQ(sizes[0], data.size());
        // The two sizes in front, 4 bytes each, do not count as packed data.
        EXPECT_EQ(sizes[1], block.GetSize() - 8);
        block.Close();
        const auto back = ReadLzoBlock(block);
        ASSERT_TRUE(back);
        EXPECT_EQ(back->Bytes, data);
    }
}

TEST(LzoBlocks, DamagedBlocksFailAndLogTheReason)
{
    // The blocks begin with the unpacked and the packed size, lowest byte first: 00 00 00 10 is
    // 0x10000000, or 268 435 456. The third block promises 9 packed bytes but holds 3.
    const struct {
        const char *Block, *Log;
    } cases[] = {
        { "00 00 00 10  05 00 00 00  11 00 00 00 00", "Corrupted compressed Block? (size = 268 435 456, 5)" },
        { "FF FF FF 0F  05 00 00 00  11 00 00 00 00", "Corrupted compressed Block? (size = 268 435 455, 5)" },
        { "05 00 00 00  09 00 00 00  16 68 65", "Could not read all compressed data. (CompressedSize = 9, Uncom" },
        // the packed data says to repeat bytes from before the beginning of the unpacked data
        { "05 00 00 00  05 00 00 00  12 68 40 FF FF", "es corrompues? LzoRet (" },
    };
    for (const auto& [block, text] : cases) {
        CLogCapture log;
        CClassicBufferMemory source(Hex(block));
        EXPECT_FALSE(ReadLzoBlock(source)) << block;
        EXPECT_NE(log.Text.find(text), std::string::npos) << log.Text;
    }
}

TEST(Zlib, InflateRestoresDeflatedData)
{
    const std::vector<u8> data = RandomBytes(200000), dictionary(data.begin(), data.begin() + 30000);
    for (EZlib form : { EZlib::Stream, EZlib::Gzip, EZlib::Raw }) {
        // zlib accepts no preset dictionary for the gzip form.
        const std::span<const u8> known = form == EZlib::Gzip ? std::span<const u8>() : dictionary;
        const std::vector<u8> packed = Deflate(data, 9, form, known);
        std::vector<u8> back;
        EXPECT_TRUE(Inflate(packed, &back, u32(data.size()), form, known));
        EXPECT_EQ(back, data);
        EXPECT_FALSE(Inflate(packed, &back, u32(data.size()) - 1, form, known)) << "more than was allowed";
        EXPECT_FALSE(Inflate(std::span(packed).first(1000), &back, kMaxBlockSize, form, known)) << "cut";
        // A failure must not leave partly unpacked data behind.
        EXPECT_TRUE(back.empty());
    }
}

TEST(Zlib, BlocksInArchivesHaveTheirOwnNameTable)
{
    CMwId name("Sky"), inner("Sky");
    std::vector<float> weights(1000, 0.5f);
    CClassicBufferMemory buffer;
    // Each call gets a new archive. Archiving `name` again after the block shows that the outer
    // archive goes on right behind it.
    const auto archiveAll = [&](CClassicArchive archive) {
        name.Archive(archive);
        DoZlibBlock(archive, 9, kMaxBlockSize, [&](CClassicArchive& block) {
            inner.Archive(block);
            block.DoArray(&weights);
        });
        name.Archive(archive);
    };
    archiveAll(CClassicArchive(buffer, CClassicArchive::Writes));
    // The unpacked size of the block is 0xFB3 bytes: 4004 for `weights`, and 15 for `inner`. So `inner` is stored with
    // its text, although `name` has stored the same text before the block.
    EXPECT_EQ(ToHex(std::span(buffer.Bytes).subspan(15, 4)), "B3 0F 00 00 ");
    buffer.Close();
    inner = CMwId();
    weights.clear();
    archiveAll(CClassicArchive(buffer, CClassicArchive::Reads));
    EXPECT_EQ(inner, CMwId("Sky"));
    EXPECT_EQ(weights, std::vector<float>(1000, 0.5f));

    const CLogCapture quiet;
    // `name` takes bytes 0 to 14 and the two sizes 15 to 22, so byte 30 lies inside the packed
    // stream.
    buffer.Bytes[30] ^= 0x55;
    buffer.Close();
    EXPECT_THROW(archiveAll(CClassicArchive(buffer, CClassicArchive::Reads)), CClassicBufferException);
}

TEST(Zlib, ComputesCrc32OfBytesAndStreams)
{
    // The digits 1 to 9 as text, the customary check input for CRC-32.
    CClassicBufferMemory text(Hex("31 32 33 34 35 36 37 38 39"));
    EXPECT_EQ(ComputeCrc32(text.Bytes), 0xCBF43926);
    u32 crc = 0;
    // An `end` behind the last byte is no failure: reading stops where the stream does.
    EXPECT_TRUE(ComputeCrc32OfStream(text, 0xFFFFFFFF, &crc));
    EXPECT_EQ(crc, 0xCBF43926);
}
