#include "core/gm/gm_rect_pack_tree.h"

template <class T> auto SRectPackTree<T>::Add(T width, T height) -> std::optional<SRect>
{
    for (auto at = m_Free.begin(); at != m_Free.end(); ++at) {
        const SRect free = *at;
        const T marginX = free.X > 0 ? m_Margin : 0, marginY = free.Y > 0 ? m_Margin : 0;
        const T takenWidth = width + marginX, takenHeight = height + marginY;
        if (free.Width < takenWidth || free.Height < takenHeight) continue;

        // What is left of `free` becomes two rectangles, `beside` and `above`. The corner between them goes to `beside`
        // if more is left of the width than of the height, and else to `above`. Later calls first try the rectangle
        // without the corner.
        const T restWidth = free.Width - takenWidth, restHeight = free.Height - takenHeight;
        const bool isVertical = restHeight < restWidth;
        const SRect beside = { free.X + takenWidth, free.Y, restWidth, isVertical ? free.Height : takenHeight };
        const SRect above = { free.X, free.Y + takenHeight, isVertical ? takenWidth : free.Width, restHeight };
        at = m_Free.erase(at);
        for (const SRect& rest : { isVertical ? beside : above, isVertical ? above : beside })
            if (rest.Width > m_UselessSize && rest.Height > m_UselessSize) at = m_Free.insert(at, rest);
        return SRect{ free.X + marginX, free.Y + marginY, width, height };
    }
    return std::nullopt;
}

template class SRectPackTree<u32>;
template class SRectPackTree<float>;
