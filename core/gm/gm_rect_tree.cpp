#include "core/gm/gm_rect_tree.h"

namespace {

using CItems = std::span<GmRectTree::SItem>;

// Sorts the items into two groups and returns the size of the first group. The items are divided at the mean of their
// centres, on the axis along which the centres spread most. If one group would be much smaller, the list is halved
// instead.
size_t Split(CItems items)
{
    const size_t count = items.size();
    GmVec2 mean, variance;
    for (const auto& item : items) mean = mean + item.Rect.GetCenter();
    mean = { mean.x / float(count), mean.y / float(count) };
    for (const auto& item : items) {
        const GmVec2 away = item.Rect.GetCenter() - mean;
        variance = variance + GmVec2{ away.x * away.x, away.y * away.y };
    }
    const auto axis = variance.y > variance.x ? &GmVec2::y : &GmVec2::x;
    size_t front = 0;
    for (auto& item : items)
        if (item.Rect.GetCenter().*axis > mean.*axis) std::swap(item, items[front++]);
    return count / 3 < front && front + 1 < count - count / 3 ? front : count / 2;
}

void AddRange(std::vector<GmRectTree::SNode>& nodes, CItems items, u32 maxUnsplitItems)
{
    if (items.size() <= maxUnsplitItems) {
        for (const auto& [rect, index] : items) nodes.push_back({ rect, index * 2 + 1 });
        return;
    }
    GmRect bounds = items[0].Rect;
    for (const auto& item : items) bounds = Union(bounds, item.Rect);
    const size_t first = nodes.size(), split = Split(items);
    nodes.push_back({ bounds, 0 });
    AddRange(nodes, items.first(split), maxUnsplitItems);
    AddRange(nodes, items.subspan(split), maxUnsplitItems);
    nodes[first].Link = u32(nodes.size() - first) * 2;
}

} // namespace

void GmRectTree::Build(std::span<SItem> items, u32 maxUnsplitItems)
{
    Nodes.clear();
    Nodes.reserve(2 * items.size());
    AddRange(Nodes, items, std::max(maxUnsplitItems, 1u));
}

bool GmRectTreeQuery::Next()
{
    while (m_Cursor < m_Nodes.size()) {
        const auto& [rect, link] = m_Nodes[m_Cursor];
        const bool isLeaf = link & 1, isMet = rect.Overlaps(m_Rect);
        m_Cursor += isLeaf || isMet ? 1 : link >> 1;
        if (isLeaf && isMet) {
            Current = link >> 1;
            return true;
        }
    }
    return false;
}
