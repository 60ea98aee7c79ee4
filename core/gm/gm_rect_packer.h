#pragma once

#include "core/gm/gm_2d.h"

// Lays rectangles side by side in little room, the larger ones first.
struct GmRectPacker {
    // How each rectangle is to be moved. The largest stays where it is, and the others follow to its right and above.
    // Those without a finite area stay too, and so do all when none has an area.
    std::vector<GmIso3> Pack() const;

    std::vector<GmRect> Rects;
    float Margin = 0; // between them
};
