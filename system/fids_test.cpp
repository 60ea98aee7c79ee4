/*
 * Checks the folder tree, and the computation of the user's folders, against real files on the
 * disk. Each FileTree test makes its own CInstallation, writes files through `files.Disk` with
 * host paths such as "user/b", and then asks for them with engine paths such as ":user:\b".
 * Expected names are compared in the tree's own spelling, which may differ from that on the disk.
 * Tests that change the working directory or a global flag set it back before they end, because
 * both are shared by the whole process.
 */
#include "system/fids.h"

#include "core/log.h"
#include "system/file_name_advice.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <unistd.h>

// Lists only what the tree knows at this moment, since CollectFids does not read the disk. The
// order is kept, so a comparison with an expected list checks the order as well.
static std::vector<std::string> Names(CSystemFids& folder)
{
    std::vector<std::string> names;
    for (CSystemFid* fid : folder.CollectFids()) names.push_back(ToUtf8(fid->GetFullFileName(true)));
    return names;
}

TEST(FileTree, BrowseListsNewFilesAndDropsDeletedOnes)
{
    CInstallation files;
    for (const char* name : { "user/b", "user/A", "user/THUMBS.db", "user/a.dummy", "user/Sub/c" })
        files.Disk.Write(name);
    CSystemFids& user = *files->GetUserFolder();
    // This lookup enters the folder and the file into the tree as the path spells them. That is
    // why the lists below expect "sub\C", although the disk has "Sub/c". The reference also keeps
    // the Fid in use through both calls of Browse.
    const CMwNodRef<CSystemFid> held = user.GetFidByPath(u"sub/C");
    ASSERT_TRUE(held);
    // This entry is in the tree but not on the disk, and nothing holds it, so Browse must drop it.
    user.GetOrCreateFidByPath(u"Sub\\not saved yet");
    user.Browse(true);
    // "THUMBS.db" is missing because its name is compared without regard to case. "a.dummy" stays,
    // because only a file whose whole name is ".dummy" is left out.
    EXPECT_EQ(Names(user), (std::vector<std::string>{ ":user:\\A", ":user:\\a.dummy", ":user:\\b", ":user:\\sub\\C" }));
    EXPECT_EQ(user.GetFidByPath(u"SUB\\c"), held.Get());

    // A plain reference does not hold the Fid. It may still be read after the next Browse only
    // because removed entries are not released at once.
    const CSystemFid& lookedUp = *user.GetFidByPath(u"b");
    std::filesystem::remove_all(files.Disk.Host / "user/Sub");
    std::filesystem::remove(files.Disk.Host / "user/b");
    user.Browse(true);
    // "b" is gone, but "sub\C" stays without a file on the disk, because `held` still refers to
    // it. Its folder must stay with it.
    EXPECT_EQ(Names(user), (std::vector<std::string>{ ":user:\\A", ":user:\\a.dummy", ":user:\\sub\\C" }));
    EXPECT_EQ(lookedUp.FileName, u"b") << "until the next frame";
    std::filesystem::rename(files.Disk.Host / "user", files.Disk.Host / "unmounted");
    user.Browse(true);
    EXPECT_EQ(Names(user).size(), 3u) << "a folder that cannot be read is not an empty one";
}

// The game sees only one of two files or folders whose names differ in case only, and no file whose name has characters
// that the game does not know. The log tells this to the user.
TEST(FileTree, LogsFilesItLeavesOutOnlyOnce)
{
    CInstallation files;
    // The bytes C0 E0 are not valid UTF-8, so this name cannot be read as the others are. The
    // other four names form two pairs that differ in case only, one of files and one of folders.
    for (const char* name : { "user/\xC0\xE0.Map.Kvz", "user/ÉTÉ", "user/été", "user/Maps/a", "user/maps/b" })
        files.Disk.Write(name);
    const CLogCapture log;
    g_LogsFileNameAdvice = true;
    // The second pass finds the same names again and must not log anything new.
    for (int i = 0; i < 2; ++i) files->GetUserFolder()->Browse(true);
    g_LogsFileNameAdvice = false;
    // One line each for the pair of files, the pair of folders and the name with unknown
    // characters.
    EXPECT_EQ(std::ranges::count(log.Text, '\n'), 3) << log.Text;
    for (const char* part :
         { "ÉTÉ", "Maps and maps have the same name", "the game does not know all characters of this name" })
        EXPECT_NE(log.Text.find(part), log.Text.npos) << log.Text;
}

TEST(FileTree, LookupsIgnoreWildcardsAndStayInTheirFolder)
{
    CInstallation files;
    files.Disk.Write("user/a_b");
    files.Disk.Write("secret");
    CSystemFids& user = *files->GetUserFolder();
    // As patterns, the first two paths would match "a_b". The next two climb out of the folder: in
    // the longer one, the first ".." only cancels "x", and the second leaves "user".
    for (const char16_t* path : { u"a*b", u"a?b", u"..\\secret", u"x\\..\\..\\secret", u"" })
        EXPECT_EQ(user.GetFidByPath(path), nullptr) << ToUtf8(path);
    // "x" does not exist, yet the path is found, because "x\.." is cancelled before anything is
    // looked up.
    EXPECT_TRUE(user.GetFidByPath(u".\\x\\..\\a_b"));
    // Creation does not refuse such a path: the tab and the step upwards are dropped, so the entry
    // lands in the folder itself.
    EXPECT_EQ(user.GetOrCreateFidByPath(u"\t..\\secret")->GetFullFileName(true), u":user:\\secret");
    for (const char16_t* path : { u"", u".", u"x\\..", u"x\\" }) EXPECT_EQ(user.GetOrCreateFidByPath(path), nullptr);
}

// The tree ignores case, but the operating system does not: two folders may differ in case only. The operating system
// also follows links before it resolves "..".
TEST(FileTree, PathsNeverLeadToAnotherFileThanOnDisk)
{
    CInstallation files;
    for (const char* name :
         { "APP/a", "app/Cars/a", "app/cars/a", "app/cars/b", "app/real/sub/x", "app/real/c", "app/c" })
        files.Disk.Write(name);
    // For the operating system, "app/link/.." is "app/real", so "link\..\c" means "app/real/c".
    // Cancelling "link\.." in the text would give "app/c", another file, so the lookup must find
    // nothing.
    std::filesystem::create_directory_symlink(files.Disk.Host / "app/real/sub", files.Disk.Host / "app/link");
    const struct {
        const char16_t *Path, *Found;
    } cases[] = {
        { u"app\\cars\\a", u":data:\\cars\\a" },
        { u"app\\Cars\\a", u"" },
        { u"app\\CARS\\b", u"" }, // CARS means Cars, the first folder in byte order, which has no b
        { u"app\\link\\x", u":data:\\link\\x" },
        { u"app\\link\\..\\c", u"" },
        { u"app\\cars\\..\\c", u":data:\\c" },
        { u"APP\\a", u"" },
    };
    // The rows share one tree, so their order matters. The first row enters "cars"; after that,
    // "Cars\a", which is another file on the disk, must not be answered with "cars\a". Creating
    // must be as strict as looking up.
    for (const auto& [path, found] : cases)
        for (const bool creates : { false, true }) {
            const CFastStringInt whole = files.Disk.Path + path;
            const CSystemFid* const fid = creates ? files->CreateFidByPath(whole) : files->GetFidByPath(whole);
            EXPECT_EQ(ToUtf8(fid ? fid->GetFullFileName(true) : u""), ToUtf8(found)) << ToUtf8(path);
        }
    // A file that does not exist yet has one Fid, whether its path is written in upper or in lower case.
    CSystemFid* const fid = files->CreateFidByPath(files.Disk.Path + u"app\\New\\d");
    // Neither spelling of the folder is on the disk, so both must lead to the entry that the first
    // call made.
    EXPECT_EQ(files->CreateFidByPath(files.Disk.Path + u"app\\new\\D"), fid);
}

TEST(FileTree, ObjectsWithAFakeFidAreNotSavedToDisk)
{
    CInstallation files;
    const std::filesystem::path before = std::filesystem::current_path();
    // "a.Kvz" has no folder. If the save wrote to that name, the file would appear in the working
    // directory, where Disk.Names can see it.
    std::filesystem::current_path(files.Disk.Host);
    const CMwNodRef<CMwNod> nod(new CMwNod);
    files->AttachNodToFakeFid(*nod, u"a.Kvz");
    const CLogCapture quiet;
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFid(*nod->Fid, *nod));
    EXPECT_EQ(files.Disk.Names(), std::vector<std::string>());
    std::filesystem::current_path(before);
}

TEST(FileTree, FindsFilesByDriveNameOrByFullPath)
{
    CInstallation files;
    files.Disk.Write("app/Resource/a");
    files.Disk.Write("app/b");
    const auto nameOf = [&](const CFastStringInt& path) {
        CSystemFid* fid = files->GetFidByPath(path);
        return fid ? ToUtf8(fid->GetFullFileName(true)) : "none";
    };
    EXPECT_EQ(nameOf(u":DATA:/b"), ":data:\\b");
    // The resource folder lies inside the data folder but is a root itself. The innermost root
    // must win, or the name would be ":data:\Resource\a".
    EXPECT_EQ(nameOf(files.Disk.Path + u"app\\Resource\\a"), ":resource:\\a");
    EXPECT_EQ(nameOf(files.Disk.Path + u"app\\..\\app\\b"), ":data:\\b");
    EXPECT_EQ(nameOf(files.Disk.Path + u"c"), "none");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(files.Disk.Host / "app");
    EXPECT_EQ(nameOf(u"b"), ":data:\\b");
    std::filesystem::current_path(before);
    EXPECT_EQ(files->GetMediaFid(9)->GetFullFileName(true), u":resource:\\Media\\Solid\\Cube.Solid.Kvz");
    EXPECT_EQ(files->GetMediaFid(46), nullptr);
}

TEST(FileTree, CanWriteReadOnlyUserFilesButNotDataFiles)
{
    CInstallation files;
    for (const char* name : { "user/a", "app/a" }) {
        files.Disk.Write(name);
        // By default, `permissions` replaces all rights, so the owner can read the file and nobody
        // has the right to write it.
        std::filesystem::permissions(files.Disk.Host / name, std::filesystem::perms::owner_read);
    }
    EXPECT_TRUE(files->GetFidByPath(u":user:\\a")->CanWrite());
    EXPECT_FALSE(files->GetFidByPath(u":data:\\a")->CanWrite());
    AllowWriteAnyDrive = true;
    EXPECT_TRUE(files->GetFidByPath(u":data:\\a")->CanWrite());
    AllowWriteAnyDrive = false;
}

TEST(FileTree, NumberedFileNamesReuseTheOldestWhenAllAreTaken)
{
    CInstallation files;
    const CSystemFids& user = *files->GetUserFolder();
    // Takes the numbers 01 to 98, with two digits as in the names that are looked for, so that
    // only 99 is free.
    for (int i = 1; i < 99; ++i)
        files.Disk.Write("user/Shot" + std::string(i < 10 ? "0" : "") + std::to_string(i) + ".jpg");
    EXPECT_EQ(user.MakeNumberedFileName("Shot", "jpg"), u"Shot99.jpg");
    files.Disk.Write("user/Shot99.jpg");
    // All other files were written just now, so one hour makes this one clearly the oldest.
    std::filesystem::last_write_time(files.Disk.Host / "user/Shot42.jpg",
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    EXPECT_EQ(user.MakeNumberedFileName("Shot", "jpg"), u"Shot42.jpg");
}

// Light chunks are kept in memory, heavy ones stay in the file. Each chunk is read by itself, so the text of a name
// must stand in each chunk that uses the name.
TEST(FileTree, HeaderChunksAreReadWithoutTheBody)
{
    CInstallation files;
    const CMwNodRef<CTestChunks> nod(new CTestChunks);
    nod->Name = CMwId("Main");
    nod->Count = 7;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *nod));
    files.Restart();
    CSystemFid& fid = *files->GetFidByPath(u":user:\\A.Kvz");
    EXPECT_EQ(fid.GetContentClassId(), nod->GetClassId());
    for (u32 chunk : { 0u, 1u }) {
        const auto data = fid.OpenHeaderChunk(nod->GetClassId() | chunk);
        ASSERT_TRUE(data);
        // A new archive for each chunk knows no names yet. A chunk that only referred to a name in
        // the other chunk could not be read here.
        CSystemArchiveNod archive(*data, CClassicArchive::Reads);
        CMwId name;
        name.Archive(archive);
        EXPECT_EQ(name, nod->Name) << chunk;
    }
    EXPECT_FALSE(fid.OpenHeaderChunk(nod->GetClassId() | 2));
    const CMwNodRef<CTestFamily> other(new CTestFamily);
    // Saving an object of another class to the same Fid must also replace what the Fid knows of
    // the old header.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(fid, *other));
    EXPECT_FALSE(fid.OpenHeaderChunk(nod->GetClassId()));
}

TEST(SystemFolders, ComeFromTheSettings)
{
    const CTemporaryFolder home, app;
    setenv("HOME", home.Host.c_str(), 1);
    setenv("XDG_DATA_HOME", (home.Host / "shared").c_str(), 1);
    const std::filesystem::path before = std::filesystem::current_path();
    // The working directory is also the folder of the settings file. The cases expect it as the
    // application folder, and in place of {exe}.
    std::filesystem::current_path(app.Host);
    const CFastStringInt h = home.Path, a = app.Path;
    const struct {
        std::string Settings;
        // If this is empty, the settings decide. "EXE" puts both folders below the application
        // folder, and a path puts them below that path: "/srv/x" gives "\srv\x\UserData\".
        const char16_t* Mode;
        CFastStringInt User, Shared;
    } cases[] = {
        { "", u"", h + u"Game\\", h + u"shared\\Game\\" },
        { "UserDir={exe}\\Files\nCommonDir=/srv/all", u"", a + u"Files\\", u"\\srv\\all\\" },
        { "UserDir={userdocs}/Files\nCommonDir={exe}/all", u"", h + u"Documents\\Files\\", a + u"all\\" },
        { "UserDir={userdocs}\nCommonDir={exe}", u"", h + u"Documents\\", a },
        { "UserDir=~/Files\nCommonDir=~/all", u"", h + u"Files\\", h + u"all\\" },
        { "UserDir=/srv/M\xFCller\nCommonDir=/srv/M\xC3\xBCller", u"", u"\\srv\\Müller\\", u"\\srv\\Müller\\" },
        { "UserDir=", u"", u"", u"" },
        { "", u"EXE", a + u"UserData\\", a + u"CommonData\\" },
        { "", u"/srv/x", u"\\srv\\x\\UserData\\", u"\\srv\\x\\CommonData\\" },
    };
    // The rows with "M\xFCller" and "M\xC3\xBCller" hold the same name in Latin-1 and in UTF-8,
    // and both must give "Müller". A UserDir that is set but empty gives two empty paths, while a
    // missing one gives the defaults.
    for (const auto& [settings, mode, user, shared] : cases) {
        SCOPED_TRACE(settings);
        app.Write("Tavok.ini", "[Game]\n" + settings);
        CSystemSettings file;
        file.SetSettingsFilePath(a + u"Tavok.ini");
        file.SetSettingsSection("Game");
        const SSystemFolders folders = ComputeUserFolders(file, "Game", mode);
        EXPECT_EQ(ToUtf8(folders.Application), ToUtf8(a));
        EXPECT_EQ(ToUtf8(folders.User), ToUtf8(user));
        EXPECT_EQ(ToUtf8(folders.Shared), ToUtf8(shared));
    }
    std::filesystem::current_path(before);
}
