/*
 * Checks the octree in three ways: FindSlot against keys worked out by hand, queries against a
 * plain loop over all boxes while objects come and go, and the paths that flags and change marks
 * take through the tree. Owners are just addresses, so the tests use elements of arrays that never
 * move.
 */
#include "core/gm/gm_loose_octree.h"

#include "core/gm/gm_random.h"

#include <gtest/gtest.h>

#include <set>

// Reaches from 0 to 64 on each axis, so 2^3 cells are 8 wide.
static const GmBoxAligned kWorld = { { 32, 32, 32 }, { 32, 32, 32 } };
static GmBoxAligned Cube(const GmVec3& center, float half) { return { center, { half, half, half } }; }

TEST(LooseOctree, FindsTheLevelAndCellOfABox)
{
    const float nan = std::nanf("");
    const struct {
        GmBoxAligned Box;
        u32 Key;
    } cases[] = {
        { Cube({ 20, 4, 60 }, 1), 0x03800042 },  { Cube({ 20, 4, 60 }, 5), 0x01800023 }, { Cube({ 0, 0, 0 }, 1), 2 },
        { Cube({ 20, 4, 60 }, 40), 1 },          { Cube({ 20, -1, 60 }, 1), 1 },         { Cube({ 65, 4, 60 }, 1), 1 },
        { { { 20, 4, 60 }, { 1, nan, 1 } }, 1 }, { Cube({ nan, 4, 60 }, 1), 1 },         { Cube({}, 1e38f), 1 },
    };
    const GmLooseOctree tree({ 3, 3, 3 }, kWorld);
    // The bit cast reads a key as one number, with LevelCode in the low 5 bits, then x, y and z
    // with 9 bits each. 0x03800042 is code 2, x = 2, y = 0, z = 7. With a half size of 5 the width
    // is 1.25 cells, which gives level 1, code 3, and x = 1, z = 3.
    for (const auto& [box, key] : cases) EXPECT_EQ(std::bit_cast<u32>(tree.FindSlot(box)), key);

    const GmLooseOctree fine({ 5, 5, 5 }, kWorld);
    // Finest cells are 2 wide here, so a half size equals the width in cells. The powers of two
    // land on even levels: 2 gives 1.5, rounded to 2, and 4 gives 2.5, also rounded to 2.
    for (auto [cells, level] : { std::pair(1, 0u), { 2, 2 }, { 3, 2 }, { 4, 2 }, { 8, 4 }, { 16, 4 } })
        EXPECT_EQ(fine.FindSlot(Cube({ 20, 4, 60 }, float(cells))).GetLevel(), level) << cells;

    // The exponent 40 is cut to 9, so x has 512 cells of 0.125, and 63.99 falls into the last.
    EXPECT_EQ(GmLooseOctree({ 40, 0, 0 }, kWorld).FindSlot(Cube({ 63.99f, 1, 1 }, 0.01f)).x, 511u);
}

TEST(LooseOctree, QueriesEqualAPlainLoopThroughAddsAndRemoves)
{
    u32 seed = 1;
    const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
    const auto randomBox = [&] {
        // Centres reach 4 beyond the world and half sizes go from 1/8 to about 45, so the outside
        // cell is used as well.
        return Cube({ random(-4, 68), random(-4, 68), random(-4, 68) }, std::exp2(random(-3, 5.5f)));
    };
    GmLooseOctree tree({ 5, 2, 4 }, kWorld);
    std::vector<GmBoxAligned> boxes(400); // the box of each object; empty while the tree does not hold it
    for (int step = 1; step <= 10000; ++step) {
        GmBoxAligned& changed = boxes[GmRandIntSeeded(&seed, 0, 399)];
        if (random(0, 1) < 0.5f)
            tree.Insert({ changed = randomBox(), &changed });
        else
            EXPECT_EQ(tree.Remove(&changed), !std::exchange(changed, {}).IsEmpty());
        // Without a box the new grid is fitted around the objects, so the later steps also test
        // another box and other cell counts.
        if (step == 5000) tree.Build({ 3, 4, 3 });
        if (step % 50) continue;

        const GmBoxAligned query = randomBox();
        std::set<const void*> found, expected;
        const auto collect = [&](const GmOctreeCell& cell) {
            if (!cell.Box.Intersects(query)) return false;
            for (const GmOctreeObject& object : cell.Objects)
                if (object.Box.Intersects(query)) found.insert(object.Owner);
            return true;
        };
        tree.Descend(collect);
        if (tree.GetOutsideCell()) collect(*tree.GetOutsideCell());
        // One key per object in the grid: the size gives the object count, and the distinct keys
        // give the cell count.
        std::multiset<u32> keys;
        for (const GmBoxAligned& box : boxes) {
            if (box.IsEmpty()) continue;
            if (box.Intersects(query)) expected.insert(&box);
            if (tree.FindSlot(box).IsInGrid()) keys.insert(std::bit_cast<u32>(tree.GetKey(&box)));
        }
        ASSERT_EQ(found, expected);
        ASSERT_EQ(tree.GetGridObjectCount(), keys.size());
        ASSERT_EQ(tree.GetGridCellCount(), std::set(keys.begin(), keys.end()).size());
        ASSERT_EQ(tree.GetGridCells().size(), tree.GetGridCellCount());
    }
}

TEST(LooseOctree, FlagsReachParentsAndVisibilityReachesChildren)
{
    using EVisit = GmOctreeCell::EChangedPart;
    GmLooseOctree tree({ 3, 3, 3 }, kWorld);
    const char owners[5] = {};
    GmOctreeCell& far = tree.Insert({ Cube({ 60, 4, 60 }, 1), &owners[0] });
    GmOctreeCell& near = tree.Insert({ Cube({ 4, 60, 4 }, 1), &owners[1] });
    tree.PropagateFlags(far, 1);
    // Its width of 5 cells puts it on level 3, the top. It is created after `far` got flag 1, so
    // it must collect that flag itself, whereas flag 2 reaches it from below later.
    GmOctreeCell& top = tree.Insert({ Cube({ 32, 32, 32 }, 20), &owners[2] });
    GmOctreeCell& outside = tree.Insert({ Cube({ -9, 60, 4 }, 1), &owners[3] });
    tree.PropagateFlags(near, 2);
    EXPECT_EQ(top.Flags, 3);
    EXPECT_EQ(near.Flags, 2);
    EXPECT_EQ(tree.GetGridCells(), (std::vector{ &near, &far, &top }));

    const auto changedParts = [&] {
        return std::vector{ near.ChangedPart, far.ChangedPart, top.ChangedPart, outside.ChangedPart };
    };
    tree.MarkVisibleInBox(Cube({ 0, 60, 4 }, 10));
    // The change covers x from -10 to 10, y from 50 to 70 and z from -6 to 14. It holds all of
    // `near`, misses `far` and meets only part of the box of `top`.
    EXPECT_EQ(changedParts(), (std::vector{ EVisit::Whole, EVisit::None, EVisit::Touched, EVisit::Touched }));
    tree.MarkSubtreeVisible(outside.Key);
    EXPECT_EQ(changedParts(), (std::vector{ EVisit::Whole, EVisit::None, EVisit::Touched, EVisit::Whole }));
    tree.MarkSubtreeVisible(top.Key);
    EXPECT_EQ(far.ChangedPart, EVisit::Whole);
}
