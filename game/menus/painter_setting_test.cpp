/*
 * Checks the painter settings from outside: through saved bytes, and through member paths as a
 * tool would write them. The path tests matter because SetRange and AddScene are private and are
 * reached only through the class table. Expected values follow the limits in SetRange, so a change
 * there needs new cases here.
 */
#include "game/menus/painter_setting.h"

#include "core/members/member_path.h"
#include "core/ref_buffer.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(PainterSetting, StoresItsRanges)
{
    const CMwNodRef<CGameCtnPainterSetting> setting = new CGameCtnPainterSetting;
    const std::string ranges = "0A D7 23 3C 00 00 80 3F  8F C2 F5 3C 00 00 80 3F  CD CC CC 3D 00 00 80 3F "
                               "0A D7 23 3C CD CC CC 3E  8F C2 75 3D 00 00 80 3F ";
    // Searches for the chunk anywhere in the saved data, so changes to other chunks do not disturb
    // this test. A new setting lists no scenes, hence the empty list before the ranges.
    EXPECT_NE(ToHex(Save(*setting)).find(ToHex(Hex("06 80 04 03  00 00 00 00 " + ranges))), std::string::npos);

    // Older files hold the materials, bitmaps, scenes and ranges together in one chunk.
    const std::string none = "FF FF FF FF ", half = "00 00 00 3F ";
    std::string halves;
    // Five ranges of two floats each take ten values.
    for (int i = 0; i < 10; ++i) halves += half;
    ASSERT_TRUE(Load(*setting, "00 80 04 03 " + none + none + none + none + "01 00 00 00 " + none + halves +
                                   "04 80 04 03 01 00 00 00 00 00 80 3E  01 DE CA FA"));
    // This is the last range in the chunk, so it is right only if everything before it was read
    // with the right length. The ends are equal because loading keeps the stored values; SetRange
    // would have made the lower one 0.495.
    EXPECT_EQ(setting->MinMaxScaleBrushText, (GmVec2{ 0.5f, 0.5f }));
    EXPECT_EQ(setting->ScenesFids.size(), 1u);
    EXPECT_EQ(setting->CameraBottomIn_m1p1, 0.25f);
}

TEST(PainterSetting, KeepsTheMinimumScaleBelowTheMaximum)
{
    const CMwNodRef<CGameCtnPainterSetting> setting = new CGameCtnPainterSetting;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*setting, "MinMaxScaleBrush"), 0);
    // In order: both ends out of bounds, equal ends, both ends too large, and ends in reverse
    // order.
    const struct {
        GmVec2 Written, Kept;
    } cases[] = {
        { { 0, 20 }, { 0.001f, 10 } },
        { { 0.5f, 0.5f }, { 0.495f, 0.5f } },
        { { 50, 100 }, { 9.9f, 10 } },
        { { 1, 0 }, { 0.001f, 0.00101f } },
    };
    for (const auto& [written, kept] : cases) {
        ASSERT_EQ(setting->ParamSetByPath(path, &written), kParamDone);
        EXPECT_FLOAT_EQ(setting->MinMaxScaleBrush.x, kept.x);
        EXPECT_FLOAT_EQ(setting->MinMaxScaleBrush.y, kept.y);
    }
}

TEST(PainterSetting, ListsEachSceneFileOnce)
{
    const CInstallation files;
    const CMwNodRef<CMwNod> garage = new CMwRefBuffer;
    // Saving gives the node its Fid, without which AddScene would ignore it.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Garage.Scene.kvz", *garage, files->GetDataFolder()));
    const CMwNodRef<CGameCtnPainterSetting> setting = new CGameCtnPainterSetting;
    SMwMemberPath scenes;
    ASSERT_EQ(scenes.SetFromText(*setting, "ScenesFids"), 0);
    // The second garage tests the duplicate check. The setting was never saved, so it has no file
    // and must be left out.
    for (CMwNod* const scene : { garage.Get(), garage.Get(), static_cast<CMwNod*>(setting.Get()) })
        setting->ParamAddByPath(scenes, scene);
    ASSERT_EQ(setting->ScenesFids.size(), 1u);
    EXPECT_EQ(setting->FindSceneFid(u"garage"), garage->Fid);
    EXPECT_FALSE(setting->FindSceneFid(u"Gara"));
}
