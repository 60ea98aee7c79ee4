/*
 * Checks the rectangle tree against a plain search, and the two packing classes against places
 * worked out by hand and against the rule that packed rectangles keep their distance. The random
 * rectangles are the same in each run.
 */
#include "core/gm/gm_rect_pack_tree.h"
#include "core/gm/gm_rect_packer.h"
#include "core/gm/gm_rect_tree.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace {

// The count is also the seed. Corners and sides are whole numbers from 1 up, so each rectangle has
// an area.
std::vector<GmRect> MakeRects(u32 count)
{
    std::mt19937 random(count);
    const auto upTo = [&](u32 most) { return float(random() % most + 1); };
    std::vector<GmRect> rects;
    while (rects.size() < count) {
        const float x = upTo(100), y = upTo(100);
        rects.push_back({ x, y, x + upTo(20), y + upTo(20) });
    }
    return rects;
}

} // namespace

TEST(RectTree, FindsWhatAPlainLoopFinds)
{
    const std::vector<GmRect> rects = MakeRects(200);
    // Build raises 0 to 1. With 200, the tree is a flat list without inner nodes.
    for (const u32 maxUnsplitItems : { 0, 4, 200 }) {
        // Build reorders the items, so each round starts with a new list. Index still names the
        // position in `rects`.
        std::vector<GmRectTree::SItem> items;
        for (const GmRect& rect : rects) items.push_back({ rect, u32(items.size()) });
        GmRectTree tree;
        tree.Build(items, maxUnsplitItems);
        for (const GmRect& wanted : MakeRects(30)) {
            // A multiset also reveals an item that is found twice.
            std::multiset<u32> found, expected;
            for (GmRectTreeQuery query(tree, wanted); query.Next();) found.insert(query.Current);
            for (u32 i = 0; i < rects.size(); ++i)
                if (rects[i].Overlaps(wanted)) expected.insert(i);
            EXPECT_EQ(found, expected);
        }
    }
    EXPECT_TRUE(GmRectContainsPoint({ 0, 0, 2, 2 }, { 1, 1 }));
    EXPECT_FALSE(GmRectContainsPoint({ 0, 0, 2, 2 }, { 2, 1 }));
}

TEST(RectPackTree, FillsItsArea)
{
    SRectPackTree<u32> tree(8, 4);
    // The first rectangle leaves 6 x 4 beside it and 2 x 1 above it, and the smaller part is tried
    // first. Thus the second goes to (0, 3).
    const SRectPackTree<u32>::SRect places[] = { { 0, 0, 2, 3 }, { 0, 3, 1, 1 }, { 2, 0, 6, 4 }, { 1, 3, 1, 1 } };
    for (const auto& [x, y, width, height] : places) {
        const auto place = tree.Add(width, height);
        ASSERT_TRUE(place);
        EXPECT_EQ(std::pair(place->X, place->Y), std::pair(x, y));
    }
    // The areas 6 + 1 + 24 + 1 fill all 32 units.
    EXPECT_FALSE(tree.Add(1, 1));
}

TEST(RectPacker, PacksEqualSquaresIntoASquareFromLastToFirst)
{
    // The total area of 4 gives a room of 2 x 2, which fits at the first try.
    const std::vector<GmIso3> placements = GmRectPacker{ std::vector(4, GmRect{ 0, 0, 1, 1 }) }.Pack();
    const GmVec2 expected[] = { { 1, 1 }, { 0, 1 }, { 1, 0 }, { 0, 0 } };
    for (u32 i = 0; i < 4; ++i) EXPECT_EQ(placements[i].Transl, expected[i]) << i;
}

TEST(RectPacker, KeepsTheMarginBetweenAll)
{
    for (const u32 count : { 1, 2, 7, 150 }) {
        GmRectPacker packer{ MakeRects(count), 0.5f };
        const std::vector<GmIso3> placements = packer.Pack();
        for (u32 i = 0; i < count; ++i) {
            GmRect& rect = packer.RectsToPack[i].Map({ { 1, 1 }, placements[i].Transl });
            // This is a little less than the margin of 0.5, so too small a gap shows as an
            // overlap, while rounding does not.
            rect.XMax += 0.49f;
            rect.YMax += 0.49f;
            for (u32 k = 0; k < i; ++k) EXPECT_FALSE(rect.Overlaps(packer.RectsToPack[k])) << i << ' ' << k;
        }
    }
}

TEST(RectPacker, LeavesRectsWithoutAFiniteSizeInPlace)
{
    const GmRect unit{ 0, 0, 1, 1 }, line{ 0, 0, 9, 0 }, lost{ 0, 0, NAN, 1 }, endless{ 0, 0, INFINITY, 1 };
    EXPECT_EQ((GmRectPacker{ { line, line } }.Pack()), std::vector<GmIso3>(2));
    EXPECT_EQ((GmRectPacker{ { lost, unit, endless } }.Pack()), std::vector<GmIso3>(3));
    // A line without area is still packed if another rectangle has one. Here the room grows until
    // it is 9 wide, and the line goes above the square.
    EXPECT_NE((GmRectPacker{ { line, unit } }.Pack()[0]), GmIso3());
}
