#pragma once

#include "hms/packer/object.h"

// Objects of one cell and one shader, drawn as one mesh with an entry for each. The mesh is written when somebody
// reads it, so that objects come and go without a vertex being moved.
class SHmsVPackerBatch {
public:
    explicit SHmsVPackerBatch(const SHmsVPackerObject& model); // empty, for objects like that one

    bool CanTake(const SHmsVPackerObject& object) const;
    void Add(SHmsVPackerObject& object);
    void Remove(SHmsVPackerObject& object);
    void MarkChanged() { m_IsWritten = false; } // an object's place in the light map, for instance
    void UpdateVisibility();                    // after that of an object has changed
    void SetShader(CPlugShader& shader);        // in place of that of all its objects

    // Those that stand in for levels of detail come last, and are not drawn.
    std::vector<SHmsVPackerObject*> GetEntries() const;
    u32 GetDrawnEntryCount() const { return u32(m_Drawn.size()); }
    bool IsEmpty() const { return m_Drawn.empty() && m_OfLodNodes.empty(); }
    u32 GetVertexCount() const { return m_VertexCount; }
    const GmIso4& GetLocation() const { return m_Location; }
    const CPlugShader& GetShader() const { return *m_Tree->Shader; }
    bool IsSplit() const { return m_IsSplit; }

    // The first word of each of its visual's sub-visuals says whether that entry is visible.
    CPlugTree& GetTree();
    GmBoxAligned GetBox() { return GmBoxAligned(GetTree().BBox).Transform(m_Location); }

    const bool HasLightMapCoords;

private:
    void WriteMesh();

    CMwNodRef<CPlugTree> m_Tree = new CPlugTree;
    GmIso4 m_Location;
    bool m_IsSplit; // the shader tells the objects apart by an index in their vertices
    std::vector<SHmsVPackerObject*> m_Drawn, m_OfLodNodes;
    u32 m_VertexCount = 0;
    bool m_IsWritten = false;
};
