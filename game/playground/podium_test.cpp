#include "game/playground/podium.h"

#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <gtest/gtest.h>

TEST(Podium, CelebratesOnceAndSoundsOnce)
{
    struct CHooter : CSceneMobil {
        void RequestHorn() override { ++Count; }
        u32 Count = 0;
    };
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    const CMwNodRef<CHooter> car = new CHooter;
    const CMwNodRef<CGamePodium> podium = new CGamePodium;
    podium->Mobils.push_back(car.Get());
    podium->Update(500);
    podium->PodiumCamera = new CSceneCamera;
    scene->AddObject(*podium->PodiumCamera);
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
