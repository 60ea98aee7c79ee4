/*
 * Plays short clips and checks what the camera effects for shake, tracking and script do to the
 * resulting shot. Most tests add blocks to an SPlayedClip, start it, step through time and read
 * the camera shot from the player's block context. SPursuit builds on this with a still camera and
 * a movable player for the tracking tests. The tracking effect carries its state from frame to
 * frame, so the order and the length of the steps matter there.
 */
#include "game/cameras/camera_effects.h"
#include "game/cameras/game_camera.h"
#include "game/clips/cameras/camera_simple.h"
#include "game/clips/cameras/effect_script.h"
#include "game/clips/cameras/effect_shake.h"
#include "game/clips/cameras/effect_tracking.h"
#include "game/clips/clip_viewer.h"
#include "script/engine.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

TEST(CameraShake, FadesInAndOut)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockCameraEffectShake> shake = new CGameCtnMediaBlockCameraEffectShake;
    shake->OnCreate();
    shake->SetEnd(10);
    clip.Add(*shake);
    clip.Start(1);
    // Half strength is reached 0.05 seconds after the start but 0.1 seconds before the end, so
    // rise and fall are not mirror images.
    for (const auto& [time, strength] :
         { std::pair{ 0.f, 0.f }, { 0.05f, 0.5f }, { 5.f, 1.f }, { 9.9f, 0.5f }, { 10.f, 0.f } }) {
        clip.SeeAt(time);
        const auto effect = Member<CMwNodRef<CGameControlCameraEffectShake>>(*shake, "Effect");
        EXPECT_NEAR(effect->Intensity, strength, 1e-4f) << time;
    }
    // An invalid number in a key has to end as no shake at all, not as an invalid intensity.
    shake->Keys.Keys[0].Intensity = std::numeric_limits<float>::quiet_NaN();
    clip.SeeAt(5);
    EXPECT_EQ(Member<CMwNodRef<CGameControlCameraEffectShake>>(*shake, "Effect")->Intensity, 0);
}

// While a clip is shown, its viewer sets the camera of the game. So the effects of the clip must move that camera.
TEST(CameraShake, MovesTheGamesCamera)
{
    SGameStage stage;
    const CMwNodRef<CGameCtnMediaContext> context = new CGameCtnMediaContext;
    context->GameScene = stage.Game;
    context->Camera = new CGameCamera;
    const CMwNodRef<CGameCtnMediaBlockCameraEffectShake> shake = new CGameCtnMediaBlockCameraEffectShake;
    shake->OnCreate();
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*shake);
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> camera = new CGameCtnMediaBlockCameraSimple;
    camera->OnCreate();
    // MakeClip wraps the camera in a clip of its own, of which just the track is used here. Both
    // blocks then play in one clip.
    clip->AddTrack(MakeClip(*camera)->Tracks[0].Get());
    const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
    viewer->Init(context.Get(), clip.Get(), nullptr, true);
    viewer->Start(1);
    viewer->Tick(0.5f);
    viewer->ApplyAndRenderCamera();
    // The test counts on a fresh camera standing at the origin, so any other place comes from the
    // shake.
    EXPECT_NE(context->Camera->GetCameraState().Desc.Location.Transl, GmVec3());
    viewer->Release();
}

namespace {

// A camera that stands still, a player in front of it, and the effect that keeps the player in the picture.
struct SPursuit : SPlayedClip {
    explicit SPursuit(float distance)
    {
        Context->GameScene = Stage.Game;
        Camera->OnCreate();
        Camera->SetEnd(100);
        // A known Fov lets the tests recognise the moment when the zoom starts anew.
        for (SMediaViewKey& key : Camera->Keys.Keys) key.View.Lens.Fov = 60;
        Effect->EndTime = 100;
        Add(*Camera);
        Add(*Effect);
        MoveTo({ 0, 0, distance });
        Start(1);
        Player->SetLocalPlayerGameMobilId(Stage.MobilId);
    }
    void MoveTo(const GmVec3& place) { Stage.Mobil->SetLocation({ {}, place }, nullptr); }
    // Moves on by `seconds`, not to a given time. Callers copy what they need from the result
    // before the next step.
    const SCameraDesc& See(float seconds)
    {
        Frame(seconds);
        return Player->GetBlockContext().CameraShot.Desc;
    }

    SGameStage Stage;
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> Camera = new CGameCtnMediaBlockCameraSimple;
    const CMwNodRef<CGameCtnMediaBlockCameraEffectInertialTracking> Effect =
        new CGameCtnMediaBlockCameraEffectInertialTracking;
};

} // namespace

TEST(CameraTracking, ZoomsAlikeAtEveryFrameRate)
{
    // Steps of 0.2, 0.0167 and 0.002 seconds must all lead to the same Fov after three seconds,
    // which fails if the smoothing counts frames instead of time.
    for (const u32 rate : { 5u, 60u, 500u }) {
        SCOPED_TRACE(rate);
        SPursuit pursuit(50);
        pursuit.Effect->AutoZoomEnabled = true;
        float fov = 0;
        for (u32 frame = 0; frame <= 3 * rate; ++frame) {
            fov = pursuit.See(1.f / float(rate)).Lens.Fov;
            // Checked at every frame, because an overshoot on the way would not show in the final
            // value.
            ASSERT_GT(fov, 1);
            ASSERT_LT(fov, 90);
        }
        EXPECT_NEAR(fov, 11.31f, 0.05f);
        pursuit.Player->SetTimeFromOutside(0);
        EXPECT_FLOAT_EQ(pursuit.See(0.01f).Lens.Fov, 60) << "it begins anew";
        pursuit.See(1);
        pursuit.Effect->SwitchOff();
        EXPECT_FLOAT_EQ(pursuit.See(0.01f).Lens.Fov, 60) << "and so it does when it is seen again";
    }
}

TEST(CameraTracking, TurnsAtALimitedSpeed)
{
    SPursuit pursuit(50);
    pursuit.Effect->TrackingEnabled = true;
    pursuit.See(0.01f);
    // This puts the player almost 90 degrees to the side, so the view needs a long turn. At the
    // expected 60 degrees per second it takes about 1.5 seconds, well within the 6 seconds of the
    // loop.
    pursuit.MoveTo({ 50, 0, 0.1f });
    GmVec3 before = pursuit.See(0.01f).Location.GetAxisZ();
    float fastest = 0;
    for (u32 frame = 0; frame < 600; ++frame) {
        const GmVec3 ahead = pursuit.See(0.01f).Location.GetAxisZ();
        // The cross product of two unit vectors has the sine of their angle as its length. For a
        // turn of about 0.0105 per frame the sine is practically the angle, so dividing by the
        // frame time gives radians per second.
        fastest = std::max(fastest, Length(Cross(ahead, before)) / 0.01f);
        before = ahead;
    }
    EXPECT_NEAR(fastest, kPi / 3, 0.001f);
    EXPECT_NEAR(before.x, 1, 0.01f);

    // The comma operator stops the playback before the frame is computed.
    const GmVec3 paused = (pursuit.Player->SetPlaySpeedRaw(0), pursuit.See(0.01f).Location.GetAxisZ());
    EXPECT_EQ(paused, (GmVec3{ 0, 0, 1 })) << "as the camera has it";
}

// The clip cuts to a camera on the other side of the player, which looks at the player from its first frame on.
TEST(CameraTracking, LooksAtThePlayerRightAfterACameraCut)
{
    SPursuit pursuit(50);
    pursuit.Effect->TrackingEnabled = true;
    pursuit.Camera->SetEnd(1);
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> behind = new CGameCtnMediaBlockCameraSimple;
    behind->OnCreate();
    // With the end at 100 first, the new start surely lies before it.
    behind->SetEnd(100), behind->SetStart(1.01f);
    // Half a turn about the y axis at z = 100 faces the player at z = 50 from the other side,
    // again 50 away.
    for (SMediaViewKey& key : behind->Keys.Keys) key.View.Location = { GmMat3().RotateY(kPi), { 0, 0, 100 } };
    pursuit.Clip->Tracks[0]->InsertBlock(1, *behind);
    // The clip is already running, so the new block has to be installed by hand.
    pursuit.Player->InstallBlockAndCollect(*behind);
    for (u32 frame = 0; frame < 200; ++frame) {
        const GmIso4 view = pursuit.See(0.01f).Location;
        // The product is 50 times the cosine of the angle between the view and the player; more
        // than 49 allows about 11 degrees.
        EXPECT_GT(Dot(view.GetAxisZ(), GmVec3{ 0, 0, 50 } - view.Transl), 49) << frame;
    }
}

TEST(CameraTracking, FitsAQuadraticCurveToSamples)
{
    const std::vector<float> xs = { 1, 1.5f, 2, 4, 5 }, one = { 2, 2, 2 }, values = { 5, 6, 7 };
    std::vector<float> squares;
    for (const float x : xs) squares.push_back(x * x);
    // 0 and 6 lie outside the samples, so extrapolation is tested too.
    for (const float x : { 0.f, 1.7f, 6.f }) EXPECT_NEAR(WeightedQuadFit(x, xs, squares), x * x, 1e-3f);
    // Two samples give a line: from (1, 1) to (1.5, 2.25) the slope is 2.5, hence 1 + 2.5 * 2 = 6.
    EXPECT_EQ(WeightedQuadFit(3, std::span(xs).first(2), std::span(squares).first(2)), 6);
    EXPECT_EQ(WeightedQuadFit(3, one, values), 7) << "the newest of one time";
    EXPECT_EQ(WeightedQuadFit(3, {}, {}), 0);
}

TEST(CameraScript, MovesTheShot)
{
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockCameraSimple> camera = new CGameCtnMediaBlockCameraSimple;
    camera->OnCreate();
    const CMwNodRef<CGameCtnMediaBlockCameraEffectScript> script = new CGameCtnMediaBlockCameraEffectScript;
    script->OnCreate();
    script->Keys.Keys[1].A = 8;
    clip.Add(*camera);
    clip.Add(*script);
    const auto seeHeight = [&](const char* text) {
        script->ScriptText = text;
        clip.Player->UninstallAll();
        clip.Start(1);
        clip.SeeAt(0.5f);
        EXPECT_TRUE(clip.Player->GetBlockContext().HasCameraShot);
        return clip.Player->GetBlockContext().CameraShot.Desc.Location.Transl.y;
    };
    // Halfway between the keys A is 4, and 4 * 0.5 gives 2.
    EXPECT_EQ(seeHeight("while (True) { OffsetPos[1] = A * Now; yield; }"), 2);
    EXPECT_EQ(seeHeight("OffsetPos[1] = 3.; while (True) {}"), 3) << "it was stopped";
    EXPECT_EQ(seeHeight("this is no script"), 0);
    // An infinite offset must not reach the shot.
    EXPECT_EQ(seeHeight("while (True) { OffsetPos[1] = 1. / 0.; yield; }"), 0);
    seeHeight("OffsetPos[1] = 1.; sleep(100); OffsetPos[1] = 2.; while (True) yield;");
    // the clip goes back from 0.7 to 0.1 seconds, which starts the script anew
    for (const auto& [time, height] : { std::pair(0.7f, 2.f), { 0.1f, 1.f }, { 0.3f, 2.f } }) {
        clip.SeeAt(time);
        EXPECT_EQ(clip.Player->GetBlockContext().CameraShot.Desc.Location.Transl.y, height) << time;
    }
    script->OnCreate();
    EXPECT_EQ(script->ScriptText.size(), 363u);
    // The text is copied because seeHeight assigns to the very string it would otherwise read
    // from.
    EXPECT_EQ(seeHeight(CFastString(script->ScriptText).c_str()), 0);
}
