/*
 * Tests the catalogue against real files in a temporary installation. Most tests save collections
 * and items, restart so that nothing is remembered from saving, build the catalogue and look at
 * its chapters. The largest compares the result with that of a deliberately simple builder on
 * random folders. Others check which duplicate wins, hidden items, collections added later, the
 * names of macroblocks and the items that a map brings along.
 */
#include "game/application/content/catalog.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "game/application/content/map_items.h"
#include "game/application/ctn_app.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/user_folders.h"
#include "system/packs/pack_manager.h"
#include "system/read_header_chunk.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

constexpr const char* kCollections[] = { "Moon", "Toy", "Tharn" };
// Must equal the number of members listed in `SaveCollection`, which are filled by index.
constexpr u32 kFolderCount = 6;

struct CatalogFiles : testing::Test {
    CatalogFiles() { CreateUserFolders(); }

    CSystemFids& Data() { return *Files->GetDataFolder(); }
    // Saves a collection whose folders are given in the order of `members`. Entries left out are
    // null, so `{ &own }` sets just the folder of blocks.
    void SaveCollection(const char* id, const std::array<CMwNodRef<CSystemFids>, kFolderCount>& folders)
    {
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        collection->CollectionId = CMwId(id);
        CMwNodRef<CSystemFids>* const members[] = { &collection->FolderBlockInfo,      &collection->FolderObjectInfo,
                                                    &collection->FolderDecoration,     &collection->FolderCardEventInfo,
                                                    &collection->FolderMacroBlockInfo, &collection->FolderMacroDecals };
        for (u32 i = 0; i < kFolderCount; ++i) *members[i] = folders[i];
        // A failed `ASSERT_TRUE` leaves only this helper, and the calling test goes on.
        ASSERT_TRUE(
            CSystemArchiveNod::SaveNodToFile(u"Collections\\" + Widen(id) + u".Collection.kvz", *collection, &Data()));
    }
    // Takes a new object and returns the file it was saved to. `path` is relative to `folder` and
    // may contain folders of its own.
    static CSystemFid* SaveItem(CSystemFids& folder, const CFastStringInt& path, CGameCtnCollector* item,
                                const char* name, const char* collection, const CFastString& page = {})
    {
        // Takes the first reference to the object, so an item passed straight from `new` is freed
        // on return.
        const CMwNodRef<CGameCtnCollector> held = item;
        item->Ident = { CMwId(name), CMwId(collection), CMwId("ada") };
        item->PageName = page;
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *item, &folder));
        return folder.GetFidByPath(path);
    }
    // The application is replaced too, because the old one still has its catalogue. Settings made
    // on `App` before this call are lost, so tests make them afterwards.
    void Restart()
    {
        Files.Restart();
        CreateUserFolders();
        App = new CGameCtnApp;
    }

    // The members depend on their order: the log is captured before the installation starts and
    // until it has ended, and `App` lives only while the installation exists.
    const CLogCapture Quiet;
    CInstallation Files;
    CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
};

// Writes one line per chapter, with name, page and file of each article in their order. Two equal
// texts therefore mean the same articles from the same files, on the same pages and in the same
// sequence. A chapter without articles gives just its name and a colon.
std::string Describe(const CGameCtnCatalog& catalog)
{
    std::string text;
    for (const auto& chapter : catalog.Chapters) {
        text += chapter->CollectionId.GetText() + ":";
        for (const auto& article : chapter->GetArticles())
            text += " " + article->Ident.Id.GetText() + "@" + article->PageName + "=" +
                    ToUtf8(article->CollectorFid->GetFullFileName());
        text += "\n";
    }
    return text;
}

// Describes a catalogue that is built in the simplest way: each chapter reads all of its folders, also those that
// another chapter has read.
std::string BuildPlainly(CSystemFids& data)
{
    const CMwNodRef<CGameCtnCatalog> catalog = new CGameCtnCatalog;
    for (CSystemFid* fid : data.GetFolderByPath(u"Collections")->GetAllChildFidByClassId(ClassIdOf<CGameCtnCollection>))
        catalog->Chapters.push_back(CGameCtnChapter::CreateFromCollectionFid(*fid));
    for (const auto& chapter : catalog->Chapters) {
        chapter->ClearArticles();
        SGameCtnCollectionFolders folders;
        ReadHeaderChunk(*chapter->CollectionFid, 0x03033002, folders);
        for (CSystemFids* folder :
             { folders.BlockInfo.Get(), UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder),
               UserFolders().GetFolder(SSystemStdFolders::kInData, kBlocksFolder), folders.ObjectInfo.Get(),
               folders.Decoration.Get(), folders.CardEventInfo.Get(), folders.MacroBlockInfo.Get(),
               folders.MacroDecals.Get() }) {
            if (!folder) continue;
            folder->Browse(true);
            for (CSystemFid* fid : folder->GetAllChildFidByClassId(ClassIdOf<CGameCtnCollector>)) {
                // A new article is made for each file in each chapter, without the sharing that
                // the real builder does. Hidden marks are not looked at, so this serves only for
                // items that have none.
                const auto article = CGameCtnArticle::CreateFromFid(*fid);
                if (!catalog->AddArticle(*article)) continue;
                if (!article->IsMacroBlock() && !article->IsPlaceableItem()) continue;
                // Creates the folder if it is missing, where the real builder gets null. The
                // outcome is the same, because no scanned file can lie in a folder that did not
                // exist.
                const CSystemFids& base =
                    folder->GetOrCreateFolderByPath(Widen(GetCollectionName(article->Ident.Collection)));
                CFastStringInt path;
                if (!fid->Folder->GetDirNameRelativeTo(base, &path)) continue;
                std::ranges::replace(path, u'\\', u'/');
                article->SetPage(ToStoredText(path));
            }
        }
    }
    return Describe(*catalog);
}

} // namespace

TEST_F(CatalogFiles, GiveTheSameCatalogAsAPlainScan)
{
    for (u32 seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        // The standard fixes the numbers that `mt19937` gives for a seed, and `pick` uses a plain
        // remainder, so a failing seed gives the same choices on any platform. The trace above
        // names the seed.
        std::mt19937 random(seed);
        const auto pick = [&](u32 count) { return random() % count; };
        // Each seed has its own root, and the three collections are saved anew to point into it.
        // The blocks folders of the user and the data are shared, so files from earlier seeds can
        // remain there. Both builders see them alike.
        const CFastStringInt root = u"Test" + Widen(std::to_string(seed)) + u"\\";
        // Several collections may share a folder, and some folders lie in others.
        std::vector<CMwNodRef<CSystemFids>> folders;
        for (const char16_t* path : { u"A", u"B", u"B\\Orvast", u"C", u"C\\Moon", u"D" })
            folders.push_back(&Data().GetOrCreateFolderByPath(root + path));
        for (const char* collection : kCollections) {
            std::array<CMwNodRef<CSystemFids>, kFolderCount> own;
            for (auto& folder : own)
                if (pick(3)) folder = folders[pick(u32(folders.size()))];
            SaveCollection(collection, own);
        }
        // Added after the collections have chosen, so that these folders can receive items but
        // never become a collection's own.
        folders.push_back(UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder));
        folders.push_back(UserFolders().GetFolder(SSystemStdFolders::kInData, kBlocksFolder));
        for (u32 i = 0; i < 24; ++i) {
            CMwNodRef<CGameCtnCollector> item;
            switch (pick(3)) {
            case 0:
                item = new CGameCtnMacroBlockInfo;
                break;
            case 1:
                item = new CGameCtnBlockInfoClassic;
                break;
            default:
                item = new CGameCtnObjectInfo;
                static_cast<CGameCtnObjectInfo&>(*item).ObjectInfoType = EObjectInfoType(pick(5));
            }
            // With three positions for 24 items, many items tie, which also tests the order among
            // equals.
            item->CatalogPosition = pick(3);
            // Orvast is none of the three collections, so by itself it gives no page. Moon and Toy
            // do so for items of the same collection, and `Ä` checks that a page survives the
            // conversion from UTF-16.
            constexpr const char16_t* kPlaces[] = { u"", u"Orvast\\", u"Orvast\\Deep\\Er\\", u"Moon\\Ä\\", u"Toy\\" };
            // The number in the file name keeps the 24 files of a seed apart, while the names
            // inside come from just eight. Combined with three collections, this makes duplicates
            // likely, and the catalogue has to choose among them.
            SaveItem(*folders[pick(u32(folders.size()))], kPlaces[pick(5)] + Widen(std::to_string(i)) + u".kvz",
                     item.Get(), ("Item" + std::to_string(pick(8))).c_str(), kCollections[pick(3)],
                     pick(2) ? "Own/Page" : "");
        }
        // Drops the references to folders before the restart, since the next round looks them up
        // again.
        folders.clear();
        Restart();
        BuildCatalog(*App);
        const std::string built = Describe(*App->GlobalCatalog);
        EXPECT_EQ(built, BuildPlainly(Data()));
        // Two empty catalogues would be equal too. This makes sure that something was listed.
        EXPECT_NE(built.find("Item"), built.npos);
    }
}

TEST_F(CatalogFiles, OnlyTheFirstItemOfEachNameIsListed)
{
    CSystemFids& own = Data().GetOrCreateFolderByPath(u"Own");
    SaveCollection("Moon", { &own });
    // The places are in the order in which a chapter reads them: the collection's folder, the
    // user's, then that of the data.
    CSystemFids* const places[] = { &own, UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder),
                                    UserFolders().GetFolder(SSystemStdFolders::kInData, kBlocksFolder) };
    std::vector<CFastStringInt> files;
    // Full names are kept instead of file objects, because the names can still be compared after a
    // restart.
    for (CSystemFids* folder : places)
        files.push_back(SaveItem(*folder, u"Lamp.kvz", new CGameCtnObjectInfo, "Lamp", "Moon")->GetFullFileName());
    for (const CFastStringInt& file : files) {
        Restart();
        BuildCatalog(*App);
        const auto& articles = App->GlobalCatalog->Chapters.at(0)->GetArticles();
        ASSERT_EQ(articles.size(), 1u);
        EXPECT_EQ(articles[0]->CollectorFid->GetFullFileName(), file);
        // With the winner deleted, the next round must list the copy from the next place. The
        // three rounds thus check the whole order of preference.
        EXPECT_TRUE(articles[0]->CollectorFid->DeleteOnDisk(true));
    }
}

TEST_F(CatalogFiles, CanHideAnItem)
{
    CSystemFids& own = Data().GetOrCreateFolderByPath(u"Own");
    SaveCollection("Moon", { &own });
    const std::string path = "app/GameData/Own/Lamp.kvz";
    SaveItem(own, u"Lamp.kvz", new CGameCtnObjectInfo, "Lamp", "Moon");
    std::string file = Files.Disk.Read(path);
    // The position in the file at which the header's table of chunks begins. The table holds the number of chunks, then
    // the id and size of each chunk. The bytes of the chunks follow the table.
    constexpr size_t kTable = 17;
    const auto word = [&](size_t at) {
        u32 value;
        std::memcpy(&value, &file.at(at), sizeof value);
        return value;
    };
    // Finds the bytes of the chunk that holds the mark. With three chunks, the table takes 4 + 3 *
    // 8 bytes from 17 on, so the contents begin at 45. The loop then adds the size of each chunk
    // that stands before the wanted one.
    size_t place = kTable + 4 + word(kTable) * 8, entry = kTable + 4;
    // The highest bit of the stored size is not part of the length, so it is masked out.
    for (; word(entry) != 0x0301C001; entry += 8) place += word(entry + 4) & 0x7FFFFFFF;
    // Only the mark changes from round to round, in the same copy of the file. 1 hides the item,
    // while -1 and 0 leave it visible, which pins down that the test is for a positive value.
    for (const auto& [mark, count] : { std::pair(1, 0u), { -1, 1u }, { 0, 1u } }) {
        std::memcpy(&file.at(place), &mark, sizeof mark);
        Files.Disk.Write(path, file);
        Restart();
        BuildCatalog(*App);
        EXPECT_EQ(App->GlobalCatalog->Chapters.at(0)->GetArticles().size(), count) << mark;
    }
}

TEST_F(CatalogFiles, UnlistedCollectionsAreSkippedUntilAdded)
{
    CSystemFids& own = Data().GetOrCreateFolderByPath(u"Own");
    SaveCollection("Moon", { &own });
    SaveItem(own, u"Lamp.kvz", new CGameCtnObjectInfo, "Lamp", "Moon");
    Restart();
    App->UseListedCollectionsOnly = true;
    App->VehicleCollection = CMwId("Vehicles");
    BuildCatalog(*App);
    // Moon is on the disk but not in the list, so it must not appear. The chapter for vehicles is
    // made without a collection file.
    EXPECT_EQ(Describe(*App->GlobalCatalog), "Vehicles:\n");

    CSystemFid* const moon = Data().GetFidByPath(u"Collections\\Moon.Collection.kvz");
    CGameCtnChapter* const chapter = AddOrRefreshCollectionChapter(*App, moon);
    ASSERT_TRUE(chapter);
    EXPECT_EQ(chapter->GetArticles().size(), 1u);
    SaveItem(Data(), u"Own\\Tree.kvz", new CGameCtnObjectInfo, "Tree", "Moon");
    // Tree was saved after the chapter was filled, and there is no restart. The call must return
    // the same chapter, with the folder read again, so the count rises from 1 to 2.
    EXPECT_EQ(AddOrRefreshCollectionChapter(*App, moon), chapter);
    EXPECT_EQ(chapter->GetArticles().size(), 2u);
    EXPECT_FALSE(AddOrRefreshCollectionChapter(*App, nullptr));
}

// The name inside a macroblock of an older program does not identify the macroblock, because copies of the file contain
// the same name.
TEST_F(CatalogFiles, MacroblocksAreIdentifiedByTheirPaths)
{
    // The collection names no folders, so the macroblocks can be found only through the user's
    // blocks folder.
    SaveCollection("Moon", {});
    for (const char16_t* const file : { u"Tree", u"Old tree" })
        SaveItem(*Files->GetUserFolder(), CFastStringInt(u"Blocks\\Moon\\") + file + u".Macroblock.Kvz",
                 new CGameCtnMacroBlockInfo, "Moon\\Tree.Macroblock.Kvz", "Moon");
    Restart();
    BuildCatalog(*App);
    for (const char* const name : { "Moon\\Tree.Macroblock.Kvz", "Moon\\Old tree.Macroblock.Kvz" }) {
        const CMwNodRef<CGameCtnArticle> article =
            App->GlobalCatalog->FindArticle({ CMwId(name), CMwId("Moon"), CMwId("ada") });
        ASSERT_TRUE(article && article->GetCollector()) << name;
        // The loaded model must have the id made from its path as well, or it would not match its
        // own article.
        EXPECT_EQ(article->GetCollector()->GetId(), article->Ident.Id);
    }
}

TEST_F(CatalogFiles, ItemsOfAMapStandInForThoseOfTheUser)
{
    Files->OnRegistered();
    CSystemFids& user = *Files->GetUserFolder();
    SaveCollection("Moon", {});
    const CFastStringInt place = u"Blocks\\Moon\\Lamp.ObjectInfo.kvz";
    const auto save = [&](const CFastStringInt& path, const char* name) {
        return SaveItem(user, path, new CGameCtnObjectInfo, name, "Moon");
    };
    CSystemFid* const own = save(place, "Lamp");
    // Each pair holds the path that the map gives for an item, and the file in `Cache` that has
    // the contents. Lamp competes with a file of the user at that path, while Tree exists only in
    // the cache.
    const std::pair<CFastStringInt, CSystemFid*> files[] = { { place, save(u"Cache\\12.ObjectInfo.kvz", "Lamp") },
                                                             { u"Blocks\\Moon\\Tree.ObjectInfo.kvz",
                                                               save(u"Cache\\34.ObjectInfo.kvz", "Tree") } };
    BuildCatalog(*App);
    const auto find = [&](const char* name) {
        return App->GlobalCatalog->FindArticle({ CMwId(name), CMwId("Moon"), CMwId("ada") });
    };
    std::vector<CMwNodRef<CSystemPackDesc>> packs;
    for (u8 i = 0; i < 2; ++i)
        packs.emplace_back(
            &CSystemPackManager::s_Instance->FindOrCreatePackDesc({ u8(i + 3) }, files[i].first, files[i].second));
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->Identifier.Id = CMwId("Cave");
    ASSERT_TRUE(find("Lamp"));
    // The file for Tree exists by now, but it lies outside the blocks folders, so the catalogue
    // has not seen it.
    EXPECT_FALSE(find("Tree"));
    map->CustomContents.assign(packs.begin(), packs.end());
    {
        // The items are in the catalogue for as long as this object lives. The braces end its life
        // before the checks that follow.
        const CInstalledMapItems items(*App, *map);
        ASSERT_TRUE(find("Lamp") && find("Tree"));
        // The name alone would not show which Lamp was found, so the file behind it is compared:
        // it must be the one from the cache.
        EXPECT_EQ(&find("Lamp")->CollectorFid->GetFidOnDisk(), files[0].second);
        EXPECT_TRUE(find("Tree")->GetCollector());
    }
    EXPECT_FALSE(find("Tree"));
    ASSERT_TRUE(find("Lamp"));
    // The user's own Lamp must be back, and not merely some article of that name.
    EXPECT_EQ(find("Lamp")->CollectorFid.Get(), own);
}
