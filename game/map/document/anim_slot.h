#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// A place on a map for an animation of the map's AnimLibrary, which `AnimId` names.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, YawAndPosition, AnimId); }

    std::array<float, 6> YawAndPosition = {}; // the yaw, then x, y and z; two more are only stored
    CMwId AnimId;
};
