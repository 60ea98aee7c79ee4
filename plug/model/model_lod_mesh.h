#pragma once

#include "core/id.h"
#include "plug/model/placed.h"

#include <limits>

class CPlugModelMesh;

// One level of detail. Its meshes are shown where the camera is nearer than `Distance`, but too far away for the finer
// levels. The last level is also shown at greater distances.
struct SPlugModelLodLevel {
    float Distance = std::numeric_limits<float>::max();
    CFastBuffer<SPlugPlaced<CPlugModelMesh>> Meshes;
};
std::vector<SPlugModelLodLevel> ReadOldLodLevels(CClassicArchive& archive);

// The data of a CPlugModelLodMesh, which can be copied as a value. The copy refers to the same meshes.
struct SPlugModelLodMeshData {
    struct SIdValue {
        CMwId Id;
        u32 Value;
    };

    std::vector<SPlugModelLodLevel> Levels; // the finest first
    struct SFlags {
        bool OptimIsCreateSubInfluences : 1 = false;
        u32 Others : 31 = 0;
    } OptimFlags;
    CMwId OptimGroupId;
    GmVec3 OptimSplitGridCellSize, OptimSplitGridOrigin;
    std::vector<SIdValue> IdValues;
};

// One thing in all its levels of detail, with the options for turning its meshes into visuals.
class CPlugModelLodMesh : public CMwNod, public SPlugModelLodMeshData {
    MW_CLASS(CPlugModelLodMesh, CMwNod)

    CPlugModelLodMesh() = default;
    explicit CPlugModelLodMesh(CPlugModelMesh* mesh); // one level with one mesh
    CMwNodRef<CPlugModelLodMesh> DeepCopy() const;

    bool IsSplitGridUsed() const { return SquaredLength(OptimSplitGridCellSize) > 1e-10f; }

private:
    CFastString GetOptimGroupName() const { return OptimGroupId.GetText(); }
    void SetOptimGroupName(const CFastString& name) { OptimGroupId.SetName(name); }
};
