/*
 * Checks the arrows of the field control through their vertices: how many there are, where they
 * lie and which colour they have. The fixture puts the control in a scene with a uniform field,
 * changes its members by name and runs frames, since the arrows are drawn again only in a frame.
 * The last test checks the focus and the mouse button instead.
 */
#include "control/panels/field2.h"

#include "core/gm/gm_field.h"
#include "input/desc.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct Field2 : ControlScene {
    // Shows cells of size 1, starting at 0, with vectors of length 1 and angle 0.
    void Show(u32 countX, u32 countY)
    {
        Field->SetCounts(countX, countY);
        Field->Rect = { 0, 0, float(countX), float(countY) };
        for (u32 i = 0; i < countX; ++i)
            for (u32 j = 0; j < countY; ++j) Field->At(i, j) = { 1, 0 };
        Root->AddControl(*Control);
        Control->SetField(Field);
        // Comes after SetField, because without a field the call does nothing.
        Control->SetVisibleRect(Field->Rect);
        Frame(), Frame();
    }
    template <class T> void Set(const char* member, const T& value)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Control, member), 0);
        // The value goes in as a bare address, so T has to match the stored type: enums are given
        // as u32.
        ASSERT_EQ(Control->ParamSetByPath(path, &value), kParamDone);
        Frame();
    }
    std::span<const SPlugVisual3DVertex> Vertices() const { return Control->GetArrows()->GetVertexArray(); }

    const std::shared_ptr<GmField2> Field = std::make_shared<GmField2>();
    const CMwNodRef<CControlField2> Control = CreateControl<CControlField2>();
};

} // namespace

TEST_F(Field2, AWideFieldShowsEverySixthCell)
{
    Show(400, 10);
    EXPECT_EQ(Member<u32>(*Control, "DisplaySkipLevel"), 6u);
    // Corners 0 to 400 in steps of 6 give 67 columns, corners 0 to 10 give 2 rows, and an arrow of
    // lines has 6 vertices.
    ASSERT_EQ(Vertices().size(), 67u * 2 * 6);
    EXPECT_NEAR(Vertices()[6].Pos.x - Vertices()[0].Pos.x, 6, 1e-4);
    Set("DisplaySkipLevel", 0u); // 0 counts as 1
    EXPECT_EQ(Vertices().size(), 401u * 11 * 6);
    Control->SetVisibleRect({ 100, 2, 179, 5 });
    Frame();
    EXPECT_EQ(Member<u32>(*Control, "DisplaySkipLevel"), 1u);
    EXPECT_EQ(Vertices().size(), (181u - 99 + 1) * (7 - 1 + 1) * 6);
}

TEST_F(Field2, ArrowsShowLengthsAndAngles)
{
    Show(4, 4);
    const auto expectLine = [&](GmVec2 from, GmVec2 to) {
        EXPECT_NEAR(Vertices()[0].Pos.x, from.x, 1e-5);
        EXPECT_NEAR(Vertices()[0].Pos.y, from.y, 1e-5);
        EXPECT_NEAR(Vertices()[1].Pos.x, to.x, 1e-5);
        EXPECT_NEAR(Vertices()[1].Pos.y, to.y, 1e-5);
    };
    expectLine({ 0, 0.5f }, { 0, -0.5f });
    EXPECT_EQ(Vertices()[0].Color, (GmVec4{ 1, 0, 0, 1 }));
    Field->At(0, 0) = { 0, kPi / 2 };
    // IsInterpolate has no setter of its own, so this mark is what has the arrows drawn again.
    Control->MarkDisplayDirty();
    Set("IsInterpolate", false);
    expectLine({ 0.5f, 0 }, { -0.5f, 0 });
    EXPECT_NEAR(Vertices()[0].Color.x, 0.25f, 1e-5);
    EXPECT_NEAR(Vertices()[0].Color.z, 0.5f, 1e-5);
    Set("IsIntensityInArrowSize", true);
    // The vector at this corner has length 0, so the arrow shrinks to a point and takes
    // ArrowColor.
    expectLine({ 0, 0 }, { 0, 0 });
    EXPECT_NEAR(Vertices()[0].Color.x, 253 / 255.f, 1e-5);
    Set("DisplayMode", 1u);
    // A square has 8 line ends, and 4 by 4 cells have 5 by 5 corners.
    EXPECT_EQ(Vertices().size(), 25u * 8);
    Set("RenderMode", 0u);
    EXPECT_EQ(Vertices().size(), 25u * 3);
}

// Tests more arrows than can be drawn, a field without cells, no field, and a control that is added to its scene again.
TEST_F(Field2, LimitsItsArrowsAndAcceptsEmptyFields)
{
    Set("IsAutoDisplaySkipLevel", false);
    Set("IsDisplayFieldRect", true);
    Set("IsDisplayDrawRect", true);
    Show(200, 200);
    // The window has 201 by 201 corners, 40401 in all, above the limit of 8000 for lines.
    EXPECT_EQ(Vertices().size(), 8000u * 6);
    Root->RemoveControl(*Control);
    EXPECT_FALSE(Control->GetArrows());
    Root->AddControl(*Control);
    Frame(), Frame();
    EXPECT_EQ(Vertices().size(), 8000u * 6);
    Control->SetField(std::make_shared<GmField2>());
    Control->SetVisibleRect({ 0, 0, 10, 10 });
    Frame();
    EXPECT_FALSE(Control->GetArrows());
    Control->SetField(nullptr);
    Control->SetVisibleRect({ 0, 0, 1, 1 });
    Frame();
    EXPECT_FALSE(Control->GetArrows());
}

TEST_F(Field2, EditingTakesTheFocus)
{
    Show(2, 2);
    Set("ControlMode", 1u);
    EXPECT_TRUE(Control->HasFocus());
    EXPECT_TRUE(Control->OnInputEvent({ Input("_MouseButLeft"), 1 }));
    Set("ControlMode", 0u);
    EXPECT_FALSE(Control->HasFocus());
}
