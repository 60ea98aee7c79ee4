/*
 * Checks the score classes together with the zones, names, logos and buddies around them. Many
 * tests save an object and load it into a fresh one, or read bytes written out by hand, so they
 * also pin down the stored formats. Others put small numbers into curves and record lists and
 * compare ranks and places that can be worked out by hand. The two helpers at the top build a zone
 * from its full path and turn a list of zones into one string for comparison.
 */
#include "game/scores/scores.h"

#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/player_name.h"
#include "game/players/buddy.h"
#include "game/scores/league_manager.h"
#include "game/scores/logo.h"
#include "game/scores/player_scores.h"
#include "game/scores/skill_score_computer.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/tiny_picture.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

CMwNodRef<CGameLeague> Zone(std::u16string_view key)
{
    CMwNodRef<CGameLeague> league(new CGameLeague);
    const auto [path, name] = SplitZonePath(key);
    league->Path = path;
    league->Name = name;
    return league;
}

std::string Names(const CGameLeagueManager::FLeagues& leagues)
{
    std::string names;
    // Each name is followed by a space, so the expected strings end with one as well.
    for (const auto& league : leagues) names += ToUtf8(league->GetPathAndName()) + ' ';
    return names;
}

} // namespace

TEST(Zones, AreStoredWithTheirPath)
{
    const CMwNodRef<CGameLeague> europe = Zone(u"World|Europe");
    EXPECT_EQ(ToHex(Save(*europe)),
              ToHex(Hex("01 E0 08 03  50 49 4B 53  34 00 00 00  00 00 00 00"
                        "05 00 00 00 57 6F 72 6C 64  06 00 00 00 45 75 72 6F 70 65  00 00 00 00  00 00 00 00"
                        "00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00  00 00 00 00  01 DE CA FA")));
    EXPECT_EQ(Zone(u"World")->GetPathAndName(), u"World");
    EXPECT_EQ(europe->GetPathAndName(), u"World|Europe");
    EXPECT_EQ(MakeDisplayablePath(u"World|Europe"), u"World / Europe");
    // An empty path has no prefixes, not a single empty one.
    EXPECT_TRUE(ZonePathPrefixes(u"").empty());
}

// The file of a logo is read only once, even if it is damaged, because cards ask for the logo in every frame.
TEST(Logos, AreReadOnce)
{
    CInstallation files;
    files->OnRegistered();
    const auto getLogo = [&](const char* name, const std::string& content) {
        // The file has to be on the disk before its entry is looked up in the user folder.
        files.Disk.Write("user/" + std::string(name), content);
        const CMwNodRef<CSystemData> logo = MakeLogo(CFastString("http://x/") + name);
        logo->PackDesc->SetFid(files->GetUserFolder()->GetFidByPath(Widen(name)));
        logo->SetValid(true);
        return logo;
    };
    const CMwNodRef<CSystemData> good = getLogo("good.tga", TinyPicture()), bad = getLogo("bad.tga", "damaged");
    EXPECT_TRUE(GetLogoImage(good.Get()));
    EXPECT_FALSE(GetLogoImage(bad.Get()));
    // The damaged file is replaced by a good picture. The logo still has to give null, which shows
    // that the failed attempt is remembered and not repeated.
    files.Disk.Write("user/bad.tga", TinyPicture());
    EXPECT_FALSE(GetLogoImage(bad.Get()));
}

TEST(Zones, SavedZonesExpireAfterAFewMinutes)
{
    CGameLeagueManager zones;
    zones.BeginUpdate();
    // "World" is added twice on purpose; the lists below must name it once.
    for (const char16_t* key : { u"World", u"World|Europe", u"World|Europe|France", u"World" })
        zones.AddLeague(Zone(key));
    zones.EndUpdate();
    EXPECT_EQ(Names(zones.GetLeaguesOfZonePath(u"World|Europe|France", false)),
              "World World|Europe World|Europe|France ");
    // The flag reverses the order, so the innermost zone comes first.
    EXPECT_EQ(Names(zones.GetLeaguesOfZonePath(u"World|Europe|France", true)),
              "World|Europe|France World|Europe World ");
    EXPECT_EQ(zones.GetSecondLevelLeague(u"World|Europe|France"), zones.FindLeagueByZonePath(u"World|Europe"));
    EXPECT_FALSE(zones.GetSecondLevelLeague(u"World"));

    const CMwNodRef<CGameLeague> newer = Zone(u"World|Europe");
    newer->Login = "eu";
    // The pointer is taken before the second zone with the same path is added. Code that holds a
    // zone must see the new login through its old pointer.
    CGameLeague* const kept = zones.FindLeagueByZonePath(u"World|Europe");
    zones.AddLeague(newer);
    EXPECT_EQ(zones.FindLeagueByLogin("eu"), kept) << "the same object, with new data";

    const SPackedDateTime now = zones.LastUpdate;
    // The two ages lie on either side of the limit: after 4 minutes all three zones are loaded,
    // after 6 minutes none.
    for (const auto& [minutes, count] : { std::pair(4, 3u), std::pair(6, 0u) }) {
        // The time is set back to the start in each round; otherwise the second round would test
        // 10 minutes, not 6.
        zones.LastUpdate = now;
        PackedTimeAddMilliseconds(zones.LastUpdate, -minutes * 60000);
        CGameLeagueManager loaded;
        // "Mars" is there before loading and must be gone in both rounds, so even expired data
        // replaces the old contents.
        loaded.AddLeague(Zone(u"Mars"));
        ASSERT_TRUE(Load(loaded, Save(zones)));
        EXPECT_EQ(loaded.GetLeagues().size(), count);
        EXPECT_EQ(bool(loaded.FindLeagueByZonePath(u"World")), count != 0);
        EXPECT_FALSE(loaded.FindLeagueByZonePath(u"Mars"));
    }
    EXPECT_TRUE(zones.RemoveLeagueByLogin("eu"));
    EXPECT_FALSE(zones.FindLeagueByZonePath(u"World|Europe"));
}

TEST(PlayerNames, AreShortenedAndLoseControlCharacters)
{
    const struct {
        CFastStringInt Name, Normal;
    } cases[] = {
        { u"Bob", u"Bob" },
        { u"Big\r\nJoe", u"BigJoe" },
        { CFastStringInt(80, u'a'), CFastStringInt(75, u'a') },
        { CFastStringInt(74, u'a') + u"\u00E9b", CFastStringInt(74, u'a') },
        { CFastStringInt(75, u'a'), CFastStringInt(75, u'a') },
        { CFastStringInt(75, u'a') + u"\n\x07"
                                     u"b",
          CFastStringInt(75, u'a') },
        { u"\x07\n" + CFastStringInt(75, u'a'), CFastStringInt(75, u'a') },
    };
    for (const auto& [name, normal] : cases) {
        CFastStringInt changed = name;
        // The return value tells whether the name was changed, so it must be false for names that
        // were fine already.
        EXPECT_EQ(NormalizePlayerName(changed), name != normal);
        EXPECT_EQ(changed, normal);
    }
    EXPECT_EQ(MakeLoginFromName(u"$f00Big Joe"), "bigjoe");
    // A letter outside ASCII becomes the hexadecimal digits of its UTF-8 bytes, here C3 A9. The
    // line above shows that colour codes and spaces vanish and capitals become small.
    EXPECT_EQ(MakeLoginFromName(u"Ren\u00E9"), "renc3a9");
}

TEST(HighScore, ReadsOldAndNewFilesAndXml)
{
    CGameHighScore score;
    ASSERT_TRUE(Load(score, "01 70 04 03  10 27 00 00  DC 05 00 00  03 00 00 00 61 0A 62  01 00 00 00 73"
                            "02 00 00 00 62 62  01 DE CA FA"));
    EXPECT_EQ(score.GetName(), u"ab");
    EXPECT_EQ(score.RankText, u"1 500");
    // A count that the old record does not provide reads as 0xFFFFFFFF, the mark for an unknown
    // number.
    EXPECT_EQ(score.Count, 0xFFFFFFFFu);
    // These two texts are set only now, so that the round trip through the current format covers
    // them too.
    score.InfoText = u"i";
    score.LinkText = "u";
    CGameHighScore loaded;
    ASSERT_TRUE(Load(loaded, Save(score)));
    EXPECT_EQ(loaded.Login, "bb");
    EXPECT_EQ(loaded.RankText, u"1 500");
    EXPECT_EQ(loaded.InfoText, u"i");

    CXmlTree tree;
    ASSERT_TRUE(tree.LoadFromMemory("<i><n>a&#10;b</n><l>Ann </l><t>x</t><r>7</r></i>"));
    // The XML is untidy on purpose: the line break in the name is removed, the login is trimmed
    // and put in small letters, and a time that is no number becomes 0.
    score.ReadFromXml(*tree.RootElement());
    EXPECT_EQ(score.Login, "ann");
    EXPECT_EQ(score.GetName(), u"ab");
    EXPECT_EQ(score.Time, 0u);
    EXPECT_EQ(score.GetRank(), 7u);

    EXPECT_EQ(FormatScoreValue(0xFFFFFFFE, false), "--:--.--");
    // Times are in milliseconds: 83450 is 1 minute and 23.45 seconds. The line above shows that
    // 0xFFFFFFFE, too, counts as no time.
    EXPECT_EQ(FormatScoreValue(83450, true), "1:23.45");
    EXPECT_EQ(FormatScoreValue(1234567, false), "1 234 567");
    EXPECT_EQ(FormatLadderRank(1200, 3400), u"Rank: 1 200 / 3 400");
    EXPECT_EQ(FormatLadderRank(5, 0xFFFFFFFF, true), u"5");
    EXPECT_EQ(FormatLadderRank(0xFFFFFFFF, 9), u"Not ranked");
    // A player count of 0 makes the result "Unknown" even though a rank is given, while a missing
    // rank with a known count gives "Not ranked".
    EXPECT_EQ(FormatLadderRank(5, 0), u"Unknown");
}

TEST(Buddy, SavesAndLoadsRecordsOfSixVersions)
{
    CGameBuddy buddy;
    buddy.Login = "ann";
    buddy.SetNickName(u"A\nnn");
    buddy.Path = u"World";
    buddy.SkillsRank = 3;
    buddy.Invited = buddy.CanReceiveMessages = true;
    buddy.GetOrAddLadder(CMwId("C")).Points = 9;
    buddy.PackRef = new CSystemPackDesc(ComputeSha256("a"), u"Skins\\a.zip", nullptr, nullptr);
    // The same buddy is written in each version. A field must come back from the version that
    // introduced it onwards, and keep its default before that: the nickname from 1, the invitation
    // from 2, ladders from 3, the path from 4, messages from 5.
    for (u32 version = 0; version <= 5; ++version) {
        SCOPED_TRACE(version);
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        buddy.ArchiveRecord(writer, version);
        buffer.SetPosition(0);
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        CGameBuddy read;
        read.ArchiveRecord(reader);
        // The reader must end exactly at the end of the record, or whatever follows it in a file
        // would be misread.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
        EXPECT_EQ(read.Login, "ann");
        EXPECT_FALSE(read.PackRef) << "there is nobody who knows packs";
        EXPECT_EQ(read.NickName, version >= 1 ? u"Ann" : u"");
        EXPECT_EQ(read.Invited, version >= 2);
        EXPECT_EQ(read.FindLadder(CMwId("C")) != nullptr, version >= 3);
        EXPECT_EQ(read.Path, version >= 4 ? u"World" : u"");
        EXPECT_EQ(read.CanReceiveMessages, version >= 5);
    }
}

TEST(ScoreValue, StaysInRangeWhenAddingAndSubtracting)
{
    const struct {
        u32 Current;
        // 64 bits are needed, because the amounts go up to 0xFFFFFFFF in both directions.
        s64 Change; // above 0: added; below 0: subtracted
        u32 Result;
    } cases[] = {
        { kNoScore, 7, 7 },   { 3, -5, 0 },         { 4294967290, 10, 4294967293 },
        { 9, 0xFFFFFFFF, 9 }, { 9, 0xFFFFFFFE, 9 }, { 9, -s64(0xFFFFFFFE), 9 },
    };
    for (const auto& [current, change, result] : cases) {
        SGameScoreValue value{ .Current = current };
        change < 0 ? value.SubtractFromNewest(u32(-change)) : value.AddToNewest(u32(change));
        value.Commit();
        EXPECT_EQ(value.Current, result) << current << ' ' << change;
    }
    SGameScoreValue value{ .Current = 5 };
    value.SetNew(5);
    value.Commit();
    // Committing the value that is already current is no change.
    EXPECT_FALSE(value.IsChanged);
    value.AddToNewest(1);
    // The second addition builds on the pending 6, not on the current 5. One commit then goes from
    // 5 to 7 and keeps 5 as the previous value.
    value.AddToNewest(1);
    value.Commit();
    EXPECT_EQ(value.Current, 7u);
    EXPECT_EQ(value.Previous, 5u);
}

TEST(ScoreFiles, GiveTheRankForPointsInAZone)
{
    const std::vector<u8> file = Hex("01 00  01 00 00 00  05 00 00 00 57 6F 72 6C 64  E8 03 00 00"
                                     "01 00 00 00  00 00 00 00  02 00 00 00  00 00 7A 44 32 00 00 00"
                                     "00 00 FA 44 0A 00 00 00  00 00 00 00");
    CGameLadderScores ladder;
    using EFile = CGameZoneScoresList::EFile;
    ASSERT_TRUE(ladder.List.ReadFile(EFile::Ladder, file, {}));
    const SGameZoneScores& world = *ladder.List.Find(u"World");
    EXPECT_EQ(world.PlayersCount, 1000u);
    // 500 and 9000 lie beyond the keys and take the ranks at the ends. Between them, 250 more
    // points improve the rank by 10, from 40 at 1250 to 30 at 1500.
    for (const auto& [points, rank] :
         { std::pair(500.f, 50u), std::pair(1250.f, 40u), std::pair(1500.f, 30u), std::pair(9000.f, 10u) })
        EXPECT_EQ(world.Curves[0].Curve.RankForPoints(points), rank);

    const CLogCapture quiet;
    const auto expectRefused = [&](std::vector<u8> bad) {
        CGameLadderScores untouched;
        EXPECT_FALSE(untouched.List.ReadFile(EFile::Ladder, bad, {}));
        // A refused file must not leave half of its zones behind.
        EXPECT_TRUE(untouched.List.Zones.empty());
    };
    for (size_t size = 12; size < file.size(); ++size) expectRefused({ file.begin(), file.begin() + size });
    // Here the length is right but a single byte is wrong, so the contents themselves have to be
    // checked.
    for (const auto& [place, byte] :
         { std::pair(34, 0x7F), std::pair(0, 5), std::pair(22, 0xEE), std::pair(5, 0xEE) }) {
        std::vector<u8> bad = file;
        bad[size_t(place)] = u8(byte);
        expectRefused(bad);
    }

    CGameLadderScores stored, loaded;
    stored.List.Get(u"EU"); // a key in `List` need not be the path of a known zone
    ASSERT_TRUE(Load(loaded, Save(stored)));
    EXPECT_TRUE(loaded.List.Find(u"EU"));

    EXPECT_FALSE(ladder.SetPlayerPoints(u"World", 5, NAN));
    EXPECT_FALSE(ladder.SetPlayerPoints(u"World", 0xFFFFFFFF, 1200));
    // There is no key at 1200 yet, so there is nothing to correct. Only after the next line has
    // added one does the same kind of call succeed.
    EXPECT_FALSE(ladder.CorrectKnownRank(u"World", 45, 1200));
    EXPECT_TRUE(ladder.SetPlayerPoints(u"World", 45, 1200));
    EXPECT_TRUE(ladder.CorrectKnownRank(u"World", 44, 1200));
    // `world` refers to the zone inside `ladder`, so it shows the corrected key at once.
    EXPECT_EQ(world.Curves[0].Curve.RankForPoints(1200), 44u);
}

TEST(SkillScore, ComesFromTheScript)
{
    CGameSkillScoreComputer computer;
    // The 7 must be overwritten with 0 when the computation fails, so that no caller goes on with
    // an old value.
    u32 skill = 7;
    EXPECT_FALSE(computer.ComputeSkillScore(1000, 200, 1, 10, 0, &skill));
    EXPECT_EQ(skill, 0u);
    EXPECT_EQ(Member<u32>(computer, "Record"), 0u);
    // The script sets a score first and then divides by a record of 0. The error must discard the
    // 7 that was already set.
    ASSERT_TRUE(computer.CompileScript("#Include \"MathLib\" as MathLib\nmain() { SkillScore = 7; log(1 / Record); }"));
    EXPECT_FALSE(computer.ComputeSkillScore(0, 200, 1, 10, 0, &skill));
    EXPECT_EQ(skill, 0u);
    EXPECT_FALSE(computer.CompileScript("yield; SkillScore = 7;")); // the script may not pause: it has to end in one go
    // The loop counts up to the player's rank of 10, which makes the score 1000 - 10 = 990.
    ASSERT_TRUE(computer.CompileScript("main() { declare Integer Rank; while (Rank * 1. < PlayerRank) Rank = Rank + 1;"
                                       " SkillScore = 1000 - Rank; }"));
    EXPECT_TRUE(computer.ComputeSkillScore(1000, 200, 1, 10, 0, &skill));
    EXPECT_EQ(skill, 990u);
    // A missing record counts as 0 in a difference: 0 - 5 = -5. In the comparison below it loses
    // to any real record, although it is the highest number.
    EXPECT_EQ(RecordDifference(0xFFFFFFFF, 5), -5);
    EXPECT_EQ(BestOfRecords(0xFFFFFFFF, 5), 5u);
    EXPECT_EQ(BestOfRecords(7, 5), 7u);
}

TEST(Scores, ComputeThePlayersRankInAZone)
{
    CGameCampaignsScoresManager scores;
    SGameZoneScores& world = scores.GetCampaign(CMwId("C")).List.Get(u"World");
    world.PlayersCount = 100;
    world.Curves.push_back({ .MapTypeCode = 1, .Curve = { { { 10, 50 }, { 20, 1 } } } });
    CGamePlayerOfficialScores record;
    record.NickName = u"Bob";
    record.Value.SetNew(20);
    // Without the commit the score would not be marked as changed, and the call below, which does
    // not force, would do nothing.
    record.Value.Commit();
    // "Mars" has no ranking in the campaign. Its entry must be created all the same and carry the
    // score of 20.
    const CFastStringInt zones[] = { u"World", u"Mars" };
    scores.ApplyCampaignPlayerScores(CMwId("C"), 1, record, zones, false);
    EXPECT_EQ(record.FindZone(u"World")->GetRank(), 1u);
    EXPECT_EQ(record.FindZone(u"World")->Count, 100u);
    EXPECT_EQ(record.FindZone(u"Mars")->Time, 20u);
    EXPECT_FALSE(record.Value.IsChanged);

    scores.GetCampaign(CMwId("C")).Maps.push_back(CMwId("M"));
    scores.GetMap("M");
    scores.GetMap("N");
    // The maps cover three cases: "M" belongs to the kept campaign, "N" to none, and "O" to none
    // but with a second reference here that keeps it.
    const CMwNodRef<CGameChallengeScores> held(&scores.GetMap("O"));
    scores.PurgeCampaigns(std::vector{ CMwId("C") });
    EXPECT_TRUE(scores.FindMap("M") && scores.FindMap("O"));
    EXPECT_FALSE(scores.FindMap("N"));
}

TEST(Scores, PlaceARecordAmongThoseOfItsMap)
{
    CGameChallengeScores map;
    CGameChallengeScores::SZone& world = map.Zones.emplace_back();
    world.Key = u"World";
    for (const auto& [login, time] : { std::pair("ann", 1000), { "bob", 2000 }, { "joe", 2000 } }) {
        world.Scores.emplace_back(new CGameHighScore)->Login = login;
        world.Scores.back()->Time = u32(time);
    }
    const auto placeOf = [&](u32 record) {
        const auto place = map.PlaceRecord(u"World", record);
        // 0 stands for an unknown place, as real places start at 1.
        return place ? place->Place : 0;
    };
    // With 3 players the list is complete, so 2001 is known to be fourth. With 5000 it holds only
    // the best, and the place behind them is unknown.
    for (const u32 players : { 3, 5000 }) {
        world.PlayersCount = players;
        EXPECT_EQ(placeOf(1500), 2u);
        EXPECT_EQ(placeOf(2000), 2u);
        EXPECT_EQ(placeOf(2001), players == 3 ? 4u : 0u) << "behind the last one who is listed";
    }
    EXPECT_FALSE(map.PlaceRecord(u"World", kNoScore) || map.PlaceRecord(u"Mars", 1500));
    // Logins are compared without regard to case.
    EXPECT_EQ(map.FindRecordOf("Bob", u"World"), 2000u);
    EXPECT_EQ(map.FindRecordOf("bob", u"Mars"), kNoScore);
}
