/*
 * Tries to place all rectangles in a fresh SRectPackTree, and repeats this with a larger room
 * until each has found a place.
 */
#include "core/gm/gm_rect_packer.h"

#include "core/gm/gm_rect_pack_tree.h"

#include <algorithm>

std::vector<GmIso3> GmRectPacker::Pack() const
{
    const auto areaOf = [this](size_t i) { return RectsToPack[i].GetSize().x * RectsToPack[i].GetSize().y; };
    std::vector<size_t> order;
    float total = 0;
    for (size_t i = 0; i < RectsToPack.size(); ++i) {
        const GmVec2 size = RectsToPack[i].GetSize();
        if (size.x < 0 || size.y < 0 || !std::isfinite(areaOf(i))) continue;
        order.push_back(i);
        total += areaOf(i);
    }
    std::vector<GmIso3> placements(RectsToPack.size());
    // This also covers an empty `order`. Below, order[0] exists and its area is above 0.
    if (total == 0) return placements;
    // Reversing the stable order puts the last of several equal areas first.
    std::ranges::stable_sort(order, {}, areaOf);
    std::ranges::reverse(order);

    const GmRect& largest = RectsToPack[order[0]];
    // A failed try leaves some placements behind, but the try that succeeds overwrites them all.
    const auto packInto = [&](GmVec2 size) {
        SRectPackTree<float> tree(size.x, size.y, Margin);
        return std::ranges::all_of(order, [&](size_t i) {
            const GmRect& rect = RectsToPack[i];
            const auto place = tree.Add(rect.GetSize().x, rect.GetSize().y);
            if (place)
                placements[i].Transl = { place->X - rect.XMin + largest.XMin, place->Y - rect.YMin + largest.YMin };
            return place.has_value();
        });
    };
    // The room has the shape of the largest rectangle. It begins with the area of all rectangles together, and grows
    // until they fit.
    const float tightest = std::sqrt(total / areaOf(order[0]));
    float growth = 1;
    // The first nine failures add 1% each, about 9.4% together, and later ones 2%.
    for (u32 failures = 1; !packInto(largest.GetSize() * (growth * tightest)); ++failures)
        growth *= failures < 10 ? 1.01f : 1.02f;
    return placements;
}
