/*
 * Describes the members of CPlugBitmapDecals to the class system and derives its list of models
 * from the decal sets.
 */
#include "plug/shading/effects/bitmap_decals.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugBitmapDecals) = {
    .ClassId = 0x09105000,
    .Factory = MwNew<CPlugBitmapDecals>,
    .Members = {
        NODE(DecalModels, CPlugDecalModel),
        VALUE(u32, DecalSetCount, .Access = kRead, GET(GetDecalSetCount)),
        FIELD(CellSizeX),
        FIELD(CellSizeY),
        FIELD(CellSizeZ),
    },
};
// clang-format on

void CPlugBitmapDecals::RebuildDecalModels()
{
    // Starts from nothing, so models that no record uses any more drop out. Records without a
    // model add nothing.
    DecalModels.clear();
    for (const auto& set : DecalSets)
        for (const SBitmapDecalRecord& record : set)
            if (record.Model && !std::ranges::count(DecalModels, record.Model.Get(), &CMwNodRef<CPlugDecalModel>::Get))
                DecalModels.push_back(record.Model);
}
