/*
 * Flies, turns, drags and orbits the free camera with simulated keys and mouse, and checks the
 * resulting view after single updates. The stage's listener hands each input to the camera, and
 * Look runs one update and returns the view. A test therefore sets up inputs first and calls Look
 * to make them count. SetFromCameraKey brings the camera back to a known place between cases.
 */
#include "game/cameras/free_camera.h"

#include "tests/camera_user.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"

namespace {

struct SFlying : SCameraUserStage {
    SFlying()
    {
        // An inactive camera ignores events and doesn't move.
        Camera->SetIsActive(true);
        Listener = [this](const SInputValue& event) { Camera->OnInputEvent(event); };
    }
    // A frame lasts 10 ms by default, so a speed of 282 moves the camera by 2.82.
    GmIso4 Look(float period = 0.01f)
    {
        Camera->Update(0, period);
        SCameraDesc desc;
        Camera->GetDesc(&desc);
        return desc.Location;
    }
    // Sends the wheel straight to the camera, to tell whether it used up the event.
    bool Roll(float notches) { return Camera->OnInputEvent(RealInput(Input("_MouseZ"), notches)); }

    const CMwNodRef<CGameControlCameraFree> Camera = new CGameControlCameraFree;
};

} // namespace

TEST(FreeCamera, FliesWithTheKeys)
{
    SFlying stage;
    stage.Hold("_Up");
    // At speed 5, the camera flies 282 units in a second. From 1 to 15, each step doubles the speed.
    const struct {
        s32 Coef;
        // 0 and 16 are out of range and count as 1 and 15.
        float Factor;
    } cases[] = { { 5, 1 }, { 1, 1 / 16.f }, { 0, 1 / 16.f }, { 15, 1024 }, { 16, 1024 } };
    for (const auto& [coef, factor] : cases) {
        SCOPED_TRACE(coef);
        stage.Camera->SetMoveSpeedCoef(coef);
        stage.Camera->SetFromCameraKey({});
        EXPECT_FLOAT_EQ(stage.Look().Transl.z, 2.82f * factor);
    }
    stage.Camera->SetMoveSpeedCoef(5);
    // With a yaw of a quarter turn, forward is +x. The frame of 0.5 s counts as 0.1 s, hence 28.2.
    stage.Camera->SetFromCameraKey({ { {}, 0, kPi / 2, 0 }, {} });
    EXPECT_NEAR(stage.Look(0.5f).Transl.x, 28.2f, 1e-4f) << "a long frame counts as a tenth of a second";
    // A negative period counts as 0, so the camera stays although the key is still held.
    EXPECT_NEAR(stage.Look(-1).Transl.x, 28.2f, 1e-4f);
    stage.Camera->IgnoreInputs = true;
    EXPECT_NEAR(stage.Look().Transl.x, 28.2f, 1e-4f);
}

// If the author of a cut scene undoes a flight while the camera still glides, it must stay where it was before.
TEST(FreeCamera, StandsStillWhereItIsPlaced)
{
    SFlying stage;
    stage.Camera->UseSmoothMotion();
    stage.Hold("_Up");
    // Builds up a movement, half of which would carry on into the next update if placing the
    // camera didn't clear it.
    for (u32 i = 0; i < 5; ++i) stage.Look();
    stage.Hold("_Up", false);
    stage.Camera->SetFromCameraKey({});
    EXPECT_EQ(stage.Look().Transl, GmVec3());
}

TEST(FreeCamera, TurnsAndZoomsWithTheMouse)
{
    SFlying stage;
    stage.Point({ 0.1f, 0 });
    EXPECT_EQ(stage.Look().GetAxisZ(), (GmVec3{ 0, 0, 1 }));
    stage.Hold("_MouseButRight");
    // The mouse moved by 0.1. This is multiplied by the rotation speed of pi / 2 and by twice the
    // sine of half the field of view of 75 degrees, about 0.19 radians in all.
    const float angle = 0.1f * kPi / 2 * 2 * std::sin(75 * kPi / 360);
    EXPECT_NEARLY(stage.Look().GetAxisZ(), (GmVec3{ std::sin(angle), 0, std::cos(angle) }));

    EXPECT_TRUE(stage.Roll(-1));
    EXPECT_EQ(stage.Camera->Fov, 80);
    // Nine more steps of 5 would reach 125, but the field of view stops at 100.
    for (u32 i = 0; i < 9; ++i) stage.Roll(-1);
    EXPECT_EQ(stage.Camera->Fov, 100);
    for (u32 i = 0; i < 30; ++i) stage.Roll(1);
    EXPECT_EQ(stage.Camera->Fov, 10);
    stage.Camera->DisableMouseZ = true;
    EXPECT_FALSE(stage.Roll(-1));
}

TEST(FreeCamera, OrbitsAPoint)
{
    SFlying stage;
    // This view doesn't look at the origin, so enabling the target has to turn the camera without
    // moving it.
    const GmIso4 before = GmIso4(SCameraFreeKey{ { 3, 4, 0 }, 0.3f, 0.2f, 0 }.GetLocation());
    SCameraFree key;
    key.Key.SetFromLocation(before);
    stage.Camera->SetFromCameraKey(key);
    stage.Camera->SetTargetEnabled(true, {});
    EXPECT_NEARLY(stage.Look().Transl, before.Transl);
    EXPECT_NEARLY(stage.Look().GetAxisZ(), (GmVec3{ -0.6f, -0.8f, 0 }));
    EXPECT_NEAR(Member<float>(*stage.Camera, "Radius"), 5, 1e-5f);

    stage.Roll(-1); // the camera moves away by a tenth of the distance
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 3.3f, 4.4f, 0 }));
    stage.Hold("_Up");
    // The first step is 2.82 times the radius and would carry the camera through the target; the
    // radius has to stop at 0.
    for (u32 i = 0; i < 100; ++i) stage.Look(0.1f);
    EXPECT_GE(Member<float>(*stage.Camera, "Radius"), 0);
    stage.Hold("_Up", false);
    const GmIso4 last = stage.Look();
    stage.Camera->SetTargetEnabled(false, {});
    EXPECT_NEARLY(stage.Look(), last) << "it flies on from there";
}

// Dragging keeps the same point under the pointer, on a plane ahead of the camera.
TEST(FreeCamera, KeepsTheDraggedPointUnderThePointer)
{
    for (const bool isOrtho : { false, true }) {
        SFlying stage;
        // The window is 4 wide, so a pointer at x = 0.25 is 0.5 from the middle. At the default
        // speed the plane lies 1 unit ahead, where both projections give the same result.
        stage.Camera->DragFrustum = GmFrustum{ .IsOrtho = isOrtho, .XMin = -2, .XMax = 2 };
        stage.Hold("_MouseButMiddle");
        stage.Point({ 0.25f, 0.5f });
        // The drag starts in this update, which must not move the camera yet.
        EXPECT_NEARLY(stage.Look(), GmIso4());
        stage.Point({ 0, 0 });
        EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 0.5f, 0.5f, 0 }));
        stage.Hold("_MouseButMiddle", false);
        stage.Point({ 1, 1 });
        EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 0.5f, 0.5f, 0 }));
    }
}

TEST(FreeCamera, MovesAndTurnsWithTheFollowedMobil)
{
    SFlying stage;
    SGameStage game;
    game.Mobil->SetLocation(SCameraFreeKey{ { 1, 2, 3 }, 0.3f, 0.5f, 0.4f }.GetLocation());
    stage.Camera->GameScene = game.Game;
    stage.Camera->IsFollowing = true;
    stage.Camera->SetFollowedMobilId(game.MobilId);
    for (const bool ignoresInputs : { false, true }) {
        stage.Camera->IgnoreInputs = ignoresInputs;
        // The camera's own angles are 0, so its view is exactly the mobil's.
        EXPECT_NEARLY(stage.Look(), game.Mobil->GetLocation());
    }
    // IgnoreInputs is still true from the last pass of the loop, and the camera only looks at the
    // mobil in that mode.
    stage.Camera->IsFollowing = false;
    stage.Camera->LookAtFollowedMobil = true;
    stage.Camera->SetFromCameraKey({});
    EXPECT_NEARLY(stage.Look().GetAxisZ(), GmVec3({ 1, 2, 3 }) / std::sqrt(14.f));
}
