#pragma once

#include "core/gm/gm_2d.h"

// How the players at one computer share its view.
struct SPlayScreens {
    u32 Count = 1;
    bool AreStacked = false; // two screens, one above the other; else they stand side by side
};
std::vector<GmRect> GetScreenRects(const SPlayScreens& screens); // three or four screens have a quarter each
