#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "plug/model/number_runs.h"

class CPlugModelMesh;

// The elements of a mesh that become a mesh of their own, in this order.
struct SMeshSelection {
    CNumberRuns Polygons, Sprites, Lines;
};

// Chooses parts of a mesh, and makes them one by one: all parts of a large mesh at once would double its memory.
class CMeshSplitter {
public:
    explicit CMeshSplitter(const CPlugModelMesh& mesh);

    // One per material slot, also for an unused one, then one for what has no material. Lines go with the first slot.
    std::vector<SMeshSelection> SelectByMaterial() const;

    // Selections of fewer vertices than the limit. One that fits stays whole.
    std::vector<SMeshSelection> LimitVertices(const SMeshSelection& selection, u32 limit = 0x10000);

    // A new mesh with the vertices and materials that the elements use.
    CMwNodRef<CPlugModelMesh> Extract(const SMeshSelection& selection);

private:
    static constexpr u32 kUnused = 0xFFFFFFFF;

    u32 Use(u32 vertex); // its number
    void ForgetUses();

    const CPlugModelMesh& m_Mesh;
    std::vector<u32> m_Used;    // the vertices of a part, in the order of their first use
    std::vector<u32> m_Numbers; // for each vertex of the mesh, its place among them
};
