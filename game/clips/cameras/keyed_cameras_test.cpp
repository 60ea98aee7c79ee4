/*
 * Plays clips with one keyed camera and checks the shot that ends up in the block context. Keys
 * are set directly on the block, the clip is started, and SeeAt moves it to a time before the shot
 * is read.
 */
#include "game/clips/cameras/camera_orbital.h"
#include "game/clips/cameras/camera_simple.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

TEST(MediaCameras, OrbitalCamerasTurnTheShortWay)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockCameraOrbital> camera = new CGameCtnMediaBlockCameraOrbital;
    camera->OnCreate();
    for (const u32 i : { 0, 1 }) {
        SCameraOrbital& view = camera->Keys.Keys[i].Value;
        view.Key.Distance = 10;
        // The short way from 3 to -3 leads across pi and is about 0.28 long, while the long way
        // through 0 is 6. Halfway, the camera must therefore look back, not ahead.
        view.Key.Yaw = i == 0 ? 3.0f : -3.0f;
        view.Lens.NearZ = i == 0 ? -1 : 2;
    }
    camera->BaseLocation.Transl = { 100, 0, 0 };
    clip.Add(*camera);
    clip.Start(1);
    clip.SeeAt(0.5f);
    const SCameraDesc& shot = clip.Player->GetBlockContext().CameraShot.Desc;
    EXPECT_NEAR(shot.Location.Transl.x, 100, 1e-3f);
    EXPECT_NEAR(shot.Location.Transl.z, 10, 1e-3f) << "it looks back";
    EXPECT_EQ(shot.Lens.NearZ, 2);

    camera->Keys.Keys[0].Value.Key.Distance = NAN; // a damaged file may hold this
    clip.SeeAt(0.5f);
    EXPECT_FALSE(clip.Player->GetBlockContext().HasCameraShot);
}

TEST(MediaCameras, MoveSmoothlyFromKeyToKey)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> camera = new CGameCtnMediaBlockCameraSimple;
    camera->OnCreate();
    camera->Keys.Keys[1].View.Location.Transl = { 64, 0, 0 };
    camera->Keys.Keys[1].View.Lens = { .Fov = 30, .DofFocusZ = 5, .NearZ = 2 };
    clip.Add(*camera);
    clip.Start(1);
    // The easing is t * t * (3 - 2 * t): at 0.25 this is 0.15625, and 64 times that is 10.
    for (const auto& [time, x] : { std::pair{ 0.25f, 10.f }, { 0.5f, 32.f }, { 1.f, 64.f } }) {
        clip.SeeAt(time);
        const SCameraDesc& shot = clip.Player->GetBlockContext().CameraShot.Desc;
        EXPECT_FLOAT_EQ(shot.Location.Transl.x, x);
        EXPECT_EQ(shot.Lens.NearZ, -1);
    }
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> loaded = new CGameCtnMediaBlockCameraSimple;
    ASSERT_TRUE(Load(*loaded, Save(*camera)));
    const SCameraLens& lens = loaded->Keys.Keys[1].View.Lens;
    // DofFocusZ was 5 before saving, but is expected to be back at its default after loading.
    EXPECT_EQ(lens, (SCameraLens{ .Fov = 30, .NearZ = 2 }));
}
