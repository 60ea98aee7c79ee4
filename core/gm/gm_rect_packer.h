#pragma once

#include "core/gm/gm_2d.h"

// Lays rectangles side by side in little room, the larger ones first.
struct GmRectPacker {
    // Returns how each rectangle must be moved. The largest stays where it is, and the others go to its right and above
    // it. Rectangles whose size is negative or not finite stay too, and all stay if none has an area.
    std::vector<GmIso3> Pack() const;

    std::vector<GmRect> RectsToPack;
    float Margin = 0; // between the rectangles
};
