#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// Pictures and replays from a folder, one after the other.

// A slide holds a replay, a picture, or both. If it holds both, the picture covers the replay at first.
struct SGameSlide {
    CMwNodRef<CSystemFid> Replay = {}, Picture = {};
};
// Lists the slides of a folder: its replays, each with the picture of the same name, or all pictures if there is no
// replay. A file with tags in its name, as in "a#Rand,Fr.dds", is only shown if `tag` is one of them. The tag "Rand"
// has another meaning: one of the replays with this tag is drawn at random, and one of the pictures.
std::vector<SGameSlide> ListSlides(CSystemFids& folder, std::u16string_view tag = {});

// Returns the opacity of a picture that has been shown for `time`.
float GetSlideOpacity(u32 time, u32 duration, u32 fade);

struct SSlideShow {
    CMwNodRef<CSystemFids> Folder;
    // `DurationMs`: how long a picture without a replay is shown. `FadeMs`: how long it takes to fade in at the start
    // of that time, and again to fade out at the end.
    u32 DurationMs = 5000, FadeMs = 500;
    bool HoldsLast = false; // the last picture stays until the player skips it; the others cannot be skipped
};
// Returns true if the player has ended the show.
CMwRoutineOf<bool> ShowSlides(CGameCtnApp& app, SSlideShow show);

CMwRoutine ShowIntroSlides(CGameCtnApp& app);
