#pragma once

#include "core/commands/routine.h"
#include "game/clips/clip.h"
#include "game/clips/media_context.h"
#include "game/media_tracker/shoot_params.h"

#include <optional>

struct SMediaShot {
    CMwNodRef<CGameCtnMediaClip> Clip;
    CMwNodRef<CGameCtnMediaContext> Context;
    // null: the video parameters of the clip or, if it has none, new ones
    CMwNodRef<CGameCtnMediaShootParams> Params = {};
    struct SRange {
        float Start, End;
    };
    std::vector<SRange> Ranges = {}; // none: the whole clip
    float StartOffset = 0;           // how many seconds after the start of each range the shot begins
};

// Returns the parts of the clip that its shoot blocks mark for videos, or nothing if the clip has no such blocks.
std::vector<SMediaShot::SRange> GetShootRanges(const CGameCtnMediaClip& clip);

// Plays a clip, one step in each frame of the engine, and writes a video of each range. If `Params` asks for a picture
// with a duration, writes a picture instead, which takes in all of this time, like a long exposure. Returns false if
// the user cancels.
CMwRoutineOf<bool> ShootClip(SMediaShot shot);

// Takes a picture of the scene as it is now. Returns false if there is no display.
CMwRoutineOf<bool> ShootPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params);
