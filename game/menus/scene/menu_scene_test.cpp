/*
 * Builds menu scenes with null files or cards and checks what the scene sets up by itself: a
 * light, a camera, views, the distance to a vehicle and shadow groups. Each test brings the scene
 * up with ShowInCard, LoadScene or ShowProfile first, then reads the result back through its
 * getters. The last test reads a shadow group of a recording viewport instead.
 */
#include "game/menus/scene/profile_scene.h"

#include "game/scene/stage/shadows.h"
#include "gx/light_ball.h"
#include "hms/config.h"
#include "scene/objects/location.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/scene3d.h"
#include "tests/menus.h"
#include "tests/recording_viewport.h"

using CMenuScenes = ControlScene;

TEST_F(CMenuScenes, HaveALightAndACameraWithoutAFile)
{
    // The log outlives the inner block, so the callback can still write to it while the scene is
    // destroyed, and the final check covers the whole life of the scene.
    std::string log;
    {
        CGameMenuScene scene({ .HideBackground = [&log](bool isHidden) { log += isHidden ? "hide " : "show "; } });
        scene.ShowInCard(nullptr, nullptr);
        EXPECT_FLOAT_EQ(scene.GetCamera()->GetHmsCamera().GetFov(), 30);
        const auto& lights = scene.GetScene()->Lights;
        const auto ball =
            std::ranges::find(lights, GxLight::Ball, [](const auto& light) { return light->GetLightKind(); });
        ASSERT_NE(ball, lights.end());
        EXPECT_EQ((*ball)->GetLocation().Transl, GmVec3(50, 50, 50));
        EXPECT_EQ(static_cast<GxLightBall*>((*ball)->GetGxLight())->Radius, 300);
    }
    EXPECT_EQ(log, "hide show ");
}

TEST_F(CMenuScenes, UseTheFirstOfUpToEightCameraLocations)
{
    CGameMenuScene scene({});
    scene.LoadScene(nullptr);
    // Ten locations with fields of view from 40 to 49: only eight may become views, and the camera
    // must take the 40 of the first.
    for (u32 i = 0; i < 10; ++i) {
        const CMwNodRef<CSceneLocationCamera> place = new CSceneLocationCamera;
        place->Lens.Fov = 40 + float(i);
        scene.GetScene()->AddObject(*place);
    }
    scene.SetupCamera({ -1, -1, 1, 1 });
    EXPECT_EQ(scene.GetViews().size(), 8u);
    EXPECT_FLOAT_EQ(scene.GetCamera()->GetHmsCamera().GetFov(), 40);
}

TEST_F(CMenuScenes, CameraDistanceFitsTheVehicleSize)
{
    struct CBox : CSceneMobil {
        void GetBBox(GmBoxAligned* box) const override { *box = { {}, { 1, 0.5f, 2 } }; }
    };
    const CMwNodRef<CBox> car = new CBox;
    CGameCtnMenuProfileScene scene(SMenuSceneContext{});
    scene.ShowProfile({}, nullptr);
    scene.SetVehicle(car.Get(), { .CameraPitch = 0.15f });
    // The full size is 2 x 1 x 4, so the distance is 2 * sqrt(4 + 0.01 + 16) = 8.9465.
    // CenterHeight is 0, which leaves the pitch alone to set the height of the eye.
    const GmVec3 eye = scene.GetCamera()->GetLocation().Transl;
    EXPECT_NEAR(eye.z, -8.9465f, 1e-3f);
    EXPECT_NEAR(eye.y, std::tan(0.15f) * 8.9465f, 1e-3f);
    EXPECT_EQ(car->Scene, scene.GetScene());
    scene.UnloadScene();
    EXPECT_FALSE(car->Scene);
}

TEST_F(CMenuScenes, EnableShadowsThatAMapHasSwitchedOff)
{
    CRecordingViewport viewport;
    ConfigureMenuShadowGroups(viewport);
    CHmsShadowGroup& moving = *viewport.Config->ShadowGroups[0];
    moving.GroupFlags.Enable = false; // as if the scene of a map had switched off this shadow group
    CGameMenuScene scene({ .Viewport = &viewport });
    scene.LoadScene(nullptr);
    EXPECT_TRUE(moving.GroupFlags.Enable);
}
