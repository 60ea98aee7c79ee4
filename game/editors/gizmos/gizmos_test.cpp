/*
 * Drives the gizmos by key and pointer events, as a user would, and checks the reported changes,
 * the selection and the drawn vertices. `CEditorStage` links a simulated input port and a camera
 * to a `CGameControlEdit` and records the calls of the move and rotate drags as letters, which
 * `TakePhases` returns and empties. A release inside the view updates once more before the drag
 * ends, so a press, one move and a release give "buue".
 */
#include "game/editors/gizmos/control_edit.h"
#include "game/editors/gizmos/drawing.h"
#include "input/keys.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/physics/gm_surf.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"
#include "tests/nearly.h"

#include <random>

namespace {

struct CEditorStage : CMwNod {
    explicit CEditorStage(bool is2D = false)
    {
        Camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 0.1f, 100);
        Gizmos = new CGameControlEdit({ .InputPort = User.Port.Get(), .Is2D = is2D, .Camera = Camera.Get() });
        Gizmos->Move.OnDrag = { *this, &CEditorStage::OnDrag };
        Gizmos->Rotate.OnDrag = { *this, &CEditorStage::OnDrag };
        Gizmos->SetEnabled(true);
    }

    void OnDrag(EGameControlDragPhase phase, const GmVec3& change)
    {
        // The value of the phase picks the letter, so the string must keep the order of the enum.
        // The call is recorded before the gizmos are dropped, because dropping them leads to a
        // cancel of its own.
        Phases += "buec"[u32(phase)];
        Change = change;
        if (DropsGizmos) Gizmos = nullptr;
    }
    std::string TakePhases() { return std::exchange(Phases, {}); }

    void Look(const GmIso4& from) { Camera->GetHmsCamera().SetTargetLocation(from); }
    bool Press(SInputName key, bool isPressed = true)
    {
        // Changes the state of the port before it sends the event, because handlers use both:
        // `Select` asks the port whether Shift or Alt is held.
        User.Hold(key, isPressed);
        return Gizmos->OnInput({ Input(key), isPressed });
    }
    bool Release(SInputName key) { return Press(key, false); }
    void Point(GmVec2 place)
    {
        User.Point(place);
        // The value 0 does not matter here: the place of the pointer is read from the view, not
        // from the event.
        Gizmos->OnInput({ Input("_MouseX"), 0 });
    }
    void Click(GmVec2 place)
    {
        Point(place);
        Press("_MouseButLeft");
        Release("_MouseButLeft");
    }
    GmVec2 See(const GmVec3& point) const
    {
        const GmVec3 seen = GmVec3().SetProjected(point, Gizmos->View.GetViewProjectionMatrix());
        return { seen.x, seen.y };
    }

    SCameraUserStage User;
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    CMwNodRef<CGameControlEdit> Gizmos;
    std::string Phases; // one letter for each call: begin, update, end, cancel
    GmVec3 Change;
    bool DropsGizmos = false;
};

// The code of the key sits in the upper 16 bits of the value.
constexpr SInputValue kEscape = { &g_Inputs[SInputName("_TextChar").IndexInInputs], SInputKey("ESCAPE") << 16 };

} // namespace

TEST(Gizmos, WhatIsDraggedStaysUnderThePointer)
{
    CEditorStage stage;
    CGameControlMove& move = stage.Gizmos->Move;
    std::mt19937 random(1);
    const auto draw = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
    std::array<u32, 7> dragged = {};
    for (u32 i = 0; i < 600; ++i) {
        const GmVec3 eye{ draw(3, 9), draw(3, 9), draw(-9, -3) };
        stage.Look(GmIso4().SetLookAt(eye, { draw(-1, 1), draw(-1, 1), draw(-1, 1) }));
        GmIso4 location;
        location.RotateX(draw(-3, 3)).RotateY(draw(-3, 3));
        location.Transl = { draw(-1, 1), draw(-1, 1), draw(-1, 1) };
        move.Kind = i % 2 ? CGameControlMove::EKind::Centred : CGameControlMove::EKind::OneSided;
        move.SetLocation(location);

        // The test takes an arrow near its tip, and a square at a point inside. The test leaves out handles that are
        // hard to see, and points where another handle is picked.
        const u32 handle = 1 + i % 6, axis = (handle - 1) % 3;
        // Size of the gizmo in world units at its place. The grip is a fraction of it and so hits
        // the handle at any distance.
        const float size = stage.Gizmos->View.GetWorldSizeForScreenSize(move.Size, location.Transl);
        GmVec3 grip, way;
        (handle < 4 ? grip[axis] : grip[(axis + 1) % 3]) = handle < 4 ? 0.95f : 0.25f;
        if (handle >= 4) grip[(axis + 2) % 3] = 0.25f;
        // Fills only what the handle can change: `way[1]` for handle 2, but `way[0]` and `way[2]`
        // for handle 5.
        for (u32 k = 0; k < 3; ++k)
            if ((k == axis) == (handle < 4)) way[k] = draw(-0.5f, 0.5f);
        // The grip is a place, so it is rotated and moved; the way is a direction, so it is only
        // rotated.
        grip = (grip * size).MultIso4(location);
        way.MultMat3(location);
        const GmVec2 from = stage.See(grip), to = stage.See(grip + way);
        // Cosine of the angle between the axis of the handle and the view direction. Near 1, an
        // arrow points along the view and a small step of the pointer means a long way; near 0, a
        // square is seen edge-on.
        const float steepness =
            std::fabs(Dot(location.GetAxisPlane(axis).Normal, stage.Camera->GetLocation().GetAxisZ()));
        const bool isSeenWell = handle < 4 ? steepness < 0.9f : steepness > 0.2f;
        if (!isSeenWell || move.PickHandle(from) != handle) continue;

        stage.Point(from);
        stage.Press("_MouseButLeft");
        stage.Point(to);
        stage.Release("_MouseButLeft");
        EXPECT_EQ(stage.TakePhases(), "buue");
        EXPECT_LT(Distance(stage.Change, way), 0.01f) << "handle " << handle;
        ++dragged[handle];
    }
    // Keeps the test from passing because it skipped nearly everything: each handle needs more
    // than 10 real drags out of its 100 tries.
    for (u32 handle = 1; handle < dragged.size(); ++handle) EXPECT_GT(dragged[handle], 10) << handle;
}

TEST(Gizmos, ADragThatIsCutOffIsCancelled)
{
    CEditorStage stage;
    stage.Gizmos->Move.SetLocation({ {}, { 0, 0, 5 } });
    const auto beginDrag = [&] {
        stage.Point({ 0, 0 });
        stage.Press("_MouseButLeft");
        stage.Point({ 0.2f, 0 });
        EXPECT_EQ(stage.TakePhases(), "bu");
    };
    beginDrag();
    stage.Press("_3");
    EXPECT_EQ(stage.Gizmos->GetMode(), CGameControlEdit::EMode::Move) << "not while something is dragged";
    // Drops whatever the key press recorded, so that the next check sees the cancel alone.
    stage.TakePhases();
    EXPECT_TRUE(stage.Gizmos->OnInput(kEscape));
    stage.Point({ 0.1f, 0 });
    EXPECT_EQ(stage.TakePhases(), "c") << "and does not begin again while the button is still held";
    // A cancel reports a zero change, so an owner that applies it is back at the start.
    EXPECT_EQ(stage.Change, GmVec3());
    stage.Release("_MouseButLeft");

    // Disabling already cancels the drag, and the later release must not add an end.
    beginDrag();
    stage.Gizmos->SetEnabled(false);
    stage.Gizmos->SetEnabled(true);
    stage.Release("_MouseButLeft");
    EXPECT_EQ(stage.TakePhases(), "c");

    beginDrag();
    stage.Gizmos = nullptr;
    EXPECT_EQ(stage.TakePhases(), "c");
}

TEST(Gizmos, CanBeDestroyedInADragCallback)
{
    CEditorStage stage;
    stage.Gizmos->Move.SetLocation({ {}, { 0, 0, 5 } });
    stage.DropsGizmos = true;
    stage.Press("_MouseButLeft");
    // The gizmos are dropped during the begin, and a cancel still follows to match it.
    EXPECT_EQ(stage.TakePhases(), "bc");
}

TEST(Gizmos, MoveEndsAtTheLastPointInsideTheView)
{
    CEditorStage stage(true);
    CGameControlMove& move = stage.Gizmos->Move;
    move.SetLocation({ {}, { 0.5f, 0, 0 } });
    stage.Point({ 0.5f, 0 });
    stage.Press("_MouseButLeft");
    stage.Point({ 0.25f, 0.5f });
    move.SetLocation({ {}, { 9, 9, 0 } }); // during a drag, the gizmo ignores this place
    stage.Point({ 0.25f, 1.5f });          // outside the view
    stage.Release("_MouseButLeft");
    // The point outside the view adds no update, and the release there only ends the drag. The
    // change thus leads from (0.5, 0) to the last place inside, (0.25, 0.5).
    EXPECT_EQ(stage.TakePhases(), "bue");
    EXPECT_NEARLY(stage.Change, (GmVec3{ -0.25f, 0.5f, 0 }));
    EXPECT_EQ(move.PickHandle({ 0.25f, 0.5f }), 6u) << "there it stands now";
    EXPECT_EQ(move.PickHandle({ 0.5f, 0 }), 0u);
}

TEST(Gizmos, WithoutHandlesTheSelectionMovesInThePlaneSeenBest)
{
    CEditorStage stage;
    CGameControlMove& move = stage.Gizmos->Move;
    move.Kind = CGameControlMove::EKind::FacingCamera;
    // The eyes look at the origin mainly along Y, X and Z, which gives handles 5, 4 and 6. The
    // pointer is far from the gizmo and must not matter.
    const struct {
        GmVec3 Eye;
        u32 Handle;
    } cases[] = { { { 0, 5, 0 }, 5 }, { { 5, 0, 1 }, 4 }, { { 1, 0, -5 }, 6 } };
    for (const auto& [eye, handle] : cases) {
        stage.Look(GmIso4().SetLookAt(eye, {}));
        EXPECT_EQ(move.PickHandle({ 0.9f, 0.9f }), handle);
    }
    stage.Look({ {}, { 0, 0, -5 } });
    const GmSurfSphere sphere;
    stage.Gizmos->Selection.Selectables = { { { &sphere, {} }, 7 } };
    stage.Point({ 0, 0 });
    // `Begin` refuses while the object under the pointer is not selected, so this press selects 7
    // and only the second one starts a drag.
    stage.Press("_MouseButLeft");
    EXPECT_EQ(stage.TakePhases(), "") << "the first click selects";
    EXPECT_TRUE(stage.Gizmos->Selection.IsSelected(7));
    stage.Release("_MouseButLeft");
    stage.Press("_MouseButLeft");
    EXPECT_EQ(stage.TakePhases(), "b");
}

TEST(Gizmos, DraggingAcrossTheViewRotatesByOneTurn)
{
    CEditorStage stage;
    stage.Press("_3");
    stage.Point({ -0.5f, 0.25f });
    stage.Press("_MouseButRight");
    stage.Point({ 0.5f, 0.25f });
    // The pointer went 1 to the side, which gives pi; where it started does not matter.
    EXPECT_EQ(stage.Change, (GmVec3{ 3.1415927f, 0, 0 }));
    // Adds no update, so the drag ends with the change from the last place inside.
    stage.Point({ 1.5f, 0 }); // the pointer leaves the view
    stage.Release("_MouseButRight");
    EXPECT_EQ(stage.TakePhases(), "bue");
    EXPECT_EQ(stage.Change, (GmVec3{ 3.1415927f, 0, 0 }));
}

TEST(Gizmos, ClicksAndRectanglesSelect)
{
    for (bool is2D : { false, true }) {
        CEditorStage stage(is2D);
        CGameControlSelection& selection = stage.Gizmos->Selection;
        stage.Press("_1");
        GmSurfSphere sphere;
        sphere.Radius = 0.05f;
        // Ids 0 to 3 get x = -0.6, -0.2, 0.2 and 0.6. At depth 1 these are also their places in
        // the view, so the clicks below use the same numbers in 3D as in 2D.
        for (u32 i = 0; i < 4; ++i) // adds four points that can be selected, from right to left
            selection.Selectables.push_back(
                { { &sphere, { {}, { -0.6f + 0.4f * float(i), 0, is2D ? 0.f : 1.f } } }, i });
        const auto expect = [&](std::initializer_list<u32> ids, const char* what) {
            EXPECT_TRUE(std::ranges::equal(selection.Selected, ids)) << what << (is2D ? " in 2D" : "");
        };
        const auto drag = [&](GmVec2 from, GmVec2 to) {
            stage.Point(from);
            stage.Press("_MouseButLeft");
            stage.Point(to);
            stage.Release("_MouseButLeft");
        };
        stage.Click({ -0.6f, 0 });
        stage.Click({ 0.2f, 0 });
        expect({ 2 }, "a click replaces");
        EXPECT_EQ(stage.Gizmos->GetHoveredIndex(), 2u);
        stage.Press("_LShift");
        // Starts beside the objects, as a press on one would select it and begin no rectangle.
        // From -0.3 to 0.7 it holds 1, 2 and 3, but 2 is selected already and is not added twice.
        drag({ 0.7f, 0.2f }, { -0.3f, -0.2f });
        expect({ 2, 1, 3 }, "a rectangle adds");
        stage.Release("_LShift");
        stage.Press("_LMenu");
        stage.Click({ 0.2f, 0 });
        expect({ 3, 1 }, "a click removes");
        stage.Release("_LMenu");
        stage.Press("_Capital");
        stage.Click({ 0.2f, 0 });
        expect({ 3, 1 }, "nothing while capitals are locked");
        stage.Release("_Capital");
        // Without a held key, even a rectangle around nothing replaces the selection.
        drag({ -0.1f, 0.5f }, { 0.1f, 0.7f });
        expect({}, "an empty rectangle");
    }
}

TEST(Gizmos, SelectFirstPrefersObjectsUntilTwoAreSelected)
{
    CEditorStage stage;
    const GmSurfSphere sphere;
    // Handle and object share one place, so the clicks show which of them goes first.
    stage.Gizmos->Move.SetLocation({ {}, { 0, 0, 5 } });
    stage.Gizmos->Selection.Selectables = { { { &sphere, { {}, { 0, 0, 5 } } }, 7 } };
    stage.Gizmos->SelectFirst = true;
    stage.Click({ 0, 0 });
    EXPECT_EQ(stage.TakePhases(), "");
    EXPECT_TRUE(stage.Gizmos->Selection.IsSelected(7));
    stage.Gizmos->Selection.Selected = { 7, 8 };
    stage.Click({ 0, 0 });
    EXPECT_EQ(stage.TakePhases(), "bue");

    stage.Gizmos->Selection.Selected = { 7 };
    // Takes the object away from under the pointer. Now the handle gets the click although only
    // one object is selected, and the selection survives.
    stage.Gizmos->Selection.Selectables[0].Location.Transl.x = 100;
    stage.Click({ 0, 0 });
    EXPECT_EQ(stage.TakePhases(), "bue") << "a handle beside its object";
    EXPECT_TRUE(stage.Gizmos->Selection.IsSelected(7));
}

TEST(Gizmos, HandlesArePickedWhereTheyAreDrawn)
{
    CEditorStage stage;
    stage.Look(GmIso4().SetLookAt({ -3, 4, -5 }, {}));
    CSceneHelperDrawer drawer(2, { 1, 1 });
    const SGameControlStyle style;
    const SSceneHelperDrawSet& visuals = drawer.TakeDrawSet();
    stage.Gizmos->Draw(visuals, style);
    const auto cones = visuals.Triangles1->GetVertexArray();
    // A cone from `DrawGizmoCone` has 3 * 10 + 1 vertices. The first is the tip in the colour of
    // its axis, which tells the loop which handle to expect there. Centred squares are drawn as
    // lines and add nothing to these triangles.
    constexpr u32 kConeSize = 31;
    ASSERT_EQ(cones.size(), 3 * kConeSize);
    for (u32 i = 0; i < cones.size(); i += kConeSize) {
        const u32 axis = u32(std::ranges::find(style.Normal.Axes, cones[i].Color) - style.Normal.Axes.begin());
        EXPECT_EQ(stage.Gizmos->Move.PickHandle({ cones[i].Pos.x, cones[i].Pos.y }), 1 + axis);
    }

    // A ring around an axis shows only the half that is turned to the camera.
    stage.Gizmos->SetMode(CGameControlEdit::EMode::Rotate);
    // The counts below need a fresh start, as the lines of the move gizmo would otherwise be
    // counted too.
    drawer.TakeDrawSet();
    stage.Gizmos->Draw(visuals, style);
    const float center = GmVec3().SetProjected({}, stage.Gizmos->View.GetViewProjectionMatrix()).z;
    u32 seenCount = 0;
    // One grey ring and three around the axes, with 40 vertices each. The grey one comes first and
    // is left out below, since it is shown whole.
    ASSERT_EQ(visuals.Lines0->GetVertexArray().size(), 4 * 40u);
    for (const SPlugVisual3DVertex& vertex : visuals.Lines0->GetVertexArray().subspan(40)) {
        if (vertex.Color.w == 0) continue;
        EXPECT_LE(vertex.Pos.z, center + 1e-4f);
        ++seenCount;
    }
    // Half of 3 * 40 vertices; the tolerance leaves room for points close to where the halves
    // meet.
    EXPECT_NEAR(seenCount, 60, 6);

    stage.Gizmos->SetMode(CGameControlEdit::EMode::Move);
    stage.Look({ {}, { 0, 0, 5 } });
    drawer.TakeDrawSet();
    stage.Gizmos->Draw(visuals, style);
    EXPECT_EQ(visuals.Lines0->GetOwnVertexCount(), 0u) << "behind the camera";
}
