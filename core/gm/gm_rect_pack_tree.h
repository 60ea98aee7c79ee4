#pragma once

#include "platform/types.h"

#include <optional>
#include <vector>

// Finds places for rectangles within a larger one. Each place is cut from the first free part that is large enough. For
// u32 and float.
template <class T> class SRectPackTree {
public:
    struct SRect {
        T X, Y, Width, Height;
    };

    // `margin` is kept between the rectangles, not along the border. Free parts that are no wider or no higher than
    // `uselessSize` are given up. As long as all rectangles are wider and higher than `uselessSize`, giving up these
    // parts only saves time, and changes no places.
    SRectPackTree(T width, T height, T margin = 0, T uselessSize = 0)
        : m_Free{ { 0, 0, width, height } }, m_Margin(margin), m_UselessSize(uselessSize)
    {
    }
    std::optional<SRect> Add(T width, T height); // returns nothing if there is no room

private:
    std::vector<SRect> m_Free; // the parts that are still free, in the order in which Add tries them
    T m_Margin, m_UselessSize;
};
