#pragma once

#include "core/buffer.h"
#include "core/gm/gm_box.h"

struct GmBoxTreeItem {
    GmBoxAligned Box;
    u32 Index; // the number by which queries name this item
};

// In the list of nodes, each node is followed by all nodes below it. So a query only walks forward: if it does not meet
// the box of a node, it steps over the nodes below. Files hold the nodes as they are in memory.
struct GmBoxTreeNode {
    GmBoxAligned Box;
    // For a leaf, the Index of its item * 2 + 1. For other nodes, twice the number of nodes that a query steps over:
    // this one and all below it.
    u32 Link;

    bool IsLeaf() const { return Link & 1; }
    u32 GetItem() const { return Link >> 1; }
    u32 GetLength() const { return IsLeaf() ? 1 : Link >> 1; }
};
static_assert(sizeof(GmBoxTreeNode) == 28);

// Finds items by their boxes without looking at them all.
class GmBoxTree {
public:
    void Build(std::span<GmBoxTreeItem> items, u32 maxUnsplitItems); // brings the items into the order of the tree
    void Clear() { *this = {}; }
    void UpdateBounds();
    void Archive(CClassicArchive& archive, u32 itemCount);

    CFastBuffer<GmBoxTreeNode> Nodes;
    GmBoxAligned Bounds;

private:
    void AddRange(std::span<GmBoxTreeItem> items, u32 maxUnsplitItems);
};

// Each call of Next leads to one more item whose box is met: for (query; query.Next();) use(query.Current);
class GmBoxTreeQuery {
public:
    explicit GmBoxTreeQuery(const GmBoxTree& tree) : m_Nodes(tree.Nodes) {}

    u32 Current = 0;

protected:
    template <class Meets> bool FindNext(const Meets& meets)
    {
        while (m_Cursor < m_Nodes.size()) {
            const GmBoxTreeNode& node = m_Nodes[m_Cursor];
            const bool isMet = meets(node.Box);
            m_Cursor += isMet ? 1 : node.GetLength();
            if (isMet && node.IsLeaf()) {
                Current = node.GetItem();
                return true;
            }
        }
        return false;
    }

private:
    std::span<const GmBoxTreeNode> m_Nodes;
    size_t m_Cursor = 0;
};

class GmBoxTreeBoxQuery : public GmBoxTreeQuery {
public:
    GmBoxTreeBoxQuery(const GmBoxTree& tree, const GmBoxAligned& box) : GmBoxTreeQuery(tree), m_Box(box) {}
    bool Next()
    {
        return FindNext([this](const GmBoxAligned& box) { return box.Intersects(m_Box); });
    }

private:
    GmBoxAligned m_Box;
};

class GmBoxTreeSegmentQuery : public GmBoxTreeQuery {
public:
    GmBoxTreeSegmentQuery(const GmBoxTree& tree, const GmVec3& from, const GmVec3& to)
        : GmBoxTreeQuery(tree), m_Middle((from + to) * 0.5f), m_Half((to - from) * 0.5f)
    {
    }
    bool Next()
    {
        return FindNext([this](const GmBoxAligned& box) { return box.IntersectsSegment(m_Middle, m_Half); });
    }

private:
    GmVec3 m_Middle, m_Half;
};
