/*
 * Tests chapters alone and then the catalogue and collections built on them. The chapter tests use
 * articles made in memory and a few sound files. For the catalogue, SGameData writes a small
 * environment named Moon to disk and restarts the installation so that nothing stays loaded;
 * MakeCatalog then builds the catalogue from the files' headers. The last two tests set
 * CurrentGame().Catalog, through which the static banner functions and the collection find the
 * catalogue, and they check behaviour both with and without it.
 */
#include "game/map/catalog/catalog.h"

#include "core/log.h"
#include "game/current_game.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/object_info.h"
#include "plug/file/bitmap.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/archive_nod.h"
#include "system/read_header_chunk.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

// The article counts as visible, being not internal and having an icon. Without `fid` it has no
// collector file, so RemoveArticlesWithoutCollector would take it out.
static CMwNodRef<CGameCtnArticle> MakeArticle(const char* name, u16 position = 1, CSystemFid* fid = nullptr)
{
    const CMwNodRef<CGameCtnArticle> article =
        CGameCtnArticle::CreateFromIdent(fid, { CMwId(name), CMwId("Moon"), {} }, "");
    article->Desc.CatalogPosition = position;
    article->Desc.IsInternal = false;
    article->BitmapIcon = new CPlugBitmap;
    return article;
}

static std::string Names(const CGameCtnChapter& chapter)
{
    std::string names;
    for (const auto& article : chapter.GetArticles()) names += article->Ident.Id.GetText();
    return names;
}

TEST(Chapter, SortsAndFindsItsArticles)
{
    const CMwNodRef<CGameCtnChapter> chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Moon"));
    EXPECT_EQ(chapter->AddArticleSorted(*MakeArticle("A", 3)), 0u);
    EXPECT_EQ(chapter->AddArticleSorted(*MakeArticle("B", 1)), 0u);
    // C shares position 3 with A and goes before it, to index 1.
    EXPECT_EQ(chapter->AddArticleSorted(*MakeArticle("C", 3)), 1u);
    // The name decides, not the position: a second A is refused even at 9.
    EXPECT_EQ(chapter->AddArticleSorted(*MakeArticle("A", 9)), CGameCtnChapter::kNone);
    EXPECT_EQ(Names(*chapter), "BCA");
    // A starts at index 2 and moves forward as the front article is removed. The last round
    // removes nothing, so A remains for the steps below.
    for (u32 count = 3; count > 0; --count) {
        EXPECT_EQ(chapter->IndexOfArticle({ CMwId("A"), CMwId("Moon"), {} }), count - 1);
        if (count > 1) chapter->RemoveArticleAt(0);
    }
    // B and C can be added again only if RemoveArticleAt has also freed their names in the map.
    chapter->AddArticleSorted(*MakeArticle("B", 1));
    chapter->AddArticleSorted(*MakeArticle("C", 3));
    EXPECT_EQ(Names(*chapter), "BCA");
    EXPECT_FALSE(chapter->FindArticle({ CMwId("A"), CMwId("Toy"), {} }));
    // Case matters in a name that is no file path.
    EXPECT_FALSE(chapter->FindArticle({ CMwId("a"), CMwId("Moon"), {} }));
    // The bytes C3 A9 are a small e with an acute accent in UTF-8; C3 89 below is its capital.
    // Position 5 puts the item last, at index 3, from where it is removed again.
    const CMwNodRef<CGameCtnArticle> item = MakeArticle("moon\\\xC3\xA9t\xC3\xA9.objectinfo.kvz", 5);
    chapter->AddArticleSorted(*item);
    EXPECT_EQ(chapter->FindArticle({ CMwId("Moon\\\xC3\x89t\xC3\xA9.ObjectInfo.Kvz"), CMwId("Moon"), {} }), item.Get())
        << "of a friend with other capitals";
    chapter->RemoveArticleAt(3);

    // Hides B, so C and A are the visible ones, and visible index 1 is A at index 2 of the whole
    // list.
    chapter->GetArticles()[0]->Desc.IsInternal = true;
    EXPECT_EQ(chapter->CountVisibleArticles(), 2u);
    EXPECT_EQ(chapter->GetVisibleArticle(1), chapter->GetArticles()[2].Get());
    EXPECT_FALSE(chapter->GetVisibleArticle(2));
    // None of these articles was given a file, so the chapter ends up empty.
    chapter->RemoveArticlesWithoutCollector();
    EXPECT_EQ(Names(*chapter), "");
}

TEST(Chapter, PlaysItsMusicInTurn)
{
    const CLogCapture quiet;
    CInstallation files;
    CSystemFids& music = files->GetDataFolder()->GetOrCreateFolderByPath(u"Music");
    CGameCtnChapter chapter;
    // Puts a file below the Music folder and offers it to the race music. Files other than sounds
    // are written too, to see that AddMusic ignores them.
    const auto add = [&](const char* name, bool isSound = true) {
        files.Disk.Write("app/GameData/Music/" + std::string(name));
        if (isSound) CPlugFileSndGen().SaveAsWav(files.Disk.Path + u"app\\GameData\\Music\\" + Widen(name));
        CSystemFid* const fid = music.GetFidByPath(Widen(name));
        ASSERT_TRUE(fid);
        chapter.AddMusic(chapter.RaceMusic, music, *fid);
    };
    // Two levels deep, but filed under "Bar", the folder directly below Music.
    add("Bar/Deep/1.wav");
    add("2.wav");
    add("Foo/3.wav");
    add("Foo/Notes.txt", false);
    // Gives the file name of the picked piece, or an empty text if there is none.
    const auto pick = [&](const char16_t* name) {
        const CMwNodRef<CPlugMusic> picked = chapter.PickMusic(chapter.RaceMusic, name);
        return picked ? ToUtf8(picked->PlugFile->Fid->FileName) : "";
    };
    // The entries are 1, 2 and 3 in the order added. 1 is skipped because its folder is Bar, and 2
    // fits because it lies in no folder. After 3 the search wraps round, skips 1 again and returns
    // to 2.
    for (const char* expected : { "2.wav", "3.wav", "2.wav" }) EXPECT_EQ(pick(u"Foo"), expected);
    // Goes on from where the picks above stopped, at 2, and now takes every entry in turn.
    for (const char* expected : { "3.wav", "1.wav", "2.wav" }) EXPECT_EQ(pick(u""), expected);
    chapter.ClearMusicLists();
    EXPECT_EQ(pick(u""), "");
}

namespace {

// The files of an environment with blocks and an item, none of which is loaded.
struct SGameData {
    SGameData()
    {
        {
            // The inner block drops these references before the restart; the tests need files
            // whose nodes are not loaded.
            const CMwNodRef<CGameCtnBlockInfoFlat> grass = new CGameCtnBlockInfoFlat;
            grass->OnCreate();
            Save(u"Moon\\Blocks\\Grass.Block.kvz", *Named(grass.Get(), "Grass"));
            const CMwNodRef<CGameCtnCollection> moon = new CGameCtnCollection;
            moon->CollectionId = CMwId("Moon");
            moon->DefaultZone = new CGameCtnZoneFlat;
            moon->DefaultZone->ZoneId = CMwId("Grass");
            moon->DefaultZone->BlockInfoFlat = grass;
            moon->CompleteZoneList.push_back(moon->DefaultZone.Get());
            moon->FolderBlockInfo = &GetFolder(u"Moon\\Blocks");
            moon->FolderMenusIcons = &GetFolder(u"Moon\\Icons");
            moon->SortIndex = 7;
            Save(u"Moon.Collection.kvz", *moon);
            // The two blocks name each other as mirror images. The first is saved before the file
            // of the second exists, which works because only the id is stored.
            SaveMirrored("Rock", "RockMirrored");
            SaveMirrored("RockMirrored", "Rock");
            Save(u"Moon\\Blocks\\Lamp.Item.kvz", *Named(new CGameCtnObjectInfo, "Lamp"));
        }
        // BannerChallengeGrey is left out on purpose, so that the tests can see the message and
        // the null banner.
        for (const char* name : { "BannerEnv", "BannerChallenge" })
            Files.Disk.Write("app/GameData/Moon/Icons/" + std::string(name) + ".Texture.Kvz");
        Files.Restart();
    }
    static CMwNodRef<CGameCtnCollector> Named(CGameCtnCollector* collector, const char* name)
    {
        // The author is set here, while the lookups in the tests pass another or none, since
        // authors are not compared.
        collector->Ident = { CMwId(name), CMwId("Moon"), kMakerId };
        collector->IsInternal = false;
        return collector;
    }
    void SaveMirrored(const char* name, const char* mirrored)
    {
        const CMwNodRef<CGameCtnBlockInfo> block = new CGameCtnBlockInfoClassic;
        block->SymmetricalBlockInfoId = CMwId(mirrored);
        Save((u"Moon\\Blocks\\" + Widen(name) + u".Block.kvz").c_str(), *Named(block.Get(), name));
    }
    CSystemFids& GetFolder(const char16_t* name) { return Files->GetDataFolder()->GetOrCreateFolderByPath(name); }
    CSystemFid& GetFid(const char16_t* name) { return *Files->GetDataFolder()->GetFidByPath(name); }
    void Save(const char16_t* name, CMwNod& nod)
    {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, nod, Files->GetDataFolder()));
    }

    // Declared before Files, so it is constructed first and destroyed last, and also captures what
    // the installation logs while starting and closing.
    CLogCapture Log;
    CInstallation Files;
};

CMwNodRef<CGameCtnCatalog> MakeCatalog(SGameData& data)
{
    const CMwNodRef<CGameCtnCatalog> catalog = new CGameCtnCatalog;
    CSystemFid& file = data.GetFid(u"Moon.Collection.kvz");
    catalog->Chapters.push_back(CGameCtnChapter::CreateFromCollectionFid(file));
    SGameCtnCollectionFolders folders;
    // This chunk names the folder of the blocks, so the collection itself need not be loaded to
    // find them.
    EXPECT_TRUE(ReadHeaderChunk(file, 0x03033002, folders));
    folders.BlockInfo->Browse(true);
    // Asking for the common base class finds both the blocks and the item.
    for (CSystemFid* fid : folders.BlockInfo->GetAllChildFidByClassId(ClassIdOf<CGameCtnCollector>))
        EXPECT_TRUE(catalog->AddArticle(*CGameCtnArticle::CreateFromFid(*fid)));
    // Proves that neither the chapter nor the articles loaded the collection on the way.
    EXPECT_FALSE(file.HasLoadedNod());
    return catalog;
}

} // namespace

TEST(Catalog, IsBuiltFromHeadersAlone)
{
    SGameData data;
    CMwNodRef<CGameCtnCatalog> catalog = MakeCatalog(data);
    // Compares the whole log, so any further message would fail the test as well.
    EXPECT_EQ(data.Log.Text, "In Chapter \"Moon\", BannerChallengeGrey textures are missing\n");
    const CGameCtnChapter& chapter = *catalog->Chapters[0];
    EXPECT_TRUE(chapter.Unlocked);
    EXPECT_EQ(chapter.Header.SortIndex, 7);
    // Grass, Rock, RockMirrored and Lamp.
    EXPECT_EQ(chapter.GetArticles().size(), 4u);

    CSystemFid& lamp = data.GetFid(u"Moon\\Blocks\\Lamp.Item.kvz");
    EXPECT_FALSE(lamp.HasLoadedNod());
    CGameCtnArticle* const article = catalog->FindArticleByCollectorFid(lamp);
    ASSERT_TRUE(article);
    // An unassigned collection id stands for all collections. The blocks are not listed, as their
    // type differs from that of the item.
    EXPECT_EQ(catalog->ListObjectInfoArticles(article->GetObjectInfoType(), {}), std::vector{ article });
    const CGameCtnCollectorList::SStock stock{ article->Ident, 5 };
    catalog->ApplyArticleAvailability({ &stock, 1 });
    EXPECT_EQ(article->NbAvailableCurrent, 5u);
    // An empty list of stocks leaves nothing available; it does not mean that there is no limit.
    catalog->ApplyArticleAvailability({});
    EXPECT_EQ(article->NbAvailableCurrent, 0u);
    EXPECT_TRUE(catalog->FindObjectInfo(article->Ident));
    EXPECT_FALSE(catalog->FindObjectInfo({ CMwId("Rock"), CMwId("Moon"), {} })) << "a block is no item";

    data.Files.Disk.Write("app/GameData/Banners/BannerEnvUnknown.Texture.Kvz");
    catalog->FolderGlobalEnvBanners = &data.GetFolder(u"Banners");
    // There is no current catalogue yet, so not even a known environment has a banner.
    EXPECT_FALSE(CGameCtnCatalog::GetEnvBanner(CMwId("Moon")));
    CurrentGame().Catalog = catalog.Get();
    EXPECT_EQ(CGameCtnCatalog::GetEnvBanner(CMwId("Moon")), &data.GetFid(u"Moon\\Icons\\BannerEnv.Texture.Kvz"));
    // No chapter exists for Toy, so the banner comes from the global folder.
    EXPECT_EQ(CGameCtnCatalog::GetEnvBanner(CMwId("Toy")), &data.GetFid(u"Banners\\BannerEnvUnknown.Texture.Kvz"));
    EXPECT_FALSE(CGameCtnCatalog::GetMapBanners(CMwId("Moon")).BannerGrey);
    // Drops the last reference. The current game does not keep the catalogue alive, and its
    // pointer becomes null.
    catalog = {};
    EXPECT_FALSE(CurrentGame().Catalog);
    EXPECT_FALSE(CGameCtnCatalog::GetMapBanners(CMwId("Moon")).Banner);
}

TEST(Catalog, GivesCollectionsTheirBlocks)
{
    SGameData data;
    CMwNodRef<CGameCtnCatalog> catalog = MakeCatalog(data);
    CMwNodRef<CGameCtnCollection> moon = NodAs<CGameCtnCollection>(catalog->Chapters[0]->LoadCollection().Get());
    ASSERT_TRUE(moon);
    moon->BuildArticleLists();
    EXPECT_TRUE(moon->ArticleBlockInfoList.empty() && moon->HasTerrainArticles) << "there is no current catalogue";
    CurrentGame().Catalog = catalog.Get();
    // The second round shows that building again replaces the lists instead of appending to them.
    for (u32 i = 0; i < 2; ++i) {
        moon->BuildArticleLists();
        EXPECT_EQ(moon->ArticleBlockInfoList.size(), 3u);
        EXPECT_EQ(moon->ArticleObjectInfoList.size(), 1u);
        EXPECT_TRUE(moon->HasTerrainArticles);
    }
    const SGameCtnIdentifier rock{ CMwId("Rock"), CMwId("Moon"), CMwId("somebody") };
    const CMwNodRef<CGameCtnBlockInfo> model = moon->FindBlockInfo(rock);
    ASSERT_TRUE(model);
    EXPECT_EQ(model->Ident.Id, rock.Id);
    // Lamp is in the chapter, but as an item, so it is not found as a block.
    EXPECT_FALSE(moon->FindBlockInfo({ CMwId("Lamp"), CMwId("Moon"), {} }));
    moon->PrepareBlockInfo(model.Get());
    ASSERT_TRUE(model->SymmetricalBlockInfoConnected);
    // The connection is made in both directions: the mirror image of the mirror image is the block
    // itself.
    EXPECT_EQ(model->SymmetricalBlockInfoConnected->SymmetricalBlockInfoConnected.Get(), model.Get());
    EXPECT_TRUE(moon->RemoveCollectorFromChapter(*model));
    // The article went with the first call, so there is nothing left to remove.
    EXPECT_FALSE(moon->RemoveCollectorFromChapter(*model));
    // The collection's own lists are rebuilt after the removal. `model` still holds the block in
    // memory, yet the lookup must no longer find it.
    moon->BuildArticleLists();
    EXPECT_FALSE(moon->FindBlockInfo(rock)) << "it has gone since";

    const CMwNodRef<CGameCtnBlockInfo> grass = moon->FindBlockInfo({ CMwId("Grass"), CMwId("Moon"), {} });
    ASSERT_TRUE(grass);
    // The block from the lookup is linked to the zone that uses it.
    EXPECT_EQ(grass->ZoneLink.Get(), moon->DefaultZone.Get());
    EXPECT_EQ(moon->PrepareBlockInfo(grass.Get()), 1u);
    // Frees the collection while `grass` is still held. The block must then answer without the
    // zones that went with it.
    moon = {};
    EXPECT_FALSE(grass->VariantBaseGround->HasAutoTerrainZones()) << "the block outlives its environment";
}
