#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// Pictures and replays from a folder, one after the other.

// A replay, behind its picture at first, or one of them alone.
struct SGameSlide {
    CMwNodRef<CSystemFid> Replay = {}, Picture = {};
};
// The tags in a file's name, "a#Rand,Fr.dds", say when it is shown: of those with "Rand" one is drawn.
std::vector<SGameSlide> ListSlides(CSystemFids& folder, std::u16string_view tag = {});

// Of a picture that has been shown for so long.
float GetSlideOpacity(u32 time, u32 duration, u32 fade);

struct SSlideShow {
    CMwNodRef<CSystemFids> Folder;
    u32 DurationMs = 5000, FadeMs = 500; // of each picture
    bool HoldsLast = false;              // until somebody presses a key, which does nothing before
};
// True when the player has ended it.
CMwRoutineOf<bool> ShowSlides(CGameCtnApp& app, SSlideShow show);

CMwRoutine ShowIntroSlides(CGameCtnApp& app);
