/*
 * Checks, with files on the disk, which folder answers a lookup by kind, and that names too long
 * for the disk lead back to their files after a restart. Each test registers its own kinds, and
 * the numbers passed to the lookups are positions in its kKinds. The second test goes through the
 * same names twice: it first creates and writes the files, then finds them with a new
 * SSystemStdFolders.
 */
#include "system/std_folders.h"

#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(StdFolders, FindTheUsersFileFirst)
{
    CInstallation files;
    files.Disk.Write("app/GameData/Maps/a.txt");
    files.Disk.Write("app/GameData/Maps/b.txt");
    // Differs from the program's a.txt in case only, and must still come before it.
    files.Disk.Write("user/Maps/A.txt");
    SSystemStdFolders folders;
    constexpr SSystemStdFolders::SDesc kKinds[] = {
        { u"Maps\\", SSystemStdFolders::kBoth },
        { u"Maps\\Downloaded\\", SSystemStdFolders::kOfUser },
        { u"Intro\\", SSystemStdFolders::kInData },
    };
    folders.Register(*files->GetDataFolder(), *files->GetUserFolder(), kKinds);
    EXPECT_TRUE(std::filesystem::is_directory(files.Disk.Host / "user/Maps/Downloaded"));
    EXPECT_FALSE(std::filesystem::exists(files.Disk.Host / "app/GameData/Intro"));

    const auto nameOf = [](CSystemFid* fid) { return fid ? ToUtf8(fid->GetFullFileName(true)) : "none"; };
    EXPECT_EQ(nameOf(folders.FindFid(0, u"a.txt")), ":user:\\Maps\\a.txt");
    // `create` makes no second file while the program's data has one of this name.
    EXPECT_EQ(nameOf(folders.FindFid(0, u"b.txt", true)), ":data:\\GameData\\Maps\\b.txt");
    EXPECT_EQ(nameOf(folders.FindFid(0, u"c.txt")), "none");
    EXPECT_EQ(nameOf(folders.FindFid(0, u"c.txt", true)), ":user:\\Maps\\c.txt");
    // The closing backslash makes this a folder, for which no Fid is created.
    EXPECT_EQ(nameOf(folders.FindFid(0, u"Sub\\", true)), "none");
    EXPECT_EQ(nameOf(folders.FindFid(2, u"c.txt", true)), "none") << "the user has no such folder";
    EXPECT_EQ(nameOf(folders.FindFidByAbsolutePath(files.Disk.Path + u"user\\new\\d.txt", 0, true)),
              ":user:\\new\\d.txt");

    EXPECT_EQ(folders.FindKindOfPath(u"maps\\downloaded\\a.Map.Kvz"), 1);
    // The folder is 16 characters of a longer path, so it is not an exact match.
    EXPECT_EQ(folders.FindKindOfPath(u"maps\\downloaded\\a.Map.Kvz", true), SSystemStdFolders::kNone);
    EXPECT_EQ(folders.FindKindOfPath(u"Other\\a.Map.Kvz"), SSystemStdFolders::kRoots);
    EXPECT_EQ(folders.FindKindOfFid(*folders.FindFid(0, u"a.txt")), 0);
}

// A file whose name is too long for the disk must be found again by that name. The names of maps with colours are long,
// and so are the paths of some users' folders.
TEST(StdFolders, FindFilesOfLongNamesAgain)
{
    CInstallation files;
    constexpr SSystemStdFolders::SDesc kKinds[] = { { u"Maps\\", SSystemStdFolders::kOfUser } };
    // The number stands at position 220. Of a name in "ä", at most 127 letters fit into 255 bytes,
    // so the number is cut off and only the checksum tells names 1 and 2 apart.
    const auto name = [](const char16_t* letter, int number) {
        CFastStringInt text;
        for (int i = 0; i < 240; ++i) text += i == 220 ? Widen(std::to_string(number)) : letter;
        return u"A\\" + text + (number < 3 ? u".Map.Kvz" : u".png");
    };
    for (const bool isNextDay : { false, true }) {
        SSystemStdFolders folders;
        folders.Register(*files->GetDataFolder(), *files->GetUserFolder(), kKinds);
        folders.Refresh(0);
        // These letters take 1, 2 and 4 bytes in UTF-8, and the last one is a surrogate pair in
        // UTF-16.
        for (const char16_t* const letter : { u"x", u"ä", u"\U0001F600" })
            for (int number = 1; number < 4; ++number) {
                CSystemFid* const file = folders.FindFid(0, name(letter, number), !isNextDay);
                ASSERT_TRUE(file) << ToUtf8(letter) << number;
                EXPECT_TRUE(file->FileName.ends_with(number < 3 ? u".Map.Kvz" : u".png"));
                // If two names led to one file, the later content would have replaced the earlier,
                // which shows on the next day.
                const std::string content = ToUtf8(letter) + std::to_string(number);
                if (!isNextDay) ASSERT_TRUE(file->WriteContent(content));
                // The longest content is 5 bytes, a letter of 4 and a digit.
                u8 read[8] = {};
                file->OpenForReading()->ReadAll(read, u32(content.size()));
                EXPECT_EQ(std::string(read, read + content.size()), content);
            }
        files.Restart();
    }
}
