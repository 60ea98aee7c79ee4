/*
 * Checks skins from storage to effect: that entries survive the header and the file, that older
 * chunks still load, and that applied skins redirect files and undo this again. The fixture
 * GameSkin provides an installation with a data folder, and Skin as the object under test. Images
 * are saved with different widths, so LoadedWidth tells which file the redirects lead to. Store
 * and Reload share one file, "Car.Skin.kvz", and Reload gives up Skin, so a test has to go on with
 * the reference it returns.
 */
#include "plug/skin/game_skin.h"

#include "core/log.h"
#include "plug/container/file_zip.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_dds.h"
#include "system/packs/pack_manager.h"
#include "system/redirects.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/write_zip.h"

namespace {

// Each text follows its length in four bytes, lowest byte first: 0D 00 00 00 is 13 for
// "Cars\Skin.dds". The number of entries takes a single byte.
constexpr const char* kCarsHeader = R"(
    04  04 00 00 00 43 61 72 73  00 00 00 00  00 00 00 00   // version, "Cars", no painter
    01  00 40 02 09  04 00 00 00 53 6B 69 6E                // one DDS image "Skin"
    0D 00 00 00 43 61 72 73 5C 53 6B 69 6E 2E 64 64 73      // "Cars\Skin.dds"
    01 00 00 00  00 00 00 00                                // has mip maps; no other folder
)";
constexpr u32 kImage = ClassIdOf<CPlugFileImg>;

struct GameSkin : testing::Test {
    // The flag is static and would otherwise reach tests that run after
    // RefusesToSaveIfEntriesWouldBeLost.
    ~GameSkin() override { CPlugEngine::s_IsDedicatedServer = false; }

    CSystemFids& Data() { return *Files->GetDataFolder(); }
    CSystemFids* Folder(std::u16string_view path) { return &Data().GetOrCreateFolderByPath(path); }
    // Images are told apart by their widths.
    CSystemFid* StoreImage(std::u16string_view path, u32 width)
    {
        CPlugFileDds image;
        image.SetPixels({ EPlugImgFormat::Bgra, 4, width, 1 }, {});
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, image, &Data()));
        return Data().GetFidByPath(path);
    }
    static u32 LoadedWidth(CSystemFid* file)
    {
        return static_cast<CPlugFileImg&>(*LoadNodFromFidWithRedirects(*file)).Layout().Width;
    }
    static std::vector<u8> HeaderOf(CMwNodRef<CPlugGameSkin> skin)
    {
        CClassicBufferMemory bytes;
        CClassicArchive archive(bytes, CClassicArchive::Writes);
        CPlugGameSkin::ArchiveHeader(skin, archive);
        return bytes.Bytes;
    }
    static CMwNodRef<CPlugGameSkin> FromHeader(std::vector<u8> header)
    {
        CClassicBufferMemory bytes(std::move(header));
        CClassicArchive archive(bytes, CClassicArchive::Reads);
        CMwNodRef<CPlugGameSkin> skin;
        CPlugGameSkin::ArchiveHeader(skin, archive);
        // A header read with a wrong layout could still give plausible fields; bytes left over
        // reveal it.
        EXPECT_EQ(bytes.GetPosition(), bytes.GetSize());
        return skin;
    }
    SResult Store(CPlugGameSkin& skin) { return CSystemArchiveNod::SaveNodToFile(u"Car.Skin.kvz", skin, &Data()); }
    CMwNodRef<CPlugGameSkin> Reload()
    {
        Skin = nullptr;
        return LoadNodRefFromFid<CPlugGameSkin>(*Data().GetFidByPath(u"Car.Skin.kvz"));
    }

    CInstallation Files;
    CMwNodRef<CPlugGameSkin> Skin = new CPlugGameSkin;
};

} // namespace

TEST_F(GameSkin, HasItsDescriptionInTheHeader)
{
    CSystemFid* const paint = StoreImage(u"Cars\\Skin.dds", 1);
    Skin->DirName = "Cars";
    Skin->AddEntry(paint, "Skin", ClassIdOf<CPlugFileDds>, true);
    ASSERT_TRUE(Store(*Skin));
    // The bytes have "Skin" without a '*', because ArchiveSkin adds it after reading, not when
    // writing.
    EXPECT_EQ(ToHex(Skin->Fid->OpenHeaderChunk(0x090F4000)->Bytes), ToHex(Hex(kCarsHeader)));

    // The braces are evaluated from left to right, so Reload must come last: it sets Skin to null,
    // and LoadFromHeader still needs Skin->Fid.
    for (const auto& read : { FromHeader(Hex(kCarsHeader)), CPlugGameSkin::LoadFromHeader(*Skin->Fid), Reload() }) {
        EXPECT_EQ(read->DirName, "Cars");
        EXPECT_EQ(read->CustomizableNames, std::vector<CFastString>{ "*Skin" });
        EXPECT_EQ(read->CustomizableFids[0].Get(), paint);
        EXPECT_TRUE(read->CustomizableMipMaps[0]);
    }
}

TEST_F(GameSkin, SeveralEntriesKeepTheirNames)
{
    Skin->DirNameAlt = "Any";
    Skin->AddEntry(StoreImage(u"Skin.dds", 1), "Skin", kImage);
    Skin->AddEntry(Folder(u"Cars\\Sounds"), "Sounds", 0);
    Skin->AddEntry(nullptr, "None", kImage);
    const auto names = Skin->CustomizableNames;
    const auto defaults = Skin->CustomizableFids;
    ASSERT_TRUE(Store(*Skin));
    for (const auto& read : { FromHeader(HeaderOf(Skin)), Reload() }) {
        EXPECT_EQ(read->CustomizableNames, names);
        EXPECT_EQ(read->CustomizableFids, defaults);
        EXPECT_EQ(read->DirNameAlt, "Any");
    }
    // Each of these names meets one of the conditions under which a lone entry gets no '*'.
    for (const char* alone : { "Icon", "Sounds\\", "*Skin", "" }) {
        Skin = new CPlugGameSkin;
        Skin->AddEntry(nullptr, alone, kImage);
        EXPECT_EQ(FromHeader(HeaderOf(Skin))->CustomizableNames[0], alone);
    }
}

TEST_F(GameSkin, RefusesToSaveIfEntriesWouldBeLost)
{
    const CLogCapture quiet;
    for (int i = 0; i < 255; ++i) Skin->AddEntry(nullptr, "Skin", kImage);
    ASSERT_TRUE(Store(*Skin));
    const std::string before = Files.Disk.Read("app/GameData/Car.Skin.kvz");
    Skin->AddEntry(nullptr, "Skin", kImage);
    EXPECT_FALSE(Store(*Skin));

    // A dedicated server drops the entries after reading. If the empty skin could be saved, the
    // file would lose them, hence the comparison with `before`.
    CPlugEngine::s_IsDedicatedServer = true;
    const auto empty = Reload();
    EXPECT_TRUE(empty->CustomizableNames.empty());
    EXPECT_FALSE(Store(*empty));
    EXPECT_EQ(Files.Disk.Read("app/GameData/Car.Skin.kvz"), before);
}

TEST_F(GameSkin, ReadsOldChunks)
{
    const CLogCapture quiet;
    const SWord a = u8('a');
    // The words are two equal counts, no file (-1), and the name as a length and one byte. The
    // second chunk adds its sound to the image of the first.
    ASSERT_TRUE(Load(*Skin, MakeStoredObject(0x03031000, { 1, 1, -1, 1, a })));
    ASSERT_TRUE(Load(*Skin, MakeStoredObject(0x090F4001, { 1, 1, -1, 1, a })));
    EXPECT_EQ(Skin->CustomizableClassIds, (std::vector<u32>{ 0x09025000, 0x09030000 }));
    // Here come DirName "a", three counts, no file, the name and a class id of its own. This chunk
    // clears the two entries from before.
    ASSERT_TRUE(Load(*Skin, MakeStoredObject(0x090F4002, { 1, a, 1, 1, 1, -1, 1, a, 0x09005000 })));
    EXPECT_EQ(Skin->CustomizableClassIds, std::vector<u32>{ 0x09005000 });
    // Version 0 stores the default as a path even in this chunk. Version 2, further down, adds two
    // empty painter names and a mipmap flag at the end.
    ASSERT_TRUE(Load(*Skin, MakeStoredObject(0x090F4004, { u8(0), 0, u8(1), kImage, 1, a, 1, a })));
    EXPECT_EQ(Skin->CustomizableFids[0].Get(), Data().GetFidByPath(u"a"));
    EXPECT_TRUE(Load(*Skin, MakeStoredObject(0x090F4004, { u8(2), 0, 0, 0, u8(1), kImage, 1, a, 1, a, 1 })));
    EXPECT_FALSE(Load(*Skin, MakeStoredObject(0x090F4000, { 1, 2, -1, 1, a })));
    EXPECT_FALSE(Load(*Skin, MakeStoredObject(0x090F4004, { u8(5) })));
}

TEST_F(GameSkin, IgnoresPathsThatLeaveTheirFolder)
{
    // Builds a chunk of version 0 with one entry, because there the default is plain text, and
    // returns what is left of that default.
    const auto defaultOf = [&](std::string_view name, std::string_view path) {
        std::vector<SWord> words = { u8(0), 0, u8(1), kImage };
        for (const std::string_view text : { name, path }) {
            words.push_back(u32(text.size()));
            for (const char c : text) words.push_back(u8(c));
        }
        EXPECT_TRUE(Load(*Skin, MakeStoredObject(0x090F4004, words)));
        return Skin->CustomizableFids[0].Get();
    };
    EXPECT_TRUE(defaultOf("a;b\\c", "d\\x"));
    for (const char* outside : { "..\\..\\x", "a\\..\\..\\", "\\x", "../x", ":user:\\x" }) {
        EXPECT_FALSE(defaultOf("a", outside)) << outside;
        // One bad alternative is enough: "x" would be a valid default, but the list of names leads
        // out of the skin.
        EXPECT_FALSE(defaultOf(CFastString("*a;") + outside, "x")) << outside;
    }
    StoreImage(u"Secret.dds", 1);
    // The file exists one level above "Red", so null comes from the name being refused and not
    // from a missing file.
    EXPECT_FALSE(CPlugSkinSource(Folder(u"Red")).FindFile("..\\Secret", kImage));
}

TEST_F(GameSkin, ReplacesFilesWhileItIsApplied)
{
    CSystemFid *const paint = StoreImage(u"Skin.dds", 1), *const details = StoreImage(u"Details.dds", 2);
    // Either name will do for this entry: "Red" has "diffuse.dds", in another case, and "Blue" has
    // "Paint.dds". The '*' lets a single file of any name take its place.
    Skin->AddEntry(paint, "*Paint;Diffuse", kImage);
    Skin->AddEntry(details, "Details", kImage);
    Skin->AddEntry(Folder(u"Sounds"), "Noise", 0);
    StoreImage(u"Red\\diffuse.dds", 3);
    StoreImage(u"Red\\Details.dds", 4);
    StoreImage(u"Blue\\Paint.dds", 5);
    Files.Disk.Write("app/GameData/Blue/Details.txt");
    Files.Disk.Write("app/GameData/Red/Noise/Horn.wav");

    const CPlugSkinSource both[] = { Folder(u"Red"), Folder(u"Blue") };
    Skin->ApplyToFolders(both);
    EXPECT_TRUE(Skin->IsApplied());
    // Both folders have a match and the last one wins, so 5 and not 3. For `details`, "Blue" has
    // just a .txt, which is no image, so the 4 from "Red" remains.
    EXPECT_EQ(LoadedWidth(paint), 5u);
    EXPECT_EQ(LoadedWidth(details), 4u);
    EXPECT_EQ(&ApplyFolderRedirects(*Folder(u"Sounds")), Folder(u"Red\\Noise"));
    Skin->Unapply();
    EXPECT_EQ(LoadedWidth(paint), 1u);

    try {
        // A single file serves the entry with '*' and leaves `details` at 2. The exception shows
        // that the scope undoes its push while the stack unwinds.
        const CPlugGameSkin::CScope single(*Skin, StoreImage(u"Green.dds", 6));
        EXPECT_EQ(LoadedWidth(paint), 6u);
        EXPECT_EQ(LoadedWidth(details), 2u);
        throw CClassicBufferException();
    } catch (const CClassicBufferException&) {
        EXPECT_EQ(LoadedWidth(paint), 1u);
    }
}

TEST_F(GameSkin, AppliesFilesFromAnArchive)
{
    CSystemFid* const paint = StoreImage(u"Skin.dds", 1);
    Skin->AddEntry(paint, "Paint", kImage);
    StoreImage(u"Red.dds", 2);
    Files.Disk.Write("app/GameData/Red.zip", ZipOf({ { "paint.dds", Files.Disk.Read("app/GameData/Red.dds") } }));
    const auto archive = LoadNodRefFromFid<CPlugFileZip>(*Data().GetFidByPath(u"Red.zip"));
    ASSERT_TRUE(archive && archive->Install(Folder(u"Contents"), true));
    {
        const CPlugGameSkin::CScope applied(*Skin, archive->GetRootFolder());
        EXPECT_EQ(LoadedWidth(paint), 2u);
    }
    EXPECT_FALSE(archive->IsContentInUse());
}

TEST_F(GameSkin, AppliesASharedFileOnceItIsAvailable)
{
    Files->OnRegistered();
    CSystemPackManager& manager = *CSystemPackManager::s_Instance;
    manager.SetCacheFolder(Folder(u"Cache"), 1000);
    CSystemFid* const paint = StoreImage(u"Skin.dds", 1);
    Skin->AddEntry(paint, "*Other;Paint", kImage);
    Skin->AddEntry(Folder(u"Sounds"), "Noise\\", 0);
    // Gives the width of the image and the name of the folder in effect: "1Sounds" means both
    // defaults, "2Noise" both replacements.
    const auto shownWith = [&](CSystemPackDesc* content) {
        const CPlugGameSkin::CScope applied(*Skin, content);
        return std::to_string(LoadedWidth(paint)) + ToUtf8(ApplyFolderRedirects(*Folder(u"Sounds")).DirName);
    };
    CSystemPackDesc& single = manager.GetPackDescForFid(*StoreImage(u"Red.dds", 2));
    EXPECT_EQ(shownWith(&single), "2Sounds");
    EXPECT_EQ(shownWith(nullptr), "1Sounds");

    CSystemPackDesc& archive = manager.FindOrCreatePackDesc({ 7 }, u"Red.zip", nullptr);
    EXPECT_EQ(shownWith(&archive), "1Sounds") << "until it is here";
    const std::string image = Files.Disk.Read("app/GameData/Red.dds");
    Files.Disk.Write("app/GameData/Red.zip", ZipOf({ { "paint.dds", image }, { "Noise/Horn.wav", "" } }));
    archive.SetFid(Data().GetFidByPath(u"Red.zip"));
    for (const bool isValid : { false, true }) {
        archive.IsValid = isValid;
        EXPECT_EQ(shownWith(&archive), "2Noise") << "it is here";
    }
    manager.RestrictRemoteOnly = archive.IsRemoteOnly = true;
    EXPECT_EQ(shownWith(&archive), "1Sounds");
}

TEST_F(GameSkin, UnapplyRemovesOnlyItsOwnReplacements)
{
    CSystemFid* const paint = StoreImage(u"Skin.dds", 1);
    CMwNodRef<CPlugGameSkin> other = new CPlugGameSkin;
    for (const auto& skin : { Skin, other }) skin->AddEntry(paint, "*Skin", kImage);
    other->ApplyToFolder(StoreImage(u"Red.dds", 2));
    Skin->ApplyToFolder(StoreImage(u"Blue.dds", 3));
    Skin->Unapply();
    // The second call finds nothing of Skin's own to undo. It must not take away the push of
    // `other`, so the width stays 2.
    Skin->Unapply();
    EXPECT_EQ(LoadedWidth(paint), 2u);

    Skin->ApplyToFolder(Data().GetFidByPath(u"Blue.dds"));
    // This ends the older push of `other` beneath the newer one of Skin, so pushes need not end in
    // reverse order.
    other = nullptr;
    EXPECT_EQ(LoadedWidth(paint), 3u);
    Skin->Unapply();
    EXPECT_EQ(LoadedWidth(paint), 1u);
}

TEST_F(GameSkin, NamesSkinsForMenus)
{
    Skin->DirName = "Cars";
    Skin->DirNameAlt = "Any";
    // A folder matches only by its full name: "CarsOld" is not "Cars". Dots that belong to a
    // skin's name, as in "GT-1.2", stay for both packs and other files.
    const std::pair<CFastStringInt, CFastString> cases[] = {
        { u"Skins\\Cars\\Red.Pack.Kvz", "Red*" }, { u"skins\\cars\\Team\\Red.PAK", "Team\\Red*" },
        { u"Skins\\Cars\\Red.zip", "Red" },       { u"Skins\\Any\\Red.zip", "Red" },
        { u"Skins\\CarsOld\\a.zip", "" },         { u"Cars\\a.zip", "" },
        { u"Skins\\Cars\\GT-1.2.zip", "GT-1.2" }, { u"Skins\\Cars\\GT-1.2.Skin.Pack.Kvz", "GT-1.2*" },
    };
    for (const auto& [path, name] : cases) {
        EXPECT_EQ(ToUtf8(Skin->MakeSkinRelativeName(path)), name);
        const CSystemPackDesc desc({}, path, nullptr, nullptr);
        EXPECT_EQ(ToUtf8(Skin->GetSkinName(&desc)), name);
    }
    Skin->DirName = "";
    EXPECT_EQ(Skin->MakeSkinRelativeName(u"Skins\\Red.zip"), u"Red");
}

TEST_F(GameSkin, UsesTheIconOfTheSkinOrTheDefaultIcon)
{
    StoreImage(u"Red\\Icon.dds", 2);
    // "Red" has an icon, but without an entry for it the source is not asked.
    EXPECT_EQ(Skin->CreateIconBitmap(Folder(u"Red"))->Image->GetClassId(), ClassIdOf<CPlugFileGen>);
    Skin->AddEntry(StoreImage(u"Icon.dds", 1), "*icon", kImage);
    EXPECT_EQ(Skin->CreateIconBitmap(Folder(u"Red"))->Image->Layout().Width, 2u);
    const auto fallback = Skin->CreateIconBitmap(Folder(u"Blue"));
    EXPECT_EQ(fallback->Image->Layout().Width, 1u);
    EXPECT_EQ(fallback->TexAddressU, EPlugTexAddress::Clamp);
}
