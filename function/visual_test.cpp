/*
 * Checks the shiver and the blend shape function on a small triangle from MakeFlag. The tests call
 * Apply by hand, and the first one also advances the frame count, because the shiver moves a
 * visual once per frame. Expected heights come from the default amplitude of 0.1 and the distance
 * of a vertex from the ground plane.
 */
#include "function/visual.h"

#include "core/commands/cmd_buffer_core.h"
#include "curve/keys.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

static CMwNodRef<CPlugVisualIndexedTriangles> MakeFlag()
{
    const CMwNodRef<CPlugVisualIndexedTriangles> flag(new CPlugVisualIndexedTriangles);
    // One corner lies on the ground and two are 3 above it. All have z = 0 and a normal along z,
    // so the default OffsetPlane adds no phase and movement shows in Pos.z alone.
    const GmVec3 points[] = { { 0, 0, 0 }, { 0, 3, 0 }, { 1, 3, 0 } };
    CFastBuffer<SPlugVisual3DVertex> vertices;
    for (const GmVec3& point : points) vertices.push_back({ point, { 0, 0, 1 }, {} });
    flag->SetVertexArray(std::move(vertices));
    flag->GetIndices() = { 0, 1, 2 };
    return flag;
}

TEST(FuncVisual, ShiverMovesVerticesOncePerFrame)
{
    // With a core the frame count stands still until the test raises it. Without one, the second
    // Apply below would count as a new frame and move the flag.
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const auto flag = MakeFlag();
    CFuncVisualShiver shiver;
    shiver.Planes[0].IsUsed = true; // Planes[0] is the ground, where the flag does not move
    CFuncStateRef state;
    shiver.Apply(0, *flag, state);
    // Amplitude times the factor at distance 3 from the plane, about 0.095. At x = 0 the cosine is
    // 1, at x = 0.5 it is -1.
    const float top = 0.1f * (1 - std::exp(-3.f));
    EXPECT_EQ(flag->GetVertexArray()[0].Pos.z, 0);
    EXPECT_FLOAT_EQ(flag->GetVertexArray()[1].Pos.z, top);
    shiver.Apply(0.5f, *flag, state);
    EXPECT_FLOAT_EQ(flag->GetVertexArray()[1].Pos.z, top);
    ++core->FrameCount;
    shiver.Apply(0.5f, *flag, state);
    EXPECT_FLOAT_EQ(flag->GetVertexArray()[1].Pos.z, -top);
    EXPECT_EQ(flag->GetVertexArray()[1].Pos.y, 3);

    // All function states of a flag share the flag's shape at rest, so their movements do not add up.
    for (u32 user = 0; user < 4; ++user) {
        ++core->FrameCount;
        CFuncStateRef own;
        shiver.Apply(0, *flag, own);
        // The call with `own` has already moved the flag in this frame, so this one changes
        // nothing. When `own` ends, `state` still holds the shared shape and the flag keeps
        // waving.
        shiver.Apply(0, *flag, state);
        EXPECT_FLOAT_EQ(flag->GetVertexArray()[1].Pos.z, top);
    }
    // If the function changes another visual with the same state, the first visual gets its own shape back.
    const auto other = MakeFlag();
    // Set before the first Apply, so it becomes part of this flag's shape at rest.
    other->GetVertexArray()[1].Pos.x = 100;
    shiver.Apply(0, *other, state);
    EXPECT_EQ(other->GetVertexArray()[1].Pos.x, 100);
    EXPECT_EQ(flag->GetVertexArray()[1].Pos.z, 0);
}

TEST(FuncVisual, ShiveringVisualIsSavedAtRest)
{
    const auto flag = MakeFlag(), loaded = MakeFlag();
    CFuncVisualShiver shiver;
    CFuncStateRef state;
    shiver.Apply(0, *flag, state);
    const float waving = flag->GetVertexArray()[1].Pos.z;
    // Makes sure that the flag really is displaced, or the checks for 0 below would prove nothing.
    EXPECT_NE(waving, 0);
    ASSERT_TRUE(Load(*loaded, Save(*flag)));
    EXPECT_EQ(loaded->GetVertexArray()[1].Pos.z, 0);
    const CMwNodRef<CPlugVisualIndexedTriangles> copy(flag->NewInstance());
    EXPECT_EQ(copy->GetVertexArray()[1].Pos.z, 0);
    // Saving and copying must leave the visible movement of the original as it was.
    EXPECT_EQ(flag->GetVertexArray()[1].Pos.z, waving);
}

TEST(FuncVisual, BlendShapeWeightsFollowTheKeys)
{
    const auto face = MakeFlag();
    const CMwNodRef<CPlugBlendShapes> shapes(new CPlugBlendShapes);
    shapes->BlendVals = { 0, 0 };
    shapes->Shapes.resize(2);
    face->SetBlendShapes(shapes.Get());
    CFuncVisualBlendShapeSequence sequence;
    sequence.Keys->RealsPerKey = 1; // fewer values than there are shapes
    // The last key is at time 4, so x = 0.25 means time 1 and a value of 0.25. The second shape
    // has no value and ends at 0.
    sequence.Keys->Track.Keys = { { 0, { 0 } }, { 4, { 1 } } };
    CFuncVisualBlendShapeSequence copy;
    ASSERT_TRUE(Load(copy, Save(sequence)));
    CFuncStateRef state;
    copy.Apply(0.25f, *face, state);
    EXPECT_EQ(shapes->BlendVals, (CFastArray<float>{ 0.25f, 0 }));
}
