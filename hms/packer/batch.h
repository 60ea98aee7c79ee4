#pragma once

#include "hms/packer/object.h"

// Objects of one cell that have the same shader, drawn as one mesh. GetTree() writes the mesh anew if the batch has
// changed since the last call, so that many changes in a row cost only one writing.
class SHmsVPackerBatch {
public:
    explicit SHmsVPackerBatch(const SHmsVPackerObject& model); // creates an empty batch for objects like `model`

    bool CanTake(const SHmsVPackerObject& object) const;
    void Add(SHmsVPackerObject& object);
    void Remove(SHmsVPackerObject& object);
    void MarkChanged() { m_IsWritten = false; } // call it when, say, an object's place in the light map has changed
    void UpdateVisibility();                    // call it when an object was shown or hidden
    // sets the shader with which all objects are drawn
    void SetShader(CPlugShader& shader);

    // Returns the objects in the order in which they lie in the mesh. Last come those that have a LodNode: the batch
    // does not draw them, because a LodNode is drawn by itself.
    std::vector<SHmsVPackerObject*> GetEntries() const;
    u32 GetDrawnEntryCount() const { return u32(m_Drawn.size()); }
    bool IsEmpty() const { return m_Drawn.empty() && m_OfLodNodes.empty(); }
    u32 GetVertexCount() const { return m_VertexCount; }
    const GmIso4& GetLocation() const { return m_Location; }
    const CPlugShader& GetShader() const { return *m_Tree->Shader; }
    bool HasSplitIndexInVertices() const { return m_HasSplitIndexInVertices; }

    // Returns the tree of the merged mesh. Its visual has a sub-visual for each object, in the order of GetEntries().
    // The first word of a sub-visual says whether the object is visible.
    CPlugTree& GetTree();
    GmBoxAligned GetBox() { return GmBoxAligned(GetTree().BBox).Transform(m_Location); }

    const bool HasLightMapCoords;

private:
    void WriteMesh();

    CMwNodRef<CPlugTree> m_Tree = new CPlugTree;
    GmIso4 m_Location;
    bool m_HasSplitIndexInVertices;
    std::vector<SHmsVPackerObject*> m_Drawn, m_OfLodNodes;
    u32 m_VertexCount = 0;
    bool m_IsWritten = false;
};
