#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// A place on a map for an animation of the map's AnimLibrary, which `AnimId` names. Values[0] is the yaw, and Values[1]
// to Values[3] are the position.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, YawAndPosition, AnimId); }

    std::array<float, 6> YawAndPosition = {};
    CMwId AnimId;
};
