/*
 * Checks the cache's file layout from three sides: the exact bytes of an empty cache, a round trip
 * that upgrades an older file, and the chunks that are only read. Stored objects are built from
 * lists of numbers, in which a 64-bit value takes two, the low half first.
 */
#include "plug/shading/gpu/compile_cache.h"

#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

TEST(GpuCompileCache, EmptyCacheKeepsItsStoredForm)
{
    CPlugGpuCompileCache cache;
    // Numbers are stored low byte first: the chunk 0x09053007 begins with 07, its version is 2,
    // and Header1 appears as 0D, which is 13.
    EXPECT_EQ(ToHex(Save(cache)), ToHex(Hex(R"(
        07 30 05 09  02 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00   // entries, defines, code, sources
        08 30 05 09  00 00 00 00  0D 00 00 00  00 00 00 00
        FF FF FF FF  FF FF FF FF  00 00 00 00  00 00 00 00                             // Key1 and Key2
        00 00 00 00  FF FF FF FF  00 00 00 00                                          // name, third word, words
        01 DE CA FA)")));
}

TEST(GpuCompileCache, FindsItsSourcesByName)
{
    CInstallation files;
    // Version 1 and one entry: 11 to 14 are W1To4, 15 and 16 are W5 and W6, then W7 is 1 and W8 is
    // 18. No defines, two bytes of code and two sources follow.
    std::vector<SWord> words = { 1, 1, 11, 12, 13, 14, 15, 16, 1, 18, 0, 2, u8(0xC0), u8(0xDE), 2 };
    for (std::string_view name : { ":data:\\Sea.VHlsl.txt", "" }) {
        words.push_back(u32(name.size()));
        for (char letter : name) words.push_back(u8(letter));
        words.insert(words.end(), { 77, 0 });
    }
    CPlugGpuCompileCache older, cache;
    ASSERT_TRUE(Load(older, MakeStoredObject(0x09053007, words)));
    // Version 1 has no W0, so it keeps its default. The 10 set next can only come back if saving
    // uses the newer form.
    EXPECT_EQ(older.Entries.at(0).W0, 0u);
    older.Entries[0].W0 = 10;
    older.Defines = { { CMwId("DTaps"), "4" } };

    ASSERT_TRUE(Load(cache, Save(older)));
    const CPlugGpuCompileCache::SEntry& entry = cache.Entries.at(0);
    EXPECT_EQ(std::tuple(entry.W0, entry.W1To4[3], entry.W6, entry.W7, entry.W8), std::tuple(10, 14, 16, true, 18));
    EXPECT_EQ(cache.Defines.at(0).Value, "4");
    EXPECT_EQ(cache.Code.at(1), 0xDE);
    EXPECT_EQ(cache.Sources.at(0).Fid.Get(), files->CreateFidByPath(u":data:\\Sea.VHlsl.txt"));
    // The empty name gives no file, yet the entry and its stamp survive.
    EXPECT_FALSE(cache.Sources.at(1).Fid);
    EXPECT_EQ(cache.Sources[1].Stamp, 77u);
}

TEST(GpuCompileCache, ReadsOlderChunks)
{
    CPlugGpuCompileCache cache;
    // Three chunks in one object. The text "b" is the one that the reader drops, so 3 must still
    // arrive in Header3.
    ASSERT_TRUE(Load(
        cache, MakeStoredObject(0x09053000, { 1, 0, 2, 0, 0x09053001, 1, u8('a'), 1, u8('b'), 3, 0x09053004, 4, 5 })));
    EXPECT_EQ(std::tuple(cache.Key1, cache.Key2, cache.Name, cache.Header3, cache.Header1, cache.Header2),
              std::tuple(1, 2, "a", 3, 4, 5));
    // W6 and W8 are expected to be 0 where the chunk does not hold them. The -1 is a source
    // without a file, and 77, 0 is its stamp.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        u32 W6, W8;
    } cases[] = {
        { 0x09053002, { 1, 11, 12, 13, 14, 1, 0, 0 }, 0, 0 },
        { 0x09053005, { 1, 11, 12, 13, 14, 15, 16, 1, 0, 0, 1, -1, 77, 0 }, 16, 0 },
        { 0x09053006, { 1, 11, 12, 13, 14, 15, 16, 1, 18, 0, 0, 0 }, 16, 18 },
        { 0x09053007, { 0, 1, 11, 12, 13, 14, 15, 16, 1, 18, 0, 0, 1, -1, 77, 0 }, 16, 18 },
    };
    for (const auto& [chunk, words, w6, w8] : cases) {
        ASSERT_TRUE(Load(cache, MakeStoredObject(chunk, words))) << std::hex << chunk;
        const CPlugGpuCompileCache::SEntry& entry = cache.Entries.at(0);
        EXPECT_EQ(std::tuple(entry.W1To4[3], entry.W6, entry.W7, entry.W8), std::tuple(14, w6, true, w8));
    }
}
