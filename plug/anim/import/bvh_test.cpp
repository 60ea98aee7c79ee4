/*
 * Runs the Bvh reader on a small text with two joints, first through a fid and then on a table of
 * whole and damaged texts. MakeBvh writes the text and the cases replace parts of it, so the line
 * numbers they expect depend on how its lines are laid out. Each case checks the returned index
 * and the log, and those with a clip check its size and period too.
 */
#include "plug/anim/import/bvh.h"

#include "core/text/format.h"
#include "tests/allocations.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/nearly.h"

// The hips move by a centimetre in each frame. The first frame stands in line 20.
static std::string MakeBvh(u32 frameCount, const char* seconds = "0.0333333")
{
    std::string text = Format("HIERARCHY\r\nROOT Hips\r\n{\r\n\tOFFSET 7 100 0\r\n"
                              "\tCHANNELS 4 Xposition zrotation Xrotation Yrotation\r\n"
                              "\tJOINT Tail\n\t{\n\t\tOFFSET 10 0 0\n\t\tCHANNELS 0\n"
                              "\t\tEnd Site\n\t\t{\n\t\t\tOFFSET 5 0 0\n\t\t}\n\t}\n}\n\n"
                              "MOTION\nFrames: %u\nFrame Time: %s\n",
                              frameCount, seconds);
    for (u32 frame = 0; frame < frameCount; ++frame) text += Format("%u 90 0 90\n", frame);
    return text;
}

TEST(Bvh, BecomesAClipWithItsSkeleton)
{
    CInstallation files;
    files.Disk.Write("app/GameData/Walk.bvh", MakeBvh(100));
    CPlugAnimFile read, file;
    CFastStringInt log;
    ASSERT_EQ(AnimBvhRead(*files->GetDataFolder()->GetFidByPath(u"Walk.bvh"), read, &log), 0u);
    EXPECT_EQ(ToUtf8(log), "");
    ASSERT_TRUE(Load(file, Save(read)));

    const SPlugAnimBakedClip& clip = file.BakedClips[0];
    // At 33 ms a frame, 120 / 33 keeps one frame in 3, so the keys are 99 ms apart and 100 / 3
    // gives 33 of them. The last one, key 32, is frame 96, which puts the hips at 0.96 m.
    EXPECT_EQ(clip.Timing.KeyCount, 33u);
    EXPECT_EQ(clip.Timing.PeriodMs, 99u);
    EXPECT_EQ(file.JointGroups[0].Name.GetText(), "Bvh_Full");
    ASSERT_EQ(clip.GetJointCount(), 2u);
    EXPECT_NEARLY(clip.GetPoses(32)[0].Trans, (GmVec3{ 0.96f, 1, 0 }));
    // The y rotation is listed last and so applied first: it takes the x axis to -z, which the z
    // rotation leaves alone. In the other order the result would be +y.
    EXPECT_NEARLY((GmVec3{ 1, 0, 0 }.RotateByQuat(clip.GetPoses(0)[0].Rot)), (GmVec3{ 0, 0, -1 }));
    EXPECT_NEARLY(file.Skels[0]->LocalJoints[1].Trans, (GmVec3{ 0.1f, 0, 0 }));
    EXPECT_NEARLY(file.Skels[0]->RefGlobalJoints[1].Transl, (GmVec3{ 0, 1, -0.1f }));

    EXPECT_EQ(AnimBvhRead(*files->GetDataFolder()->GetOrCreateFidByPath(u"Gone.bvh"), file, &log), kNoAnimIndex);
    EXPECT_EQ(ToUtf8(log), "Failed to open Bvh fid\r\n");
}

TEST(Bvh, DamagedFileKeepsWholeFramesAndReportsTheLine)
{
    const auto changed = [](const char* what, const std::string& with) {
        std::string text = MakeBvh(9);
        Replace(text, what, with);
        return text;
    };
    std::string deep;
    for (u32 i = 0; i < 2000; ++i) deep += "JOINT A\n{\nOFFSET 0 0 0\nCHANNELS 0\n";
    // A BrokenLine of 0 stands for an empty log, and a FrameCount of 0 for no clip.
    const struct {
        std::string Text;
        u32 FrameCount, PeriodMs, BrokenLine;
    } cases[] = {
        { MakeBvh(1), 1, 99, 0 },
        { MakeBvh(30, "0.008333"), 2, 120, 0 },
        { MakeBvh(3, "0.5"), 3, 500, 0 },
        { changed("Frames: 9", "Frames: 90"), 3, 99, 29 },
        { changed("7 90 0", "7 90 x"), 2, 99, 27 },
        { changed("0 90 0", "0 1e99 0"), 0, 0, 20 },
        { MakeBvh(9, "0"), 0, 0, 19 },
        { changed("Frames: 9", "Frames: 4000000000"), 0, 0, 19 },
        { changed("CHANNELS 4", "CHANNELS 7 Xposition Yposition Zposition"), 0, 0, 5 },
        { changed("zrotation", "Wrotation"), 0, 0, 5 },
        { changed("}\n\n", "\n\n"), 0, 0, 17 },
        { changed("\tJOINT", deep), 0, 0, 3998 },
        { "", 0, 0, 1 },
    };
    for (const auto& [text, frameCount, periodMs, brokenLine] : cases) {
        SCOPED_TRACE(text.substr(0, 400));
        CPlugAnimFile file;
        CFastStringInt log;
        const CAllocations allocations;
        EXPECT_EQ(AnimBvhRead(text, file, &log), frameCount ? 0 : kNoAnimIndex);
        // A text that announces 4000000000 frames must fail before memory is taken for them.
        EXPECT_LT(allocations.GetRequestedBytes(), 1u << 20);
        EXPECT_EQ(ToUtf8(log), brokenLine ? Format("Failed to read Bvh file (line %u)\r\n", brokenLine) : "");
        if (file.BakedClips.empty()) continue;
        EXPECT_EQ(file.BakedClips[0].Frames.size(), 2 * frameCount);
        EXPECT_EQ(file.BakedClips[0].Timing.PeriodMs, periodMs);
    }
}
