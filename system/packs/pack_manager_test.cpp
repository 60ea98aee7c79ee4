/*
 * Runs CSystemPackManager against a small installation on disk, and checks what it finds, stores
 * and deletes. The tests write files through Files.Disk, get their descriptions from Describe or
 * from references that they store and read back, and then look at the descriptions or at the disk.
 * A second call of Start stands for a restart of the program: what the new manager knows must come
 * from the disk, that is from the index in Config, from the names of the cached files and from the
 * notes in Cache/FileContents. Dates decide much here, so tests set them explicitly instead of
 * waiting.
 */
#include "system/packs/pack_manager.h"

#include "platform/processor_time.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"
#include "system/packs/author_files.h"
#include "system/packs/copied_contents.h"
#include "system/packs/shown_content.h"
#include "system/packs/used_files.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <gtest/gtest.h>

namespace {

// The index has to begin with exactly these bytes, including the version without quotation marks.
// EmptiesTheCacheOfAnotherVersion shows what a different version leads to.
constexpr const char* kHeader = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<cache version=5.0>\n";

// GoogleTest makes a new fixture for each test, so no test sees the files or descriptions of
// another. Within a test, the disk outlives a call of Start, but the manager does not.
class PackManager : public testing::Test {
public:
    PackManager() { Start(); }

    // Also called in the middle of tests. Afterwards, files and descriptions have to be looked up
    // anew. A description that is still needed for a comparison must be held by a CMwNodRef, as
    // ReferencesAreReadFromEveryVersion does with `desc`.
    void Start()
    {
        // The old manager has to go first, because it holds its cache folder and pointers to files
        // of the tree that is about to be restarted.
        Manager = nullptr;
        Files.Restart();
        // The order matters, because the tests use positions in this table as folder kinds: 2 is
        // the cache, which is set below, and 0 is Maps in
        // FileUrlsReachOnlyTheSelectedStandardFolder. A new folder should therefore be added at
        // the end.
        constexpr SSystemStdFolders::SDesc kKinds[] = {
            { u"Maps\\", SSystemStdFolders::kBoth },
            { u"Config\\", SSystemStdFolders::kOfUser },
            { u"Cache\\", SSystemStdFolders::kOfUser },
            { u"Skins\\", SSystemStdFolders::kOfUser },
        };
        Folders.Register(*Files->GetDataFolder(), *Files->GetUserFolder(), kKinds);
        Manager = new CSystemPackManager;
        Manager->SetStdFolders(Folders);
        // The limit is 10 bytes. Tests that call TrimCache set the folder again first, with a
        // limit that suits the sizes of their own files.
        Manager->SetCacheFolder(Folders.GetFolder(SSystemStdFolders::kOfUser, 2), 10);
    }

    // Sets the date of a file to `age` before now. A negative age gives a date in the future:
    // hours(-1) is one hour ahead, while hours(25) is a little more than a day ago. Like the paths
    // for Disk.Write, `path` begins at the host folder of the disk.
    void AgeFile(const std::string& path, std::chrono::hours age)
    {
        timespec time = { ::time(nullptr) - std::chrono::seconds(age).count(), 0 };
        // utimensat takes the time of the last access first and that of the last change second.
        // Both are set, so the file does not look recently used by one of them.
        const timespec readAndWritten[] = { time, time };
        utimensat(AT_FDCWD, (Files.Disk.Host / path).c_str(), readAndWritten, 0);
    }
    // Stores a reference and reads it back, as if it came from a map of another player. The
    // description that is written is made directly with `new`, not by the manager, so what comes
    // back shows which description the manager chooses for this checksum, name and address.
    CMwNodRef<CSystemPackDesc> ReadReference(const SSha256& checksum, const char16_t* name, const char* url)
    {
        CClassicBufferMemory file;
        CClassicArchive writer(file, CClassicArchive::Writes), reader(file, CClassicArchive::Reads);
        CMwNodRef<CSystemPackDesc> desc(new CSystemPackDesc(checksum, name, nullptr, nullptr));
        desc->SetUrl(url);
        CSystemPackManager::ArchivePackDescRef(writer, &desc, false);
        // Writer and reader share one buffer. Closing it ends the writing, and the reader then
        // begins with the first byte that was written.
        file.Close();
        // Reads into the same variable, so the written description is replaced by the one that was
        // found. ArchivePackDescRef is static and gets no manager as an argument; the tests count
        // on the fixture's manager answering.
        CSystemPackManager::ArchivePackDescRef(reader, &desc, false);
        return desc;
    }
    // The file must be on the disk already, because the result of GetFidByPath is dereferenced
    // without a check. Calling this again for the same file gives the same description, with a new
    // checksum if the file was replaced.
    CSystemPackDesc& Describe(const char16_t* path) { return Manager->GetPackDescForFid(*Files->GetFidByPath(path)); }

    // Members are destroyed in reverse order, so the fixture releases the manager first, then the
    // folders to which it keeps a pointer, and the files last. Moving Manager up would leave it
    // with a dangling pointer while it is destroyed.
    CInstallation Files;
    SSystemStdFolders Folders;
    CMwNodRef<CSystemPackManager> Manager;
};

} // namespace

TEST_F(PackManager, SavesItsIndexAndLoadsItAgain)
{
    Files.Disk.Write("user/Maps/a&b.tga", "abc");
    Describe(u":user:\\Maps\\a&b.tga").SetUrl("http://x//a");
    Manager->SaveCache();
    const std::string index = Files.Disk.Read("user/Config/checksum.txt");
    // The comparison stops before the time of the last use, which differs from run to run. The
    // part before it is fixed: the '&' of the name is escaped, the checksum is the SHA-256 of
    // "abc" in upper-case digits, and the size is 3 bytes.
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
    // Loading an index that still matches the disk must not mark it as changed, or each start
    // would write it again.
    EXPECT_FALSE(Manager->IsChanged);
}

// A new picture may have the size of the old one, and an older date, because archives keep the dates of their files. It
// may also have come while the game was running, before the index was saved.
TEST_F(PackManager, LoadCacheDetectsAReplacedFileWithAnOldDate)
{
    // Both contents have three bytes, so the size gives nothing away. If the index is saved early,
    // it holds a date one hour ahead, while the new file is two hours old; looking for a newer
    // date would miss the change. If it is saved late, the manager still has the checksum of "old"
    // while the disk has "new", and the index is younger than the file.
    for (const bool isSavedLater : { false, true }) {
        Files.Disk.Write("user/Maps/a.tga", "old");
        AgeFile("user/Maps/a.tga", std::chrono::hours(-1));
        Describe(u":user:\\Maps\\a.tga");
        if (!isSavedLater) Manager->SaveCache();
        Files.Disk.Write("user/Maps/a.tga", "new");
        AgeFile("user/Maps/a.tga", std::chrono::hours(2));
        if (isSavedLater) Manager->SaveCache();
        Start();
        Manager->LoadCache();
        ASSERT_EQ(Manager->PackDescs.size(), 1u);
        EXPECT_EQ(Manager->PackDescs[0]->Checksum, ComputeSha256("new")) << isSavedLater;
    }
}

// Three contents share one name here: "own" lies on the disk, while "other" and "newer" are known
// from references alone. The checksum decides first. The address decides for "newer", whose
// checksum nobody knows, so it gets the description of "other".
TEST_F(PackManager, ContentsWithTheSameNameAreKeptApart)
{
    Files.Disk.Write("user/Maps/a.tga", "own");
    CSystemPackDesc& own = Describe(u":user:\\Maps\\a.tga");
    const char* const url = "http://x/a.tga";
    const auto other = ReadReference(ComputeSha256("other"), u"Maps\\a.tga", url);
    EXPECT_NE(other.Get(), &own);
    EXPECT_EQ(other->Checksum, ComputeSha256("other"));
    EXPECT_EQ(other->Url, url);
    EXPECT_EQ(ReadReference(ComputeSha256("other"), u"Maps\\a.tga", url).Get(), other.Get());
    EXPECT_EQ(ReadReference(ComputeSha256("own"), u"Maps\\a.tga", url).Get(), &own);
    EXPECT_EQ(ReadReference(ComputeSha256("newer"), u"Maps\\a.tga", url).Get(), other.Get()) << "its address has it";
    // One of the references above had the checksum and the name of the user's file together with
    // an address. That must not attach the address to the user's file.
    EXPECT_EQ(own.Url, "");
}

// Covers two ways in which an address can get to a file of the user: an entry in the locator list,
// which must create no locator beside own.tga, and a locator that lies beside painted.tga already,
// which goes away together with the address.
TEST_F(PackManager, LocatorsDoNotReplaceTheUsersOwnFiles)
{
    for (const char* name : { "user/Maps/own.tga", "user/Maps/painted.tga" }) Files.Disk.Write(name, "own");
    Files.Disk.Write("user/Maps/painted.tga.loc", "http://x/painted.tga");
    Files.Disk.Write("user/Config/locators.txt",
                     "<locatorlist><locator><name>Maps/own.tga</name><url>http://x/y</url><lastupdate>27/12/2012 10:05"
                     "</lastupdate></locator></locatorlist>");
    // An entry that is passed over does not make the list unreadable, so the result is still true.
    EXPECT_TRUE(Manager->LoadLocatorList());
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Maps/own.tga.loc"));
    const CSystemPackDesc& painted =
        GetPackDescAndRemoveUrl(*Manager, *Files->GetFidByPath(u":user:\\Maps\\painted.tga"));
    EXPECT_FALSE(painted.AutoUpdate || painted.LocatorFid);
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Maps/painted.tga.loc"));
}

TEST_F(PackManager, NoticesThatAFileWasReplaced)
{
    Files.Disk.Write("user/Maps/a.tga", "old");
    CSystemPackDesc& desc = Describe(u":user:\\Maps\\a.tga");
    Files.Disk.Write("user/Maps/a.tga", "new");
    // The sizes are equal, and two writes in quick succession may get the same date if the file
    // system keeps coarse times. Moving the date by an hour makes the change visible for certain.
    std::filesystem::last_write_time(Files.Disk.Host / "user/Maps/a.tga",
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    // The description stays the same object and takes the new checksum, so references that are
    // held elsewhere follow the file.
    EXPECT_EQ(&Describe(u":user:\\Maps\\a.tga"), &desc);
    EXPECT_EQ(desc.Checksum, ComputeSha256("new"));
}

// Players empty their caches, and packs are closed. A file that has gone in this way has to be downloaded again.
TEST_F(PackManager, NoticesThatAFileHasGone)
{
    Files.Disk.Write("user/Maps/a.tga", "abc");
    const CMwNodRef<CSystemPackDesc> content = &Describe(u":user:\\Maps\\a.tga");
    std::filesystem::remove(Files.Disk.Host / "user/Maps/a.tga");
    // The file was removed without telling the manager. The reference still leads to the known
    // description, which keeps the checksum needed to ask for the file, but it must no longer
    // offer a file.
    EXPECT_EQ(ReadReference(content->Checksum, u"Maps\\a.tga", ""), content);
    EXPECT_FALSE(content->GetFid());
}

// Until their checksums are computed, files in packs share one mark, so only their names tell them apart.
TEST_F(PackManager, DistinguishesFilesInPacksByName)
{
    // The loop asks for 300 names, of which 150 differ: number 170 asks for "20.tga" again and
    // must get the description made in round 20. The lookup of "skins\\120.tga" afterwards shows
    // that names are compared without regard to case.
    constexpr int kCount = 150;
    for (int i = 0; i < 2 * kCount; ++i) {
        const CFastStringInt name = u"Skins\\" + Widen(std::to_string(i % kCount)) + u".tga";
        EXPECT_EQ(Manager->FindOrCreatePackDesc(CSystemPackDesc::kInContainer, name, nullptr).Name, name);
    }
    EXPECT_EQ(Manager->PackDescs.size(), size_t(kCount));
    EXPECT_TRUE(Manager->FindPackDescByChecksum(CSystemPackDesc::kInContainer, u"skins\\120.tga"));
}

// Another player may name a missing file by many names, and many versions of it. The same file may also lie here under
// many names.
TEST_F(PackManager, FindsExistingFilesAmongManyNamesAndVersions)
{
    constexpr int kCount = 150;
    const SSha256 checksum = ComputeSha256("block");
    const auto makeName = [](int i) { return u"Maps\\" + Widen(std::to_string(i)) + u".tga"; };
    // Leaves 150 missing names for one checksum, and 150 missing versions of Block.tga. The
    // versions differ in their first byte, which holds numbers up to 149 without wrapping around.
    for (int i = 0; i < kCount; ++i) {
        EXPECT_EQ(Manager->GetOrCreatePackDesc(checksum, makeName(i))->Name, makeName(i));
        Manager->GetOrCreatePackDesc({ u8(i), 3 }, u"Maps\\Block.tga");
    }
    Files.Disk.Write("user/Maps/Block.tga", "block");
    // This description is created after 300 others that share its checksum or its name. The
    // lookups below must still return it, because in SIndexKey a file that is here is ordered
    // before missing ones, and the order of creation counts only after that.
    CSystemPackDesc& block = Describe(u":user:\\Maps\\Block.tga");
    EXPECT_EQ(Manager->ResolvePackDescRef(checksum, block.Name, ""), &block);
    EXPECT_EQ(Manager->GetOrCreatePackDesc({}, block.Name), &block);
    EXPECT_EQ(Manager->FindPackDescByChecksum(checksum), &block);
    // Now the same content lies here under more and more names, so being present no longer
    // decides, and the name in the reference has to. The substr(5) cuts off "Maps\\", which the
    // path on the host needs with a slash.
    for (int i = 0; i < kCount; ++i) {
        Files.Disk.Write("user/" + ToUtf8(u"Maps/" + makeName(i).substr(5)), "block");
        CSystemPackDesc& same = Describe((u":user:\\" + makeName(i)).c_str());
        EXPECT_EQ(Manager->ResolvePackDescRef(checksum, same.Name, ""), &same);
    }
}

// Skins of strangers come with locators, which must not lead into the player's own network. An address that the player
// has typed may lead there, and is remembered as such.
TEST_F(PackManager, NewUrlsInLocatorsMayNotUsePrivateAddresses)
{
    const char* const url = "http://192.168.1.1/a";
    // The content of each file is its own path, so the two have different checksums. The lookup by
    // checksum further down relies on this.
    for (const char* name : { "user/Skins/a.tga", "user/Skins/b.tga" }) Files.Disk.Write(name, name);
    Files.Disk.Write("user/Skins/a.tga.loc", url);
    const CSystemPackDesc& strange = Describe(u":user:\\Skins\\a.tga.loc");
    EXPECT_EQ(strange.Url, url);
    EXPECT_FALSE(strange.MayUrlBeInPrivateNetwork);

    CSystemPackDesc& typed = Describe(u":user:\\Skins\\b.tga");
    EXPECT_TRUE(typed.WriteLocator(url) && typed.SetUrl(url));
    typed.MayUrlBeInPrivateNetwork = true;
    // The first round stores the address that the player typed, and the permission must survive
    // the restart. The second puts another address on the same host into the locator; the
    // permission belongs to the whole address, not to the host, so it must be gone.
    for (const char* const told : { url, "http://192.168.1.1/reboot" }) {
        Manager->SaveCache();
        // Makes the index an hour older than the changed locator, so that the locator is clearly
        // the newer source of the address.
        if (told != url) AgeFile("user/Config/checksum.txt", std::chrono::hours(1));
        Files.Disk.Write("user/Skins/b.tga.loc", told);
        Start();
        Manager->LoadCache();
        const CSystemPackDesc* const read = Manager->FindPackDescByChecksum(ComputeSha256("user/Skins/b.tga"));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->Url, told);
        EXPECT_EQ(read->MayUrlBeInPrivateNetwork, told == url);
    }
}

TEST_F(PackManager, RescanDeletesNotesAboutFilesGoneFromTheCache)
{
    for (const char* const name : { "a", "b" }) {
        const SSha256 checksum = ComputeSha256(name);
        // The file does not exist yet, so its entry is created under the name that the cache would
        // give it. The content written next is the text whose checksum is in that name.
        CSystemFid& file =
            *Files->GetFolderByPath(u":user:\\Cache")
                 ->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(Widen(name) + u".tga", checksum));
        ASSERT_TRUE(file.WriteContent(name));
        Files.Disk.Write(std::string("user/Maps/") + name, name);
        const CSystemFid& map = *Files->GetFidByPath(u":user:\\Maps\\" + Widen(name));
        Manager->NoteFilesUsedBy(map, { &Manager->FindOrCreatePackDesc(checksum, Widen(name) + u".tga", &file) });
        ASSERT_EQ(Manager->FindFilesUsedBy(map, false).size(), 1u);
        // The file may be deleted only after its note was written and found. The note on map "a"
        // then names nothing that is still in the cache, while the one on map "b" has to survive
        // the rescan.
        if (name == std::string("a")) ASSERT_TRUE(file.DeleteOnDisk(false));
    }
    Manager->RescanCache();
    const std::filesystem::directory_iterator notes(Files.Disk.Host / "user/Cache/FileContents");
    EXPECT_EQ(std::distance(begin(notes), end(notes)), 1);
    EXPECT_EQ(Manager->FindFilesUsedBy(*Files->GetFidByPath(u":user:\\Maps\\b"), false).size(), 1u);
}

// The cache holds notes on what maps were made with. Notes by older programs are read, and those by newer ones stay as
// they are, because both programs may use the same folder in turns.
TEST_F(PackManager, ReadsOldNotesOfUsedFilesAndKeepsNewerOnes)
{
    const SSha256 checksum = ComputeSha256("sign"), none = {};
    CSystemFid& sign = *Files->GetFolderByPath(u":user:\\Cache")
                            ->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(u"Sign.tga", checksum));
    ASSERT_TRUE(sign.WriteContent("sign"));
    Files.Disk.Write("user/Cup.Map.Kvz", "a map");
    const CSystemFid& map = *Files->GetFidByPath(u":user:\\Cup.Map.Kvz");
    const CUsedFilesRecorder::FContents contents = { &Manager->FindOrCreatePackDesc(checksum, u"Sign.tga", &sign) };
    Manager->NoteFilesUsedBy(map, contents);

    // Only one note was written, so the first entry of the folder is that note. Its path is made
    // relative to the host folder, as Disk.Read and Disk.Write expect.
    const std::filesystem::directory_iterator notes(Files.Disk.Host / "user/Cache/FileContents");
    const std::string note = std::filesystem::relative(notes->path(), Files.Disk.Host);
    const std::vector<u8> bytes =
        Hex("12 00 00 00 3A 75 73 65 72 3A 5C 43 75 70 2E 4D 61 70 2E 4B 76 7A  01 00 00 00" + ToHex(checksum) +
            "08 00 00 00 53 69 67 6E 2E 74 67 61  00 00 00 00" + ToHex(none));
    // The older form ends before the size of the map. A rescan adds it in eight bytes: "a map" has
    // five bytes, so 5 and seven zeros follow. The form with the prefix stands for a newer
    // program. It yields no files, and a rescan must leave it as it is, byte for byte.
    const std::string first(bytes.begin(), bytes.end()), newer = "\x09\xFF\xFF\xFF" + first;
    Files.Disk.Write(note, first);
    EXPECT_EQ(Manager->FindFilesUsedBy(map, false).size(), 1u);
    Manager->RescanCache();
    EXPECT_EQ(Files.Disk.Read(note), first + std::string("\5\0\0\0\0\0\0\0", 8)) << "now with the size of the map";
    Files.Disk.Write(note, newer);
    EXPECT_EQ(Manager->FindFilesUsedBy(map, false).size(), 0u);
    Manager->RescanCache();
    EXPECT_EQ(Files.Disk.Read(note), newer);
}

// A player visits a host, and saves the host's map. The saved map keeps the host's picture Lamp.tga, although the
// player has another file of that name. This must hold even if the program is killed afterwards, if the cache is
// full, and if the map was renamed or restored from a backup.
TEST_F(PackManager, KeepsTheContentsThatAMapWasSavedWith)
{
    constexpr const char16_t* kLamp = u"Skins\\Lamp.tga";
    const SSha256 ofHost = ComputeSha256("host's");
    // The name in the cache carries the checksum, so ResolvePackDescRef can find the host's
    // picture although no index was saved.
    const std::string cached = "user/Cache/" + ToUtf8(CSystemPackManager::MakeCacheFileName(kLamp, ofHost));
    Files.Disk.Write(cached, "host's");
    Files.Disk.Write("user/Skins/Lamp.tga", "own");
    Files.Disk.Write("user/Maps/Cup.Map.Kvz", "a map");
    Manager->NoteFilesUsedBy(*Files->GetFidByPath(u":user:\\Maps\\Cup.Map.Kvz"),
                             { Manager->ResolvePackDescRef(ofHost, kLamp, "") });
    const auto find = [&](const char16_t* map, bool isByUser) {
        const auto contents = Manager->FindFilesUsedBy(*Files->GetFidByPath(map), isByUser);
        return contents.size() == 1 && contents[0]->Checksum == ofHost && contents[0]->Name == kLamp;
    };
    // Returns whether the host's picture was deleted. It has six bytes and the limit is one, so it
    // can stay only because a file of the user needs it.
    const auto trim = [&] {
        Manager->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), 1);
        Manager->TrimCache();
        return !std::filesystem::exists(Files.Disk.Host / cached);
    };
    // No SaveCache comes before this restart. What NoteFilesUsedBy has learned must therefore be
    // on the disk already.
    Start();
    Manager->LoadCache();
    Manager->RescanCache();
    EXPECT_FALSE(trim());
    EXPECT_TRUE(find(u":user:\\Maps\\Cup.Map.Kvz", true));
    std::filesystem::rename(Files.Disk.Host / "user/Maps/Cup.Map.Kvz", Files.Disk.Host / "user/Maps/Moved.Map.Kvz");
    // After the renaming, the date changes too, so neither path nor date can connect the map with
    // its note.
    AgeFile("user/Maps/Moved.Map.Kvz", std::chrono::hours(-1));
    EXPECT_FALSE(trim());
    EXPECT_TRUE(find(u":user:\\Maps\\Moved.Map.Kvz", true));
    // Lamp.tga now differs from what it was when the map was saved, and its date is still before
    // that of the map, which was moved an hour ahead. Comparing these two dates alone would
    // therefore miss the change. With `isByUser` the present version replaces the host's, and
    // without it the host's version is still returned.
    Files.Disk.Write("user/Skins/Lamp.tga", "his new one");
    EXPECT_FALSE(find(u":user:\\Maps\\Moved.Map.Kvz", true)) << "authors see what they work at on their map";
    EXPECT_TRUE(find(u":user:\\Maps\\Moved.Map.Kvz", false));
    std::filesystem::remove(Files.Disk.Host / "user/Maps/Moved.Map.Kvz");
    Files.Disk.Write("user/Maps/Other.Map.Kvz", "b map");
    EXPECT_TRUE(trim()) << "another map of the same size does not need them";
}

// A map uses the same picture under two names. The picture was downloaded once, so it lies in the cache under one of
// them. Another map uses it only under the other name. This must hold even if the program was killed before it could
// save the index of the cache.
TEST_F(PackManager, KeepsAPictureUnderEachOfItsNames)
{
    constexpr const char16_t *kFirst = u"Skins\\A\\Flat.tga", *kSecond = u"Skins\\B\\Flat.tga";
    const SSha256 checksum = ComputeSha256("flat");
    const std::string cached = "user/Cache/" + ToUtf8(CSystemPackManager::MakeCacheFileName(kFirst, checksum));
    Files.Disk.Write(cached, "flat");
    Files.Disk.Write("user/Maps/Cup.Map.Kvz", "a map");
    Files.Disk.Write("user/Maps/Duel.Map.Kvz", "b map");
    CSystemPackDesc* const first = Manager->ResolvePackDescRef(checksum, kFirst, "");
    CSystemPackDesc& second = Manager->FindOrCreatePackDesc(checksum, kSecond, nullptr);
    // Both descriptions now share one file, whose name in the cache is made from kFirst. From that
    // file alone, the manager could not learn of kSecond.
    second.SetFid(first->GetFid());
    const auto count = [&](const char16_t* map) {
        return Manager->FindFilesUsedBy(*Files->GetFidByPath(map), false).size();
    };
    Manager->NoteFilesUsedBy(*Files->GetFidByPath(u":user:\\Maps\\Cup.Map.Kvz"), { first, &second });
    Manager->NoteFilesUsedBy(*Files->GetFidByPath(u":user:\\Maps\\Duel.Map.Kvz"), { &second });
    // The first round restarts with the saved index. The second deletes the index, so both names
    // have to come back from the cached file and the notes.
    for (const bool isKilled : { false, true }) {
        Manager->SaveCache();
        if (isKilled) std::filesystem::remove(Files.Disk.Host / "user/Config/checksum.txt");
        Start();
        Manager->LoadCache();
        Manager->RescanCache();
        EXPECT_EQ(count(u":user:\\Maps\\Duel.Map.Kvz"), 1u);
        EXPECT_EQ(count(u":user:\\Maps\\Cup.Map.Kvz"), 2u);
    }
    // Now just Duel.Map.Kvz needs the picture, and under the name that the cached file does not
    // show. The four bytes exceed the limit of one, so a trim that went by the name of the file
    // would delete them.
    std::filesystem::remove(Files.Disk.Host / "user/Maps/Cup.Map.Kvz");
    Manager->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), 1);
    Manager->TrimCache();
    EXPECT_TRUE(std::filesystem::exists(Files.Disk.Host / cached));
}

TEST_F(PackManager, SavingKeepsIndexEntriesOfOtherPrograms)
{
    // A second manager stands for another program that uses the same cache. Neither loads the
    // index before saving.
    const CMwNodRef<CSystemPackManager> other = new CSystemPackManager;
    other->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), 10);
    for (const char16_t* const name : { u"a.tga", u"b.tga" }) {
        const SSha256 checksum = ComputeSha256(ToUtf8(name));
        CSystemFid* const file = Files->GetFolderByPath(u":user:\\Cache")
                                     ->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(name, checksum));
        ASSERT_TRUE(file->WriteContent(ToUtf8(name)));
        const CMwNodRef<CSystemPackManager>& packs = name[0] == u'a' ? Manager : other;
        // The address ends within a UTF-8 character.
        packs->FindOrCreatePackDesc(checksum, name, file).SetUrl("http://x/caf\xE9");
        // `other` saves last and was not told about a.tga. If it wrote just its own descriptions,
        // the entry of a.tga would be lost. It also has to cope with the broken character in the
        // address that was saved before.
        packs->SaveCache();
    }
    Start();
    Manager->LoadCache();
    EXPECT_TRUE(Manager->FindPackDescByChecksum(ComputeSha256("a.tga")));
    EXPECT_TRUE(Manager->FindPackDescByChecksum(ComputeSha256("b.tga")));
}

// The picture of a sign is drawn anew, so no file has the former checksum any more. Copies in memory and undo still
// find the sign's file.
TEST_F(PackManager, CopiedReferencesFindASignThatWasRedrawn)
{
    Files.Disk.Write("user/Skins/Sign.tga", "old");
    CMwNodRef<CSystemPackDesc> sign = &Describe(u":user:\\Skins\\Sign.tga"), copy;
    const SSha256 old = sign->Checksum;
    CMemoryCopyContents::FContents contents;
    CClassicBufferMemory bytes;
    CClassicArchive writer(bytes, CClassicArchive::Writes), reader(bytes, CClassicArchive::Reads);
    // Exists until the end of the test, so that both the writing and the reading of the reference
    // take place under it.
    const CMemoryCopyContents ofOriginal(&contents);
    // The reference is written before the picture changes, so the stored bytes hold the old
    // checksum.
    CSystemPackManager::ArchivePackDescRef(writer, &sign, false);
    bytes.Close();
    Files.Disk.Write("user/Skins/Sign.tga", "drawn anew");
    AgeFile("user/Skins/Sign.tga", std::chrono::hours(-1));
    EXPECT_FALSE(Manager->ResolvePackDescRef(old, u"Skins\\Sign.tga", "")->GetFid()) << "what others send is no file";
    // The same checksum and name that led to no file above lead to the sign here, because the
    // reference is a copy made in memory and not one that others sent.
    CSystemPackManager::ArchivePackDescRef(reader, &copy, false);
    EXPECT_EQ(copy, sign);
}

// The cache is emptied if its index was written in another version of the format. Files outside the cache must stay.
TEST_F(PackManager, EmptiesTheCacheOfAnotherVersion)
{
    for (const char* name : { "user/Cache/a.zip", "user/Cache/sub/b.zip", "user/Maps/c.zip" }) Files.Disk.Write(name);
    // The link leads from the cache to Maps. Emptying the cache has to remove the link itself;
    // following it would delete c.zip.
    std::filesystem::create_directory_symlink(Files.Disk.Host / "user/Maps", Files.Disk.Host / "user/Cache/link");
    Files.Disk.Write("user/Config/checksum.txt", "<cache version=4.0></cache>");
    Manager->LoadCache();
    EXPECT_TRUE(std::filesystem::is_empty(Files.Disk.Host / "user/Cache"));
    EXPECT_TRUE(std::filesystem::exists(Files.Disk.Host / "user/Maps/c.zip"));
}

TEST_F(PackManager, TrimsOrphansFirstThenLeastRecentlyUsedFiles)
{
    // Listed in the order in which they have to go, since the checks below count how many of the
    // first ones are gone: the two orphans, then the files by last use.
    const std::vector<std::string> removable = { "orphan1.tga", "orphan2.tga", "sub/old.tga", "a.tga", "new.tga" };
    const std::vector<std::string> kept = { "locked.tga",   "loaded.txt", "kept.tga", "sub/a.tga", "checksum.txt",
                                            "locators.txt", "x.tmp",      "x.loc",    "x.png" };
    for (const auto& names : { removable, kept })
        for (const std::string& name : names) Files.Disk.Write("user/Cache/" + name, "1");
    // Orphans, which have no CSystemPackDesc, are only removed after a day without use.
    for (const char* const orphan : { "orphan1.tga", "orphan2.tga" })
        AgeFile(std::string("user/Cache/") + orphan, std::chrono::hours(25));
    const u64 ahead = 2 * CurrentFileTime(); // the clock of the file's server may be ahead
    for (const char16_t* const name : { u"orphan2.tga", u"new.tga" })
        SetFileLastWriteTime(Files.Disk.Path + u"user\\Cache\\" + name, ahead);
    // The date of the file lies far ahead. If its year were taken over as it is, the file would
    // count as the most recently used one for centuries.
    EXPECT_LT(Describe(u":user:\\Cache\\new.tga").LastUse.Year, 2200u);
    // The server has given this young file an old date.
    SetFileLastWriteTime(Files.Disk.Path + u"user\\Cache\\x.png", 1);
    // The years are set by hand to give the order of `removable`: sub/old.tga in 2010, a.tga in
    // 2011 and new.tga in 2012.
    Describe(u":user:\\Cache\\new.tga").LastUse = { .Year = 2012, .Month = 1, .Day = 1 };
    Describe(u":user:\\Cache\\a.tga").LastUse = { .Year = 2011, .Month = 1, .Day = 1 };
    Describe(u":user:\\Cache\\sub\\old.tga").LastUse = { .Year = 2010, .Month = 1, .Day = 1 };
    Files.Disk.Write("user/Cache/old.tga"); // this file has the same name as one in the sub-folder
    Describe(u":user:\\Cache\\old.tga").IsLocked = true;
    Describe(u":user:\\Cache\\locked.tga").IsLocked = true;
    // The variable holds the loaded file until the end of the test, so the file counts as in use
    // during each trim.
    const auto loaded = CSystemArchiveNod::LoadNodFromFid(*Describe(u":user:\\Cache\\loaded.txt").GetFid());
    Manager->KeepCacheFile = [](CSystemFid& fid) { return fid.FileName == u"kept.tga"; };

    const auto exists = [&](const std::string& name) {
        return std::filesystem::exists(Files.Disk.Host / "user/Cache" / name);
    };
    // Reaching the limit is enough for a trim. With 14 bytes and a limit of 14, both orphans go,
    // although one would do, and 12 bytes are left. The limit of 12 takes sub/old.tga, and 11
    // takes a.tga. The limit of 1 takes new.tga as well, and the nine files in `kept` stay,
    // although they are still over it.
    const std::pair<u64, size_t> limitsAndGone[] = {
        { 15, 0 }, { 14, 2 }, { 12, 3 }, { 11, 4 }, { 1, 5 }
    }; // the files in the cache have 14 bytes together
    for (const auto& [limit, gone] : limitsAndGone) {
        Manager->SetCacheFolder(Files->GetFolderByPath(u":user:\\Cache"), limit);
        Manager->TrimCache();
        for (size_t i = 0; i < removable.size(); ++i)
            EXPECT_EQ(exists(removable[i]), i >= gone) << limit << removable[i];
    }
    for (const std::string& name : kept) EXPECT_TRUE(exists(name)) << name;
    EXPECT_TRUE(exists("old.tga"));
}

TEST_F(PackManager, TrimsTheCacheOnceItExceedsItsLimit)
{
    CSystemFids* const cache = Files->GetFolderByPath(u":user:\\Cache");
    Manager->SetCacheFolder(cache, 10);
    // Does what a finished download does: writes the file, gives it a description, so that it is
    // no orphan, reports its size, and then asks for a trim that may be put off.
    const auto add = [&](const char16_t* name, u32 yearOfUse) {
        CSystemFid& file = *cache->GetOrCreateFidByPath(name);
        EXPECT_TRUE(file.WriteContent("12345"));
        Manager->GetPackDescForFid(file).LastUse.Year = yearOfUse & 0xFFFF;
        Manager->AddToCacheSize(file);
        Manager->TrimCache(true);
    };
    const auto isThere = [&] { return std::filesystem::exists(Files.Disk.Host / "user/Cache/old.tga"); };
    Manager->TrimCache();
    add(u"old.tga", 2010);
    EXPECT_TRUE(isThere());
    // Now the cache has 10 bytes, which reaches the limit of 10 but not the 12.5 from which a trim
    // with `canWait` has to act. The plain TrimCache below does not wait, and takes the file of
    // 2010 before that of 2012.
    add(u"new.tga", 2012);
    EXPECT_TRUE(isThere()) << "the limit is exceeded by less than a quarter";
    Manager->TrimCache();
    EXPECT_FALSE(isThere());
}

TEST_F(PackManager, AScanDeletesStrayFilesButNoUnreadableOne)
{
    const SSha256 checksum = ComputeSha256("abc");
    const std::string lightMap = ToUtf8(CSystemPackManager::MakeCacheFileName(u"Maps\\A b.LightMap.zip", checksum));
    const auto cached = [&](const CFastStringInt& name) {
        return ToUtf8(CSystemPackManager::MakeCacheFileName(name, checksum));
    };
    // Endings such as .tmp and .loc make a file stray only if its name has no checksum: x.tmp
    // goes, but the cached form of a.tmp stays. The last name has an ending of 200 Cyrillic
    // letters, which are 400 bytes in UTF-8. Common file systems allow 255, so MakeCacheFileName
    // has to shorten it and still leave a name that the scan recognises.
    const std::vector<std::string> stray = { "bare", "x.tmp", "gone.tga.loc", "nameless.LightMap.zip" }, kept = {
        "good.zip",       "good.zip.loc",   "unreadable.zip", lightMap,
        cached(u"a.tmp"), cached(u"a.loc"), cached(u"a"),     cached(u"a." + CFastStringInt(200, u'\u0416'))
    };
    for (const auto& names : { stray, kept })
        for (const std::string& name : names) Files.Disk.Write("user/Cache/" + name, "1");
    const std::filesystem::path cache = Files.Disk.Host / "user/Cache";
    std::filesystem::resize_file(cache / "unreadable.zip", 0x100000000); // 4 GiB: too large to be read
    Files.Disk.Write("user/Cache/young.tmp");                            // another program may still write this file
    // Stray files are deleted only once they are old enough. An hour suffices, while young.tmp
    // keeps its fresh date.
    for (const std::string& name : stray) AgeFile("user/Cache/" + name, std::chrono::hours(1));
    Manager->RescanCache();
    EXPECT_TRUE(std::filesystem::exists(cache / "young.tmp"));
    // The rescan describes the light map and leaves the archives alone. Its checksum comes from
    // the name of the file: the content is "1", but it is found under the checksum of "abc".
    ASSERT_EQ(Manager->PackDescs.size(), 1u);
    EXPECT_TRUE(Manager->FindPackDescByChecksum(checksum, u"Maps\\A b.LightMap.zip"));
    // With `forZips`, good.zip gets a description with the checksum of its content. The light map
    // has one already, and unreadable.zip gets none but must not be deleted for that, which makes
    // two.
    Manager->ScanFolder(*Files->GetFolderByPath(u":user:\\Cache"), true);
    EXPECT_EQ(Manager->PackDescs.size(), 2u);
    EXPECT_TRUE(Manager->FindPackDescByChecksum(ComputeSha256("1")));
    for (const std::string& name : stray) EXPECT_FALSE(std::filesystem::exists(cache / name)) << name;
    for (const std::string& name : kept) EXPECT_TRUE(std::filesystem::exists(cache / name)) << name;
}

TEST_F(PackManager, FileUrlsReachOnlyTheSelectedStandardFolder)
{
    for (const char* name : { "user/Maps/a.tga", "user/Maps/ü.tga", "user/Config/b.tga" }) Files.Disk.Write(name);
    // Kind 0 is Maps. The file in Config exists, so the refusals below are due to its folder and
    // not to a missing file.
    Manager->SetStdFolders(Folders, 0);
    ASSERT_TRUE(Manager->GetPackDescForUrl("FILE://Maps/a.tga"));
    EXPECT_TRUE(Manager->GetPackDescForUrl("file://Maps/ü.tga"));
    EXPECT_FALSE(Manager->GetPackDescForUrl("file://Config/b.tga"));
    EXPECT_FALSE(Manager->GetPackDescForUrl("file://Maps/../Config/b.tga"));
}

TEST_F(PackManager, AssignsMissingContentToTheFolderInItsName)
{
    // No folder is passed, so it has to come from the path in the name. Without it, the manager
    // would not know where a download belongs.
    const CSystemPackDesc& desc = Manager->GetPackDescForNameAndUrl(u":user:\\Maps\\New.zip", {});
    EXPECT_FALSE(desc.GetFid());
    EXPECT_EQ(desc.Folder.Get(), Files->GetFolderByPath(u":user:\\Maps"));
    EXPECT_EQ(&Manager->GetPackDescForNameAndUrl(u":user:\\Maps\\New.zip", {}), &desc);
}

TEST_F(PackManager, TakesLocatorsOnlyForSharedFiles)
{
    std::string list = "<locatorlist>";
    // Only the first name leads to a folder for shared files. The others lead to Config, with
    // either kind of slash or by way of "..", out of the user folder, or to no standard folder at
    // all. They are passed over without making the list fail.
    for (const char* name :
         { "Maps/good.Map.Kvz", "Config/x", "Config\\x", "../x", "..\\x", "Maps/../Config/x", "other" })
        list += std::string("<locator><name>") + name +
                "</name><url>http://x/y</url><lastupdate>27/12/2012 10:05</lastupdate></locator>";
    Files.Disk.Write("user/Config/locators.txt", list + "</locatorlist>");
    ASSERT_TRUE(Manager->LoadLocatorList());
    ASSERT_EQ(Manager->PackDescs.size(), 1u);
    EXPECT_EQ(Manager->PackDescs[0]->Url, "http://x/y");
    EXPECT_EQ(Files.Disk.Read("user/Maps/good.Map.Kvz.loc"), "http://x/y");
    // The one file in Config is the list itself, so no locator was written there. The next check
    // looks for files beside the user folder, where "../x" would have led.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Files.Disk.Host / "user/Config"), {}), 1);
    EXPECT_EQ(Files.Disk.Names(), std::vector<std::string>{ "user" });
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/x.loc"));
}

TEST_F(PackManager, ReferencesAreReadFromEveryVersion)
{
    CMwNodRef<CSystemPackDesc> desc(&Manager->FindOrCreatePackDesc(ComputeSha256("abc"), u"Maps\\a.zip", nullptr));
    desc->SetUrl("http://x/a.zip");
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    Manager->ArchivePackDescRef(writer, &desc, false);
    // The lengths are given because a string made from the plain literal would end at the first
    // zero byte. 14 is the four bytes of the length and the 10 characters of the name; 18 is four
    // and the 14 of the address.
    const std::string name = std::string("\x0A\0\0\0Maps\\a.zip", 14),
                      url = std::string("\x0E\0\0\0http://x/a.zip", 18);
    // The first byte is the version. Version 0 has no address, and the last entry is what the
    // present writer produces.
    const std::string older[] = { std::string(1, '\0') + name, '\1' + name + url, '\2' + name + url,
                                  std::string(file.Bytes.begin(), file.Bytes.end()) };
    for (const std::string& stored : older) {
        CClassicBufferMemory buffer(std::vector<u8>(stored.begin(), stored.end()));
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        CMwNodRef<CSystemPackDesc> read;
        Manager->ArchivePackDescRef(reader, &read, false);
        ASSERT_TRUE(read) << int(stored[0]);
        EXPECT_EQ(read->Name, desc->Name);
        EXPECT_EQ(read.Get() == desc.Get(), stored[0] != 0) << "without an address it may be another one";
        // A reference lies in the middle of a map or replay. Reading a byte too few or too many
        // would spoil whatever follows it.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
    }
    // The new manager does not know the description, so checksum, name and address can come from
    // the stored bytes alone. `desc` is held from before the restart for the comparison.
    Start();
    file.Close();
    CClassicArchive reader(file, CClassicArchive::Reads);
    CMwNodRef<CSystemPackDesc> read;
    Manager->ArchivePackDescRef(reader, &read, false);
    EXPECT_EQ(std::tie(read->Checksum, read->Name, read->Url), std::tie(desc->Checksum, desc->Name, desc->Url));
    EXPECT_EQ(Manager->GetPackDescForUrl("ftp://server/x"), nullptr);
    // The host and the folders of the address become folders in the name, so files of the same
    // name from different hosts stay apart. An extension may have two parts.
    EXPECT_EQ(Manager->GetPackDescForUrl("https://S/a/b.Map.Kvz", "Map.Kvz")->Name, u"S\\a\\b.Map.Kvz");
}

// Maps name files, and a host who plays a map offers these files to others. Private files must not be among them.
TEST_F(PackManager, ReferencesFindOnlyFilesInSharedFolders)
{
    for (const char* name : { "user/Maps/a", "user/Config/a", "user/a" }) Files.Disk.Write(name, "secret");
    for (const auto& [name, isShared] :
         { std::pair(u"Maps\\a", true), { u"Config\\a", false }, { u"a", false }, { u"Maps\\..\\Config\\a", false } }) {
        // The reference has no checksum, so the name alone decides. All the files exist, and a
        // refused one still yields a description, but without a file.
        CMwNodRef<CSystemPackDesc> desc(new CSystemPackDesc({}, name, nullptr, nullptr)), read;
        CClassicBufferMemory file;
        CClassicArchive writer(file, CClassicArchive::Writes), reader(file, CClassicArchive::Reads);
        Manager->ArchivePackDescRef(writer, &desc, true);
        file.Close();
        Manager->ArchivePackDescRef(reader, &read, true);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->GetFid() != nullptr, isShared) << ToUtf8(name);
    }
}

// A host may name any number of files that a map is said to need. Describing 30,000 of them must not take minutes.
TEST_F(PackManager, LooksUpTensOfThousandsOfFilesQuickly)
{
    const auto ask = [&](const auto& getChecksum, const auto& getName) {
        // Counts the processor time of this thread, so that a busy machine does not make the test
        // fail. The bound is five seconds for each set of 30,000.
        const u64 start = GetThreadProcessorNs();
        for (int i = 0; i < 30'000; ++i) Manager->GetOrCreatePackDesc(getChecksum(i), getName(i));
        EXPECT_LT(GetThreadProcessorNs() - start, 5'000'000'000u) << "it used to take minutes";
    };
    const auto none = [](int) { return SSha256(); };
    // 30,000 fits into two bytes, so the checksums differ: 29,999 gives 0x2F, 0x75, 1. The last
    // byte keeps number 0 from being an empty checksum.
    const auto makeChecksum = [](int i) { return SSha256{ u8(i), u8(i >> 8), 1 }; };
    const auto makeName = [](int i) { return u"Maps\\" + Widen(std::to_string(i)); };
    // The four sets strain different lookups: many names without checksums, many versions of one
    // name, one name in other case among all these versions, and many names for one checksum.
    ask(none, makeName);
    ask(makeChecksum, [](int) { return u"Maps\\a"; });
    ask(none, [](int) { return u"Maps\\A"; });
    ask([](int) { return SSha256{ 9, 9, 9 }; }, makeName);
    const u64 start = GetThreadProcessorNs();
    // Nothing here has a file or is held, so the whole list has to go. Searching the list from its
    // start for each removal would take time that grows with the square of its length.
    Manager->RemovePackDescsWithoutFile();
    EXPECT_LT(GetThreadProcessorNs() - start, 10'000'000'000u);
    EXPECT_TRUE(Manager->PackDescs.empty());
}
