/*
 * Feeds podiums made-up clock times and checks when their mobils celebrate. One test counts horn
 * requests around the time limits; the other updates a scene and a podium in turn and reads the
 * taunt's time from the character.
 */
#include "game/playground/podium.h"

#include "plug/character/char_phy_model.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/pocs/camera.h"
#include "tests/character_model.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(Podium, CarsHonkOnceAfterThreeSeconds)
{
    struct CHooter : CSceneMobil {
        void RequestHorn() override { ++Count; }
        u32 Count = 0;
    };
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    const CMwNodRef<CHooter> car = new CHooter;
    const CMwNodRef<CGamePodium> podium = new CGamePodium;
    podium->CelebratingMobils.push_back(car.Get());
    // Without a camera, Update returns before it stores the time, so the podium's clock starts at
    // 1000, not at 500.
    podium->Update(500);
    podium->PodiumCamera = new CSceneCamera;
    scene->AddObject(*podium->PodiumCamera);
    // Times count from 1000. The horn needs more than 3000 ms, the sound at least 4000. HasSounded
    // turns true even without an app, as the flag is set before m_App is tested.
    const struct {
        u32 Time, Hoots;
        bool HasSounded;
    } steps[] = { { 0, 0, false },    { 2999, 0, false }, { 3001, 1, false },
                  { 3990, 1, false }, { 4010, 1, true },  { 5000, 1, true } };
    for (const auto& step : steps) {
        podium->Update(1000 + step.Time);
        EXPECT_EQ(car->Count, step.Hoots) << step.Time;
        EXPECT_EQ(podium->HasSounded, step.HasSounded) << step.Time;
    }
}

// The podium asks the character to taunt between two frames of the scene. The next frame must still show it.
TEST(Podium, CharactersTaunt)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    for (const u32 id : { ClassIdOf<CSceneMgrAnim>, ClassIdOf<CSceneMgrCharVis> }) scene->CreateManager(id);
    const CMwNodRef<CPlugCharVisModel> look = MakeCharVisModel();
    const CMwNodRef<CSceneToyCharacter> character = new CSceneToyCharacter;
    character->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*look);
    character->CharPhyModel = new CMwRefBuffer;
    character->CharPhyModel->Add(new CPlugCharPhyModel);
    scene->AddObject(*character);
    const CMwNodRef<CGamePodium> podium = new CGamePodium;
    podium->PodiumCamera = new CSceneCamera;
    podium->CelebratingMobils.push_back(character.Get());
    scene->AddObject(*podium->PodiumCamera);
    // At 4000 just 3000 ms have passed, which is not yet enough, so the taunt is posted at 4500,
    // after that frame's scene update.
    for (u32 now = 1000; now < 6000; now += 500) {
        scene->Update(now, 0.5f);
        podium->Update(now);
    }
    EXPECT_EQ(character->GetCharVis()->Times.Taunt, 4500u);
    scene->RemoveObject(*character);
}
