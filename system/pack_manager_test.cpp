/*
 * Runs the manager on a disk made for each test and checks both its descs and the files left
 * behind. Start sets up folders and manager anew over the same disk, so a test can save, start
 * again and load. The cases cover the index, a cache of another version, trimming, locators and
 * stored references.
 */
#include "system/pack_manager.h"

#include "tests/installation.h"

#include <gtest/gtest.h>

#include <chrono>

namespace {

// Written without quotes around the version, just as SaveCache does, since the test compares exact
// text.
constexpr const char* kHeader = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<cache version=5.0>\n";

class PackManager : public testing::Test {
public:
    PackManager() { Start(); }

    void Start()
    {
        // The manager and its descs go before the installation restarts, because they refer to its
        // fids.
        Manager = nullptr;
        Files.Restart();
        constexpr SSystemStdFolders::SDesc kKinds[] = {
            { u"Maps\\", SSystemStdFolders::kBoth },
            { u"Config\\", SSystemStdFolders::kOfUser },
            { u"Cache\\", SSystemStdFolders::kOfUser },
        };
        Folders.Register(*Files->GetDataFolder(), *Files->GetUserFolder(), kKinds);
        Manager = new CSystemPackManager(Folders);
        // 2 is the place of Cache in kKinds. The limit of 10 bytes matters only to TrimCache, and
        // that test sets its own.
        Manager->SetCacheFolder(Folders.GetFolder(SSystemStdFolders::kOfUser, 2), 10);
    }

    CSystemPackDesc& Describe(const char16_t* path) { return Manager->GetPackDescForFid(*Files->GetFidByPath(path)); }

    CInstallation Files;
    SSystemStdFolders Folders;
    CMwNodRef<CSystemPackManager> Manager;
};

} // namespace

TEST_F(PackManager, KeepsAnIndex)
{
    Files.Disk.Write("user/Maps/a&b.tga", "abc");
    // The file lies under :user: and has no locator, so SetUrl refuses the address and the
    // expected index has no url element.
    Describe(u":user:\\Maps\\a&b.tga").SetUrl("http://x//a");
    Manager->SaveCache();
    const std::string index = Files.Disk.Read("user/Config/checksum.txt");
    // Compared up to the last use, which comes from the file's write time and differs with each
    // run.
    EXPECT_EQ(index.substr(0, index.find("\t\t<lastuse>")),
              kHeader + std::string("\t<packdesc>\n\t\t<name>Maps\\a&amp;b.tga</name>\n\t\t<root>user</root>\n"
                                    "\t\t<file>Maps\\a&amp;b.tga</file>\n\t\t<checksum>0xBA7816BF8F01CFEA414140DE5DAE22"
                                    "23B00361A396177A9CB410FF61F20015AD</checksum>\n\t\t<size>3</size>\n"));
    EXPECT_TRUE(index.ends_with("\t</packdesc>\n</cache>")) << index;

    Start();
    Manager->LoadCache();
    ASSERT_EQ(Manager->PackDescs.size(), 1u);
    EXPECT_EQ(Manager->PackDescs[0]->Checksum, ComputeSha256("abc"));
    EXPECT_EQ(Manager->PackDescs[0]->GetFid(), Files->GetFidByPath(u":user:\\Maps\\a&b.tga"));
    // Size and time agree with the index, so the entry is taken as it stands and nothing needs
    // saving.
    EXPECT_FALSE(Manager->IsChanged);
}

// The files of another version are of no use, but nothing else is touched.
TEST_F(PackManager, EmptiesTheCacheOfAnotherVersion)
{
    for (const char* name : { "user/Cache/a.zip", "user/Cache/sub/b.zip", "user/Maps/c.zip" }) Files.Disk.Write(name);
    // A link inside the cache leads to Maps: the deletion has to remove the link without following
    // it to c.zip.
    std::filesystem::create_directory_symlink(Files.Disk.Host / "user/Maps", Files.Disk.Host / "user/Cache/link");
    Files.Disk.Write("user/Config/checksum.txt", "<cache version=4.0></cache>");
    Manager->LoadCache();
    EXPECT_TRUE(std::filesystem::is_empty(Files.Disk.Host / "user/Cache"));
    EXPECT_TRUE(std::filesystem::exists(Files.Disk.Host / "user/Maps/c.zip"));
}

TEST_F(PackManager, TrimsWhatWasNotUsedForLongest)
{
    // Seven files of 3 bytes make 21. The orphan and the one in sub get no desc; the last two are
    // passed over by name.
    for (const char* name : { "old.tga", "new.tga", "held.tga", "orphan.tga", "sub/old.tga", "checksum.txt", "x.tmp" })
        Files.Disk.Write(std::string("user/Cache/") + name, "abc");
    Describe(u":user:\\Cache\\old.tga").LastUse = { .Year = 2010, .Month = 1, .Day = 1 };
    Describe(u":user:\\Cache\\new.tga").LastUse = { .Year = 2011, .Month = 1, .Day = 1 };
    Describe(u":user:\\Cache\\held.tga").IsLocked = true;
    const auto names = [&] {
        std::string text;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Files.Disk.Host / "user/Cache"))
            if (entry.is_regular_file()) text += entry.path().filename().string() + " ";
        return text;
    };
    Manager->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), 16);
    // The orphan has no date and goes first, leaving 18, then old.tga from 2010, leaving 15, which
    // is below 16.
    Manager->TrimCache(); // 21 bytes: two files go
    EXPECT_EQ(names().find("orphan"), std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Cache/old.tga"));
    EXPECT_TRUE(std::filesystem::exists(Files.Disk.Host / "user/Cache/new.tga"));
    Manager->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), 1);
    // From 15 bytes only new.tga can still go. The other 12 stay above the limit of 1: one is
    // locked, one lies unknown in a subfolder, and two are not candidates.
    Manager->TrimCache();
    for (const char* name : { "held.tga", "sub/old.tga", "checksum.txt", "x.tmp" })
        EXPECT_TRUE(std::filesystem::exists(Files.Disk.Host / "user/Cache" / name)) << name;
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Cache/new.tga"));
}

TEST_F(PackManager, TakesLocatorsOnlyForSharedFiles)
{
    std::string list = "<locatorlist>";
    // Only the first name is accepted. The others lie in Config, climb out of the folder, reach
    // Config through Maps, or are in no shared folder.
    for (const char* name : { "Maps/good.Map.Kvz", "Config/x", "../x", "Maps/../Config/x", "other" })
        list += std::string("<locator><name>") + name +
                "</name><url>http://x/y</url><lastupdate>27/12/2012 10:05</lastupdate></locator>";
    Files.Disk.Write("user/Config/locators.txt", list + "</locatorlist>");
    ASSERT_TRUE(Manager->LoadLocatorList());
    ASSERT_EQ(Manager->PackDescs.size(), 1u);
    EXPECT_EQ(Manager->PackDescs[0]->Url, "http://x/y");
    EXPECT_EQ(Files.Disk.Read("user/Maps/good.Map.Kvz.loc"), "http://x/y");
    // The one entry is locators.txt itself, so no locator was written into Config.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Files.Disk.Host / "user/Config"), {}), 1);
}

TEST_F(PackManager, ReferencesAreReadFromEveryVersion)
{
    CMwNodRef<CSystemPackDesc> desc(&Manager->FindOrCreatePackDesc(ComputeSha256("abc"), u"Maps\\a.zip", nullptr));
    desc->SetUrl("http://x/a.zip");
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    Manager->ArchivePackDescRef(writer, &desc, false);
    // Each text has a four-byte length in front, lowest byte first: 10 characters make 14 bytes,
    // 14 make 18.
    const std::string name = std::string("\x0A\0\0\0Maps\\a.zip", 14),
                      url = std::string("\x0E\0\0\0http://x/a.zip", 18);
    // The first byte is the version. The last of the four is what the writer above produced.
    const std::string older[] = { std::string(1, '\0') + name, '\1' + name + url, '\2' + name + url,
                                  std::string(file.Bytes.begin(), file.Bytes.end()) };
    for (const std::string& stored : older) {
        CClassicBufferMemory buffer(std::vector<u8>(stored.begin(), stored.end()));
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        CMwNodRef<CSystemPackDesc> read;
        Manager->ArchivePackDescRef(reader, &read, false);
        ASSERT_TRUE(read) << int(stored[0]);
        EXPECT_EQ(read->Name, desc->Name);
        // Version 0 has no address, and FindByName without one passes over a desc that has one, so
        // a second desc of the same name is made.
        EXPECT_EQ(read.Get() == desc.Get(), stored[0] != 0) << "without an address it may be another one";
        // Reading to the exact end shows that each version took just the fields it stores.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
    }
    EXPECT_EQ(Manager->GetPackDescForUrl("ftp://server/x"), nullptr);
    // The host becomes the first folder, and an extension the address already has is not added
    // twice.
    EXPECT_EQ(Manager->GetPackDescForUrl("https://S/a/b.Map.Kvz", "Map.Kvz")->Name, u"S\\a\\b.Map.Kvz");
}
