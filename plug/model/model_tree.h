#pragma once

#include "core/id.h"
#include "plug/model/placed.h"

class CPlugModelLodMesh;
class CPlugModelMesh;

// What a tree generator makes, or a light.
struct SPlugModelChildGen {
    CMwNodRef<CMwNod> Generator;
    GmIso4 Location;
    CMwId Id;
};

// A node of an imported model, between a reader and the conversion that makes a solid of it.
class CPlugModelTree : public CMwNod {
    MW_CLASS(CPlugModelTree, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    void AddChild(CPlugModelTree* child); // null is ignored
    GmIso4 GetGlobalLocation() const;

    CMwId Id;
    GmIso4 Location; // within the parent
    GmVec3 RotationPivot, ScalePivot;
    struct SFlags {
        bool OptimIsKeepTree : 1 = true; // its meshes do not go into the parent
        u32 Others : 31 = 0;
    } Flags;
    s32 InstanceIndex = -1; // which generator's content the node is; not saved

    CPlugModelTree* Parent = nullptr; // not held; a removed child keeps it until it is added elsewhere
    CFastBuffer<CMwNodRef<CPlugModelTree>> Childs;
    CFastBuffer<SPlugPlaced<CPlugModelLodMesh>> LodMeshes;
    CFastBuffer<SPlugPlaced<CPlugModelMesh>> Surfaces; // what things collide with
    CFastBuffer<SPlugModelChildGen> ChildGens;

    // Carried along with a node.
    struct SAuxPair {
        u32 First, Second;
    };
    CFastBuffer<CMwNodRef<CMwNod>> AuxNods;
    std::vector<SAuxPair> AuxPairs; // not saved

private:
    void AddOther(CPlugModelTree* child); // unless this node stands in it
};

// Goes through a node and all below it, each before its children.
struct SPlugModelTreeIterator {
    explicit SPlugModelTreeIterator(CPlugModelTree& root) : Pending{ &root } {}
    CPlugModelTree* Next(); // null at the end

    std::vector<CPlugModelTree*> Pending;
};
