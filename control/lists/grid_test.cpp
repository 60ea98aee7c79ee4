/*
 * Checks the grid in a scene: sizes of rows and columns, table layout, shrinking to texts, pages,
 * and the squares as texts and in files. The tests add controls with a square and a size, let
 * frames or Draw run the layout, and then compare the locations that the grid has stored. Most
 * expected numbers are distances between two children, so they don't depend on where the grid
 * itself starts.
 */
#include "control/lists/grid.h"

#include "control/label.h"
#include "core/members/member_path.h"
#include "tests/allocations.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

#include <random>

namespace {

struct ControlGrids : ControlScene {
    // Grid is a member and so exists before this body runs; the first frame already includes it.
    ControlGrids() { Frame(); }
    GmVec3 PlaceOf(u32 index) const { return Grid->ComputeChildRelativeLocation(index).Transl; }
    float RowHeight(u32 child, u32 below) const { return PlaceOf(child).y - PlaceOf(below).y; }

    const CMwNodRef<CControlGrid> Grid = Add<CControlGrid>("Grid");
};

} // namespace

TEST_F(ControlGrids, RowsAndColumnsFitTheirControlsOrForcedSizes)
{
    Add(*Grid, "a", { 0, 0, 0 }, { 1, 0.5f });
    Add(*Grid, "b", { 1, 0, 0 }, { 2, 0.4f });
    Add(*Grid, "c", { 0, 2, 0 }, { 1, 0.5f });
    Frame(), Frame();
    EXPECT_NEAR(PlaceOf(1).x, -1, 1e-5f);
    // Rows 0 and 2 are both 0.5 high and row 1 is 0, so their centres are 0.5 apart.
    EXPECT_NEAR(RowHeight(0, 2), 0.5f, 1e-5f) << "the row between is empty";
    // With all used rows 0.1 high, the centres of rows 0 and 2 are 0.1 apart if row 1 stays empty,
    // and 0.2 if it gets the uniform height too.
    for (const auto& [packs, expected] : { std::pair(true, 0.1f), { false, 0.2f } }) {
        Grid->PackEmptyRows = packs;
        Grid->ForceRowsUniformHeight = 0.1f;
        Grid->Draw();
        EXPECT_NEAR(RowHeight(0, 2), expected, 1e-5f);
    }
    EXPECT_EQ(Grid->ForceColumnsWidths.size(), 2u);
    Grid->ForceColumnsWidths[0] = 0.3f;
    Grid->Draw();
    // The forced width counts even though the control in column 0 is 1 wide, so column 1 starts at
    // -0.3.
    EXPECT_NEAR(PlaceOf(1).x, -0.3f, 1e-5f);
}

// With UseTableLayout, a uniform height of 0 stands for that of the highest row, and the grid keeps the box that it was
// given.
TEST_F(ControlGrids, TableLayoutCanMakeAllRowsEquallyHigh)
{
    Add(*Grid, "a", { 0, 0, 0 }, { 1, 0.5f });
    Add(*Grid, "b", { 1, 0, 0 }, { 2, 0.4f });
    Add(*Grid, "c", { 0, 1, 0 }, { 1, 0.2f });
    Add(*Grid, "d", { 0, 2, 0 }, { 1, 0.2f });
    Grid->UseTableLayout = true;
    Grid->HorizontalSkewOffset = 0.3f; // has no effect with UseTableLayout
    Grid->ForceRowsUniformHeight = 0;
    Frame(), Frame();
    // Rows 1 and 2 are 0.2 high by their controls; the distance of 0.5 shows that they took the
    // height of row 0.
    EXPECT_NEAR(RowHeight(2, 3), 0.5f, 1e-5f);
    EXPECT_NEAR(PlaceOf(0).x, PlaceOf(2).x, 1e-5f);
    EXPECT_NEAR(PlaceOf(0).x - PlaceOf(1).x, 1, 1e-5f);
    EXPECT_TRUE(Grid->Box.IsEmpty());
    // The columns are 1 and 2 wide and the three rows 0.5 high each, so the box is 3 by 1.5, with
    // half of that as HalfDiag.
    EXPECT_NEAR(Grid->ComputeBox().HalfDiag.x, 1.5f, 1e-5f);
    EXPECT_NEAR(Grid->ComputeBox().HalfDiag.y, 0.75f, 1e-5f);
    Grid->ForceColumnsUniformWidth = 0;
    Grid->Draw();
    EXPECT_NEAR(PlaceOf(0).x - PlaceOf(1).x, 2, 1e-5f);

    const GmVec3 before = PlaceOf(0);
    // The two columns are now 4 wide together, exactly as wide as this box. Its left edge is at 10
    // + 2 = 12, which is how far the grid moves from its former edge at 0.
    Grid->Box = { { 10, 0, 0 }, { 2, 0.75f, 0 } };
    // Drawing again must neither add the shift a second time nor replace the box that was given.
    for (u32 i = 0; i < 3; ++i) {
        Grid->Draw();
        EXPECT_NEAR(PlaceOf(0).x, before.x + 12, 1e-5f);
        EXPECT_EQ(Grid->Box.Center.x, 10);
    }
}

TEST_F(ControlGrids, ResizeTextHeightFitsLabelsToTheirLines)
{
    const CMwNodRef<CControlLabel> label = Add<CControlLabel>(*Grid, "a", {}, { 2, 2 });
    const CMwNodRef<CTestControl> other = Add(*Grid, "b", { 0, 1, 0 });
    label->GetControlStyleForEdit().Font = NewFont();
    label->MaxLine = 0;
    label->SetText(u"a");
    label->Draw();
    Grid->ResizeTextHeight = true;
    Grid->Draw();
    Frame(), Frame();
    const float line = label->GetHeight();
    EXPECT_GT(line, 0);
    EXPECT_LT(line, 0.5f);
    // Once the layout has settled, further frames must not draw the other control again.
    const u32 drawn = other->DrawCount;
    Frame(), Frame();
    EXPECT_EQ(other->DrawCount, drawn);
    // The label can only grow to two lines if the grid first gives it back its former box, because
    // shrinking does not enlarge a box.
    label->SetText(u"a\nb");
    label->Draw();
    Grid->Draw();
    EXPECT_GT(label->GetHeight(), 1.5f * line);
    // This replaces the shrunk box, so switching the option off must leave the height at 3 and not
    // bring back the first height of 2.
    label->SetSize({ 1, 3 });
    Grid->ResizeTextHeight = false;
    Grid->Draw();
    EXPECT_FLOAT_EQ(label->GetHeight(), 3) << "what others have changed since stays";
    Grid->ResizeTextHeight = true;
    Grid->Draw();
    EXPECT_LT(label->GetHeight(), 1);
    Grid->ResizeTextHeight = false;
    Grid->Draw();
    EXPECT_FLOAT_EQ(label->GetHeight(), 3);
}

TEST(ControlGridFiles, ReadTheColumnWidthsOfOldFiles)
{
    const CMwNodRef<CControlGrid> grid = new CControlGrid;
    ASSERT_TRUE(Load(*grid, "00 50 01 07  02 50 01 07  01 00 00 00  00 00 00 3F  01 DE CA FA"));
    // A grid without children has one column, so the update after reading keeps the one width.
    EXPECT_EQ(grid->ForceColumnsWidths, CFastBuffer<float>{ 0.5f });
}

TEST_F(ControlGrids, KeepTheirControlsInPlaceWhenRedrawn)
{
    // The fixed seed repeats the same grids in each run, so the index printed on failure leads
    // back to the same case.
    std::mt19937 random(1);
    const auto any = [&](float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); };
    for (u32 i = 0; i < 200; ++i) {
        const CMwNodRef<CControlGrid> grid = Add<CControlGrid>("Any");
        for (u32 k = 0; k < 5; ++k)
            Add(*grid, "", { float(random() % 3), float(random() % 3), 0 }, { any(0.1f, 1), any(0.1f, 1) });
        grid->AlignHorizontal = EAlignHorizontal(random() % 4);
        grid->AlignVertical = EAlignVertical(random() % 5);
        if (i % 2) grid->HorizontalSkewOffset = any(-0.1f, 0.1f);
        // Two of three grids get a box from outside, which may be smaller or larger than the
        // cells. The others test that a grid does not take its own box for such a one.
        if (i % 3) {
            const GmVec3 middle{ any(-1, 1), any(-1, 1), 0 };
            grid->Box = { middle, { any(0, 2), any(0, 2), 0 } };
        }
        if (i % 5 == 0) grid->Layout = new CControlLayout;
        Frame(), Frame();
        std::vector<GmVec3> places;
        for (u32 k = 0; k < 5; ++k) places.push_back(grid->ComputeChildRelativeLocation(k).Transl);
        for (u32 again = 0; again < 2; ++again) {
            grid->Draw();
            // A layout that started from its own last result would move the children a little
            // further with each Draw.
            for (u32 k = 0; k < 5; ++k)
                ASSERT_NEAR(Length(grid->ComputeChildRelativeLocation(k).Transl - places[k]), 0, 1e-5f) << i;
        }
        Root->RemoveControl(*grid);
    }
}

TEST_F(ControlGrids, ReadAndWriteSquaresAsTexts)
{
    Add(*Grid, "a");
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*Grid, "ChildsSquaresParam[0]"), 0);
    // The second text has no depth, so it must also set the 0.5 of the first one back to 0.
    for (const char* written : { "3,1,0.5", "3,1" }) {
        const CFastString text = written;
        ASSERT_EQ(Grid->ParamSetByPath(path, &text), kParamDone);
        SMwParamValue value;
        ASSERT_EQ(Grid->ParamGetByPath(path, &value), kParamDone);
        EXPECT_EQ(*static_cast<const CFastString*>(value.Ptr), written);
        EXPECT_EQ(Grid->FindChildAt(3, 1), 0u);
    }
    const CFastString far = "1e9,1e9";
    // Finishes pending work first, so that it is not counted among the allocations below.
    Frame();
    const CAllocations allocations;
    ASSERT_EQ(Grid->ParamSetByPath(path, &far), kParamDone);
    Grid->Draw();
    // The limit of 65536 columns and rows keeps the column widths and the two lists of borders at
    // about 256 KiB each, which together is below 1 MiB.
    EXPECT_LT(allocations.GetRequestedBytes(), 1u << 20);
    EXPECT_EQ(Grid->FindChildAt(0xFFFF, 0xFFFF), 0u);
}

TEST_F(ControlGrids, ShowPagesOfRows)
{
    for (u32 row = 0; row < 25; ++row) Add(*Grid, "", { 0, float(row), 0 });
    Grid->PagedGrid_Enable = true;
    Grid->Draw();
    EXPECT_EQ(Member<u32>(*Grid, "PageCount"), 2u);
    const auto shown = [&] {
        // Starts with an impossible range, which is returned if no row is visible; otherwise the
        // pair holds the first and the last visible row.
        std::pair<u32, u32> rows{ 25, 0 };
        for (u32 row = 0; row < 25; ++row)
            if (Grid->GetChilds()[row]->GetIsVisible()) rows = { std::min(rows.first, row), row };
        return rows;
    };
    Grid->OnNextPage();
    EXPECT_EQ(shown(), std::pair(10u, 19u));
    // A step of 10 pages from page 1 is limited to page 2, which has only five rows. The step back
    // from there ends at page 0.
    Grid->OnFastNextPage();
    EXPECT_EQ(shown(), std::pair(20u, 24u));
    Grid->OnFastPrevPage();
    EXPECT_EQ(shown(), std::pair(0u, 9u));
}

TEST_F(ControlGrids, SaveTheirSquares)
{
    Add<CControlGrid>(*Grid, "a", { 2, 1, 0.5f });
    Add<CControlGrid>(*Grid, "b", { 0, 3, 0 });
    const CMwNodRef<CControlGrid> loaded = LoadFile<CControlGrid>(SaveFile(*Grid));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->FindChildAt(2, 1), 0u);
    EXPECT_EQ(loaded->FindChildAt(0, 3), 1u);
    // The largest column in use is 2, so there must be three widths.
    EXPECT_EQ(loaded->ForceColumnsWidths.size(), 3u);
}
