/*
 * Checks blending, saving and editing of curve lists, including lists that are empty or lack a
 * curve.
 */
#include "curve/curves.h"

#include "core/members/member_path.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

static CMwNodRef<CFuncKeysReal> MakeConstant(float value)
{
    const CMwNodRef<CFuncKeysReal> curve(new CFuncKeysReal);
    curve->AppendKey({ 0, value });
    return curve;
}

TEST(FuncCurves, BlendBetweenTheirCurves)
{
    const CMwNodRef<CFuncCurvesReal> curves(new CFuncCurvesReal);
    curves->Items = { { 0, MakeConstant(10) }, { 10, MakeConstant(20) } };
    // At x = 5 the factor is 0.5, so 10 + (20 - 10) * 0.5 = 15. Outside the list, the nearest
    // curve's value holds.
    for (const auto& [x, value] : { std::pair(5.f, 15.f), { -3.f, 10.f }, { 12.f, 20.f } })
        EXPECT_EQ(curves->Evaluate(x, 7), value);

    CFuncCurves2Real sets;
    EXPECT_EQ(sets.Evaluate(1, 2, 3), 0);
    sets.Items = { { 0, curves }, { 1, nullptr } };
    // The first item gives 15 for y = 5 and the missing curve 0, so halfway it is 15 + (0 - 15) *
    // 0.5 = 7.5.
    EXPECT_EQ(sets.Evaluate(0.5f, 5, 0), 7.5f);

    CFuncCurves2Real copy;
    ASSERT_TRUE(Load(copy, Save(sets)));
    EXPECT_EQ(copy.Evaluate(0.5f, 5, 0), 7.5f);
}

TEST(FuncCurves, ToolsAddAndRemoveItemsThroughXs)
{
    CFuncCurvesReal curves;
    const float x = 3;
    SMwMemberPath xs;
    xs.SetFromText(curves, "Xs");
    EXPECT_EQ(curves.ParamAddByPath(xs, &x), kParamDone);
    EXPECT_EQ(curves.SetMemberText("Xs[0]", u"4"), kParamDone);
    ASSERT_EQ(curves.Items.size(), 1u);
    EXPECT_EQ(curves.Items[0].X, 4);
    EXPECT_EQ(curves.Evaluate(4, 0), 0); // the new item has no curve yet
    // Removal takes an index, unlike adding, which took the X itself.
    const u32 first = 0;
    EXPECT_EQ(curves.ParamSubByPath(xs, &first), kParamDone);
    EXPECT_TRUE(curves.Items.empty());
}
