#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// Many copies of small models, such as particles, without an item for each: they are written anew for each frame into
// one mesh for each model and material.
class SHmsGeomBatchSet {
public:
    SHmsGeomBatchSet();

    CPlugTree& AddModel(CPlugSolid2Model& model); // its tree, with a child for each material
    void RemoveModel(const CPlugSolid2Model& model);

    void ResetGeometry();
    // False, and nothing of it added, when a mesh is full or the model lacks normals or texture coordinates.
    bool AppendInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color);
    void HideEmptyBatches();

    const CMwNodRef<CHmsCorpus> Corpus; // no list of the zone names it
    const CMwNodRef<CHmsItem> Item;     // which has the trees

private:
    struct SHmsGeomBatch {
        CMwNodRef<CPlugSolid2Model> Model;
        CMwNodRef<CPlugTree> Tree;
        u32 RefCount = 0, InstanceCount = 0;
    };
    SHmsGeomBatch* Find(const CPlugSolid2Model& model);

    std::vector<SHmsGeomBatch> m_Entries;
};
