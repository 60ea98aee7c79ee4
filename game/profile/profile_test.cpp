/*
 * Checks that profiles and their chunks survive saving and loading, and that passwords, logins,
 * statistics, records and stations follow their rules. Many tests fill a profile, pass it through
 * `Reload` as if the program had started again, and look at the members or compare the bytes in
 * hex. `OneChunk` builds a profile's file by hand for forms that this program does not write
 * itself, such as damaged or newer chunks. Chunks move between members and `Buffer` with
 * SaveToBuffer and LoadFromBuffer, and `IsOnlineSave` selects the master server's form. Scores and
 * statistics of a title need BindTitle first.
 */
#include "game/profile/profile.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "core/text/xml_tree.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/global_interface_settings.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/chunks/stations.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/scores/league.h"
#include "input/bindings_config.h"
#include "net/master/account_rules.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using CAccount = CGamePlayerProfileChunk_AccountSettings;

// Stands for a restart of the program: what the result holds has gone through the stored form. A
// failed load is reported but does not end the test, so the caller may then go on with an
// incomplete profile.
CMwNodRef<CGamePlayerProfile> Reload(CGamePlayerProfile& profile)
{
    CMwNodRef<CGamePlayerProfile> loaded(new CGamePlayerProfile);
    EXPECT_TRUE(Load(*loaded, Save(profile)));
    return loaded;
}

// The projection turns each char into u8, because a signed char of 0x80 or more would be negative
// and match no byte. An empty text counts as found in bytes that are not empty, so a secret that
// is unexpectedly empty fails its check instead of passing unnoticed.
bool Holds(const std::vector<u8>& bytes, std::string_view text)
{
    return std::ranges::search(bytes, text, {}, {}, [](char c) { return u8(c); }).begin() != bytes.end();
}

// The second and third parts are fixed, so two identifiers from here differ just by `uid`. The
// tests use it for cars as well as for maps.
SGameCtnIdentifier Map(const std::string& uid) { return { CMwId(uid), CMwId("Kyrel"), CMwId("bob") }; }

// A profile as its file holds it, with one chunk.
std::string OneChunk(std::string_view classId, std::string_view content, u32 size)
{
    // The version, ProfileName, TotalPlayTime and AskOpponents.
    const std::string profile = "00 00 00 00  01 00 00 00 61  00 00 00 00  00 00 00 00" +
                                [] {
                                    // Eight empty names for SHotSeat::Players, each stored as a
                                    // length of zero. The number must follow the size of that
                                    // array.
                                    std::string names;
                                    for (int i = 0; i < 8; ++i) names += " 00 00 00 00";
                                    return names;
                                }() +
                                " 01 00  98 3A 00 00  05 00 00 00" // HotSeat: Mode, Carried, Time and Rounds
                                " 00 00 00 00  01 00 00 00";       // no removed chunks, and one chunk
    // the chunk's class, names, checksum, stamps, marks, PackedUnansweredChecksums, size and content
    const std::string chunk = std::string(classId) + " 00 00 00 00  00 00 00 00  00 00 00 00" +
                              " 00 00 00 00  00 00 00 00  01 00 00 00  00 00 00 00 " +
                              ToHex(std::vector<u8>{ u8(size), 0, 0, 0 }) + std::string(content);
    // The total goes into the header as two bytes, low byte first, so profile and chunk together
    // must stay below 65,536 bytes. The chunk's own size gets a single byte, which limits
    // `content` to 255 bytes, and `size` must agree with it.
    const size_t all = Hex(profile + chunk).size();
    return "00 C0 08 03  50 49 4B 53 " + ToHex(std::vector<u8>{ u8(all), u8(all >> 8), 0, 0 }) + profile + chunk +
           " 01 DE CA FA";
}

} // namespace

// Pins the bytes and the checksum of a chunk with default values. If either changes, existing
// files and the comparison with the master server's checksums are affected too.
TEST(ProfileChunk, KeepsItsStoredFormAndChecksum)
{
    CGamePlayerProfileChunk_Challenge chunk;
    ASSERT_TRUE(chunk.SaveToBuffer());
    // The 08 is the size of what follows it up to the last four bytes: two empty fields of four
    // bytes each.
    EXPECT_EQ(ToHex(chunk.Buffer), ToHex(Hex("02 00 00 00  02 00 00 00  00 10 13 03  50 49 4B 53  08 00 00 00"
                                             "00 00 00 00  00 00 00 00  01 DE CA FA")));
    EXPECT_TRUE(chunk.UpdateChecksum());
    EXPECT_EQ(chunk.Checksum, "09C46AE7C9E0F92A96C440F0A084235237D3B75317CB2030C9437E34F3336018");
}

TEST(ProfileChunk, TellsWhetherItHasToBeUploaded)
{
    CAccount account;
    account.UpdateChecksum();
    // The master server reports the checksum that the account already has, so both copies count as
    // equal and the next UpdateChecksum finds no change.
    account.SetFromMasterServer(CFastString(account.Checksum), 7);
    EXPECT_FALSE(account.UpdateChecksum());
    // The name has 40 + 1 + 40 = 81 characters. The line break is dropped and the rest is cut to
    // 75, which leaves 40 times a and 35 times b.
    account.SetNickName(CFastStringInt(40, u'a') + u"\n" + CFastStringInt(40, u'b'));
    EXPECT_EQ(account.NickName, CFastStringInt(40, u'a') + CFastStringInt(35, u'b'));
    EXPECT_TRUE(account.UpdateChecksum());
    EXPECT_TRUE(account.IsModified);
}

TEST(Profile, SavesAndLoadsAllItsChunks)
{
    CInstallation files;
    CGamePlayerProfile profile;
    profile.Init();
    profile.ProfileName = "bob";
    profile.TotalPlayTime = 5;
    profile.HotSeat.Players[7] = "ann";
    // Must come before the members are filled, because the chunks of a title, such as GameScores
    // and GameStats, are not in use until then.
    profile.BindTitle("T1");
    std::vector<CMwNodRef<CMwNod>> held;
    // Gives the members values of their own, so that a member missing from the stored form shows
    // up as a difference. This runs before the settings below, which would otherwise be
    // overwritten.
    for (const auto& chunk : profile.GetChunks())
        for (auto& nod : GiveMembersOwnValues(*chunk, false)) held.push_back(std::move(nod));
    CAccount& account = *profile.AccountSettings;
    account.SetPassword("secret");
    account.SetPrivateAccountKey("key");
    // Without this the password would be left out of the file, and the check for "secret" below
    // would fail.
    account.RememberOnlinePassword = true;
    account.FindOrAddBuddy("ann").SetNickName(u"Ann");
    account.TagSelection = { { { "gold", true } }, { 0 } };
    account.LadderResults.push_back({ {}, 1.5f, 1, 2, 3 });
    profile.VehiclesSettings->GetVehicle(Map("Car")).Skin.Name = u"Blue";
    profile.GetInputBindings("Race", true);
    profile.GameScores->GetPlayerScores(CMwId("C"), 1).EnsureZone(u"World").SetRank(3);
    profile.GameScores->GetCampaignPlayerScores(CMwId("C")).GetValue(2).SetNew(4);
    profile.MergeScoreRecords(std::vector<SGamePlayerMapScore>{ { .Map = Map("M"), .BestTime = 1000 } });
    profile.AddPlayStatistics({ .Map = Map("M"), .Name = u"M", .PlayTime = 3 });

    auto& car = profile.VehiclesSettings->GetVehicle(Map("Car"));
    // A stored 0 is read back as 0.1. The value is therefore replaced by 0.5 after this check,
    // since 0 would not come through the round trip below unchanged.
    car.AnalogDeadZone = 0;
    EXPECT_EQ(Reload(profile)->VehiclesSettings->GetVehicle(Map("Car")).AnalogDeadZone, 0.1f) << "of former programs";
    car.AnalogDeadZone = 0.5f;

    for (const char* when : { "at once", "after an upload" }) {
        SCOPED_TRACE(when);
        const std::vector<u8> file = Save(profile);
        const CMwNodRef<CGamePlayerProfile> loaded = Reload(profile);
        // Saves the loaded profile before its chunks are touched, so this also covers chunks that
        // are still held as bytes.
        EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
        EXPECT_EQ(loaded->AccountSettings->GetPassword(), "secret");
        EXPECT_EQ(loaded->AccountSettings->GetPrivateAccountKey(), "key");
        ASSERT_EQ(loaded->GetChunks().size(), profile.GetChunks().size());
        for (size_t i = 0; i < profile.GetChunks().size(); ++i) {
            CGamePlayerProfileChunk &before = *profile.GetChunks()[i], &after = *loaded->GetChunks()[i];
            // A chunk may still be unread after the profile was loaded. Its members must be filled
            // before Save can compare them with those of the original.
            after.LoadIfNeeded();
            EXPECT_EQ(ToHex(Save(after)), ToHex(Save(before))) << before.GetClassInfo().Name;
        }
        // Prepares the second pass, in which the chunks have up-to-date checksums and buffers, as
        // they have when an upload is made.
        for (const auto& chunk : profile.GetChunks()) chunk->UpdateChecksum();
    }
}

// Chunks stay from one start of the program to the next, even if their title is not in use.
TEST(Profile, KeepsChunksEvenIfTheirTitleIsNotInUse)
{
    // No title is bound here, so the chunks are reached by title alone. In the first round the
    // three names are empty, in the second they must be "One", and in the third "Two", each time
    // after a reload.
    CInstallation files;
    CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    profile->Init();
    CFastStringInt former;
    for (const char16_t* const name : { u"One", u"Two", u"Three" })
        for (const char* const title : { "", "T1", "T2" }) {
            auto& settings = *profile->Get<CGamePlayerProfileChunk_GameSettings>({}, title);
            EXPECT_EQ(settings.ServerName, former) << title;
            settings.ServerName = name;
            // Goes on until the last title has its new name. `former` may change only then,
            // because the other titles still have to be compared with the name of the previous
            // round.
            if (title != std::string("T2")) continue;
            former = name;
            // Replaces the profile that `settings` belongs to, so the reference must not be used
            // after this line. The next round fetches the chunk again.
            profile = Reload(*profile);
        }
}

TEST(ProfileAccount, PasswordsAndKeysStayOutOfTheOnlineCopy)
{
    CInstallation files;
    CGamePlayerProfile profile;
    profile.Init();
    CAccount& account = *profile.AccountSettings;
    account.SetPassword("PassWord1");
    const auto cipher = Member<CFastString>(account, "OnlinePassword");
    account.SetPassword("PassWord1");
    // Setting the same password again gives another stored text, so equal passwords cannot be
    // recognized by comparing what is stored.
    EXPECT_NE(Member<CFastString>(account, "OnlinePassword"), cipher);
    EXPECT_EQ(cipher.find_first_not_of("0123456789ABCDEF"), cipher.npos);
    // The stored form cannot be set as text by its member name. The password that is read back
    // further down shows that it has kept its value.
    EXPECT_NE(account.SetMemberText("OnlinePassword", u"other"), 0);
    account.SetPrivateAccountKey("AccountKey1");
    account.SetLastSessionId("Session1");
    account.SetValidationCode("Code1");
    account.SetBroadcastPassword("Broadcast1");
    account.ChatPassword = "Chat1";

    // From here on the account is saved in the form for the master server, which has to leave out
    // the secrets both as plain text and as they are stored in the members.
    account.IsOnlineSave = true;
    ASSERT_TRUE(account.SaveToBuffer());
    const std::vector<u8> online = account.Buffer;
    for (const CFastString& secret :
         { CFastString("PassWord1"), CFastString("AccountKey1"), CFastString("Session1"), CFastString("Code1"),
           CFastString("Broadcast1"), CFastString("Chat1"), Member<CFastString>(account, "OnlinePassword"),
           Member<CFastString>(account, "RSAPrivateKey"), Member<CFastString>(account, "LastSessionId") })
        EXPECT_FALSE(Holds(online, secret)) << secret;
    ASSERT_TRUE(account.LoadFromBuffer(true)); // reads the online form, which has no secrets
    // Loading a form without secrets must not clear those in memory. The four are joined so that
    // one comparison covers them all.
    EXPECT_EQ(account.GetPassword() + account.GetPrivateAccountKey() + account.GetLastSessionId() +
                  account.GetValidationCode(),
              "PassWord1AccountKey1Session1Code1");

    const CMwNodRef<CGamePlayerProfile> forgetful = Reload(profile);
    // RememberOnlinePassword is still off, so the file omits the password but keeps the account
    // key. The account in memory still accepts the password, as the check after the next shows.
    EXPECT_EQ(forgetful->AccountSettings->GetPassword(), "") << "it is not to be remembered";
    EXPECT_EQ(forgetful->AccountSettings->GetPrivateAccountKey(), "AccountKey1");
    EXPECT_TRUE(account.MatchesPassword("PassWord1"));

    account.RememberOnlinePassword = true;
    // The file must be written before `others` exists, because the second installation brings a
    // different key. The copied profile still loads, but its password reads as empty.
    const std::vector<u8> file = Save(profile);
    CInstallation others;
    CGamePlayerProfile copied;
    ASSERT_TRUE(Load(copied, file));
    EXPECT_EQ(copied.AccountSettings->GetPassword(), "") << "another user has another key";
}

// The program uses an online copy that a newer program has made, but does not overwrite it on the master server. The
// profile's file keeps what only this machine knows.
TEST(ProfileAccount, DoesNotOverwriteTheOnlineCopyOfANewerProgram)
{
    CInstallation files;
    CGamePlayerProfile profile;
    profile.Init();
    CAccount& account = *profile.AccountSettings;
    account.SetPassword("secret");
    account.RememberOnlinePassword = true;
    account.IsOnlineSave = true;
    ASSERT_TRUE(account.SaveToBuffer());
    // A part with an id that this program does not know and a single byte of content. It is
    // inserted before the four bytes that end the buffer, so the known parts before it stay
    // readable.
    const std::vector<u8> newer = Hex("09 C0 12 03  50 49 4B 53  01 00 00 00  07");
    account.Buffer.insert(account.Buffer.end() - 4, newer.begin(), newer.end());
    ASSERT_TRUE(account.LoadFromBuffer(true));
    // The checksum "0" does not match the account's content. The account thus looks changed, and
    // what keeps it out of the upload is that its online copy comes from a newer program.
    account.SetFromMasterServer("0", 7);

    const CMwNodRef<CGamePlayerProfile> loaded = Reload(profile);
    EXPECT_EQ(loaded->AccountSettings->GetPassword(), "secret");
    // The rule must hold for the profile in memory and for the one read from the file, so the mark
    // of a newer copy has to be stored as well.
    for (CGamePlayerProfile* each : { &profile, loaded.Get() })
        for (const auto& chunk : each->CollectChunksToUpload({}).Chunks)
            EXPECT_NE(chunk.Nod(), each->AccountSettings.Nod());
}

TEST(ProfileAccount, TakesItsBuddiesFromTheMasterServer)
{
    CAccount account;
    account.FindOrAddBuddy("Ann").Invited = true;
    account.FindOrAddBuddy("joe");
    CXmlTree answer;
    // Logins are compared without regard to case: "ann" updates the existing Ann, "Zoe" and "zoe"
    // become one buddy, and the item without a login is skipped. With joe deleted, two remain.
    ASSERT_TRUE(
        answer.LoadFromMemory("<b><i><l>ann</l><n>Ann</n><lr>7</lr></i><i><l>Zoe</l></i><i><l>zoe</l></i><i/></b>"));
    account.AddOrUpdateBuddies(*answer.RootElement());
    // Has to follow the update, which tells which buddies the answer contains. Joe is not among
    // them and goes.
    account.DeleteUnusedBuddies();
    ASSERT_EQ(account.GetBuddies().size(), 2u);
    EXPECT_EQ(account.GetBuddies()[0]->NickName, u"Ann");
    EXPECT_EQ(account.GetBuddies()[0]->LadderRank, 7u);
    // The master server now lists her as a buddy, so the invitation is no longer open.
    EXPECT_FALSE(account.GetBuddies()[0]->Invited);
    EXPECT_TRUE(account.RemoveBuddy("ZOE"));
    EXPECT_FALSE(account.FindBuddy("zoe"));
}

TEST(Profile, SavesUnreadableChunksUnchanged)
{
    // The first case has 3 where the known form has 2, so the chunk is not read at all. The second
    // announces a text of two characters but ends after one. The third has a complete known part
    // with the name "a", followed by an unknown part.
    const struct {
        const char* What;
        const char* Content;
        bool IsRead;
    } cases[] = {
        { "newer", "02 00 00 00  03 00 00 00  01 DE CA FA", false },
        { "cut", "02 00 00 00  02 00 00 00  00 10 13 03  50 49 4B 53  0A 00 00 00  00 00 00 00  02 00 00 00 61",
          false },
        { "newer in part",
          "02 00 00 00  02 00 00 00  00 10 13 03  50 49 4B 53  09 00 00 00  00 00 00 00  01 00 00 00 61"
          "09 10 13 03  50 49 4B 53  01 00 00 00  07  01 DE CA FA",
          true },
    };
    for (const auto& [what, content, isRead] : cases) {
        SCOPED_TRACE(what);
        const CLogCapture quiet;
        const std::string file = OneChunk("00 10 13 03", content, u32(Hex(content).size()));
        CGamePlayerProfile profile;
        ASSERT_TRUE(Load(profile, file));
        auto& chunk = static_cast<CGamePlayerProfileChunk_Challenge&>(*profile.GetChunks()[0]);
        // Neither an unread chunk nor one that was read in part may be uploaded, as this would
        // replace content that this program does not understand.
        EXPECT_TRUE(profile.CollectChunksToUpload({}).Chunks.empty());
        EXPECT_EQ(chunk.IsLoaded, isRead);
        EXPECT_EQ(chunk.ChallengeName, isRead ? u"a" : u"");
        // The bytes must be the same even where the chunk was read, so the unknown part is kept
        // along with the known one.
        EXPECT_EQ(ToHex(Save(profile)), ToHex(Hex(file)));
    }
}

// A chunk whose class this program lacks is not listed by GetChunks, yet it is written back as it
// was, so that a newer program finds it again.
TEST(Profile, KeepsChunksOfUnknownKinds)
{
    const std::string file = OneChunk("00 90 19 03", "01 02 03", 3);
    CGamePlayerProfile profile;
    ASSERT_TRUE(Load(profile, file));
    EXPECT_TRUE(profile.GetChunks().empty());
    EXPECT_EQ(ToHex(Save(profile)), ToHex(Hex(file)));
}

TEST(Profile, RefusesOtherClassesAndDuplicateChunks)
{
    const CLogCapture quiet;
    CGamePlayerProfile profile, twice;
    // An accepted file with the same frame, which shows that the next one is refused because of
    // its class id and not because of its layout.
    EXPECT_TRUE(Load(profile, OneChunk("00 10 13 03", "", 0)));
    EXPECT_FALSE(Load(profile, OneChunk("00 30 04 03", "", 0)));
    twice.GetChunk(ClassIdOf<CGamePlayerProfileChunk_Challenge>, "a", "T");
    // Titles are compared without regard to case, so asking for "a" with "t" would return the
    // first chunk. The second one is made as "b" and renamed afterwards, which gets the duplicate
    // past GetChunk.
    twice.GetChunk(ClassIdOf<CGamePlayerProfileChunk_Challenge>, "b", "t")->ChunkName = "a";
    EXPECT_FALSE(Load(profile, Save(twice)));
}

TEST(Profile, BindsTheChunksOfATitle)
{
    CGamePlayerProfile profile;
    profile.Init();
    // Made out of order on purpose. BindTitle has to sort them by number, giving 0, 2, 10, whereas
    // sorting as text would give 0, 10, 2.
    for (const char* name : { "10", "2", "0" })
        profile.GetChunk(ClassIdOf<CGamePlayerProfileChunk_ChallengesScores>, name, "T1");
    profile.BindTitle("T1");
    profile.GameSettings->ServerName = u"mine";
    std::string names;
    for (const auto& chunk : profile.GameScores->Maps.Chunks) names += chunk->ChunkName + ' ';
    EXPECT_EQ(names, "0 2 10 ");
    profile.BindTitle("T2");
    EXPECT_EQ(profile.GameSettings->ServerName, u"");
    // Finds the settings of "T1" despite the different case, instead of making new ones.
    profile.BindTitle("t1");
    EXPECT_EQ(profile.GameSettings->ServerName, u"mine");

    constexpr u32 kSettings = ClassIdOf<CGamePlayerProfileChunk_GameSettings>;
    // Removing a chunk also clears the member that refers to it. The removal is noted in the file,
    // so that it can still be reported after a restart, until GetChunk makes the chunk anew.
    EXPECT_TRUE(profile.RemoveChunk(*profile.GameSettings));
    EXPECT_FALSE(profile.GameSettings);
    EXPECT_TRUE(Reload(profile)->IsChunkRemoved(kSettings, "", "T1"));
    profile.GetChunk(kSettings, "", "T1");
    EXPECT_FALSE(profile.IsChunkRemoved(kSettings, "", "T1"));
    EXPECT_FALSE(profile.RemoveChunk(*profile.AccountSettings));
    profile.BindTitle("");
    EXPECT_FALSE(profile.GameScores);
}

TEST(Profile, AddsUpThePlayTimeOfMaps)
{
    CGamePlayerProfile profile;
    profile.Init();
    profile.BindTitle("T");
    profile.AddPlayStatistics({ .Map = Map("A"), .Name = u"First", .PlayTime = 90, .EditTime = 30 });
    profile.AddPlayStatistics({ .Map = Map("B"), .Name = u"Second", .PlayTime = 60 });
    const auto expect = [&](u32 total, u32 average, u32 most) {
        EXPECT_EQ(Member<u32>(*profile.GameStats, "TotalTimePlay"), total);
        EXPECT_EQ(Member<u32>(*profile.GameStats, "AverageTimePlay"), average);
        EXPECT_EQ(Member<u32>(*profile.GameStats, "MaxTimePlay"), most);
        EXPECT_EQ(Member<CFastStringInt>(*profile.GameStats, "MostPlayed"), u"First");
    };
    // The total is 90 + 60 = 150 s on two maps, so the average is 75 and the most is 90. The 30 s
    // in the editor are counted apart, but are part of TotalPlayTime: 150 + 30 = 180.
    expect(150, 75, 90);
    EXPECT_EQ(Member<u32>(*profile.GameStats, "TotalTimeInEditChallenge"), 30u);
    EXPECT_EQ(profile.TotalPlayTime, 180u);
    // the first refresh counts these 10 s, the second one does not count them again
    profile.GameStats->Add({ .Map = Map("A"), .Name = u"First", .Played = { { .InSolo = 10 } } });
    for (int i = 0; i < 2; ++i) {
        profile.RefreshScoresAndStats();
        // With 10 s more on map A the total is 160, the average 80 and the most 100, after the
        // first refresh and after the second.
        expect(160, 80, 100);
    }
}

// The master server's copy replaces the copy of this machine. Then the play time that only this machine knows is added.
TEST(Profile, PlayTimeOfTheOnlineCopyIsNotCountedTwice)
{
    CGamePlayerProfile profile;
    profile.Init();
    profile.BindTitle("T");
    const auto play = [&](u32 seconds) { profile.AddPlayStatistics({ .Map = Map("A"), .PlayTime = seconds }); };
    CGamePlayerProfileChunk_GameStats& stats = *profile.GameStats;
    CGamePlayerProfileChunk_ChallengesStats& maps = *stats.Maps.Chunks[0];
    play(100);
    ASSERT_TRUE(maps.UpdateChecksum());
    const std::vector<u8> online = maps.Buffer;
    // Marks the 100 s as known to the master server. The 20 s played next are the unsent part.
    maps.MarkSent();
    play(20);
    for (const bool isDamaged : { true, false }) {
        // Must come before the load, which replaces the statistics of the maps and would lose the
        // 20 unsent seconds.
        stats.TakeUnsentStatsFrom(maps);
        maps.Buffer = online;
        if (isDamaged) maps.Buffer.resize(20);
        maps.IsOnlineSave = true;
        EXPECT_EQ(maps.LoadFromBuffer(false), !isDamaged);
        stats.MergeAddedStatsAndRefresh();
        // The copy's 100 s and the 20 unsent ones make 120. After a damaged copy the total must
        // also be 120, and the unsent part must still be known for the next pass.
        EXPECT_EQ(Member<u32>(stats, "TotalTimePlay"), 120u);
    }
}

// A chunk may be saved in the form of the master server, because it was fetched from there but never loaded. It must be
// readable all the same.
TEST(Profile, LoadsChunksThatWereSavedInTheirOnlineForm)
{
    CInstallation files;
    CGamePlayerProfile profile;
    profile.Init();
    CAccount& account = *profile.AccountSettings;
    account.NickName = u"Ada";
    account.IsOnlineSave = true;
    ASSERT_TRUE(account.SaveToBuffer());
    // Makes the chunk look as if it had been fetched but not read, so the profile stores the
    // buffer as it is instead of writing it again from the members.
    account.IsLoaded = false;
    EXPECT_EQ(Reload(profile)->AccountSettings->NickName, u"Ada");
}

// The profile must know which logins are the player's own, even after the player has changed names, mistyped the
// password or copied the folder to another computer.
TEST(Profile, RemembersTheFormerLoginsOfItsPlayer)
{
    CInstallation files;
    // Changes the user's folder, which has the effect of copying the profile to another computer.
    const auto goTo = [&](const char16_t* folder) { files->CreateDrives({ {}, {}, files.Disk.Path + folder, {} }); };
    CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile), other(new CGamePlayerProfile);
    for (const auto& each : { profile, other }) {
        each->Init();
        each->AccountSettings->SetNickName(u"The Player of the Long Name");
    }
    const CFastString login = profile->AccountSettings->GetLogin();
    EXPECT_TRUE(IsLoginLengthValid(login) && IsLoginCharsValid(login)) << login;
    // Both profiles have the same nickname, yet their logins must differ, or two players could be
    // taken for one.
    EXPECT_FALSE(profile->AccountSettings->IsOwnLogin(other->AccountSettings->GetLogin()));
    // Reloads first, so the answer depends on what the file remembers. As `profile` is replaced
    // here, references to its account must not be kept across a call.
    const auto isKnownAs = [&](const CFastString& expected) {
        profile = Reload(*profile);
        CAccount& account = *profile->AccountSettings;
        return account.GetLogin() == expected && account.IsOwnLogin(login);
    };
    profile->AccountSettings->SetNickName(u"Eve");
    EXPECT_TRUE(isKnownAs(login));
    // In another folder the profile gets a new login, while the first one still counts as the
    // player's own.
    goTo(u"copy\\");
    EXPECT_FALSE(isKnownAs(login)) << "both may play with each other";
    EXPECT_TRUE(profile->AccountSettings->IsOwnLogin(login));
    const CFastString elsewhere = profile->AccountSettings->GetLogin();

    profile->AccountSettings->SetAccount("ada");
    // The name "ada" is used as login although it has not been validated, and it must not displace
    // the first login from the player's own.
    profile->AccountSettings->LoginValidated = false;
    EXPECT_TRUE(isKnownAs("ada"));
    goTo(u"user\\");
    EXPECT_TRUE(isKnownAs(login)) << "nobody has signed in there";
    profile->AccountSettings->SetAccount("ada");
    EXPECT_TRUE(isKnownAs("ada"));
    // Without an online login the profile goes back to its first one, but "ada" and the login of
    // the other folder stay known.
    profile->AccountSettings->OnlineLogin.clear();
    EXPECT_TRUE(isKnownAs(login));
    for (const CFastString& former : { CFastString("ada"), elsewhere })
        EXPECT_TRUE(profile->AccountSettings->IsOwnLogin(former)) << former;
}

TEST(Profile, RecognizesThePlayersLoginsOfOlderPrograms)
{
    CInstallation files;
    CAccount account, loaded;
    account.SetNickName(u"Ann");
    // the buffer does not contain `Logins`, which the profile's file keeps in another chunk
    ASSERT_TRUE(account.SaveToBuffer());
    loaded.Buffer = account.Buffer;
    ASSERT_TRUE(loaded.LoadFromBuffer(false));
    loaded.AddLoginsOfOlderPrograms("annie"); // the argument is the name of the profile's file
    loaded.SetNickName(u"Eve");
    loaded.SetAccount("eve.2");
    for (const auto& [login, isOwn] :
         { std::pair("ann", true), { "annie", true }, { "ann_127.0.0.1", true }, { "eve.2", true }, { "eve", false } })
        EXPECT_EQ(loaded.IsOwnLogin(login), isOwn) << login;
}

TEST(Profile, MergesRecordsOfMaps)
{
    CGamePlayerProfile profile;
    profile.Init();
    profile.BindTitle("T");
    EXPECT_EQ(Member<u32>(*profile.GameScores, "GlobalSkillPoints"), 0u);
    SPackedDateTime later;
    SetPackedTimeUtcNow(later);
    // Each value of map A is merged by itself: the shorter time 900 and the higher medal 1 come
    // from different records. The skill points 5 win over 9 because their record has a date.
    profile.MergeScoreRecords(std::vector<SGamePlayerMapScore>{
        { .Map = Map("A"), .BestTime = 1000, .Medal = 1, .OfficialRecordDate = later, .OfficialFormerSkillPoints = 5 },
        { .Map = Map("A"), .BestTime = 900, .Medal = 0, .OfficialFormerSkillPoints = 9 },
        { .Map = Map("B"), .OfficialFormerSkillPoints = 8 },
    });
    // The pointer is used again after the next merge, which therefore has to change the record in
    // place.
    const SGamePlayerMapScore* const record = profile.GameScores->Maps.Find(CMwId("A"));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->BestTime, 900u);
    EXPECT_EQ(record->Medal, 1u);
    EXPECT_EQ(record->OfficialFormerSkillPoints, 5u);
    profile.MergeScoreRecords(std::vector<SGamePlayerMapScore>{
        { .Map = Map("A"), .OfficialRankingDate = later, .OfficialRecordDate = later, .OfficialFormerSkillPoints = 6 },
    });
    EXPECT_EQ(record->OfficialFormerSkillPoints, 6u) << "others have overtaken the same record";
    EXPECT_EQ(profile.GameScores->Maps.Find(CMwId("B"))->OfficialFormerSkillPoints, 8u)
        << "without a date, but the first";

    // Queued records stay, even if the online copy of the scores is loaded before they are merged.
    CGamePlayerProfileChunk_GameScores& scores = *profile.GameScores;
    ASSERT_TRUE(scores.UpdateChecksum());
    // The buffer was filled before this record was queued, so the load that follows cannot bring
    // map C. It must come from the queue.
    scores.AddPendingRecords(std::vector<SGamePlayerMapScore>{ { .Map = Map("C"), .BestTime = 700 } });
    ASSERT_TRUE(scores.LoadFromBuffer(true));
    scores.MergePendingRecords();
    EXPECT_TRUE(scores.Maps.Find(CMwId("C")));
}

TEST(ProfileStations, SaveTheirLayoutAndReplaceInvalidValues)
{
    using CStations = CGamePlayerProfileChunk_DrovaSphereStations;
    CStations stations;
    stations.AddStation(1, 1, CMwId("T"), {}, 3);
    stations.AddStation(2, 0, {}, {}, 0);
    EXPECT_EQ(stations.GetStations()[0]->Order, 100002);
    EXPECT_EQ(stations.GetStations()[0]->Size, 3u);
    EXPECT_EQ(stations.GetStations()[1]->Order, 100013);
    // Ten increments leave the counter at 6, where it stops.
    for (int i = 0; i < 10; ++i) stations.IncrementStationsCounter();
    EXPECT_EQ(stations.GetStationsCounter(), 6u);
    stations.IsFirstLaunch = false;

    CStations loaded;
    ASSERT_TRUE(Load(loaded, Save(stations)));
    // The reference is kept through all loads below, so loading has to update the existing station
    // instead of replacing it.
    const SGameStationDesc& station = *loaded.GetStations()[0];
    EXPECT_EQ(station.TitleId, CMwId("T"));
    EXPECT_EQ(station.Value, 3u);
    EXPECT_EQ(station.Order, 1) << "far behind means: no place of its own";
    EXPECT_EQ(loaded.GetStationsCounter(), 6u);
    EXPECT_FALSE(loaded.IsFirstLaunch);

    const CLogCapture quiet;
    ASSERT_TRUE(stations.SaveToBuffer());
    // Cuts off the end of the buffer, so that reading begins well and fails late, when a careless
    // load would already have changed the stations.
    stations.Buffer.resize(stations.Buffer.size() - 6);
    EXPECT_FALSE(stations.LoadFromBuffer(false));
    EXPECT_EQ(stations.GetStations()[0]->Order, 100002) << "damage changes nothing";

    // The oldest files hold only the id and the layout of each station: order, offset and size. Numbers of the layout
    // that are out of range are replaced when they are read.
    const struct {
        // Three stored numbers and the three expected after reading. An order of 150 or 0 becomes
        // 1 while -40 stays, an offset of -3 becomes 0 while -2 stays, and a size of 0 becomes 1.
        // The last case uses the smallest s32, which would overflow if it were negated.
        s32 Order, Offset;
        u32 Size;
        s32 ReadOrder, ReadOffset;
        u32 ReadSize;
    } cases[] = {
        { 150, -3, 5, 1, 0, 1 },
        { -40, 2, 3, -40, 2, 3 },
        { 0, -2, 0, 1, -2, 1 },
        { s32(0x80000000), s32(0x80000000), 1, 1, 0, 1 },
    };
    for (const auto& [order, offset, size, readOrder, readOffset, readSize] : cases) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        for (const u32 word : { 0u, 2u, 7u, 1u, 1u, 1u, 1u, u32(order), u32(offset), size }) {
            // DoNat32 takes a pointer through which it could also read, so it needs a copy that
            // can be changed.
            u32 value = word;
            writer.DoNat32(&value);
        }
        loaded.Buffer = std::move(buffer.Bytes);
        ASSERT_TRUE(loaded.LoadFromBuffer(false));
        EXPECT_EQ(station.Order, readOrder);
        EXPECT_EQ(station.Offset, readOffset);
        EXPECT_EQ(station.Size, readSize);
    }
}

TEST(ProfileInterface, ReadsEntryNamesFromOldFiles)
{
    CGamePlayerProfileChunk_GlobalInterfaceSettings settings;
    // The size 0x12 is 18 bytes: the leading number with 4, "a" with 5, an empty name with 4 and
    // "b" with 5. The empty name gives no entry, so "b" is the second of two.
    ASSERT_TRUE(Load(settings, "00 90 17 03  50 49 4B 53  12 00 00 00  01 00 00 00"
                               "01 00 00 00 61  00 00 00 00  01 00 00 00 62  01 DE CA FA"));
    ASSERT_EQ(settings.Entries.size(), 2u);
    EXPECT_EQ(settings.Entries[1].Name, "b");
    // An entry whose name has become empty is likewise gone after saving and loading, and "b"
    // moves to the front.
    settings.Entries[0].Name.clear();
    CGamePlayerProfileChunk_GlobalInterfaceSettings loaded;
    ASSERT_TRUE(Load(loaded, Save(settings)));
    ASSERT_EQ(loaded.Entries.size(), 1u);
    EXPECT_EQ(loaded.Entries[0].Name, "b");
}
