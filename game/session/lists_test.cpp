#include "core/log.h"
#include "game/session/server_lists.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(GameServerLists, FilesKeepTheirXmlFormat)
{
    CInstallation program;
    SGameServerLists lists;
    CFastString error;
    ASSERT_TRUE(lists.Black.Save({}, &error));
    EXPECT_EQ(
        program.Disk.Read("user/Config/blacklist.txt"),
        "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<blacklist>\n<!-- format:\n\t<player>\n\t\t<login></login>\n"
        "\t</player>\n-->\n</blacklist>");
    EXPECT_EQ(lists.Black.ToXml().size(), 120u);
    EXPECT_EQ(lists.Guests.ToXml().size(), 119u);

    const char* const guests = "<?xml version=\"1.0\" ?><guestlist><!-- friends --><host/>"
                               "<player><login> Ada &amp; Bob\n</login><login>eve</login></player>"
                               "<player><login>ADA &amp; BOB</login></player><player/></guestlist>";
    program.Disk.Write("user/Config/friends.txt", guests);
    ASSERT_TRUE(lists.Guests.Load(u"friends.txt", &error)) << error;
    EXPECT_EQ(lists.Guests.Get(), std::vector<CFastString>{ "ada & bob" });
    EXPECT_TRUE(lists.Guests.Has("Ada & Bob"));
    lists.Guests.Add("Eve");
    ASSERT_TRUE(lists.Guests.Save({}, &error));
    EXPECT_EQ(program.Disk.Read("user/Config/friends.txt"),
              "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<guestlist>\n\t<player>\n\t\t<login>ada &amp; bob</login>\n"
              "\t</player>\n\t<player>\n\t\t<login>eve</login>\n\t</player>\n</guestlist>");
}

// A tool loads another black list for one evening. Logins that are added then do not get into the file of the usual
// black list.
TEST(GameServerLists, LoadingAnotherListLeavesTheDefaultFileAlone)
{
    CInstallation program;
    program.Disk.Write("user/Config/blacklist.txt", "<blacklist><player><login>foe</login></player></blacklist>");
    program.Disk.Write("user/Config/mine.txt", "<blacklist><player><login>eve</login></player></blacklist>");
    SGameServerLists lists, next;
    CFastString error;
    lists.Black.LoadDefault();
    ASSERT_TRUE(lists.Black.Load(u"mine.txt", &error));
    lists.Black.Add("bob");
    lists.Black.SaveDefault();
    next.Black.LoadDefault();
    EXPECT_EQ(next.Black.Get(), std::vector<CFastString>{ "foe" });
    ASSERT_TRUE(next.Black.Load(u"mine.txt", &error));
    EXPECT_FALSE(next.Black.Has("bob")) << "that is saved by its name";
    ASSERT_TRUE(lists.Black.Load({}, &error));
    EXPECT_TRUE(lists.Black.Has("foe"));
}

// The owner of a server also plays on the same computer. The server and the game save their black lists to the same
// file, and no change may be lost.
TEST(GameServerLists, SavingKeepsChangesOfAnotherProgram)
{
    CInstallation program;
    SGameServerLists server, player, next;
    server.Black.Add("old");
    server.Black.SaveDefault();
    player.Black.LoadDefault();
    server.Black.Add("eve");
    server.Black.Remove("old");
    server.Black.SaveDefault();
    player.Black.Add("bob");
    player.Black.SaveDefault();
    next.Black.LoadDefault();
    EXPECT_EQ(next.Black.Get(), (std::vector<CFastString>{ "eve", "bob" }));
}

// The owner of a server notes in the file why somebody is barred. Whoever starts the game only to play changes nothing.
TEST(GameServerLists, NotesStayWhileNoLoginChanges)
{
    CInstallation program;
    const std::string file = "<blacklist><player><login>Foe</login><!-- until March --></player></blacklist>";
    program.Disk.Write("user/Config/blacklist.txt", file);
    SGameServerLists lists;
    lists.Black.LoadDefault();
    lists.Black.SaveDefault();
    EXPECT_EQ(program.Disk.Read("user/Config/blacklist.txt"), file);
}

// If the owner of a server has made a typing error in the file of the black list, the server must not overwrite the
// file.
TEST(GameServerLists, DamagedFilesAreNotOverwritten)
{
    CInstallation program;
    const char* const damaged = "<blacklist><player><login>ann</login></player>"
                                "<player><login>bob</login</player></blacklist>";
    program.Disk.Write("user/Config/blacklist.txt", damaged);
    program.Disk.Write("user/Config/other.txt", "<guestlist/>");
    CLogCapture log;
    SGameServerLists lists;
    lists.Black.LoadDefault();
    lists.Guests.LoadDefault();
    EXPECT_TRUE(lists.Black.Has("ann")) << "she stands before the damage";
    lists.Black.Add("eve");
    CFastString error;
    EXPECT_FALSE(lists.Black.Load(u"other.txt", &error));
    EXPECT_EQ(error, "Error when parsing the black list file.");
    EXPECT_FALSE(lists.Black.Load(u"none.txt", &error));
    EXPECT_EQ(error, "Couldn't load 'none.txt'.");
    EXPECT_TRUE(lists.Black.Has("eve"));
    lists.Black.SaveDefault();
    lists.Guests.SaveDefault();
    EXPECT_EQ(program.Disk.Read("user/Config/blacklist.txt"), damaged);
    EXPECT_EQ(program.Disk.Read("user/Config/guestlist.txt").size(), 119u);
    EXPECT_TRUE(log.Text.starts_with("blacklist.txt: Unable to read 'blacklist.txt': ")) << log.Text;

    program.Disk.Write("user/Config/guestlist.txt", "\r\n"); // a guest list that was made by hand, and is still empty
    lists.Guests.LoadDefault();
    lists.Guests.Add("bob");
    lists.Guests.SaveDefault();
    EXPECT_NE(program.Disk.Read("user/Config/guestlist.txt").find("bob"), std::string::npos);
}
