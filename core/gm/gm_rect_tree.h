#pragma once

#include "core/gm/gm_2d.h"

inline bool GmRectContainsPoint(const GmRect& rect, GmVec2 point) // points on the edges of `rect` are outside
{
    return rect.XMin < point.x && point.x < rect.XMax && rect.YMin < point.y && point.y < rect.YMax;
}

inline GmRect Union(const GmRect& a, const GmRect& b)
{
    return { std::min(a.XMin, b.XMin), std::min(a.YMin, b.YMin), std::max(a.XMax, b.XMax), std::max(a.YMax, b.YMax) };
}

// Finds items by their rectangles, as GmBoxTree does by boxes. The nodes are listed depth first: each is followed by
// the nodes within it.
struct GmRectTree {
    struct SItem {
        GmRect Rect;
        u32 Index; // the number by which queries name this item
    };
    struct SNode {
        GmRect Rect;
        // For an item an odd number: Index * 2 + 1. For other nodes an even one: twice the number of nodes up to the
        // next sibling.
        u32 Link;
    };

    void Build(std::span<SItem> items, u32 maxUnsplitItems); // brings the items into the order of the tree

    std::vector<SNode> Nodes;
};

// Each call of Next finds one more item that `rect` overlaps or touches. Next returns false after the last item.
class GmRectTreeQuery {
public:
    GmRectTreeQuery(const GmRectTree& tree, const GmRect& rect) : m_Nodes(tree.Nodes), m_Rect(rect) {}
    bool Next();

    u32 Current = 0;

private:
    std::span<const GmRectTree::SNode> m_Nodes;
    GmRect m_Rect;
    size_t m_Cursor = 0;
};
