#pragma once

#include "core/gm/gm_loose_octree.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/shader.h"

class SHmsVPackerBatch;

// A node with levels of detail. It is drawn as a whole; only its coarsest level is merged with others.
struct SHmsVPackerLodNode {
    CMwNodRef<CPlugTreeVisualMip> Tree;
    CHmsCorpus* Corpus = nullptr;
    GmIso4 Location;
    GmBoxAligned Box = {}, CoarsestBox = {};
    std::vector<GmOctreeKey> Places = {}; // the cells of both boxes list it
    bool IsVisible = true;
    bool IsMoving = false;
};

// A node of the scenery that shows something, as it was when it was packed.
struct SHmsVPackerObject {
    enum EVertexSpace : u32 { kAnySpace, kFixed, kPlaneY, kOther }; // in which the shader wants its vertices

    EVertexSpace GetVertexSpace() const { return EVertexSpace(Shader->RenderFlags2.VertexSpace); }
    bool NeedsOwnSpace() const { return GetVertexSpace() == kFixed || GetVertexSpace() == kOther; }
    bool IsPackable() const;
    // With a mesh of that many vertices, which stands there and is like that object's.
    bool CanMergeWith(const SHmsVPackerObject& other, const GmIso4& location, u32 vertexCount) const;

    CMwNodRef<CPlugTree> Tree;
    CMwNodRef<CPlugVisual> Visual;
    CMwNodRef<CPlugShader> Shader;
    CHmsCorpus* Corpus = nullptr;
    GmIso4 Location, ParentLocation; // in the world, with and without the node's own
    GmBoxAligned Box;
    u32 VertexCount = 0;
    bool HasLightMapCoords = false;
    bool IsVisible = true;
    bool IsMoving = false; // by a function: no mesh can stand for it, and its place is good for the moment of packing
    SHmsVPackerLodNode* LodNode = nullptr; // of whose coarsest level it is part
    SHmsVPackerBatch* Batch = nullptr;     // none: it is single
};
