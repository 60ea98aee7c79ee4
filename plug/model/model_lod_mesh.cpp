/*
 * Loads, saves and copies the levels of detail of a mesh, with the options for building visuals
 * from them. Three generations of level lists (chunks 0x000, 0x002 and 0x003) end up in the same
 * Levels vector. Only the newest one is written, and it alone stores where each mesh is placed.
 */
#include "plug/model/model_lod_mesh.h"

#include "core/bits.h"
#include "plug/model/model_mesh.h"

// Reads the levels of older files, which have one mesh each. The last levels may have no distance.
std::vector<SPlugModelLodLevel> ReadOldLodLevels(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CPlugModelMesh>> meshes;
    std::vector<float> distances;
    archive.DoNodList(&meshes);
    archive.DoArray(&distances);
    std::vector<SPlugModelLodLevel> levels(meshes.size());
    for (u32 i = 0; i < meshes.size(); ++i) {
        // The old layout has no placement, so each mesh gets the default one.
        levels[i].Meshes.push_back({ meshes[i], {} });
        // With three meshes and two distances, the third level keeps the largest float as its
        // distance and so has no far limit.
        if (i < distances.size()) levels[i].Distance = distances[i];
    }
    return levels;
}

// Chunk 0x004 holds just this, and chunk 0x005 holds it followed by the split grid. The order of
// the values is therefore fixed by both.
static void DoOptimGroup(CPlugModelLodMesh& lodMesh, CClassicArchive& archive)
{
    DoBits(archive, &lodMesh.OptimFlags);
    lodMesh.OptimGroupId.Archive(archive);
}

// Also the whole content of the old chunk 0x001, so nothing can be added here without breaking
// that chunk.
static void DoOptimSplitGrid(CPlugModelLodMesh& lodMesh, CClassicArchive& archive)
{
    lodMesh.OptimSplitGridCellSize.Archive(archive);
    lodMesh.OptimSplitGridOrigin.Archive(archive);
}

MW_CLASS_TABLE(CPlugModelLodMesh) = {
    .ClassId = 0x0909C000,
    .Factory = MwNew<CPlugModelLodMesh>,
    .Members = {
        VALUE(bool, OptimSplitGridIsUse, .Access = kRead, GET(IsSplitGridUsed)),
        FIELD(OptimSplitGridCellSize),
        FIELD(OptimSplitGridOrigin),
        VALUE(CFastString, OptimGroupId, GET(GetOptimGroupName), SET(SetOptimGroupName)),
        BITS(OptimIsCreateSubInfluences, OptimFlags),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& lodMesh, CClassicArchive& archive) { lodMesh.Levels = ReadOldLodLevels(archive); }},
        {0x001, kReadOnly, [](Self& lodMesh, CClassicArchive& archive) { DoOptimSplitGrid(lodMesh, archive); }},
        {0x002, kReadOnly, [](Self& lodMesh, CClassicArchive& archive) {
            archive.DoCount(&lodMesh.Levels, 12);
            for (SPlugModelLodLevel& level : lodMesh.Levels) {
                // This layout allows several meshes per level but no placement, so they are read
                // as plain references first and then given the default placement.
                CFastBuffer<CMwNodRef<CPlugModelMesh>> meshes;
                archive.DoNodList(&meshes);
                for (const CMwNodRef<CPlugModelMesh>& mesh : meshes) level.Meshes.push_back({ mesh, {} });
                archive.DoReal(&level.Distance);
            }
        }},
        {0x003, kSaved, [](Self& lodMesh, CClassicArchive& archive) {
            archive.DoCount(&lodMesh.Levels, 16);
            for (SPlugModelLodLevel& level : lodMesh.Levels) {
                DoPlacedList(&level.Meshes, archive);
                archive.DoReal(&level.Distance);
            }
        }},
        {0x004, kReadOnly, [](Self& lodMesh, CClassicArchive& archive) { DoOptimGroup(lodMesh, archive); }},
        {0x005, kSaved, [](Self& lodMesh, CClassicArchive& archive) {
            DoOptimGroup(lodMesh, archive);
            DoOptimSplitGrid(lodMesh, archive);
        }},
        {0x006, kSaved, [](Self& lodMesh, CClassicArchive& archive) {
            archive.DoCount(&lodMesh.IdValues, 8);
            for (SIdValue& pair : lodMesh.IdValues) {
                pair.Id.Archive(archive);
                archive.DoNat32(&pair.Value);
            }
        }},
    },
};

CPlugModelLodMesh::CPlugModelLodMesh(CPlugModelMesh* mesh)
{
    // The new level keeps its default distance, the largest float, so the mesh is not limited to a
    // range.
    Levels.resize(1);
    Levels[0].Meshes.push_back({ mesh, {} });
}

CMwNodRef<CPlugModelLodMesh> CPlugModelLodMesh::DeepCopy() const
{
    CMwNodRef<CPlugModelLodMesh> copy(new CPlugModelLodMesh);
    // Assigning through the data base copies the levels and options but leaves the node part of
    // the new object alone. At this point both objects still refer to the same meshes.
    static_cast<SPlugModelLodMeshData&>(*copy) = *this;
    // Each reference is replaced by a copy of its mesh, while the placements stay as they are.
    // Null entries remain null. A mesh listed twice is copied twice, so the copy no longer shares
    // it between the two places.
    for (SPlugModelLodLevel& level : copy->Levels)
        for (auto& [mesh, location] : level.Meshes)
            if (mesh) mesh = mesh->Copy();
    return copy;
}
