/*
 * Checks the wind factor at chosen points, the drift and fade of patches, the lifetimes as text,
 * and the loading of an old chunk. The cells are filled in by hand, and UpdateCells runs before
 * their patches are read.
 */
#include "function/puff_lull.h"

#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

TEST(FuncPuffLull, ChangesTheWindAroundItsCellsInEveryTile)
{
    CFuncPuffLull func;
    EXPECT_EQ(func.GetWindFactor({ 500, 500 }), 1);
    // With a speed of 0 the cells stay put, and at 500 of 1000 ms they are at full strength. The
    // second puff reaches across the border of the tile.
    func.Puffs = { { { 0.5f, 0.5f }, 0.1f, 0.5f, 0, 1000 }, { { 0.98f, 0 }, 0.1f, 0.5f, 0, 1000 } };
    func.Lulls = { { { 0.25f, 0.25f }, 0.1f, -0.7f, 0, 1000 } };
    func.UpdateCells(500, CFuncPuffLull::kWind, 0);
    // The factor would be 1.5, but PuffWDMax limits it to 1.25.
    EXPECT_EQ(func.GetWindFactor({ 500, 500 }), 1.25f);
    func.PuffWDMax = 1;
    const std::pair<GmVec2, float> cases[] = {
        { { 500, 500 }, 1.5f }, { { 550, 500 }, 1.375f }, { { -2500, 3450 }, 1.375f },
        { { 601, 500 }, 1 },    { { 10, 0 }, 1.455f },    { { 250, 250 }, 0.6f },
    };
    // At x = 10 the puff at 0.98 is 0.03 tiles away, which gives 1 + 0.91 * 0.5 = 1.455. The lull
    // would give 0.3, and is held at 0.6 by LullWDMax.
    for (const auto& [point, factor] : cases) EXPECT_NEAR(func.GetWindFactor(point), factor, 1e-5f) << point.x;
}

TEST(FuncPuffLull, CellsDriftWithTheWindAndFade)
{
    CFuncPuffLull func;
    const SPuffLullCell& cell = func.Puffs.emplace_back(SPuffLullCell{ { 0.5f, 0.25f }, 0.1f, 0.5f, 0.001f, 1000 });
    // The age is 500 ms, so the cell drifts half a tile towards lower y: 0.25 becomes -0.25, which
    // wraps to 0.75.
    func.UpdateCells(3500, CFuncPuffLull::kWind, 0);
    EXPECT_NEARLY(cell.Wind[0], SPuffLullCell::SPatch({ 1, { 0.5f, 0.75f }, 0.1f }));
    EXPECT_EQ(cell.Wind[1].Fade, 0);
    func.UpdateCells(50, CFuncPuffLull::kDisplay, kPi / 2 - kPi * 3 / 32);
    EXPECT_LT(Distance(cell.Display[0], SPuffLullCell::SPatch({ 0.5f, { 450, 250 }, 100 })), 1e-3f);
    EXPECT_LT(Distance(cell.Display[1], SPuffLullCell::SPatch({ 0.25f, { 464.645f, 214.645f }, 50 })), 1e-2f);
}

TEST(FuncPuffLull, LifetimesAreEditedAsHoursAndMinutes)
{
    CFuncPuffLull func;
    // Text that is no duration keeps the default, so this case must come first. 9999 hours do not
    // fit into 32 bits and are cut to the largest value accepted.
    const std::pair<const char16_t*, u32> cases[] = { { u"soon", 60'000 },
                                                      { u"2:30", 9'000'000 },
                                                      { u"9999", 0xFFFFFFFE } };
    for (const auto& [text, ms] : cases) {
        func.SetMemberText("GenLifeTimeMin", text);
        EXPECT_EQ(func.GenLifeTimeMinMs, ms);
    }
    std::u16string text;
    func.GetMemberText("GenLifeTimeMin", &text);
    EXPECT_EQ(text, u"1193:02:47");
}

TEST(FuncPuffLull, OldFilesGetMaterialsForTheirBitmap)
{
    CFuncPuffLull func, loaded;
    ASSERT_TRUE(Load(func, MakeStoredObject(0x05035001, { 1, 0x09011000, 0xFACADE01, 0.1f, 0.2f, 0.f, 7, 0.3f, 10.f,
                                                          20.f, 0.4f, 0.5f, 0.6f, 0.7f, 1000, 2000, 0.8f, 0.9f })));
    ASSERT_TRUE(Load(loaded, Save(func)));
    // The tile size of 0 is raised on loading, and PuffWDMax is the second of the last two values.
    ExpectMembers(loaded, "BlendLull=0.2 TileSizeInWorld=0.0001 GenCount=7 GenSize.y=20 GenLullWDMax=0.7 PuffWDMax=0.9 "
                          "LullWDMax=0.4");
    const auto& shader = static_cast<CPlugShaderApply&>(*loaded.MaterialLull->GetShader());
    EXPECT_EQ(shader.GetBlend(), kBlendAdditive);
    EXPECT_TRUE(shader.BitmapApply.at(0)->Bitmap);
}
