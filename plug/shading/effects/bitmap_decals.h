#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/shading/effects/decal_model.h"

struct SBitmapDecalRecord {
    float U = 0, V = 0; // where it lies on the bitmap
    GmMat3 Rotation;
    CMwNodRef<CPlugDecalModel> Model;
    CMwId AtlasId;
    GmVec3 Size{ 1, 1, 1 };
    float Opacity = 1;
    bool FlipU = false;
};

// The decals that an editor has put on the surfaces with one bitmap.
class CPlugBitmapDecals : public CPlug {
    MW_CLASS(CPlugBitmapDecals, CPlug)

    void RebuildDecalModels(); // those of the records, in the order of their first use

    std::vector<std::vector<SBitmapDecalRecord>> DecalSets;
    CFastBuffer<CMwNodRef<CPlugDecalModel>> DecalModels;
    u32 CellSizeX = 0, CellSizeY = 0, CellSizeZ = 0;

private:
    u32 GetDecalSetCount() const { return u32(DecalSets.size()); }
};
