#pragma once

#include "platform/types.h"

#include <optional>
#include <vector>

// Finds places for rectangles in a larger one, by cutting the first free part that holds them.
class SRectPackTree {
public:
    struct SRect {
        u32 X, Y, Width, Height;
    };

    SRectPackTree(u32 width, u32 height) : m_Free{ { 0, 0, width, height } } {}
    std::optional<SRect> Add(u32 width, u32 height); // none when there is no room

    u64 UsedArea = 0;

private:
    std::vector<SRect> m_Free; // the free leaves of the tree of cuts, in its order
};
