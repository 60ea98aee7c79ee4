#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "plug/model/index_runs.h"

class CPlugModelMesh;

// The polygons, sprites and lines of a mesh that become a mesh of their own, in the order of these lists.
struct SMeshSelection {
    CIndexRuns Polygons, Sprites, Lines;
};

// Chooses parts of a mesh, and makes them one by one, because all parts of a large mesh at once would double its
// memory.
class CMeshSplitter {
public:
    explicit CMeshSplitter(const CPlugModelMesh& mesh);

    // Returns one selection for each material slot, even if it is unused, then one for what has no material, if there
    // is any. Lines go with the first slot. If the mesh has only one slot or none, one selection holds everything.
    std::vector<SMeshSelection> SelectByMaterial() const;

    // Splits a selection into parts with fewer vertices than `tooManyVertices`, unless one polygon alone has too many.
    // A selection that fits stays whole.
    std::vector<SMeshSelection> SplitByVertexCount(const SMeshSelection& selection, u32 tooManyVertices = 0x10000);

    // Makes a new mesh with the vertices and materials that the selected elements use.
    CMwNodRef<CPlugModelMesh> Extract(const SMeshSelection& selection);

private:
    static constexpr u32 kUnused = 0xFFFFFFFF;

    u32 Use(u32 vertex); // adds the vertex to the part if it is new, and returns its number there
    void ForgetUses();

    const CPlugModelMesh& m_Mesh;
    std::vector<u32> m_Used;         // the vertices of a part, in the order of their first use
    std::vector<u32> m_NumberInPart; // for each vertex of the mesh, its place in m_Used
};
