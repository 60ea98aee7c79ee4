#include "game/map/catalog/solid_decals.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnSolidDecals) = {
    .ClassId = 0x03121000,
    .Factory = MwNew<CGameCtnSolidDecals>,
    .Members = {
        FIELD(Name),
        FIELD(TypeId),
        FIELD(TypeIntensity),
        FIELD(DecalFrequency),
        VALUE(u32, DecalsCount, .Access = kRead, GET(GetDecalsCount)),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(u32(), u32(), bool(), it.TypeId, it.TypeIntensity)},
        {0x001, kSaved, STORES(u32(2), it.DecalSet)},
        {0x002, kSaved, STORES(it.Name)},
        {0x003, kSaved, STORES(it.TypeId, it.TypeIntensity)},
        {0x004, kSaved, STORES(it.DecalFrequency)},
    },
};
// clang-format on
