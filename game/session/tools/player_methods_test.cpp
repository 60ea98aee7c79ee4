/*
 * Tests the methods for kicks, bans and lists through calls as a tool would send them, and
 * compares the answers, which are XML, with expected pieces of text. The fixture provides the host
 * and the calls; Join adds a whole second machine where the effect on a player matters, while
 * AddPlayer is enough to test how players are found. Run lets the machines exchange their
 * messages, so it has to stand between an action and a check on the other side.
 */
#include "game/session/server_lists.h"
#include "tests/game_tools.h"
#include "tests/installation.h"

using GameToolPlayers = CGameToolsTest;

TEST_F(GameToolPlayers, AreNamedByLoginOrId)
{
    AddPlayer("bob", 3);
    AddPlayer("ref", 4).IsReferee = true;
    // The order of the cases matters, since they share one session: bob is black listed by his id
    // 3, then found listed as "Bob", then removed as " BOB ". His kick comes last because earlier
    // cases need him. The id 259 is 256 + 3, so it would hit bob if ids were cut to one byte.
    const struct {
        const char* Method;
        CFastString Player;
        const char* Answer;
    } cases[] = {
        { "Kick", "", "No login specified." },
        { "Kick", "Host", "Can't kick server." },
        { "Kick", "nobody", "Login unknown." },
        { "Kick", "ref", "Can't kick referees." },
        { "KickId", Int(0), "Can't kick server." },
        { "KickId", Int(77), "UId unknown." },
        { "Ban", "host", "Can't ban server." },
        { "BanId", Int(77), "PlayerUId unknown." },
        { "BanId", Int(259), "PlayerUId unknown." },
        { "BanId", Int(4), "Can't ban referees." },
        { "UnBan", "bob", "Login not banned." },
        { "BlackList", "HOST", "Can't black list server." },
        { "BlackListId", Int(259), "PlayerUId unknown." },
        { "BlackListId", Int(3), kAnswersTrue },
        { "BlackList", "Bob", "Player already black listed." },
        { "UnBlackList", " BOB ", kAnswersTrue },
        { "UnBlackList", "bob", "Player not black listed." },
        { "AddGuest", "friend", kAnswersTrue },
        { "AddGuest", "friend", "Player already on guest list." },
        { "AddGuestId", Int(0), "Can't add server to guest list." },
        { "RemoveGuestId", Int(3), "Player not on guest list." },
        { "Ignore", "nobody", "Login unknown." },
        { "IgnoreId", Int(0), "Can't ignore server." },
        { "Ignore", "BOB", kAnswersTrue },
        { "IgnoreId", Int(3), "Player already ignored." },
        { "UnIgnoreId", Int(3), kAnswersTrue },
        { "UnIgnore", "bob", "Player not ignored." },
        { "Kick", "BOB", kAnswersTrue },
    };
    // The call after the << is made only when the check fails, so a case that passes changes the
    // session once.
    for (const auto& [method, player, answer] : cases)
        EXPECT_TRUE(Has(Call(method, { player }), answer)) << method << player << Call(method, { player });
}

// Tools cannot kick, blacklist or ignore the server itself, not even before it hosts a game.
TEST_F(GameToolPlayers, ToolsCannotKickOrIgnoreTheServerItself)
{
    // Replaces the host by a fresh one that has not started a game, so the server has to be
    // recognized as the local player.
    Host.emplace("host");
    EXPECT_TRUE(Has(Call("Kick", { "host" }), "Can't kick server."));
    EXPECT_TRUE(Has(Call("BlackList", { "HOST" }), "Can't black list server."));
    EXPECT_TRUE(Has(Call("Ignore", { "host" }), "Can't ignore server."));
    EXPECT_TRUE(Has(Call("KickId", { Int(0) }), "Can't kick server."));
    EXPECT_TRUE(Has(Call("IgnoreId", { Int(0) }), "Can't ignore server."));
}

TEST_F(GameToolPlayers, BannedPlayerIsToldTheReason)
{
    CNetMachine<>& eve = Join("eve");
    // The flag is given as an XML element, because it has to arrive as a boolean and not as text.
    // The message holds a letter outside of ASCII to show that it survives the way to the player.
    EXPECT_TRUE(Has(Call("BanAndBlackList", { "eve", "B\xC3\xA4h", "<boolean>0</boolean>" }), kAnswersTrue));
    Run(20);
    EXPECT_EQ(ToUtf8(eve->ErrorText), "|notrad|You were banned.\n(B\xC3\xA4h)");
    // The host is the one who remains.
    EXPECT_EQ(Host->ListPlayers().size(), 1u);
    const CFastString banned = Call("GetBanList", { Int(10), Int(0) });
    EXPECT_TRUE(Has(banned, "eve") && Has(banned, "127.0.0.1:")) << banned;
    EXPECT_TRUE(Has(Call("GetBlackList", { Int(10), Int(0) }), "eve"));
    // Eve has left, and the login is in capitals: the ban is found in the list, not among the
    // players.
    EXPECT_TRUE(Has(Call("UnBan", { "EVE" }), kAnswersTrue));
}

// A changed program may give its computer any name. In the list of bans, the name stays in one line.
TEST_F(GameToolPlayers, BanListKeepsComputerNamesOnOneLine)
{
    CNetMachine<>& eve = Join("eve");
    Join("bob");
    // The server learns the name of a computer when it joins, so eve leaves, changes the name and
    // joins again.
    eve.Do([&] { LeaveServer(*eve); });
    Run(20);
    eve->Client->Info.HostName = "\"/><script>main(){}</script>\n$l[http://a]";
    eve.Join(*Host);
    Run(60);
    EXPECT_TRUE(Has(Call("Ban", { "eve" }), kAnswersTrue));
    const CFastString banned = Call("GetBanList", { Int(10), Int(0) });
    // The line break before "$l" has become a space, and ">" is escaped as XML needs it.
    EXPECT_TRUE(Has(banned, "script&gt; $l[http://a]")) << banned;
}

TEST_F(GameToolPlayers, IgnoreListIsReturnedInParts)
{
    const auto list = [&](s64 max, s64 start) { return Call("GetIgnoreList", { Int(max), Int(start) }); };
    // A start beyond the end is no error while the list is empty. The empty array may be written
    // with or without a line break.
    EXPECT_TRUE(Has(list(10, 5), "<data></data>") || Has(list(10, 5), "<data>\r\n</data>")) << list(10, 5);
    // Fills the list directly, because the method Ignore would refuse logins of players who are
    // not here.
    for (const char* login : { "ada", "bob", "eve" }) (*Host)->Lists->Ignored.Add(login);
    // With three entries, 5 lies behind the end, and -1 before the start.
    EXPECT_TRUE(Has(list(10, 5), "Start index out of bound."));
    EXPECT_TRUE(Has(list(10, -1), "Start index out of bound."));
    // Two entries from index 1 are bob and eve; ada has index 0.
    EXPECT_FALSE(Has(list(2, 1), "ada"));
    EXPECT_TRUE(Has(list(2, 1), "bob") && Has(list(2, 1), "eve"));
    EXPECT_TRUE(Has(list(1, 1), "bob") && !Has(list(1, 1), "eve"));
    // A maximum of -1 means no limit.
    EXPECT_TRUE(Has(list(-1, 0), "ada") && Has(list(-1, 0), "eve"));
}

TEST_F(GameToolPlayers, PlayersOnTheGuestListTakeNoPlace)
{
    Join("ada");
    const auto count = [&] { return (*Host)->GetCtnServerInfo().Places.Players; };
    // The test compares with the count before, so it does not depend on whether the host takes a
    // place itself.
    const u32 before = count();
    EXPECT_TRUE(Has(Call("AddGuest", { "ada" }), kAnswersTrue));
    EXPECT_EQ(count(), before - 1);
    EXPECT_TRUE(Has(Call("RemoveGuest", { "ada" }), kAnswersTrue));
    EXPECT_EQ(count(), before);
}

TEST_F(GameToolPlayers, ListFilesStayInsideTheUsersFolder)
{
    CInstallation program;
    // The first file is a black list and the second a guest list, which is used below both as a
    // wrong and as a right one.
    program.Disk.Write("user/Config/mylist.txt", "<blacklist><player><login>eve</login></player></blacklist>");
    program.Disk.Write("user/Config/other.txt", "<guestlist/>");
    EXPECT_TRUE(Has(Call("LoadBlackList", { "mylist.txt" }), kAnswersTrue));
    // Neither of these two failures changes which file is in use, as the save with an empty name
    // shows below.
    EXPECT_TRUE(Has(Call("LoadBlackList", { "other.txt" }), "Error when parsing the black list file."));
    EXPECT_TRUE(Has(Call("LoadBlackList", { "none.txt" }), "Couldn't load 'none.txt'."));
    // A loaded file is not the default one, so this change is not saved at once, neither there nor
    // in blacklist.txt.
    Call("BlackList", { "bob" });
    EXPECT_FALSE(std::filesystem::exists(program.Disk.Host / "user/Config/blacklist.txt")) << "it is not in use";
    EXPECT_FALSE(Has(program.Disk.Read("user/Config/mylist.txt"), "bob"));
    EXPECT_TRUE(Has(Call("SaveBlackList", { "" }), kAnswersTrue));
    EXPECT_TRUE(Has(program.Disk.Read("user/Config/mylist.txt"), "bob")) << "which was loaded last";
    // For guests no file was loaded yet, so the empty name stands for the default one, which does
    // not exist.
    EXPECT_TRUE(Has(Call("LoadGuestList", { "" }), "Couldn't load 'guestlist.txt'."));
    const std::string user = program.Disk.Host / "user/"; // as GameDataDirectory tells it
    // A full path is accepted as long as it leads into the user's folder.
    EXPECT_TRUE(Has(Call("LoadGuestList", { user + "Config/other.txt" }), kAnswersTrue));
    EXPECT_TRUE(Has(Call("SaveBlackList", { user + "lists/all.txt" }), kAnswersTrue));
    EXPECT_TRUE(Has(program.Disk.Read("user/lists/all.txt"), "bob"));
    program.Disk.Write("user/Config/Ann.Profile.Kvz", "KVZ");
    // A list must not overwrite a file of another kind, here a profile, even inside the folder.
    EXPECT_TRUE(Has(Call("SaveBlackList", { "Ann.Profile.Kvz" }), "Unable to write the black list file."));
    EXPECT_EQ(program.Disk.Read("user/Config/Ann.Profile.Kvz"), "KVZ");

    const std::vector<std::string> before = program.Disk.Names();
    // Covers climbing with both kinds of slashes, absolute paths, a drive, the folder itself, and
    // paths that begin inside and climb out later.
    for (const std::string& name : std::vector<std::string>{ "..\\..\\x", "../../x", "/tmp/91/x", "C:\\x", "..",
                                                             "a/../../../x", user, user + "Config/../../x" })
        EXPECT_TRUE(Has(Call("SaveBlackList", { name }), "Invalid file name.")) << Call("SaveBlackList", { name });
    // A refused name must not leave a new file or folder behind either.
    EXPECT_EQ(program.Disk.Names(), before);
}
