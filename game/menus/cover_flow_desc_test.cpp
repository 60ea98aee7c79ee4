/*
 * Checks that the layouts of the scene survive saving and loading, and that chunks of older
 * versions still load. Save writes the present format itself, while the older ones are put
 * together as hex text: chunk id, version, values and kFileEnd. The reals in these texts rise by
 * one, so an expected value often tells its position in the file.
 */
#include "game/menus/cover_flow_desc.h"

#include "game/menus/drovalink3d_style.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Gives the bytes of `count` floats as hex text, starting at `first`: RealsFrom(2, 50) holds 50
// and 51. The space at the end lets texts be joined directly.
std::string RealsFrom(u32 count, u32 first = 1)
{
    std::vector<float> reals;
    for (u32 i = 0; i < count; ++i) reals.push_back(float(first + i));
    return ToHex({ reinterpret_cast<const u8*>(reals.data()), reals.size() * sizeof(float) }) + ' ';
}

std::string Repeat(const std::string& text, u32 count)
{
    std::string all;
    while (count--) all += text;
    return all;
}

const std::string kFileEnd = "01 DE CA FA", kNoNod = "FF FF FF FF ", kNumberOne = "01 00 00 00 ";

} // namespace

TEST(CoverFlow, SavesTheLayoutsOfAllArrangements)
{
    const CMwNodRef<CGameCoverFlowDesc> desc = new CGameCoverFlowDesc;
    EXPECT_EQ(Save(*desc).size(), 788u);
    EXPECT_EQ(CGameCoverFlowDesc::ClassInfo.Members.size(), 102u);
    EXPECT_EQ(desc->ClassInfo.FindMember("FreeSound_TransitionZoomOut")->Id(), 0x0316F065u);
    // The values differ between arrangements, so layouts that were mixed up while reading would
    // show.
    for (u32 i = 0; i < CGameCoverFlowDesc::ArrangementCount; ++i) {
        desc->Layouts[i].SpeedFocus = float(i);
        desc->Layouts[i].TransitionDuration2 = i;
    }
    const CMwNodRef<CGameCoverFlowDesc> read = new CGameCoverFlowDesc;
    ASSERT_TRUE(Load(*read, ToHex(Save(*desc))));
    EXPECT_EQ(ToHex(Save(*read)), ToHex(Save(*desc)));
    for (u32 i = 0; i < CGameCoverFlowDesc::ArrangementCount; ++i) EXPECT_EQ(read->Layouts[i].SpeedFocus, float(i));
    EXPECT_EQ(Member<float>(*read, "FreeSpeedFocus"), 5);
}

TEST(CoverFlow, ReadsMoodsOfOlderFiles)
{
    const u32 realCounts[] = { 1, 21, 23, 29 };
    for (u32 version = 0; version <= 4; ++version) {
        SCOPED_TRACE(version);
        const CMwNodRef<CGameCoverFlowDesc> desc = new CGameCoverFlowDesc;
        const CMwNodRef<CGameDrovalink3dStyle> style = desc->Style;
        style->Mood = new CGameDrovalink3dMood;
        // This reference keeps the old mood alive. Its address cannot be used again, so comparing
        // pointers below proves that a new mood was made.
        const CMwNodRef<CGameDrovalink3dMood> former = style->Mood;
        former->LDir0.Intens = 7;
        // Version 4 holds a whole saved mood, so realCounts needs no fifth entry. In versions 1 to
        // 3 the seventh real is 7, and the single real of version 0 is 7 itself.
        const std::string mood =
            version == 4 ? ToHex(Save(*former)) + ' ' : RealsFrom(realCounts[version], version == 0 ? 7 : 1);
        ASSERT_TRUE(Load(*desc, "00 F0 16 03  0" + std::to_string(version) + " 00 00 00 " + kNoNod + kNoNod +
                                    "00 00 00 00 " + "00 00 00 3F " + mood + kFileEnd));
        EXPECT_EQ(desc->TimeRemapped, 0.5f);
        EXPECT_EQ(desc->Style, style);
        ASSERT_TRUE(style->Mood && style->Mood != former);
        EXPECT_EQ(style->Mood->LDir0.Intens, 7) << "the seventh value";
    }
}

TEST(CoverFlow, ReadsLayoutsOfOlderFiles)
{
    const CMwNodRef<CGameCoverFlowDesc> desc = new CGameCoverFlowDesc;
    const auto layouts = [](const std::string& version, std::initializer_list<const char*> indices) {
        std::string file = "01 F0 16 03  " + version + " 00 00 00 ";
        for (const char* index : indices) file += index + RealsFrom(12) + Repeat(kNumberOne, 3);
        return file;
    };
    ASSERT_TRUE(
        Load(*desc, layouts("03", { "05 00 00 00 ", "03 00 00 00 ", "01 00 00 00 " }) + RealsFrom(2, 50) + kFileEnd));
    EXPECT_EQ(desc->Layouts[5].ZoomDistance, 12);
    // The blocks of arrangements 5 and 3 hold the same values, so the difference between these two
    // flags cannot come from them.
    EXPECT_FALSE(desc->Layouts[5].AutoSnapFocus);
    EXPECT_TRUE(desc->Layouts[3].AutoSnapFocus);
    EXPECT_EQ(desc->SpeedZ, 51);
    ASSERT_TRUE(Load(*desc, layouts("01", { "", "", "" }) + kFileEnd));
    EXPECT_EQ(desc->Layouts[2].StepX, 2);
    // Index 6 equals ArrangementCount, one past the last layout, so loading has to fail.
    EXPECT_FALSE(Load(*desc, layouts("02", { "05 00 00 00 ", "06 00 00 00 ", "01 00 00 00 " }) + kFileEnd));

    ASSERT_TRUE(Load(*desc, "02 F0 16 03  03 00 00 00 " + RealsFrom(4) + "00 00 00 00 " + kFileEnd));
    EXPECT_EQ(desc->TransitionRotateAngleDegNext, 0);
    ASSERT_TRUE(Load(*desc, "02 F0 16 03  01 00 00 00 " + RealsFrom(2) + kNumberOne + RealsFrom(10) + kNumberOne +
                                RealsFrom(2) + Repeat(kNumberOne, 3) + kFileEnd));
    EXPECT_EQ(desc->Layouts[0].BumpY, 2);
    // Seven is one more than the arrays of six can take, and both chunks have to refuse it.
    for (const char* chunk : { "02 F0 16 03  01 00 00 00 ", "03 F0 16 03  01 00 00 00 " }) {
        const std::string speeds = chunk[1] == '2' ? RealsFrom(2) : "";
        EXPECT_FALSE(Load(*desc, chunk + speeds + "07 00 00 00 " + Repeat(RealsFrom(17), 7) + kFileEnd));
    }
}
