/*
 * Checks ComputeOffset with worked numbers for each kind of alignment, and checks what a layout
 * holds after reading the older stored form and what it writes by default.
 */
#include "control/layout.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ControlLayout, PutsAChildIntoItsCell)
{
    // Only the horizontal padding is set below, so the padded child has a half width of 0.12 but
    // still a half height of 0.1. Right then gives 1 - 0.5 + 0.02 = 0.52.
    const GmBoxAligned cell{ { 1, 2, 0 }, { 0.5f, 0.4f, 0 } }, child{ { 0.1f, 0, 0 }, { 0.1f, 0.1f, 0 } };
    const struct {
        EAlignHorizontal Across;
        EAlignVertical Along;
        float X, Y;
    } cases[] = {
        { EAlignHorizontal::Left, EAlignVertical::VCenter, 1.28f, 2 }, // the child keeps 0.02 from the cell's edge
        // RatioVertical is 0.5, so only half of the cell's height counts.
        { EAlignHorizontal::HCenter, EAlignVertical::Top, 0.9f, 2.1f },
        { EAlignHorizontal::Right, EAlignVertical::Bottom, 0.52f, 1.9f },
        { EAlignHorizontal::None, EAlignVertical::None, 7, 8 },
    };
    for (const auto& [across, along, x, y] : cases) {
        CControlLayout layout;
        layout.AlignHorizontal = across;
        layout.AlignVertical = along;
        layout.PaddingHorizontal = 0.02f;
        layout.RatioVertical = 0.5f;
        // An axis with None must keep these start values, and z must stay 9 in each case.
        GmVec3 offset{ 7, 8, 9 };
        layout.ComputeOffset(&offset, cell, child);
        EXPECT_TRUE(offset.IsNearlyEqual({ x, y, 9 })) << offset.x << ' ' << offset.y;
    }
}

TEST(ControlLayout, LayoutsFromOldFilesUseTheWholeCell)
{
    CControlLayout layout;
    // The chunk read here stores no ratios, so RatioVertical must still have its default
    // afterwards.
    ASSERT_TRUE(Load(layout, "00 C0 00 07  02 00 00 00  01 00 00 00  00 00 80 3F  00 00 00 40  01 DE CA FA"));
    EXPECT_EQ(layout.AlignVertical, EAlignVertical::Bottom);
    EXPECT_EQ(layout.AlignHorizontal, EAlignHorizontal::HCenter);
    EXPECT_EQ(layout.PaddingHorizontal, 2);
    EXPECT_EQ(layout.RatioVertical, 1);
}

TEST(ControlLayout, NewLayoutKeepsItsStoredForm)
{
    const std::string file =
        "01 C0 00 07 01 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 80 3F 00 00 80 3F 01 DE CA FA";
    CControlLayout layout;
    EXPECT_EQ(ToHex(Save(layout)), ToHex(Hex(file)));
}
