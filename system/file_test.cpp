/*
 * Checks how CSystemFile reads, seeks, finds names and puts new content in the place of old.
 * ReadFile and WriteFile open, transfer and close in one step, so a test can compare content
 * before and after. Tests that change the user, set limits or die do so in a child process through
 * RunApart, which brings back one number. The read callback is shared by all files, so its test
 * takes it away again at the end.
 */
#include "core/commands/cmd_buffer_core.h"
#include "system/async_io.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <numeric>

#include <fcntl.h>
#include <grp.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>

// A file that cannot be opened gives an empty string, so a test cannot tell a missing file from an
// empty one.
static std::string ReadFile(const CFastStringInt& path)
{
    CSystemFile file(path, CSystemFile::Reads);
    std::string content(file.IsOpen() ? file.GetSize() : 0, '\0');
    file.ReadAll(content.data(), u32(content.size()));
    return content;
}

// Close belongs to the result, because a file opened with Replaces takes its final name there and
// can still fail.
static bool WriteFile(const CFastStringInt& path, std::string_view content, CSystemFile::EMode mode)
{
    CSystemFile file(path, mode);
    return file.IsOpen() && file.WriteAll(content.data(), u32(content.size())) && file.Close();
}

TEST(SystemFile, ReadsAndSeeksAcrossBufferBoundaries)
{
    const CTemporaryFolder folder;
    std::string content(20000, '\0');
    std::iota(content.begin(), content.end(), '\0');
    folder.Write("numbers", content);

    CSystemFile file(folder.Path + u"numbers", CSystemFile::Reads);
    std::string read(content.size() + 1, '\0');
    u32 at = 0;
    for (u32 size : { 10u, 5000u, 4096u, 0u, 1u, 8192u }) {
        EXPECT_EQ(file.Read(read.data() + at, size), size);
        EXPECT_EQ(file.GetPosition(), at += size);
    }
    // 10 + 5000 + 4096 + 1 + 8192 = 17299 bytes are read by now, so a request for 4000 gets the
    // 2701 that are left, and the next one gets 0.
    EXPECT_EQ(file.Read(read.data() + at, 4000), 20000 - at);
    EXPECT_EQ(file.Read(read.data(), 1), 0u);
    read.pop_back();
    EXPECT_TRUE(read == content);

    for (u32 position : { 7u, 12u, 4100u, 9000u, 8u }) {
        file.SetPosition(position);
        EXPECT_EQ(file.Read(read.data(), 3), 3u);
        EXPECT_EQ(read.substr(0, 3), content.substr(position, 3));
    }
    file.SetPosition(0xFFFFFFFF);
    EXPECT_EQ(file.GetPosition(), 20000u);
}

TEST(SystemFile, ReportsTheTotalBytesReadToItsCallback)
{
    struct CTotals : CSystemFile::CReadCallback {
        void OnFileRead(u64 total) override
        {
            Seen.push_back(total);
            // This read counts as well: two reads of 600 reach 1200 and cause a call, this one
            // brings the total to 1800, and the third read of the loop to 2400, the next call. It
            // must not cause calls without end.
            ReadFile(Path);
        }
        CFastStringInt Path;
        std::vector<u64> Seen;
    } totals;
    const CTemporaryFolder folder;
    folder.Write("a", std::string(600, 'x'));
    totals.Path = folder.Path + u"a";
    CSystemFile::SetReadCallback(&totals, 1000);
    for (int i = 0; i < 3; ++i) ReadFile(totals.Path);
    CSystemFile::SetReadCallback(nullptr, 0);
    ReadFile(totals.Path);
    EXPECT_EQ(totals.Seen, (std::vector<u64>{ 1200, 2400 }));
}

TEST(SystemFile, RunsHighFrequencyCallsDuringLongReadsAndWrites)
{
    struct SCalls {
        void Add() { ++Count; }
        u32 Count = 0;
    } calls;
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->AddHighFreqFastCall(MwBind<&SCalls::Add>(calls));
    const CTemporaryFolder folder;
    const auto write = [&](u32 size) {
        return WriteFile(folder.Path + u"a", std::string(size, 'x'), CSystemFile::Replaces);
    };
    EXPECT_TRUE(write(1000));
    EXPECT_EQ(calls.Count, 0u);
    EXPECT_TRUE(write(1'000'000));
    EXPECT_GE(calls.Count, 1u);
    u32 before = calls.Count;
    SleepAlertable(15);
    EXPECT_GT(calls.Count, before);
    before = calls.Count;
    EXPECT_EQ(ReadFile(folder.Path + u"a").size(), 1'000'000u);
    EXPECT_GT(calls.Count, before);
}

TEST(SystemFile, FindsNamesInAnyCase)
{
    const CTemporaryFolder folder;
    folder.Write("Sub/Rock.TGA", "old");
    EXPECT_EQ(ReadFile(folder.Path + u"sub\\rock.tga"), "old");
    EXPECT_TRUE(WriteFile(folder.Path + u"SUB\\ROCK.tga", "new", CSystemFile::Replaces));
    EXPECT_EQ(folder.Read("Sub/Rock.TGA"), "new");
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "Sub" });

    folder.Write("a.txt", "lower");
    folder.Write("A.txt", "upper");
    EXPECT_EQ(ReadFile(folder.Path + u"a.txt"), "lower");
    EXPECT_EQ(ReadFile(folder.Path + u"A.txt"), "upper");
    // No name matches exactly, so the first one in byte order is read.
    EXPECT_EQ(ReadFile(folder.Path + u"a.TXT"), "upper");
    // The name on disk has letters and accents as separate characters, the path below has them
    // combined. Both count as the same name.
    folder.Write("E\u0301te\u0301 \u1112\u1161\u11AB\u1100\u1173\u11AF \u304B\u3099.txt", "from a Mac");
    EXPECT_EQ(ReadFile(folder.Path + u"\u00E9t\u00E9 \uD55C\uAE00 \u304C.txt"), "from a Mac");
    EXPECT_FALSE(CSystemFile(folder.Path, CSystemFile::Reads).IsOpen());
    EXPECT_FALSE(CSystemFile(u"C:" + folder.Path + u"a.txt", CSystemFile::Reads).IsOpen());
}

TEST(SystemFile, ReplacesTheOldFileOnlyOnceFullyWritten)
{
    const CTemporaryFolder folder;
    folder.Write("a", "old");
    chmod((folder.Host / "a").c_str(), 0640);
    const CFastStringInt path = folder.Path + u"a";
    {
        CSystemFile file(path, CSystemFile::Replaces);
        file.Write("new", 3);
        EXPECT_EQ(folder.Read("a"), "old");
        file.DiscardWrites();
        EXPECT_FALSE(file.Close());
    }
    // An exception destroys `file` without Close, and this must not put the half-written content
    // in place.
    try {
        CSystemFile file(path, CSystemFile::Replaces);
        file.Write("ne", 2);
        throw 0;
    } catch (int) {
    }
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_EQ(folder.Names().size(), 1u);

    EXPECT_TRUE(WriteFile(path, "new", CSystemFile::Replaces));
    EXPECT_EQ(folder.Read("a"), "new");
    struct stat status;
    stat((folder.Host / "a").c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);

    EXPECT_TRUE(WriteFile(path, "er", CSystemFile::Appends));
    EXPECT_EQ(folder.Read("a"), "newer");

    // A rename needs rights on the folder and not on the file, so Replaces has to look at the
    // read-only mode by itself.
    chmod((folder.Host / "a").c_str(), 0444);
    EXPECT_FALSE(WriteFile(path, "x", CSystemFile::Replaces));
    EXPECT_FALSE(WriteFile(path, "x", CSystemFile::Appends));
}

// Runs `work` in a process of its own. Returns its exit code, or -1 if the process was killed.
static int RunApart(auto work)
{
    const pid_t child = fork();
    // _exit skips the destructors of static objects and the flushing of output buffers, which
    // belong to the parent and would otherwise run twice. A failed EXPECT in the child would be
    // lost to the parent, so `work` returns its verdict as the exit code.
    if (child == 0) _exit(work());
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// If a new file cannot get its own name, its content is not lost: the user can still rename the temporary file.
TEST(SystemFile, KeepsItsTemporaryFileIfItCannotReplaceTheTarget)
{
    const CTemporaryFolder folder;
    CSystemFile file(folder.Path + u"a", CSystemFile::Replaces);
    ASSERT_TRUE(file.WriteAll("new", 3));
    // A folder that is not empty now has the name of the target, so the rename in Close fails.
    create_directories(folder.Host / "a/b");
    EXPECT_FALSE(file.Close());
    ASSERT_EQ(folder.Names().size(), 2u);
    // If a comes first, the comparison gives 1, otherwise 0: either way the index of the other
    // entry, the temporary file.
    EXPECT_EQ(folder.Read(folder.Names()[folder.Names()[0] == "a"]), "new");
}

TEST(SystemFile, WritesIntoPipesInsteadOfReplacingThem)
{
    const CTemporaryFolder folder;
    const std::string pipe = folder.Host / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0666), 0);
    // Opening a pipe for writing waits or fails while nobody reads it. O_NONBLOCK lets this end
    // open at once, without a writer.
    const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
    std::filesystem::create_symlink(pipe, folder.Host / "link");
    EXPECT_TRUE(CSystemFile(folder.Path + u"link", CSystemFile::Replaces).Close());
    EXPECT_TRUE(std::filesystem::is_fifo(pipe));
    close(reader);
}

TEST(SystemFile, SavingKeepsGroupAndPermissionsOfTheOldFile)
{
    if (geteuid() != 0) GTEST_SKIP() << "only a super user can be somebody else";
    const CTemporaryFolder folder;
    constexpr uid_t kOwner = 1001, kColleague = 1002;
    constexpr gid_t kGroup = 1100;
    // In the last row, the sticky bit lets the colleague create files in the folder but not
    // replace those of others, so again the old file is written over.
    const struct {
        mode_t FolderMode, FileMode;
        uid_t KeptOwner;
    } cases[] = {
        { 0777, 0664, kColleague }, // a new file replaces the old one
        { 0755, 0664, kOwner },     // the colleague may create no file in this folder, so the old file is written over
        { 01777, 0666, kOwner },
    };
    for (const auto& [folderMode, fileMode, keptOwner] : cases) {
        SCOPED_TRACE(folderMode);
        const std::string path = folder.Host / "a";
        // Longer than the new content, so that a file which is written over without being cut
        // would end as newer.
        folder.Write("a", "older");
        chmod(path.c_str(), fileMode);
        EXPECT_EQ(chown(path.c_str(), kOwner, kGroup), 0);
        chmod(folder.Host.c_str(), folderMode);
        EXPECT_EQ(RunApart([&] {
                      // The user comes last, because after setuid the process may no longer change
                      // its groups. Its own group is 1002, so finding 1100 on a new file shows
                      // that saving restored the group.
                      const bool isColleague =
                          setgroups(1, &kGroup) == 0 && setgid(kColleague) == 0 && setuid(kColleague) == 0;
                      return isColleague && WriteFile(folder.Path + u"a", "new", CSystemFile::Replaces);
                  }),
                  1);
        struct stat status;
        stat(path.c_str(), &status);
        EXPECT_EQ(status.st_uid, keptOwner);
        EXPECT_EQ(status.st_gid, kGroup);
        EXPECT_EQ(status.st_mode & 0777, fileMode);
        EXPECT_EQ(folder.Read("a"), "new");
        std::filesystem::remove(path);
    }
}

TEST(SystemFile, KeepsTheOldFileWhenTheDiskIsFullOrTheProcessDies)
{
    const CTemporaryFolder folder;
    folder.Write("a", "old");
    const CFastStringInt path = folder.Path + u"a";
    EXPECT_EQ(RunApart([&] {
                  // Going over the limit would kill the process by this signal. Ignored, it makes
                  // the write fail instead, as on a full disk.
                  signal(SIGXFSZ, SIG_IGN);
                  const rlimit limit = { 1000, 1000 };
                  setrlimit(RLIMIT_FSIZE, &limit);
                  CSystemFile file(path, CSystemFile::Replaces);
                  const std::string much(5000, 'x');
                  return file.IsOpen() && !file.WriteAll(much.data(), u32(much.size())) && !file.Close();
              }),
              1);
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_EQ(folder.Names().size(), 1u);

    EXPECT_EQ(RunApart([&] {
                  CSystemFile file(path, CSystemFile::Replaces);
                  file.Write("new", 3);
                  // SIGKILL cannot be caught, so no destructor or handler can tidy up.
                  return raise(SIGKILL);
              }),
              -1);
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_EQ(folder.Names().size(), 1u) << "nothing stays of what was begun";
}

TEST(SystemFile, FindsNewFilesDespiteLookupsInAForkedProcess)
{
    const CTemporaryFolder folder, other;
    const auto look = [](const CTemporaryFolder& where) { return ReadFile(where.Path + u"new"); };
    look(folder);
    folder.Write("First");
    look(other);
    folder.Write("New", "x");
    // The child inherits what this process knows of both folders. Its lookup must not use up the
    // news that New was made. As the last lookup asks for new, opening the exact name is not
    // enough.
    RunApart([&] { return int(look(other).size()); });
    EXPECT_EQ(look(folder), "x");
}

TEST(SystemFile, WritesThroughLinksInsteadOfReplacingThem)
{
    const CTemporaryFolder folder;
    folder.Write("sub/old");
    std::filesystem::create_symlink("sub/old", folder.Host / "a");
    // Leads to a file that does not exist yet, which the write must create at sub/new.
    std::filesystem::create_symlink("sub/new", folder.Host / "b");
    for (const char16_t* name : { u"a", u"b" }) EXPECT_TRUE(WriteFile(folder.Path + name, "x", CSystemFile::Replaces));
    EXPECT_TRUE(is_symlink(folder.Host / "a") && is_symlink(folder.Host / "b"));
    EXPECT_EQ(folder.Read("sub/old") + folder.Read("sub/new"), "xx");
}
