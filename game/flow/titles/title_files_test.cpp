#include "game/flow/titles/load.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "plug/container/file_pack.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

namespace {

struct TitleFiles : testing::Test, STitleGame {
    TitleFiles() : STitleGame(new CGameDrovaTitleCore) {}
};

} // namespace

// The title and another pack of the player may have an item in a file of the same name. While the title is loaded, the
// title's file counts.
TEST_F(TitleFiles, OverrideThePlayersOtherPacksWhileLoaded)
{
    constexpr u32 kOfPlayer = 5, kOfTitle = 9;
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    Title->Pack.Fid = user.GetOrCreateFidByPath(u"Packs\\A.Title.Pack.Kvz");
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    lamp->Ident = Environment.Ident(CMwId("Lamp"));
    const CFastStringInt place = u"Blocks\\Moon\\Lamp.ObjectInfo.kvz";
    for (const u32 position : { kOfPlayer, kOfTitle }) {
        CPlugFilePack pack;
        if (position == kOfTitle) pack.Header.UsageSubDir = "TitlePack";
        lamp->CatalogPosition = position;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(place, *lamp, &user));
        CSystemFid* const file =
            position == kOfTitle ? Title->Pack.Fid.Get() : user.GetOrCreateFidByPath(u"Packs\\Lamps.Pack.Kvz");
        ASSERT_TRUE(pack.OpenForWriting(*file) && pack.AddFile(*lamp->Fid, place) && pack.CloseWriting());
    }
    ASSERT_TRUE(lamp->Fid->DeleteOnDisk(false));
    Open();
    const auto getPosition = [&]() -> u32 {
        const CGameCtnArticle* const article = Game->GlobalCatalog->FindArticle(lamp->Ident);
        const auto info = article ? LoadNodRefFromFid<CGameCtnObjectInfo>(*article->CollectorFid) : nullptr;
        return info && info->CatalogPosition == article->Desc.CatalogPosition ? info->CatalogPosition : 0;
    };
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(Launch()) << GetState();
        EXPECT_EQ(getPosition(), kOfTitle);
        UnloadTitle(*Game);
        EXPECT_EQ(getPosition(), kOfPlayer);
    }
}

// While the game runs, an author may import an item again and again. Loading the title must show the item's latest
// form.
TEST_F(TitleFiles, AreReadAgainWhenTheTitleIsLoaded)
{
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    Open();
    for (const u32 position : { 5, 9 }) {
        SCOPED_TRACE(position);
        const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
        lamp->Ident = Environment.Ident(CMwId("Lamp"));
        lamp->CatalogPosition = position;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blocks\\Moon\\Lamp.ObjectInfo.kvz", *lamp, &user));
        lamp->Fid->UnlinkNod(); // as if another program had written the file
        ASSERT_TRUE(Launch()) << GetState();
        CGameCtnArticle* const article = Game->GlobalCatalog->FindArticle(lamp->Ident);
        ASSERT_TRUE(article && article->GetCollector());
        EXPECT_EQ(article->Desc.CatalogPosition, position);
        EXPECT_EQ(static_cast<CGameCtnObjectInfo*>(article->GetCollector())->CatalogPosition, position);
        UnloadTitle(*Game);
    }
}
