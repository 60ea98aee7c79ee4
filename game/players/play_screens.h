#pragma once

#include "core/gm/gm_2d.h"

// How those who play on one computer share its view.
struct SPlayScreens {
    u32 Count = 1;
    bool AreStacked = false; // two of them; else they stand side by side
};
std::vector<GmRect> GetScreenRects(const SPlayScreens& screens); // more than two are quarters
