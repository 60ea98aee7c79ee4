/*
 * Tests how ghosts are saved and loaded, and how a media block shows them in a scene. The first
 * tests save ghosts, or build files word by word, and compare what comes back after loading. The
 * others use the fixture `GhostBlock`, which records a moving car into a ghost and plays it
 * through a block of a clip. There, a context is attached and the block installed before clip
 * times are applied, and the scene is updated after each `Apply` whose effect on sounds or
 * position is checked. The fixture replaces the global `g_SceneGhostServices` and resets it at the
 * end.
 */
#include "game/replays/race_ghost.h"

#include "game/clips/block_context.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_viewer.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "scene/pocs/sound_source.h"
#include "system/packs/pack_manager.h"
#include "tests/car_scene.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"
#include <cstring>

namespace {

// The class id of `CGameCtnGhost`. Its low byte is zero and takes the number of a chunk: `k | 5`
// is chunk 0x005.
constexpr u32 k = 0x03092000;
using CGhostRef = CMwNodRef<CGameCtnGhost>;

std::vector<u32> ChunkIds(const std::vector<u8>& file)
{
    std::vector<u32> ids;
    // Looks at each byte offset, because strings and byte arrays can leave a chunk unaligned. The
    // sum on the left keeps files shorter than four bytes from wrapping below zero.
    for (size_t i = 0; i + 4 <= file.size(); ++i) {
        u32 word;
        std::memcpy(&word, &file[i], 4);
        // Any word from 0x03092000 to 0x030920FF counts as a chunk id, even if it stood inside a
        // chunk's data.
        if ((word & ~0xFFu) == k) ids.push_back(word & 0xFF);
    }
    return ids;
}

} // namespace

TEST(RaceGhost, KeepsItsChunksInOrder)
{
    const CGhostRef ghost = new CGameCtnGhost;
    const std::vector<u8> file = Save(*ghost);
    // These are the chunks marked `kSaved`. One marked `kReadOnly`, such as 0x0D, must not appear.
    EXPECT_EQ(ChunkIds(file), (std::vector<u32>{ 0x05, 0x08, 0x09, 0x0A, 0x0B, 0x0C, 0x0E, 0x0F, 0x10, 0x13, 0x14,
                                                 0x15, 0x17, 0x18, 0x19, 0x1A, 0x1B, 0x1C, 0x1D, 0x1E, 0x1F, 0x20 }));
    EXPECT_NE(Save(*ghost), file) << "each file of a ghost without a number of its own has another one";
    const CGhostRef loaded = new CGameCtnGhost;
    ASSERT_TRUE(Load(*loaded, file));
    // The bytes can only be equal because the loaded ghost keeps the id from chunk 0x1C in place
    // of drawing a new one.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
}

TEST(RaceGhost, ReadsOldFileLayouts)
{
    // Files in old layouts. Their texts are all empty, and vehicles have numbers in place of names.
    const struct {
        // The words after a chunk's id. A skippable chunk begins with `kSkip` and its size in
        // bytes: the 44 bytes of chunk 0x1D are version 1, a count of 1, and one old record of 36
        // bytes, which loading skips.
        std::vector<u8> File;
        // Pairs of a member's name and the value expected after loading. If empty, the test only
        // checks that the file loads.
        const char* Members;
    } cases[] = {
        { MakeStoredObject(k, { 5 }), "RaceTime=4294967295" },
        { MakeStoredObject(k | 1, { 5 }), "" },
        { MakeStoredObject(k | 2, { 3, 12, 26, kNone, 0 }), "VehicleName=12 VehicleCollection=26" },
        { MakeStoredObject(k | 3, { 3, 12, 26, kNone, 0, 0 }), "VehicleName=12" },
        { MakeStoredObject(k | 6, { 3, 12, 26, kNone, 0, 9, 0 }), "VehicleName=12" },
        { MakeStoredObject(k | 7, { 0.25f, 0.5f, 1.f }), "LightTrailColor.g=0.5" },
        { MakeStoredObject(k | 0x0D, { 3, 12, 26, kNone, 0, 1, 2, 3, 4, 0 }), "VehicleName=12" },
        { MakeStoredObject(k | 0x11, { 0 }), "EventsDuration=0" },
        { MakeStoredObject(k | 0x11, { 700, 0, 0, 0, 0, 0, 5, 6, 7, 0 }),
          "EventsDuration=700 Validate_ExeChecksum=5 Validate_OsKind=6 Validate_CpuKind=7" },
        { MakeStoredObject(k | 0x12, { 1, 2, 3, 4, 5 }), "" },
        { MakeStoredObject(k | 0x0A, { kSkip, 4, kNone }), "StuntsScore=0" },
        { MakeStoredObject(k | 0x16, { kSkip, 28, 0, 1, 2, 3, 4, 0, 0 }), "" },
        { MakeStoredObject(k | 0x1B, { kSkip, 24, 0, 500, 6, 7, 1, 500 }), "RaceTime=500 StuntsScore=6 NbRespawns=7" },
        { MakeStoredObject(k | 0x1D, { kSkip, 44, 1, 1, 1, 2, 3, 4, 5, 6, 7, 8, 9 }), "" },
    };
    for (const auto& [file, members] : cases) {
        SCOPED_TRACE(ToHex(file));
        const CGhostRef ghost = new CGameCtnGhost;
        EXPECT_TRUE(Load(*ghost, file));
        ExpectMembers(*ghost, members);
        // None of these files has chunk 0x014, so none may keep the 8 of a new ghost.
        EXPECT_EQ(ghost->GhostFormat, 6u);
    }
}

TEST(RaceGhost, LastCheckpointTimeIsTheRaceTime)
{
    // With 20000 the race time has to be appended; with 45230 it is there already and must not
    // appear twice.
    for (const u32 last : { 20000u, 45230u })
        for (const u32 chunk : { 0x04u, 0x0Bu }) {
            const CGhostRef ghost = new CGameCtnGhost;
            // The later time comes first, so the test also fails if loading does not sort. The 20
            // bytes are the count and two pairs of a time and an unused value.
            std::vector<u8> file = MakeStoredObject(k | chunk, { kSkip, 20, 2, last, 0, 10000, 0 });
            const std::vector<u8> result = MakeStoredObject(k | 5, { kSkip, 4, 45230 });
            // Removes the word that ends the object, so that the chunk with the race time can
            // follow. The end of the second object then closes the file.
            file.resize(file.size() - 4);
            file.insert(file.end(), result.begin(), result.end());
            ASSERT_TRUE(Load(*ghost, file));
            CFastBuffer<u32> expected;
            expected.push_back(10000);
            if (last != 45230) expected.push_back(last);
            expected.push_back(45230);
            EXPECT_EQ(ghost->Result.CheckpointTimes, expected);
        }
}

TEST(RaceGhost, MedalGhostsGetALoginFromTheirNickname)
{
    const CGhostRef ghost = new CGameCtnGhost, loaded = new CGameCtnGhost, player = new CGameCtnGhost;
    ghost->Driver.Nickname = u"Gold Medal";
    ASSERT_TRUE(Load(*loaded, Save(*ghost)));
    EXPECT_EQ(loaded->Driver.Login, "*GoldMedal*");
    // In lower case this is no medal, so the login from the file must survive, and `MobilId` is
    // made from it.
    ghost->Driver.Nickname = u"gold medal";
    ghost->Driver.Login = "ann";
    ASSERT_TRUE(Load(*player, Save(*ghost)));
    EXPECT_EQ(player->Driver.Login, "ann");
    EXPECT_EQ(player->Driver.MobilId, CMwId("ann"));
}

TEST(RaceGhost, SavesAtMostFiveSkins)
{
    const CMwNodRef<CSystemPackManager> packs = new CSystemPackManager;
    // The last line puts the former manager back. The checks in between are `EXPECT_`, since a
    // failed `ASSERT_` would return before it.
    CSystemPackManager* const former = std::exchange(CSystemPackManager::s_Instance, packs.Get());
    const CGhostRef ghost = new CGameCtnGhost, loaded = new CGameCtnGhost;
    for (char16_t i = '1'; i <= '7'; ++i)
        ghost->Driver.Skins.push_back(packs->GetOrCreatePackDesc({}, u"Skins\\Blue" + CFastStringInt(1, i) + u".zip"));
    EXPECT_TRUE(Load(*loaded, Save(*ghost)));
    // Seven skins were added. The limit takes effect in loading, which keeps the first five in
    // their order.
    EXPECT_EQ(loaded->Driver.Skins.size(), 5u);
    EXPECT_EQ(loaded->Driver.GetSkinName(), u"Blue1");
    CSystemPackManager::s_Instance = former;
}

namespace {

// A scene of the game in which ghosts are cars, and the recording of one that drives 10 m a second.
struct GhostBlock : testing::Test {
    GhostBlock()
    {
        // The function holds `this`, so the destructor must reset the services before the members
        // go.
        g_SceneGhostServices.CreateMobil = [this](const SGameMobilSkinDesc& desc, CGameScene&) {
            Usage = desc.Usage;
            const CMwNodRef<CSceneVehicleCar> car = new CSceneVehicleCar;
            car->PhyModel = Cars.PhyModel.Get();
            car->VehicleVisModelhandle = Cars.Handles->GetModelHandle(*Cars.Look);
            return CMwNodRef<CSceneMobil>(car.Get());
        };
        Owner->GameScene = new CGameScene;
        Owner->GameScene->Setup(Cars.Scene.Get(), {}, {});
        Context.Owner = Owner;

        // The samples run from 700 to 10700 ms, and the car is at z = 0 in the first one.
        Record(700, [](CSceneVehicleCar& car, u32 ms) { car.SetLocation({ {}, { 0, 0, float(ms) * 0.01f } }); });
        Block->GhostModel = Ghost.Get();
        Block->StartTime = 5;
        Block->EndTime = 9;
        // The block starts 2 s into the recording, counted from its first sample. Clip time 6 is
        // thus 6 - 5 + 2 = 3 s into the drive, where the car is at z = 30.
        Block->StartOffset = 2;
    }
    ~GhostBlock() override { g_SceneGhostServices = {}; }
    // Replaces the recording with 101 samples, one each 100 ms. `drive` sets up the car for each
    // sample and gets the time since the start, without `startMs`.
    template <class F> void Record(u32 startMs, F drive)
    {
        const auto car = Cars.AddCar();
        Ghost->EditSamples().Clear();
        Ghost->ClearForAppending(ClassIdOf<CSceneVehicleCar>, 12, 100);
        for (u32 ms = 0; ms <= 10000; ms += 100) {
            drive(*car, ms);
            CClassicBufferMemory state;
            u32 time;
            // The format must be the one given to `ClearForAppending` above. The `time` returned
            // here is not used.
            EXPECT_TRUE(car->WriteState(state, &time, 12));
            Ghost->AppendSample(startMs + ms, state.Bytes);
        }
        // Otherwise the recorded car would stay in the scene beside the one that shows the ghost.
        car->RemoveFromScene();
    }
    const CSceneVehicleCar& Show()
    {
        Block->AttachContext(Context);
        Block->Install();
        Block->SwitchOn();
        // The cast holds because the fixture's `CreateMobil` makes nothing but cars.
        return static_cast<CSceneVehicleCar&>(*Block->GetSceneGhost()->SceneMobil);
    }

    SCarScene Cars;
    s32 Usage = 0;
    const CMwNodRef<CGameCtnMediaContext> Owner = new CGameCtnMediaContext;
    SMediaBlockContext Context;
    const CGhostRef Ghost = new CGameCtnGhost;
    const CMwNodRef<CGameCtnMediaBlockGhost> Block = new CGameCtnMediaBlockGhost;
};

} // namespace

TEST_F(GhostBlock, ShowsTheCarWhereItWasAtThatTime)
{
    Block->AttachContext(Context);
    Block->Install();
    ASSERT_TRUE(Block->GetSceneGhost());
    auto& car = static_cast<CSceneVehicleCar&>(*Block->GetSceneGhost()->SceneMobil);
    ASSERT_TRUE(car.GetVis());
    // The clip also goes back once. The expected places are z = 30, 20 and 52.5; the last lies
    // halfway between two samples, so it has to be interpolated.
    for (const float time : { 6.f, 5.f, 8.25f }) {
        Block->SwitchOn();
        Block->Apply({ time, 1, 0.01f });
        Cars.Scene->Update(u32(time * 1000), 0.01f);
        EXPECT_NEAR(car.GetLocationPtr()->Transl.z, (time - 3) * 10, 0.01f);
        EXPECT_TRUE(car.GetVis()->IsDisplayed);
    }
    Block->SwitchOff();
    // Time 10 is past the block's end at 9. Whether the car is still shown there depends on
    // `HideWhenInactive`.
    Block->Apply({ 10, 1, 0.01f });
    EXPECT_FALSE(car.GetVis()->IsDisplayed);
    Block->HideWhenInactive = false;
    Block->Apply({ 10, 1, 0.01f });
    EXPECT_TRUE(car.GetVis()->IsDisplayed);
}

// The horn is heard again when the clip goes back, but not when the clip jumps over the moment of the horn.
TEST_F(GhostBlock, PlaysTheHornWhenTheRecordedDriverUsedIt)
{
    // The count rises at 5000 ms of the recording, which the block shows at clip time 8.
    Record(0, [](CSceneVehicleCar& car, u32 ms) { car.GetVis()->PrevState.HornCount = ms < 5000 ? 1 : 2; });
    const CSceneVehicleCar& car = Show();
    const auto countHorns = [&](u32 fromMs, u32 toMs) {
        u32 count = 0;
        for (u32 ms = fromMs; ms <= toMs; ms += 50) {
            Block->Apply({ float(ms) * 0.001f, 1, 0.05f });
            Cars.Scene->Update(ms, 0.05f);
            CSceneSoundSource* const horn = car.GetVis()->GetSounds()->GetSource(CPlugVehicleVisModel::kHorn);
            // Resetting `Play` makes each start of the sound count once, though the loop looks
            // every 50 ms.
            count += horn && std::exchange(horn->GetHmsSource().Play, false);
        }
        return count;
    };
    EXPECT_EQ(countHorns(6000, 8900), 1u);
    EXPECT_EQ(countHorns(5200, 7000), 0u);
    // The range before ended at 7000, where the count was back at 1, so passing 8000 sounds the
    // horn again.
    EXPECT_EQ(countHorns(7050, 8900), 1u);
    EXPECT_EQ(countHorns(5200, 6500), 0u);
    // The clip jumps from 6500 to 8300. The count has risen in between, but its moment was
    // skipped.
    EXPECT_EQ(countHorns(8300, 8900), 0u);
}

// With NoDamage, the windows of the car do not break, and no breaking glass is heard.
TEST_F(GhostBlock, BreaksThePanesUnlessNoDamageIsSet)
{
    Cars.Look->SoundEventGlassSmash = Cars.Look->NewSound();
    // `make` takes the fixture's function before the assignment replaces it, so the new function
    // can call the old one and then adjust the car.
    g_SceneGhostServices.CreateMobil = [make = g_SceneGhostServices.CreateMobil](auto&&... of) {
        const CMwNodRef<CSceneMobil> car = make(of...);
        static_cast<CSceneVehicleCar&>(*car).VisParams.DetailLevel = 1;
        return car;
    };
    // The damage jumps from none to full at clip time 8, which both passes of the loop below
    // cross.
    Record(0, [](CSceneVehicleCar& car, u32 ms) { car.GetVis()->PrevState.DamageLevels.fill(ms < 5000 ? 0.f : 1.f); });
    const CSceneVehicleCar& car = Show();
    for (const bool isSpared : { true, false }) {
        Block->NoDamage = isSpared;
        bool isHeard = false;
        for (u32 ms = 6000; ms <= 8900; ms += 50) {
            Block->Apply({ float(ms) * 0.001f, 1, 0.05f });
            Cars.Scene->Update(ms, 0.05f);
            isHeard |= std::ranges::any_of(Cars.Scene->Sounds, [&](const auto& source) {
                return source->GetSound() == Cars.Look->SoundEventGlassSmash->Sound.Get() &&
                       std::exchange(source->GetHmsSource().Play, false);
            });
        }
        // Exactly one of the two must be true: the sound is heard if and only if the car is not
        // spared.
        EXPECT_NE(isHeard, isSpared);
        EXPECT_NE(car.GetVis()->CurState.BrokenPanes[0], isSpared);
    }
}

TEST_F(GhostBlock, LeavesNoGhostBehind)
{
    Block->AttachContext(Context);
    Block->Install();
    // Attaching again without detaching must replace the first ghost, not add a second.
    Block->AttachContext(Context);
    Block->Install();
    EXPECT_EQ(Owner->GameScene->GetGameMobils().size(), 1u);
    Block->Reattach();
    EXPECT_EQ(Owner->GameScene->GetGameMobils().size(), 1u);
    Block->DetachContext();
    EXPECT_EQ(Owner->GameScene->GetGameMobils().size(), 0u);
    EXPECT_TRUE(CSceneGhosts::Of(*Owner->GameScene).GetGhosts().empty());

    Block->AttachContext(Context);
    Block->Install();
    // This reference keeps the mobil alive, so that it can still be examined after the scene has
    // ended.
    const CMwNodRef<CGameMobil> shown = Block->GetSceneGhost();
    Owner->GameScene = nullptr; // the scene ends while `Block`, a block of a cut scene, still shows its ghost
    EXPECT_FALSE(shown->SceneMobil->IsInScene);
    // Nothing is compared after these calls. They check that the block can be applied and detached
    // once its scene is gone.
    Block->Apply({ 6, 1, 0.01f });
    Block->DetachContext();
}

TEST_F(GhostBlock, UsageOfTheVehicleDependsOnTheContext)
{
    // Attaching the context creates the mobil, and the fixture's `CreateMobil` notes the usage it
    // was asked for.
    const auto usage = [this] {
        Block->AttachContext(Context);
        return Usage;
    };
    EXPECT_EQ(usage(), 4);
    Owner->IsEditing = true;
    EXPECT_EQ(usage(), 8);
    // The settings add up: `IsEditing` is still true here, so shooting a benchmark has to win over
    // editing, and the nickname below over both.
    Owner->IsShooting = Owner->IsBenchmark = true;
    EXPECT_EQ(usage(), 9);
    Ghost->Driver.Nickname = u"*Bench_LocalPlayer*";
    EXPECT_EQ(usage(), 1);
}

// A CGameCtnMediaClipViewer starts a clip of its group when the player's ghost comes to the trigger of this clip.
TEST_F(GhostBlock, StartsTheClipsWhoseTriggersItReaches)
{
    Owner->MapSize = { 32, 32, 32 };
    // Clip time now equals the time since the first sample, so the car is at z = 50 at 5 s and at
    // z = 80 at 8 s.
    Block->StartTime = Block->StartOffset = 0;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*Block);
    clip->LocalPlayerGhostId = 0;
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    SGameCtnMediaClipTrigger& trigger = group->Triggers[group->AddClip(MakeClip(*new CGameCtnMediaBlockTime).Get())];
    // The cell around z = 80, which the car has not reached at 5 s.
    trigger.Coords = { Owner->Grid.WorldToCell({ 0, 0, 80 }, Owner->MapSize) };
    trigger.UpdateBox();

    const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
    viewer->Init(Owner.Get(), clip.Get(), group.Get(), false);
    viewer->Start(1);
    // 0xFFFFFFFF means that no clip has been triggered yet, and 0 is the only clip of the group.
    for (const auto& [time, index] : { std::pair{ 5.f, 0xFFFFFFFFu }, { 8.f, 0u } }) {
        for (u32 i = 0; i < 3; ++i) viewer->Frame(time, 0.01f);
        EXPECT_EQ(viewer->GetLastTriggeredClipIndex(), index) << time;
    }
}
