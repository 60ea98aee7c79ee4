#include "plug/model/model_lod_mesh.h"

#include "plug/model/model_mesh.h"

MW_CLASS_TABLE(CPlugModelLodMesh) = {
    .ClassId = 0x0909C000,
    .Factory = MwNew<CPlugModelLodMesh>,
    .Members = {
        VALUE(bool, OptimSplitGridIsUse, .Access = kRead, GET(IsSplitGridUsed)),
        FIELD(OptimSplitGridCellSize),
        FIELD(OptimSplitGridOrigin),
        VALUE(CFastString, OptimGroupId, GET(GetOptimGroupName), SET(SetOptimGroupName)),
        VALUE(bool, OptimIsCreateSubInfluences, GET(IsCreateSubInfluences), SET(SetIsCreateSubInfluences)),
    },
};

CPlugModelLodMesh::CPlugModelLodMesh(CPlugModelMesh* mesh) : Levels(1) { Levels[0].Meshes.push_back({ mesh, {} }); }
