/*
 * Tests the editing of triangle blocks inside an open editor of cut scenes. The fixture adds a 2D
 * block and selects its first key, which gives the tests a block editor to work with. They act
 * through its public functions, its bound members and the callbacks of its gizmos, and then
 * compare the vertices, triangles and keys of the block. Many expected values depend on how many
 * undo steps the earlier calls have made.
 */
#include "game/media_tracker/triangles_editor.h"

#include "scene/pocs/camera.h"
#include "tests/media_tracker.h"

#include <gtest/gtest.h>

namespace {

struct TrianglesEditor : testing::Test, SMediaTrackerStage {
    TrianglesEditor()
    {
        Open();
        Editor->Select(0, 0, 0);
    }
    // Valid only while a triangle block is selected, because BlockEditor is null otherwise.
    CGameCtnMediaBlockEditorTriangles& Tool() const
    {
        return static_cast<CGameCtnMediaBlockEditorTriangles&>(*Editor->BlockEditor);
    }
    // The vertices lie at x = 0 to 3, so that x still tells which vertex is which after others are
    // deleted. Each one makes its own undo step.
    void AddSquare() const
    {
        for (u32 i = 0; i < 4; ++i) Tool().AddVertex({ float(i), 0, 0 });
    }
    // Checks the rule that adding, deleting and restoring must keep: each key has one position for
    // each colour.
    bool IsValid() const
    {
        for (const SMediaShapeKey& key : Block.Keys.Keys)
            if (key.Positions.size() != Block.VertexColors.size()) return false;
        return true;
    }

    // Members are initialised before the body of the constructor runs, so the block already exists
    // when Open is called.
    CGameCtnMediaBlockTriangles2D& Block = Add<CGameCtnMediaBlockTriangles2D>(0, 4);
};

} // namespace

TEST_F(TrianglesEditor, LastsAsLongAsItsBlockIsSelected)
{
    ASSERT_TRUE(Editor->BlockEditor);
    Editor->Select(0);
    EXPECT_FALSE(Editor->BlockEditor);
}

TEST_F(TrianglesEditor, ThreeCornersMakeATriangle)
{
    AddSquare();
    // The repeated 0 is ignored, so these calls set only two corners.
    Tool().AddCorner(0), Tool().AddCorner(0), Tool().AddCorner(2);
    EXPECT_TRUE(Block.Triangles.empty());
    Tool().AddCorner(3);
    Tool().AddCorner(0), Tool().AddCorner(1), Tool().AddCorner(2);
    ASSERT_EQ(Block.Triangles, (CFastBuffer<GmNat3>{ { 0, 2, 3 }, { 0, 1, 2 } }));
    Tool().DeleteVertices({ 1 });
    // This is the former { 0, 2, 3 } with its indices moved down, not the former { 0, 1, 2 },
    // which was deleted with vertex 1.
    EXPECT_EQ(Block.Triangles, (CFastBuffer<GmNat3>{ { 0, 1, 2 } }));
    // The second key is not selected, but must lose the vertex as well: its index 1 now holds the
    // former vertex 2.
    EXPECT_EQ(Block.Keys.Keys[1].Positions[1].x, 2);
    EXPECT_TRUE(IsValid());
}

TEST_F(TrianglesEditor, UndoAndRedoIncludeInsertedKeys)
{
    AddSquare();
    const auto move = [&](EGameControlDragPhase phase, const GmVec3& way) { Tool().Gizmos()->Move.OnDrag(phase, way); };
    Set("KeyInsert"); // does nothing, because a key is selected
    WriteMember(Tool(), "ModeMoveVertexs", static_cast<CMwNod*>(nullptr));
    Tool().Gizmos()->Selection.Selected = { 1 };
    move(EGameControlDragPhase::Begin, {});
    move(EGameControlDragPhase::Update, { 0, 5, 0 });
    // The same way as in the update before. The height must become 5 and not 10, because both
    // count from the start of the drag.
    move(EGameControlDragPhase::End, { 0, 5, 0 });
    EXPECT_EQ(Block.Keys.Keys[0].Positions[1], (GmVec3{ 1, 5, 0 }));
    Editor->SetTime(2);
    Do({ "KeyInsert" });
    ASSERT_EQ(Block.GetKeyCount(), 3u);
    // The inserted key has made no step in the block editor, so this goes back to the copy from
    // the start of the drag, which has two keys. The shape with three keys is stored for redo.
    Tool().Undo();
    EXPECT_EQ(Block.GetKeyCount(), 2u);
    EXPECT_EQ(Block.Keys.Keys[0].Positions[1], (GmVec3{ 1, 0, 0 }));
    Tool().Redo();
    EXPECT_EQ(Block.GetKeyCount(), 3u);
    EXPECT_EQ(Block.Keys.Keys[0].Positions[1], (GmVec3{ 1, 5, 0 }));
    Tool().Undo();
    Tool().AddVertex({});
    Tool().Redo(); // does nothing, because AddVertex has changed the shape after "Undo"
    EXPECT_EQ(Block.GetKeyCount(), 2u);
    EXPECT_TRUE(IsValid());
}

TEST_F(TrianglesEditor, UndoRevertsOneStepAtATime)
{
    AddSquare();
    WriteMember(Tool(), "ModeMoveVertexs", static_cast<CMwNod*>(nullptr));
    Tool().Gizmos()->Selection.Selected = { 1 };
    for (const EGameControlDragPhase phase : { EGameControlDragPhase::Begin, EGameControlDragPhase::End })
        Tool().Gizmos()->Move.OnDrag(phase, { 0, 5, 0 });
    Tool().AddVertex({ 9, 0, 0 });
    // The corners are not marked as new, so the triangle gets an undo step apart from that of
    // vertex 4.
    for (const u32 corner : { 0u, 1u, 4u }) Tool().AddCorner(corner);
    Tool().DeleteVertices({ 0 });
    // The states after undoing, in turn, the deletion, the triangle, the fifth vertex and the
    // move.
    const struct {
        size_t VertexCount, TriangleCount;
        float Height; // the height of the vertex that was moved
    } states[] = { { 5, 1, 5 }, { 5, 0, 5 }, { 4, 0, 5 }, { 4, 0, 0 } };
    for (const auto& [vertexCount, triangleCount, height] : states) {
        Tool().Undo();
        EXPECT_EQ(Block.VertexColors.size(), vertexCount);
        EXPECT_EQ(Block.Triangles.size(), triangleCount);
        EXPECT_EQ(Block.Keys.Keys[0].Positions[1].y, height);
        EXPECT_TRUE(IsValid());
    }
}

TEST_F(TrianglesEditor, UndoRevertsEnteredPositionsAndColors)
{
    AddSquare();
    Tool().Gizmos()->Selection.Selected = { 1 };
    WriteMember(Tool(), "VertPos", GmVec3{ 1, 7, 0 });
    WriteMember(Tool(), "VertRGB", GmColor{ 1, 0, 0 });
    // a slider that is dragged sends many values, which are undone together
    for (const float alpha : { 0.8f, 0.6f, 0.4f }) WriteMember(Tool(), "VertAlpha", alpha);
    // The value is already set, so this must not add a step, which would shift all the states
    // below.
    WriteMember(Tool(), "VertAlpha", 0.4f);
    const struct {
        float Height;
        GmVec4 Color;
    } states[] = { { 7, { 1, 0, 0, 1 } }, { 7, { 0.5f, 0.5f, 0.5f, 1 } }, { 0, { 0.5f, 0.5f, 0.5f, 1 } } };
    for (const auto& [height, color] : states) {
        Tool().Undo();
        EXPECT_EQ(Block.Keys.Keys[0].Positions[1].y, height);
        EXPECT_EQ(Block.VertexColors[1], color);
    }
}

TEST_F(TrianglesEditor, UndoDoesNotMoveTheBlockBack)
{
    AddSquare();
    // Changes the times of the keys after the last undo step was stored. The number of keys stays
    // the same, so undo must keep the new times while it removes the fourth vertex.
    Block.MoveTo(10);
    Tool().Undo();
    EXPECT_EQ(Block.GetStart(), 10);
    EXPECT_EQ(Block.VertexColors.size(), 3u);
}

// The editor of the film goes through its changes in their order, also if some have changed a shape.
TEST_F(TrianglesEditor, UndoOfTheFilmIncludesShapes)
{
    // Finds the block through the clip each time, so that the check also holds if a command puts
    // another block in its place.
    const auto look = [this] {
        const CMwNodRef<CGameCtnMediaBlock> block = Clip->Tracks[0]->Blocks[0];
        const auto& shape = static_cast<const CGameCtnMediaBlockTriangles2D&>(*block);
        return std::pair(shape.VertexColors.size(), shape.GetStart());
    };
    const auto run = [this](const char* command) {
        Set(command);
        Frames(3);
    };
    Frames(3);
    Tool().AddVertex({});
    Frames(3);
    Clip->Tracks[0]->Blocks[0]->MoveTo(5);
    Editor->OnClipChanged();
    Frames(3);
    Tool().AddVertex({});
    Frames(3);
    const CGameCtnMediaBlockEditor* const tool = Editor->BlockEditor.Get();
    const s32 key = Editor->GetSelection().Key;
    // Selects the other of the two keys, so that the checks below can tell whether undo brings
    // back the earlier selection.
    Editor->Select(0, 0, 1 - key);
    run("Undo");
    EXPECT_EQ(look(), std::pair(size_t(1), 5.f));
    EXPECT_EQ(Editor->BlockEditor.Get(), tool);
    EXPECT_EQ(Editor->GetSelection().Key, key);
    run("Undo");
    EXPECT_EQ(look(), std::pair(size_t(1), 0.f));
    run("Undo");
    EXPECT_EQ(look(), std::pair(size_t(0), 0.f));
    // Selects no block, so the redo steps must work without an open block editor.
    Editor->Select(0);
    for (u32 i = 0; i < 3; ++i) run("Redo");
    EXPECT_EQ(look(), std::pair(size_t(2), 5.f));
}

TEST_F(TrianglesEditor, HidesPositionAndColorWithoutASelection)
{
    const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
    for (const char* const name : { "FramePos", "FrameColor" }) {
        const CMwNodRef<CControlFrame> part = CreateControl<CControlFrame>();
        part->Id = CMwId(name);
        frame->AddControl(*part);
    }
    Tool().BindUi(frame.Get());
    AddSquare();
    const auto getShown = [&] {
        u32 shown = 0;
        for (const auto& part : frame->GetChilds()) shown += part->GetIsVisible();
        return shown;
    };
    // Three ways in which a selection ends: a change of mode, the deletion of the vertex and a
    // change of key.
    const std::function<void()> ends[] = {
        [&] { WriteMember(Tool(), "ModeCreateTriangles", static_cast<CMwNod*>(nullptr)); },
        [&] { Tool().DeleteVertices({ 1 }); },
        [&] { Tool().SetCurrentKey(1); },
    };
    for (const auto& end : ends) {
        WriteMember(Tool(), "ModeMoveVertexs", static_cast<CMwNod*>(nullptr));
        // Setting the selection does not call the callback by itself, so the test calls it, as the
        // gizmos do after a click.
        Tool().Gizmos()->Selection.Selected = { 1 };
        Tool().Gizmos()->Selection.OnSelectionChanged();
        EXPECT_EQ(getShown(), 2u);
        end();
        EXPECT_EQ(getShown(), 0u);
    }
    // The frame ends with this test, before the block editor does, so it is unbound first.
    Tool().BindUi(nullptr);
}

TEST_F(TrianglesEditor, VerticesArePickedByTheirDistanceOnTheScreen)
{
    auto& block = Add<CGameCtnMediaBlockTriangles3D>(0, 4);
    Editor->OnClipChanged();
    Editor->Select(1, 0, 0);
    const SGameEditViewContext& view = Tool().Gizmos()->View;
    GmVec2 pointer;
    ASSERT_TRUE(view.IsCursorInView(&pointer));
    const auto [origin, direction] = view.GetPickRay(pointer);
    const GmVec3 far = origin + direction * 100, beside = view.Camera->GetLocation().GetAxisX();
    // The world size of the pick radius at this distance. The vertices are 0.5, 10 and 20 radii
    // from the ray, so only vertex 0 can be hit.
    const float size = view.GetWorldSizeForScreenSize(0.01f, far);
    for (const float distance : { 0.5f, 10.f, 20.f }) Tool().AddVertex(far + beside * (distance * size));
    Tool().AddCorner(1), Tool().AddCorner(2);
    // The click must take vertex 0 as the third corner instead of creating a new vertex.
    Tool().OnInputEvent({ ::Input("_MouseButLeft"), 1 });
    EXPECT_EQ(block.Triangles, (CFastBuffer<GmNat3>{ { 1, 2, 0 } }));
}
