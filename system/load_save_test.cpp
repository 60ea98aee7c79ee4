/*
 * Saves graphs of test objects as resource files, loads them back through CSystemArchiveNod, and
 * compares identity, references, log text and the files on disk. Each test builds its own
 * CInstallation, and a loaded object is shared for as long as something holds it. Tests that want
 * a real read therefore drop their objects in an inner scope, save in another process or restart
 * the installation first. The list of classes allowed in rings, the file size limit and the signal
 * handler belong to the whole process, so the tests that change them also put them back.
 */
#include "core/log.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

#include <csignal>

#include <sys/resource.h>
#include <sys/stat.h>

static CMwNodRef<CTestFamily> LoadFamily(std::u16string_view path)
{
    // The local reference keeps the object alive until the returned reference has taken hold of
    // it.
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(path);
    return NodAs<CTestFamily>(nod.Get());
}

// Ann is saved before Bob because Bob's Portrait is taken from the file that her object has after
// saving. The child gets no file of its own, so it is stored within Bob's file.
static SResult SaveFamily(const CFastStringInt& drive)
{
    const CMwNodRef<CTestFamily> parent(new CTestFamily), child(new CTestFamily), friendOfBoth(new CTestFamily);
    friendOfBoth->Age = 30;
    const SResult saved = CSystemArchiveNod::SaveNodToFile(drive + u"Friends\\Best\\Ann.Test.Kvz", *friendOfBoth);
    if (!saved) return saved;
    // The same child is listed twice, to show that loading gives one shared object and not two
    // equal ones.
    parent->Children = { child, child };
    parent->Best = child->Best = friendOfBoth;
    parent->Portrait = friendOfBoth->Fid;
    return CSystemArchiveNod::SaveNodToFile(drive + u"Family\\Bob.Test.Kvz", *parent);
}

// A file names others by their place relative to itself. Here, one process saves the files, and another loads them.
TEST(ResourceFiles, LoadTheFilesThatTheyReferTo)
{
    for (const CFastStringInt drive : { u":data:\\GameData\\", u":user:\\" }) {
        CInstallation files;
        // The statement runs in a child process, so none of the saved objects exist in this one. A
        // successful save is negated to exit code 0, and _Exit leaves without running exit
        // handlers.
        EXPECT_EXIT(std::_Exit(!SaveFamily(drive)), testing::ExitedWithCode(0), "");
        files.Restart();
        // The path is in lower case although the file was saved with capitals: names are found
        // regardless of case. Further down, the capitalised path must give this same object while
        // it is held.
        const CMwNodRef<CTestFamily> parent = LoadFamily(drive + u"family\\bob.test.kvz");
        ASSERT_TRUE(parent);
        ASSERT_EQ(parent->Children.size(), 2u);
        EXPECT_EQ(parent->Children[0].Get(), parent->Children[1].Get());
        ASSERT_TRUE(parent->Best);
        EXPECT_EQ(parent->Best->Age, 30u);
        EXPECT_EQ(parent->Best.Get(), parent->Children[0]->Best.Get());
        EXPECT_EQ(parent->Portrait.Get(), parent->Best->Fid);
        EXPECT_EQ(parent->Portrait->GetFullFileName(true), drive + u"Friends\\Best\\Ann.Test.Kvz");
        EXPECT_EQ(LoadFamily(drive + u"Family\\Bob.Test.Kvz").Get(), parent.Get());

        // The name is kept before the file is deleted, to compare it with what the dependency
        // search reports as missing after the restart.
        const CFastStringInt needed = parent->Portrait->GetFullFileName();
        ASSERT_TRUE(parent->Portrait->DeleteOnDisk(true));
        files.Restart();
        std::vector<CFastStringInt> missing;
        CSystemArchiveNod::CollectFileDependencies(*files->GetFidByPath(drive + u"Family\\Bob.Test.Kvz"), &missing);
        ASSERT_FALSE(missing.empty());
        EXPECT_EQ(missing[0], needed);
    }
}

// Makes a chain of files, each of which needs the one before it.
TEST(ResourceFiles, LoadChainsOfReferencesUpToALimit)
{
    CInstallation files;
    // Adding 10000 gives every number from 0 to 1024 five digits. The names then have equal
    // length, and one can replace another inside a file without moving the bytes behind it.
    const auto nameOf = [](int number) { return std::to_string(10000 + number) + ".Kvz"; };
    const auto load = [&](int number) { return LoadFamily(u":user:\\" + Widen(nameOf(number))); };
    {
        const CMwNodRef<CTestFamily> first(new CTestFamily), second(new CTestFamily);
        second->Best = first;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\10000.Kvz", *first));
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\10001.Kvz", *second));
    }
    // The second file serves as the pattern for the rest, with only the name of the needed file
    // exchanged. For i = 2, "10000.Kvz" becomes "10001.Kvz", and the result is written as
    // 10002.Kvz.
    const CFastString second = files.Disk.Read("user/10001.Kvz");
    for (int i = 2; i <= 1024; ++i) {
        CFastString file = second;
        Replace(file, nameOf(0), nameOf(i - 1));
        files.Disk.Write("user/" + nameOf(i), file);
    }
    const CLogCapture log;
    // File 1024 needs a chain of 1025 files, counting number 0, which is one too many. File 1023
    // needs 1024 files and loads, even directly after the failure.
    EXPECT_FALSE(load(1024));
    EXPECT_NE(log.Text.find("Too many files need each other"), log.Text.npos);
    EXPECT_TRUE(load(1023));
}

TEST(ResourceFiles, CircularReferencesLoadOnlyForAllowedClasses)
{
    CInstallation files;
    const auto save = [](CTestFamily& nod, const char16_t* path) {
        return CSystemArchiveNod::SaveNodToFile(path, nod);
    };
    {
        const CMwNodRef<CTestFamily> ann(new CTestFamily), bob(new CTestFamily);
        // Ann is saved twice, because a reference needs a file to name. She gets her file first,
        // Bob's file then refers to it, and the second save adds her reference to Bob.
        ASSERT_TRUE(save(*ann, u":user:\\Ann.Kvz"));
        bob->Best = ann;
        ASSERT_TRUE(save(*bob, u":user:\\Bob.Kvz"));
        ann->Best = bob;
        ASSERT_TRUE(save(*ann, u":user:\\Ann.Kvz"));
        // Objects that hold each other would outlive this scope, and the loads below would find
        // them in memory instead of reading the files.
        ann->Best = {};
    }
    // The first pass expects the ring to be refused, the second allows the class and expects it to
    // load. The order matters, because the permission stays in the list until the end of the test.
    for (const bool isExpected : { false, true }) {
        const CLogCapture quiet;
        if (isExpected) CSystemArchiveNod::ClassesAllowedInRings.push_back(ClassIdOf<CTestFamily>);
        const CMwNodRef<CTestFamily> ann = LoadFamily(u":user:\\Ann.Kvz");
        ASSERT_EQ(bool(ann), isExpected);
        if (!ann) continue;
        EXPECT_EQ(ann->Best->Best.Get(), ann.Get());
        // The loaded ring is opened as well, so that both objects can be released.
        ann->Best->Best = {};
    }
    CSystemArchiveNod::ClassesAllowedInRings.pop_back();
}

// With `ifChanged`, a file whose bytes would stay the same is not even replaced: it keeps its inode.
TEST(ResourceFiles, AreReplacedOnlyWhenTheyChange)
{
    CInstallation files;
    const CMwNodRef<CTestFamily> nod(new CTestFamily);
    const auto save = [&] { return CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *nod, nullptr, 8, true); };
    // An inode tells a replaced file from an untouched one even if both saves fall within the same
    // tick of the file system's clock.
    const auto inode = [&] {
        struct stat status = {};
        stat((files.Disk.Host / "user/A.Kvz").c_str(), &status);
        return status.st_ino;
    };
    ASSERT_TRUE(save());
    const auto first = inode();
    ASSERT_TRUE(save());
    EXPECT_EQ(inode(), first);
    nod->Age = 1;
    ASSERT_TRUE(save());
    EXPECT_NE(inode(), first);
}

TEST(ResourceFiles, SavingOnAFullDiskKeepsTheOldFile)
{
    CInstallation files;
    const CMwNodRef<CTestFamily> nod(new CTestFamily);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *nod));
    const std::string before = files.Disk.Read("user/A.Kvz");
    // A thousand children with widely differing ages make the file larger than the limit of 4096
    // bytes set below, even if it is compressed.
    for (u32 i = 0; i < 1000; ++i) (nod->Children.emplace_back(new CTestFamily))->Age = i * 0x01234567;

    // By default this signal ends the process when a write passes the limit. Ignored, it lets the
    // write fail with an error that the save can report.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered. A process without privileges could not raise the hard limit
    // again afterwards.
    const rlimit small = { 4096, old.rlim_max };
    setrlimit(RLIMIT_FSIZE, &small);
    {
        const CLogCapture quiet;
        EXPECT_FALSE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *nod));
        EXPECT_FALSE(CSystemArchiveNod::SaveNodToFile(u":user:\\B.Kvz", *nod));
        EXPECT_NE(quiet.Text.find("/B.Kvz : File too large\n"), std::string::npos) << quiet.Text;
    }
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(files.Disk.Read("user/A.Kvz"), before);
    // A failed save of a new file must leave no entry behind, just as the failed save of A leaves
    // the old bytes.
    EXPECT_EQ(files->GetFidByPath(u":user:\\B.Kvz"), nullptr);
    EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *nod));
}

TEST(ResourceFiles, LoadOnceForTheSameParameters)
{
    CInstallation files;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz", *CMwNodRef<CTestFamily>(new CTestFamily)));
    const CMwNodRef<CTestFamily> plain = LoadFamily(u":user:\\A.Kvz");
    ASSERT_TRUE(plain);
    EXPECT_EQ(LoadFamily(u":user:\\A.Kvz").Get(), plain.Get());
    CSystemFidParameters winter, other;
    // The object in this file depends on "Season" but not on "Other". Only a parameter that
    // matters may lead to a second object.
    winter.SetParam(CSystemFidParameters::SParam_Id(CMwId("Season"), 4));
    other.SetParam(CSystemFidParameters::SParam_Id(CMwId("Other"), 4));
    {
        const CSystemFidParameters::CPush push(other);
        EXPECT_EQ(LoadFamily(u":user:\\A.Kvz").Get(), plain.Get()) << "does not depend on it";
    }
    // This push lasts to the end of the test, unlike the one above, which ends with its block.
    const CSystemFidParameters::CPush push(winter);
    const CMwNodRef<CTestFamily> shaped = LoadFamily(u":user:\\A.Kvz");
    ASSERT_TRUE(shaped);
    EXPECT_NE(shaped.Get(), plain.Get());
    EXPECT_EQ(LoadFamily(u":user:\\A.Kvz").Get(), shaped.Get());
    // The shaped object has a file entry of its own, whose name continues after a question mark,
    // so the plain object keeps its place.
    EXPECT_TRUE(shaped->Fid->FileName.starts_with(u"A.Kvz?"));
    const CLogCapture quiet;
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFid(*shaped->Fid, *shaped)) << "the file holds the plain one";
}

// An interrupted copy leaves part of a file. Nothing half-read stays in memory, so the whole file loads afterwards.
TEST(ResourceFiles, TruncatedFilesDoNotLoad)
{
    CInstallation files;
    files.Disk.Write("user/Friend.txt");
    files.Disk.Write("app/GameData/Friend.txt");
    for (const char* folder : { "user/", "app/GameData/" })
        for (u32 options : { 0, 10 }) {
            const std::string name = folder + std::string("A.Kvz");
            const CFastStringInt path = files.Disk.Path + WidenLatin1(name);
            {
                // These objects must be gone before the loads below, which would otherwise succeed
                // from memory however short the file is.
                const CMwNodRef<CTestFamily> nod(new CTestFamily), child(new CTestFamily);
                nod->Age = 5;
                nod->Children = { child, child };
                nod->Portrait = files->GetFidByPath(files.Disk.Path + WidenLatin1(folder) + u"Friend.txt");
                ASSERT_TRUE(nod->Portrait);
                // The options become 8 and 10. The second set compresses the body, as the message
                // expected below shows.
                ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *nod, nullptr, options | 8));
            }
            const std::string whole = files.Disk.Read(name);
            // Every length from 0 to one byte less than the whole is tried, so the cut falls once
            // behind each byte of the header and the body.
            for (size_t size = 0; size < whole.size(); ++size) {
                files.Disk.Write(name, whole.substr(0, size));
                CLogCapture log;
                EXPECT_FALSE(LoadFamily(path)) << size;
                // Only the loss of the very last byte is sure to hit the compressed body. Shorter
                // pieces may end in the header and fail with another message.
                const bool isBodyCut = options == 10 && size == whole.size() - 1;
                EXPECT_TRUE(!isBodyCut || log.Text.find("Could not read all compressed data.") != log.Text.npos);
            }
            files.Disk.Write(name, "no resource");
            CLogCapture log;
            EXPECT_FALSE(LoadFamily(path));
            EXPECT_NE(log.Text.find("Wrong .Kvz format : " + (files.Disk.Host / name).string() + "\n"), log.Text.npos)
                << log.Text;
            files.Disk.Write(name, whole);
            EXPECT_TRUE(LoadFamily(path));
        }
    // The user's file was noted as damaged, but has been loaded whole since. So the next start must not move it away.
    EXPECT_EQ(files.Disk.Read("user/CorruptedFiles.txt"), "");
    files.Restart();
    EXPECT_TRUE(LoadFamily(files.Disk.Path + u"user\\A.Kvz"));
}
