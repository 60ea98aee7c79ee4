/*
 * Writes data through the cipher into memory, then reads it back whole, from chosen positions, or
 * with a wrong key. Each read follows a Close of the memory stream, which takes it back to its
 * beginning. A stream with too little room shows how failures are reported, and the container test
 * covers the header, the salt and the plain form.
 */
#include "core/crypted_stream.h"

#include <gtest/gtest.h>

#include <algorithm>

static std::vector<u8> Numbers(u32 count)
{
    std::vector<u8> bytes(count);
    for (u32 i = 0; i < count; ++i) bytes[i] = u8(i * 7);
    return bytes;
}

TEST(CryptedStreams, ReadBackTheirDataWithTheRightKey)
{
    const std::vector<u8> key(16, 0x5A), wrong(16, 0x5B);
    for (const auto mode : { CClassicBufferCrypted::Chained, CClassicBufferCrypted::Counted })
        for (u32 size : { 0u, 10u, 256u, 1000u }) {
            SCOPED_TRACE(size);
            const std::vector<u8> data = Numbers(size);
            CClassicBufferMemory file;
            CClassicBufferCrypted stream(mode);
            ASSERT_TRUE(stream.OpenWrite(file, key));
            EXPECT_TRUE(stream.WriteAll(data.data(), size));
            EXPECT_TRUE(stream.Close());
            // The nonce and whole blocks: 0 bytes of data give 8, 10 and 256 give 264, and 1000
            // give 1032.
            EXPECT_EQ(file.GetSize(), 8 + (size + 255) / 256 * 256);
            for (bool isRightKey : { true, false }) {
                file.Close();
                std::vector<u8> back(size);
                // Opening succeeds with the wrong key as well, because nothing in the stream tells
                // whether a key fits. Only the data comes out different, and with size 0 there is
                // none to differ.
                ASSERT_TRUE(stream.OpenRead(file, isRightKey ? key : wrong, size));
                EXPECT_TRUE(stream.ReadAll(back.data(), size));
                EXPECT_EQ(back == data, isRightKey || size == 0);
                // The given size ends the data, so the filling of the last block is not read.
                EXPECT_EQ(stream.Read(back.data(), 1), 0u);
            }
        }
}

TEST(CryptedStreams, CountedStreamsReadFromAnyPosition)
{
    const std::vector<u8> key(16, 0x5A), data = Numbers(1000);
    CClassicBufferMemory file;
    CClassicBufferCrypted stream(CClassicBufferCrypted::Counted);
    stream.OpenWrite(file, key);
    stream.WriteAll(data.data(), 1000);
    stream.Close();
    file.Close();
    stream.OpenRead(file, key, 1000);
    // The middle of a block, a jump back, the last byte, and the first byte of a block.
    for (u32 position : { 300u, 0u, 999u, 256u }) {
        u8 byte = 0;
        stream.SetPosition(position);
        EXPECT_TRUE(stream.ReadAll(&byte, 1));
        EXPECT_EQ(byte, data[position]);
        EXPECT_EQ(stream.GetPosition(), position + 1);
    }
    stream.Close();
    EXPECT_FALSE(CClassicBufferCrypted(CClassicBufferCrypted::Chained).IsSeekable());
}

namespace {
// A disk with room for 8 bytes.
struct CSmallDisk : CClassicBufferMemory {
    u32 Write(const void* data, u32 size) override
    {
        constexpr u32 kRoom = 8;
        // The inner min keeps the subtraction from wrapping once the position is past 8.
        return CClassicBufferMemory::Write(data, std::min(size, kRoom - std::min(kRoom, GetPosition())));
    }
};
} // namespace

TEST(CryptedStreams, ReportAFullDisk)
{
    using enum CClassicBufferCrypted::EMode;
    const std::vector<u8> data = Numbers(256);
    for (const auto mode : { Chained, Counted }) {
        CSmallDisk disk;
        CClassicBufferCrypted stream(mode);
        // The nonce fills the disk exactly, so opening succeeds and the first block finds no room.
        ASSERT_TRUE(stream.OpenWrite(disk, std::vector<u8>(16, 0x5A)));
        // 256 bytes complete a block, which is therefore written within this call. With fewer, the
        // failure would first show in Close.
        EXPECT_FALSE(stream.WriteAll(data.data(), 256));
        EXPECT_FALSE(stream.Close());
    }
}

TEST(CryptedStreams, ContainersAreSaltedAndReadBack)
{
    const std::vector<u8> data = Numbers(1000);
    CClassicBufferMemory plain, first, second;
    for (CClassicBufferMemory* file : { &plain, &first, &second }) {
        CClassicBufferCrypted stream(CClassicBufferCrypted::Scrambled);
        ASSERT_TRUE(stream.OpenContainerWrite(*file, file != &plain, "secret"));
        EXPECT_TRUE(stream.WriteAll(data.data(), 1000));
    }
    EXPECT_EQ(plain.Bytes, data);
    EXPECT_EQ(std::string(first.Bytes.begin(), first.Bytes.begin() + 10), "TavokFile\1");
    // 10 bytes of name and version, 4 of salt, and the data in its own length.
    EXPECT_EQ(first.GetSize(), 1014u);
    EXPECT_NE(first.Bytes, second.Bytes); // each container has its own salt

    first.Close();
    CClassicBufferCrypted stream(CClassicBufferCrypted::Scrambled);
    ASSERT_TRUE(stream.OpenContainerRead(first, "secret"));
    // 500 is 31 x 16 + 4, so reading starts inside a stretch of the key stream.
    stream.SetPosition(500);
    std::vector<u8> back(500);
    EXPECT_TRUE(stream.ReadAll(back.data(), 500));
    EXPECT_TRUE(std::equal(back.begin(), back.end(), data.begin() + 500));
    plain.Close();
    // Plain data lacks the name at its beginning and is refused.
    EXPECT_FALSE(stream.OpenContainerRead(plain, "secret"));
}
