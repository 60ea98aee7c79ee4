/*
 * Checks how a time turns into a pair of frames and a blend factor, with and without looping, and
 * how a baked clip mixes those frames into poses and root values without allocating.
 */
#include "plug/anim/anim_file.h"
#include "tests/allocations.h"
#include "tests/nearly.h"

TEST(AnimTiming, FindsTheFramesAroundATime)
{
    const SPlugAnimTiming loop{ 4, 40, true }, once{ 4, 40, false };
    // 150 / 40 = 3.75, so frame 3 blends by 0.75 into the next one, which is frame 0 in a loop and
    // frame 3 again otherwise.
    EXPECT_EQ(loop.GetFramePosMs(150), (SPlugAnimFramePos{ 3, 0, 0.75f }));
    EXPECT_EQ(once.GetFramePosMs(150), (SPlugAnimFramePos{ 3, 3, 0.75f }));
    EXPECT_EQ(loop.GetFramePosMs(210), (SPlugAnimFramePos{ 1, 2, 0.25f }));
    EXPECT_NEAR(once.GetFramePos(0.0405f).Blend, 0.5f / 40, 1e-6);
    EXPECT_FALSE(once.IsFinished(159));
    EXPECT_TRUE(once.IsFinished(160));
    for (const float none : { -1.f, NAN, INFINITY }) EXPECT_EQ(loop.GetFramePos(none), (SPlugAnimFramePos{ 0, 1, 0 }));
    for (const SPlugAnimTiming& still : { SPlugAnimTiming{ 1, 40 }, { 0, 40 }, { 4, 0 } })
        EXPECT_EQ(still.GetFramePosMs(70), SPlugAnimFramePos());
}

// Three joints in four frames. Each joint stands at x = frame, y = joint. All joints are turned alike, but in frame 2
// their quaternions have the opposite sign.
TEST(BakedClip, BlendsFramesWithoutAllocating)
{
    const GmQuat turn{ 0.6f, 0.8f, 0, 0 }, sameTurn{ -0.6f, -0.8f, 0, 0 };
    SPlugAnimBakedClip clip;
    clip.Timing = { 4, 40, true };
    for (const float frame : { 0, 1, 2, 3 }) {
        for (const float joint : { 0, 1, 2 })
            clip.Frames.push_back({ frame == 2 ? sameTurn : turn, { frame, joint, 0 } });
        clip.RootRecords.push_back({ 0, 0, frame, 2 * frame });
    }
    GmTransQuat all[3], some[2], last[2];
    const u16 placesInGroup[] = { 2, 0 };
    u32 blendedPoseCount = 0;
    const CAllocations allocations;
    // 60 ms lie half-way between frames 1 and 2, whose quaternions have opposite signs. Adding
    // them as they are would cancel the rotation out.
    clip.SampleMs(60, all, &blendedPoseCount);
    // 0.15 s is 3.75 frames, so x goes from 3 back towards 0: 3 * 0.25 = 0.75.
    const GmVec4 root = clip.SampleJointsAndRoot(0.15f, placesInGroup, some, &blendedPoseCount),
                 lastRoot = clip.GetFrame(99, placesInGroup, last);
    SPlugAnimBakedClip().Sample(1, all, &blendedPoseCount);
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);

    EXPECT_NEARLY(all[1], (GmTransQuat{ turn, { 1.5f, 1, 0 } }));
    EXPECT_NEARLY(some[0].Trans, (GmVec3{ 0.75f, 2, 0 }));
    EXPECT_NEARLY(root, (GmVec4{ 0, 0, 0.75f, 1.5f }));
    EXPECT_EQ(last[0].Trans, (GmVec3{ 3, 2, 0 }));
    EXPECT_EQ(lastRoot.w, 6);
    // 3 joints from the first call and 2 from the second; the empty clip adds nothing.
    EXPECT_EQ(blendedPoseCount, 5u);
}
