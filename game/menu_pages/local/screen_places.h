#pragma once

#include "game/players/play_screens.h"

// Where things lie in a small picture that shows how several players share the screen. x grows to the left, y to the
// top.
struct SPreviewPlaces {
    // The upper left corner of each screen. For three players, a fourth screen stays without a player.
    std::vector<GmVec2> Screens;
    GmVec2 ScreenSize;
    // The point at which the score hangs from the picture's upper edge: the left end, the middle or the right end. The
    // score stays inside the picture.
    GmVec2 Score;
};
SPreviewPlaces PlaceScreensInPreview(GmVec2 size, SPlayScreens layout);
