/*
 * Drops unused entries from a mesh's list of bone ids, and checks a mesh against the limits on
 * bones.
 */
#include "plug/model/mesh/influences.h"

#include "plug/model/model_mesh.h"

void CompactInfluences(CPlugModelMesh& mesh)
{
    std::vector<u32> newIndices(mesh.InfluenceIds.size());
    for (const u32 influence : mesh.InfluenceIndices) newIndices[influence] = 1;
    std::vector<CMwId> used;
    for (u32 i = 0; i < newIndices.size(); ++i) {
        if (newIndices[i]) used.push_back(mesh.InfluenceIds[i]);
        // If only bones 0 and 2 of three are used, this gives 0, 0, 1. The entry of an unused bone
        // is never read.
        newIndices[i] = u32(used.size()) - 1;
    }
    mesh.InfluenceIds = std::move(used);
    for (u32& influence : mesh.InfluenceIndices) influence = newIndices[influence];
}

const char* FindInfluenceCountFault(const CPlugModelMesh& mesh)
{
    const bool isTooMuch = mesh.VertexInfluenceCount > 4 || mesh.InfluenceIds.size() > 256;
    return isTooMuch ? "A mesh has too many bones: it can have 256, and each vertex 4." : nullptr;
}
