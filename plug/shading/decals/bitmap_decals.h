#pragma once

#include "core/buffer.h"
#include "plug/shading/decals/decal_placement.h"

// The decals that an editor has placed on one bitmap, in one or more sets.
class CPlugBitmapDecals : public CPlug {
    MW_CLASS(CPlugBitmapDecals, CPlug)

    void RebuildDecalModels(); // lists the models of the sets, in the order of their first use

    std::vector<std::vector<SDecalPlacement>> DecalSets;
    CFastBuffer<CMwNodRef<CPlugDecalModel>> DecalModels;
    u32 CellSizeX = 0, CellSizeY = 0, CellSizeZ = 0;

private:
    u32 GetDecalSetCount() const { return u32(DecalSets.size()); }
    void ArchiveSets(CClassicArchive& archive);
};
