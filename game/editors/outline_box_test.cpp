/*
 * Checks the number of faces and lines that an outline box makes for small grids, and the turning
 * of the vehicle cursor. Describe reads the counts from the tree of the box, so the tests need no
 * scene and no renderer.
 */
#include "game/editors/outline_box.h"

#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/cells.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/mobil.h"

#include <gtest/gtest.h>

// Returns the numbers of quads and of lines. A minus behind a number means that these quads or lines are hidden.
static std::string Describe(const CGameOutlineBox& box)
{
    std::string text;
    // The quads must come first among the named parts: while the text is empty, four vertices
    // count as one shape, after that two. The markers have an empty name and are skipped.
    for (const auto& part : box.Mobil->GetTree()->GetChilds())
        if (part->Name.IsAssigned() && part->Name.GetText() != "")
            text += std::to_string(part->Visual->GetVertexCount() / (text.empty() ? 4 : 2)) +
                    (part->Flags.IsVisible ? " " : "- ");
    return text;
}

TEST(OutlineBox, DrawsFacesAndEdgesOfItsCells)
{
    // In the third case, three cells form an L: 3 faces above, 3 below and 8 at the sides make 14.
    // The lines are 8 above, 8 below and 6 upright ones at the corners, 22 in all.
    const struct {
        GmNat3 Size;
        std::vector<u8> Cells;
        std::string Shape;
    } cases[] = {
        { { 1, 1, 1 }, { 1 }, "6 12 " },
        { { 2, 1, 1 }, { 1, 2 }, "10 16 " },
        { { 2, 1, 2 }, { 1, 1, 1, 0 }, "14 22 " },
        { { 2, 2, 1 }, { 1, 0, 0, 1 }, "12 23 " },
        { { 2, 2, 2 }, std::vector<u8>(8, 1), "24 24 " },
        { { 3, 1, 3 }, { 1, 1, 1, 1, 0, 1, 1, 1, 1 }, "32 40 " },
        { { 1, 1, 1 }, { 0 }, "0- 0- " },
    };
    // One box serves all cases, so shapes left over from a former case would show up in the
    // counts.
    CGameOutlineBox box;
    box.Create(0);
    for (const auto& [size, cells, shape] : cases) {
        EXPECT_EQ(box.SetFromCells(cells, size), shape != "0- 0- ");
        EXPECT_EQ(Describe(box), shape);
    }
    box.IsShowLines = false;
    EXPECT_TRUE(box.SetFromBox({ {}, { 1, 1, 1 } }));
    // Hidden lines are still filled in: the box has its 12, but they are not visible.
    EXPECT_EQ(Describe(box), "6 12- ");
    const GmNat3 block{ 1, 1, 1 };
    EXPECT_FALSE(box.SetFromBlocks({ &block, 1 }, {}));
}

TEST(VehicleSpawnCursor, TurnsInSteps)
{
    CGameCtnVehicleSpawnCursor cursor;
    cursor.UsesLocationOverride = true;
    cursor.SetOrientation(kEast, 2);
    EXPECT_FALSE(cursor.UsesLocationOverride);
    // East is 18 steps, and the two fine steps make 20.
    const GmMat3 wanted = GmMat3().SetRotY15DegSteps(20);
    EXPECT_NEAR(cursor.GetLocation().RotL1C3, wanted.RotL1C3, 1e-6f);
    EXPECT_NEAR(cursor.GetLocation().RotL1C1, 0.5f, 1e-6f); // the cosine of 300 degrees, which are 20 steps of 15
    for (u32 dir = 0; dir < 4; ++dir) {
        cursor.SetOrientation(dir, 0);
        EXPECT_EQ(cursor.GetDirection(), dir);
    }
    // Without Init there is no scene and no mobil, and both updates must cope with that.
    cursor.IsShown = true;
    cursor.UpdateVisibility();
    cursor.UpdateLocation();
}
