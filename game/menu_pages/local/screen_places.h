#pragma once

#include "game/players/play_screens.h"

enum class EScorePosition : u32 { Left, Middle, Right };

// The places of several players' screens in a miniature of the given size. A place is the corner of a screen with the
// greatest x and y, which is the upper left one.
struct SScreenPlaces {
    std::vector<GmVec2> Screens; // where the screens are; three players leave a fourth place free
    GmVec2 ScreenSize;
    GmVec2 Score;
};
SScreenPlaces PlaceScreens(GmVec2 size, SPlayScreens screens, EScorePosition score);
