/*
 * Checks the functions that place a CPlugTree or choose its shown frames. Each test builds trees
 * with MakeTree, calls Apply directly with a phase x and a CFuncStateRef, and then reads the
 * tree's Location or ShownFrames. No clock or scene is involved, so the expected numbers follow
 * from x and the function's own fields.
 */
#include "function/tree.h"

#include "curve/keys.h"
#include "plug/geometry/tree.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

static CMwNodRef<CPlugTree> MakeTree(const GmVec3& at = {})
{
    const CMwNodRef<CPlugTree> tree(new CPlugTree);
    GmIso4 place;
    place.Transl = at;
    tree->SetLocation(place);
    return tree;
}

TEST(FuncTree, OneFunctionMovesSeveralTrees)
{
    // The calls alternate between two trees with one function and one state, so a starting place
    // remembered for just one tree would show up as a wrong Transl in the other.
    const auto first = MakeTree({ 1, 2, 3 }), second = MakeTree({ 4, 5, 6 });
    CFuncTreeBend bend;
    CFuncStateRef state;
    for (float x : { 0.f, 0.5f }) {
        bend.Apply(x, *first, state);
        bend.Apply(x, *second, state);
    }
    EXPECT_EQ(first->Location.Transl, (GmVec3{ 1, 2, 3 }));
    EXPECT_EQ(second->Location.Transl, (GmVec3{ 4, 5, 6 }));
    EXPECT_FLOAT_EQ(second->Location.RotL2C1, -0.008f);
}

TEST(FuncTree, RotatesAndTranslatesTrees)
{
    const auto tree = MakeTree({ 1, 0, 0 });
    CFuncStateRef state;
    CFuncTreeRotate turn;
    // An axis of length zero has no direction to turn about, so the tree must keep its
    // orientation.
    turn.Axis = {};
    turn.Apply(0.5f, *tree, state);
    EXPECT_EQ(tree->Location.GetAxisX(), (GmVec3{ 1, 0, 0 }));
    // The axis is deliberately not of unit length. Half of kPi is a quarter turn, which takes the
    // X axis to (0, 0, -1).
    turn.Axis = { 0, 2, 0 };
    turn.AngleMax = kPi;
    turn.Apply(0.5f, *tree, state);
    EXPECT_LT(Length(tree->Location.GetAxisX() - GmVec3{ 0, 0, -1 }), 1e-6f);
    EXPECT_EQ(tree->Location.Transl, (GmVec3{ 1, 0, 0 }));

    CFuncTreeTranslate move;
    move.Flags.IsPingPong = true;
    // The tree stands at x = 1 beforehand and the first case expects 0, so the move sets the place
    // and does not add to it. With ping-pong the far end is reached at 0.5.
    for (const auto& [x, place] : { std::pair(0.f, 0.f), { 0.25f, 0.5f }, { 0.5f, 1.f }, { 1.f, 0.f } }) {
        move.Apply(x, *tree, state);
        EXPECT_EQ(tree->Location.Transl.x, place);
    }
}

TEST(FuncTree, ShowsSubVisualsInSequence)
{
    const struct {
        u32 Start, End;
        bool IsLooping;
        float X;
        u32 First, Second, Blend;
    } cases[] = {
        { 2, 5, false, 0.5f, 3, 4, 127 }, { 2, 5, false, 1, 5, 5, 0 },   { 2, 5, true, 0.99f, 5, 2, 244 },
        { 5, 2, false, 0.5f, 5, 5, 0 },   { 5, 2, true, 0.5f, 5, 5, 0 }, { 9999, ~0u, false, 1, 4095, 4095, 0 },
    };
    // Worked cases: 2 to 5 at 0.5 is 3.5, so frames 3 and 4 with 0.5 * 255 cut to 127. Looping
    // counts four frames: 0.99 * 4 = 3.96 gives frame 5, blended with frame 2 by 0.96 * 255, cut
    // to 244.
    const auto tree = MakeTree();
    CFuncStateRef state;
    CFuncTreeSubVisualSequence sequence;
    for (const auto& [start, end, isLooping, x, first, second, blend] : cases) {
        sequence.SimpleModeStartIndex = start;
        sequence.SimpleModeEndIndex = end;
        sequence.SimpleModeIsLooping = isLooping;
        sequence.Apply(x, *tree, state);
        EXPECT_EQ(tree->ShownFrames.SubVisualIndex1, first) << start << ' ' << x;
        EXPECT_EQ(tree->ShownFrames.SubVisualIndex2, second) << start << ' ' << x;
        EXPECT_EQ(tree->ShownFrames.Blend, blend) << start << ' ' << x;
    }
    // Keys take precedence over the start and end index left by the last case. At 0.2 the two key
    // values stay separate frames, blended by 0.2 * 255 = 51.
    sequence.SubKeys = new CFuncKeysNatural;
    sequence.SubKeys->AppendKey({ 0, 3 });
    sequence.SubKeys->AppendKey({ 2, 7 });
    sequence.Apply(0.2f, *tree, state);
    EXPECT_EQ(tree->ShownFrames.SubVisualIndex1, 3u);
    EXPECT_EQ(tree->ShownFrames.SubVisualIndex2, 7u);
    EXPECT_EQ(tree->ShownFrames.Blend, 51u);
}
