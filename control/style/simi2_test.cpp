/*
 * Plays a whole drag for each button, with and without Alt, and compares all five values of the
 * target afterwards.
 */
#include "control/style/simi2.h"

#include "input/desc.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ControlSimi2, DraggingMovesRotatesOrScalesItsTarget)
{
    // The default `ReferenceRect` leaves pointer places unchanged, so the drag from (0.5, 0) to
    // (0.6, 0.2) gives 0.1 and 0.2. Scaling subtracts the first: 1 - 0.1 = 0.9.
    const struct {
        const char* Button;
        bool Alt;
        std::array<float, 5> After; // the values after a drag by 0.1 to the left and 0.2 up
    } cases[] = {
        { "_MouseButRight", false, { 1.1f, 2.2f, 0, 1, 1 } },
        { "_MouseButRight", true, { 1, 2, 0, 0.9f, 1.2f } },
        { "_MouseButMiddle", true, { 1, 2, 0.1f, 1, 1 } },
        { "_MouseButMiddle", false, { 1, 2, 0, 1, 1 } },
    };
    for (const auto& [button, alt, after] : cases) {
        CControlSimi2 tool;
        CControlSimi2::SSimilarity place;
        tool.SetTarget(&place);
        EXPECT_EQ(tool.SetMemberText("PosX", u"1"), 0);
        EXPECT_EQ(tool.SetMemberText("PosY", u"2"), 0);
        const SInputDesc* const input =
            button == std::string("_MouseButRight") ? Input("_MouseButRight") : Input("_MouseButMiddle");
        tool.HandleDragInput({ input, 1 }, alt, { 0.5f, 0 });
        tool.UpdateDrag({ 0.6f, 0.2f });
        tool.HandleDragInput({ input, 0 }, alt, {});
        // The button is released, so this far move must change nothing.
        tool.UpdateDrag({ 1, 1 });
        const float shown[] = { place.PosX, place.PosY, place.Rot, place.ScaleX, place.ScaleY };
        for (u32 i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(shown[i], after[i]) << button << alt << i;
    }
}
