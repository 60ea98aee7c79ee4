/*
 * Tests how a host and its guests go from round to round: which map is played, how maps, skins and
 * other files reach the players, and what logs, tools and title modules get to know. Each SPlayer
 * is a machine with files and a session of its own; Start creates the session's main loop, and
 * Step gives the machine a frame and then resumes that loop. NetRounds steps a host and a guest in
 * turn until a condition holds, while CPlayedNetwork notes each map at the start of its round. The
 * tests of single parts need no rounds: they let sessions host or join directly and run bare
 * frames.
 */
#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "game/application/ctn_app.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/challenge_info.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/players/player_tags.h"
#include "game/profile/profile.h"
#include "game/session/drova_sphere_network.h"
#include "game/session/listener.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/play/chat.h"
#include "game/session/play/input_relay.h"
#include "game/session/rounds/map_content.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/seats.h"
#include "game/session/sending.h"
#include "game/session/server_log.h"
#include "game/session/title_module.h"
#include "game/session/tools/server_settings.h"
#include "tests/fixtures.h"
#include "tests/net_players.h"
#include "tests/tiny_picture.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <random>
#include <set>

namespace {

// A session whose rounds last for 30 frames of the host. After `Rounds` rounds, the host ends the game.
class CPlayedNetwork : public CGameCtnNetwork {
public:
    using CGameCtnNetwork::CGameCtnNetwork;

    // Notes the map before it waits, so that a test sees Played grow at the start of a round and
    // can change something while the round still runs. A guest counts no frames: its round lasts
    // until the server's info names another map or the session no longer plays.
    CMwRoutineOf<ENext> MainLoop_PlayRound() override
    {
        constexpr int kFrames = 30;
        // A copy, because the server info changes while the guest waits for another id.
        const CMwId map = GetCtnServerInfo().MapUid;
        Played.push_back(ToUtf8(MapFile->Map->MapName));
        PlayedFiles.push_back(MapFile->Bytes);
        if (IsHosting) {
            // The loaded map must have the same info object as the entry in the list, not just
            // equal contents.
            EXPECT_EQ(MapFile->Map->MapInfo, Maps->Get()[Maps->GetCurrentServerMap()].Info) << "modes compare them";
            for (int i = 0; i < kFrames; ++i) co_await NextFrame();
        } else
            while (IsPlaying(*this) && GetCtnServerInfo().MapUid == map) co_await NextFrame();
        // The count must match exactly. With Rounds at 1, a host that is started again with one
        // name still in Played would reach 2 and go on, so tests that reuse a host clear the list
        // first.
        co_return IsHosting&& Played.size() == Rounds ? ENext::Leave : ENext::GoOn;
    }

    size_t Rounds = 2;
    std::vector<std::string> Played;
    std::vector<std::vector<u8>> PlayedFiles;
};

// Depends on the session class, so that the tests of title modules can run another session in the
// same way. The using declarations are needed because names from a base class that depends on a
// template parameter are not found by themselves.
template <class Session> struct SPlayerOf : SNetPlayer<Session> {
    using SNetPlayer<Session>::SNetPlayer, SNetPlayer<Session>::Files, SNetPlayer<Session>::Machine,
        SNetPlayer<Session>::Do, SNetPlayer<Session>::Frame;
    // Ends the loop inside Do while the machine still exists. As a mere member, it would be
    // destroyed after this body, outside Do.
    ~SPlayerOf() { Stop(); }

    // The map counts as validated, because a host keeps the former version of a map as long as the
    // new one is not, as ServerKeepsTheOldMapUntilTheNewVersionIsValid checks.
    static CMwNodRef<CGameCtnChallenge> MakeMap(const char* uid, const CFastStringInt& name)
    {
        const CMwNodRef<CGameCtnChallenge> map(new CGameCtnChallenge);
        map->OnCreate();
        map->Identifier = { CMwId::FromUniqueName(uid), CMwId("Vorrit"), CMwId::FromUniqueName("ada") };
        map->MapName = name;
        map->ChallengeParameters->IsValidatedForScriptModes = true;
        return map;
    }
    // Writes the map to the player's disk and returns an entry for the list of maps. Bytes given
    // in `file` are written as they are, so that a test can pass damaged or overlong files;
    // without them, a valid map is made.
    CGameServerMaps::SMap AddMap(const char* uid, const CFastStringInt& name, std::vector<u8> file = {})
    {
        if (file.empty()) file = SaveFile(*MakeMap(uid, name));
        const std::string path = "Maps/" + std::string(uid) + ".Map.Kvz";
        Files.Disk.Write("user/" + path, { reinterpret_cast<const char*>(file.data()), file.size() });
        CSystemFid* const fid = Files->GetUserFolder()->GetFidByPath(u"Maps\\" + WidenLatin1(uid) + u".Map.Kvz");
        const CMwNodRef<CGameCtnChallengeInfo> info(new CGameCtnChallengeInfo);
        info->ReadFromFid(*fid);
        // Set after reading, so that the info has the wanted id even if the file is too damaged to
        // yield one.
        info->MapIdent.Id = CMwId::FromUniqueName(uid);
        info->SetFid(fid);
        Do([&] { MapInfoCache().AddToCache(*info); });
        return { info };
    }
    // The list has to be filled before the loop starts, since the host takes its first map from
    // there.
    void StartHosting(std::vector<CGameServerMaps::SMap> maps)
    {
        Do([&] { Machine->Maps->Set(std::move(maps)); });
        Start({ .Kind = SGameServerRequest::Start });
    }
    // Raises IsPlaying at once, because StepUntil looks at its condition before the first step. If
    // the value from a former game stayed false, a wait for the end of the new game would succeed
    // immediately.
    void Start(SGameServerRequest command)
    {
        Do([&] {
            IsPlaying = true;
            Machine->Command = command;
            m_Loop = Machine->MainLoop();
        });
    }
    // A player whose loop has ended can still be stepped, which StepUntil does while the other one
    // goes on. The machine then just gets its frames.
    void Step()
    {
        Frame();
        Do([&] { IsPlaying = m_Loop.Resume(); });
    }
    // Destroys the loop wherever it is suspended, as when a player leaves in the middle of
    // something. IsPlaying keeps its last value, so it does not tell that the loop was stopped.
    void Stop()
    {
        Do([&] { m_Loop = {}; });
    }
    std::string ReadServerLogs() const // of all days, each under the name of its file
    {
        using CFiles = std::filesystem::directory_iterator;
        const std::filesystem::path folder = Files.Disk.Host / "user/Logs";
        // directory_iterator throws if the folder does not exist, and a player without a log may
        // have none.
        if (!std::filesystem::exists(folder)) return "";
        std::string text;
        // The iterator gives files in no fixed order. The set sorts them by path, and the test of
        // the logs relies on the earlier day coming first.
        for (const auto& file : std::set<std::filesystem::directory_entry>(CFiles(folder), CFiles())) {
            const std::string name = file.path().filename().string();
            text += name + '\n' + Files.Disk.Read("user/Logs/" + name);
        }
        return text;
    }

    // Whether the loop still runs, as of the last Step. This is not the function IsPlaying, which
    // asks a session.
    bool IsPlaying = true;

private:
    CMwRoutine m_Loop;
};
using SPlayer = SPlayerOf<CPlayedNetwork>;

// A host and a guest, for tests that run through whole rounds.
struct NetRounds : testing::Test {
    // Steps the host and then the guest, up to 3000 times, and checks the condition before each
    // pass. The limit turns a game that hangs into a failed test. A false result is not reported
    // here; callers assert it where it matters.
    template <class F> bool StepUntil(F isTrue)
    {
        for (int i = 0; i < 3000; ++i) {
            if (isTrue()) return true;
            for (SPlayer* player : { &Host, &Guest }) player->Step();
        }
        return false;
    }
    // Starts the guest once the host is in a game, not in the menus, as the guest needs the
    // address of the running server. A failed ASSERT leaves just this function, and the test
    // itself goes on.
    void Join()
    {
        Host.Step(), Host.Step();
        ASSERT_TRUE(StepUntil([&] { return IsServerStateIn(*Host.Machine, kNetAnyGame & ~kNetMenus); }));
        Guest.Start({ .Server = SockAddrToString(Host.Machine->Server->Info->LocalTcp) });
    }

    // Stands before the players, so that it is destroyed after them and still captures what they
    // log at their end.
    CLogCapture Log;
    SPlayer Host{ "host", 2 }, Guest{ "ada", 3 };
};

} // namespace

TEST_F(NetRounds, EverybodyPlaysTheSameMapsOneAfterTheOther)
{
    // The second name has a line end and format marks: the former must not reach the players,
    // while the latter must stay as they are.
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First"),
                        Host.AddMap("SecondMapOfThisServer000002", u"Second\n[$<host$>] Hi") });
    Join();
    ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying && !Guest.IsPlaying; })) << Log.Text;
    // the line end in the map's name becomes a space
    const std::vector<std::string> expected = { "First", "Second [$<host$>] Hi" };
    EXPECT_EQ(Host.Machine->Played, expected);
    EXPECT_EQ(Guest.Machine->Played, expected);
    // Names could agree while the files differ, so the bytes are compared as well.
    EXPECT_TRUE(Guest.Machine->PlayedFiles == Host.Machine->PlayedFiles);
    // The guest must know each played file by the SHA-256 of the host's bytes, and must have it
    // among its cached files.
    for (const std::vector<u8>& file : Host.Machine->PlayedFiles) {
        const CSystemPackDesc* const kept = Guest.Packs->FindPackDescByChecksum(
            ComputeSha256({ reinterpret_cast<const char*>(file.data()), file.size() }));
        ASSERT_TRUE(kept && kept->GetFid());
        EXPECT_TRUE(Guest.Packs->IsInCacheFolder(*kept) || kept->GetFid()->Folder == Guest.Machine->CacheFolder.Get());
    }
}

// The next map is the same again, and files of next maps are fetched while a round runs.
TEST_F(NetRounds, GuestsFetchTheOnlyMapOnce)
{
    // With these waiting times at zero, a needless second transfer has the best chance to show
    // itself within the nine rounds.
    g_NetTransferParams.ConnectJitter = g_NetTransferParams.ActivationDelay = 0;
    g_NetTransferParams.SourceSettleTime = g_NetTransferParams.UploadSettleTime = 0;
    Host.Machine->Rounds = 9;
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First") });
    Join();
    ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying && !Guest.IsPlaying; })) << Log.Text;
    // The parameters are global, and later tests in the same process expect the defaults.
    g_NetTransferParams = {};
    // Looks through the folder before its files are counted. One map played nine times must leave
    // one file.
    Guest.Machine->CacheFolder->Browse(false);
    EXPECT_EQ(Guest.Machine->CacheFolder->Leaves.size(), 1u);
}

// The owner of a server reads the next day what has happened. Players who only join keep no log.
TEST_F(NetRounds, ServerKeepsALogForEachDay)
{
    const char* const former = getenv("TZ");
    // A copy of the text, because setenv may overwrite the memory that getenv has returned.
    const std::string zone = former ? former : "";
    const auto setDay = [](const char* day) { // by a time zone
        setenv("TZ", day, 1);
        // Makes the C library take over the new zone; not every function for local time reads TZ
        // by itself.
        tzset();
    };
    setDay("TODAY0");
    Host.Machine->Rounds = 1;
    // Plays one game with a single round and changes the day in the middle of it. The second game
    // thus starts in the first day's file, and its chat line must go to a new file.
    const auto play = [&](const char* day, const char16_t* words) {
        Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First") });
        Join();
        ASSERT_TRUE(StepUntil([&] { return !Guest.Machine->Played.empty(); })) << Log.Text;
        setDay(day);
        Guest.Do([&] { SendChatMessage(*Guest.Machine, { .Text = words }); });
        ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying && !Guest.IsPlaying; })) << Log.Text;
        // Empties both lists for the next game: the host ends when its list has exactly one entry,
        // and the wait above needs an empty list of the guest.
        Host.Machine->Played.clear(), Guest.Machine->Played.clear();
    };
    play("TODAY0", u"hello");
    // In a POSIX zone, the offset is what is added to local time to get UTC. So -24 puts the local
    // time 24 hours ahead: the same hour, but the next date.
    play("TOMORROW-24", u"again");
    former ? setenv("TZ", zone.c_str(), 1) : unsetenv("TZ");
    tzset();
    const std::string log = Host.ReadServerLogs();
    size_t at = 0;
    // Each search starts where the former text was found, so the order counts, while other lines
    // may lie between. The second "Server_" can only be the name of the second day's file, as
    // ReadServerLogs puts each name before the text.
    for (const char* line : { "Server_", "Server started", "Loading map First", "[ada (ada)] joined",
                              "<chat> [ada (ada)] hello", "[ada (ada)] left", "Server stopped", "Server started",
                              "Server_", "<chat> [ada (ada)] again", "Server stopped" }) {
        at = log.find(line, at);
        ASSERT_NE(at, log.npos) << line << " is missing in " << log;
    }
    EXPECT_EQ(Guest.ReadServerLogs(), "");

    // Puts another file in the place of the open log. A handle to the removed file would still
    // take the line on POSIX systems, but nobody could read it there. The line must turn up in the
    // file that now has the name.
    Host.Do([&] {
        OpenServerLog(*Host.Machine);
        const std::filesystem::path path = HostPath(*Host.Machine->ServerLog->GetFileName());
        std::filesystem::remove(path);
        Host.Files.Disk.Write("user/Logs/" + path.filename().string(), "Line of another server\n");
        LogServerLine(*Host.Machine, "Shared", "");
    });
    EXPECT_NE(Host.ReadServerLogs().find("Shared"), std::string::npos);

    const CMwNodRef<CGameCtnApp> game = new CGameCtnApp;
    // With this option, even an explicit call to open the log must leave no file.
    game->CommandLine.Options = { { "/nologs", u"" } };
    Guest.Machine->App = game.Get();
    Guest.Do([&] { OpenServerLog(*Guest.Machine); });
    // The game object belongs to this test, while the guest belongs to the fixture and is
    // destroyed later.
    Guest.Machine->App = nullptr;
    EXPECT_EQ(Guest.ReadServerLogs(), "");
}

TEST_F(NetRounds, PlayersReceiveChangedServerSettings)
{
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First"),
                        Host.AddMap("SecondMapOfThisServer000002", u"Second") });
    Join();
    // The settings change while the first round runs, and the guest must know both when its second
    // round begins. Apply returns an error text, which is empty on success.
    ASSERT_TRUE(StepUntil([&] { return Guest.Machine->Played.size() == 1; })) << Log.Text;
    Host.Do([&] {
        EXPECT_EQ(FindServerOption("SetMaxPlayers")->Apply(*Host.Machine, 9), "");
        EXPECT_EQ(FindServerOption("SetServerName")->Apply(*Host.Machine, u"Hall"), "");
    });
    ASSERT_TRUE(StepUntil([&] { return Guest.Machine->Played.size() == 2; })) << Log.Text;
    EXPECT_EQ(Guest.Machine->GetCtnServerInfo().Places.MaxPlayers, 9u);
    EXPECT_EQ(Guest.Machine->GetCtnServerInfo().ServerName, u"Hall");
    EXPECT_TRUE(StepUntil([&] { return !Host.IsPlaying && !Guest.IsPlaying; }));
}

// A newer version of a map, which has an id of its own, replaces the file of the server's next map.
TEST_F(NetRounds, MapsAreReplacedWhileTheServerRuns)
{
    const char* const second = "SecondMapOfThisServer000002";
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First"), Host.AddMap(second, u"Second") });
    // The file is replaced during the first round, before the second map is played. The list still
    // has the info of the former file, with the former id.
    ASSERT_TRUE(StepUntil([&] { return Host.Machine->Played.size() == 1; })) << Log.Text;
    const std::vector<u8> next = SaveFile(*SPlayer::MakeMap("SecondMapInItsNextVersion01", u"Newer"));
    Host.Files.Disk.Write("user/Maps/" + std::string(second) + ".Map.Kvz",
                          { reinterpret_cast<const char*>(next.data()), next.size() });
    ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying; })) << Log.Text;
    // The name comes from the map that was loaded, so "Newer" shows that the host has read the new
    // file.
    EXPECT_EQ(Host.Machine->Played, (std::vector<std::string>{ "First", "Newer" })) << Log.Text;
}

// The guest has files with the ids of the host's maps: one map differs by a letter, and the other file is damaged.
TEST_F(NetRounds, GuestPlaysTheServersMapNotItsOwnFile)
{
    const char *const first = "FirstMapOfThisServer0000001", *const second = "SecondMapOfThisServer000002";
    Host.StartHosting({ Host.AddMap(first, u"First"), Host.AddMap(second, u"Second") });
    // "Firsu" is as long as "First" and has the same id, so only the content can tell the two maps
    // apart.
    Guest.AddMap(first, u"Firsu");
    Guest.AddMap(second, u"Second", { 'K', 'v', 'z', 1, 2, 3 });
    Join();
    ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying && !Guest.IsPlaying; })) << Log.Text;
    EXPECT_EQ(Guest.Machine->Played, (std::vector<std::string>{ "First", "Second" })) << Log.Text;
    // The same names do not prove that the guest has used the host's files, but the same bytes do.
    EXPECT_TRUE(Guest.Machine->PlayedFiles == Host.Machine->PlayedFiles);
}

// A player who cannot join a game, or whose game ends, is told why.
TEST_F(NetRounds, PlayersAreToldWhyTheyCannotPlay)
{
    // Far more rounds than the test takes, so that the host does not end the game by itself before
    // the last case.
    Host.Machine->Rounds = 1000;
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First") });
    Host.Step(), Host.Step();
    ASSERT_TRUE(StepUntil([&] { return IsServerStateIn(*Host.Machine, kNetAnyGame & ~kNetMenus); }));
    // The first two players are refused while they join. The limit of 1 is already used up by the
    // host, who counts as a player. The third one gets in and loses the game during a round.
    const struct {
        const char *Password, *Reason;
        u32 MaxPlayers;
    } cases[] = { { "wrong", "Incorrect password.", 8 },
                  { "secret", "There are too many players.", 1 },
                  { "secret", "The match was interrupted", 8 } };
    for (const auto& [password, reason, players] : cases) {
        SCOPED_TRACE(reason);
        Host.Frame(1000); // after a wrong password, the host takes none from the same address for a second
        Host.Machine->ServerInfo->SetPlayerPassword("secret");
        Host.Do([&] { EXPECT_EQ(FindServerOption("SetMaxPlayers")->Apply(*Host.Machine, s32(players)), ""); });
        // Waits until the server info has the new limit, so that the guest is not judged by that
        // of the former case.
        ASSERT_TRUE(StepUntil([&] { return Host.Machine->GetCtnServerInfo().Places.MaxPlayers == players; }));
        // Otherwise, the reason of an earlier case could be found again.
        Log.Text.clear();
        Guest.Start({ .Server = SockAddrToString(Host.Machine->Server->Info->LocalTcp),
                      .Password = password,
                      .SkipsRoleQuestion = true });
        // Both outcomes are fine here, so the result is not asserted: a refused guest stops, and
        // an admitted one starts a round.
        StepUntil([&] { return !Guest.IsPlaying || !Guest.Machine->Played.empty(); });
        if (!Guest.Machine->Played.empty()) Host.Stop(); // ends the game in the middle of a round
        // After Stop, the host has no loop left to resume, so it gets bare frames, in which its
        // network still runs. A guest who was refused has stopped already and skips this.
        for (int i = 0; i < 2000 && Guest.IsPlaying; ++i) {
            Host.Frame();
            Guest.Step();
        }
        EXPECT_FALSE(Guest.IsPlaying);
        EXPECT_NE(Log.Text.find(reason), Log.Text.npos) << Log.Text;
        // Just the host itself is left: neither a refused guest nor one who has lost the game may
        // keep an entry.
        EXPECT_EQ(Host.Machine->PlayerInfos.size(), 1u);
    }
}

// Modes keep points for all players in the host's profile. The profile is saved at the end of each round, because
// programs may end at any moment.
TEST_F(NetRounds, ProfileIsSavedAfterEachRound)
{
    // Counts the calls instead of writing a profile. The new count is at least 1, so the result
    // also reports success.
    struct CSavingGame : CGameCtnApp {
        bool SaveCurrentProfile() override { return ++SaveCount; }
        int SaveCount = 0;
    };
    const CMwNodRef<CSavingGame> game = new CSavingGame;
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    profile->BindTitle("Racing");
    Host.Machine.Game.Profile = profile.Get();
    // No round is played here. OnRoundEnded is called directly, so the map that a round would have
    // loaded is set by hand.
    Host.Machine->MapFile->Map = Host.MakeMap("Bay", u"Bay");
    Host.Machine->App = game.Get();
    Host.Do([&] { Host.Machine->OnRoundEnded(); });
    Host.Machine->App = nullptr;
    EXPECT_EQ(game->SaveCount, 1);
}

// The expected numbers are fixed, so that a changed calculation is noticed. The same file gives
// two values for two ids, as the id takes part in the check; one id has 27 characters like those
// of the other maps here, and the other has 3.
TEST(NetMaps, ComputeMapCheckReturnsKnownValues)
{
    const std::vector<u8> file = { 'a', 'b', 'c' };
    EXPECT_EQ(ComputeMapCheck(file, "0123456789ABCDEFGHIJKLMNOPQ"), 0x9D2C4527u);
    EXPECT_EQ(ComputeMapCheck(file, "abc"), 0xAA1049B9u);
}

// The server tries only one map in each frame. When all maps have failed, the host is told why.
TEST_F(NetRounds, DamagedMapsAreLeftOut)
{
    const std::vector<u8> damaged = { 'K', 'v', 'z', 1, 2, 3 };
    const auto bad = [&](const char* uid) { return Host.AddMap(uid, u"Bad", damaged); };
    // Counts the error lines in the host's log, as the session offers no number of failed maps.
    const auto countAttempts = [&] {
        const std::string log = Host.ReadServerLogs();
        int count = 0;
        for (size_t at = 0; (at = log.find("ERROR: Load failed", at)) != log.npos; ++at) ++count;
        return count;
    };
    Host.StartHosting({ bad("A"), bad("B"), bad("C") });
    std::vector<int> attempts; // how often a map was tried so far, noted after each frame with a new attempt
    for (int i = 0; i < 1000 && Host.IsPlaying; ++i) {
        const int before = countAttempts();
        Host.Step();
        if (countAttempts() != before) attempts.push_back(countAttempts());
    }
    // Each frame with an attempt adds the total so far. Had the host tried two maps in its first
    // such frame, the list would begin with 2.
    EXPECT_EQ(attempts, (std::vector<int>{ 1, 2, 3 }));
    EXPECT_NE(Log.Text.find("Could not load map!\nFile corrupted?"), Log.Text.npos) << Log.Text;
    EXPECT_TRUE(Host.Machine->Played.empty());

    // The host has to skip the damaged first map to reach the good one. The loop below stops when
    // the first round starts, so one failure has been told in the chat by then.
    Host.StartHosting({ bad("A"), Host.AddMap("GoodMapOfThisServer00000001", u"Good"), bad("C") });
    for (int i = 0; i < 1000 && Host.Machine->Played.empty(); ++i) Host.Step();
    EXPECT_EQ(Host.Machine->Played, std::vector<std::string>{ "Good" });
    ASSERT_EQ(Host.Machine->Chat.Texts.size(), 1u);
    // The line end in the message has become a space, so that it takes a single line of the chat.
    EXPECT_EQ(ToUtf8(Host.Machine->Chat.Texts[0]), "$<A$>: Could not load map! File corrupted?");
}

// The host saves a new version of the only map, validates it later, and copies it for longer than a round takes. The
// former version is played until the new one is whole and validated.
TEST_F(NetRounds, ServerKeepsTheOldMapUntilTheNewVersionIsValid)
{
    const char* const uid = "OnlyMapOfThisServer00000001";
    Host.Machine->Rounds = 4;
    Host.StartHosting({ Host.AddMap(uid, u"Only") });
    // Writes the first 1/part of the new version over the map's file: 1 writes all of it, and 2
    // leaves a file that breaks off halfway, like a copy that is still under way.
    const auto copy = [&](size_t part, bool isValidated) {
        const CMwNodRef<CGameCtnChallenge> map = SPlayer::MakeMap("OnlyMapInItsNextVersion0001", u"Newer");
        map->ChallengeParameters->IsValidatedForScriptModes = isValidated;
        const std::vector<u8> next = SaveFile(*map);
        Host.Files.Disk.Write("user/Maps/" + std::string(uid) + ".Map.Kvz",
                              { reinterpret_cast<const char*>(next.data()), next.size() / part });
    };
    // Each copy is made during a round and decides about the next one. In round 1 comes a whole
    // file that is not validated, in round 2 half of a validated one, and in round 3 the whole of
    // it. So rounds 2 and 3 keep the old map, and round 4 has the new one.
    ASSERT_TRUE(StepUntil([&] { return Host.Machine->Played.size() == 1; })) << Log.Text;
    copy(1, false);
    // Also stops waiting if the host has given up, so that the comparison at the end can show
    // which rounds were played.
    ASSERT_TRUE(StepUntil([&] { return Host.Machine->Played.size() == 2 || !Host.IsPlaying; })) << Log.Text;
    copy(2, true);
    ASSERT_TRUE(StepUntil([&] { return Host.Machine->Played.size() == 3 || !Host.IsPlaying; })) << Log.Text;
    copy(1, true);
    ASSERT_TRUE(StepUntil([&] { return !Host.IsPlaying; })) << Log.Text;
    EXPECT_EQ(Host.Machine->Played, (std::vector<std::string>{ "Only", "Only", "Only", "Newer" })) << Log.Text;
}

TEST_F(NetRounds, MapsAboveTheSizeLimitAreRefused)
{
    // The limit itself is still allowed; one byte more is refused.
    for (const u32 size : { CGameCtnNetForm::kMaxMapFile, CGameCtnNetForm::kMaxMapFile + 1 }) {
        std::vector<u8> file = SaveFile(*Host.MakeMap("LongMapOfThisServer00000001", u"Long"));
        file.resize(size); // adds zeros behind the map, which are ignored when it is read
        const auto map = Host.AddMap("LongMapOfThisServer00000001", u"Long", file);
        Host.Do([&] {
            Host.Machine->Maps->Set({ map });
            // TakeNext gives nothing if the only map of the list is too long.
            EXPECT_EQ(bool(Host.Machine->Maps->TakeNext()), size == CGameCtnNetForm::kMaxMapFile);
            const SGameMapFile read = ReadMapFile(map.Info->GetFid(), CGameCtnNetForm::kMaxMapFile);
            EXPECT_EQ(ToUtf8(read.Error), size == CGameCtnNetForm::kMaxMapFile ? "" : "Map size exceeds the limit.");
        });
    }
}

// Players can leave at any moment while they join. If the host ends the game meanwhile, it ends for them, too.
TEST_F(NetRounds, GuestCanAbortJoiningAndStopsWhenTheHostStops)
{
    Host.StartHosting({ Host.AddMap("FirstMapOfThisServer0000001", u"First") });
    Join();
    // Nine attempts, after 0, 23, 46 and so on up to 184 frames, so that joining is broken off at
    // different stages. With 0, the guest leaves before its first step.
    for (int frames = 0; frames < 200; frames += 23) {
        SCOPED_TRACE(frames);
        Guest.Start({ .Server = SockAddrToString(Host.Machine->Server->Info->LocalTcp) });
        for (int i = 0; i < frames; ++i) {
            Host.Step();
            Guest.Step();
        }
        Guest.Stop();
    }
    Guest.Start({ .Server = SockAddrToString(Host.Machine->Server->Info->LocalTcp) });
    // Asks the session whether it is in a game. Guest.IsPlaying would be true from the start, as
    // it tells that the loop runs.
    StepUntil([&] { return IsPlaying(*Guest.Machine); });
    Host.Stop();
    for (int i = 0; i < 2000 && Guest.IsPlaying; ++i) {
        // The host's loop is gone; its frames alone must be enough for the guest to learn of the
        // end.
        Host.Frame();
        Guest.Step();
    }
    EXPECT_FALSE(Guest.IsPlaying);
}

// Players come and go, and the maps change, all at random. The skins for the present map always have the highest
// priority for downloads, and those for the next map come after them.
TEST(NetContent, SkinsForTheCurrentMapHaveTheHighestPriority)
{
    SGameSkinRef::s_RecoverSignedChecksum = nullptr;
    SPlayer host("host", 2);
    host.Machine.Host(250, 4);
    // The fixed seed gives the same steps in each run, so that a failure can be repeated. The
    // remainder in `draw` serves this too: the standard distributions may give other numbers with
    // another library.
    std::mt19937 random(1);
    const auto draw = [&](u32 end) { return u32(random() % end); };
    const auto identify = [](u32 number) {
        return SGameCtnIdentifier{ CMwId("Car" + std::to_string(number)), kVehiclesCollection, kMakerId };
    };
    // Skins are mere numbers below 20. With up to 60 players, many share a skin, which must then
    // get the highest priority that one of them needs.
    const auto checksumOf = [](u32 number) { return ComputeSha256("skin" + std::to_string(number)); };
    const auto makeMap = [&](u32 vehicle) {
        const CMwNodRef<CGameCtnChallenge> map = SPlayer::MakeMap("AnyMapOfThisServer000000001", u"Any");
        map->VehicleIdentifier = identify(vehicle);
        return map;
    };
    std::vector<CMwNodRef<CGamePlayerInfo>> players;
    // The vehicle of the present map, then that of the next one.
    std::array<u32, 2> vehicles = {};
    host.Do([&] {
        CGameCtnNetwork& session = *host.Machine;
        for (u32 step = 0; step < 1000; ++step) {
            // About half of the steps add a player, four in ten remove one, and the rest change
            // both maps. The cases also fall through: with 60 players, a 3 removes one, and
            // without players, a 7 changes the maps.
            const u32 action = draw(10);
            if (action < 5 && players.size() < 60) {
                const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
                player->SetLogin("p" + std::to_string(step));
                player->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
                // Each player has a skin for each of the three vehicles, so any pair of maps needs
                // something from everybody.
                for (u32 vehicle = 0; vehicle < 3; ++vehicle) {
                    const u32 skin = draw(20);
                    player->Skins.push_back({ identify(vehicle),
                                              { .Name = u"Skins\\" + Widen(std::to_string(skin)) + u".zip",
                                                .Checksum = checksumOf(skin) } });
                }
                players.push_back(player);
                session.PlayerInfos.push_back(player.Get());
                session.AdmitPlayer(*player);
            } else if (action < 9 && !players.empty()) {
                const u32 place = draw(u32(players.size()));
                // Comes before the erase, which drops the test's own reference to the player.
                RemovePlayer(session, *players[place]);
                players.erase(players.begin() + place);
            } else {
                vehicles = { draw(3), draw(3) };
                session.MapFile->Map = makeMap(vehicles[0]);
                // Each next map gets a file name of its own, so that nothing known about an
                // earlier file can be mistaken for it.
                const auto next =
                    host.AddMap(("Next" + std::to_string(step)).c_str(), u"Next", SaveFile(*makeMap(vehicles[1])));
                session.Maps->Set({ next });
                session.MapNeeds->AnnounceNeeds(false);
            }
            session.MapNeeds->UpdateDownloads();
            std::map<u32, u32> needed; // the priority that each skin should have
            // Works out the priorities independently of the session. The next map comes first with
            // 100, unless another player's present vehicle has set the skin to 0, which the
            // minimum keeps. The present map then sets 0 in any case.
            for (const auto& player : players)
                for (const u32 place : { 1u, 0u }) {
                    const s32 index = player->FindSkinIndex(identify(vehicles[place]));
                    for (u32 skin = 0; skin < 20 && index >= 0; ++skin)
                        if (player->Skins[index].Skin.Checksum == checksumOf(skin))
                            needed[skin] = place == 0 ? 0 : std::min(needed.contains(skin) ? needed[skin] : 100, 100u);
                }
            for (u32 skin = 0; skin < 20; ++skin) {
                const CSystemPackDesc* const pack = host.Packs->FindPackDescByChecksum(checksumOf(skin));
                const CNetFileTransferDownload* const download =
                    pack ? session.FileTransfer->FindDownload(*pack) : nullptr;
                // 200 stands for skins that neither map needs. Such a skin may have no download at
                // all, but a needed one must have one.
                const u32 expected = needed.contains(skin) ? needed[skin] : 200;
                // Rounds down to hundreds, so 137 counts as 100: the order within one hundred is
                // left to the session.
                if (download)
                    ASSERT_EQ(download->PriorityLevel / 100 * 100, expected) << step << ' ' << skin;
                else
                    ASSERT_EQ(expected, 200u) << step << ' ' << skin;
            }
        }
        // Takes the made-up players, who have no connection, out of the session before it is torn
        // down.
        session.PlayerInfos.resize(1);
    });
}

// Skins reach all players while they play, without any action of theirs.
TEST(NetContent, SkinsReachEverybody)
{
    g_NetTransferParams.ConnectJitter = g_NetTransferParams.ActivationDelay = 0;
    g_NetTransferParams.SourceSettleTime = g_NetTransferParams.UploadSettleTime = 100;
    static const SGameCtnIdentifier s_Car{ CMwId("Car"), kVehiclesCollection, kMakerId };
    {
        // The players live in an inner block, so that they are gone before the transfer parameters
        // are reset.
        SPlayer host("host", 2), ada("ada", 3), bob("bob", 4);
        g_PlayerServices.GetVehiclesOfThisAndNextMap = [&] { return ada.Machine->MapNeeds->GetVehicles(); };
        const std::string content(5000, 'x');
        const SSha256 checksum = ComputeSha256(content);
        // Ada alone has the file at first. Bob can get it only if the session passes it on.
        ada.Files.Disk.Write("user/Skins/a.zip", content);
        ada.Packs->GetPackDescForFid(*ada.Files->GetFidByPath(u":user:\\Skins\\a.zip"));
        // Ada has played many titles before, so that not all of her skins fit into her record.
        auto& skins = static_cast<CGamePlayerInfo&>(*ada.Machine->LocalPlayer).Skins;
        for (int i = 0; i < 40; ++i)
            skins.push_back(
                { { CMwId("Car" + std::to_string(i)), kVehiclesCollection, kMakerId }, { .Name = u"Skins\\b.zip" } });
        // Stands last, behind 40 other skins. If the record were simply filled from the front,
        // this one would be lost, so it must be chosen by the vehicle of the map.
        skins.push_back({ s_Car, { .Name = u"Skins\\a.zip", .Checksum = checksum } });
        host.Do([&] {
            host.Machine->MapFile->Map = SPlayer::MakeMap("AnyMapOfThisServer000000001", u"Any");
            host.Machine->MapFile->Map->VehicleIdentifier = s_Car;
        });
        host.Machine.Host();
        host.Do([&] { host.Machine->MapNeeds->AnnounceNeeds(false); });
        // A known checksum is not enough, as a pack is described before its file is there. It has
        // to be ready.
        const auto has = [&](SPlayer& player) {
            const CSystemPackDesc* const pack = player.Packs->FindPackDescByChecksum(checksum);
            return pack && pack->IsReady();
        };
        for (SPlayer* player : { &ada, &bob }) player->Do([&] { player->Machine.Join(host.Machine); });
        // Runs until both others have the skin, for at most 10000 frames of 20 ms, which is 200
        // seconds of the machines' time.
        for (int i = 0; i < 10000 && !(has(host) && has(bob)); ++i) {
            for (SPlayer* player : { &host, &ada, &bob }) player->Frame(20);
            // From here on, both guests are in a round, so the rest of the transfer has to work
            // during play.
            if (i == 20)
                for (SPlayer* player : { &ada, &bob })
                    player->Do([&] { SetGameState(*player->Machine, kNetRoundStart, true); });
        }
        EXPECT_TRUE(has(host));
        EXPECT_TRUE(has(bob));
        // The hook refers to `ada`, so it is removed before she goes out of scope.
        g_PlayerServices = {};
    }
    g_NetTransferParams = {};
}

// Guests cannot tell the others which file belongs to a decoration. Otherwise, a guest could put any file into the
// caches of all players.
TEST(NetContent, HostIgnoresDecorationChecksumsFromGuests)
{
    SPlayer host("host", 2), eve("eve", 3);
    const SSha256 checksum = ComputeSha256("a film");
    const CMwNodRef<CGameCtnChallenge> next = SPlayer::MakeMap("NextMapOfThisServer00000001", u"Next");
    next->DecorationIdentifier = { CMwId("Day"), CMwId("Vorrit"), kMakerId };
    host.Machine.Host();
    eve.Do([&] { eve.Machine.Join(host.Machine); });
    // Gives messages time to arrive and be handled before the next step of the test.
    const auto run = [&] {
        for (int i = 0; i < 50; ++i)
            for (SPlayer* player : { &host, &eve }) player->Frame();
    };
    run();
    host.Do([&] {
        // The decoration belongs to a map that the host really has next, so that the guest's form
        // names nothing unknown.
        host.Machine->Maps->Set({ host.AddMap("NextMapOfThisServer00000001", u"Next", SaveFile(*next)) });
        host.Machine->MapNeeds->AnnounceNeeds(false);
    });
    run();
    eve.Do([&] {
        CGameCtnNetForm form(CGameCtnNetForm::DecorationChecksum);
        // Both ids are correct. What speaks against the form is just that a guest has sent it.
        form.Payload.Write(next->Identifier.Id, next->DecorationIdentifier.Id, checksum);
        SendGameFormToServer(*eve.Machine, form);
    });
    run();
    // Both are still in the game, so the check below does not succeed merely because the
    // connection was lost.
    EXPECT_EQ(host.Machine.ListPlayers().size(), 2u);
    EXPECT_FALSE(host.Packs->FindPackDescByChecksum(checksum)) << "the guest would fetch it";
}

// A player's tags are shown as soon as the host has the file with them. If the host also has the key that checks their
// signature, tags with a wrong signature are not shown. When the player leaves, the host keeps only the record.
TEST(NetContent, PlayerTagsAppearWhenTheirFileArrives)
{
    const std::string tags = "<tags><login>ada</login><tag><name>first</name><type>7</type><deliverer>Bob</deliverer>"
                             "<image>a.tga</image></tag></tags>";
    // Without a key, the host cannot check the signature and shows the tags. The second pass gives
    // it a key, and the same file must then be refused.
    for (const bool isForged : { false, true }) {
        SPlayer host("host", 2);
        const std::string file = ZipOf({ { "Tags.xml", tags }, { "a.tga", TinyPicture() } }, false);
        const CMwNodRef<CGamePlayerInfo> ada(new CGamePlayerInfo);
        ada->SetLogin("ada");
        host.Machine.Enable();
        host.Do([&] {
            if (isForged) { // with this key, the host can see that nobody has signed the tags
                CRsaKey key;
                ASSERT_TRUE(key.Generate(1024));
                host.Machine->MasterServer = new CGameMasterServer;
                host.Machine->MasterServer->AddKey(std::move(key), 0xFFFFFFFF, 7);
                ada->TagsSignatureIndex = 7;
            }
            ada->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
            AddNetPlayer(*host.Machine, ada.Get(), 7);
            // Describes the file by its checksum and name while it is not there yet, so no tags
            // may appear in the next frame.
            ada->SetTagsPack(host.Packs->GetOrCreatePackDesc(ComputeSha256(file), u"tags\\ada.tags.zip"));
        });
        host.Frame();
        EXPECT_TRUE(ada->GetTags().empty());
        host.Files.Disk.Write("user/ada.tags.zip", file);
        // Plays the arrival of the file. The tags are read in the frame after it, not in this
        // call.
        host.Do([&] { ada->GetTagsPack()->SetFid(host.Files->GetFidByPath(u":user:\\ada.tags.zip")); });
        host.Frame();
        EXPECT_EQ(ada->GetTags().size(), isForged ? 0u : 1u);
        host.Do([&] {
            // The avatar refers to the same pack, so that the test also sees whether the leaving
            // player's picture lets go of the file.
            ada->Avatar = CGameAvatar::CreateFromPack(ada->GetTagsPack());
            RemovePlayer(*host.Machine, *ada);
        });
        // The test's own reference keeps the record alive after the player was removed.
        EXPECT_TRUE(ada->GetTags().empty() && !ada->Avatar->GetPack());
    }
}

// Skins that do not fit into one message are left out. A list of files that does not fit is sent in several messages.
TEST(NetContent, LongFileListsAreSplitIntoSeveralMessages)
{
    constexpr u32 kSigns = 2000;
    SPlayer host("host", 2), guest("ada", 3);
    host.Machine.Host(250, 4);
    guest.Machine.Join(host.Machine);
    for (int i = 0; i < 20; ++i) host.Frame(), guest.Frame();
    const SGameCtnIdentifier car{ CMwId("Car"), kVehiclesCollection, kMakerId };
    host.Do([&] {
        CGameCtnNetwork& session = *host.Machine;
        const CMwNodRef<CGameCtnChallenge> map = SPlayer::MakeMap("AnyMapOfThisServer000000001", u"Any");
        map->VehicleIdentifier = car;
        session.MapFile->Map = map;
        // The signs share a name but have 2000 different checksums. At 32 bytes each, these alone
        // take 64,000 bytes.
        for (u32 i = 0; i < kSigns; ++i) {
            const CMwNodRef<CGameCtnBlock>& block = map->Blocks.emplace_back(new CGameCtnBlock);
            block->Skin = new CGameCtnBlockSkin;
            block->Skin->PackDesc =
                host.Packs->GetOrCreatePackDesc(ComputeSha256(std::to_string(i)), u"Skins\\Sign.tga");
        }
        // 220 players, each with a skin whose name has more than 500 characters: over 110,000
        // characters in all, besides the signs.
        for (u32 id = 30; id < 250; ++id) {
            const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
            player->SetLogin("p" + std::to_string(id));
            player->SetPlayerId(u8(id));
            const CFastStringInt name = CFastStringInt(500, u'x') + Widen(std::to_string(id));
            player->Skins.push_back({ car, { .Name = name, .Checksum = ComputeSha256(std::to_string(id)) } });
            session.PlayerInfos.push_back(player.Get());
        }
        session.MapNeeds->AnnounceNeeds(false);
        // The made-up players are needed just for the announcement. The host and the guest, who
        // joined before them, stay.
        session.PlayerInfos.resize(2);
    });
    for (int i = 0; i < 20; ++i) host.Frame(), guest.Frame();
    guest.Do([&] {
        // The vehicle must arrive although the skins did not fit.
        EXPECT_EQ(guest.Machine->MapNeeds->GetVehicles(), std::vector{ car });
        const auto hasSigns = [&] { return guest.Machine->MapNeeds->FindNeeds().size() >= kSigns; };
        // An empty list comes in two messages: 4 marks the first one, and 2 the last one. The guest keeps the former
        // list until the last one has come.
        for (const u8 mark : { 4, 2 }) {
            // In the second pass, this runs after the first message was handled, so it proves that
            // the first one alone has not replaced the former list.
            EXPECT_TRUE(hasSigns());
            CClassicBufferMemory list;
            CClassicArchive archive(list, CClassicArchive::Writes);
            // The message is built by hand, field by field in the order in which OnFileList reads
            // it. Apart from the mark, the fields are empty.
            DoFields(archive, u8(mark), u16(), u16(), CFastStringInt(), SGameCtnIdentifier(), SGameCtnIdentifier(),
                     u64());
            CMwNodRef<CSystemPackDesc> none;
            CSystemPackManager::ArchivePackDescRef(archive, &none, false);
            DoFields(archive, SSha256());
            list.SetPosition(0);
            CClassicArchive reading(list, CClassicArchive::Reads);
            guest.Machine->MapNeeds->OnFileList(reading);
            guest.Machine->MapNeeds->UpdateDownloads();
        }
        EXPECT_FALSE(hasSigns());
    });
}

// A stranger's map may name any file, also one that lies behind a symbolic link in the host's folder. Guests only get
// the file if the map has its checksum: then the author of the map had the content already.
TEST(NetContent, LinkedFileIsSharedOnlyIfTheMapHasItsChecksum)
{
    SPlayer host("host", 2);
    host.Files.Disk.Write("elsewhere/Sign.dds", "sign");
    host.Files.Disk.Write("user/Skins/Other.dds", "other");
    // Makes the outer folder appear as Skins\Mine, so that the map's path leads out of the user's
    // folder without looking unusual.
    std::filesystem::create_directory_symlink(host.Files.Disk.Host / "elsewhere",
                                              host.Files.Disk.Host / "user/Skins/Mine");
    host.Machine.Host();
    // The first map has a checksum that does not fit the file, and the second has that of its real
    // content, "sign". The text also serves as the id, so each pass has a map file of its own.
    for (const char* const content : { "unknown", "sign" })
        host.Do([&] {
            const CMwNodRef<CGameCtnChallenge> map = SPlayer::MakeMap(content, u"Any");
            map->CustomMusicPackDesc =
                new CSystemPackDesc(ComputeSha256(content), u"Skins\\Mine\\Sign.dds", nullptr, nullptr);
            host.Machine->Maps->Set({ host.AddMap(content, u"Any", SaveFile(*map)) });
            host.Machine->MapNeeds->AnnounceNeeds(false);
            const auto needs = host.Machine->MapNeeds->FindNeeds();
            const bool isGiven = std::ranges::any_of(needs, [](const auto& need) {
                const CSystemFid* const file = need.second.Pack->GetFid();
                return file && file->FileName == u"Sign.dds";
            });
            // The conversion to CFastString makes this compare the characters. Two plain pointers
            // would be compared by address.
            EXPECT_EQ(isGiven, content == CFastString("sign"));
        });
}

// Files that the map needs stay in a full cache, even if they were last used long ago.
TEST(NetContent, FilesOfTheMapStayInAFullCache)
{
    SPlayer host("host", 2), guest("ada", 3);
    // Puts a file into the guest's cache folder and registers it with a chosen date of last use.
    const auto addToCache = [&](const char* content, u16 year) -> CSystemPackDesc& {
        guest.Files.Disk.Write(std::string("user/Cache/") + content, content);
        const SPackedDateTime lastUse = { .Year = year, .Month = 1, .Day = 1 };
        return guest.Packs->FindOrCreatePackDesc(ComputeSha256(content), u"Skins\\Sign.tga",
                                                 guest.Files->GetFidByPath(u":user:\\Cache\\" + Widen(content)),
                                                 &lastUse);
    };
    // The needed file is the older one, so that a choice by age alone would remove it first.
    const CSystemPackDesc &needed = addToCache("needed", 2010), &other = addToCache("others", 2015);
    host.Machine.Host();
    guest.Machine.Join(host.Machine);
    const auto run = [&] {
        for (int i = 0; i < 20; ++i) host.Frame(), guest.Frame();
    };
    run();
    host.Do([&] {
        const CMwNodRef<CGameCtnChallenge> map = SPlayer::MakeMap("AnyMapOfThisServer000000001", u"Any");
        const CMwNodRef<CGameCtnBlock>& block = map->Blocks.emplace_back(new CGameCtnBlock);
        block->Skin = new CGameCtnBlockSkin;
        // The host knows just the checksum and the name, not the content. That is enough to tell
        // the guest that the map needs the file.
        block->Skin->PackDesc = host.Packs->GetOrCreatePackDesc(needed.Checksum, needed.Name);
        host.Machine->MapFile->Map = map;
        host.Machine->MapNeeds->AnnounceNeeds(false);
    });
    run();
    guest.Do([&] {
        // Both files have 6 bytes, 12 together, so with a limit of 10 exactly one has to go, and 6
        // remain.
        guest.Packs->SetCacheMaxBytes(10);
        guest.Packs->TrimCache();
    });
    EXPECT_TRUE(needed.GetFid());
    EXPECT_FALSE(other.GetFid());
}

// When the host has changed the list of maps, tools are told once, a moment after the last change.
TEST(NetMaps, ToolsAreNotifiedOnceAfterTheListChanges)
{
    // Notes what a tool would be told. The first number is left out, as the test does not check
    // it.
    struct SListener : CGameRemoteControlListener {
        void OnMapListOrNextMapChanged(s32, u32 next, bool isOtherList) override
        {
            Told.push_back({ next, isOtherList });
        }
        std::vector<std::pair<u32, bool>> Told;
    } listener;
    SPlayer host("host", 2);
    host.Machine.Host();
    host.Machine->EventListener = &listener;
    const auto first = host.AddMap("A", u"A"), second = host.AddMap("B", u"B");
    host.Frame();
    host.Do([&] { host.Machine->Maps->Set({ first, second }); });
    // Within 5 frames, nothing may be told, as another change could still follow. After 10 more,
    // the message must be out, or it would be merged with the next change.
    for (int i = 0; i < 5; ++i) host.Frame();
    EXPECT_TRUE(listener.Told.empty());
    for (int i = 0; i < 10; ++i) host.Frame();
    // The list has two maps, so 3 wraps around to 1. The list itself stays, hence the false in the
    // second message.
    host.Do([&] { host.Machine->Maps->SetNextIndex(3); });
    for (int i = 0; i < 20; ++i) host.Frame();
    EXPECT_EQ(listener.Told, (std::vector<std::pair<u32, bool>>{ { 0, true }, { 1, false } }));
    host.Machine->EventListener = nullptr;
}

TEST(NetMaps, NextMapIndexWrapsAround)
{
    SPlayer host("host", 2);
    host.Do([&] {
        CGameMapList& maps = *host.Machine->Maps;
        // With an empty list, the index stays 0; a plain remainder would divide by zero.
        maps.SetNextIndex(2);
        EXPECT_EQ(maps.GetNextIndex(), 0u);
        maps.Set({ host.AddMap("A", u"A"), host.AddMap("B", u"B"), host.AddMap("C", u"C") });
        // 5 wraps around to 2 in a list of three, so C comes first, and then A from the start of
        // the list.
        maps.SetNextIndex(5);
        EXPECT_EQ(ToUtf8(maps.TakeNext()->Name), "C");
        EXPECT_EQ(ToUtf8(maps.TakeNext()->Name), "A");
        // After C and A, the index stands at 1, and 0xFFFFFFFF leaves it there. It is not wrapped
        // like other numbers: its remainder by 3 would be 0.
        maps.SetNextIndex(0xFFFFFFFF);
        EXPECT_EQ(maps.GetNextIndex(), 1u);
        CGameCtnNetServerInfo server;
        maps.UpdatePackMask(server);
        // All three maps have the collection Vorrit, so the mask has a single bit, and the name is
        // that of the collection.
        EXPECT_EQ(server.PackMask[0], 8u);
        EXPECT_EQ(server.PackMaskName, "Vorrit");
    });
}

namespace {

// A title's module that writes down which of its functions are called.
struct SRecordingModule final : SGameTitleModule {
    // The result false does not keep the round from being played, as the expected order of calls
    // shows.
    CMwRoutineOf<bool> SetUp() override { return Note("set up", false); }
    // Leave makes the host end the game after its first round.
    CMwRoutineOf<CGameNetwork::ENext> PlayRound() override { return Note("play", CGameNetwork::ENext::Leave); }
    CMwRoutine Clean() override { co_await Note("clean", 0); }
    bool OnGameFormReceived(CGameNetForm&) override { return Calls.push_back("form"), true; }
    void OnParticipantAdded(CGameNetPlayerInfo&) override { Calls.push_back("added"); }
    void OnParticipantRemoved(CGameNetPlayerInfo&) override { Calls.push_back("removed"); }
    void RelayRecords(u32) override { Calls.push_back("relay"); }
    void SendLocalRecord(u32) override { Calls.push_back("send"); }
    u32 GetRecordSize() const override { return 3; }
    u32 GetCaptureSize() const override { return 0; }

    // Notes the call before it waits, so that Calls has the order in which the functions began.
    // The frame in between makes sure that the session really waits for a module's routine.
    template <class T> CMwRoutineOf<T> Note(const char* call, T result)
    {
        Calls.push_back(call);
        co_await NextFrame();
        co_return result;
    }
    std::vector<std::string> Calls;
};

} // namespace

// The title's module decides what is played in a round. Without a module and a mode, each round is over at once.
TEST(NetTitles, TitleModuleDecidesWhatIsPlayedInARound)
{
    for (const bool hasModule : { true, false }) {
        SPlayerOf<CGameDrovaSphereNetwork> host("host", 2);
        SRecordingModule module;
        if (hasModule) host.Machine->TitleModule = &module;
        host.StartHosting({ host.AddMap("FirstMapOfThisServer0000001", u"First") });
        for (int i = 0; i < 1000 && host.IsPlaying; ++i) host.Step();
        if (hasModule) {
            EXPECT_FALSE(host.IsPlaying);
            // The number of forms depends on the network's timing, so they are taken out before
            // the order is compared. At least one must have come.
            EXPECT_GT(std::erase(module.Calls, "form"), 0u);
            EXPECT_EQ(module.Calls, (std::vector<std::string>{ "set up", "added", "play", "clean" }));
        } else {
            // Nothing ends this game by itself: after 1000 steps it still runs and has gone
            // through more than three maps.
            EXPECT_TRUE(host.IsPlaying) << "such a server goes through its maps";
            EXPECT_GT(host.Machine->ServerInfo->ChallengeSequenceNumber, 3u);
        }
        host.Stop();
    }
}

// The title's module may relay the inputs itself. The session then only calls it in each frame.
TEST(NetTitles, TitleModuleCanRelayInputsItself)
{
    SPlayerOf<CGameDrovaSphereNetwork> host("host", 2);
    SRecordingModule module;
    host.Machine->TitleModule = &module;
    host.Machine.Host();
    host.Do([&] { host.Machine->InputRelay->Start(); });
    // First the session relays the inputs, and the module must hear nothing of it. Then the module
    // does so, and must be called once for each direction in a frame.
    for (const bool isOwn : { false, true }) {
        module.Calls.clear();
        module.HasOwnInputRelay = isOwn;
        host.Frame(100);
        std::erase(module.Calls, "form");
        EXPECT_EQ(module.Calls, isOwn ? (std::vector<std::string>{ "send", "relay" }) : std::vector<std::string>());
        // The session takes the size from the module's GetRecordSize in both cases, whoever
        // relays.
        EXPECT_EQ(CGameNetFormPlaygroundSync::s_RecordSize, 3u);
    }
    // A static value, which would otherwise stay for later tests.
    CGameNetFormPlaygroundSync::s_RecordSize = 0;
    // The module was declared after the host and is destroyed before it, so the session must not
    // keep the pointer.
    host.Machine->TitleModule = nullptr;
}
