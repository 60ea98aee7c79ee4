#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

// Triangles. Each corner has an index of its own for each attribute.
struct SPlugOpModelMesh {
    enum EAttribute : u32 { kPositions, kNormals, kColors, kUvs0, kUvs1, kAttributeCount };

    bool Has(u32 attribute) const { return AttributeFlags >> attribute & 1; }
    bool HasTriangleValues() const { return TriangleFlags & 1; }

    u32 TriangleCount = 0, AttributeFlags = 0, TriangleFlags = 0;
    std::vector<GmVec3> Positions, Normals;
    std::vector<u32> Colors;
    std::vector<GmVec2> Uvs0, Uvs1;
    std::array<std::vector<u32>, kAttributeCount> CornerIndices; // three for each triangle
    std::vector<u32> TriangleValues;
};

struct SPlugOpModelGroup {
    std::vector<u32> MeshInstanceIndices, IdInstanceIndices;
};

struct SPlugOpModelValuePairs {
    std::vector<u32> Firsts, Seconds;
};

// The lists in each of these pairs are equally long: MeshInstanceMeshes and MeshInstanceItems, IdInstanceIds and
// IdInstanceItems, and the two lists of a value pair. Indices are as the file gave them: code that uses one must check
// it first.
struct SPlugOpModelData {
    std::vector<CMwId> ItemIds;
    std::vector<u32> ItemWords; // one number for each entry of `ItemIds`
    std::vector<std::array<u8, 28>> ItemRecords;
    std::vector<CMwId> IdsB;
    std::vector<CMwId> IdsC;
    std::vector<SPlugOpModelMesh> Meshes;
    std::vector<u32> MeshInstanceMeshes, MeshInstanceItems;
    std::vector<u32> IdInstanceIds, IdInstanceItems; // positions in IdsC and in ItemIds
    std::vector<SPlugOpModelGroup> Groups;
    std::vector<SPlugOpModelValuePairs> ValuePairs;
    std::vector<u32> RootInstances; // positions in the lists of mesh instances
};

// A model as one compact block of lists. The engine only loads and saves it.
class CPlugOpModel : public CMwNod {
    MW_CLASS(CPlugOpModel, CMwNod)

    SPlugOpModelData Data;
};
