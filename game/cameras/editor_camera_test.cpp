/*
 * Drives the editor camera through its public calls and mouse events, then compares the eye, the
 * target and the angles with numbers worked out by hand. A small stage holds the camera, passes
 * time in frames and supplies the pointer. Each test calls SetLimits before anything moves,
 * because the first call places the camera. State without a getter is read by field name through
 * Member, so renaming such a field breaks these tests.
 */
#include "game/cameras/editor_camera.h"

#include "tests/camera_user.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

namespace {

struct SEditing : SCameraUserStage {
    GmVec3 GetEye() const
    {
        SCameraDesc desc;
        Camera->GetDesc(&desc);
        return desc.Location.Transl;
    }
    // Wait and Update must get the same duration, one in milliseconds and one in seconds: 16 ms
    // become 0.016.
    void Frame(u32 ms)
    {
        Wait(ms);
        Camera->Update(0, float(ms) * 0.001f);
    }
    void Send(SInputName input, float value = 1) { Camera->OnInputEvent(RealInput(Input(input), value)); }
    float GetHAngle() const { return Member<float>(*Camera, "CurrentHAngle"); }

    const CMwNodRef<CGameControlCameraEditorOrbital> Camera = new CGameControlCameraEditorOrbital;
};

} // namespace

TEST(EditorCamera, LooksDownOnItsTarget)
{
    SEditing stage;
    // At 45 degrees and distance 100, the eye is 100 * sin(45°) = 70.71 above the target and as
    // far behind it, towards -z.
    stage.Camera->SetLimits({ .DefaultDistance = 100, .DefaultVAngle = kPi / 4 });
    stage.Camera->SetTargetedPositionAndUpdate({});
    EXPECT_LT(Distance(stage.GetEye(), GmVec3{ 0, 70.71068f, -70.71068f }), 1e-3f);
    // The eye below still lies 70.71 up and back, so the new default distance of 7 has no effect
    // on a placed camera. The new limit does: x = 99 becomes 50.
    stage.Camera->SetLimits({ .DefaultDistance = 7, .TargetMaxX = 50 });
    stage.Camera->SetTargetedPosition({ 99, 1, 2 });
    stage.Camera->UpdateLocation();
    EXPECT_LT(Distance(stage.GetEye(), GmVec3{ 50, 71.71068f, -68.71068f }), 1e-3f) << "placed once, but limited";
}

TEST(EditorCamera, TurnsByQuarters)
{
    SEditing stage;
    stage.Camera->SetLimits({ .DefaultDistance = 100, .DefaultHAngle = 0.1f });
    // Turns once, waits for the end of the turn and returns the angle in quarter turns. The loop
    // is bounded, so a turn that never ends fails the test instead of hanging it.
    const auto turn = [&](bool isRight) {
        isRight ? stage.Camera->TurnRight() : stage.Camera->TurnLeft();
        for (u32 i = 0; i < 100 && stage.Camera->IsDraggingOrGliding(); ++i) stage.Frame(16);
        EXPECT_FALSE(stage.Camera->IsDraggingOrGliding());
        return stage.GetHAngle() / (kPi / 2);
    };
    // From 0.1 radians, the first turn only goes to the next multiple of a quarter, which is 0.
    // The second one is a full quarter.
    EXPECT_NEAR(turn(false), 0, 1e-5f);
    EXPECT_NEAR(turn(false), -1, 1e-5f);
    // in quarter turns: three to the right are the same as one to the left
    const float quarters[] = { 0, 1, 2, -1, 0, 1 };
    // The quadrant number falls as the angle grows, modulo 4: one quarter to the right gives 3,
    // not 1.
    const u32 quadrants[] = { 0, 3, 2, 1, 0, 3 };
    for (u32 i = 0; i < 6; ++i) {
        EXPECT_NEAR(turn(true), quarters[i], 1e-5f) << i;
        EXPECT_EQ(stage.Camera->GetQuadrant(), quadrants[i]) << i;
    }
}

TEST(EditorCamera, ScrollsAtTheSameSpeedAtAnyFrameRate)
{
    for (const bool isSimple : { false, true })
        for (const u32 frameMs : { 50, 33, 16, 4 }) {
            SCOPED_TRACE(frameMs);
            SEditing stage;
            stage.Camera->UseSimpleScroll = isSimple;
            stage.Camera->SetLimits({ .DefaultDistance = 100 });
            stage.Camera->SetTargetedPositionAndUpdate({});
            stage.Point({ 0.98f, 0 });
            stage.Camera->OnPointerMove(RealInput(Input("_MouseX"), 0.98f));
            for (u32 time = 0; time < 2000; time += frameMs) stage.Frame(frameMs);
            // Scrolling starts when the pointer has been at the border for 40 ms. Each step takes 30 ms, or one frame
            // if that takes longer.
            const float speed = isSimple ? 8 * 32 : 4 * 32, step = speed * float(std::max(frameMs, 30u)) * 0.001f;
            // About 2 s pass, of which the first 0.04 s are the wait, so 1.96 s of scrolling
            // remain. Without simple scrolling that is 128 * 1.96 = 250.9 units, and one and a
            // half steps may be missing or too many.
            EXPECT_NEAR(Member<GmVec3>(*stage.Camera, "TargetedPosition").x, speed * 1.96f, step * 1.5f);
            EXPECT_TRUE(stage.Camera->IsScrolling());
            EXPECT_FALSE(stage.Camera->IsDraggingOrGliding()) << "the mouse is heard further";
            stage.Point({});
            stage.Frame(frameMs);
            EXPECT_FALSE(stage.Camera->IsScrolling());
        }
}

TEST(EditorCamera, ZoomsTurnsAndDragsWithTheMouse)
{
    SEditing stage;
    stage.Camera->SetLimits({ .MaxDistance = 1000, .DefaultDistance = 9, .MinVAngle = 0 });
    stage.Camera->SetTargetedPositionAndUpdate({});
    const auto getDistance = [&] { return Member<float>(*stage.Camera, "CameraToTargetDistance"); };
    stage.Send("_MouseZ", -1);
    // Below a distance of 10, a notch adds the distance to the power of 0.1, so 9 becomes about
    // 10.25. That is beyond 10, so the next notch uses the power 0.57.
    EXPECT_FLOAT_EQ(getDistance(), 9 + std::pow(9.f, 0.1f));
    stage.Send("_MouseZ", -1);
    const float far = 9 + std::pow(9.f, 0.1f);
    EXPECT_FLOAT_EQ(getDistance(), far + std::pow(far, 0.57f));

    stage.Send("_MouseButRight");
    // 0.65 is half of the 1.3 that make half a turn, hence 90 degrees. 0.25 is half of the 0.5
    // that make a quarter turn, hence 45 degrees.
    stage.Point({ 0.65f, -0.25f });
    stage.Send("_MouseX");
    EXPECT_FLOAT_EQ(stage.GetHAngle(), kPi / 2);
    EXPECT_FLOAT_EQ(Member<float>(*stage.Camera, "CurrentVAngle"), kPi / 4);
    stage.Send("_MouseButRight", 0);

    stage.Send("_MouseButLeft");
    stage.Point({ 0.65f, -0.35f }); // the pointer drags the map down, so the camera moves ahead
    stage.Send("_MouseY");
    const GmVec3 target = Member<GmVec3>(*stage.Camera, "TargetedPosition");
    // After the quarter turn above, the camera looks along +x, so moving ahead changes x and
    // leaves z alone.
    EXPECT_GT(target.x, 1);
    EXPECT_NEAR(target.z, 0, 1e-5f);
    stage.Point({ 1.5f, 0 });
    stage.Send("_MouseButLeft", 0);
    EXPECT_FALSE(stage.Camera->IsDragging()) << "the button was released outside the window";
}

TEST(EditorCamera, GlidesToItsDestination)
{
    SEditing stage;
    stage.Camera->SetLimits({ .DefaultDistance = 100 });
    stage.Camera->SetTargetedPositionAndUpdate({});
    stage.Camera->StartAutoPan({ 30, 0, 40 });
    stage.Frame(100);
    // The way is 50 long, and 100 ms cover half of it.
    EXPECT_NEARLY(Member<GmVec3>(*stage.Camera, "TargetedPosition"), (GmVec3{ 15, 0, 20 }));
    stage.Frame(110);
    // The remaining half would take 100 ms. A frame of 110 ms must not overshoot, so the
    // comparison is exact.
    EXPECT_EQ(Member<GmVec3>(*stage.Camera, "TargetedPosition"), (GmVec3{ 30, 0, 40 }));
    EXPECT_FALSE(stage.Camera->IsDraggingOrGliding());
}
