/*
 * Checks how path and custom camera keys change when the user flies them. `SFlyingAKey` joins a
 * control, the key it edits and two players, and hands the stage's input to the control through
 * `Listener`. The tests then drive the control with held keys, pointer moves or direct calls, and
 * compare the key or the view it gives. The templated checks run for both kinds of key.
 */
#include "game/cameras/key_controls.h"

#include "tests/camera_user.h"
#include "tests/nearly.h"

namespace {

// The two players to whom an edited key can be tied.
struct STwoPlayers : SCameraKeyPlayers {
    // The steps go from -1 to 0, to 1 and back to -1, so both players and nobody come up in turn.
    s32 GetNextPlayer(s32 index) const override { return index < 1 ? index + 1 : -1; }
    s32 GetPreviousPlayer(s32 index) const override { return index == -1 ? 1 : index - 1; }
    // The mask keeps the read inside the array even for -1, which reads entry 1. Only the return
    // value tells whether the player exists.
    bool GetMobilLocation(s32 index, GmIso4* location) const override
    {
        *location = Locations[index & 1];
        return index == 0 || index == 1;
    }
    GmIso4 Locations[2] = { { GmMat3().RotateY(1), { 10, 0, 0 } }, { GmMat3().RotateX(0.5f), { 0, 0, 20 } } };
};

template <class Control, class Key> struct SFlyingAKey : SCameraUserStage {
    SFlyingAKey()
    {
        Flight->SetOwner(&Players);
        Flight->SetEditedKey(&Edited);
        Flight->SetIsActive(true);
        Listener = [this](const SInputValue& event) { Flight->OnInputEvent(event); };
    }
    // Computes the view from the key and the players without asking the control, so the checks do
    // not depend on the control's own `GetView`.
    GmIso4 Look() const
    {
        const auto find = [this](s32 index) { return index >= 0 ? &Players.Locations[index] : nullptr; };
        return Edited.GetDesc(find(Edited.Anchor), find(Edited.Target)).Location;
    }

    const STwoPlayers Players;
    Key Edited;
    const CMwNodRef<Control> Flight = new Control;
};
using SPathFlight = SFlyingAKey<CGameCtnEdControlCamPath, SCameraPathKey>;
using SCustomFlight = SFlyingAKey<CGameCtnEdControlCamCustom, SCameraCustomKey>;

} // namespace

template <class Stage> void TestRest()
{
    Stage stage;
    stage.Edited.Anchor = 0, stage.Edited.Target = 1, stage.Edited.UseAnchorOrientation = true;
    // With a turned anchor, taking these coordinates to world space and back would round them, so
    // the exact comparison below notices even a move of length 0.
    stage.Edited.Value.Pos = { 13.37f, 7.1f, 20.1f };
    const auto before = stage.Edited;
    stage.Flight->Update(16);
    EXPECT_TRUE(stage.Edited == before);
}
// Otherwise an editor would take each look at a key for a change.
TEST(KeyControls, KeysStayAsTheyAreUnlessTheUserFlies)
{
    TestRest<SPathFlight>();
    TestRest<SCustomFlight>();
}

TEST(KeyControls, PathKeysSnapToTheGrid)
{
    SPathFlight stage;
    constexpr float kDegree = kPi / 180;
    // In quarter turns, 80 degrees is about 0.89 and rounds to 1, while 30 degrees is about 0.33
    // and rounds to 0.
    stage.Edited.Value = { .Pos = { 5, 5, -5 }, .Pitch = 80 * kDegree, .Yaw = -80 * kDegree, .Roll = 30 * kDegree };
    EXPECT_TRUE(stage.Flight->OnInputEvent({ Input("_TextChar"), 's' }));
    EXPECT_EQ(stage.Edited.Value.Pos, (GmVec3{ 6, 5, -2 }));
    EXPECT_FLOAT_EQ(stage.Edited.Value.Pitch, kPi / 2);
    EXPECT_FLOAT_EQ(stage.Edited.Value.Yaw, -kPi / 2);
    EXPECT_EQ(stage.Edited.Value.Roll, 0);
    EXPECT_NEARLY(stage.Edited.Orientation, GmQuat().SetFromEuler(-kPi / 2, kPi / 2, 0));
}

template <class Stage> void TestSpeeds(u32 maxSteps)
{
    Stage stage;
    stage.Hold("_Up");
    const auto fly = [&] {
        // Each flight starts from the origin, so the position afterwards is the way of a single
        // frame.
        stage.Edited.Value.Pos = {};
        stage.Flight->Update(100);
        return stage.Edited.Value.Pos.z;
    };
    // 200 per second for 100 ms is 20.
    EXPECT_FLOAT_EQ(fly(), 20);
    // Twenty steps are more than the range holds in either direction, so the speed ends at its
    // limit: step 1 here, and `maxSteps` after the loop below.
    for (u32 i = 0; i < 20; ++i) stage.Flight->SpeedDown();
    EXPECT_FLOAT_EQ(fly(), 20 / 729.f);
    for (u32 i = 0; i < 20; ++i) stage.Flight->SpeedUp();
    EXPECT_FLOAT_EQ(fly(), 20 * float(maxSteps * maxSteps * maxSteps) / 729);
    stage.Flight->SetIsActive(false);
    EXPECT_EQ(fly(), 0);
}
TEST(KeyControls, MoveOnlyByKeysSentToThem)
{
    SCustomFlight stage;
    const auto fly = [&] {
        stage.Edited.Value.Pos = {};
        stage.Flight->Update(100);
        return stage.Edited.Value.Pos != GmVec3();
    };
    // Without the listener the key goes down for the user, but the control gets no event for it,
    // as when a text field has the input.
    const auto toFlight = std::exchange(stage.Listener, {});
    stage.Hold("_Up");
    EXPECT_FALSE(fly()) << "it moves the cursor of a text";
    stage.Listener = toFlight;
    stage.Hold("_Up");
    EXPECT_TRUE(fly());
    // Now the release goes unseen, so `Update` has to find out by itself that the key is up.
    stage.Listener = {};
    stage.Hold("_Up", false);
    EXPECT_FALSE(fly()) << "let go in a dialog";
}

TEST(KeyControls, ChangeTheirSpeedWithinLimits)
{
    TestSpeeds<SPathFlight>(14);
    TestSpeeds<SCustomFlight>(13);
}

template <class Stage> void TestTies()
{
    Stage stage;
    stage.Edited.Value = { .Pos = { 1, 2, 3 }, .TargetPos = { 0, 1, 0 } };
    for (const bool turns : { false, true }) {
        stage.Edited.UseAnchorOrientation = turns;
        const GmVec3 eye = stage.Look().Transl;
        for (const s32 anchor : { 0, 1, -1 }) {
            stage.Flight->NextAnchor();
            EXPECT_EQ(stage.Edited.Anchor, anchor);
            EXPECT_NEARLY(stage.Look().Transl, eye);
        }
        // From here player 0 is the anchor, and the target steps from nobody to 1 and then to 0.
        stage.Flight->NextAnchor();
        stage.Flight->PreviousTarget();
        stage.Flight->PreviousTarget();
        const GmIso4 view = stage.Look();
        // The view must be clearly turned. Otherwise a key that merely lost its angles would pass
        // the check below as well.
        EXPECT_GT(Distance(GmMat3(view), GmMat3()), 0.1f);
        stage.Flight->PreviousTarget();
        EXPECT_EQ(stage.Edited.Target, -1);
        EXPECT_LT(Distance(stage.Look(), view), 1e-4f) << "it looks on in that direction";
        // The anchor goes back to nobody, so the second round starts with the same ties as the
        // first.
        stage.Flight->PreviousAnchor();
    }
}
TEST(KeyControls, KeepTheCameraInPlaceWhenAnchorOrTargetChanges)
{
    TestTies<SPathFlight>();
    TestTies<SCustomFlight>();
}

TEST(KeyControls, CustomKeysCircleTheirTarget)
{
    SCustomFlight stage;
    stage.Edited.Target = 0;
    stage.Edited.Anchor = 1;
    stage.Edited.UseAnchorOrientation = true;
    const auto getDistance = [&] { return Length(stage.Look().Transl - stage.Players.Locations[0].Transl); };
    const float distance = getDistance();
    const GmVec3 eye = stage.Look().Transl;
    stage.Hold("_Left");
    stage.Flight->Update(10);
    EXPECT_NEAR(getDistance(), distance, 1e-4f);
    // 200 per second for 10 ms is 2. The camera covers it sideways, while the distance to the
    // target stays the same.
    EXPECT_NEAR(Length(stage.Look().Transl - eye), 2, 0.1f);
    stage.Hold("_Left", false), stage.Hold("_Up");
    // Fifty frames ask for a way of 100 ahead, so the camera arrives at the target and is held at
    // the nearest distance, 0.1.
    for (u32 i = 0; i < 50; ++i) stage.Flight->Update(10);
    EXPECT_NEAR(getDistance(), 0.1f, 1e-4f);
}

TEST(KeyControls, PointerTurnsTheCameraAlikeAtAnyFrameRate)
{
    GmVec3 eyes[2];
    // Both rounds last 200 ms and move the pointer by 0.1 in all, in 10 frames of 20 ms or 40
    // frames of 5 ms.
    for (const u32 frames : { 10, 40 }) {
        SCustomFlight stage;
        stage.Edited.Target = 0;
        stage.Hold("_MouseButRight");
        for (u32 i = 1; i <= frames; ++i) {
            stage.Point({ 0.1f * float(i) / float(frames), 0 });
            stage.Flight->Update(200 / frames);
        }
        eyes[frames == 40] = stage.Look().Transl;
    }
    EXPECT_GT(Length(eyes[0]), 1);
    // The circle is made of short straight steps, whose number differs between the rounds, so the
    // ends agree only nearly.
    EXPECT_LT(Distance(eyes[0], eyes[1]), 0.05f);
}
