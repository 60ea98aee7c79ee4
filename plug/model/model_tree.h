#pragma once

#include "core/id.h"
#include "plug/model/placed.h"

class CPlugModelLodMesh;
class CPlugModelMesh;

// A tree generator or a light, and its place below a node.
struct SPlugModelChildGen {
    CMwNodRef<CMwNod> GeneratorOrLight;
    GmIso4 Location;
    CMwId Id;
};

// A node of an imported model. Readers make these nodes, and a conversion makes a solid of them.
class CPlugModelTree : public CMwNod {
    MW_CLASS(CPlugModelTree, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    void AddChild(CPlugModelTree* child); // null is ignored
    GmIso4 GetGlobalLocation() const;

    CMwId Id;
    GmIso4 Location; // within the parent
    GmVec3 RotationPivot, ScalePivot;
    struct SFlags {
        bool OptimIsKeepTree : 1 = true; // a flattened tree keeps this node, with its meshes
        u32 Others : 31 = 0;
    } Flags;
    s32 InstanceIndex = -1; // the number of the model instance whose root this node is, or -1; not saved

    // The parent is not kept alive. A child that is removed still points to its former parent until it is added to
    // another node.
    CPlugModelTree* Parent = nullptr;
    CFastBuffer<CMwNodRef<CPlugModelTree>> Childs;
    CFastBuffer<SPlugPlaced<CPlugModelLodMesh>> LodMeshes;
    CFastBuffer<SPlugPlaced<CPlugModelMesh>> Surfaces; // what things collide with
    CFastBuffer<SPlugModelChildGen> ChildGens;

    // Further data of the node, which its copies keep.
    struct SAuxPair {
        u32 First, Second;
    };
    CFastBuffer<CMwNodRef<CMwNod>> AuxNods;
    std::vector<SAuxPair> AuxPairs; // not saved

private:
    void AddChildUnlessAncestor(CPlugModelTree* child); // does nothing if `child` contains this node
};

// Goes through a node and all below it, each before its children.
struct SPlugModelTreeIterator {
    explicit SPlugModelTreeIterator(CPlugModelTree& root) : Pending{ &root } {}
    CPlugModelTree* Next(); // null at the end

    std::vector<CPlugModelTree*> Pending;
};
