/*
 * Tests how a CGameScene registers mobils in a CScene3d and drives it through a frame. The tests
 * of the scene make a game scene, tie it to a CScene3d with Setup (one leaves this out), add
 * mobils, and look at what reaches the scene, its managers or the items. Where a test runs a whole
 * frame, it calls BeginFrame, UpdateManagers and UpdateVisuals in this order. The last test checks
 * the ids of a new SGameMobilSkinDesc.
 */
#include "game/scene/game_scene.h"

#include "game/scene/mobil_skin_desc.h"
#include "hms/mgr_vis_dyna.h"
#include "scene/bullets/mgr_bullet_vis.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/map_coloring.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/config/config.h"
#include "tests/car_scene.h"
#include "tests/character_model.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(GameScene, RemovingAMobilKeepsTheIdsOfOthers)
{
    const CMwNodRef<CGameScene> game = new CGameScene;
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    game->Setup(scene.Get(), {}, {});
    CMwNodRef<CGameMobil> mobils[4];
    for (CMwNodRef<CGameMobil>& mobil : mobils) {
        mobil = new CGameMobil;
        mobil->SceneMobil = new CSceneMobil;
    }
    for (u32 i = 0; i < 3; ++i) game->AddGameMobil(*mobils[i], {});
    // The second call for the same mobil must change nothing: there are still three, and mobils[2]
    // has the id 2.
    game->AddGameMobil(*mobils[1], {});
    EXPECT_EQ(game->GetGameMobils().size(), 3u);
    EXPECT_EQ(scene->Mobils.size(), 3u);
    EXPECT_EQ(game->FindGameMobil(2), mobils[2].Get());

    game->RemoveGameMobil(*mobils[0]);
    // Removing twice must do no more than removing once. The last mobil fills the gap, so
    // mobils[2] is now at index 0.
    game->RemoveGameMobil(*mobils[0]);
    EXPECT_EQ(game->GetGameMobils()[0], mobils[2]);
    EXPECT_EQ(scene->Mobils.size(), 2u);
    // The new mobil gets the id 3, although no mobil has the id 0 any more.
    game->AddGameMobil(*mobils[3], {});
    EXPECT_EQ(game->FindSceneMobil(3), mobils[3]->SceneMobil.Get());
    game->ClearSetup();
    // The scene holds the mobils 1, 2 and 3 here. The removal must still work after ClearSetup,
    // and take only number 3.
    game->RemoveGameMobil(*mobils[3]);
    EXPECT_EQ(scene->Mobils.size(), 2u) << "the others stay in the scene that was left";
    const CMwNodRef<CGameMobil> unnumbered = new CGameMobil;
    game->AddGameMobil(*unnumbered, {});
    // A mobil that was added without a scene is not registered, so even a matching id must not
    // find it.
    unnumbered->GameMobilId = 0xFFFFFFFF;
    EXPECT_FALSE(game->FindGameMobil(0xFFFFFFFF));
}

// The place of a car comes from its physics, which must be moved, too.
TEST(GameScene, CarsStartWhereTheyAreAdded)
{
    SCarScene cars;
    const CMwNodRef<CGameScene> game = new CGameScene;
    game->Setup(cars.Scene.Get(), {}, {});
    const auto car = cars.AddCar();
    // AddCar has put the car into the scene, so it is taken out first, to be added again through
    // the game scene.
    car->RemoveFromScene();
    const CMwNodRef<CGameMobil> mobil = new CGameMobil;
    mobil->SceneMobil = car.Get();
    game->AddGameMobil(*mobil, { {}, { 50, 5, 60 } });
    EXPECT_EQ(car->GetLocation().Transl, (GmVec3{ 50, 5, 60 }));
    EXPECT_EQ(car->GetCarPhy()->Body->Location.Transl, (GmVec3{ 50, 5, 60 }));
}

TEST(GameScene, WithoutSceneNothingHappens)
{
    const CMwNodRef<CGameScene> game = new CGameScene;
    const CMwNodRef<CGameMobil> mobil = new CGameMobil;
    game->AddGameMobil(*mobil, {});
    // With this set, the frame functions have to cope with the missing scene alone.
    game->EnvironmentManager = new CGameEnvironmentManager;
    EXPECT_FALSE(game->GetMgrCollision());
    EXPECT_FALSE(game->GetMgrCharVis());
    EXPECT_FALSE(game->GetZone());
    game->BeginFrame(1000, 0.1f);
    game->UpdateManagers();
    const SScreenView entries[] = { { 3 } };
    game->UpdateVisuals(entries);
    game->UpdateMapColoringBases(2, {});
    game->RemoveGameMobil(*mobil);
}

TEST(GameScene, PolesStartWithoutATeamColour)
{
    const CInstallation emblems; // lacks the files of the emblems
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CGameScene> game = new CGameScene;
    game->Setup(scene.Get(), {}, {});
    const CMwNodRef<CSceneMobil> pole = NewMobil();
    CSceneMobil* const poles[] = { pole.Get() };
    // The poles are set before the frame, because BeginFrame is what colours them.
    game->UpdateMapColoringBases(1, poles);
    game->BeginFrame(1000, 0.1f);
    const auto& colors = *scene->GetManager<CSceneMgrMapColoring>();
    EXPECT_EQ(colors.BaseStates.at(0).Intensity, 1);
    EXPECT_EQ(colors.CapturableStates.at(0).Intensity, 0);
}

TEST(GameScene, SetsFirstPersonOwnersOnlyWithABulletManager)
{
    // The second view names no mobil and must leave no trace in the result, which is 3 and 7.
    const SScreenView entries[] = { { 3 }, {}, { 7 } };
    for (const bool hasBullets : { false, true }) {
        const CMwNodRef<CGameScene> game = new CGameScene;
        const CMwNodRef<CScene3d> scene = new CScene3d;
        scene->OnCreate();
        if (hasBullets) scene->CreateManager(ClassIdOf<CSceneMgrBulletVis>);
        game->Setup(scene.Get(), {}, {});
        game->BeginFrame(1000, 0.1f);
        game->UpdateManagers();
        game->UpdateVisuals(entries);
        EXPECT_EQ(scene->FirstPersonOwners, hasBullets ? CFastBuffer<u8>({ 3, 7 }) : CFastBuffer<u8>());
    }
}

// If the only camera looks out of a car, the car is hidden with its shadow. A character keeps its shadow.
TEST(GameScene, HidesTheMobilOfASingleFirstPersonView)
{
    SCarScene cars;
    cars.Scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
    // The instance points to this local object, so the pointer is reset before the test ends.
    CSystemConfig config;
    config.PlayerShadow = 2;
    CSystemConfig::s_Instance = &config;
    auto& counts = cars.Scene->GetDefaultZone()->GetMgrVisDyna().OwnAndOthersShadowTexCounts;
    // With both counts at 1, an item that casts its shadow reads 1 in the texts below.
    counts[0] = counts[1] = 1;
    const CMwNodRef<CGameScene> game = new CGameScene;
    game->Setup(cars.Scene.Get(), {}, {});
    const auto car = cars.AddCar();
    car->RemoveFromScene();
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CSceneToyCharacter> runner = new CSceneToyCharacter;
    runner->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*model);
    // The order gives the car the id 0 and the runner the id 1, which the views below use.
    for (CSceneMobil* const shown : std::initializer_list<CSceneMobil*>{ car.Get(), runner.Get() }) {
        const CMwNodRef<CGameMobil> mobil = new CGameMobil;
        mobil->SceneMobil = shown;
        game->AddGameMobil(*mobil, {});
    }
    // Runs one frame and tells, for the car and then the runner, whether it is visible and how
    // many shadow textures it casts.
    const auto see = [&](std::vector<SScreenView> entries) {
        game->BeginFrame(1000, 0.1f);
        game->UpdateManagers();
        game->UpdateVisuals(entries);
        std::string seen;
        for (const CHmsItem* const item : { car->Item.Get(), runner->Item.Get() })
            seen += (item->Groups.IsVisible ? "seen " : "- ") + std::to_string(item->Flags.CountShadowTexCasted) + " ";
        return seen;
    };
    const SScreenView ofCar{ .FirstPersonMobilId = 0 }, ofRunner{ .FirstPersonMobilId = 1 };
    EXPECT_EQ(see({ ofCar }), "- 0 seen 1 ");
    EXPECT_EQ(see({ ofRunner }), "seen 1 - 1 ");
    EXPECT_EQ(see({ ofCar, ofRunner }), "seen 1 seen 1 ") << "each is on the other's screen";
    EXPECT_EQ(see({}), "seen 1 seen 1 ");
    runner->RemoveFromScene();
    CSystemConfig::s_Instance = nullptr;
}

TEST(MobilSkinDesc, IsUnassignedAtFirst)
{
    SGameMobilSkinDesc desc;
    for (const CMwId id : { desc.Identifier.Id, desc.Identifier.Collection, desc.Identifier.Author, desc.MobilId })
        EXPECT_EQ(id.GetText(), "Unassigned");
}
