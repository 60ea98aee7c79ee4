/*
 * Tests zips and packs as folders of the file system. Most tests build an archive in memory, write
 * it to the user folder, load it as an object and install it, after which its entries can be read
 * like other files. Others check which names and damaged contents are refused, how archives are
 * written, and what a pack's header holds. One loads objects from an archive thousands of times to
 * check its memory budget, and the last covers the cache that notices changes in a folder.
 */
#include "core/archive.h"
#include "core/log.h"
#include "core/ref_buffer.h"
#include "plug/container/file_fid_cache.h"
#include "plug/container/file_pack.h"
#include "plug/container/file_zip.h"
#include "system/archive_nod.h"
#include "system/redirects.h"
#include "tests/installation.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

namespace {

CClassicBufferMemory BufferOf(const std::string& bytes) { return CClassicBufferMemory({ bytes.begin(), bytes.end() }); }

class Container : public testing::Test {
public:
    CSystemFids& User() { return *Files->GetUserFolder(); }
    // The file has to be on the disk before it is looked up, because the result is dereferenced
    // without a test.
    CSystemFid& Write(const std::string& name, const std::string& content)
    {
        Files.Disk.Write("user/" + name, content);
        return *User().GetFidByPath(Widen(name));
    }
    // Gives the same word for a file that does not exist and for one that cannot be opened, so
    // that tests can compare plain strings. An empty file gives an empty string.
    std::string Read(const char16_t* path)
    {
        const CSystemFid* const fid = User().GetFidByPath(path);
        const std::unique_ptr<CClassicBuffer> file = fid ? fid->OpenForReading() : nullptr;
        if (!file) return "unreadable";
        const std::vector<u8> bytes = file->ReadRest();
        return { bytes.begin(), bytes.end() };
    }
    // Returns a pack without files. It gets the files of any zip archive that is appended to it.
    std::string EmptyPack()
    {
        CPlugFilePack pack;
        EXPECT_TRUE(pack.OpenForWriting(*User().GetOrCreateFidByPath(u"empty.pak")) && pack.CloseWriting());
        return Files.Disk.Read("user/empty.pak");
    }

    CInstallation Files;
    CLogCapture Log;
};

// `folder` matters for objects that refer to other files, such as the car that uses Red.kvz.
std::string ToFile(CMwNod& nod, CSystemFids* folder = nullptr)
{
    CClassicBufferMemory file;
    EXPECT_TRUE(CSystemArchiveNod::SaveNodToBuffer(file, nod, kSaveWithoutEditorData, folder));
    return { file.Bytes.begin(), file.Bytes.end() };
}

} // namespace

// An object that, while it is loaded, claims as much memory as its file says.
class CTestGlutton : public CMwNod {
    MW_CLASS(CTestGlutton, CMwNod)
    u32 Size = 0;
};
MW_CLASS_TABLE(CTestGlutton) = {
    .ClassId = 0x01FE1000,
    .Factory = MwNew<CTestGlutton>,
    .Chunks = {
        {0x000, kSaved, [](Self& glutton, CClassicArchive& archive) {
            archive.DoNat32(&glutton.Size);
            // Only reading claims memory. This lets a test save a huge Size without using up a
            // budget itself.
            if (!archive.IsWriting) archive.TakeFromBudget(glutton.Size);
        }},
    },
};

TEST_F(Container, EntriesAreFilesWhileItIsInstalled)
{
    CPlugFileFidCache stored;
    stored.FolderName = u"inside";
    CClassicBufferMemory saved;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToBuffer(saved, stored));
    // Only two of the six entries become files. The second and third differ just in case and in
    // needless path parts, so they are the same file and the first one wins. "sub/" is a folder,
    // and Windows allows neither a file called nul.txt nor a question mark in a name.
    const auto zip = LoadNodRefFromFid<CPlugFileZip>(
        Write("Red.zip", ZipOf({ { "sub/", "" },
                                 { "./sub//é.txt", "first" },
                                 { "SUB/É.txt", "second" },
                                 { "a.Test.Kvz", { saved.Bytes.begin(), saved.Bytes.end() } },
                                 { "nul.txt", "" },
                                 { "a?0", "" } })));
    ASSERT_TRUE(zip && zip->Install(&User(), true));
    // An archive that is already installed cannot be installed a second time.
    EXPECT_FALSE(zip->Install(&User(), true));
    // The entries are not on the disk as files of their own, so looking through the folders again
    // must not lose them.
    User().Browse(true);
    EXPECT_EQ(zip->ListFids().size(), 2u);
    EXPECT_EQ(Read(u"Red.zip\\Sub\\é.txt"), "first");

    CSystemFid& fid = *zip->GetRootFolder()->GetFidByPath(u"a.Test.Kvz");
    EXPECT_EQ(fid.GetContentClassId(), ClassIdOf<CPlugFileFidCache>);
    // Asking for the class of an entry does not count as use. Only the object loaded below does.
    EXPECT_FALSE(zip->IsContentInUse());
    const auto loaded = LoadNodRefFromFid<CPlugFileFidCache>(fid);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->FolderName, u"inside");
    EXPECT_TRUE(zip->IsContentInUse());
    // Entries of an installed zip can be read but not saved to.
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFid(fid, *loaded));
    fid.GetOrCreateUnusedFid();

    zip->UninstallAndDeleteFids();
    // The reference keeps the object alive after its file is gone, so its pointer to that file has
    // to be cleared.
    EXPECT_EQ(loaded->Fid, nullptr);
    EXPECT_TRUE(User().Trees.empty());
}

TEST_F(Container, InstallingDoesNotReplaceExistingFiles)
{
    Write("Maps/own.txt", "own");
    auto zip = LoadNodRefFromFid<CPlugFileZip>(
        Write("a.zip", ZipOf({ { "Maps/own.txt", "other" }, { "Maps/new.txt", "new" } })));
    // With false, the entries go straight into the target folder. With true, as in other tests,
    // they go into a folder named after the archive.
    ASSERT_TRUE(zip && zip->Install(&User(), false));
    EXPECT_EQ(Read(u"Maps\\own.txt") + Read(u"Maps\\new.txt"), "ownnew");
    EXPECT_FALSE(zip->HasInstalledFid(*User().GetFidByPath(u"Maps\\own.txt")));
    // Holds the entry's fid beyond the life of the zip, so that it can still be asked whether it
    // exists.
    const CMwNodRef<CSystemFid> held(User().GetFidByPath(u"Maps\\new.txt"));
    // Releasing the last reference to the zip takes its entries away again, but leaves the user's
    // own file.
    zip = nullptr;
    EXPECT_EQ(Read(u"Maps\\own.txt"), "own");
    EXPECT_FALSE(held->Exists());
}

TEST_F(Container, RefusesEntriesThatCouldLeaveTheirFolder)
{
    // A zip appended to an empty pack gives the pack the same entries, so one archive tests both
    // readers.
    const std::string packStart = EmptyPack();
    // Nothing else creates the folder "a" on the disk. Its existence therefore shows whether
    // extraction wrote something.
    const CMwNodRef<CSystemFids> target(&User().GetOrCreateFolderByPath(u"a\\b\\"));
    // "a/../x" would stay inside the folder but is refused as well, since it has a \"..\" part.
    // The good name has to come last: extracting it creates "user/a", which must not exist for the
    // names before it.
    for (const std::string name : { "/x", "\\x", "C:x", "C:/x", "..", "../x", "..\\x", "a/../../x", "a/../x", "x" }) {
        SCOPED_TRACE(name);
        const bool isGood = name == "x";
        const std::string archive = ZipOf({ { "good", "1" }, { name, "2" } });
        EXPECT_EQ(bool(LoadNodRefFromFid<CPlugFileZip>(Write("a.zip", archive))), isGood);
        EXPECT_EQ(bool(LoadNodRefFromFid<CPlugFilePack>(Write("a.pak", packStart + archive))), isGood);

        CPlugFileZip zip;
        ASSERT_TRUE(zip.OpenForWriting(*User().GetOrCreateFidByPath(u"new.zip")));
        // Writing follows the same rule for names as reading.
        EXPECT_EQ(zip.AddFile(*User().GetFidByPath(u"a.zip"), Widen(name)), isGood);

        CClassicBufferMemory buffer = BufferOf(archive);
        EXPECT_EQ(CPlugFileZip::ExtractBufferToFolder(buffer, *target), isGood);
        // If one name is bad, not even the entry "good" is extracted.
        EXPECT_EQ(std::filesystem::exists(Files.Disk.Host / "user/a"), isGood);
    }
    EXPECT_EQ(Files.Disk.Read("user/a/b/x"), "2");
}

TEST_F(Container, DamagedEntriesAreNotRead)
{
    // Stored without compression, so that the text can be found and changed in the archive's
    // bytes.
    const std::string sound = ZipOf({ { "a", "fine" }, { "b", "content" } }, false);
    std::string changed = sound, huge = sound;
    // "content" becomes "kontent". The length stays the same, so only the entry's checksum can
    // tell the difference.
    changed[changed.find("content")] = 'k';
    const auto zip = LoadNodRefFromFid<CPlugFileZip>(Write("a.zip", changed));
    ASSERT_TRUE(zip && zip->Install(&User(), true));
    // A damaged entry does not affect the others while the archive is installed.
    EXPECT_EQ(Read(u"a.zip\\a") + Read(u"a.zip\\b"), "fineunreadable");
    CClassicBufferMemory buffer = BufferOf(changed);
    EXPECT_FALSE(CPlugFileZip::ExtractBufferToFolder(buffer, User()));
    // Extraction is stricter: the sound entry "a" is not left behind either.
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/a"));

    // "PK\1\2" starts an entry of the zip's central directory, where the unpacked size takes bytes
    // 24 to 27, lowest first. The size of "fine" thus grows from 4 to 0x7F000004, about 2 GB.
    huge[huge.find("PK\1\2") + 27] = 0x7F; // the highest byte of the entry's unpacked size
    EXPECT_FALSE(LoadNodRefFromFid<CPlugFileZip>(Write("huge.zip", huge)));
    // The record that ends a zip takes 22 bytes here, so cutting off 30 removes it and damages the
    // directory before it.
    EXPECT_FALSE(LoadNodRefFromFid<CPlugFileZip>(Write("cut.zip", sound.substr(0, sound.size() - 30))));
    EXPECT_TRUE(LoadNodRefFromFid<CPlugFileZip>(Write("empty.zip", ZipOf({}))));
}

// If a resource file in a zip ends too early, CorruptedFiles.txt names the zip, which the next start moves away.
// Otherwise a damaged skin would fail again at every start. A file that only asks for too much memory is not noted,
// because the other files of the zip may still be good.
TEST_F(Container, NotesTheArchiveOfADamagedEntryAsCorrupted)
{
    const CMwNodRef<CTestGlutton> glutton = new CTestGlutton;
    std::string cut = ToFile(*glutton);
    // The object's data ends with Size, so without the last byte the file stops in the middle of a
    // value.
    cut.pop_back();
    // Asks for 4294967295 bytes, while the file itself is complete.
    glutton->Size = ~0u;
    const std::string greedy = ToFile(*glutton);
    const auto zip =
        LoadNodRefFromFid<CPlugFileZip>(Write("Red.zip", ZipOf({ { "a.Test.Kvz", cut }, { "b.Test.Kvz", greedy } })));
    ASSERT_TRUE(zip && zip->Install(&User(), true));
    CSystemFid* const entry = User().GetFidByPath(u"Red.zip\\a.Test.Kvz");
    std::u16string name;
    entry->GetMemberText("FullFileName", &name);
    // The entry has no path on the disk, which is why the note has to name the zip instead.
    EXPECT_EQ(name, u"<virtual>");
    // The greedy file is loaded first, while CorruptedFiles.txt is still empty, to show that it
    // adds nothing.
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromFid(*User().GetFidByPath(u"Red.zip\\b.Test.Kvz")));
    EXPECT_EQ(Files.Disk.Read("user/CorruptedFiles.txt"), "");
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromFid(*entry));
    EXPECT_EQ(Files.Disk.Read("user/CorruptedFiles.txt"), (Files.Disk.Host / "user/Red.zip").string());
}

// Each time a player tries another skin, the car is made anew from its pack, while the car without a skin stays loaded.
// A car that is unloaded must give its memory back to the budget of the pack, otherwise no further car could be loaded
// after many skins.
TEST_F(Container, UnloadedObjectsGiveBackTheirMemoryBudget)
{
    // 3000 cars of 40 parts make 120000 objects in all, but only one look is alive at a time
    // beside the plain car.
    constexpr u32 kLooks = 3000, kParts = 40;
    const CMwNodRef<CMwRefBuffer> car = new CMwRefBuffer;
    for (const char16_t* name : { u"Red.kvz", u"Blue.kvz" }) {
        const CMwNodRef<CMwRefBuffer> paint = new CMwRefBuffer;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *paint, &User()));
        // True only in the first round, so the car refers to Red.kvz. Blue.kvz is there to replace
        // it.
        if (car->GetCount() == 0) car->Add(paint.Get());
    }
    CSystemFid &red = *User().GetFidByPath(u"Red.kvz"), &blue = *User().GetFidByPath(u"Blue.kvz");
    for (u32 i = 0; i < kParts; ++i) car->Add(CMwNodRef<CMwRefBuffer>(new CMwRefBuffer).Get());
    const auto pack = LoadNodRefFromFid<CPlugFileZip>(Write("a.zip", ZipOf({ { "Car.kvz", ToFile(*car, &User()) } })));
    ASSERT_TRUE(pack && pack->Install(&User(), false));
    CSystemFid& file = *User().GetFidByPath(u"Car.kvz");
    const CMwNodRef<CMwNod> plain = CSystemArchiveNod::LoadNodFromFid(file);
    ASSERT_TRUE(plain);
    CSystemFidParameters skin;
    // While this is applied, Blue.kvz is used wherever the car asks for Red.kvz.
    skin.SetParam(CSystemFidParameters::SParam_Fid(red, &blue));
    const CSystemFidParameters::CPush worn(skin);
    for (u32 i = 0; i < kLooks; ++i) {
        const CMwNodRef<CMwNod> look = CSystemArchiveNod::LoadNodFromFid(file);
        // A different object from `plain` proves that the car was really loaded again. `look` is
        // released at the end of each round, which has to free its share of the budget.
        ASSERT_TRUE(look && look != plain) << i;
    }
}

TEST_F(Container, AFailedWriteKeepsTheOldArchive)
{
    const std::string text(1000, 'a');
    CSystemFid& target = Write("a.zip", "old");
    CSystemFid& source = Write("source", text);
    CSystemFid& later = *User().GetOrCreateFidByPath(u"Temp\\sub\\later.txt");
    // AddEntry accepts later.txt before it exists, and its content is only needed in CloseWriting.
    // The first call therefore fails at the very end, after the other files have been added.
    const auto write = [&] {
        CPlugFileZip zip;
        // The second argument is the Temp folder, and later.txt gets its name in the archive
        // relative to it: sub\later.txt.
        EXPECT_TRUE(zip.OpenForWriting(target, later.Folder->Parent) && zip.AddFile(source, u"raw.jpg") &&
                    zip.AddFile(source, u"small.txt") && zip.AddEntry(later, true));
        // Differs from raw.jpg only in case, so it would be the same file.
        EXPECT_FALSE(zip.AddFile(source, u"RAW.jpg"));
        return zip.CloseWriting();
    };
    EXPECT_FALSE(write());
    EXPECT_EQ(Read(u"a.zip"), "old");
    Write("Temp/sub/later.txt", "later");
    ASSERT_TRUE(write());
    // The text appears unchanged, so the .jpg was stored without compression. The .txt must have
    // been compressed, as two plain copies alone would take 2000 bytes.
    EXPECT_NE(Read(u"a.zip").find(text), std::string::npos);
    EXPECT_LT(target.GetSize(), 2 * text.size());
    const auto zip = LoadNodRefFromFid<CPlugFileZip>(target);
    ASSERT_TRUE(zip && zip->Install(&User(), true));
    EXPECT_EQ(Read(u"a.zip\\sub\\later.txt") + Read(u"a.zip\\small.txt"), "later" + text);
}

TEST_F(Container, PackStoresItsTitleChecksumAndIncludedPacks)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    CPlugFilePack::SIncludedPacksHeaders::SRecord().Archive(archive);
    // The size of a record is fixed by the file format, so a changed field would shift whatever
    // follows it.
    EXPECT_EQ(bytes.Bytes, std::vector<u8>(80)) << "no pack that players have could be read";

    CPlugFilePack base, middle, written;
    base.Checksum = { 1 };
    middle.Checksum = { 2 };
    // `written` includes `middle`, which includes `base`. The records become `middle` at level 0
    // and `base` at level 1.
    middle.IncludedPacks.AddPack(base);
    written.IncludedPacks.AddPack(middle);
    written.Header.TitleId = "Canyon";
    CSystemFid& fid = *User().GetOrCreateFidByPath(u"a.Pack.Kvz");
    ASSERT_TRUE(written.OpenForWriting(fid) && written.AddFile(Write("x", "content"), u"Media\\x") &&
                written.CloseWriting());

    const std::string file = Read(u"a.Pack.Kvz");
    // The length is given because the version number after the name contains zero bytes, where the
    // string would otherwise end.
    EXPECT_EQ(file.substr(0, 12), std::string("CorvPack\5\0\0\0", 12));
    const auto pack = LoadNodRefFromFid<CPlugFilePack>(fid);
    ASSERT_TRUE(pack && pack->Install(&User(), false));
    EXPECT_EQ(Read(u"Media\\x"), "content");
    EXPECT_EQ(pack->Header.TitleId, "Canyon");
    // The checksum covers what follows it: 8 bytes of name, 4 of version and 32 of SHA-256 make
    // 44.
    EXPECT_EQ(pack->Checksum, ComputeSha256(file.substr(44)));
    ASSERT_EQ(pack->IncludedPacks.Records.size(), 2u);
    EXPECT_EQ(pack->IncludedPacks.Records[1].Level, 1u);
    // Adding a pack that is already included indirectly makes no second record. It lowers the
    // level of the existing one from 1 to 0.
    pack->IncludedPacks.AddPack(base);
    ASSERT_EQ(pack->IncludedPacks.Records.size(), 2u);
    EXPECT_EQ(pack->IncludedPacks.Records[1].Level, 0u);

    SSha256 computed, stated;
    // The extra byte changes the computed checksum but not the one stated in the header. The other
    // buffer is a plain zip, which has no pack header to read.
    CClassicBufferMemory forged = BufferOf(file + "x"), other = BufferOf(ZipOf({ { "a", "b" } }));
    ASSERT_TRUE(ReadPackHeaderChecksum(forged, &computed, &stated));
    EXPECT_EQ(stated, pack->Checksum);
    EXPECT_NE(computed, stated);
    EXPECT_FALSE(ReadPackHeaderChecksum(other, &computed, &stated));
}

TEST_F(Container, AFolderCacheNoticesChangesOfTheDisk)
{
    // The file lies one folder below `maps`, so Update has to look into subfolders to notice it.
    const CSystemFids& maps = *Write("Maps/sub/a", "1").Folder->Parent;
    CPlugFileFidCache first;
    EXPECT_TRUE(first.Update(maps));
    // The copy goes through an archive, which shows that a cache that was saved and loaded still
    // matches the unchanged folder.
    const auto cache = CloneNodViaArchive(first);
    EXPECT_FALSE(cache->Update(maps));
    Write("Maps/sub/a", "12");
    EXPECT_TRUE(cache->Update(maps));
    // Update has taken in the change, so the same state is not reported twice.
    EXPECT_FALSE(cache->Update(maps));
}
