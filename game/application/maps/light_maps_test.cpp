/*
 * Lights a map in a staged game and checks what is left behind: messages, the scene's effects and
 * the loaded cache. The fixture links one map, its decoration's light map and one scene to the
 * application. Each test then changes one condition, or first fills the catalog or the data folder
 * that the light map functions search.
 */
#include "game/application/maps/light_maps.h"

#include "game/application/content/caches.h"
#include "game/application/maps/map_start.h"

#include "core/log.h"
#include "game/map/document/challenge.h"
#include "hms/lightmap/cache/container.h"
#include "hms/lightmap/light_map.h"
#include "tests/game_stage.h"
#include "tests/map_documents.h"

namespace {

struct MapLightMaps : MapDocuments {
    MapLightMaps()
    {
        SetCurrentChallengeForEditor(*App, *Map);
        Map->Decoration->DecoMood->HmsLightMap.Nod = LightMap;
        App->GameScene = Stage.Game;
        Stage.Scene->SetFxEnabled(true);
    }
    // True is returned only after the awaited computation has ended, so it shows that the routine
    // ran to its end.
    CMwRoutineOf<bool> Compute()
    {
        co_await HmsLightMapComputeCurrent(*App);
        co_return true;
    }

    const CLogCapture Quiet;
    SGameStage Stage;
    const CMwNodRef<CHmsLightMap> LightMap = new CHmsLightMap;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

} // namespace

TEST_F(MapLightMaps, AreLeftAloneWithoutARenderer)
{
    EXPECT_TRUE(Run(Compute())) << "without a dialog";
    EXPECT_TRUE(Stage.Scene->GetFxEnabled());
}

TEST_F(MapLightMaps, FailedComputationShowsAMessage)
{
    // With this flag, the computation gets further than in the test above: it fails with a
    // message, which the ButtonOk answer closes.
    LightMap->IsRenderReady = true;
    EXPECT_TRUE(Run(Compute(), { "ButtonOk" }));
    EXPECT_EQ(Messages[0], u"Shadow computation disabled (Video caps too low => Exit)");
    EXPECT_TRUE(Stage.Scene->GetFxEnabled());
    EXPECT_FALSE(App->BasicDialogs->KeepsAnsweredWaitMessages);
    Map->ClearBlocks(true);
}

// The decoration's file tells whether the decoration has a light map, and whether that is made for HDR.
TEST_F(MapLightMaps, AreUnusableIfTheDecorationHasNoneOrAnHdrOne)
{
    EXPECT_TRUE(IsMapLightMapUsable(Ident(CMwId("Nowhere"))));
    std::vector<CMwNodRef<CGameCtnDecoration>> held;
    const auto isUsable = [&](CMwId name, bool isLit, bool isHdr) {
        const CMwNodRef<CGameCtnDecoration> decoration = held.emplace_back(new CGameCtnDecoration);
        decoration->OnCreate();
        decoration->Ident = Ident(name);
        if (isLit) decoration->DecoMood->HmsLightMap.Nod = new CHmsLightMap;
        if (isLit) decoration->DecoMood->HmsLightMap.Nod->Param.IsHdr = isHdr;
        // IsMapLightMapUsable gets only an identifier, so the decoration must be in the catalog
        // before the call.
        AddArticle(*decoration, decoration->Ident);
        UpdateCatalog();
        return IsMapLightMapUsable(decoration->Ident);
    };
    EXPECT_FALSE(isUsable(CMwId("Dark"), false, false));
    EXPECT_TRUE(isUsable(CMwId("Lit"), true, false));
    EXPECT_FALSE(isUsable(CMwId("Bright"), true, true));
}

TEST_F(MapLightMaps, StoredLightIsFoundInTheDataFolder)
{
    const CMwNodRef<CHmsLightMapCache> light = new CHmsLightMapCache;
    Map->InitChallenge({}, false);
    // Stored light is matched to a map by this key, so it is made from the hash and decoration
    // that the map has after InitChallenge.
    light->Key = { Map->GetContentHash(), Map->GetDecorationIdentifier().Collection,
                   Map->GetDecorationIdentifier().Id };
    CHmsLightMapContainerWriter writer;
    writer.AddDescription(*light);
    CSystemFids& folder = Files->GetDataFolder()->GetOrCreateFolderByPath(u"LightmapsCache\\");
    ASSERT_TRUE(writer.Close(*folder.GetOrCreateFidByPath(CHmsLightMapContainer::MakeFileName(*light))));
    // The cache folder is a different one, so the light has to come from the data folder. The scan
    // must follow the writing of the file.
    App->CacheFolder = Files->CreateFolderByPath(u":user:\\Cache\\");
    ScanLightMapCache();
    EXPECT_TRUE(SetLightMapCacheLocation(*App, *Map)->LoadedCache);
}
