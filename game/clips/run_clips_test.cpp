/*
 * Checks how recorded runs and the clips of a map are combined into one clip. The tests build
 * runs, groups and trigger hits by hand, without a map or a race, and pass them to
 * CreateClipFromGhosts or CreateClipFromReplay. Then they look at the times, the order and the
 * ghost numbers of the resulting blocks. CTestSubtitle serves as a simple block whose place in
 * time and size in memory the tests can choose.
 */
#include "game/clips/run_clips.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/shoot.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/replay_clip.h"
#include "game/replays/race_ghost.h"
#include "system/archive_nod.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

namespace {

// A block that, like some kinds of blocks, can be moved in time only by MoveTo, not by ShiftBy.
class CTestSubtitle : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CTestSubtitle, CGameCtnMediaBlock)

    void ShiftBy(float) override {}

    // Only adds weight: it is saved with the block, so it counts towards the size of a copy.
    std::vector<u8> Picture;
};

SMediaRun MakeRun(float start, float duration)
{
    SMediaRun run{ .PlayerName = u"Ann", .StartInRace = start, .Duration = duration };
    run.Ghost.SetNod(new CMwNod); // any object will do, because clips only hold it
    return run;
}

} // namespace

// Clips are copied by saving and loading them. Therefore the class needs a factory, and a member
// that is in none of the chunks would be lost in the copy.
MW_CLASS_TABLE(CTestSubtitle) = {
    .ClassId = 0x01FF6000,
    .Factory = MwNew<CTestSubtitle>,
    .Chunks = { { 0x000, kSaved, STORES(it.StartTime, it.EndTime) },
                { 0x001, kSaved, RUNS(archive.DoArray(&it.Picture)) } },
};

TEST(RunClips, ShowEachRunOnATrack)
{
    // The second run has no duration, so it gets no track.
    const SMediaRun runs[] = { MakeRun(1, 10), MakeRun(0, 0), MakeRun(2, 20) };
    EXPECT_FALSE(CreateGhostTrack(runs[1]));
    // The race starts at 5, the run 2 seconds later, and it lasts 20 seconds: 5 + 2 + 20 = 27.
    EXPECT_EQ(CreateGhostTrack(runs[2], 5)->GetEnd(), 27);
    EXPECT_FALSE(CreateClipFromGhosts({}, {}));

    const CMwNodRef<CGameCtnMediaClip> clip =
        CreateClipFromGhosts(runs, { .WithCamera = true, .WithTimeControl = true });
    // One track for the time, one for the camera and one for each of the two runs with a duration.
    ASSERT_EQ(clip->Tracks.size(), 4u);
    EXPECT_EQ(clip->LocalPlayerGhostId, 0u);
    constexpr u32 kKinds[] = { ClassIdOf<CGameCtnMediaBlockTime>, ClassIdOf<CGameCtnMediaBlockCameraGame>,
                               ClassIdOf<CGameCtnMediaBlockGhost>, ClassIdOf<CGameCtnMediaBlockGhost> };
    constexpr float kEnds[] = { 22, 22, 11, 22 }; // the clip lasts until the last run has ended
    for (u32 i = 0; i < 4; ++i) {
        ASSERT_EQ(clip->Tracks[i]->Blocks.size(), 1u);
        EXPECT_TRUE(clip->Tracks[i]->Blocks[0]->IsKindOf(kKinds[i]));
        EXPECT_EQ(clip->Tracks[i]->GetEnd(), kEnds[i]);
    }
    EXPECT_EQ(clip->Tracks[2]->Name, u"Ghost:Ann");
    EXPECT_EQ(clip->Tracks[2]->Blocks[0]->GetStart(), 1);
}

TEST(RunClips, ShowTheClipsThatTheRunTriggered)
{
    // One clip shows a text from second 1 to 3. The other one raises the speed during the same time, and keeps the
    // speed that is reached then.
    const CMwNodRef<CTestSubtitle> text = new CTestSubtitle;
    text->StartTime = 1, text->EndTime = 3;
    const CMwNodRef<CGameCtnMediaBlockTimeSpeed> curve = new CGameCtnMediaBlockTimeSpeed;
    curve->Keys.Keys = { { 1, 1 }, { 3, 3 } };
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    group->AddClip(MakeClip(*text).Get());
    group->AddClip(MakeClip(*curve).Get());
    group->Clips[1]->Tracks[0]->IsKeepPlaying = true;

    SMediaReplay replay{ .Duration = 60, .Runs = { MakeRun(0, 60) }, .LocalRun = 0, .Group = group.Get() };
    // Each hit is a time and the index of a clip. The last one comes after the end of the replay
    // at 60, so it must add nothing.
    replay.Hits = { { 30, 0 }, { 40, 1 }, { 50, 0 }, { 61, 1 } };
    const CMwNodRef<CGameCtnMediaClip> clip = CreateClipFromReplay(replay, { .WithCamera = true });
    std::vector<std::pair<float, float>> texts;
    for (const CGameCtnMediaBlock* block : clip->CollectBlocksOfKind(0x01FF6000))
        texts.emplace_back(block->GetStart(), block->GetEnd());
    // The text begins one second after its clip, so the hits at 30 and 50 put it at 31 and 51. As
    // ShiftBy does nothing in this class, these times also show that the copies are moved with
    // MoveTo.
    EXPECT_EQ(texts, (std::vector<std::pair<float, float>>{ { 31, 33 }, { 51, 53 } }));
    const auto curves = clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockTimeSpeed>);
    ASSERT_EQ(curves.size(), 1u);
    // The keys end at 43, but the track keeps playing, so its block is extended to the hit at 50.
    EXPECT_EQ(curves[0]->GetEnd(), 50) << "until the next trigger";
    // The hit at 40 moves the keys to 41 and 43, with the speeds 1 and 3. Second 42 lies halfway
    // between them.
    EXPECT_EQ(static_cast<CGameCtnMediaBlockTimeSpeed*>(curves[0])->GetKeyAt(42).Speed, 2);
    // The extension is already part of the blocks, so the finished clip no longer needs the flag.
    EXPECT_FALSE(clip->HasKeepPlayingTrack());
    EXPECT_EQ(text->StartTime, 1) << "the map keeps its clips";
}

// A clip of the map has a camera that follows a ghost of the clip's author, the driver and another player in turn. In
// the clip of a replay, the camera still follows the same ghosts.
TEST(RunClips, CamerasKeepFollowingTheSameGhosts)
{
    const auto newGhost = [](u32 seconds) {
        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        // There is one sample per 1000 ms, so the number of samples is the length of the run in
        // seconds.
        ghost->EditSamples().Period = 1000;
        for (u32 i = 0; i < seconds; ++i) ghost->EditSamples().Add(std::vector<u8>(40));
        return ghost;
    };
    const auto newTrack = [](CGameCtnMediaBlock& block) {
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        track->InsertBlock(0, block);
        return track;
    };
    const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
    const CMwNodRef<CGameCtnMediaBlockGhost> author = new CGameCtnMediaBlockGhost;
    author->GhostModel = newGhost(5).Get();
    author->EndTime = 5;
    const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
    camera->Keys.Keys.resize(4);
    // Key i is at second i and follows number i. In the clip of the map, 0 is the local player, 1
    // the author's ghost, 2 the run that the replay follows, and 3 the remaining run.
    for (s32 i = 0; i < 4; ++i) camera->Keys.Keys[u32(i)].Time = float(i), camera->Keys.Keys[u32(i)].Anchor = i;
    for (CGameCtnMediaBlock* const block :
         { static_cast<CGameCtnMediaBlock*>(author.Get()), static_cast<CGameCtnMediaBlock*>(camera.Get()),
           static_cast<CGameCtnMediaBlock*>(new CGameCtnMediaBlockShoot) })
        film->AddTrack(newTrack(*block).Get());
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    group->AddClip(film.Get());

    const CMwNodRef<CGameCtnGhost> other = newGhost(20), driver = newGhost(20);
    // The driver is deliberately the second run. If it were the first, a mix-up of the order of
    // the runs and the order in the film would go unnoticed.
    const SMediaReplay replay{ .Duration = 20,
                               .Runs = { MakeMediaRun(*other), MakeMediaRun(*driver) },
                               .LocalRun = 1,
                               .Group = group.Get(),
                               .Hits = { { 10, 0 } } };
    const CMwNodRef<CGameCtnMediaClip> made = CreateClipFromReplay(replay, { .WithCamera = true });
    // Sends the clip through a file, so that the checks below also cover what is saved. The two
    // ghosts are passed along to be shared instead of copied, which lets the next check compare
    // the objects themselves.
    const auto clip = CloneNodViaArchive(*made, std::array<CMwNod*, 2>{ other.Get(), driver.Get() });
    EXPECT_EQ(clip->LocalPlayerGhostId, 2u);
    // The author's ghost is in the clip, too, but it is missing here because it is marked as
    // coming from a clip of the map.
    EXPECT_EQ(clip->GetGhosts(), (std::vector{ other, driver }));
    EXPECT_TRUE(clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockShoot>).empty());
    const auto cameras = clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCameraCustom>);
    ASSERT_EQ(cameras.size(), 1u);
    std::vector<s32> anchors;
    for (const auto& key : static_cast<CGameCtnMediaBlockCameraCustom*>(cameras[0])->Keys.Keys)
        anchors.push_back(key.Anchor);
    // The clip shows two runs before the film is added, so the author's ghost moves from 1 to 2 +
    // 1 = 3. The driver is the second run and gets 2, the other player gets 1, and 0 stays the
    // local player.
    EXPECT_EQ(anchors, (std::vector{ 0, 3, 2, 1 }));

    // `replay` points to this group, so the change applies to the next clip without a new
    // SMediaReplay.
    group->ExcludedClipIndex = 0; // clip 0 plays all the time
    const CMwNodRef<CGameCtnMediaClip> whole = CreateClipFromReplay(replay, {});
    EXPECT_EQ(whole->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockCameraCustom>)[0]->GetStart(), 0);

    // The replay's own ghosts now begin five seconds into their runs. A ghost that is added must do the same.
    for (CGameCtnMediaBlockGhost* const ghost : clip->CollectGhostBlocks())
        if (!ghost->IsFromMapClip) ghost->StartOffset = 5, ghost->EndTime = 15;
    const CMwNodRef<CGameCtnGhost> friends[] = { newGhost(12) };
    clip->AddGhosts(friends);
    const CGameCtnMediaBlockGhost& added = *clip->CollectGhostBlocks().back();
    EXPECT_EQ(added.StartTime, 0);
    EXPECT_EQ(added.StartOffset, 5);
    // The added run lasts 12 seconds and begins 5 seconds into it, which leaves 7.
    EXPECT_NEAR(added.EndTime, 7, 0.001f);
}

TEST(RunClips, LeaveOutClipsThatExceedTheMemoryLimit)
{
    const CMwNodRef<CTestSubtitle> text = new CTestSubtitle;
    text->EndTime = 1;
    // One copy takes a little more than 4 MiB, so about 15 of them fit into the limit of 64 MiB.
    text->Picture.resize(4 << 20);
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (u32 i = 0; i < 2; ++i) group->AddClip(MakeClip(*text).Get());

    SMediaReplay replay{ .Duration = 1000, .Group = group.Get() };
    // The hits alternate between two clips, because successive hits of the same clip are merged
    // into one. With a single clip, just one copy would be made and the limit would not be
    // reached.
    for (u32 i = 0; i < 60; ++i) replay.Hits.push_back({ float(i), i % 2 });
    // Has to exist before the clip is made, otherwise it would miss the message.
    const CLogCapture log;
    const size_t count = CreateClipFromReplay(replay, {})->Tracks.size();
    // The replay has no runs, so the tracks are those of the copied clips. The bounds are wide, so
    // that the test does not depend on the exact size of a saved block.
    EXPECT_GT(count, 5u);
    EXPECT_LT(count, 30u);
    EXPECT_NE(log.Text.find("left out"), std::string::npos);
}
