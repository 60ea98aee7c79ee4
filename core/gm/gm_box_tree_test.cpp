/*
 * Compares the queries of a box tree with a plain loop over the same items, and checks that
 * damaged files are refused. The random items come from a fixed seed, so a failure can be
 * repeated. Results are compared as sorted lists of Index values, since tree and loop meet the
 * items in different orders.
 */
#include "core/gm/gm_box_tree.h"

#include "core/archive.h"
#include "core/gm/gm_random.h"
#include "core/log.h"

#include <gtest/gtest.h>

#include <algorithm>

static std::vector<GmBoxTreeItem> RandomItems(u32 count)
{
    u32 state = 1;
    const auto random = [&](float max) { return GmRandRealSeeded(&state, 0, max); };
    std::vector<GmBoxTreeItem> items;
    for (u32 i = 0; i < count; ++i)
        items.push_back({ { { random(100), random(20), random(100) }, { random(1), random(1), random(1) } }, i });
    return items;
}

template <class Query> static std::vector<u32> Found(Query query)
{
    std::vector<u32> found;
    while (query.Next()) found.push_back(query.Current);
    // Sorting keeps duplicates, so an item that the tree returned twice would fail the comparison
    // too.
    std::ranges::sort(found);
    return found;
}

template <class Meets> static std::vector<u32> FoundByAPlainLoop(const std::vector<GmBoxTreeItem>& items, Meets meets)
{
    std::vector<u32> found;
    for (const GmBoxTreeItem& item : items)
        if (meets(item.Box)) found.push_back(item.Index);
    std::ranges::sort(found);
    return found;
}

TEST(BoxTree, FindsWhatAPlainLoopFinds)
{
    std::vector<GmBoxTreeItem> items = RandomItems(10000);
    u32 state = 2;
    const auto point = [&] {
        return GmVec3{ GmRandRealSeeded(&state, 0, 100), GmRandRealSeeded(&state, 0, 20),
                       GmRandRealSeeded(&state, 0, 100) };
    };
    // A limit of 1 splits down to single items. One of 20000 exceeds the number of items, so the
    // tree is just a row of leaves. Each Build reorders `items` again, but every item keeps its
    // Index.
    for (u32 maxUnsplitItems : { 1u, 2u, 50u, 20000u }) {
        SCOPED_TRACE(maxUnsplitItems);
        GmBoxTree tree;
        tree.Build(items, maxUnsplitItems);
        size_t foundAtAll = 0;
        for (u32 i = 0; i < 20; ++i) {
            const GmBoxAligned box = { point(), { 5, 5, 5 } };
            // The segment query computes its middle and half by these same formulas, so borderline
            // cases round alike on both sides.
            const GmVec3 from = point(), to = point(), middle = (from + to) * 0.5f, half = (to - from) * 0.5f;
            const auto inBox = Found(GmBoxTreeBoxQuery(tree, box));
            const auto onSegment = Found(GmBoxTreeSegmentQuery(tree, from, to));
            EXPECT_EQ(inBox, FoundByAPlainLoop(items, [&](const GmBoxAligned& b) { return b.Intersects(box); }));
            EXPECT_EQ(onSegment, FoundByAPlainLoop(
                                     items, [&](const GmBoxAligned& b) { return b.IntersectsSegment(middle, half); }));
            foundAtAll += inBox.size() * onSegment.size();
        }
        // Comparing empty lists would prove nothing. The sum grows only in rounds where both
        // queries find something.
        EXPECT_GT(foundAtAll, 100u);
    }
}

TEST(BoxTree, FindsItemsThatAllLieInOnePlace)
{
    // All centres coincide, so no axis parts the items and Split has to fall back on halves. The
    // boxes and the query's box are default ones: their half diagonals add up to -2, which counts
    // as endless, so all 100 are met.
    std::vector<GmBoxTreeItem> items(100);
    GmBoxTree tree;
    // Before Build there are no nodes, and a query ends at once.
    EXPECT_FALSE(GmBoxTreeBoxQuery(tree, {}).Next());
    tree.Build(items, 2);
    EXPECT_EQ(Found(GmBoxTreeBoxQuery(tree, {})).size(), 100u);
}

static GmBoxTree Read(CClassicBufferMemory& buffer, u32 itemCount)
{
    // Writing has left the position at the end of the data.
    buffer.SetPosition(0);
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    GmBoxTree tree;
    tree.Archive(archive, itemCount);
    return tree;
}

TEST(BoxTree, RefusesDamagedFiles)
{
    std::vector<GmBoxTreeItem> items = RandomItems(5);
    GmBoxTree tree;
    tree.Build(items, 2);
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    tree.Archive(archive, 5);
    // Five items with a limit of 2 make 5 leaves and 2 inner nodes. Each node takes 28 bytes,
    // after 8 bytes for the version and the start of the array.
    EXPECT_EQ(buffer.Bytes.size(), 8 + 28 * tree.Nodes.size());
    EXPECT_EQ(Read(buffer, 5).Bounds, tree.Bounds);

    const CLogCapture quiet;
    EXPECT_THROW(Read(buffer, 4), CClassicBufferException); // the tree names a fifth item, but is read for four
    // The Link of the first node follows the 24 bytes of its box. Its lowest byte is enough for
    // the small lengths here.
    u8& link = buffer.Bytes[8 + 24];
    // A length of 0 would never lead on, and 8 reaches past the 7 nodes. Doubled, both are even
    // and so read as inner nodes.
    for (u32 length : { 0u, u32(tree.Nodes.size()) + 1 }) {
        link = u8(length * 2);
        EXPECT_THROW(Read(buffer, 5), CClassicBufferException) << length;
    }
}
