#pragma once

#include "platform/types.h"

#include <optional>
#include <vector>

// Finds places for rectangles in a larger one, by cutting the first free part that holds them. For u32 and float.
template <class T> class SRectPackTree {
public:
    struct SRect {
        T X, Y, Width, Height;
    };

    // The margin is kept between the rectangles, not along the border. Rests no wider or no higher than the waste are
    // given up: with rectangles that are all larger it places the same, and faster.
    SRectPackTree(T width, T height, T margin = 0, T waste = 0)
        : m_Free{ { 0, 0, width, height } }, m_Margin(margin), m_Waste(waste)
    {
    }
    std::optional<SRect> Add(T width, T height); // none when there is no room

private:
    std::vector<SRect> m_Free; // the free leaves of the tree of cuts, in its order
    T m_Margin, m_Waste;
};
