#include "system/std_folders.h"

#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(StdFolders, FindTheUsersFileFirst)
{
    CInstallation files;
    files.Disk.Write("app/GameData/Maps/a.txt");
    files.Disk.Write("app/GameData/Maps/b.txt");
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
    EXPECT_EQ(nameOf(folders.FindFid(0, u"b.txt", true)), ":data:\\GameData\\Maps\\b.txt");
    EXPECT_EQ(nameOf(folders.FindFid(0, u"c.txt")), "none");
    EXPECT_EQ(nameOf(folders.FindFid(0, u"c.txt", true)), ":user:\\Maps\\c.txt");
    EXPECT_EQ(nameOf(folders.FindFid(0, u"Sub\\", true)), "none");
    EXPECT_EQ(nameOf(folders.FindFid(2, u"c.txt", true)), "none") << "the user has no such folder";
    EXPECT_EQ(nameOf(folders.FindFidByAbsolutePath(files.Disk.Path + u"user\\new\\d.txt", 0, true)),
              ":user:\\new\\d.txt");

    EXPECT_EQ(folders.FindKindOfPath(u"maps\\downloaded\\a.Map.Kvz"), 1);
    EXPECT_EQ(folders.FindKindOfPath(u"maps\\downloaded\\a.Map.Kvz", true), SSystemStdFolders::kNone);
    EXPECT_EQ(folders.FindKindOfPath(u"Other\\a.Map.Kvz"), SSystemStdFolders::kRoots);
    EXPECT_EQ(folders.FindKindOfFid(*folders.FindFid(0, u"a.txt")), 0);
}
