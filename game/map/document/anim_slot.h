#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// The place of an object from the animation library on a map. Values[0] is its yaw, and Values[1] to Values[3] are its
// position.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, Values, Id); }

    std::array<float, 6> Values = {};
    CMwId Id;
};
