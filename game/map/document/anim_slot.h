#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// A place on a map for an animation. `AnimId` names the animation in the map's AnimLibrary.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, YawAndPosition, AnimId); }

    std::array<float, 6> YawAndPosition = {}; // the yaw, then x, y and z; the last two are only stored
    CMwId AnimId;
};
