/*
 * Checks joining, linking and removing the phases of a spot on a small animation file. The fixture
 * gives each phase its own length and key values, so that a result shows which phase it came from.
 */
#include "game/asset_editors/animation/spots/spots.h"

#include "tests/edited_clip.h"

#include <gtest/gtest.h>

namespace {

using Layer = SPlugAnimEditionClip::ELayer;
constexpr Layer kLayers[] = { Layer::JointLayer, Layer::EffectorLayer, Layer::RootMotionLayer, Layer::CameraLayer,
                              Layer::AuxLayer };

// A spot whose phases last 1, 2 and 3 seconds, with a key in every layer after half a second.
struct SSpot : SEditedClip {
    SSpot()
    {
        Spot = File->AddPhasedClip("Lean");
        // The phase number serves as the value of the keys: a 1 read from the joined clip can only
        // come from the second phase.
        for (const u32 phase : { 0, 1, 2 }) {
            SPlugAnimEditionClip& clip = Phase(phase);
            clip.Duration = float(phase + 1);
            clip.AddPoseKeys(*Skel, Layer::JointLayer, 0.5f, MakePose(phase));
            clip.AddChannelKey(Layer::EffectorLayer, 2, 0.5f, { {}, { float(phase), 0, 0 } });
            clip.AddRootMotionKey(0.5f, { {}, { float(phase), 0, 0 } });
            clip.AddCameraKey(0.5f, {}, { float(phase), 0 });
            clip.AddAuxKey(0.5f, { {}, { float(phase), 0, 0 } });
        }
    }
    SPlugAnimEditionClip& Phase(u32 phase) { return *FindPhaseClip(*File, Spot, phase); }

    u32 Spot = 0;
};

} // namespace

TEST(AnimSpots, ThreePhasesCanBeJoinedIntoOneClip)
{
    SSpot stage;
    ConcatPhases(*stage.File, stage.Spot);
    SPlugAnimEditionClip& whole = stage.Phase(0);
    // The lengths add up to 1 + 2 + 3. The keys at 0.5 move by the lengths before them, to 0.5, 1
    // + 0.5 and 3 + 0.5.
    EXPECT_EQ(whole.Duration, 6);
    for (const Layer layer : kLayers)
        EXPECT_EQ(whole.GetKeyTimes(layer, layer == Layer::EffectorLayer ? 2 : 0), (std::vector{ 0.5f, 1.5f, 3.5f }))
            << layer;
    SPlugAnimPose pose;
    whole.EvalPose(*stage.Skel, 3.5f, &pose);
    EXPECT_LT(Length(pose.Globals[3].Trans - stage.MakePose(2).Globals[3].Trans), 1e-4f);
    GmVec2 ranges;
    whole.EvalCameraTrack(1.5f, &ranges);
    EXPECT_EQ(ranges.x, 1);

    EXPECT_TRUE(IsSingleClip(stage.File->PhasedClips[stage.Spot]));
    for (const u32 phase : { 1, 2 }) {
        EXPECT_EQ(stage.Phase(phase).Duration, 1);
        for (const Layer layer : kLayers) EXPECT_TRUE(stage.Phase(phase).GetKeyTimes(layer, 0).empty());
    }
}

TEST(AnimSpots, PhasesBeginWithTheLastPoseOfTheOneBefore)
{
    SSpot stage;
    const CMwNodRef<CPlugAnimFile> character = new CPlugAnimFile;
    AddRestClip(*character, "IDLE", 2, true).Frames[3].Rot = GmQuat().SetFromEuler(0.3f, 0, 0);
    const auto getTurn = [&](u32 phase, float time) {
        SPlugAnimPose pose;
        stage.Phase(phase).EvalPose(*stage.Skel, time, &pose);
        return pose.Locals[3].Rot;
    };
    // Goes upwards, so that each phase copies from one that already has its own new keys.
    for (const u32 phase : { 0, 1, 2 }) CopyEndPoseOfFormerPhase(*stage.File, stage.Spot, phase, character.Get());
    const GmQuat idle = character->BakedClips[0].Frames[3].Rot;
    EXPECT_TRUE(getTurn(0, 0).IsNearlyEqual(idle));
    EXPECT_TRUE(getTurn(1, 0).IsNearlyEqual(getTurn(0, 1)));
    EXPECT_TRUE(getTurn(2, 0).IsNearlyEqual(getTurn(1, 2)));
    // The last phase lasts 3 seconds, so this is its end.
    EXPECT_TRUE(getTurn(2, 3).IsNearlyEqual(idle));
}

TEST(AnimSpots, RemovingASpotRemovesItsClips)
{
    SSpot stage;
    stage.File->AddPhasedClip("Sit");
    RemoveSpot(*stage.File, stage.Spot);
    ASSERT_EQ(stage.File->PhasedClips.size(), 1u);
    // The file had one clip of its own and three for each of two spots; 7 - 3 leaves 4.
    EXPECT_EQ(stage.File->Clips.size(), 4u) << "the clip of no spot, and those of the other";
    // The other spot has moved from index 1 to 0.
    EXPECT_TRUE(FindPhaseClip(*stage.File, 0, 2));
    EXPECT_EQ(stage.File->FindClip(CMwId("Lean_In")), kNoAnimIndex);
}
