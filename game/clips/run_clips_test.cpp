#include "game/clips/run_clips.h"

#include "core/chunk_rows.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"

#include <gtest/gtest.h>

namespace {

// Has a text from one time to another, and only moves by MoveTo.
class CTestSubtitle : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CTestSubtitle, CGameCtnMediaBlock)

    void ShiftBy(float) override {}
};

SMediaRun MakeRun(float start, float duration)
{
    SMediaRun run{ .PlayerName = u"Ann", .Start = start, .Duration = duration };
    run.Ghost.SetNod(new CMwNod); // clips only hold it
    return run;
}

} // namespace

MW_CLASS_TABLE(CTestSubtitle) = {
    .ClassId = 0x01FF6000,
    .Factory = MwNew<CTestSubtitle>,
    .Chunks = { { 0x000, kSaved, STORES(it.StartTime, it.EndTime) } },
};

TEST(RunClips, ShowEachRunOnATrack)
{
    const SMediaRun runs[] = { MakeRun(1, 10), MakeRun(0, 0), MakeRun(2, 20) };
    EXPECT_FALSE(CreateGhostTrack(runs[1]));
    EXPECT_EQ(CreateGhostTrack(runs[2], 5)->GetEnd(), 27);
    EXPECT_FALSE(CreateClipFromGhosts({}, {}));

    const CMwNodRef<CGameCtnMediaClip> clip = CreateClipFromGhosts(runs, { .WithCamera = true, .WithTime = true });
    ASSERT_EQ(clip->Tracks.size(), 4u);
    EXPECT_EQ(clip->LocalPlayerGhostId, 0u);
    constexpr u32 kKinds[] = { ClassIdOf<CGameCtnMediaBlockTime>, ClassIdOf<CGameCtnMediaBlockCameraGame>,
                               ClassIdOf<CGameCtnMediaBlockGhost>, ClassIdOf<CGameCtnMediaBlockGhost> };
    for (u32 i = 0; i < 4; ++i) {
        ASSERT_EQ(clip->Tracks[i]->Blocks.size(), 1u);
        EXPECT_TRUE(clip->Tracks[i]->Blocks[0]->IsKindOf(kKinds[i]));
        EXPECT_EQ(clip->Tracks[i]->GetEnd(), 10);
    }
    EXPECT_EQ(clip->Tracks[2]->Name, u"Ghost:Ann");
    EXPECT_EQ(clip->Tracks[2]->Blocks[0]->GetStart(), 1);
}

TEST(RunClips, ShowWhatTheRunTriggered)
{
    // A text and a curve, from second 1 to 3 of their clip; then one that goes on.
    const CMwNodRef<CTestSubtitle> text = new CTestSubtitle;
    text->StartTime = 1, text->EndTime = 3;
    const CMwNodRef<CGameCtnMediaBlockTimeSpeed> curve = new CGameCtnMediaBlockTimeSpeed;
    curve->Keys.Keys = { { 1, 1 }, { 3, 3 } };
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (CGameCtnMediaBlock* block : { (CGameCtnMediaBlock*)text.Get(), (CGameCtnMediaBlock*)curve.Get() }) {
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        track->InsertBlock(0, *block);
        const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
        clip->AddTrack(track.Get());
        group->AddClip(clip.Get());
    }
    group->Clips[1]->Tracks[0]->IsKeepPlaying = true;

    SMediaReplay replay{ .Duration = 60, .Runs = { MakeRun(0, 60) }, .LocalRun = 0, .Group = group.Get() };
    replay.Hits = { { 30, 0 }, { 40, 1 }, { 50, 0 }, { 61, 1 } };
    const CMwNodRef<CGameCtnMediaClip> clip = CreateClipFromReplay(replay, { .WithCamera = true });
    std::vector<std::pair<float, float>> texts;
    for (const CGameCtnMediaBlock* block : clip->CollectBlocksOfKind(0x01FF6000))
        texts.emplace_back(block->GetStart(), block->GetEnd());
    EXPECT_EQ(texts, (std::vector<std::pair<float, float>>{ { 31, 33 }, { 51, 53 } }));
    const auto curves = clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockTimeSpeed>);
    ASSERT_EQ(curves.size(), 1u);
    EXPECT_EQ(curves[0]->GetEnd(), 50) << "until the next trigger";
    EXPECT_EQ(static_cast<CGameCtnMediaBlockTimeSpeed*>(curves[0])->GetKeyAt(42).Speed, 2);
    EXPECT_FALSE(clip->HasKeepPlayingTrack());
    EXPECT_EQ(text->StartTime, 1) << "the map keeps its clips";
}
