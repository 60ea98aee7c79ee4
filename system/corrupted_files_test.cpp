#include "core/log.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "system/archive_encapsuled_chunk.h"
#include "system/archive_nod.h"
#include "system/corrupted_files.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

// An object that crashes the program when it is read, if s_IsDeadly is set.
class CTestCrash : public CMwNod {
    MW_CLASS(CTestCrash, CMwNod)

    static inline bool s_IsDeadly = false;
    u32 ContentClassId = 0xFFFFFFFF; // the class of the object within this one; 0xFFFFFFFF: there is none
};

} // namespace

MW_CLASS_TABLE(CTestCrash) = {
    .ClassId = 0x01FF7000,
    .Factory = MwNew<CTestCrash>,
    .Chunks = {
        {0x000, kSaved, [](Self&, CClassicArchive& archive) {
            u32 value = 0;
            archive.DoNat32(&value);
            static volatile uintptr_t s_Nowhere = 0x1000;
            if (s_IsDeadly) value = *reinterpret_cast<volatile u32*>(s_Nowhere);
        }},
        {0x001, kSaved, [](Self& nod, CClassicArchive& archive) {
            CSystemArchiveEncapsuledChunk::Do(archive, [&](CClassicArchive& chunk) {
                if (chunk.IsWriting) return chunk.DoNat32(&nod.ContentClassId);
                CMwNod* content = nullptr;
                chunk.DoNodPtr(&content, ClassIdOf<CMwNod>);
            });
        }},
    },
};

TEST(CorruptedFiles, AreMovedAfterTheyCrashedTheProgram)
{
    CInstallation files;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Cars\\Bad.Test.Kvz", *CMwNodRef<CMwNod>(new CTestCrash)));
    files.Restart();
    const std::filesystem::path user = files.Disk.Host / "user";
    const auto load = [&] {
        StartCrashReports(files.Disk.Host);
        CTestCrash::s_IsDeadly = true;
        CSystemArchiveNod::LoadNodFromPath(u":user:\\Cars\\Bad.Test.Kvz");
    };
    EXPECT_EXIT(load(), testing::KilledBySignal(SIGSEGV), "Segmentation fault at address 0x0+1000");

    std::string report;
    for (const auto& entry : std::filesystem::directory_iterator(files.Disk.Host))
        if (entry.path().filename().native().starts_with("LogCrash_")) {
            std::ifstream file(entry.path());
            report.assign(std::istreambuf_iterator<char>(file), {});
        }
    EXPECT_NE(report.find("Crash while loading \"" + (user / "Cars/Bad.Test.Kvz").string()), std::string::npos)
        << report;

    files.Restart();
    EXPECT_TRUE(std::filesystem::exists(user / "CorruptedFiles/Cars/Bad.Test.Kvz"));
    EXPECT_FALSE(std::filesystem::exists(user / "Cars/Bad.Test.Kvz"));
    EXPECT_FALSE(std::filesystem::exists(user / "CorruptedFiles.txt"));
}

// A user who makes a damaged file anew, or puts back a backup with its old date, keeps the new file.
TEST(CorruptedFiles, AreNotMovedIfTheUserHasReplacedThem)
{
    CInstallation files;
    const std::filesystem::path file = files.Disk.Host / "user/A.Kvz", backup = files.Disk.Host / "backup.Kvz";
    const CFastStringInt path = files.Disk.Path + u"user\\A.Kvz";
    const CMwNodRef<CMwNod> nod(new CTestCrash);
    CTestCrash::s_IsDeadly = false;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *nod));
    std::filesystem::copy_file(file, backup);
    std::filesystem::last_write_time(backup, std::filesystem::last_write_time(backup) - std::chrono::hours(1000));
    for (const bool isBackup : { false, true }) {
        SCOPED_TRACE(isBackup);
        const std::string whole = files.Disk.Read("user/A.Kvz");
        files.Disk.Write("user/A.Kvz", whole.substr(0, whole.size() - 2));
        files.Restart();
        EXPECT_FALSE(CSystemArchiveNod::LoadNodFromPath(path));
        EXPECT_EQ(files.Disk.Read("user/CorruptedFiles.txt"), file.string());
        // otherwise the new file could get the same time as CorruptedFiles.txt, and still count as damaged
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        if (isBackup)
            std::filesystem::rename(backup, file);
        else
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *nod));
        files.Restart();
        EXPECT_TRUE(CSystemArchiveNod::LoadNodFromPath(path));
        EXPECT_FALSE(std::filesystem::exists(files.Disk.Host / "user/CorruptedFiles.txt"));
    }
}

TEST(CorruptedFiles, DataFolderFilesAreNotMarkedAsCorrupted)
{
    CInstallation files;
    files.Disk.Write("app/GameData/a", "x");
    const CLogCapture log;
    MarkFileCorrupted(*files->GetDataFolder()->GetFidByPath(u"a"), "Damaged");
    EXPECT_TRUE(log.Text.ends_with("read-only folder => file can't be corrupted !!\n")) << log.Text;
    EXPECT_FALSE(std::filesystem::exists(files.Disk.Host / "user/CorruptedFiles.txt"));
}

// Other users may be able to write the list of damaged files. The program must not move a file from elsewhere because
// that list names it.
TEST(CorruptedFiles, FilesOutsideTheUserFolderAreNotMoved)
{
    CInstallation files;
    files.Disk.Write("home/private");
    files.Disk.Write("user/own");
    const std::filesystem::path user = files.Disk.Host / "user";
    std::filesystem::create_directory_symlink(files.Disk.Host / "home", user / "link");
    for (const char* path : { "../home/private", "link/private", "x/../../home/private", "own" }) {
        files.Disk.Write("user/CorruptedFiles.txt", (user / path).string());
        files.Restart();
        EXPECT_TRUE(std::filesystem::exists(files.Disk.Host / "home/private")) << path;
    }
    EXPECT_TRUE(std::filesystem::exists(user / "CorruptedFiles/own"));
}

// A file that cannot be read does not count as damaged: the disk or the network may work again, or the user may update
// the program.
TEST(CorruptedFiles, UnreadableOrNewerFilesDoNotCountAsCorrupted)
{
    CInstallation files;
    const std::filesystem::path list = files.Disk.Host / "user/CorruptedFiles.txt";
    std::filesystem::create_directories(files.Disk.Host / "user");
    // this link leads to a file that cannot be read
    std::filesystem::create_symlink("/proc/self/mem", files.Disk.Host / "user/Unreadable.Kvz");
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromPath(u":user:\\Unreadable.Kvz"));
    EXPECT_FALSE(std::filesystem::exists(list));

    CTestCrash::s_IsDeadly = false;
    const CMwNodRef<CTestCrash> nod = new CTestCrash;
    for (const bool isNewer : { true, false }) {
        nod->ContentClassId = isNewer ? 0x01FFE000 : 0xFFFFFFFF;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Newer.Kvz", *nod));
        files.Restart();
        EXPECT_EQ(bool(CSystemArchiveNod::LoadNodFromPath(u":user:\\Newer.Kvz")), !isNewer);
        EXPECT_FALSE(std::filesystem::exists(list));
    }

    const std::string whole = files.Disk.Read("user/Newer.Kvz");
    files.Disk.Write("user/Newer.Kvz", whole.substr(0, whole.size() - 2));
    files.Restart();
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromPath(u":user:\\Newer.Kvz"));
    EXPECT_TRUE(std::filesystem::exists(list));
    files.Disk.Write("user/Newer.Kvz", whole);
    EXPECT_TRUE(CSystemArchiveNod::LoadNodFromPath(u":user:\\Newer.Kvz"));
    EXPECT_FALSE(std::filesystem::exists(list)) << "it has been loaded after all";
}
