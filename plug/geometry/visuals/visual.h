#pragma once

#include "core/buffer.h"
#include "core/gm/gm_box.h"
#include "core/id.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/plug.h"

#include <optional>

// A part of a visual that can be drawn, hit by rays and removed on its own. A part ends where the next one begins.
struct SPlugSubVisual {
    GmBoxAligned Box;
    u32 FirstIndex = 0;
    u32 FirstVertex = 0;
    // Words[0] tells whether the part is visible, in visuals that SHmsVPackerBatch has joined from others. Nothing uses
    // the other two words, which loading sets to 0.
    u32 Words[3] = {};
};

// A range of indices, and the vertex from which the indices count, so that the frames of an animated visual can share
// one list of indices.
struct SPlugVisualIndexRange {
    u32 FirstVertex = 0;
    u32 FirstIndex = 0;
    u32 IndexCount = 0;
};

// An index range with the number of its vertices.
struct SPlugVisualFrame : SPlugVisualIndexRange {
    u32 VertexCount = 0;
};

struct SPlugTexCoordLayer {
    u32 Format = 0; // the number of floats for each vertex, less two
    std::vector<float> Values;

    u32 FloatsPerVertex() const { return Format + 2; }
};

// Which joints move each vertex, and how much.
struct SPlugVisualSkin {
    struct SJoint {
        CMwId Name;
        s32 Index = 0; // the joint's place in the skeleton, once the skeleton is known
    };
    u32 Header = 0;
    CFastBuffer<SJoint> Joints;
    CFastBuffer<u8> Vertices; // for each vertex: the joints, in one byte or in four, then all weights but the last
};

// Files contain these flags as one number of 32 bits.
struct SPlugVisualFlags {
    u32 SkinFormat : 3 = 0; // the number of joints that move each vertex; 5 stands for four joints without weights
    bool IsGeometryStatic : 1 = false;
    bool IsGeometryChanged : 1 = true;
    bool IsIndexationStatic : 1 = true;
    bool IsIndexationChanged : 1 = true;
    bool UseVertexNormal : 1 = true;
    bool UseVertexColor : 1 = false;
    bool OptimizeInVision : 1 = false;
    bool IsStructureChanged : 1 = true; // texture layers, streams or flags have changed
    bool IsGeometryDynaPart : 1 = false;
    u32 Unnamed : 7 = 0;
    bool IsFaceCullUnknown : 1 = true;
    bool PacksNormals : 1 = false; // whether files hold each normal in 4 bytes, not in 12; false in older models
    bool PacksColors : 1 = false;
    bool StoresUsedDataOnly : 1 = false;
    u32 IndexModeForRenderer : 3 = 0;
    bool HidesTangents : 1 = false;
    u32 Unnamed2 : 5 = 0;
};

// Something that is drawn from vertices. This class has what 2D and 3D visuals share; the records of the vertices
// belong to CPlugVisual2D and CPlugVisual3D. If a visual has vertex streams, these hold its vertices, and the records
// are not used.
class CPlugVisual : public CPlug {
    MW_CLASS(CPlugVisual, CPlug)

    void Archive(CClassicArchive& archive) override;

    // A renderer chooses by this number how to draw the visual.
    virtual u32 GetPrimitiveKind() const { return 12; }
    virtual CPlugVisual* NewInstance() const = 0; // a copy with vertices, skin and shapes of its own
    virtual void SetShaderHint(CPlugShader*) {}

    // Vertices. New ones are all zeros.
    virtual u32 GetOwnVertexCount() const = 0;
    virtual u32 GetVertexCount() const;
    // Tells whether there are vertices. The vertices of a CPlugVisualStrip count even while its RailLength is 0, as
    // after loading.
    virtual bool HasVertexData() const;
    void SetVertexCount(u32 count);
    // Returns the values that the vertices have for `usage`, such as their normals. The result is empty if they have
    // none, or if these have another size than T.
    template <class T> SPlugVertexValues<T> FindVertexData(EPlugVertexUsage usage) { return FindData(usage).As<T>(); }
    template <class T> SPlugVertexValues<const T> FindVertexData(EPlugVertexUsage usage) const
    {
        return const_cast<CPlugVisual*>(this)->FindData(usage).As<const T>();
    }
    virtual u32 GetVertexFormat() const;
    virtual u32 GetVertexSizeBytes() const;

    // Triangles, as far as the visual has some: three indices for each.
    virtual u32 GetIndexCount() const { return 0; }
    virtual void CopyIndicesTo(u16*) const {}
    // Returns the indices as the visual stores them, or none if it is not indexed. Only CPlugVisualIndexedTriangles
    // stores three for each triangle: lines and strips use their indices in other ways.
    virtual std::span<const u16> GetIndexArray() const { return {}; }
    // Returns three indices for each triangle: the visual's own list, or one that it writes into `room`.
    virtual std::span<const u16> GetTriangles(std::vector<u16>& room) const;
    std::vector<SPlugVisualFrame> GetFrames() const; // one frame with everything if there are no FrameIndexRanges
    virtual void Inverse() = 0;                      // turns the surface inside out, if this kind of visual can do that

    // Texture coordinates, at most eight layers.
    u32 GetTexCoordLayerCount() const { return u32(m_TexCoordLayers.size()); }
    s32 AddTexCoordLayer(u32 format = 0); // returns the layer's number, or -1 if there are eight already
    s32 AddTransformedTexCoordLayer(float scaleU, float scaleV, float offsetU, float offsetV); // adds a copy of layer 0
    void RemoveTexCoordLayers();

    // Gives each vertex `count` influences, all of them 0. The caller then writes them into the skin. Returns false if
    // `count` is above four.
    bool SetSkinInfluenceCount(u32 count);
    SPlugVisualSkin* GetSkin() { return m_Skin ? &*m_Skin : nullptr; }
    static u32 GetSkinVertexSize(u32 skinFormat);

    const GmBoxAligned& GetBBox() const { return m_BBox; }
    void SetBBox(const GmBoxAligned& box) { m_BBox = box; }
    void ComputeBBox();
    virtual GmBoxAligned GetVertexRangeBBox(u32 first, u32 count) const;

    const SPlugVisualFlags& GetFlags() const { return m_Flags; }
    void SetIsGeometryStatic(bool isStatic);
    void SetIsIndexationStatic(bool isStatic);
    void SetUseVertexNormal(bool use);
    void SetUseVertexColor(bool use);
    void SetOptimizeInVision(bool optimize) { m_Flags.OptimizeInVision = optimize; }
    void SetStoredForm(bool packsNormals, bool packsColors = false, bool storesUsedDataOnly = false);

    // MarkChanged is to be called after writing into the vertices, MarkIndexationChanged after writing into the
    // indices.
    void MarkChanged();
    void MarkIndexationChanged();
    void MarkStructureChanged(); // to be called after changes of VertexStreams or of their formats
    struct SChanges {
        bool OfGeometry, OfIndexation, OfStructure;
    };
    // Returns the changes and clears their marks. A renderer is told of the same kind of change again only after it has
    // called this.
    SChanges TakeChanges();

    CFastBuffer<SPlugSubVisual> SubVisuals;
    CFastBuffer<SPlugVisualIndexRange> FrameIndexRanges;
    CFastArray<CMwNodRef<CPlugVertexStream>> VertexStreams;
    CMwNodRef<CFuncVisual> FuncVisual;

protected:
    CPlugVisual() = default;
    CPlugVisual(const CPlugVisual& source);

    // Calls change(list, width) for each texture layer and for the skin. These lists hold `width` elements for each
    // vertex.
    template <class F> void ForEachVertexList(F change)
    {
        for (SPlugTexCoordLayer& layer : m_TexCoordLayers) change(layer.Values, layer.FloatsPerVertex());
        if (m_Skin) change(m_Skin->Vertices, GetSkinVertexSize(m_Flags.SkinFormat));
    }
    virtual SPlugVertexData FindData(EPlugVertexUsage usage);
    virtual void ResizeVertexArrays(u32 count) = 0;
    // Returns what is wrong with the visual, or null if the rest of the program can rely on it.
    virtual const char* FindFault() const;

    SPlugVisualFlags m_Flags;
    GmBoxAligned m_BBox;
    std::vector<SPlugTexCoordLayer> m_TexCoordLayers;
    std::optional<SPlugVisualSkin> m_Skin;

    virtual void OnVerticesOrIndicesChanged() {}

private:
    void ArchiveContent(CClassicArchive& archive);
    void ArchiveTexCoordLayers(CClassicArchive& archive);
    bool AreIndicesInside() const;
    bool AreSubVisualsInside() const;
    bool IsSkinWhole() const;
    void OnBitFieldSet();
    u32 cBone() const { return m_Skin ? u32(m_Skin->Joints.size()) : 0; }
};
