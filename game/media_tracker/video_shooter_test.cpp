#include "game/media_tracker/video_shooter.h"

#include "core/log.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_context.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/media_tracker/shoot_dialog.h"
#include "game/media_tracker/video_output.h"
#include "game/scene/game_scene.h"
#include "game/user_folders.h"
#include "hms/view/camera.h"
#include "plug/file/bitmap.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/effects/view/super_sample.h"
#include "scene/scene3d.h"
#include "tests/application.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/played_clip.h"
#include "tests/scenes.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

struct CVideoViewport : CRecordingViewport, CVideoOutput {
    bool StartVideo(const SVideo& video) override
    {
        Video = video;
        return HasCodec;
    }
    void AddVideoFrame() override { ++FrameCount; }
    void AddVideoSound(CPlugFileSnd&) override { ++SoundCount; }
    void EndVideo() override { ++EndCount; }
    CMwNodRef<CPlugBitmap> GetPicture() override { return Picture; }

    SVideo Video;
    bool HasCodec = true;
    CMwNodRef<CPlugBitmap> Picture;
    u32 FrameCount = 0, SoundCount = 0, EndCount = 0;
};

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
    // What a shot changes and must bring back.
    std::string GetState() const
    {
        const CAudioPort& port = *CAudioEngine::GetPort();
        return Format("%d %ux%u %ux%u, %g %g, %g, %d", Recorder.ScreenShotForceRes, Recorder.ScreenShotWidth,
                      Recorder.ScreenShotHeight, Recorder.ScreenShotTileX, Recorder.ScreenShotTileY, port.SoundVolume,
                      port.MusicVolume, CHmsCamera::s_AsyncPrevDeltaTimeMax, Context->IsShooting);
    }
    // Whether the user let it happen.
    bool Shoot(u32 cancelAt = 0xFFFFFFFF)
    {
        bool isDone = false;
        const auto shoot = [](SMediaShot shot, bool* done) -> CMwRoutine {
            *done = co_await ShootClip(std::move(shot));
        };
        CMwRoutine run = shoot({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params }, &isDone);
        for (u32 frame = 0; run.Resume(); ++frame) {
            if (frame == cancelAt) Key(SDL_SCANCODE_ESCAPE, true);
            Frame();
            EXPECT_TRUE(Context->IsShooting || isDone);
        }
        return isDone;
    }

    CVideoViewport Recorder;
    const CMwNodRef<CGameCtnMediaContext> Context = new CGameCtnMediaContext;
    const CMwNodRef<CGameCtnMediaBlockTime> Block = new CGameCtnMediaBlockTime;
    const CMwNodRef<CGameCtnMediaShootParams> Params = new CGameCtnMediaShootParams;
};

} // namespace

TEST_F(VideoShooter, GetsAFrameForEachStep)
{
    const std::string before = GetState();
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
    Game->InputPort->SetActionMap(Game->InputPort->MenuInputsMap, EInputsMode::NotTimed); // as whoever shoots has it
    Frames(2);
    const std::string before = GetState();
    EXPECT_FALSE(Shoot(5));
    EXPECT_LT(Recorder.FrameCount, 20u);
    EXPECT_EQ(Recorder.EndCount, 1u) << "what there is of it";
    EXPECT_EQ(GetState(), before);
    Key(SDL_SCANCODE_ESCAPE, false);
    Frames(2);

    auto run = ShootClip({ .Clip = MakeClip(*Block), .Context = Context, .Params = Params });
    run.Resume();
    EXPECT_NE(GetState(), before);
    run = {};
    EXPECT_EQ(GetState(), before);
}

TEST_F(VideoShooter, SaysWhatItCannotDo)
{
    for (const bool hasViewport : { true, false }) {
        const CLogCapture lines;
        Recorder.HasCodec = false;
        if (!hasViewport) Context->Viewport = nullptr;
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
    EXPECT_TRUE(Recorder.ScreenShotFullName.find(u"ScreenShot") != std::u16string::npos);
    Recorder.Frame();
    EXPECT_EQ(Recorder.Tiles.size(), 6u);
    while (picture.Resume()) Frame();
    EXPECT_EQ(GetState(), before);
}

TEST_F(VideoShooter, APictureIsKeptUnlessItsUserDropsIt)
{
    Game->InputPort->SetActionMap(Game->InputPort->MenuInputsMap, EInputsMode::NotTimed);
    Context->InputPort = Game->InputPort;
    Context->Camera = new CGameCamera;
    Recorder.Picture = new CPlugBitmap;
    Recorder.Picture->SetGeneratedImage({ 1, 0, 0, 1 }, 64, 16);
    Params->FileFormat = CGameCtnMediaShootParams::EFormat::Exr;
    for (const SDL_Scancode key : { SDL_SCANCODE_SPACE, SDL_SCANCODE_ESCAPE }) {
        auto shooting = ShootPicture(Context, Params);
        for (u32 i = 0; i < 5; ++i) {
            ASSERT_TRUE(shooting.Resume());
            Frame();
        }
        std::string name = ToUtf8(Recorder.ScreenShotFullName);
        std::ranges::replace(name, '\\', '/');
        const std::filesystem::path file = name;
        EXPECT_EQ(file.extension(), ".exr");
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
    stereo->SetOutputAndSplit(stereo->TopBottom, stereo->Split);
    Params->Stereo3d = CGameCtnMediaShootParams::EStereo::RedCyan;
    auto picture = ShootPicture(Context, Params);
    ASSERT_TRUE(picture.Resume());
    EXPECT_EQ(stereo->GetOutput(), stereo->RedCyan);
    picture = {};
    EXPECT_EQ(stereo->GetOutput(), stereo->TopBottom);
    EXPECT_EQ(stereo->GetSplitRatio(), stereo->Split);
}

// Cars are made as a video needs them.
TEST_F(VideoShooter, BlocksKnowFromTheBeginningThatTheyAreShot)
{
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

// Each frame adds a sample; through a lens there are more of them.
TEST_F(ShotScene, PicturesAreTakenOnceTheyAreWhole)
{
    using enum CGameCtnMediaShootParams::EFormat;
    const struct {
        CGameCtnMediaShootParams::EFormat Format;
        u32 PerAxis;
        bool HasLens;
        u32 Pictures, Frames;
    } cases[] = {
        { Video, 3, true, 4, 103 }, { Video, 3, false, 4, 37 }, { Png, 3, true, 1, 75 }, { Png, 2, false, 1, 12 }
    };
    for (const auto& [format, perAxis, hasLens, pictures, frames] : cases) {
        const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
        camera->OnCreate();
        const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*camera);
        const CMwNodRef<CGameCtnMediaBlockDOF> focus = new CGameCtnMediaBlockDOF;
        clip->AddTrack(MakeClip(*focus)->Tracks[0].Get());
        Params->HqDof = hasLens;
        Params->FileFormat = format;
        Params->HqSampleCountPerAxe = perAxis;
        Params->Duration = 0.1f;
        Params->VideoFps = 41;
        Recorder.FrameCount = 0;
        Recorder.CaptureKind = CHmsViewport::ECapture::None;
        auto run = ShootClip({ .Clip = clip, .Context = Context, .Params = Params });
        u32 takenCount = 0, frameCount = 0;
        while (run.Resume()) {
            World.Draw();
            ++frameCount;
            const u32 taken = Recorder.FrameCount + (Recorder.CaptureKind != CHmsViewport::ECapture::None);
            const bool isTaken = std::exchange(takenCount, taken) != taken;
            EXPECT_NE(World.Target().IsAccumulating, isTaken) << frameCount;
            Frame();
        }
        EXPECT_EQ(takenCount, pictures);
        EXPECT_EQ(frameCount, frames);
    }
}

TEST_F(ShotScene, APictureIsMadeAsItsUserHasTicked)
{
    Params->Sharpen = true;
    const float usual = CHmsViewport::s_DepthScale;
    auto picture = ShootPicture(Context, Params);
    ASSERT_TRUE(picture.Resume());
    EXPECT_TRUE(Samples.GetSettings().Lens);
    EXPECT_EQ(Samples.GetSettings().FilterKind, EGxFilter::CatmullRom);
    EXPECT_NE(CHmsViewport::s_DepthScale, usual) << "with finer details";
    picture = {};
    EXPECT_EQ(CHmsViewport::s_DepthScale, usual);
}

TEST(ShootDialog, ChangesTheSettingsWithinTheirLimits)
{
    using enum CGameDialogShootParams::EKind;
    const CMwNodRef<CGameCtnMediaShootParams> params = new CGameCtnMediaShootParams;
    for (const auto& [kind, width] : { std::pair(Video, 1008u), { Picture, 1001u } }) {
        CGameDialogShootParams dialog(params, kind, 0, nullptr);
        WriteMember(dialog, "Width", 1001u);
        EXPECT_EQ(params->SizeX, width);
    }
    CGameDialogShootParams dialog(params, Video, 10, nullptr);
    WriteMember(dialog, "TileCountX", 0u);
    EXPECT_EQ(params->TileCountX, 1u);
    WriteMember(dialog, "DofSampleCount", 0u);
    EXPECT_EQ(params->DofSampleCount, 2u);
    WriteMember(dialog, "VideoFps", 30u);
    WriteMember(dialog, "VideoHqSampleCount", 2u);
    EXPECT_EQ(Member<CFastStringInt>(dialog, "EstimatedTime"), u"00:01:30");
}
