#pragma once

#include "core/gm/gm_2d.h"

inline bool GmRectContainsPoint(const GmRect& rect, GmVec2 point) // not on its edges
{
    return rect.XMin < point.x && point.x < rect.XMax && rect.YMin < point.y && point.y < rect.YMax;
}

inline GmRect Union(const GmRect& a, const GmRect& b)
{
    return { std::min(a.XMin, b.XMin), std::min(a.YMin, b.YMin), std::max(a.XMax, b.XMax), std::max(a.YMax, b.YMax) };
}

// Finds items by their rectangles, as GmBoxTree does by boxes. Nodes lie depth first, each followed by what it holds.
struct GmRectTree {
    struct SItem {
        GmRect Rect;
        u32 Index; // what queries name
    };
    struct SNode {
        GmRect Rect;
        u32 Link; // item * 2 + 1, or twice the number of nodes from this one to its next sibling
    };

    void Build(std::span<SItem> items, u32 leafSize); // brings the items into the order of the tree

    std::vector<SNode> Nodes;
};

// Each call of Next leads to one more item that the rectangle overlaps or touches.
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
