/*
 * Tests how articles describe their file, load and release its collector, follow redirects, count
 * copies and keep track of skins and icons, and how items from old files load. SCatalogue saves a
 * single item, and most tests make an article from its header and then decide themselves when it
 * loads. The articles share static state, the list of loaded ones and the load context, so a test
 * that depends on the context clears it with PurgeAll first.
 */
#include "game/map/catalog/article.h"

#include "core/log.h"
#include "function/enum.h"
#include "game/map/object_info.h"
#include "hms/item.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/file/file_img.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/skin/game_skin.h"
#include "scene/objects/mobil.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// A data folder with the file of one item, which is not loaded.
struct SCatalogue {
    // `item` is released at the end, so the tests start with a file whose object is not loaded. A
    // constructor has to use EXPECT here, since the ASSERT macros of googletest return from the
    // function and do not compile in one.
    SCatalogue()
    {
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        item->PageName = "Rocks/";
        item->Skin = new CPlugGameSkin;
        item->Skin->DirName = "Rocks";
        EXPECT_TRUE(
            CSystemArchiveNod::SaveNodToFile(u"Blocks\\Kyrel\\Rock.ObjectInfo.kvz", *item, Files->GetDataFolder()));
    }
    CSystemFid& GetFid() { return *Files->GetDataFolder()->GetFidByPath(u"Blocks\\Kyrel\\Rock.ObjectInfo.kvz"); }

    // Declared before Files, so that it is created first and destroyed last and captures what the
    // installation logs at both ends.
    const CLogCapture Quiet;
    CInstallation Files;
};

} // namespace

TEST(Article, DescribesItsFileWithoutLoadingIt)
{
    SCatalogue catalogue;
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(catalogue.GetFid());
    // The slash at the end of "Rocks/" leaves an empty second part.
    EXPECT_EQ(article->PagePath, (std::vector<CFastString>{ "Rocks", "" }));
    // The name goes in as stored text, but its parts have to come out as plain UTF-8, with the
    // umlaut as the bytes C3 BC and no mark in front.
    article->SetPage(ToStoredText(u"Rocks/Gr\u00FCn"));
    EXPECT_EQ(article->PagePath, (std::vector<CFastString>{ "Rocks", "Gr\xC3\xBCn" }));
    EXPECT_EQ(article->GetObjectInfoType(), EObjectInfoType::Vehicle);
    EXPECT_TRUE(article->IsVehicle() && article->IsPlaceableItem() && !article->IsBlockInfo());
    ASSERT_TRUE(article->GameSkin);
    EXPECT_EQ(article->GameSkin->DirName, "Rocks");
    // Has to come before the first GetCollector, to show that nothing above has loaded the file.
    EXPECT_FALSE(Member<bool>(*article, "IsLoaded"));

    auto* const item = static_cast<CGameCtnCollector*>(article->GetCollector());
    ASSERT_TRUE(item);
    EXPECT_TRUE(Member<bool>(*article, "IsLoaded"));
    EXPECT_EQ(item->Skin, article->GameSkin);
    article->GameSkin = {};
    article->GetCollector();
    EXPECT_TRUE(item->Skin) << "an article without skin takes none away";
    // Drops the last reference to the object, so `item` must not be used after this.
    article->Purge();
    EXPECT_FALSE(article->GetCollector(true));
}

TEST(Article, LoadsTheReplacementOfItsFile)
{
    SCatalogue catalogue;
    const CMwNodRef<CGameCtnObjectInfo> moss = new CGameCtnObjectInfo;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Moss.kvz", *moss, catalogue.Files->GetDataFolder()));
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(catalogue.GetFid());
    CSystemFidParameters skin;
    skin.SetParam(CSystemFidParameters::SParam_Fid(catalogue.GetFid(), moss->Fid));
    // The redirect counts only while `push` lives. `moss` is still referenced, so its file gives
    // this very object and not a second copy.
    const CSystemFidParameters::CPush push(skin);
    EXPECT_EQ(article->GetCollector(), moss.Get());
}

TEST(Article, ShowsHowManyAreAvailable)
{
    SCatalogue catalogue;
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(catalogue.GetFid());
    // GetCollector also links the item to the article. Through this link the members set below on
    // the item end up in the article.
    CMwNod& item = *article->GetCollector();
    ASSERT_EQ(item.SetMemberText("AmountAvailableMax", u"1234"), 0);
    EXPECT_EQ(article->AmountString, "1 234");
    // Writing the field directly does not touch AmountString. The 12 appears only when the next
    // member is set and the text is built again.
    article->NbAvailableMax = 12;
    ASSERT_EQ(item.SetMemberText("AmountAvailableCurrent", u"3"), 0);
    EXPECT_EQ(article->NbAvailableCurrent, 3u);
    EXPECT_EQ(article->AmountString, "3/12");
    EXPECT_EQ(Member<u32>(item, "AmountAvailableMax"), 12u);
}

TEST(Article, KeepsItsCurrentSkinWhenOthersAreRemoved)
{
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
    article->GameSkin = new CPlugGameSkin;
    article->GameSkin->DirName = "Cars";
    CSystemPackDesc* skins[3];
    for (u32 i = 0; i < 3; ++i) {
        const char16_t* const names[] = { u"Skins\\Cars\\Red.zip", u"Skins\\Cars\\default.zip",
                                          u"Skins\\Cars\\Blue.zip" };
        // The checksums start with 5, 6 and 7, so that each skin can be told from the others.
        skins[i] = &CSystemPackManager::s_Instance->FindOrCreatePackDesc({ u8(i + 5) }, names[i], nullptr);
        EXPECT_EQ(article->AddSkin(*skins[i]), i);
    }
    EXPECT_EQ(article->AddSkin(*skins[1]), 1u);
    // No current skin has been chosen yet, so this is the default one, found by the name of
    // default.zip.
    EXPECT_EQ(article->GetCurrentSkin(), skins[1]);
    EXPECT_EQ(article->GetSkinChecksum(CGameCtnArticle::kNoSkin), skins[1]->Checksum);
    EXPECT_EQ(article->FindSkinIndexByChecksum(skins[2]->Checksum), 2u);

    article->SetCurrentSkin(skins[2]);
    // The current skin, Blue, moves from index 2 to 1 and has to stay the current one.
    article->RemoveSkin(*skins[1]);
    EXPECT_EQ(article->CurrentSkin, 1u);
    article->RemoveSkin(*skins[2]);
    EXPECT_EQ(article->CurrentSkin, CGameCtnArticle::kNoSkin);
    // Removes index 0 while there is no current skin: kNoSkin must not be counted down like an
    // index.
    article->RemoveSkin(*skins[0]);
    EXPECT_EQ(article->CurrentSkin, CGameCtnArticle::kNoSkin);
}

TEST(Article, IsUnloadedWhenTheSkinOrEnvironmentChanges)
{
    SCatalogue catalogue;
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(catalogue.GetFid());
    // Loads the article first, so the result tells whether this one call of SetLoadContext has
    // purged it.
    const auto isLoadedAfter = [&](const char* map, CMwId collection, const char* author, CSystemPackDesc* skin) {
        article->Preload();
        CGameCtnArticle::SetLoadContext({ CMwId(map), collection, CMwId(author) }, skin);
        return article->GetCollector(true) != nullptr;
    };
    const CMwId own = article->Ident.Collection, other("Elsewhere");
    const CMwNodRef<CSystemPackDesc> skin = new CSystemPackDesc({ 1 }, u"Snow.zip", nullptr, nullptr);
    // Clears the context that an earlier test may have left.
    CGameCtnArticle::PurgeAll();
    // The cleared context has no author, so "ada" counts as a new one. Only decorations and other
    // environments are purged then, and the article is neither.
    EXPECT_TRUE(isLoadedAfter("A", own, "ada", nullptr));
    EXPECT_TRUE(isLoadedAfter("A", own, "ada", nullptr));
    // A new skin unloads all articles if the author of the decoration stays the same.
    EXPECT_FALSE(isLoadedAfter("A", own, "ada", skin.Get()));
    // The author changes too, so not all articles are purged, but this one goes because it is not
    // of the environment "Elsewhere".
    EXPECT_FALSE(isLoadedAfter("A", other, "bob", skin.Get()));
    CGameCtnArticle::PurgeAll();
}

TEST(Article, SurvivesLoadingAndPurgingInAnyOrder)
{
    SCatalogue catalogue;
    // The fixed seed gives the same sequence of steps in each run, so a failure can be repeated.
    std::mt19937 random(1);
    CMwNodRef<CGameCtnArticle> articles[2];
    // Can keep the item alive after its article has been purged or destroyed.
    CMwNodRef<CMwNod> held;
    for (u32 i = 0; i < 300; ++i) {
        CMwNodRef<CGameCtnArticle>& article = articles[random() % 2];
        // An empty slot gets a new article. Both slots use the same file, so their articles
        // compete for the link of one collector.
        switch (article ? random() % 7 : 0) {
        case 0:
            article = CGameCtnArticle::CreateFromFid(catalogue.GetFid());
            break;
        case 1:
            article = {};
            break;
        case 2:
            article->Preload();
            break;
        case 3:
            article->Purge();
            break;
        case 4:
            held = article->GetCollector(random() % 2);
            break;
        case 5:
            held = {};
            break;
        case 6:
            CGameCtnArticle::PurgeAll();
            break;
        }
        // Reads the amount through the item's link to its article, which must not lead to one that
        // is gone.
        if (held) Member<u32>(*held, "AmountAvailableCurrent");
    }
}

// In old files, items hold a mobil in place of their model.
TEST(ObjectInfo, TakesItsModelFromTheMobilOfOldFiles)
{
    const CLogCapture quiet;
    CInstallation files;
    const auto getFid = [&](const char16_t* name) { return files->GetDataFolder()->GetOrCreateFidByPath(name); };
    {
        const CMwNodRef<CPlugSolid> model = new CPlugSolid;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Rock.Solid.kvz", *model, files->GetDataFolder()));
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        mobil->SetSolid(CPlugSolid::CreateFromModel(model.Get()).Get());
        mobil->Item->SetVisionStatic(true);
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        // DecoratorSolid is saved as the only reference in chunk 0x0301C00A. Below, this chunk gets the number of the
        // old one that held the mobil.
        item->DecoratorSolid.SetNod(mobil.Get());
        // The numbers of the chunks are searched for and changed as bytes below, which needs an
        // uncompressed file.
        getFid(u"Rock.ObjectInfo.kvz")->Compressed = false;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*getFid(u"Rock.ObjectInfo.kvz"), *item));
    }
    std::string file = files.Disk.Read("app/GameData/Rock.ObjectInfo.kvz");
    // The numbers are stored with the lowest byte first, so 0x0301C00A appears as 0A C0 01 03.
    const size_t chunk = file.find("\x0A\xC0\x01\x03"), next = file.find("\x0B\xC0\x01\x03");
    ASSERT_TRUE(chunk != file.npos && next != file.npos);
    // Overwrites the lowest byte and so turns 0x0301C00A into 0x0301C000.
    file[chunk] = 0;
    // Cuts off chunk 0x0301C00B and the later ones, which old files lack.
    file.replace(next, file.npos, "\x01\xDE\xCA\xFA");
    files.Disk.Write("app/GameData/Rock.ObjectInfo.kvz", file);

    files.Restart();
    // getFid asks for the data folder on each call, so it uses no pointer from before the restart.
    const CMwNodRef<CGameCtnObjectInfo> item = LoadNodRefFromFid<CGameCtnObjectInfo>(*getFid(u"Rock.ObjectInfo.kvz"));
    ASSERT_TRUE(item);
    ASSERT_TRUE(item->VisModelStatic);
    EXPECT_EQ(item->VisModelStatic->Fid, getFid(u"Rock.Solid.kvz"));
}

TEST(Article, IconUsesItsOwnSpriteOfTheAtlas)
{
    const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
    const CMwNodRef<CPlugBitmap> sheet = new CPlugBitmap;
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    // 8 by 4 pixels of 4 bytes each, which is 128 bytes.
    image->SetPixels({ EPlugImgFormat::Bgra, 4, 8, 4 }, std::vector<u8>(8 * 4 * 4));
    sheet->SetImage(image);
    sheet->Atlas = new CPlugBitmapAtlas;
    // One sprite is four times as wide as high, the other half as wide as high. Quads of the same
    // wanted size can thus differ in width only if IconId picks the sprite.
    sheet->Atlas->Sprites = { { CMwId("Wide"), {}, 0, 0, 4, 1 }, { CMwId("Tall"), {}, 6, 0, 2, 4 } };
    std::vector<float> widths;
    for (const char* const name : { "Wide", "Tall" }) {
        article->SetBitmapIcon(sheet.Get(), CMwId(name));
        CMwNodRef<CPlugTree> quad;
        ASSERT_TRUE(
            article->CreateIconEnum(CGameCtnArticle::kNoSkin, true)->CreateValueQuad(&quad, 0, { .Size = { 2, 2 } }));
        quad->Visual->ComputeBBox();
        widths.push_back(quad->Visual->GetBBox().HalfDiag.x);
    }
    EXPECT_NE(widths[0], widths[1]);
}
