/*
 * Drives a clip player through small clips and checks what arrives at the blocks: times, speeds,
 * order, switching on and off, and who controls a block. A test adds its blocks, starts the clip
 * and then moves it, with Frame for a step in seconds or SeeAt for a given time. Witness blocks
 * note their calls of Apply and switch blocks write to a variable of the test, so results are
 * mostly read from the blocks. Towards the end, a game stage, a recording viewport and a chain of
 * effects stand around the clip, to check the camera shot, the overlay and the fading of an
 * effect.
 */
#include "game/clips/clip_player.h"

#include "game/cameras/player_camera_set.h"
#include "game/clips/block_bases.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_game.h"
#include "scene/scene2d.h"
#include "tests/effects_scene.h"
#include "tests/game_stage.h"
#include "tests/played_clip.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// A block that counts its calls of Apply, and notes the time of the last one.
template <class Base = CGameCtnMediaBlock> class CWitness : public CGameCtnMediaBlockRange<Base> {
public:
    CWitness(float start, float end, std::function<void(const SMediaBlockTime&)> apply = {}) : OnApply(std::move(apply))
    {
        this->StartTime = start;
        this->EndTime = end;
    }
    void Apply(const SMediaBlockTime& time) override
    {
        Last = time;
        ++Count;
        // Calling an empty std::function throws, so a witness without a callback just counts.
        if (OnApply) OnApply(time);
    }

    std::function<void(const SMediaBlockTime&)> OnApply;
    SMediaBlockTime Last;
    u32 Count = 0;
};

// A block with the class id of a deprecated class, by which the clip player recognizes it.
class CDeprecatedBlock : public CWitness<> {
public:
    using CWitness::CWitness;
    const CMwClassInfo& GetClassInfo() const override
    {
        // Static, because the caller gets a reference. The parent is the plain block class, so the
        // class info says nothing of CWitness.
        static const CMwClassInfo info = { .ClassId = ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>,
                                           .ParentInfo = &CGameCtnMediaBlock::ClassInfo };
        return info;
    }
};

// A real ghost block by its class, so it is sorted among the ghosts, but its Apply does nothing
// except call the callback.
class CGhostWitness : public CGameCtnMediaBlockGhost {
public:
    explicit CGhostWitness(std::function<void()> apply) : OnApply(std::move(apply)) {}
    void Apply(const SMediaBlockTime&) override { OnApply(); }
    std::function<void()> OnApply;
};

} // namespace

TEST(ClipPlayer, PlaysAtItsSpeed)
{
    for (const float speed : { 0.1f, 1.f, 2.f })
        for (const float factor : { 1.f, 0.5f }) {
            SCOPED_TRACE(speed * factor);
            SPlayedClip clip;
            const CMwNodRef<CWitness<>> block = new CWitness<>(0, 100);
            clip.Add(*block);
            const CMwNodRef<CGameCtnMediaBlockTimeSpeed> speeds = new CGameCtnMediaBlockTimeSpeed;
            // Two equal keys keep the factor constant over the whole test. With factor 1 the block
            // is left out, which also covers a clip without any block for the speed.
            speeds->Keys.Keys = { { 0, factor }, { 100, factor } };
            if (factor != 1) clip.Add(*speeds);
            clip.Start(speed);
            // 640 steps of 1/64 s make 10 s, and 1/64 is exact in a float. Speed 2 with factor 0.5
            // therefore ends at 10 s, speed 0.1 with factor 0.5 at 0.5 s.
            for (u32 i = 0; i < 640; ++i) clip.Frame(1 / 64.f);
            EXPECT_NEAR(clip.Player->GetTime(), 10 * speed * factor, 0.001f);
            EXPECT_FLOAT_EQ(block->Last.Speed, speed * factor);
            EXPECT_FLOAT_EQ(block->Last.ScaledDelta, speed * factor / 64);
        }
}

TEST(ClipPlayer, TellsBlocksThatItIsPaused)
{
    SPlayedClip clip;
    const CMwNodRef<CWitness<>> block = new CWitness<>(0, 100);
    const CMwNodRef<CGameCtnMediaBlockTime> time = new CGameCtnMediaBlockTime;
    // Maps the time of the clip to that of the game: 0 s to 5 s and 2 s to 9 s. Halfway, at 1 s,
    // the game is at 7 s, while the witness still gets the clip's own time, 1.
    time->Keys.Keys = { { 0, 5 }, { 2, 9 } };
    clip.Add(*time);
    clip.Add(*block);
    clip.Start(1);
    clip.Frame(1);
    EXPECT_EQ(block->Last.Speed, 1);
    EXPECT_EQ(clip.Player->GetTimeMsAndStep().GameTimeMs, 7000u) << "of the game";
    clip.Player->SetPlaySpeed(0);
    // A paused clip still applies its blocks in a frame. Otherwise the witness would keep the
    // speed 1 from the frame before.
    clip.Frame(1);
    EXPECT_EQ(block->Last.Time, 1);
    EXPECT_EQ(block->Last.Speed, 0);
    EXPECT_EQ(clip.Player->GetTimeMsAndStep().ScaledDelta, 0);
}

namespace {

// Sets `isOn` while the clip shows the block. Several blocks can share one variable.
class CSwitch : public CGameCtnMediaBlockRange<> {
public:
    // Keeps a reference, so the variable must live until the block has been switched off for the
    // last time.
    CSwitch(bool& isOn, float start, float end) : m_IsOn(isOn) { StartTime = start, EndTime = end; }

private:
    void OnSwitchOn() override { m_IsOn = true; }
    void OnSwitchOff() override { m_IsOn = false; }
    bool& m_IsOn;
};

} // namespace

TEST(ClipPlayer, SwitchesOldBlocksOffBeforeNewOnesOn)
{
    SPlayedClip clip;
    bool isOn = false;
    clip.Add(*new CSwitch(isOn, 0, 2));
    clip.Add(*new CSwitch(isOn, 3, 5));
    clip.Start(1);
    // The steps from 4 to 1 and from 1 to 4 jump over the gap between the blocks. If the new block
    // were switched on first, the old one would then clear the shared variable. Both directions
    // are tried, so the order of the tracks cannot hide a mistake.
    for (const float time : { 1.f, 2.5f, 4.f, 1.f, 4.f, 2.5f, 1.f }) {
        clip.SeeAt(time);
        EXPECT_EQ(isOn, time != 2.5f) << time;
    }
    // The last time was 1, so the first block is still on and has to be switched off here.
    clip.Player->UninstallAll();
    EXPECT_FALSE(isOn);
}

TEST(ClipPlayer, SwitchesOffBlocksOfRemovedTracks)
{
    SPlayedClip clip;
    bool isOn = false;
    clip.Add(*new CSwitch(isOn, 0, 9));
    clip.Start(1);
    EXPECT_TRUE(isOn);
    // The track goes while its block is on, so CollectBlocks meets an active block that the clip
    // no longer contains.
    clip.Clip->RemoveTrack(0);
    clip.Player->CollectBlocks();
    EXPECT_FALSE(isOn);
}

// Two clip players can have the same clip. The clip player that started last controls the blocks.
TEST(ClipPlayer, TakesAClipFromAnotherClipPlayer)
{
    SPlayedClip clip;
    const CMwNodRef<CWitness<>> block = new CWitness<>(0, 9);
    clip.Add(*block);
    clip.Start(1);
    // `former` keeps the first player alive with its blocks still installed, while the new one
    // starts the same clip.
    const CMwNodRef<CGameCtnMediaClipPlayer> former = std::exchange(clip.Player, new CGameCtnMediaClipPlayer);
    clip.Start(1);
    const u32 count = block->Count;
    former->Update(1);
    former->ApplyRest();
    EXPECT_EQ(block->Count, count);
    // The block now belongs to the new player, so uninstalling the former one must leave it
    // active.
    former->UninstallAll();
    EXPECT_TRUE(block->GetIsActive());
    former->Start();
    // The roles are swapped: `former` has taken the block back, and releasing the other player
    // must not switch it off.
    clip.Player = nullptr;
    EXPECT_TRUE(block->GetIsActive()) << "it is the former one's again";
}

TEST(ClipPlayer, KeepsAdvancingAfterTenDays)
{
    SPlayedClip clip;
    clip.Start(1);
    constexpr float kTenDays = 864000;
    // Near 864000, neighbouring floats are 1/16 s apart. A frame of 1/144 s is less than half of
    // that, so a sum kept in a float would never grow. GetTime returns a float, which explains the
    // wide tolerance below.
    clip.SeeAt(kTenDays);
    for (u32 i = 0; i < 1440; ++i) clip.Frame(1 / 144.f);
    EXPECT_NEAR(clip.Player->GetTime() - kTenDays, 10, 0.1f);
}

TEST(ClipPlayer, AppliesBlocksInTheOrderOfTheirKinds)
{
    SPlayedClip clip;
    std::string order;
    // The inner lambda takes any arguments, so it fits the callbacks of both kinds of witness,
    // with and without a time.
    const auto note = [&order](char letter) { return [&order, letter](const auto&...) { order += letter; }; };
    // The blocks are added in another order than the expected one, so the order of the tracks
    // alone cannot pass the test.
    clip.Add(*new CWitness<CGameCtnMediaBlockCameraEffect>(0, 9, note('c')));
    clip.Add(*new CWitness<>(0, 9, note('o')));
    clip.Add(*new CGhostWitness(note('g')));
    clip.Add(*new CDeprecatedBlock(0, 9, note('f')));
    const CMwNodRef<CGameCtnMediaTrack> edTrack = new CGameCtnMediaTrack;
    edTrack->InsertBlock(0, *new CGhostWitness(note('e')));
    clip.Player->AddEdMediaTrack(*edTrack);
    clip.Start(1);
    // Drops the letters that Start may have added, so that the string holds one frame. In it the
    // ghost of the editor's track is applied twice, the ghost of the clip once.
    order.clear();
    clip.Frame(0.1f);
    EXPECT_EQ(order, "fgeeoc");
}

TEST(ClipPlayer, ShiftsBlocksByTheirTimeOffset)
{
    SPlayedClip clip;
    const CMwNodRef<CWitness<>> late = new CWitness<>(2, 4), last = new CWitness<>(0, 1);
    clip.Add(*late);
    clip.Add(*last);
    clip.Clip->Tracks[1]->IsKeepPlaying = true;
    clip.Start(1);
    // Set after the start, and still effective. The range from 2 to 4 becomes 3 to 5 in the time
    // of the clip, with both ends included, and at 3 the block is told the time 2.
    late->TimeOffset = 1;
    const auto isSeen = [&](float time) {
        const u32 before = late->Count;
        clip.SeeAt(time);
        return late->Count > before;
    };
    EXPECT_FALSE(isSeen(2.5f));
    EXPECT_TRUE(isSeen(3));
    EXPECT_EQ(late->Last.Time, 2);
    EXPECT_TRUE(isSeen(5));
    EXPECT_FALSE(isSeen(5.5f));
    EXPECT_TRUE(last->GetIsActive()) << "its track keeps playing";

    // From 5.5 to 8.5 is a step of 3 s, which is cut to 0.2. The step back to 4 counts as 0.
    clip.SeeAt(8.5f);
    EXPECT_EQ(clip.Player->GetStepFromOutside(), 0.2f);
    clip.SeeAt(4);
    EXPECT_EQ(clip.Player->GetStepFromOutside(), 0);
}

TEST(ClipPlayer, EndCallbackMayReleaseThePlayer)
{
    SPlayedClip clip;
    const CMwNodRef<CWitness<>> block = new CWitness<>(0, 1);
    clip.Add(*block);
    clip.Start(1);
    struct SOwner {
        SPlayedClip& Clip;
        void OnEnd()
        {
            Clip.Player->UninstallAll();
            Clip.Player = nullptr;
        }
    } owner{ clip };
    clip.Player->SetEndCallback(MwBind<&SOwner::OnEnd>(owner));
    const u32 count = block->Count;
    // The step of 2 s passes the end at 1 s, so the callback drops the player in the middle of its
    // own Update. The unchanged count shows that the block was not applied before or after that.
    clip.Player->Update(2);
    EXPECT_FALSE(clip.Player);
    EXPECT_EQ(block->Count, count);
    EXPECT_FALSE(block->GetIsInstalled());
    // A context left in the block would point into the destroyed player.
    EXPECT_FALSE(block->GetContext());
}

TEST(ClipPlayer, CyclesThroughTheLocalPlayerAndGhosts)
{
    SPlayedClip clip;
    for (u32 i = 0; i < 2; ++i) clip.Add(*new CGameCtnMediaBlockGhost);
    // There are two ghosts, so 5 names none of them, and starting the clip sets the id to 0.
    clip.Clip->LocalPlayerGhostId = 5;
    clip.Start(1);
    EXPECT_EQ(clip.Clip->LocalPlayerGhostId, 0u);
    constexpr u32 kNone = CGameCtnMediaClipPlayer::kNone;
    const CGameCtnMediaClipPlayer& player = *clip.Player;
    EXPECT_EQ(player.NextGhostIndex(1, false), 2u);
    EXPECT_EQ(player.NextGhostIndex(2, false), 0u);
    EXPECT_EQ(player.NextGhostIndex(2, true), kNone);
    EXPECT_EQ(player.NextGhostIndex(kNone, true), 0u);
    EXPECT_EQ(player.PrevGhostIndex(0, false), 2u);
    EXPECT_EQ(player.PrevGhostIndex(0, true), kNone);
    // An index beyond the last ghost leads back to the last one, and kNone above leads on to index
    // 0.
    EXPECT_EQ(player.PrevGhostIndex(9, true), 2u);
}

TEST(ClipPlayer, ShowsTheRaceThroughTheGameCameras)
{
    SGameStage stage;
    SPlayedClip clip;
    clip.Context->GameScene = stage.Game;
    clip.Context->CameraSet = new CGamePlayerCameraSet;
    const CMwNodRef<CGameControlCamera> camera = new CGameControlCamera;
    camera->Id = CMwId("CameraThirdPerson");
    camera->GameScene = stage.Game;
    camera->IsFollowing = true;
    clip.Context->CameraSet->CamsMaster->ManagedCams.push_back(camera);
    clip.Context->CameraSet->CamsMaster->DefaultCameraId = camera->Id;
    const CMwNodRef<CGameCtnMediaBlockCameraGame> block = new CGameCtnMediaBlockCameraGame;
    block->EndTime = 100;
    // No camera of the set has this id. The block falls back to the default camera and stores that
    // in its own field.
    block->GameCamId = CMwId("Gone");
    clip.Add(*block);
    clip.Add(*new CWitness<CGameCtnMediaBlockCameraEffect>(0, 9, [&](const SMediaBlockTime&) {
        clip.Player->GetBlockContext().CameraOffset = { 0, 1, 0 };
        clip.Player->GetBlockContext().CameraAngles = { 0, kPi / 2, 0 };
    }));
    clip.Start(1);
    clip.Frame(0.1f);
    EXPECT_FALSE(clip.Player->GetBlockContext().HasCameraShot) << "nobody to follow";
    clip.Player->SetLocalPlayerGameMobilId(stage.MobilId);
    clip.Frame(0.1f);
    clip.Frame(0.1f);
    ASSERT_TRUE(clip.Player->GetBlockContext().HasCameraShot);
    const GmIso4& shot = clip.Player->GetBlockContext().CameraShot.Desc.Location;
    // The y of 21 includes the offset of 1 from the camera effect.
    EXPECT_EQ(shot.Transl, (GmVec3{ 10, 21, 30 }));
    EXPECT_NEAR(shot.RotL3C1, 1, 1e-5f) << "it looks along x";
    EXPECT_EQ(block->GameCamId, kDefaultCam);
}

TEST(ClipPlayer, ShowsItsScene2dAsAnOverlay)
{
    // Declared before the clip, so that it is destroyed after it: the context of the clip points
    // to the viewport.
    CRecordingViewport viewport;
    SPlayedClip clip;
    clip.Context->Viewport = &viewport;
    clip.Context->IsEditing = true;
    clip.Clip->StereoSepMax = 0.5f;
    const float separation = viewport.Stereo.GetStereoSeparation();
    clip.Start(1);
    EXPECT_TRUE(viewport.FindOverlayZone(*clip.Player->GetBlockContext().Scene2d->GetZone()));
    EXPECT_EQ(viewport.Stereo.GetStereoSeparation(), separation / 2);
    // Uninstalling has to undo both changes, the overlay and the halved stereo separation.
    clip.Player->UninstallAll();
    EXPECT_FALSE(viewport.FindOverlayZone(*clip.Player->GetBlockContext().Scene2d->GetZone()));
    EXPECT_EQ(viewport.Stereo.GetStereoSeparation(), separation);
}

namespace {

class CPlainFx : public CSceneFx {
public:
    void Render(CSceneFxNod&, CHmsTextureTarget&) override {}
};

// Asks for the base class CSceneFx, which finds the CPlainFx in the chain.
class CPlainFxBlock : public CGameCtnMediaBlockRange<CGameCtnMediaBlockFx> {
    u32 GetFxClassId() const override { return ClassIdOf<CSceneFx>; }
};

} // namespace

TEST(MediaBlockFx, FadesItsEffectInAndOut)
{
    SEffectsScene scene;
    const CMwNodRef<CPlainFx> effect = new CPlainFx;
    CSceneFxNod* const nod = scene.SetChain({ effect.Get() })[0];
    SPlayedClip clip;
    clip.Context->GameScene = new CGameScene;
    clip.Context->GameScene->Setup(scene.Scene.Get(), {}, {});
    const CMwNodRef<CPlainFxBlock> block = new CPlainFxBlock;
    block->EndTime = 4;
    clip.Add(*block);
    clip.Start(1);
    // The effect fades over 0.5 s at both ends of the range from 0 to 4: 0.25 / 0.5 gives 0.5, and
    // (4 - 3.8) / 0.5 gives 0.4.
    for (const auto& [time, intensity] : { std::pair{ 0.25f, 0.5f }, { 2.f, 1.f }, { 3.8f, 0.4f } }) {
        clip.SeeAt(time);
        EXPECT_TRUE(nod->GetIsActive());
        EXPECT_NEAR(effect->Intensity, intensity, 1e-5f);
    }
    clip.SeeAt(5);
    EXPECT_FALSE(nod->GetIsActive());
    // The flag changes while the block is installed, hence the call of CollectBlocks. Past its end
    // the block then stays at full intensity, without a fade.
    clip.Clip->Tracks[0]->IsKeepPlaying = true;
    clip.Player->CollectBlocks();
    clip.SeeAt(5);
    EXPECT_TRUE(nod->GetIsActive());
    EXPECT_EQ(effect->Intensity, 1);
}
