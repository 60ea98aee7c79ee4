#pragma once

#include "core/gm/gm_2d.h"

// How the screen is divided between the players at one computer.
struct SPlayScreens {
    u32 Count = 1;
    bool AreStacked = false; // two screens, one above the other; else they stand side by side
};
std::vector<GmRect> GetScreenRects(const SPlayScreens& layout); // returns four quarters for three players, too
