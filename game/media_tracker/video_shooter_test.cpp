/*
 * Tests shots by stepping their coroutines by hand. A test resumes the routine, which runs until
 * it waits for the next frame, then lets the game or the scene advance, and looks at what the
 * recording viewport was asked to do. The state from GetState is compared before and after a shot.
 * Some routines are dropped halfway, to show that destructors alone put everything back. ShotScene
 * adds a scene whose effects collect samples, and the last tests check the dialog that edits the
 * parameters.
 */
#include "game/media_tracker/video_shooter.h"

#include "control/frame.h"
#include "control/label.h"
#include "control/lookup.h"
#include "core/log.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_context.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/media_tracker/shoot_dialog.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/user_folders.h"
#include "hms/view/camera.h"
#include "plug/model/tree_gen_text.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/effects/view/super_sample.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "tests/application.h"
#include "tests/controls.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/menus.h"
#include "tests/played_clip.h"
#include "tests/scenes.h"
#include "tests/video_viewport.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

// Sets up a clip of two seconds and a small video that goes to Recorder. With HqMB off, one drawn
// frame makes one frame of the video, and the frame counts in the first test rely on this.
struct VideoShooter : testing::Test, SRunningGame<> {
    VideoShooter()
    {
        Context->Viewport = &Recorder;
        Context->AudioPort = CAudioEngine::GetPort();
        Block->OnCreate();
        Block->SetEnd(2);
        Params->HqMB = false;
        Params->SizeX = 320, Params->SizeY = 240;
        Core->SetFixedStep(false);
    }
    // Describes what a shot changes and must restore.
    std::string GetState() const
    {
        const CAudioPort& port = *CAudioEngine::GetPort();
        return Format("%d %ux%u %ux%u, %g %g, %g, %d", Recorder.ScreenShotForceRes, Recorder.ScreenShotWidth,
                      Recorder.ScreenShotHeight, Recorder.ScreenShotTileX, Recorder.ScreenShotTileY, port.SoundVolume,
                      port.MusicVolume, CHmsCamera::s_AsyncPrevDeltaTimeMax, Context->IsShooting);
    }
    // Returns false if the user has cancelled the shot.
    bool Shoot(u32 cancelAt = 0xFFFFFFFF)
    {
        bool isDone = false;
        // The wrapper awaits ShootClip to get its result. It captures nothing and takes parameters
        // instead, because a coroutine copies its parameters into its own frame, but not the
        // captures of its lambda.
        const auto shoot = [](SMediaShot shot, bool* done) -> CMwRoutine {
            *done = co_await ShootClip(std::move(shot));
        };
        CMwRoutine run = shoot({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params }, &isDone);
        for (u32 frame = 0; run.Resume(); ++frame) {
            // The key goes down while the shot is waiting, so the shot can notice it at the next
            // Resume at the earliest. With cancelAt 5, it has stepped six frames by then.
            if (frame == cancelAt) Key(SDL_SCANCODE_ESCAPE, true);
            Frame();
            EXPECT_TRUE(Context->IsShooting || isDone);
        }
        return isDone;
    }

    // Context->Viewport points to this member. It is declared before Context, and so destroyed
    // after it.
    CVideoViewport Recorder;
    const CMwNodRef<CGameCtnMediaContext> Context = new CGameCtnMediaContext;
    const CMwNodRef<CGameCtnMediaBlockTime> Block = new CGameCtnMediaBlockTime;
    const CMwNodRef<CGameCtnMediaShootParams> Params = new CGameCtnMediaShootParams;
};

} // namespace

TEST_F(VideoShooter, FrameCountDependsOnVideoFps)
{
    const std::string before = GetState();
    // The loop in ShootRange also draws a frame that falls exactly on the end, so rounding of the
    // step decides about the last one. As a float, 1/30 is slightly too large: step 60 lies at
    // 2.0000001 seconds and is left out, which gives 60 frames. 1/25 is slightly too small: step
    // 50 lies at 1.99999995 seconds and still counts, which gives 51.
    for (const auto& [fps, frames] : { std::pair(30u, 60u), { 25u, 51u } }) {
        Recorder.FrameCount = 0;
        Params->VideoFps = fps;
        EXPECT_TRUE(Shoot());
        EXPECT_EQ(Recorder.FrameCount, frames) << fps;
        EXPECT_EQ(GetState(), before);
    }
    EXPECT_EQ(Recorder.EndCount, 2u);
    EXPECT_TRUE(Recorder.Video.FileName.ends_with(u"Video01.avi"));
    EXPECT_EQ(Recorder.Video.Size, (SHmsNat2{ 320, 240 }));
}

TEST_F(VideoShooter, LeavesNothingBehindWhenItEndsEarly)
{
    // makes the port report Escape, which cancels the shot, and the other inputs of menus
    Game->InputPort->SetActionMap(Game->InputPort->MenuInputsMap, EInputsMode::NotTimed);
    Frames(2);
    const std::string before = GetState();
    // Context has been given no dialogs here, so ShootClip returns false right after the cancelled
    // range, without waiting for a message.
    EXPECT_FALSE(Shoot(5));
    EXPECT_LT(Recorder.FrameCount, 20u);
    EXPECT_EQ(Recorder.EndCount, 1u) << "what there is of it";
    EXPECT_EQ(GetState(), before);
    // ShootRange looks for Escape before its first frame. If the key were still down, the next
    // shot would end in its first Resume, and the state would be restored too early for the check
    // below.
    Key(SDL_SCANCODE_ESCAPE, false);
    Frames(2);

    auto run = ShootClip({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params });
    run.Resume();
    EXPECT_NE(GetState(), before);
    // Destroys the routine while it waits inside ShootRange. No further line of the shot runs, so
    // only the destructors of its locals can restore the state.
    run = {};
    EXPECT_EQ(GetState(), before);
}

// The message about a cancelled shot runs in real time. With the fixed rate of the shot, which can be hundreds of
// frames for each second, the message would stay too long.
TEST_F(VideoShooter, ShotEndsBeforeTheCancelMessageIsShown)
{
    Game->InputPort->SetActionMap(Game->InputPort->MenuInputsMap, EInputsMode::NotTimed);
    Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    Context->Dialogs = Game->BasicDialogs.Get();
    Frames(2);
    auto run = ShootClip({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params });
    EXPECT_TRUE(run.Resume());
    // During a shot the volume is 0.9 if the sound is recorded, and 0 if not.
    EXPECT_NE(Context->AudioPort->SoundVolume, 1);
    Key(SDL_SCANCODE_ESCAPE, true);
    Frame();
    // In this Resume, ShootRange sees Escape and returns, which destroys its clock, look and video
    // file. ShootClip then shows the message and waits for an answer, so the routine is still
    // running. GetState is no use here, because IsShooting stays set until ShootClip itself
    // returns.
    EXPECT_TRUE(run.Resume());
    EXPECT_TRUE(Game->BasicDialogs->IsDialogShown());
    EXPECT_FALSE(Recorder.ScreenShotForceRes);
    EXPECT_EQ(Context->AudioPort->SoundVolume, 1);
    EXPECT_EQ(Recorder.EndCount, 1u);
}

TEST_F(VideoShooter, LogsAnErrorIfThereIsNoVideoCodec)
{
    // The case without a viewport must come last: nothing sets Context->Viewport again, and the
    // ShootPicture call below needs it to be null.
    for (const bool hasViewport : { true, false }) {
        const CLogCapture lines;
        Recorder.HasCodec = false;
        if (!hasViewport) Context->Viewport = nullptr;
        // True, although no video was written: ShootClip returns false only if the user ends the
        // shot.
        EXPECT_TRUE(Shoot());
        EXPECT_TRUE(lines.Text.starts_with("Error:\nCould not initialize the video codec.")) << lines.Text;
        EXPECT_EQ(lines.Text.find("captured"), std::string::npos);
    }
    auto picture = ShootPicture(Context, Params);
    EXPECT_FALSE(picture.Resume()) << "nowhere to take it from";
}

TEST_F(VideoShooter, APictureIsDrawnInItsTiles)
{
    Params->FileFormat = CGameCtnMediaShootParams::EFormat::Png;
    Params->TileCountX = 3, Params->TileCountY = 2;
    const std::string before = GetState();
    auto picture = ShootPicture(Context, Params);
    ASSERT_TRUE(picture.Resume());
    EXPECT_EQ(Recorder.CaptureKind, CHmsViewport::ECapture::Png);
    const CFastStringInt name = Recorder.ScreenShotFullName;
    EXPECT_TRUE(name.find(u"ScreenShot") != std::u16string::npos);
    std::string tiles;
    do {
        // Each tile stays chosen for two frames, so the same place can be seen twice in a row.
        // Only a change is added to the list.
        Recorder.Frame();
        const std::string tile = Format("%u%u ", Recorder.Tiles.at(0).x, Recorder.Tiles[0].y);
        if (!tiles.ends_with(tile)) tiles += tile;
        EXPECT_EQ(Recorder.ScreenShotFullName, name);
        Frame();
    } while (picture.Resume());
    // The index runs along the rows: with three columns, index 4 is column 4 % 3 = 1 and row 4 / 3
    // = 1, shown as "11".
    EXPECT_EQ(tiles, "00 10 20 01 11 21 ");
    EXPECT_EQ(GetState(), before);
}

// As long as numbers are free, a new picture replaces no other, also if each tile gets a file of its own.
TEST_F(VideoShooter, APictureReplacesNoOther)
{
    using enum CGameCtnMediaShootParams::EFormat;
    Params->TileCountX = 2;
    for (const auto& [format, isSplit] : { std::pair(Png, true), { Png, false }, { Exr, true }, { Exr, false } }) {
        Params->FileFormat = format, Params->TileSplit = isSplit;
        for (u32 i = 0; i < 2; ++i) {
            auto picture = ShootPicture(Context, Params);
            // One Resume is enough, because the name is made when the first tile is requested. The
            // routine is then dropped at the end of the loop body.
            ASSERT_TRUE(picture.Resume());
            std::string name = ToUtf8(Recorder.ScreenShotFullName);
            // Only Windows takes a backslash as a separator in file names, so both kinds become
            // slashes before the standard library gets the name.
            std::ranges::replace(name, '\\', '/');
            if (isSplit) name.insert(name.rfind('.'), "_0_0");
            EXPECT_FALSE(std::filesystem::exists(name)) << name;
            // Takes the number, so that the second picture of the same kind has to choose another
            // one. With split tiles, the file must carry the place of the first tile, since that
            // is the name the search for a free number looks at.
            std::ofstream(name) << "as the renderer has written it";
        }
    }
}

// A picture of many samples can take minutes. The user sees the progress, and may cancel it.
TEST_F(VideoShooter, LongPictureShowsProgressAndCanBeCancelled)
{
    CGameDialogs& dialogs = *Game->BasicDialogs;
    dialogs.Dialogs = NewMenu("FrameWaitMessage: Label LabelMessage, Button ButtonAbort");
    Context->Dialogs = &dialogs;
    Params->FileFormat = CGameCtnMediaShootParams::EFormat::Png;
    // One second gives nearbyint(24 * 1 + 0.5) = 24 passes, because 24.5 is rounded to the even
    // number. If each pass is one drawn frame, the progress goes up by 1/24 in each round of the
    // loop below.
    Params->Duration = 1;
    for (const bool isStopped : { false, true }) {
        Recorder.CaptureKind = CHmsViewport::ECapture::None;
        auto run = ShootClip({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params });
        float progress = 0;
        while (run.Resume()) {
            const bool isTaken = Recorder.CaptureKind != CHmsViewport::ECapture::None;
            // In its last step, the shot closes the dialog first and then requests the picture.
            // Both must therefore change in the same Resume.
            ASSERT_NE(dialogs.IsDialogShown(), isTaken) << "it is no part of the picture";
            if (isTaken) break;
            CGameMenuFrame* const frame = dialogs.Dialogs->GetCurrentFrame();
            EXPECT_EQ(FindNamed<CControlLabel>(frame, "LabelMessage")->GetText(), u"Please wait, shooting...");
            EXPECT_GT(Member<float>(dialogs, "Progress"), std::exchange(progress, Member<float>(dialogs, "Progress")));
            // The shot asks for this at the start of its next step and returns before it requests
            // a picture. Unlike Escape, the button brings up no further message, so the loop ends
            // with the next Resume.
            if (isStopped && progress > 0.5f) FindControlByName(frame, "ButtonAbort")->OnAction();
            Frame();
        }
        EXPECT_GT(progress, 0.5f);
        EXPECT_EQ(Recorder.CaptureKind == CHmsViewport::ECapture::None, isStopped);
        run = {};
        EXPECT_FALSE(dialogs.IsDialogShown());
    }
}

TEST_F(VideoShooter, APictureIsKeptUnlessItsUserDropsIt)
{
    Game->InputPort->SetActionMap(Game->InputPort->MenuInputsMap, EInputsMode::NotTimed);
    Context->InputPort = Game->InputPort;
    Context->Camera = new CGameCamera;
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->InterfaceFont = NewFont();
    Game->SetResources(resources.Get());
    // Without a picture from the viewport, LetUserKeepPicture returns at once and there is no
    // preview to answer.
    Recorder.Picture = new CPlugBitmap;
    Recorder.Picture->SetGeneratedImage({ 1, 0, 0, 1 }, 64, 16);
    Params->FileFormat = CGameCtnMediaShootParams::EFormat::Exr;
    for (const SDL_Scancode key : { SDL_SCANCODE_SPACE, SDL_SCANCODE_ESCAPE }) {
        auto shooting = ShootPicture(Context, Params);
        // The only tile takes two frames. From the third Resume on, the routine waits in the
        // preview for a key.
        for (u32 i = 0; i < 5; ++i) {
            ASSERT_TRUE(shooting.Resume());
            Frame();
        }
        const CScene2d& preview = *Member<CFastArray<CScene2d*>>(*Context->Camera->SceneCamera, "Overlays").back();
        const CPlugTree* const help = static_cast<CControlLabel&>(*preview.Mobils.back()).GetTextTree();
        ASSERT_TRUE(help);
        EXPECT_EQ(static_cast<CPlugTreeGenText*>(help->GetGenerator())->Text,
                  u"Preview of screenshot HQ: press any key to save, Escape to cancel.");
        std::string name = ToUtf8(Recorder.ScreenShotFullName);
        std::ranges::replace(name, '\\', '/');
        const std::filesystem::path file = name;
        EXPECT_EQ(file.extension(), ".exr");
        // Recorder writes no file, so the test puts one where the picture would be. Escape must
        // delete it, and Space must leave it alone.
        std::ofstream(file) << "as the renderer has written it";
        Key(key, true);
        Frame();
        EXPECT_FALSE(shooting.Resume());
        EXPECT_EQ(std::filesystem::exists(file), key == SDL_SCANCODE_SPACE);
        Key(key, false);
        Frame();
    }
}

TEST_F(VideoShooter, AStereoShotLeavesThePlayersStereoViewAsItWas)
{
    const CMwNodRef<CSceneFxStereoscopy> stereo = new CSceneFxStereoscopy;
    const CMwNodRef<CSceneFxNod> nod = new CSceneFxNod;
    nod->SetFx(stereo.Get());
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->SetFxRoot(nod.Get());
    Context->GameScene = new CGameScene;
    Context->GameScene->Setup(scene.Get(), {}, &Recorder);
    // Gives the player a setting that differs from the one of the shot, so that the last two
    // checks can tell whether it came back.
    stereo->SetOutputAndSplit(stereo->TopBottom, stereo->Split);
    Params->Stereo3d = CGameCtnMediaShootParams::EStereo::RedCyan;
    auto picture = ShootPicture(Context, Params);
    ASSERT_TRUE(picture.Resume());
    EXPECT_EQ(stereo->GetOutput(), stereo->RedCyan);
    picture = {};
    EXPECT_EQ(stereo->GetOutput(), stereo->TopBottom);
    EXPECT_EQ(stereo->GetSplitRatio(), stereo->Split);
}

// The blocks of a clip must know from the beginning that a video is made of it: ghosts, for example, drive the most
// detailed cars then.
TEST_F(VideoShooter, BlocksKnowFromTheBeginningThatTheyAreShot)
{
    // Notes the flag at the moment the block is attached. A check after Resume would come too
    // late, since it could not tell whether IsShooting was set before or after the viewer got the
    // clip.
    struct CWatching : CGameCtnMediaBlockTime {
        void OnAttach() override { WasShooting = GetContext()->Owner->IsShooting; }
        bool WasShooting = false;
    };
    const CMwNodRef<CWatching> block = new CWatching;
    auto run = ShootClip({ .Clip = MakeClip(*block), .Context = Context, .Params = Params });
    EXPECT_TRUE(run.Resume());
    EXPECT_TRUE(block->WasShooting);
}

namespace {

// Adds a scene with a super-sample effect, and turns on the options that need several samples for
// a picture. A video needs both HqMB and at least 3 samples per axis to be drawn progressively.
// World must stay above Samples, which is initialized from it.
struct ShotScene : VideoShooter {
    ShotScene()
    {
        Context->GameScene = new CGameScene;
        Context->GameScene->Setup(World.Scene.Get(), {}, &Recorder);
        Context->Camera = new CGameCamera;
        Context->Camera->SceneCamera = World.Camera;
        Params->HqDof = Params->HqMB = true;
        Params->HqSampleCountPerAxe = 3;
    }

    SEffectsScene World;
    CSceneFxSuperSample& Samples = World.Activate<CSceneFxSuperSample>(new CSceneFxSuperSample);
};

} // namespace

// A picture is made of several samples, and each frame adds one. The number of samples depends on whether the lens
// blurs.
TEST_F(ShotScene, PictureIsTakenOnlyAfterItsLastSample)
{
    using enum CGameCtnMediaShootParams::EFormat;
    // The counts follow from 25 samples per moment with the lens, and PerAxis squared without it.
    // The first video has 41 * 25 = 1025 steps per second, so 103 of them start within 0.1
    // seconds: four whole frames and 3 samples left over. The second has 369 per second, which
    // gives 37 = 4 * 9 + 1. A picture of 0.1 seconds has 3 passes: 3 * 25 = 75, and for three
    // tiles 3 * 3 * 4 = 36. Tiles do not matter for a video.
    const struct {
        CGameCtnMediaShootParams::EFormat Format;
        u32 PerAxis;
        bool HasLens;
        u32 Tiles, Pictures, Frames;
    } cases[] = { { Video, 3, true, 1, 4, 103 },
                  { Video, 3, false, 2, 4, 37 },
                  { Png, 3, true, 1, 1, 75 },
                  { Png, 2, false, 3, 3, 36 } };
    for (const auto& [format, perAxis, hasLens, tiles, pictures, frames] : cases) {
        const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
        camera->OnCreate();
        const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*camera);
        const CMwNodRef<CGameCtnMediaBlockDOF> focus = new CGameCtnMediaBlockDOF;
        // Puts the focus on a track of its own beside the camera, so that both blocks play at the
        // same time.
        clip->AddTrack(MakeClip(*focus)->Tracks[0].Get());
        Params->HqDof = hasLens;
        Params->FileFormat = format;
        Params->HqSampleCountPerAxe = perAxis;
        Params->TileCountX = tiles;
        Params->Duration = 0.1f;
        Params->VideoFps = 41;
        Recorder.FrameCount = 0;
        Recorder.CaptureKind = CHmsViewport::ECapture::None;
        auto run = ShootClip({ .Clip = clip, .Context = Context, .Params = Params });
        u32 takenCount = 0, frameCount = 0;
        while (run.Resume()) {
            World.Draw();
            ++frameCount;
            // Both marks are reset in each round, so that a picture counts only for the frame in
            // which it was requested.
            const bool isOfVideo = std::exchange(Recorder.FrameCount, 0) != 0;
            const bool isTaken =
                std::exchange(Recorder.CaptureKind, CHmsViewport::ECapture::None) != CHmsViewport::ECapture::None ||
                isOfVideo;
            takenCount += isTaken;
            // Checks both directions: no picture is taken while samples are missing, and none is
            // missed once they are complete.
            EXPECT_NE(World.Target().LacksSamples, isTaken) << frameCount;
            Frame();
        }
        EXPECT_EQ(takenCount, pictures);
        EXPECT_EQ(frameCount, frames);
    }
}

TEST_F(ShotScene, PictureUsesTheChosenQualityOptions)
{
    Params->Sharpen = Params->HqCarReflects = Params->ReflectRayCast = true;
    const float usual = CHmsViewport::s_LodCoarseness;
    auto picture = ShootPicture(Context, Params);
    ASSERT_TRUE(picture.Resume());
    EXPECT_TRUE(Samples.GetSettings().Lens);
    EXPECT_EQ(Samples.GetSettings().FilterKind, EGxFilter::CatmullRom);
    EXPECT_NE(CHmsViewport::s_LodCoarseness, usual) << "with finer details";
    const CVideoOutput::SShotOptions& options = Recorder.ShotOptions;
    // ReflectSubSample was not chosen and must stay off, which shows that each option is passed on
    // by itself.
    EXPECT_TRUE(options.HqCarReflects && options.ReflectRayCast && !options.ReflectSubSample);
    picture = {};
    EXPECT_FALSE(options.HqCarReflects || options.ReflectRayCast);
    // This value is static, so a shot that left it changed would also affect other viewports and
    // later tests.
    EXPECT_EQ(CHmsViewport::s_LodCoarseness, usual);
}

TEST(ShootDialog, ChangesTheSettingsWithinTheirLimits)
{
    using enum CGameDialogShootParams::EKind;
    const CMwNodRef<CGameCtnMediaShootParams> params = new CGameCtnMediaShootParams;
    // A video gets a width of 1008, the next multiple of 8 above 1001, while a picture keeps the
    // exact number. Both dialogs edit the same parameters, so each round writes the width anew.
    for (const auto& [kind, width] : { std::pair(Video, 1008u), { Picture, 1001u } }) {
        CGameDialogShootParams dialog(params, kind, 0, nullptr);
        WriteMember(dialog, "Width", 1001u);
        EXPECT_EQ(params->SizeX, width);
    }
    CGameDialogShootParams dialog(params, Video, 10, nullptr);
    // Values below the lower limit are raised to it, and the parameters already hold the corrected
    // number: 1 for tiles and 2 for lens samples.
    WriteMember(dialog, "TileCountX", 0u);
    EXPECT_EQ(params->TileCountX, 1u);
    WriteMember(dialog, "DofSampleCount", 0u);
    EXPECT_EQ(params->DofSampleCount, 2u);
    WriteMember(dialog, "VideoFps", 30u);
    WriteMember(dialog, "VideoHqSampleCount", 2u);
    EXPECT_EQ(Member<CFastStringInt>(dialog, "EstimatedTime"), u"00:01:30");
}

// Fine reflections need a renderer that can draw them.
TEST(ShootDialog, OffersFineReflectionsWhereTheyCanBeDrawn)
{
    const auto params = CGameCtnMediaShootParams::NewForPictures();
    CVideoViewport fine;
    CRecordingViewport plain;
    // The same parameters are shown for both viewports, so a difference in the button can only
    // come from what the viewport can draw.
    for (CHmsViewport* const viewport : std::initializer_list<CHmsViewport*>{ &fine, &plain }) {
        CGameDialogShootParams dialog(params, CGameDialogShootParams::EKind::Picture, 0, viewport);
        const auto frame = CreateControl<CControlFrame>();
        const auto button = CreateControl(ClassIdOf<CControlButton>);
        button->Id = CMwId("ButtonVideoHqCarReflects");
        frame->AddControl(*button);
        // The button must have its Id and be in the frame by now, so that the dialog can find it
        // there and lock it.
        dialog.Bind(frame.Get());
        EXPECT_EQ(Member<bool>(dialog, "VideoHqCarReflects"), viewport == &fine);
        EXPECT_EQ(button->IsReadOnly, viewport == &plain);
    }
}
