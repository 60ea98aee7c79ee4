/*
 * Builds a tree of boxes as one flat list of nodes, and stores and checks that list. AddRange
 * writes a node before its two parts and can set its Link only after both are complete.
 * UpdateBounds then merges the boxes of the topmost nodes. Archive does the same after reading,
 * but only once every link has been checked.
 */
#include "core/gm/gm_box_tree.h"

#include "core/archive.h"

#include <algorithm>

void GmBoxTree::Build(std::span<GmBoxTreeItem> items, u32 maxUnsplitItems)
{
    Nodes.clear();
    Nodes.reserve(items.size() * 2);
    // With a limit of 0, Split would divide a single item into none and one, and AddRange would
    // never end.
    AddRange(items, std::max(maxUnsplitItems, 1u));
    UpdateBounds();
}

// Splits the items along the axis on which their centres are spread most. Items whose centres lie above the mean come
// first. If one part would get less than about a third of the items, each part gets half of them.
static size_t Split(std::span<GmBoxTreeItem> items)
{
    const size_t count = items.size();
    const float share = 1 / float(count);
    GmVec3 mean, variance;
    for (const GmBoxTreeItem& item : items) mean += item.Box.Center;
    mean *= share;
    for (const GmBoxTreeItem& item : items) {
        const GmVec3 d = item.Box.Center - mean;
        variance += { d.x * d.x, d.y * d.y, d.z * d.z };
    }
    variance *= share;
    u32 axis = variance.y > variance.x ? 1 : 0;
    if (variance.z > variance[axis]) axis = 2;

    size_t above = 0;
    for (GmBoxTreeItem& item : items)
        if (item.Box.Center[axis] > mean[axis]) std::swap(item, items[above++]);
    const size_t third = count / 3;
    // Of 10 items, 4 or 5 above the mean are accepted, while 2 lead to a split at 5. If all
    // centres coincide, `above` is 0 and the halves still leave both parts smaller than the whole.
    return third < above && above + third + 1 < count ? above : count / 2;
}

void GmBoxTree::AddRange(std::span<GmBoxTreeItem> items, u32 maxUnsplitItems)
{
    if (items.size() <= maxUnsplitItems) {
        // These leaves get no common node of their own. An Index must stay below 2^31 to fit
        // beside the leaf bit.
        for (const GmBoxTreeItem& item : items) Nodes.push_back({ item.Box, item.Index * 2 + 1 });
        return;
    }
    const size_t node = Nodes.size();
    Nodes.emplace_back();
    for (const GmBoxTreeItem& item : items) Nodes[node].Box.AddBox(item.Box);
    const size_t split = Split(items);
    AddRange(items.first(split), maxUnsplitItems);
    AddRange(items.subspan(split), maxUnsplitItems);
    // Three items split down to single ones make 5 nodes, so the Link of the first is 10. Even
    // numbers mark inner nodes.
    Nodes[node].Link = u32(Nodes.size() - node) * 2;
}

void GmBoxTree::UpdateBounds()
{
    Bounds = {};
    for (size_t i = 0; i < Nodes.size(); i += Nodes[i].GetLength()) Bounds.AddBox(Nodes[i].Box);
}

void GmBoxTree::Archive(CClassicArchive& archive, u32 itemCount)
{
    u32 version = 1;
    archive.DoNat32(&version);
    archive.DoArray(&Nodes);
    if (archive.IsWriting) return;
    for (size_t i = 0; i < Nodes.size(); ++i) {
        const GmBoxTreeNode& node = Nodes[i];
        // A length of 0 would hold UpdateBounds and every query that misses the box at the same
        // node for ever.
        const bool isSound =
            node.IsLeaf() ? node.GetItem() < itemCount : node.GetLength() > 0 && node.GetLength() <= Nodes.size() - i;
        if (isSound) continue;
        // Whoever catches the exception finds an empty tree instead of a half-checked one.
        Clear();
        archive.ThrowCorrupted("Corrupted box tree");
    }
    UpdateBounds();
}
