/*
 * Stores the decals of a bitmap as a list of distinct models followed by the sets of placements,
 * which are read and written with the help of that list.
 */
#include "plug/shading/decals/bitmap_decals.h"

#include "core/archive.h"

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
    .Chunks = {
        {0x000, kSaved, [](Self& decals, CClassicArchive& archive) { decals.ArchiveSets(archive); }},
    },
};
// clang-format on

void CPlugBitmapDecals::ArchiveSets(CClassicArchive& archive)
{
    constexpr u32 kPlacementVersion = 2;
    u32 version = 0;
    if (!CheckChunkVersion(archive, &version)) return;
    for (u32* size : { &CellSizeX, &CellSizeY, &CellSizeZ }) archive.DoNat32(size);
    // The sets may have changed since the list was last built. It has to be complete before it is
    // written, and before the placements below use it.
    if (archive.IsWriting) RebuildDecalModels();
    archive.DoUnversionedNodList(&DecalModels);
    archive.DoCount(&DecalSets, 4);
    for (auto& set : DecalSets) ArchiveDecalPlacements(DecalModels, set, archive, kPlacementVersion);
}

void CPlugBitmapDecals::RebuildDecalModels()
{
    // The sets {A, B} and {B, C} give the list A, B, C. Decals without a model are passed over.
    DecalModels.clear();
    for (const auto& set : DecalSets)
        for (const SDecalPlacement& decal : set)
            if (decal.Model && !std::ranges::count(DecalModels, decal.Model)) DecalModels.push_back(decal.Model);
}
