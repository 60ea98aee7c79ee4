/*
 * Starts and unloads small maps, and compares what is left in the application, the scene, the
 * viewport and the audio port. The fixture puts a house on a map and drives StartChallengeMinimal
 * frame by frame: Core->Frame lets a frame pass, then the routine goes on until its next wait or
 * its end. GetTraces counts what a map could leave behind; a test takes these numbers once after a
 * first start and unload, and expects the same ones later. Other tests look at what a start does
 * with effects, items, script variables, skins and signs.
 */
#include "game/application/maps/map_start.h"

#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialogs.h"
#include "game/menus/load_progress.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/lightmap/light_map.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/engine.h"
#include "plug/file/file_img.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/map_object_models.h"
#include "plug/shading/material.h"
#include "plug/skin/game_skin.h"
#include "scene/characters/animation/skel_binding.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/decals/decals_manager.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene_phy.h"
#include "script/traits/containers.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "tests/character_model.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

struct MapStart : testing::Test, SStagedEnvironment {
    MapStart()
    {
        App->GlobalCatalog->Chapters.push_back(Chapter);
        App->AudioPort = Port.Get();
        App->LoadProgress->Overlay = NewScene<CScene2d>();
        AddBlock(*Map, CMwId("House"), { 3, 2, 3 });
        Core->SetFixedStep(true, 50);
        Core->IsEnabled = true;
    }

    // Runs a frame. Returns false when the routine has ended.
    bool Frame(CMwRoutine& start)
    {
        Core->Frame();
        return start.Resume();
    }
    // Runs a start to its end. If it has succeeded, the map stays the current one after the
    // routine is destroyed, and the test has to unload it.
    void Start(bool showsLoadScreen = false)
    {
        CMwRoutine start = StartChallengeMinimal(*App, Map, showsLoadScreen);
        while (Frame(start)) {
        }
    }

    // Counts things that an unloaded map could leave behind.
    std::vector<size_t> GetTraces()
    {
        // Looked up through the decoration, because after an unload there is no GameScene left to
        // ask.
        const CMwNodRef<CScene3d> scene = Decoration->DecoSize->Scene.GetOrLoad();
        const CHmsZone& zone = *scene->GetDefaultZone();
        std::vector<size_t> traces = {
            // objects in the scene and its zone
            scene->Mobils.size(), scene->Cameras.size(), scene->Sounds.size(), scene->Lights.size(), zone.Sounds.size(),
            zone.CorpusCats.size(), size_t(bool(zone.GetVertexPacker())), size_t(scene->GetRefCount()),
            // listeners of the audio port; cameras and ambient occlusion of the viewport
            Port->HmsListeners.size(), Viewport.GetLayerSet().Cameras.size(), size_t(bool(Viewport.HmsAmbientOcc)),
            // the reference counts of the map, its decoration and the application, and whether a scene, a map, a
            // decoration or parameters for files are still in use
            size_t(Map->GetRefCount()), size_t(Decoration->GetRefCount()), size_t(App->GetRefCount()),
            size_t(bool(App->GameScene || App->GameCamera || App->GetChallenge())),
            size_t(bool(CGameCtnDecoration::GetCurrent())), size_t(CSystemFidParameters::GetCurrent().IsDefault())
        };
        // The count is added only if there is a collision zone. A zone that appears or vanishes
        // between two calls changes the length of the list, and so fails the comparison too.
        if (CHmsCollZone* const touched = scene->ScenePhy->MgrCollision.Get()) {
            touched->UpdateAll();
            traces.push_back(touched->GetLeaves(EHmsCollCategory::Static).size());
        }
        return traces;
    }

    // The order of the members matters. They are destroyed from the last to the first, so the
    // references to the map and the application go before the viewport and the audio port that the
    // application points to, and the command buffer goes last.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CAudioPort> Port = new CAudioPortNull;
    CRecordingViewport Viewport;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

} // namespace

TEST_F(MapStart, UnloadedMapLeavesNothingBehind)
{
    const CLogCapture quiet;
    const struct {
        const char* Name;
        CHmsViewport* Screen;
        bool IsServer;
    } games[] = { { "with a screen", &Viewport, false },
                  { "without one", nullptr, false },
                  { "a server", nullptr, true } };
    for (const auto& [name, screen, isServer] : games) {
        SCOPED_TRACE(name);
        App->Viewport = screen;
        // One flag belongs to the application and the other is global, so both are set together.
        // The global one outlives the test, which is why it is set back at the end.
        App->Game.IsDedicatedServer = CPlugEngine::s_IsDedicatedServer = isServer;
        std::vector<size_t> traces;
        for (int i = 0; i < 34; ++i) {
            Start();
            ASSERT_TRUE(App->GameScene);
            ASSERT_EQ(App->GetChallenge(), Map.Get());
            // Without the house, such a map has 64 blocks, as StartingAMapUnloadsTheFormerOne
            // shows. Here two blocks of ground are gone: 62 + 1 + 3 = 66.
            ASSERT_EQ(App->GameScene->Stage->GetBlockCount(), 66u) << "62 of ground, a house and its three clips";
            ASSERT_FALSE(App->GameScene->GetMgrCollision()->GetLeaves(EHmsCollCategory::Static).empty());
            App->UnloadChallenge();
            // The first round may load things that stay loaded, such as the decoration's scene. So
            // the numbers are taken after it, and each later round has to come back to them.
            if (i == 0) traces = GetTraces();
            ASSERT_EQ(GetTraces(), traces) << i;
        }
    }
    App->Game.IsDedicatedServer = CPlugEngine::s_IsDedicatedServer = false;
}

TEST_F(MapStart, AbortedStartLeavesNothingBehind)
{
    const CLogCapture quiet;
    App->Viewport = &Viewport;
    Start(true);
    App->UnloadChallenge();
    const std::vector<size_t> traces = GetTraces();
    int waitCount = 0;
    // Round 0 gives up after one frame, round 1 after two, and so on until the routine reaches its
    // end. A routine with three waits ends in round 3, in its fourth frame, and the last increment
    // then makes waitCount 4.
    for (bool hasEnded = false; !hasEnded; ++waitCount) {
        {
            // The inner block is what gives up the start: at its end the routine is destroyed,
            // wherever it waits.
            CMwRoutine start = StartChallengeMinimal(*App, Map, true);
            for (int i = 0; i <= waitCount && !hasEnded; ++i) hasEnded = !Frame(start);
            // A start that came to its end has succeeded and keeps the map, so the test has to
            // unload it.
            if (hasEnded) App->UnloadChallenge();
        }
        ASSERT_EQ(GetTraces(), traces) << "given up at wait " << waitCount;
    }
    EXPECT_GE(waitCount, 4) << "the sound is heard first";
}

TEST_F(MapStart, StereoscopyIsActiveInEachMap)
{
    const CLogCapture quiet;
    App->Viewport = &Viewport;
    Viewport.Device.EffectLevel = 768;
    Viewport.Device.Caps = 0xFFFFFFFF;
    const CMwNodRef<CSceneFxNod> effects = new CSceneFxNod;
    effects->SetFx(new CSceneFxStereoscopy);
    App->SetResources(new CGameResources);
    App->Resources->SceneFxNodRoot.Nod = effects;
    const auto store = [&](const char16_t* path, CMwNod& nod) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, nod, Files->GetDataFolder()));
    };
    // Stored before the scene, which refers to the effects. The check of GetFxRoot below shows
    // that the started map's scene has this same object and not a copy.
    store(u"Effects.FxNod.Kvz", *effects);
    {
        const auto scene = NewScene<CScene3d>();
        scene->AddObject(*new CSceneLight);
        scene->SetFxRoot(effects.Get());
        store(u"Day.Scene3d.Kvz", *scene);
    }
    App->Stereoscopy.IsEnabled = true;
    // More than one round is needed, because each unload switches the effects off, and the next
    // start has to switch the same object on again.
    for (int round = 0; round < 3; ++round) {
        Start();
        CScene3d& scene = *App->GameScene->GetScene();
        ASSERT_EQ(scene.GetFxRoot(), effects.Get());
        EXPECT_TRUE(effects->GetIsActive() && Viewport.Stereo.IsEffectActive) << round;
        scene.RefreshFx();         // also called when the display settings change
        scene.SetFxEnabled(false); // as most editors do
        EXPECT_FALSE(effects->GetIsActive());
        scene.SetFxEnabled(true);
        EXPECT_TRUE(effects->GetIsActive()) << round;
        App->UnloadChallenge();
        EXPECT_FALSE(effects->GetIsActive()) << round;
    }
}

// Characters can play the animation clips of the map's items, such as those for sitting on a bench.
TEST_F(MapStart, CharactersCanPlayTheClipsOfItems)
{
    const CLogCapture quiet;
    Start();
    const CMwNodRef<CPlugMapObjectPhyModel> touched = new CPlugMapObjectPhyModel;
    touched->AnimFile = new CPlugAnimFile;
    touched->AnimFile->AppendSkel(MakeHumanoidOfFile());
    touched->AnimFile->AddPhasedClip("Sit");
    const CMwNodRef<CGameCtnObjectInfo> bench = new CGameCtnObjectInfo;
    bench->PhyModel = touched.Get();
    // The item is added after the start, so its clips have to reach the characters without another
    // start of the map.
    App->GameScene->Stage->AddAnchoredObjectMobil(*Map->Grid->CreateItem(*bench, {}));

    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CSceneToyCharacter> runner = new CSceneToyCharacter;
    runner->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*model);
    App->GameScene->GetScene()->AddObject(*runner);
    const auto& clips = runner->GetCharVis()->Entry->CinematicBindings[0];
    ASSERT_TRUE(clips);
    EXPECT_NE(clips->AnimFile->FindPhasedClip(CMwId("Sit")), kNoAnimIndex);
    runner->RemoveFromScene();
}

// Artists can export the mesh of an item again while the game is running. The next start of a map shows the new mesh,
// although the item's own file has not changed.
TEST_F(MapStart, ItemsHaveTheMeshThatWasExportedLast)
{
    const CLogCapture quiet;
    CSystemFids& user = *Files->GetUserFolder();
    const auto exportMesh = [&](const char* name) {
        const CMwNodRef<CPlugSolid2Model> mesh = new CPlugSolid2Model;
        mesh->Name = CMwId(name);
        const std::vector<u8> file = SaveFile(*mesh);
        Files.Disk.Write("user/Blocks/Moon/Lamp.Mesh.kvz", { reinterpret_cast<const char*>(file.data()), file.size() });
    };
    exportMesh("first");
    CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    lamp->Ident = Ident(CMwId("Lamp"));
    // Loaded from its file and not just created, so that the saved item refers to the file of the
    // mesh instead of containing the mesh.
    lamp->VisModelStatic = CSystemArchiveNod::LoadNodFromPath(u"Blocks\\Moon\\Lamp.Mesh.kvz", &user);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blocks\\Moon\\Lamp.ObjectInfo.kvz", *lamp, &user));
    Chapter->AddArticleSorted(*CGameCtnArticle::CreateFromFid(*lamp->Fid));
    lamp = nullptr;
    std::vector<CMwNodRef<CGameCtnChallenge>> maps; // stay in memory, as the replay of a race keeps its map
    for (const char* const name : { "first", "second", "third" }) {
        // The dates of files are coarse: without this pause, a new file could seem to be as old as the one before.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        exportMesh(name);
        Map = maps.emplace_back(NewMap());
        const CMwNodRef<CGameCtnAnchoredObject> item = new CGameCtnAnchoredObject;
        item->Identifier = Ident(CMwId("Lamp"));
        item->BlockUnitCoord = CGameCtnAnchoredObject::kNoCell;
        Map->AnchoredObjects.push_back(item);
        Start();
        ASSERT_TRUE(item->ObjectInfo && item->ObjectInfo->VisModelStatic);
        EXPECT_EQ(static_cast<CPlugSolid2Model&>(*item->ObjectInfo->VisModelStatic).Name, CMwId(name));
        // A link does not keep the model alive, as a reference would. If the second start read the
        // file again, the link would be empty or differ from the item's new model.
        const CMwNodLink<CGameCtnObjectInfo> known(item->ObjectInfo.Get());
        App->UnloadChallenge();
        // Another file in the same folder changes the folder but not the mesh, and Browse makes
        // the game notice it.
        Files.Disk.Write("user/Blocks/Moon/Only beside it " + std::string(name));
        user.Browse(true);
        Start();
        EXPECT_TRUE(known && known.Get() == item->ObjectInfo.Get()) << "what nobody has changed is not read again";
        App->UnloadChallenge();
    }
}

TEST_F(MapStart, StartingAMapUnloadsTheFormerOne)
{
    const CLogCapture quiet;
    Start();
    const CMwNodRef<CGameScene> first = App->GameScene;
    const CMwNodRef<CGameCtnChallenge> other = NewMap();
    CMwRoutine start = StartChallengeMinimal(*App, other, false);
    while (Frame(start)) {
    }
    EXPECT_EQ(App->GetChallenge(), other.Get());
    EXPECT_FALSE(Map->Grid);
    EXPECT_FALSE(first->GetScene());
    // Both maps use the scene of the same decoration, so a camera left behind by the first map
    // would be counted here.
    EXPECT_EQ(App->GameScene->GetScene()->Cameras.size(), 1u);
    EXPECT_EQ(App->GameScene->Stage->GetBlockCount(), 64u);
}

TEST_F(MapStart, SetChallengeUnloadsTheFormerMap)
{
    const CLogCapture quiet;
    App->Viewport = &Viewport;
    Start();
    App->UnloadChallenge();
    const std::vector<size_t> traces = GetTraces();
    Start();
    App->SetChallenge(nullptr); // SetCurrentChallengeForEditor does the same
    EXPECT_EQ(GetTraces(), traces);

    Start();
    const CMwNodRef<CGameCtnChallenge> other = NewMap();
    // This gives the new map its grid and makes its decoration the current one. A scene is not
    // part of it, so GameScene has to be empty afterwards.
    App->SetChallenge(other.Get());
    EXPECT_FALSE(App->GameScene || Map->Grid);
    EXPECT_TRUE(other->Grid && CGameCtnDecoration::GetCurrent());
}

TEST_F(MapStart, AMapWithoutSceneIsNotStarted)
{
    const CLogCapture quiet;
    // Without a scene the start ends early, and its guard unloads the map again. GetTraces cannot
    // be used here, because it needs that scene itself.
    Decoration->DecoSize->Scene = {};
    Start();
    EXPECT_FALSE(App->GetChallenge() || Map->Grid);
}

TEST_F(MapStart, VariablesFollowTheMapToANewId)
{
    const CLogCapture quiet;
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    App->Game.Profile = profile.Get();
    CScriptTraitsPersistent& variables = *profile->ScriptPersistentTraits_NoTitle;
    // Each call starts the map under the id "old", gives it one variable, and changes the id
    // before the unload. The unload then has to store the variable under the id that the map has
    // at that moment, if it has one.
    const auto play = [&](CMwId newId) {
        Map->Identifier.Id = CMwId::FromUniqueName("old");
        Start();
        CScriptTraitsMetadata laps; // the script variable "Laps", an Integer with the value 5
        EXPECT_TRUE(Load(laps, "00 20 00 11  02 00 00 00  01 00 00 00"
                               "04 00 00 00 4C 61 70 73  02 00 00 00  05 00 00 00  01 DE CA FA"));
        EXPECT_TRUE(Map->GetScriptTraits()->Persistent->CopyFrom(laps.Storage));
        Map->Identifier.Id = newId;
        App->UnloadChallenge();
        EXPECT_FALSE(Map->GetScriptTraits()->Persistent);
    };
    play(CMwId::FromUniqueName("old"));
    EXPECT_EQ(variables.GetContainer("old").GetCount(), 1u);
    play(CMwId::FromUniqueName("new"));
    EXPECT_EQ(variables.GetContainer("old").GetCount(), 0u);
    EXPECT_EQ(variables.GetContainer("new").GetCount(), 1u);
    // Without an id there is no name to store the variable under, and nothing stays under "old"
    // either. Only the container of "new" from the call before is left.
    play({});
    EXPECT_EQ(variables.GetCount(), 1u) << "only those of the new map";
    // The cache now knows a file with the id "old", so that map still exists beside the one with
    // the new id, and both keep their variables. With "new" from before, "old" and "copy" make 3.
    const CMwNodRef<CGameCtnChallengeInfo> file = new CGameCtnChallengeInfo;
    file->MapIdent.Id = CMwId::FromUniqueName("old");
    MapInfoCache().AddToCache(*file);
    play(CMwId::FromUniqueName("copy"));
    EXPECT_EQ(variables.GetCount(), 3u) << "a copy was saved";
    // The cache is shared, and later tests must not find the entry.
    MapInfoCache().ClearCache();
}

// The variables of the player, of guests and of web hosts stand in the same list as those of maps.
TEST_F(MapStart, AMapCannotTakeTheVariablesOfOthers)
{
    const CLogCapture quiet;
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    App->Game.Profile = profile.Get();
    CScriptTraitsMetadata coins; // the script variable "Laps", an Integer with the value 5
    ASSERT_TRUE(Load(coins, "00 20 00 11  02 00 00 00  01 00 00 00"
                            "04 00 00 00 4C 61 70 73  02 00 00 00  05 00 00 00  01 DE CA FA"));
    for (const char* const name : { "Player", "Player bob", "shop.example" }) {
        CScriptTraitStorage& ofPlayer = profile->ScriptPersistentTraits_NoTitle->GetContainer(name);
        ASSERT_TRUE(ofPlayer.CopyFrom(coins.Storage));
        // The map claims a name under which other variables are stored. The start must not connect
        // it with them, so Persistent has to stay empty.
        Map->Identifier.Id = CMwId::FromUniqueName(name);
        Start();
        EXPECT_FALSE(Map->GetScriptTraits()->Persistent);
        // A map's own variables would move to the new id at the unload, as
        // VariablesFollowTheMapToANewId shows. These have to stay where they are.
        Map->CreateUid(); // as when the map is saved in a file of its own
        App->UnloadChallenge();
        EXPECT_EQ(ofPlayer.GetCount(), 1u) << name;
    }
}

TEST_F(MapStart, WithoutARendererAMapKeepsItsPictureAndItsLight)
{
    const CLogCapture quiet;
    App->Viewport = &Viewport;
    Decoration->DecoMood->HmsLightMap.Nod = new CHmsLightMap;
    Map->ThumbnailJpeg = { 1, 2, 3 };
    // Resumed by hand and only once: without a load screen and without light to compute there is
    // nothing to wait for, so the routine has to end at once.
    CMwRoutine start = StartChallengeMinimal(*App, Map, false);
    EXPECT_FALSE(start.Resume()) << "no light is computed";
    EXPECT_FALSE(App->BasicDialogs->IsDialogShown());
    EXPECT_TRUE(App->GameScene->GetScene()->GetFxEnabled());
    EXPECT_FALSE(RenderChallengeThumbnail(*App->GameCamera->SceneCamera, *Map, &Viewport));
    EXPECT_EQ(Map->ThumbnailJpeg.size(), 3u);
}

// A player who joins a game downloads the map's signs and its mod while driving.
TEST_F(MapStart, ContentThatArrivesAfterTheStartIsShown)
{
    const auto store = [&](const char16_t* name) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *MakeSolid(12), Files->GetDataFolder()));
        return Files->GetDataFolder()->GetFidByPath(name);
    };
    CSystemFid* const wall = store(u"Wall.Solid.kvz");
    for (const auto& ident : { House->Ident, Decoration->Ident }) {
        CGameCtnArticle& article = *App->GlobalCatalog->FindArticle(ident);
        article.GameSkin = new CPlugGameSkin;
        article.GameSkin->AddEntry(wall, "*Wall", ClassIdOf<CPlugSolid>);
    }
    const CMwNodRef<CSceneMobil> model = new CSceneMobil;
    model->SetSolid(CPlugSolid::CreateFromModel(LoadNodRefFromFid<CPlugSolid>(*wall).Get()).Get());
    House->VariantBaseGround->SetMobil(0, 0, model.Get());
    const CMwNodRef<CGameCtnBlock> house = Map->Blocks.back();
    house->Skin = new CGameCtnBlockSkin;
    // Describes content that is known by its checksum and its name, but has no file yet.
    const auto expect = [](u8 checksum, const char16_t* name) {
        return &CSystemPackManager::s_Instance->FindOrCreatePackDesc({ checksum }, name, nullptr);
    };
    house->Skin->PackDesc = expect(7, u"Skins\\Red.Solid.kvz");
    Map->ModPackDesc = expect(8, u"Skins\\Snow.Solid.kvz");
    Start();
    // The block is asked anew each time, because its object in the scene may be replaced when
    // content arrives.
    const auto shown = [&] {
        return house->Mobil ? ToUtf8(house->Mobil->GetSolid()->Model->Fid->GetMaster().FileName) : "";
    };
    EXPECT_EQ(shown(), "Wall.Solid.kvz");
    // The mod arrives first, and the block's own skin then takes its place. So each arrival
    // changes what the house shows.
    for (const auto& [content, name] :
         { std::pair(Map->ModPackDesc, u"Snow.Solid.kvz"), { house->Skin->PackDesc, u"Red.Solid.kvz" } }) {
        content->SetFid(store(name));
        for (int i = 0; i < 100; ++i) {
            Core->Frame();
            App->UpdatePacksAvailabilityAndUseNow(); // as a started application does in each frame
        }
        EXPECT_EQ(shown(), ToUtf8(name));
    }
    App->UnloadChallenge();
}

// The author of a map paints a sign anew that two blocks show.
TEST_F(MapStart, SignsThatWerePaintedAnewAreShown)
{
    // Writes a TGA picture of one row: a header of 18 bytes, then 4 bytes for each pixel. In the
    // header, byte 2 says that the colours are not compressed, bytes 12 and 14 hold the width and
    // the height, and byte 16 the bits of a pixel. A width of 3 gives 18 + 12 = 30 bytes.
    const auto paint = [](CSystemFids& folder, const char16_t* name, u8 width) -> CSystemFid& {
        std::string tga(18 + 4 * width, '\0');
        tga[2] = 2, tga[12] = char(width), tga[14] = 1, tga[16] = 32;
        CSystemFid& file = *folder.GetOrCreateFidByPath(name);
        EXPECT_TRUE(file.WriteContent(tga));
        return file;
    };
    CSystemFid& plain = paint(*Files->GetDataFolder(), u"Plain.tga", 1);
    CSystemFid& red = paint(*Files->GetUserFolder(), u"Skins\\Red.tga", 1);
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(LoadNodRefFromFid<CPlugFileImg>(plain));
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Wall.Material.kvz", *material, Files->GetDataFolder()));
    CSystemFid& wall = *material->Fid;
    wall.UnlinkNod(); // a material gets the pictures of a skin only if it comes from a file
    material = LoadNodRefFromFid<CPlugMaterial>(wall);
    const CMwNodRef<CPlugSolid> solid = MakeSolid(12);
    solid->GetTree()->SetVisual(solid->GetTree()->Visual.Get(), nullptr, material.Get());
    const CMwNodRef<CSceneMobil> model = new CSceneMobil;
    model->SetSolid(solid.Get());
    House->VariantBaseGround->SetMobil(0, 0, model.Get());
    CGameCtnArticle& article = *App->GlobalCatalog->FindArticle(House->Ident);
    article.GameSkin = new CPlugGameSkin;
    article.GameSkin->AddEntry(&plain, "*Plain", ClassIdOf<CPlugFileImg>);

    CSystemPackDesc& sign = CSystemPackManager::s_Instance->GetPackDescForFid(red);
    // Both blocks show the same sign, so one change has to reach both, and not only the first that
    // is found.
    const std::array houses = { Map->Blocks.back(), CMwNodRef(&AddBlock(*Map, House->Ident.Id, { 6, 2, 6 })) };
    for (const auto& house : houses) (house->Skin = new CGameCtnBlockSkin)->PackDesc = &sign;
    Start();
    // The sign is 1 pixel wide at the start, so each round changes its content. The second round
    // shows that a sign can be exchanged more than once.
    for (const u8 width : { 2, 3 }) {
        paint(*Files->GetUserFolder(), u"Skins\\Red.tga", width);
        sign.RecomputeChecksum();
        for (int i = 0; i < 100; ++i) {
            Core->Frame();
            App->UpdatePacksAvailabilityAndUseNow(); // as a started application does in each frame
        }
        for (const auto& house : houses) {
            const auto& shown = static_cast<CPlugShaderApply&>(*house->Mobil->GetTree()->Material->GetShader());
            EXPECT_EQ(shown.BitmapApply[0]->Bitmap->Image->Fid, &red) << "a picture that is out of date has no file";
        }
    }
    App->UnloadChallenge();
}

// A player can paint decals, or place blocks with decals, even on a machine that does not show them.
TEST_F(MapStart, CreatesTheDecalsManagerEvenIfDecalsAreOff)
{
    const CLogCapture quiet;
    CSystemConfig config;
    config.Display->TextureDecals_2D = config.Display->TextureDecals_3D = false;
    CSystemConfig::s_Instance = &config;
    Start();
    // Taken back before the first check, because a failed ASSERT leaves the test at once, and the
    // global pointer would then outlive the local `config`.
    CSystemConfig::s_Instance = nullptr;
    ASSERT_TRUE(App->GameScene);
    EXPECT_TRUE(App->GameScene->GetScene()->GetManager<CSceneDecalsManager>());
    App->SetChallenge(nullptr);
}
