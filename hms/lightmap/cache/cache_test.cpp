/*
 * Tests how a stored light-map cache is checked against the inputs of a new computation, and how
 * old stored layouts are read. SComputed fills a cache from fixed inputs and sends it through Save
 * and Load, so that a test begins with a matching pair and can then alter either side. The layout
 * tests build stored objects word by word and compare what Load makes of them. The last test
 * covers loading, saving and checking of the SH cache in the same way.
 */
#include "hms/lightmap/cache/cache.h"

#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/mood.h"
#include "hms/lightmap/param.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

using enum EHmsLightMapQuality;

namespace {

// Times count units of 100 ns, so 10,000,000 of them make a second. The expected messages below
// show kYear2000 as 2000/01/01 00:00:00.
constexpr u64 kYear2000 = 125'911'584'000'000'000, kSecond = 10'000'000;

// The inputs of a computation, and its cache as a file gives it back.
struct SComputed {
    // The fields declared below already have their initial values when this body runs, so Fill
    // sees the key and the quality given there.
    SComputed()
    {
        Param.Mood = new CHmsLightMapMood;
        Param.Mood->LAmbOccPower = 3;
        Param.Mood->LDirOccPower = 4;
        Param.Alloc = new CHmsLightMapAlloc;
        Param.Alloc->Init(10, 512, 5, 6);
        Param.Alloc->UsedBlockCount = 7;
        Param.AllocT3 = std::make_unique<CHmsLightMapAllocT3>();
        Param.AllocT3->TotalLmSurfaceMeter = 1000;
        Param.AllocT3->TimeWriteMostRecentSolid = kYear2000;
        Param.MapSize = 512;
        Param.LAmbQ = 256;
        Param.LDirQ = 64;
        Param.LPntQ = 30;
        Param.CompressMode = 3;
        Param.OnlyIndirectDir0Mode = CHmsLightMapParam::kByDay;
        Param.IsHdr = Param.IsBump = Param.AmbDirOccAsRedGreen = Param.IsSpriteLDirInAlpha = true;

        CHmsSolidVisCst_Static constants;
        // The last number comes back as RectSize[1] of the mapping entry in
        // KeepsOnlyTheBlocksOfItsLastComputation.
        constants.LightMapRect = { 1, 2, 30, 40 };
        CHmsLightMapCache filled;
        EXPECT_TRUE(filled.Fill(Key, Param, Quality, std::vector<SHmsLightMapReceiver>{ { &constants, nullptr, {} } }));
        // The tests use the loaded cache rather than `filled`, so a field that gets lost in
        // storage shows up as a failed check.
        EXPECT_TRUE(Load(Cache, Save(filled)));
    }

    SHmsLightMapCacheKey Key{ 0x1122334455, CMwId("Canyon"), CMwId("Sunset"), true, 1 };
    EHmsLightMapQuality Quality = Fast;
    u64 SolidTime = kYear2000;
    CHmsLightMapParam Param;
    CHmsLightMapCache Cache;
};

std::vector<SWord> operator+(std::vector<SWord> words, const std::vector<SWord>& more)
{
    words.insert(words.end(), more.begin(), more.end());
    return words;
}

std::vector<SWord> Skippable(const std::vector<SWord>& words)
{
    // Puts a marker and the size in bytes ahead of the words: two words, as in the test of old
    // qualities, give a size of 8.
    return std::vector<SWord>{ 0x534B4950, u32(words.size() * 4) } + words;
}

} // namespace

TEST(LightMapCache, NamesWhatHasChanged)
{
// Takes a variable number of arguments so that a row can join several changes with commas; they
// run from left to right as one expression. The lambda captures nothing, which lets it convert to
// the function pointer in `cases`. The row without a change leaves `it` unused.
#define CHANGE(...) []([[maybe_unused]] SComputed& it) { __VA_ARGS__; }
    // The rows also fix the order of the checks: `Key = {}` resets the whole key, yet
    // ChallengeJointId is the one to be named. Asking for less than is stored passes and asking
    // for more fails, as with Quality, LDirQ and LAmbQ. Small differences are tolerated for some
    // values: an LAmbOccPower of 3.02 against the stored 3 passes, 3.04 does not; a
    // TimeWriteMostRecentSolid that is 1,000,000 units later passes, one that is 1,000,001 units
    // earlier does not.
    const struct {
        void (*Change)(SComputed&);
        // The whole message, or an empty text if the cache has to stay valid after the change.
        const char* Error;
    } cases[] = {
        { CHANGE(), "" },
        { CHANGE(it.Key = {}), "ChallengeJointId has changed" },
        { CHANGE(it.Key.IdCollection = {}), "IdCollection has changed" },
        { CHANGE(it.Key.IdDecoration = {}), "IdDecoration has changed" },
        { CHANGE(it.Cache.Version = 4), "Version is not up to date (4 < 5)" },
        { CHANGE(it.SolidTime += 61 * kSecond), "PlugSolid has changed (2000/01/01 00:00:00 < 2000/01/01 00:01:01)" },
        { CHANGE(--it.SolidTime, it.Quality = VeryFast), "" },
        { CHANGE(it.Key.Bump = false), "Bump has changed" },
        { CHANGE(it.Key.BumpMode = 0), "BumpMode has changed" },
        { CHANGE(it.Cache.BumpDirNotCanFlipU = 1), "BumpDir != CanFlipU" },
        { CHANGE(it.Key.Bump = it.Cache.Key.Bump = false, it.Key.BumpMode = 0, it.Cache.BumpDirNotCanFlipU = 1), "" },
        { CHANGE(it.Quality = High), "Quality is not enough (Fast < High)" },
        { CHANGE(it.Quality = EHmsLightMapQuality(5)), "Quality is not enough (Fast < 5)" },
        { CHANGE(it.Cache.SortMode = 2), "SortMode has changed" },
        { CHANGE(it.Cache.AllocMode = -1), "AllocMode has changed" },
        { CHANGE(it.Cache.AllocModeT3 = 0), "Invalid AllocModeT3" },
        { CHANGE(it.Cache.Maps.clear()), "MapCount has changed" },
        { CHANGE(it.Cache.Maps[0].OutsideBlockCountY = 0), "OutsideBlockCount was not used" },
        { CHANGE(it.Cache.Maps[0] = {}, it.Param.Alloc->Init(0, 512), it.Param.OutsideBlockMode = 1), "" },
        { CHANGE(it.Param.AmbDirOccAsRedGreen = false), "AmbDirOccAsRedGreen has changed" },
        { CHANGE(it.Param.IsNight = true), "IsOnlyIndirectDir0 has changed" },
        { CHANGE(it.Param.IsSpriteLDirInAlpha = false), "IsSpriteLDirInAlpha has changed" },
        { CHANGE(++it.Param.LDirQ), "LDirQ has changed" },
        { CHANGE(++it.Param.LAmbQ), "LAmbQ has changed" },
        { CHANGE(--it.Param.LDirQ, --it.Param.LAmbQ, ++it.Param.LPntQ, it.Param.Mood->LAmbOccPower = 3.02f), "" },
        { CHANGE(it.Param.AmbDirOccAsRedGreen = it.Cache.AmbDirOccAsRedGreen = false, ++it.Param.LAmbQ,
                 ++it.Param.LPntQ),
          "LPntQ has changed" },
        { CHANGE(it.Param.Mood->LAmbOccPower = 3.04f), "LAmbOccPower has changed" },
        { CHANGE(it.Param.Mood->LDirOccPower = 3), "LDirOccPower has changed" },
        { CHANGE(it.Param.Mood->MaxHDR = 3.001f), "MaxHDR has changed" },
        { CHANGE(it.Param.BumpNorm = 0), "Old BumpNorm" },
        { CHANGE(it.Param.IsHdr = false, it.Param.BumpNorm = 0, it.Param.Mood->MaxHDR = 9), "" },
        { CHANGE(it.Param.CompressMode = 0), "CompressMode has changed" },
        { CHANGE(++it.Param.Alloc->Rows), "BlockPerMap has changed" },
        { CHANGE(++it.Param.Alloc->OutsideBlockCount[1]), "OutsideBlockCount has changed" },
        { CHANGE(++it.Param.Alloc->UsedBlockCount), "UsedBlockCount has changed" },
        { CHANGE(it.Param.Alloc->Init(0, 512), it.Param.AllocT3->TotalLmSurfaceMeter = 0), "" },
        { CHANGE(it.Cache.TotalLmSurfaceMeters.clear()), "Was using old AllocT3" },
        { CHANGE(it.Param.AllocT3->TimeWriteMostRecentSolid += 1'000'000), "" },
        { CHANGE(it.Param.AllocT3->TimeWriteMostRecentSolid -= 1'000'001), "TimeWriteMostRecentSolid has changed" },
        { CHANGE(it.Param.AllocT3->TotalLmSurfaceMeter = 1000.2f), "TotalLmSurfaceMeter has changed" },
        { CHANGE(it.Param.Mood = nullptr, it.Param.Alloc = nullptr, it.Param.AllocT3 = nullptr), "" },
    };
#undef CHANGE
    // The row number, counted from 0, appears in the output of a failed check.
    for (u32 row = 0; const auto& [change, expected] : cases) {
        SCOPED_TRACE(row++);
        // Made anew for each row, because a change may alter the inputs as well as the cache.
        SComputed it;
        change(it);
        CFastString error;
        EXPECT_EQ(it.Cache.IsValid(it.Key, it.Quality, it.SolidTime, &it.Param, &error), *expected == 0);
        // Also makes sure that a valid cache leaves the message empty.
        EXPECT_EQ(error, expected);
    }
}

TEST(LightMapCache, KeepsOnlyTheBlocksOfItsLastComputation)
{
    SComputed it;
    ASSERT_EQ(it.Cache.Mapping.Entries.size(), 1u);
    EXPECT_EQ(it.Cache.Mapping.Entries[0].RectSize[1], 40);
    it.Param.MapSize = 256;
    // The second Fill gets no receivers, so the entry from the first one has to go while the new
    // MapSize of 256 is taken over.
    it.Cache.Fill(it.Key, it.Param, it.Quality, {});
    CHmsLightMapCache loaded;
    ASSERT_TRUE(Load(loaded, Save(it.Cache)));
    EXPECT_TRUE(loaded.Mapping.Entries.empty());
    EXPECT_EQ(loaded.MapSize, 256u);
    // A cache that was never filled has to survive storage too, and comes back with a MapSize of
    // 2048.
    CHmsLightMapCache empty, copy;
    ASSERT_TRUE(Load(copy, Save(empty)));
    EXPECT_EQ(copy.MapSize, 2048u);
}

TEST(LightMapCache, ReadsEveryOldLayout)
{
    using SWords = std::vector<SWord>;
    // The 77 in `ids` comes back as IdDecoration; rows that use `id` expect -1 there. In both map
    // lists the 9 is the used block count. The 6 that `maps` adds is expected as
    // OutsideBlockCountY, which is 0 for rows with `oldMaps`.
    const SWords id = { 3, -1 }, ids = { 3, -1, 77 }, oldMaps = { 1, 4, 3, 9 }, maps = { 1, 4, 3, 9, 5, 6 };
    // Of `lighting`, the words 10, 11 and 12 come back as LAmbQ, LDirQ and LPntQ. The 21 and 22
    // after it are SortMode and AllocMode.
    const SWords lighting = { 1, 10, 11, 12, 0.5f, 1.5f }, front = ids + maps + lighting + SWords{ 21, 22 };
    // A value that a chunk does not store is mostly expected as 0. Two expectations are not found
    // among the words as such: the LAmbQ of 32 for chunk 0x00, and the CompressMode of 1 for chunk
    // 0x09, which stores a MaxHDR of 2. The 99 marks words whose value must not reach any compared
    // field.
    const struct {
        u32 Chunk;
        SWords Words;
        // the expected values: decoration; used and outside blocks; LAmbQ; sort, alloc and T3 modes; bump; MaxHDR;
        // CompressMode; BumpNorm
        std::vector<double> Expected;
    } cases[] = {
        { 0x00, id + SWords{ 1, 8, 8, 11, 12 }, { -1, 0, 0, 32, 0, 0, 0, 0, 0, 0, 0 } },
        { 0x01, id + SWords{ 0 } + lighting, { -1, 0, 0, 10, 0, 0, 0, 0, 0, 0, 0 } },
        { 0x02, id + oldMaps + lighting, { -1, 9, 0, 10, 0, 0, 0, 0, 0, 0, 0 } },
        { 0x03, id + oldMaps + lighting + SWords{ 21 }, { -1, 9, 0, 10, 21, 0, 0, 0, 0, 0, 0 } },
        { 0x04, id + oldMaps + lighting + SWords{ 21, 22 }, { -1, 9, 0, 10, 21, 22, 0, 0, 0, 0, 0 } },
        { 0x05, ids + oldMaps + lighting + SWords{ 21, 22 }, { 77, 9, 0, 10, 21, 22, 0, 0, 0, 0, 0 } },
        { 0x06, ids + oldMaps + lighting + SWords{ 21, 22, 99 }, { 77, 9, 0, 10, 21, 22, 0, 0, 0, 0, 0 } },
        { 0x07, front + SWords{ 99 }, { 77, 9, 6, 10, 21, 22, 0, 0, 0, 0, 0 } },
        { 0x08, Skippable(front + SWords{ 0, 1 }), { 77, 9, 6, 10, 21, 22, 0, 1, 0, 0, 0 } },
        { 0x09, Skippable(front + SWords{ 99, 0, 2.f }), { 77, 9, 6, 10, 21, 22, 0, 0, 2, 1, 0 } },
        { 0x0A, Skippable(front + SWords{ 23, 0, 1, 0.f }), { 77, 9, 6, 10, 21, 22, 23, 1, 0, 0, 0 } },
        { 0x0C, Skippable(front + SWords{ 23, 0, 1, 2.f, 3 }), { 77, 9, 6, 10, 21, 22, 23, 1, 2, 3, 0 } },
        { 0x10, Skippable(front + SWords{ 23, 0, 1, 2.f, 3, 4 }), { 77, 9, 6, 10, 21, 22, 23, 1, 2, 3, 4 } },
        { 0x14,
          Skippable(SWords{ 0 } + maps + lighting + SWords{ 21, 22, 23, 2.f, 3, 4 }),
          { -1, 9, 6, 10, 21, 22, 23, 0, 2, 3, 4 } },
    };
    for (const auto& [chunk, words, expected] : cases) {
        SCOPED_TRACE(chunk);
        CHmsLightMapCache it;
        // The chunk number is added to the class part of the id: 0x14 gives 0x06022014.
        ASSERT_TRUE(Load(it, MakeStoredObject(0x06022000 + chunk, words)));
        // Makes Maps[0] readable even if the chunk gave no map; the rows 0x00 and 0x01 expect
        // block counts of 0 from it.
        it.Maps.resize(1);
        // Turns values of different types into doubles, so that one comparison covers a whole row.
        // The id goes through s32 to compare as -1 when all its bits are set.
        const auto numbers = [](auto... values) { return std::vector{ double(values)... }; };
        EXPECT_EQ(numbers(s32(it.Key.IdDecoration.Value), it.Maps[0].UsedBlockCount, it.Maps[0].OutsideBlockCountY,
                          it.LAmbQ, it.SortMode, it.AllocMode, it.AllocModeT3, it.Key.Bump, it.MaxHDR, it.CompressMode,
                          it.BumpNorm),
                  expected);
        // These two are the same in every row, so they have no column in the table.
        EXPECT_EQ(std::pair(it.LDirQ, it.LPntQ), std::pair(11u, 12u));
    }
}

TEST(LightMapCache, ConvertsOldQualitiesAndKeys)
{
    CHmsLightMapCache cache;
    // The old levels 0 to 3 are stored in turn; both 1 and 3 become Default. The cache is reused,
    // so loading level 3 also has to replace the High that level 2 left.
    for (u32 level = 0; EHmsLightMapQuality quality : { VeryFast, Default, High, Default }) {
        ASSERT_TRUE(Load(cache, MakeStoredObject(0x0602200E, Skippable({ level++, 0 }))));
        EXPECT_EQ(cache.Quality, quality);
    }
    // The words 5 and 1 are the low and the high half of ChallengeJointId, which gives
    // 0x100000005. The 8 is taken as BumpMode in version 1, while version 0 expects 0.
    for (u32 version : { 0, 1 }) {
        ASSERT_TRUE(Load(cache, MakeStoredObject(0x06022015, Skippable({ version, 5, 1, 3, 6, 7, 8, 1 }))));
        EXPECT_EQ(cache.Key,
                  (SHmsLightMapCacheKey{ 0x100000005, CMwId::FromNumber(6), CMwId::FromNumber(7), true, version * 8 }));
    }
}

TEST(LightMapCacheSH, IsValidForTheSameDensityAndSurfaceArea)
{
    CHmsLightMapCacheSH cache;
    // The old chunk holds no density. Loading it supplies 16, which the new chunk then stores
    // ahead of the two old values.
    ASSERT_TRUE(Load(cache, MakeStoredObject(0x06028000, Skippable({ 500.f, 4 }))));
    EXPECT_EQ(Save(cache), MakeStoredObject(0x06028001, Skippable({ 16.f, 500.f, 4 })));
    // Without an allocator there is nothing to compare with, and the cache counts as valid.
    EXPECT_TRUE(cache.IsValid(nullptr));
    // A surface of 0 passes whatever is stored, and 500.01 is close enough to 500. In the last row
    // both values differ, and the density has to be the one that is named.
    const struct {
        float Density, Surface;
        const char* Error;
    } cases[] = {
        { 16, 0, "" },
        { 16, 500.01f, "" },
        { 16, 501, "TotalLmSurfaceMeter has changed" },
        { 8, 501, "WantedTexelByMeter has changed" },
    };
    for (const auto& [density, surface, expected] : cases) {
        CHmsLightMapAllocT3 allocator;
        allocator.WantedTexelByMeter = density;
        allocator.TotalLmSurfaceMeter = surface;
        CFastString error;
        EXPECT_EQ(cache.IsValid(&allocator, &error), *expected == 0);
        EXPECT_EQ(error, expected);
    }
}
