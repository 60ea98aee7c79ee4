#pragma once

#include "core/gm/gm_loose_octree.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/shader.h"

class SHmsVPackerBatch;

// A node with levels of detail. It is drawn by itself, not by a batch. The objects of its coarsest level can be in
// batches, too, but the batches do not draw these objects.
struct SHmsVPackerLodNode {
    CMwNodRef<CPlugTreeVisualMip> Tree;
    CHmsCorpus* Corpus = nullptr;
    GmIso4 Location;
    GmBoxAligned Box = {}, CoarsestBox = {};
    std::vector<GmOctreeKey> OctreeKeys = {}; // the cells that list this node: those of Box and of CoarsestBox
    bool IsVisible = true;
    bool IsMoving = false;
};

// A node of the scenery that has a visual.
struct SHmsVPackerObject {
    enum EVertexSpace : u32 { kAnySpace, kFixed, kPlaneY, kOther }; // the space in which the shader expects vertices

    EVertexSpace GetRequiredVertexSpace() const { return EVertexSpace(Shader->RenderFlags2.VertexSpace); }
    bool NeedsOwnSpace() const { return GetRequiredVertexSpace() == kFixed || GetRequiredVertexSpace() == kOther; }
    bool IsPackable() const;
    // Returns true if the object fits into a mesh at `location` that has `vertexCount` vertices and was made for
    // objects like `other`.
    bool CanMergeWith(const SHmsVPackerObject& other, const GmIso4& location, u32 vertexCount) const;

    CMwNodRef<CPlugTree> Tree;
    CMwNodRef<CPlugVisual> Visual;
    CMwNodRef<CPlugShader> Shader;
    CHmsCorpus* Corpus = nullptr;
    GmIso4 Location, ParentLocation; // the places of the node and of its parent in the world
    GmBoxAligned Box;
    u32 VertexCount = 0;
    bool HasLightMapCoords = false;
    bool IsVisible = true;
    // True if a FuncTree moves the object, or a FuncVisual changes its visual. Such an object is never merged. Its
    // Location is where it was when it was packed.
    bool IsMoving = false;
    SHmsVPackerLodNode* LodNode = nullptr; // the node to whose coarsest level the object belongs, if any
    SHmsVPackerBatch* Batch = nullptr;     // null if the object is in no batch
};
