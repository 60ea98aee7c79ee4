/*
 * Runs the functions for listing, creating, deleting, copying and moving against real folders on
 * disk. Each test makes a CTemporaryFolder, passes paths with backslashes built from its Path, and
 * checks the outcome on the side of the host through Host, Names and Read. The tests share no
 * state, so their order does not matter.
 */
#include "system/file_operations.h"

#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

TEST(FileOperations, ListingsAreSortedAndHoldOnlyUsableNames)
{
    const CTemporaryFolder folder;
    // A.3ds and a.3ds are one name when case is ignored, so the listing keeps just the first in
    // byte order. The names with a colon, a backslash or the byte FF, which is not valid UTF-8,
    // are left out.
    for (const char* name : { "c.3ds", "A.3ds", "b.3DS", "a.3ds", "d.dae", "x:y.3ds", "back\\slash.3ds", "\xFF.3ds",
                              "\xC3\x89t\xC3\xA9.3ds", "folder.3ds/inner.3ds" })
        folder.Write(name);
    // The link leads back to its own folder. It must show up neither as a file nor as a folder, or
    // a walk through the folders would not end.
    std::filesystem::create_directory_symlink(folder.Host, folder.Host / "loop.3ds");

    EXPECT_EQ(ListFiles(folder.Path, u"*.3Ds"),
              (std::vector<CFastStringInt>{ u"A.3ds", u"b.3DS", u"c.3ds", u"Été.3ds" }));
    EXPECT_EQ(ListFiles(folder.Path, u"*.*")->size(), 5u);
    ASSERT_EQ(ListFolder(folder.Path)->Folders.size(), 1u);
    EXPECT_EQ(ListFolder(folder.Path)->Folders[0].Name, u"folder.3ds");
    EXPECT_FALSE(ListFiles(folder.Path + u"missing\\"));
}

TEST(FileOperations, FoldersAreCreatedAndRemoved)
{
    const CTemporaryFolder folder;
    EXPECT_TRUE(CreateDirectoryRecursive(folder.Path + u"A\\b\\file.txt"));
    // The same folders in another case must be found again, or a second one would appear next to
    // A.
    EXPECT_TRUE(CreateDirectoryRecursive(folder.Path + u"a\\B\\"));
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "A" });
    folder.Write("plain");
    EXPECT_EQ(CreateDirectoryRecursive(folder.Path + u"plain\\x\\").Why, u"There is a file in place of the folder");

    EXPECT_TRUE(IsFolderEmpty(folder.Path + u"a\\b\\"));
    // Without the last backslash, b counts as a file name, so the folder looked at is a, which
    // holds b.
    EXPECT_FALSE(IsFolderEmpty(folder.Path + u"a\\b"));
    EXPECT_TRUE(DeleteFolder(folder.Path + u"a\\b\\", { .OnlyIfEmpty = true, .WithEmptyParents = true }));
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "plain" });
}

TEST(FileOperations, DeletesOnlyTheGivenFolderAndNoLinkTargets)
{
    const CTemporaryFolder folder;
    const CFastStringInt name(200, u'n');
    // Cuts the second name so that the path has 259 characters, the most that fit the classic
    // Windows limit. The folder `longer` starts with the same 259, so a function that cut off long
    // paths would delete the wrong one.
    const CFastStringInt shorter = folder.Path + name + u"\\" + name.substr(0, 259 - folder.Path.size() - 201);
    ASSERT_EQ(shorter.size(), 259u);
    for (const CFastStringInt& path : { shorter + u"\\", shorter + u"longer\\" })
        ASSERT_TRUE(CreateDirectoryRecursive(path));
    folder.Write("target/kept");
    std::filesystem::create_directory_symlink(folder.Host / "target",
                                              std::filesystem::path(HostPath(shorter)) / "link");

    EXPECT_TRUE(DeleteFolder(shorter + u"longer\\"));
    EXPECT_TRUE(IsDirectory(shorter));
    EXPECT_TRUE(DeleteFolder(folder.Path + name + u"\\"));
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "target" });
    EXPECT_EQ(folder.Read("target/kept"), "");
    for (const char16_t* path : { u"", u"\\", u".", u"..\\" }) EXPECT_FALSE(DeleteFolder(path));
}

TEST(FileOperations, CopyAndMoveCreateFoldersAndOverwriteOnlyIfAllowed)
{
    const CTemporaryFolder folder;
    folder.Write("a", "1");
    folder.Write("b", "2");
    const CFastStringInt a = folder.Path + u"a", b = folder.Path + u"b", c = folder.Path + u"new\\c";
    EXPECT_TRUE(SetFileLastWriteTime(a, 130010763000000000));
    EXPECT_TRUE(CopyFileEnsuringFolder(a, c, true));
    EXPECT_FALSE(CopyFileEnsuringFolder(b, c, true));
    EXPECT_FALSE(MoveFileEnsuringFolder(b, c, true));
    EXPECT_EQ(folder.Read("new/c"), "1");
    u64 time = 0;
    EXPECT_TRUE(GetFileLastWriteTime(c, &time));
    EXPECT_EQ(time, 130010763000000000u);

    EXPECT_TRUE(MoveFileEnsuringFolder(b, c));
    EXPECT_EQ(folder.Read("new/c"), "2");
    EXPECT_FALSE(FileExists(b));
    EXPECT_FALSE(CopyFileEnsuringFolder(b, a, false));
    EXPECT_EQ(folder.Names(), (std::vector<std::string>{ "a", "new" }));
}

// Read-only files are also protected from a super user, who may write everything.
TEST(FileOperations, ReadOnlyFilesAreKeptUnlessDeletionIsForced)
{
    const CTemporaryFolder folder;
    folder.Write("a", "1");
    folder.Write("b", "2");
    const CFastStringInt a = folder.Path + u"a";
    EXPECT_FALSE(GetReadOnlyAttribute(a));
    chmod((folder.Host / "a").c_str(), 0444);
    EXPECT_TRUE(GetReadOnlyAttribute(a));
    EXPECT_FALSE(MoveFileEnsuringFolder(folder.Path + u"b", a));
    EXPECT_FALSE(DeleteFileForced(a, false));
    EXPECT_TRUE(SetReadOnly(a, false));
    EXPECT_FALSE(GetReadOnlyAttribute(a));
    EXPECT_TRUE(SetReadOnly(a, true));
    EXPECT_TRUE(DeleteFileForced(a, true));
    // The file is already gone, which counts as success.
    EXPECT_TRUE(DeleteFileForced(a, true));
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "b" });
}

TEST(FileOperations, MovesToAnotherDisk)
{
    const CTemporaryFolder folder;
    folder.Write("a", "1");
    // /dev/shm is usually a file system of its own, where a rename from the temporary folder fails
    // and the content has to be copied.
    const std::string other = "/dev/shm/tavok_" + folder.Host.filename().string();
    EXPECT_TRUE(MoveFileEnsuringFolder(folder.Path + u"a", FromUtf8(other), true));
    EXPECT_TRUE(folder.Names().empty());
    EXPECT_EQ(std::filesystem::file_size(other), 1u);
    std::filesystem::remove(other);
}
