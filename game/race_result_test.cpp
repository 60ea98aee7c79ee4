/*
 * Checks the stored bytes of race results, the choice between the two forms, and how damaged or
 * newer data is met. Write and Read each run a result through an archive in memory, so a test can
 * compare exact bytes or make a round trip. Exceptions from the archive pass through Read to the
 * test.
 */
#include "game/race_result.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

static std::vector<u8> Write(SGameCtnGhostRaceResult result)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    result.Archive(archive);
    return buffer.Bytes;
}

static SGameCtnGhostRaceResult Read(std::vector<u8> bytes)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    SGameCtnGhostRaceResult result;
    result.Archive(archive);
    return result;
}

TEST(RaceResult, CompactFormStoresCheckpointsAsTimeDifferences)
{
    SGameCtnGhostRaceResult result;
    result.RaceTime = 5000;
    result.CheckpointTimes = { 1000, 2500, 4000 };
    // The last line holds the gaps from the end backwards: 5000 - 4000 = 1000, then 4000 - 2500
    // and 2500 - 1000, both 1500.
    EXPECT_EQ(ToHex(Write(result)), ToHex(Hex(R"(
        01 00 00 00                             // the result is in its compact form
        88 13 00 00  00 00  FF FF  03 00        // 5 s, no score, respawns unknown, three checkpoints
        E8 03 00 00  DC 05 00 00  DC 05 00 00)")));
}

// Results with values that the compact form cannot hold are written in the plain form.
TEST(RaceResult, UsesThePlainFormIfTheCompactOneIsTooSmall)
{
    constexpr u32 kDay = 24 * 60 * 60 * 1000;
    SGameCtnGhostRaceResult results[7];
    results[1].RaceTime = 0;
    results[1].CheckpointTimes = { 10, 20 };
    results[2].StuntsScore = 70000;
    // 65535 fits in 16 bits but is the compact form's mark for unknown respawns, so it would be
    // read back as unknown.
    results[3].NbRespawns = 65535;
    // All gaps are 0 here, so only the number of checkpoints rules out the compact form.
    results[4].CheckpointTimes.assign(10001, 7);
    results[5].CheckpointTimes = { 5, 5 + 2 * kDay };
    // A gap of exactly one day is still allowed, hence the `i == 6` below.
    results[6].CheckpointTimes = { 5, 5 + kDay };
    for (u32 i = 0; i < std::size(results); ++i) {
        const std::vector<u8> bytes = Write(results[i]);
        // The first byte is the low byte of the version: 1 for compact, 0 for plain.
        EXPECT_EQ(bytes[0], i < 2 || i == 6) << i;
        EXPECT_EQ(Read(bytes), results[i]) << i;
    }
}

TEST(RaceResult, RefusesDamagedData)
{
    const char* const damaged[] = {
        "01 00 00 00  88 13 00 00  00 00  FF FF  03 00  E8 03 00 00", // three checkpoints, but only one time
        "01 00 00 00  88 13 00 00  00 00  FF FF  11 27",              // 10,001 checkpoints
        // a day and 1 ms between two checkpoints, which is too long
        "01 00 00 00  88 13 00 00  00 00  FF FF  02 00  00 00 00 00  01 5C 26 05",
        // in the plain form: 0xFFFFFFFF checkpoints, but only one time
        "00 00 00 00  88 13 00 00  00 00 00 00  00 00 00 00  FF FF FF FF  00 00 00 00",
    };
    for (const char* bytes : damaged) EXPECT_THROW(Read(Hex(bytes)), CClassicBufferException) << bytes;
}

TEST(RaceResult, SkipsResultsOfNewerVersions)
{
    CClassicBufferMemory buffer(Hex("02 00 00 00  88 13 00 00"));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    SGameCtnGhostRaceResult result;
    result.Archive(archive);
    // Version 2 is refused before any field is read, so the 5000 that follows never reaches
    // RaceTime.
    EXPECT_EQ(result, SGameCtnGhostRaceResult());
    EXPECT_TRUE(archive.HoldsMoreThanRead);
}
