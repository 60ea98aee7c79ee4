#include "game/map/blocks/waypoint_special_property.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameWaypointSpecialProperty) = {
    .ClassId = 0x0313B000,
    .Factory = MwNew<CGameWaypointSpecialProperty>,
    .Members = {
        FIELD(Tag),
        FIELD(Order),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version) || version == 0) return;
            if (version == 1) // waypoints used to be numbered
                it.Tag = "Spawn" + std::to_string(ReadField<u32>(archive));
            else
                DoFields(archive, it.Tag);
            DoFields(archive, it.Order))},
    },
};
// clang-format on
