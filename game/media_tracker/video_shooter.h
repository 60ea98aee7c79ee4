#pragma once

#include "core/commands/routine.h"
#include "game/clips/clip.h"
#include "game/clips/media_context.h"
#include "game/media_tracker/shoot_params.h"

#include <optional>

struct SMediaShot {
    CMwNodRef<CGameCtnMediaClip> Clip;
    CMwNodRef<CGameCtnMediaContext> Context;
    CMwNodRef<CGameCtnMediaShootParams> Params = {}; // null: those of the clip, or the usual ones
    struct SRange {
        float Start, End;
    };
    std::vector<SRange> Ranges = {}; // none: the whole clip
    float StartOffset = 0;           // in seconds
};

// Its blocks may say what of it a video shows.
std::vector<SMediaShot::SRange> GetShootRanges(const CGameCtnMediaClip& clip);

// Plays a clip in steps of a fixed length, a frame of the engine for each, and writes what is drawn: a video of each
// range, or one picture that takes in all of it. False: the user has cancelled it.
CMwRoutineOf<bool> ShootClip(SMediaShot shot);

// One moment, as the scene stands. False: there is no display.
CMwRoutineOf<bool> ShootPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CGameCtnMediaShootParams> params);
