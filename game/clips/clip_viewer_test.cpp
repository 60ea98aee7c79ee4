/*
 * Plays short clips made in memory through a clip viewer and checks which blocks, cameras and
 * settings are active after each frame. SViewedRace joins a game scene, a clip context and the
 * viewer. Its Start has to come before DriveTo, which moves the local player, ticks the viewer by
 * 0.1 s and applies the camera. Time therefore passes in steps of 0.1 s, and a clip of 0.25 s or
 * 0.35 s ends between two steps. The tests hold the clips and groups themselves, so blocks can
 * still be inspected after Release.
 */
#include "game/clips/clip_viewer.h"

#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/config_script.h"
#include "hms/zone.h"
#include "input/port.h"
#include "scene/pocs/camera.h"
#include "script/engine.h"
#include "tests/game_stage.h"
#include "tests/installation.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

namespace {

// Fills a stretch of time and shows nothing, which gives a clip a length and a block whose state
// can be checked.
class CNothing : public CGameCtnMediaBlockRange<> {
public:
    explicit CNothing(float end) { EndTime = end; }
};

// A shot whose camera stands on the x axis.
class CShot : public CNothing {
public:
    CShot(float end, float x) : CNothing(end) { m_Shot.Desc.Location.Transl.x = x; }
    void Apply(const SMediaBlockTime&) override { GetContext()->SetCameraShot(m_Shot); }

private:
    SGameCameraState m_Shot;
};

CMwNodRef<CGameCtnMediaClip> MakeClip(float end) { return MakeClip(*new CNothing(end)); }
CMwNodRef<CGameCtnMediaClip> MakeShot(float end, float x) { return MakeClip(*new CShot(end, x)); }
CGameCtnMediaBlock& FirstBlock(const CGameCtnMediaClip& clip) { return *clip.Tracks[0]->Blocks[0]; }

// A player on a map of 32 by 32 by 32 cells, and a clip viewer for which this is the local player.
struct SViewedRace : SGameStage {
    SViewedRace()
    {
        Context->GameScene = Game;
        Context->MapSize = { 32, 32, 32 };
    }
    // The player id is set last because it goes to the clip player, which is fetched from the
    // viewer once that is set up. With a null group, the main clip plays alone.
    void Start(CGameCtnMediaClip& clip, CGameCtnMediaClipGroup* group)
    {
        Viewer->Init(Context.Get(), &clip, group, true);
        Viewer->Start(1);
        Viewer->GetClipPlayer()->SetLocalPlayerGameMobilId(MobilId);
    }
    // One call is one frame. The player is put straight at the centre of the cell, so the distance
    // between two calls decides whether the viewer sees driving or a jump.
    void DriveTo(u32 cell)
    {
        Mobil->SetLocation({ {}, Context->Grid.CellCenterToWorld({ cell, 0, 0 }) }, nullptr);
        Viewer->Tick(0.1f);
        Viewer->ApplyAndRenderCamera();
    }
    // Call this only in a race that was started with a group, because the viewer may otherwise
    // have no group player.
    bool IsGroupPlaying() const { return Viewer->GetClipGroupPlayer()->AreBlocksInstalled(); }

    const CMwNodRef<CGameCtnMediaContext> Context = new CGameCtnMediaContext;
    const CMwNodRef<CGameCtnMediaClipViewer> Viewer = new CGameCtnMediaClipViewer;
};

} // namespace

TEST(ClipViewer, TriggersStartTheClipsOfTheGroup)
{
    SViewedRace race;
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    // The subscript is applied after AddClip has returned, so the trigger of the new clip already
    // exists. Cell 5 belongs to clip 0 and cell 9 to clip 1.
    for (const u32 cell : { 5, 9 }) group->Triggers[group->AddClip(MakeClip(0.25f).Get())].Coords = { { cell, 0, 0 } };
    group->AddClip(MakeClip(100).Get());
    // Index 2 is the clip added last, which has no trigger cells. IsGroupPlaying stays false while
    // it plays, so it must not occupy the group player.
    group->ExcludedClipIndex = 2;
    for (auto& trigger : group->Triggers) trigger.UpdateBox();
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(100);
    race.Start(*clip, group.Get());

    race.DriveTo(4);
    EXPECT_FALSE(race.IsGroupPlaying());
    EXPECT_TRUE(FirstBlock(*group->Clips[2]).GetIsActive()) << "it plays with the main clip";
    race.DriveTo(5);
    EXPECT_TRUE(race.IsGroupPlaying());
    EXPECT_TRUE(FirstBlock(*group->Clips[0]).GetIsActive());
    // Together with the frame that started the clip, this makes five frames, more than its 0.25 s.
    // The player still stands in cell 5, so staying in a trigger must not start the clip again.
    for (u32 i = 0; i < 4; ++i) race.DriveTo(5);
    EXPECT_FALSE(race.IsGroupPlaying()) << "it has ended, and starts once";
    race.DriveTo(7);
    race.DriveTo(9);
    EXPECT_EQ(race.Viewer->GetLastTriggeredClipIndex(), 1u);
    EXPECT_TRUE(race.IsGroupPlaying());
    // Clip 1 has had at most two frames, or 0.2 s of its 0.25 s, so it is the jump of eleven cells
    // that stops it and not its end. The steps of two cells before this still count as driving.
    race.DriveTo(20);
    EXPECT_FALSE(race.IsGroupPlaying()) << "the player did not drive there";
    EXPECT_EQ(race.Viewer->GetLastTriggeredClipIndex(), 0xFFFFFFFFu);

    race.Viewer->Release();
    EXPECT_FALSE(FirstBlock(*clip).GetContext());
    EXPECT_FALSE(FirstBlock(*group->Clips[0]).GetContext());
}

// A camera that counts its updates.
struct CCountingCamera : CGameControlCamera {
    void Update(u32 timeMs, float period) override
    {
        ++Updates;
        CGameControlCamera::Update(timeMs, period);
    }
    u32 Updates = 0;
};

// The camera must be updated once in each frame, also in the frame where the viewed player
// changes. A second update there would move a camera with its own motion too far.
TEST(ClipViewer, FollowsAnotherPlayerWithOneCameraUpdate)
{
    SViewedRace race;
    const CMwNodRef<CSceneMobil> other = NewMobil();
    const u32 otherId = race.Add(*other, PlaceAt({ 500, 0, 0 }));
    const CMwNodRef<CCountingCamera> camera = new CCountingCamera;
    camera->IsFollowing = true;
    camera->GameScene = race.Game;
    camera->Id = kCameraThirdPerson;
    race.Context->CameraSet = new CGamePlayerCameraSet;
    race.Context->CameraSet->CamsMaster->ManagedCams.push_back(camera.Get());
    race.Context->CameraSet->CamsMaster->DefaultCameraId = camera->Id;
    race.Context->Camera = new CGameCamera;
    const CMwNodRef<CGameCtnMediaBlockCameraGame> block = new CGameCtnMediaBlockCameraGame;
    block->EndTime = 100;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*block);
    race.Start(*clip, nullptr);
    // Each id comes twice, so both the frame of a switch and an ordinary frame after it are
    // covered.
    for (const u32 id : { race.MobilId, race.MobilId, otherId, otherId }) {
        race.Viewer->GetClipPlayer()->SetLocalPlayerGameMobilId(id);
        camera->Updates = 0;
        race.Viewer->Tick(0.1f);
        race.Viewer->ApplyAndRenderCamera();
        EXPECT_EQ(camera->Updates, 1u);
        EXPECT_EQ(race.Context->Camera->SceneCamera->GetLocation().Transl.x, id == otherId ? 500 : 10);
    }
    EXPECT_TRUE(race.Viewer->GetClipPlayer()->GetBlockContext().HasCameraShot);
    race.Viewer->Release();
}

TEST(ClipViewer, ObeysItsEndMode)
{
    using EMode = CGameCtnMediaClipViewer::EEndMode;
    using EStatus = CGameCtnMediaClipViewer::EStatus;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(0.35f);
    // The casts from numbers also fix the order of the enum values. Nine frames make 0.9 s, which
    // passes the end of the 0.35 s clip twice, so Restart counts two loops.
    for (const auto& [mode, status, loops] :
         { std::tuple{ EMode(0), EStatus::Next, 0u }, std::tuple{ EMode(1), EStatus::Next, 0u },
           std::tuple{ EMode(2), EStatus::Running, 2u }, std::tuple{ EMode(3), EStatus::Running, 0u } }) {
        SViewedRace race;
        race.Viewer->EndMode = mode;
        EXPECT_EQ(race.Viewer->GetStatus(), EStatus::Idle);
        race.Start(*clip, nullptr);
        for (u32 i = 0; i < 9; ++i) race.DriveTo(1);
        EXPECT_EQ(race.Viewer->GetStatus(), status);
        EXPECT_EQ(race.Viewer->GetLoopCount(), loops);
        // With the mode None, the clip stays installed after its end, while Next removes its
        // blocks.
        EXPECT_EQ(race.Viewer->GetClipPlayer()->AreBlocksInstalled(), status == EStatus::Running);
    }
}

TEST(ClipViewer, EndsOnInputsThatItsInputModeAllows)
{
    using EMode = CGameCtnMediaClipViewer::EInputMode;
    using EStatus = CGameCtnMediaClipViewer::EStatus;
    const struct {
        EMode Mode;
        const SInputDesc* Input;
        EStatus Status;
    } cases[] = {
        { EMode::None, Input("_Escape"), EStatus::Running },
        { EMode::EscapeExits, Input("_Escape"), EStatus::Exit },
        { EMode::EscapeExits, Input("_MouseButLeft"), EStatus::Running },
        { EMode::ClickExits, Input("_MouseButLeft"), EStatus::Exit },
        { EMode::ClickExits, Input("_MouseButRight"), EStatus::Next },
        { EMode::AnyExits, Input("_A"), EStatus::Exit },
    };
    // The clip lasts far longer than the single frame of each case, so a change of status can come
    // only from the input.
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(100);
    for (const auto& [mode, input, status] : cases) {
        SViewedRace race;
        const CMwNodRef<CInputPort> port = new CInputPortNull;
        port->SetInputsMode(EInputsMode::NotTimed);
        race.Context->InputPort = port.Get();
        race.Viewer->InputMode = mode;
        race.Start(*clip, nullptr);
        // The event is added between two calls of NextFrameEvents and before the tick, so that it
        // belongs to the frame in which the viewer looks at the inputs.
        port->NextFrameEvents();
        port->EventStore.AddEvent({ input, 1 }, 2);
        port->NextFrameEvents();
        race.DriveTo(1);
        EXPECT_EQ(race.Viewer->GetStatus(), status) << input->Name;
    }
}

TEST(ClipViewer, ShowsTheBasesInTheirColours)
{
    const CInstallation emblems; // lacks the files of the emblems
    SViewedRace race;
    race.Game->UpdateMapColoringBases(2, {});
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(1);
    race.Start(*clip, nullptr);
    race.DriveTo(1);
    // Group 1 is expected at one third of the hue range and group 2 at two thirds.
    const auto& bases = race.Game->GetZone()->LightingState.Groups;
    EXPECT_EQ(bases[1].Hue, 1 / 3.f);
    EXPECT_EQ(bases[2].Hue, 2 / 3.f);
}

TEST(ClipViewer, RunsTheScriptOfItsClip)
{
    CMwEngineMain engines;
    // Without a registered script engine, Run returns at once and the scale would keep its
    // default.
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    SViewedRace race;
    // A reference, so each check below reads the present value in the zone.
    const float& scale = race.Game->GetZone()->LightingState.BoShieldSizeScale;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(1);
    clip->ConfigScript = "BoShieldSizeScale = 2.5;";
    race.Start(*clip, nullptr);
    EXPECT_EQ(scale, 2.5f);
    CGameCtnMediaClipConfigScriptContext script(race.Context.Get());
    // This does not compile, so Run returns before its Reset and the 2.5 of the clip stays.
    script.Run("BoShieldSizeScale = ;");
    EXPECT_EQ(scale, 2.5f);
    // The new text is only a comment. It compiles, so Run resets the scale, and nothing sets it
    // again.
    script.Run(CGameCtnMediaClipConfigScriptContext::kNewText);
    EXPECT_EQ(scale, 1);
    // The engine has to end the endless loop by itself, and what was assigned before the loop
    // remains.
    script.Run("BoShieldSizeScale = 3.; while (True) {}");
    EXPECT_EQ(scale, 3);
    race.Viewer->Release();
    EXPECT_EQ(scale, 1);
}

TEST(ClipViewer, PrefersTheShotOfATriggeredClip)
{
    SViewedRace race;
    race.Context->Camera = new CGameCamera;
    const auto getX = [&] { return race.Context->Camera->GetCameraState().Desc.Location.Transl.x; };
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeShot(0.45f, 1);
    SGameCtnMediaClipTrigger& trigger = group->Triggers[group->AddClip(MakeShot(100, 2).Get())];
    trigger.Coords = { { 5, 0, 0 } };
    trigger.UpdateBox();
    race.Start(*clip, group.Get());
    // The player gets a later end than the 0.45 s of its only block.
    race.Viewer->GetClipPlayer()->SetEndTime(100);
    race.DriveTo(4);
    EXPECT_EQ(getX(), 1);
    race.DriveTo(5);
    // After this third frame the time is about 0.3 s, so the main shot at x = 1 is still on. Both
    // clips offer a shot, and the one at x = 2 has to win.
    race.DriveTo(5);
    EXPECT_EQ(getX(), 2);
}
