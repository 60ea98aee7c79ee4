/*
 * Checks how cameras are switched, blended, shaken and replaced under water. The cameras stand at
 * known places, so the x of a view tells which cameras it is made of and in what shares.
 * Transitions advance by the period given to `Tick`, and the shake depends on the time. The steps
 * of a test build on one another, because the master keeps its current camera and its transition
 * between them.
 */
#include "game/cameras/player_camera_set.h"

#include "tests/allocations.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"

namespace {

// A camera that stands still and counts how often it was reset.
struct CFixedCamera : CGameControlCamera {
    CFixedCamera(float x, float fov) { m_Desc.Location.Transl.x = x, Fov = fov; }
    void Reset() override { ++ResetCount; }
    void SetX(float x) { m_Desc.Location.Transl.x = x; }
    // Keeps the height, so that a test can see what the set reports about the water.
    void SetWaterTop(float height) override { WaterTop = height; }

    u32 ResetCount = 0;
    float WaterTop = 0;
};

// Three cameras at x = 0, 100 and 200, with fields of view of 60, 70 and 80. `Set` must be
// declared before `Master`, which is initialized from it.
struct SThreeCameras {
    SThreeCameras()
    {
        for (u32 i = 0; i < 3; ++i) {
            Cams[i] = new CFixedCamera(float(i) * 100, 60 + 10 * float(i));
            Master.ManagedCams.push_back(Cams[i].Get());
        }
    }
    // The time stays 0, so only the period moves a transition on, and the shake keeps its values
    // for time 0.
    float Tick(float period)
    {
        Master.Tick(0, period);
        return GetX();
    }
    float GetX() const
    {
        SGameCameraState state;
        EXPECT_TRUE(Master.GetCameraState(&state));
        return state.Desc.Location.Transl.x;
    }

    const CMwNodRef<CGamePlayerCameraSet> Set = new CGamePlayerCameraSet;
    CGameControlCameraMaster& Master = *Set->CamsMaster;
    CMwNodRef<CFixedCamera> Cams[3];
};

} // namespace

TEST(CameraMaster, BlendsFromOneCameraToAnother)
{
    SThreeCameras stage;
    EXPECT_TRUE(stage.Master.SwitchToCamera(0, 1000));
    EXPECT_EQ(stage.GetX(), 0) << "there was none to lead over from";
    EXPECT_TRUE(stage.Master.SwitchToCamera(1, 1000));
    EXPECT_EQ(stage.Tick(0), 0) << "a frame without length does not end it";
    // Half of 1000 ms has passed, so the view is halfway between 0 and 100, and its field of view
    // halfway between 60 and 70.
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), 50);
    SGameCameraState state;
    stage.Master.GetCameraState(&state);
    EXPECT_FLOAT_EQ(state.Desc.Lens.Fov, 65);

    // A switch begins at the present view, which still moves with the former camera.
    EXPECT_TRUE(stage.Master.SwitchToCamera(2, 1000));
    EXPECT_FLOAT_EQ(stage.Tick(0), 50);
    stage.Cams[1]->SetX(110);
    // The start of 50 moves along by 10 to 60. The first blend goes on from there: halfway to 110
    // is 85, and halfway from 85 to 200 is 142.5.
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), ((60 + 110) / 2.f + 200) / 2);
    // In all, 1.1 s have passed. The view must stop exactly at the new camera instead of going
    // beyond it.
    EXPECT_EQ(stage.Tick(0.6f), 200);
    EXPECT_EQ(stage.Master.GetCurrentCamIndex(), 2u);
    EXPECT_FALSE(stage.Cams[1]->GetIsActive());
}

TEST(CameraMaster, ReversesTransitionsWhenTimeRunsBackwards)
{
    SThreeCameras stage;
    stage.Master.SwitchToCamera(0, 0);
    stage.Master.SwitchToCamera(1, 1000);
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), 50);
    // A negative period takes the transition back from 500 ms to 250 ms.
    EXPECT_FLOAT_EQ(stage.Tick(-0.25f), 25);
    // This leads to a point before the start of the transition, so the switch is undone: camera 0
    // is current and active again.
    EXPECT_EQ(stage.Tick(-0.5f), 0);
    EXPECT_EQ(stage.Master.GetCurrentCamIndex(), 0u);
    EXPECT_TRUE(stage.Cams[0]->GetIsActive());
    EXPECT_FALSE(stage.Cams[1]->GetIsActive());

    const SCameraDesc fixed = { { {}, { -100, 0, 0 } }, {} };
    // A transition can also lead to a fixed view instead of a camera. Halfway from 0 to -100 is
    // -50.
    EXPECT_TRUE(stage.Master.Switch(0, fixed, 1000));
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), -50);
    EXPECT_EQ(stage.Tick(0.5f), -100);
    EXPECT_TRUE(stage.Master.SwitchToCamera(2, 1000));
    // Halfway from the fixed view at -100 to camera 2 at 200.
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), 50);
    EXPECT_EQ(stage.Tick(-1), -100) << "back to the fixed view";
}

TEST(CameraMaster, SwitchesAtOnceIfTheDurationIsZero)
{
    SThreeCameras stage;
    stage.Master.SwitchToCamera(0, 0);
    stage.Master.SwitchToCamera(1, 1000);
    stage.Tick(0.5f);
    // Comes in the middle of a transition, which must end at once too.
    EXPECT_TRUE(stage.Master.SwitchToCamera(2, 0));
    EXPECT_EQ(stage.GetX(), 200);
    const u32 resetCount = stage.Cams[2]->ResetCount;
    EXPECT_TRUE(stage.Master.SwitchToCamera(2, 1000)); // a switch to the same camera resets it, without a transition
    EXPECT_EQ(stage.Cams[2]->ResetCount, resetCount + 1);
    EXPECT_EQ(stage.Tick(0.1f), 200);
    // There is no camera 3. The switch is refused and the view stays with camera 2.
    EXPECT_FALSE(stage.Master.SwitchToCamera(3, 0));
    EXPECT_EQ(stage.GetX(), 200);
    stage.Master.Deactivate();
    // Starts with a value other than the default, to show that the state is reset even when there
    // is no view to give.
    SGameCameraState state{ .FollowedMobilId = 5 };
    EXPECT_FALSE(stage.Master.GetCameraState(&state));
    EXPECT_EQ(state.FollowedMobilId, kNoMobil);
}

TEST(CameraMaster, KnowsItsDefaultCamera)
{
    SThreeCameras stage;
    stage.Cams[1]->Id = stage.Master.DefaultCameraId = kCameraThirdPerson;
    // This name stands for whatever `DefaultCameraId` contains, here the id of camera 1.
    EXPECT_EQ(stage.Master.IndexOfCamById(CMwId("<Default>")), 1u);
    EXPECT_EQ(stage.Master.FindCamById(kCameraThirdPerson), stage.Cams[1].Get());
    EXPECT_FALSE(stage.Master.FindCamById(kCameraFree));
}

TEST(CameraEffects, ShakeIsComputedFromTheTime)
{
    const CMwNodRef<CGameControlCameraEffectShake> shake = new CGameControlCameraEffectShake;
    const struct {
        u32 Time;
        GmVec3 Offset;
        float Yaw, Pitch, Roll;
    } cases[] = {
        { 0, { 0.0076f, 0.0088f, 0.0112f }, 0.01f, 0.01f, 0.0044f },
        { 1000, { -0.00666f, -0.00351f, 0.00080f }, 0.00185f, -0.00456f, -0.00386f },
        // After ten days, all waves of the shake begin anew. 10 ms later, the values are nearly those of time 0.
        { 864000010, { 0.00716f, 0.00836f, 0.01074f }, 0.00956f, 0.00953f, 0.00417f },
    };
    for (const auto& [time, offset, yaw, pitch, roll] : cases) {
        // The effect is not installed yet, so this update must leave no offset behind. The period
        // is 0 throughout: the waves follow from the time alone, so any time can be tested
        // directly.
        shake->Update(time, 0);
        SGameCameraState state;
        shake->Install();
        // From the second case on, this also shows that the offset of the case before is gone.
        EXPECT_EQ(Member<GmVec3>(*shake, "OffsetPos"), GmVec3());
        shake->Update(time, 0);
        shake->Apply(&state);
        EXPECT_NEARLY(state.Desc.Location.Transl, offset);
        EXPECT_NEARLY(Member<float>(*shake, "Yaw"), yaw);
        EXPECT_NEARLY(Member<float>(*shake, "Pitch"), pitch);
        EXPECT_NEARLY(Member<float>(*shake, "Roll"), roll);
        // The sine of such a small angle is nearly the angle, so the matrix contains the yaw and the negative pitch.
        EXPECT_NEAR(state.Desc.Location.RotL3C1, yaw, 1e-4f);
        EXPECT_NEAR(state.Desc.Location.RotL3C2, -pitch, 1e-4f);
        // The next case has to begin with an effect that is not installed.
        shake->Uninstall();
    }
}

TEST(CameraEffects, ApplyOnlyWhenInstalled)
{
    SThreeCameras stage;
    stage.Master.SwitchToCamera(0, 0);
    const CMwNodRef<CGameControlCameraEffectShake> shake = new CGameControlCameraEffectShake;
    const CMwNodRef<CGameControlCameraEffectGroup> group = stage.Master.GlobalEffects;
    stage.Master.AddGlobalEffect(*shake);
    // Updating, applying and removing must cope with this cycle and not descend into it forever.
    stage.Master.AddGlobalEffect(*group); // the group now contains itself: tools may do that
    EXPECT_EQ(stage.Tick(0.01f), 0);
    // Until this call, the added shake has no effect, as the tick before it shows.
    stage.Set->RestartGlobalEffects();
    // The x offset of the shake at time 0, added to camera 0 at x = 0.
    EXPECT_NEAR(stage.Tick(0.01f), 0.0076f, 1e-6f);
    shake->Intensity = 0;
    EXPECT_EQ(stage.Tick(0.01f), 0);
    // With the group taken out of itself, only the shake is left, at index 0. Once that is gone
    // too, removing it again must fail.
    EXPECT_TRUE(group->RemoveEffect(*group));
    EXPECT_TRUE(group->RemoveEffectAt(0));
    EXPECT_FALSE(group->RemoveEffect(*shake));
    // The group is empty, so the position 7 is too large and the effect goes to index 0.
    EXPECT_EQ(group->AddEffect(*shake, 7), 0u);
}

TEST(CameraSet, LimitsTheCameraIndexWhenSwitching)
{
    SThreeCameras stage;
    stage.Set->SwitchDuration = 1000;
    // There is no view to lead over from, so camera 1 is shown at once despite the duration.
    stage.Set->SwitchTo(1);
    stage.Set->SwitchTo(99);
    EXPECT_EQ(stage.Set->GetCurrentCamIndex(), 2u);
    // The index 99 became 2, and the default duration comes from `SwitchDuration`: halfway from
    // 100 to 200.
    EXPECT_FLOAT_EQ(stage.Tick(0.5f), 150);
    stage.Set->SwitchTo(0, 0);
    EXPECT_EQ(stage.GetX(), 0);
    const u32 resetCount = stage.Cams[0]->ResetCount;
    // Camera 0 is already current, so nothing happens. `kNoCam` below restarts the same camera and
    // thereby resets it.
    stage.Set->SwitchTo(0);
    EXPECT_EQ(stage.Cams[0]->ResetCount, resetCount);
    stage.Set->SwitchTo(kNoCam);
    EXPECT_EQ(stage.Cams[0]->ResetCount, resetCount + 1);
    stage.Set->SetFollowedMobilId(7);
    EXPECT_EQ(stage.Cams[2]->FollowedGameMobilId, 7u);
}

TEST(CameraSet, AnotherCameraTakesOverUnderWater)
{
    SGameStage game;
    SThreeCameras stage;
    const CMwNodRef<CFixedCamera> diver = new CFixedCamera(5, 60);
    stage.Set->GameScene = game.Game;
    stage.Set->AlternateCam = diver.Get();
    CHmsCollZone& zone = game.MakeCollisionZone();
    // Makes water the default for the whole grid, so that only the height decides.
    zone.WaterGrid.Default = 1;
    zone.WaterTop = 10;

    // The camera for under water stays until the view is well above the water.
    const struct {
        // The order matters, because each height is judged by whether the diver was active before.
        // At 11.9 it stays active within a distance of 2, while at 11 it does not become active,
        // since that needs a distance of at most 0.5.
        float Y;
        bool IsDiving;
    } path[] = { { 20, false }, { 11, false }, { 10.4f, true }, { 11.9f, true }, { 12.1f, false }, { 11, false } };
    for (const auto& [y, isDiving] : path) {
        SCOPED_TRACE(y);
        SGameCameraState state{ .Desc = { .Location = { {}, { 0, y, 0 } } }, .UseAlternateCam = true };
        stage.Set->GetCameraState(&state);
        EXPECT_EQ(diver->GetIsActive(), isDiving);
        EXPECT_EQ(state.Desc.Location.Transl.x, isDiving ? 5 : 0);
    }
    EXPECT_EQ(diver->WaterTop, 10);
    // This view is at a height of 0, deep in the water, but `UseAlternateCam` is not set.
    SGameCameraState state;
    stage.Set->GetCameraState(&state);
    EXPECT_FALSE(diver->GetIsActive()) << "the camera shown does not want it";
}

TEST(CameraSet, UpdatesWithoutAllocatingMemory)
{
    SGameStage game;
    const CMwNodRef<CGamePlayerCameraSet> set = new CGamePlayerCameraSet;
    for (u32 i = 0; i < 2; ++i) {
        const CMwNodRef<CGameControlCamera> camera = new CGameControlCamera;
        camera->GameScene = game.Game;
        camera->IsFollowing = true;
        // Sets the two cameras apart by 1, so that the transition between them has a way to go.
        camera->RelativeFollowedPos.x = float(i);
        set->CamsMaster->ManagedCams.push_back(camera);
    }
    set->SetFollowedMobilId(game.MobilId);
    set->CamsMaster->AddGlobalEffect(*new CGameControlCameraEffectShake);
    set->RestartGlobalEffects();
    set->SwitchTo(0, 0);
    set->SwitchTo(1, 1000);
    SGameCameraState state;
    // Counting must start after the setup, which does allocate. The 1200 ms that follow cover the
    // whole transition and some frames after it.
    const CAllocations allocations;
    for (u32 time = 0; time < 1200; time += 10) {
        set->Update(time, 0.01f);
        set->CamsMaster->GetCameraState(&state);
        set->GetCameraState(&state);
    }
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
    // The tolerance leaves room for the shake, which is still running.
    EXPECT_NEAR(state.Desc.Location.Transl.x, 11, 0.1f);
}
