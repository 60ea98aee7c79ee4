/*
 * Places each rectangle in a corner of the first free part that can hold it, then puts what
 * remains back as up to two smaller free parts.
 */
#include "plug/file/rect_pack_tree.h"

#include <algorithm>

std::optional<SRectPackTree::SRect> SRectPackTree::Add(u32 width, u32 height)
{
    auto at =
        std::ranges::find_if(m_Free, [&](const SRect& free) { return free.Width >= width && free.Height >= height; });
    if (at == m_Free.end()) return std::nullopt;
    const SRect free = *at;
    at = m_Free.erase(at);

    // The first cut goes all the way across, and leaves the larger rest in one piece.
    const u32 restWidth = free.Width - width, restHeight = free.Height - height;
    const bool isVertical = restHeight < restWidth;
    const SRect beside = { free.X + width, free.Y, restWidth, isVertical ? free.Height : height };
    const SRect above = { free.X, free.Y + height, isVertical ? width : free.Width, restHeight };
    // Each insertion goes before the last, so the smaller rest is tried first. Placing 4 x 2 in 10
    // x 10 leaves 6 x 2, then 10 x 8.
    for (const SRect& rest : { isVertical ? beside : above, isVertical ? above : beside })
        if (rest.Width && rest.Height) at = m_Free.insert(at, rest);
    UsedArea += u64(width) * height;
    return SRect{ free.X, free.Y, width, height };
}
