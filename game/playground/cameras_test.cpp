/*
 * Tests the player's cameras by running a played game frame by frame and measuring the view
 * against the car. The fixture reduces both positions to a distance along the car, a height and an
 * angle of lag, and the tests compare these after keys, pushes or changed scenery. They cover soft
 * following, walls, slopes, and cameras that come from the tuning or the vehicle.
 */
#include "game/cameras/target_camera.h"
#include "game/playground/playground.h"
#include "plug/vehicle/vehicle_camera_race3_model.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

struct PlayerCameras : testing::Test, SPlayedGame<> {
    CSceneVehicleCar& GetCar() { return *Play().Car; }
    const CHmsCamera& GetLens() const { return Game->GameCamera->SceneCamera->GetHmsCamera(); }
    GmIso4 GetView() const { return Game->GameCamera->SceneCamera->GetLocation(); }
    // Returns where the camera is: along the car's direction seen from above, and above the car.
    GmVec2 GetPlace()
    {
        // The first number is negative behind the car, so -8 means eight units back. The height is
        // taken along the world's axis, not the car's, and so stays meaningful when the car is
        // upside down.
        const GmIso4& car = *GetCar().GetLocationPtr();
        const GmVec3 way = GetView().Transl - car.Transl;
        return { Dot(way, car.GetAxisZ()), way.y };
    }
    // Returns the angle between the headings of the camera and the car, in degrees.
    float GetLag()
    {
        GmVec3 look = GetView().GetAxisZ(), ahead = GetCar().GetLocationPtr()->GetAxisZ();
        // Without their heights the two directions differ only in heading. The atan2 of cross and
        // dot needs no unit vectors and gives 0 to 180 without a side: a right angle gives 90
        // either way.
        look.y = ahead.y = 0;
        return std::atan2(Length(Cross(look, ahead)), Dot(look, ahead)) * 180 / kPi;
    }
};

} // namespace

TEST_F(PlayerCameras, FollowTheCarSoftly)
{
    Play();
    Frames(2);
    EXPECT_NEAR(GetPlace().x, -8, 0.1f) << "at once, when the game begins";
    // The key stays down until the test ends, so the car keeps driving while it steers.
    Key(SDL_SCANCODE_UP, true), Frames(300);
    EXPECT_NEAR(GetPlace().x, -8, 0.1f);
    EXPECT_NEAR(GetPlace().y, 3, 0.1f);
    EXPECT_LT(GetLag(), 1);
    Key(SDL_SCANCODE_RIGHT, true), Frames(150), Key(SDL_SCANCODE_RIGHT, false);
    EXPECT_NEAR(GetLag(), 24, 6);
    Frames(150);
    EXPECT_LT(GetLag(), 1);

    // The car turns over, but the view does not.
    const GmIso4 before = *GetCar().GetLocationPtr();
    // Keeps the direction but points the car's up axis down, 20 units higher so that it has room.
    GetCar().SetLocation(
        { GmMat3().SetFromDirUp(before.GetAxisZ(), { 0, -1, 0 }), before.Transl + GmVec3{ 0, 20, 0 } });
    // The counts add up, so the view is checked after 2, 32 and 332 frames. The first check shows
    // that the height follows the jump almost at once.
    for (const u32 frames : { 2, 30, 300 }) {
        Frames(frames);
        EXPECT_NEAR(GetPlace().y, 3, 0.1f);
        EXPECT_GT(GetView().GetAxisY().y, 0.9f);
    }
}

TEST_F(PlayerCameras, StayBeforeWalls)
{
    const CMwNodRef<CHmsCollZone> scenery = Game->GameScene->GetMgrCollision();
    const GmVec3 car = GetCar().GetLocationPtr()->Transl;
    // a floor that has been turned up
    SHmsCollItem* const wall =
        scenery->AddItem(Floor(50), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                         { GmMat3().SetFromUpDir({ 0, 0, 1 }, { 0, 1, 0 }), car - GmVec3{ 0, 0, 4 } });
    scenery->UpdateStatic();
    Frames(50);
    EXPECT_NEAR(GetPlace().x, -3.7f, 0.2f);
    EXPECT_NEAR(GetPlace().y, 3, 0.1f);
    scenery->RemoveItem(wall);
    scenery->UpdateStatic();
    Frames(10);
    // After ten frames the camera may have moved from -3.7 to -5 at most, so a jump straight back
    // to -8 fails.
    EXPECT_GT(GetPlace().x, -5) << "glides back";
    Frames(300);
    EXPECT_NEAR(GetPlace().x, -8, 0.2f);
}

// Wheels hop at the seams of a slope.
TEST_F(PlayerCameras, KeepTheirTiltWhileWheelsHop)
{
    const CMwNodRef<CHmsCollZone> scenery = Game->GameScene->GetMgrCollision();
    CSceneVehicleCar& car = GetCar();
    scenery->AddItem(Floor(500), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                     { GmMat3().RotateX(-0.35f), car.GetLocationPtr()->Transl + GmVec3{ 0, -1, 10 } });
    scenery->UpdateStatic();
    Key(SDL_SCANCODE_UP, true), Frames(300);
    u32 airCount = 0;
    for (u32 i = 0; i < 100; ++i) {
        const float before = GetView().GetAxisZ().y;
        // Pushes the car up at frames 0, 20, 40, 60 and 80.
        if (i % 20 == 0) car.GetCarPhy()->Body->LinearVelocity.y += 1;
        Frame();
        airCount += !car.GetVis()->CurState.HasWheelContact();
        ASSERT_NEAR(GetView().GetAxisZ().y, before, 0.003f);
    }
    // Proves that the wheels did leave the ground. Otherwise the steady tilt above would show
    // nothing.
    EXPECT_GT(airCount, 20u);

    // The view does not turn over with the car.
    car.GetCarPhy()->Body->LinearVelocity.y += 5;
    car.GetCarPhy()->Body->AngularVelocity.x -= 12;
    for (u32 i = 0; i < 40; ++i) {
        Frame();
        ASSERT_GT(GetView().GetAxisY().y, 0.7f);
    }
    // Makes sure that the car really was upside down while the view stayed upright.
    EXPECT_LT(car.GetLocationPtr()->GetAxisY().y, -0.5f);
}

TEST_F(PlayerCameras, ObeyTheCamerasOfTheTuning)
{
    const CMwNodRef<CPlugVehicleCameraRace3Model> model = new CPlugVehicleCameraRace3Model;
    model->Far = 25;
    model->Up = 10;
    model->DefaultFov = 40;
    static_cast<STestCarModel&>(*GetCar().PhyModel).Tuning.CameraModels.push_back(model);
    // Key 3 doubles the model's distances to 50 and 20, and key 1 takes them as they are. The
    // field of view is the same for both.
    for (const auto& [key, scale] : { std::pair(SDL_SCANCODE_3, 2.f), { SDL_SCANCODE_1, 1.f } }) {
        Press(key);
        EXPECT_NEAR(GetPlace().x, -25 * scale, 0.5f);
        EXPECT_NEAR(GetPlace().y, 10 * scale, 0.1f);
        EXPECT_FLOAT_EQ(GetLens().GetFov(), 40);
    }
}

TEST_F(PlayerCameras, ComeWithTheVehicle)
{
    const CMwNodRef<CGameCtnObjectInfo> truck = new CGameCtnObjectInfo;
    truck->PhyModel = new STestCarModel;
    truck->VisModel = new STestCarLook;
    const CMwNodRef<CGameControlCameraTarget> camera = new CGameControlCameraTarget;
    camera->Id = kCameraThirdPerson;
    camera->IsFollowing = true;
    camera->RelativeFollowedPos = { 0, 6, -20 };
    camera->Fov = 50;
    truck->Cameras.push_back(camera.Get());
    // The truck has to be known before Play() starts the game with it.
    Environment.AddVehicle(*truck);
    Play();
    Press(SDL_SCANCODE_2);
    EXPECT_NEAR(GetPlace().x, 0, 1) << "the truck brings no camera for the seat";
    Press(SDL_SCANCODE_1);
    EXPECT_NEAR(GetPlace().x, -20, 0.1f);
    EXPECT_NEAR(GetPlace().y, 6, 0.1f);
    EXPECT_FLOAT_EQ(GetLens().GetFov(), 50);
}
