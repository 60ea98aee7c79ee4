/*
 * Builds header chunks of each version by hand and checks what the summary and description records
 * make of them. A table lists the parts in file order, with the versions that have them;
 * LoadVersion joins the parts of one version and loads them. The tests then compare the fields
 * with the values in the table, or with the defaults where a version lacks them. A new version
 * needs a higher loop limit, and rows for its fields.
 */
#include "game/map/document/challenge_header.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Some bytes of a header chunk, and the versions that have them.
struct SPart {
    // Both ends are included, so { 6, 6 } stands for version 6 alone.
    u8 First, Last;
    const char* Bytes;
};

// Returns true if a record takes exactly the bytes that its version has.
bool LoadVersion(auto& record, u8 version, std::span<const SPart> parts)
{
    // Archive reads the version first. The parts follow in table order, which therefore has to
    // match the order of the reads there.
    std::vector<u8> bytes{ version };
    for (const auto& [first, last, hex] : parts)
        if (version >= first && version <= last)
            for (const u8 byte : Hex(hex)) bytes.push_back(byte);
    CClassicBufferMemory chunk(std::move(bytes));
    CClassicArchive archive(chunk, CClassicArchive::Reads);
    record.Archive(archive);
    // Bytes left over mean that a field was not read. Two fields of equal size in the wrong order
    // would pass here, and only the value checks in the tests could show it.
    return chunk.GetPosition() == chunk.GetSize();
}

constexpr const char* kUid = "03 00 00 00  00 00 00 80 03 00 00 00 55 69 64  FF FF FF FF  FF FF FF FF";
constexpr const char* kName = "02 00 00 00 48 69";
// The highest value of u8, so such a part has no upper limit.
constexpr u8 kNewest = 255;

} // namespace

TEST(ChallengeHeader, SummariesOfAllVersionsLoad)
{
    constexpr SPart kParts[] = {
        { 0, 2, kUid },
        { 0, 2, kName },
        { 0, kNewest, "01 00 00 00" },                                        // the value of NeedUnlock
        { 1, kNewest, "04 00 00 00  03 00 00 00  02 00 00 00  01 00 00 00" }, // times: bronze, silver, gold, author
        { 2, 2, "08" },                                                       // the map's kind
        { 4, kNewest, "05 00 00 00" },                                        // price
        { 5, kNewest, "01 00 00 00" },                                        // IsLapRace
        { 6, 6, "01 00 00 00" },
        { 7, kNewest, "06 00 00 00" }, // MapTypeCode
        { 9, kNewest, "00 00 00 00" },
        { 10, kNewest, "09 00 00 00" }, // the author's score
        { 11, kNewest, "03 00 00 00" }, // made with the simple editor
        { 12, kNewest, "01 00 00 00" },
        { 13, kNewest, "0B 00 00 00  0C 00 00 00" }, // NbCheckpoints: 11; NbLaps: 12
    };
    for (u8 version = 0; version <= 13; ++version) {
        SCOPED_TRACE(int(version));
        SGameCtnChallengeSummary summary;
        EXPECT_TRUE(LoadVersion(summary, version, kParts));
        EXPECT_EQ(summary.MapNameOfOldFiles, version < 3 ? u"Hi" : u"");
        EXPECT_TRUE(summary.NeedUnlock);
        EXPECT_EQ(summary.BronzeTime, version < 1 ? 0u : 4u);
        EXPECT_EQ(summary.AuthorTime, version < 1 ? 0u : 1u);
        // Version 2 alone stores a kind. The others must show 6, the default that the record takes
        // from EMapKind::InProgress.
        EXPECT_EQ(summary.Kind, version == 2 ? 8 : 6);
        EXPECT_EQ(summary.CopperPrice, version < 4 ? 1u : 5u);
        EXPECT_EQ(summary.IsLapRace, version >= 5);
        EXPECT_EQ(summary.MapTypeCode, version < 7 ? EMapTypeCode::Race : EMapTypeCode::Script);
        EXPECT_EQ(summary.AuthorScore, version < 10 ? 0u : 9u);
        // The part holds 3, so this also shows that the second bit does not disturb the flag.
        EXPECT_EQ(summary.CreatedWithEditorSimple, version >= 11);
        EXPECT_EQ(summary.NbCheckpoints, version < 13 ? 0u : 11u);
        EXPECT_EQ(summary.NbLaps, version < 13 ? 0u : 12u);
    }
}

TEST(ChallengeHeader, DescriptionsOfAllVersionsLoad)
{
    // The row that starts at version 10 may stand before the row for 7 and 8, since no version has
    // both. Versions 6 to 9 store the type with its ending and later ones without it, but both
    // must load as "A".
    constexpr SPart kParts[] = {
        { 0, kNewest, kUid },
        { 0, kNewest, kName },
        { 0, kNewest, "08" }, // kind
        { 1, kNewest, "01 00 00 00  01 00 00 00 07" },
        { 2, kNewest, "00 00 00 40 03 00 00 00 44 61 79  FF FF FF FF  FF FF FF FF" }, // the decoration "Day"
        { 3, kNewest, "00 00 80 3F  00 00 00 40" },                                   // MapCoordOrigin
        { 4, kNewest, "00 00 40 40  00 00 80 40" },                                   // MapCoordTarget
        { 5, kNewest, "01 00 00 00  02 00 00 00  03 00 00 00  04 00 00 00" },         // the four words of PackMask
        { 6, 9, "0C 00 00 00 41 2E 53 63 72 69 70 74 2E 74 78 74  01 00 00 00 42" },  // "A.Script.txt", "B"
        { 10, kNewest, "01 00 00 00 41  01 00 00 00 42" },
        { 7, 8, "01 00 00 00" },
        { 8, kNewest, "05 00 00 00 00 00 00 00" }, // LightMapKey
        { 9, kNewest, "07" },
        { 11, kNewest, "00 00 00 40 05 00 00 00 53 74 6F 72 6D" }, // the title "Storm"
    };
    for (u8 version = 0; version <= 11; ++version) {
        SCOPED_TRACE(int(version));
        SGameCtnChallengeDescription description;
        EXPECT_TRUE(LoadVersion(description, version, kParts));
        EXPECT_EQ(description.Identifier.Id, CMwId::FromUniqueName("Uid"));
        EXPECT_EQ(description.MapName, u"Hi");
        EXPECT_EQ(description.DecorationIdentifier.Id, version < 2 ? CMwId() : CMwId("Day"));
        EXPECT_EQ(description.MapCoordOrigin, version < 3 ? GmVec2() : GmVec2(1, 2));
        // Covers three cases: no coordinates, an origin that also serves as the target, and both.
        EXPECT_EQ(description.MapCoordTarget, version < 3 ? GmVec2() : version < 4 ? GmVec2(1, 2) : GmVec2(3, 4));
        // The last of the four words is right only if the three before it were read, too.
        EXPECT_EQ(description.PackMask[3], version < 5 ? 0u : 4u);
        EXPECT_EQ(description.MapType, version < 6 ? u"" : u"A");
        EXPECT_EQ(description.MapStyle, version < 6 ? u"" : u"B");
        EXPECT_EQ(description.LightMapKey, version < 8 ? ~0ull : 5);
        EXPECT_EQ(description.LightMapVersion, version < 9 ? 0 : 7);
        EXPECT_EQ(description.TitleId, version < 11 ? CMwId() : CMwId("Storm"));
    }
}
