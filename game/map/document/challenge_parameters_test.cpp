/*
 * Checks the medals computed from an author's result, the limits on changing them, the medals that
 * results earn, and the stored form of the parameters. The cases use small tables or a chain of
 * calls on one object, where each call starts from the medals the previous ones left. The last two
 * tests guard the files: one pins the bytes that are written, the other loads chunks that are no
 * longer written.
 */
#include "game/map/document/challenge_parameters.h"

#include "core/compress.h"
#include "tests/fixtures.h"
#include "tests/members.h"

using EScoring = CGameCtnChallengeParameters::EScoring;

TEST(ChallengeParameters, ComputeMedalsFromTheAuthorsResult)
{
    const struct {
        EScoring Scoring;
        // A time of 0xFFFFFFFF means there is none. The shares of 4294967293 would not fit in 32
        // bits, so the three medals stop at that same number, the largest that still counts as a
        // result.
        u32 Time, Score, Gold, Silver, Bronze;
    } cases[] = {
        { EScoring::Race, 45678, 0, 49000, 55000, 69000 },
        { EScoring::Race, 12000, 0, 13000, 15000, 19000 },
        { EScoring::Race, 30000000, 0, 31801000, 36001000, 45001000 }, // more than eight hours
        { EScoring::Race, 4294967293, 0, 4294967293, 4294967293, 4294967293 },
        { EScoring::Race, 0xFFFFFFFF, 0, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF },
        { EScoring::Stunts, 1, 1234, 1040, 740, 450 },
        { EScoring::Platform, 1, 7, 7, 10, 17 },
        { EScoring::Platform, 0xFFFFFFFF, 7, 999, 999, 999 },
    };
    for (const auto& [scoring, time, score, gold, silver, bronze] : cases) {
        SCOPED_TRACE(time);
        CGameCtnChallengeParameters parameters;
        parameters.SetAuthorResult(time, score, scoring);
        EXPECT_EQ(parameters.GoldTime, gold);
        EXPECT_EQ(parameters.SilverTime, silver);
        EXPECT_EQ(parameters.BronzeTime, bronze);
    }
}

TEST(ChallengeParameters, MedalsStayInOrder)
{
    CGameCtnChallengeParameters parameters;
    EXPECT_FALSE(parameters.SetGoldTime(50000, EScoring::Race)); // refused, because there is no author time yet
    // The medals are now 49000, 55000 and 69000.
    parameters.SetAuthorResult(45678, 100);
    // Faster than the author's 45678.
    EXPECT_FALSE(parameters.SetGoldTime(45000, EScoring::Race));
    // Slower than silver. The next call shows that a gold equal to silver's 55000 is accepted.
    EXPECT_FALSE(parameters.SetGoldTime(56000, EScoring::Race));
    EXPECT_TRUE(parameters.SetGoldTime(55000, EScoring::Race));
    EXPECT_TRUE(parameters.SetBronzeTime(80000, EScoring::Race));
    // One more than the bronze time that was just set to 80000.
    EXPECT_FALSE(parameters.SetSilverTime(80001, EScoring::Race));
    // Computes the three medals anew, as 1040, 740 and 450 points. More points are better now, so
    // a silver of 440 falls below bronze, while 460 fits between bronze and gold.
    parameters.SetAuthorResult(1, 1234, EScoring::Stunts);
    EXPECT_FALSE(parameters.SetSilverTime(440, EScoring::Stunts));
    EXPECT_TRUE(parameters.SetSilverTime(460, EScoring::Stunts));
}

TEST(ChallengeParameters, ResultsEarnMedals)
{
    // The limits are listed from bronze to author: 40, 30, 20, 10. Reaching a limit exactly earns
    // its medal, and 0xFFFFFFFE stands for a run without a result.
    for (const auto& [time, medal] : { std::pair(10u, EMedal::Author),
                                       { 11u, EMedal::Gold },
                                       { 41u, EMedal::Finished },
                                       { 0xFFFFFFFEu, EMedal::None } })
        EXPECT_EQ(GetRaceMedal(time, { 40, 30, 20, 10 }), medal) << time;
    constexpr u32 kNone = SMedalTimes::kNone;
    EXPECT_EQ(GetRaceMedal(10, { kNone, kNone, kNone, kNone }), EMedal::Finished) << "it has no medals";
    // 998 respawns still count as finishing; 999 is the value for too many.
    EXPECT_EQ(GetPlatformMedal(998, { 10, 5, 1 }), EMedal::Finished);
    EXPECT_EQ(GetPlatformMedal(999, { 10, 5, 1 }), EMedal::None);
    // A score below bronze earns nothing in Stunts, not even `Finished`.
    EXPECT_EQ(GetStuntsMedal(450, { 450, 740, 1040, 1234 }), EMedal::Bronze);
    EXPECT_EQ(GetStuntsMedal(449, { 450, 740, 1040, 1234 }), EMedal::None);
}

TEST(ChallengeParameters, KeepTheirStoredForm)
{
    CGameCtnChallengeParameters parameters;
    parameters.SetAuthorResult(45678, 0);
    parameters.MapType = u"Race.Script.txt";
    // The checksum covers the saved bytes, so it changes if a written chunk, its fields or their
    // order change.
    EXPECT_EQ(ComputeCrc32(Save(parameters)), 0xA2D7F685u);
    // The ghost is exempt because its chunk stores no ghost.
    ExpectMembersSurviveFile(CGameCtnChallengeParameters::ClassInfo, { "RaceValidateGhost" });
}

TEST(ChallengeParameters, OldFilesLoad)
{
    // `words[i]` is the number i. The empty first entry just makes the indexes match.
    const std::string words[] = { "", "01 00 00 00 ", "02 00 00 00 ", "03 00 00 00 ", "04 00 00 00 " };
    // The filler is 9, a number none of the checks expect, so a filler word that lands in a
    // checked member is noticed.
    const auto unused = [&](u32 count) {
        std::string text;
        while (count--) text += "09 00 00 00 ";
        return text;
    };
    // The word counts follow the chunk table: 0x002, for example, takes 3 + 3 + 10 = 16. In 0x009
    // the tip "Hi" is followed by bronze 1, silver 2, gold 3, author 4, time limit 1 and score 2.
    const std::string file = "00 B0 05 03 " + unused(8) + "02 B0 05 03 " + unused(16) + "03 B0 05 03 " + unused(6) +
                             "05 B0 05 03 " + unused(3) + "06 B0 05 03 02 00 00 00 " + unused(2) + "07 B0 05 03 " +
                             words[4] + "09 B0 05 03 02 00 00 00 48 69 " + words[1] + words[2] + words[3] + words[4] +
                             words[1] + words[2] + "0B B0 05 03 0A 00 00 00 00 00 00 00 " +
                             "0C B0 05 03 00 00 00 00  01 00 00 00 41  01 00 00 00 42  01 DE CA FA";
    CGameCtnChallengeParameters parameters;
    ASSERT_TRUE(Load(parameters, file));
    EXPECT_EQ(parameters.Tip, "Hi");
    EXPECT_EQ(parameters.BronzeTime, 1u);
    EXPECT_EQ(parameters.AuthorTime, 4u);
    // Chunk 0x007 set the limit to 4 before chunk 0x009 replaced it.
    EXPECT_EQ(parameters.TimeLimit, 1u);
    EXPECT_EQ(parameters.AuthorScore, 2u);
    EXPECT_EQ(parameters.MapType, u"A");
    EXPECT_EQ(parameters.MapStyle, u"B");
}
