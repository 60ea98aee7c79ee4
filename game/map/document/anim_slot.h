#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// A place on a map for an animation. `AnimId` names the animation in the map's AnimLibrary.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, YawAndPosition, AnimId); }

    std::array<float, 6> YawAndPosition = {}; // yaw, x, y, z, and two values that are only kept for files
    CMwId AnimId;
};
