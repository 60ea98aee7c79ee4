#pragma once

#include "core/gm/gm_2d.h"

// Where the table of scores hangs from the upper edge of a shared screen.
enum class EScorePosition : u32 { Left, Middle, Right };

// How the screen is divided between the players at one computer.
struct SPlayScreens {
    u32 Count = 1;
    bool AreStacked = false; // two screens, one above the other; else they stand side by side
    EScorePosition Score = EScorePosition::Right;
};
std::vector<GmRect> GetScreenRects(const SPlayScreens& layout); // returns four quarters for three players, too
