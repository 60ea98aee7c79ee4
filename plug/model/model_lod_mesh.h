#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "plug/model/placed.h"

#include <limits>

class CPlugModelMesh;

// The meshes shown up to a distance.
struct SPlugModelLodLevel {
    float Distance = std::numeric_limits<float>::max();
    std::vector<SPlugPlaced<CPlugModelMesh>> Meshes;
};

// One thing in all its levels of detail, and how its meshes become visuals.
class CPlugModelLodMesh : public CMwNod {
    MW_CLASS(CPlugModelLodMesh, CMwNod)

    CPlugModelLodMesh() = default;
    explicit CPlugModelLodMesh(CPlugModelMesh* mesh); // one level with one mesh

    bool IsSplitGridUsed() const { return SquaredLength(OptimSplitGridCellSize) > 1e-10f; }

    struct SIdValue {
        CMwId Id;
        u32 Value;
    };

    std::vector<SPlugModelLodLevel> Levels; // from the finest
    u32 OptimFlags = 0;
    CMwId OptimGroupId;
    GmVec3 OptimSplitGridCellSize, OptimSplitGridOrigin;
    std::vector<SIdValue> IdValues;

    bool IsCreateSubInfluences() const { return OptimFlags & 1; }
    void SetIsCreateSubInfluences(bool value) { OptimFlags = (OptimFlags & ~1u) | value; }

private:
    CFastString GetOptimGroupName() const { return OptimGroupId.GetText(); }
    void SetOptimGroupName(const CFastString& name) { OptimGroupId.SetName(name); }
};
