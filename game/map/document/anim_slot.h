#pragma once

#include "core/archive_fields.h"
#include "core/id.h"

// Where something of the animation library stands on a map: its position are the second to the fourth value.
struct SGameCtnAnimSlot {
    void Archive(CClassicArchive& archive) { DoFields(archive, Values, Id); }

    std::array<float, 6> Values = {};
    CMwId Id;
};
