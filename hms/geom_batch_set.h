#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// Shows many copies of small models, such as particles, without an item for each copy. In each frame the copies are
// written anew, into one mesh for each material of a model.
class SHmsGeomBatchSet {
public:
    SHmsGeomBatchSet();

    CPlugTree& AddModel(CPlugSolid2Model& model); // returns the model's tree, which has a child for each material
    void RemoveModel(const CPlugSolid2Model& model);

    void ResetGeometry();
    // Returns false, and adds nothing, if a mesh is full, if AddModel was not called for the model, or if the model
    // lacks normals or texture coordinates.
    bool AppendInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color);
    void HideEmptyBatches();

    const CMwNodRef<CHmsCorpus> Corpus; // the zone knows this corpus as GeomInstancingCorpus, but does not list it
    const CMwNodRef<CHmsItem> Item;     // holds the trees of all models

private:
    struct SHmsGeomBatch {
        CMwNodRef<CPlugSolid2Model> Model;
        CMwNodRef<CPlugTree> Tree;
        u32 RefCount = 0, InstanceCount = 0;
    };
    SHmsGeomBatch* Find(const CPlugSolid2Model& model);

    std::vector<SHmsGeomBatch> m_Entries;
};
