#pragma once

#include "game/players/play_screens.h"

enum class EScorePosition : u32 { Left, Middle, Right };

// Places in a small picture that shows how several players share the screen. Each is the corner with the greatest x and
// y, which is the upper left one.
struct SScreenPlaces {
    std::vector<GmVec2> Screens; // for three players, a fourth place stays without a player
    GmVec2 ScreenSize;
    GmVec2 Score;
};
SScreenPlaces PlaceScreens(GmVec2 size, SPlayScreens screens, EScorePosition score);
