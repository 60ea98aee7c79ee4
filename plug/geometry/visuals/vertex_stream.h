#pragma once

#include "core/buffer.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/plug.h"

// Vertices in the form in which a graphics card takes them: a row for each, with the components of the format in the
// order of their usages.
class CPlugVertexStream : public CPlug {
    MW_CLASS(CPlugVertexStream, CPlug)

    CPlugVertexStream() = default;
    CPlugVertexStream(const CPlugVertexStream& source);

    void SetFormat(u32 format, u32 vertexCount); // all vertices become zeros
    u32 GetFormat() const { return m_Format & ~m_HiddenComponents; }
    u32 GetVertexCount() const { return m_VertexCount; }
    void InsertVertices(u32 first, u32 count); // the new vertices are all zeros
    void RemoveVertices(u32 first, u32 count);
    void RemapVertices(std::span<const u32> sources); // the new vertex i is the old vertex sources[i]
    SPlugVertexData FindVertexData(EPlugVertexUsage usage);

    void MarkChanged();

private:
    void ArchiveVertices(CClassicArchive& archive);

    struct SFlags {
        bool IsStatic : 1 = false;
        bool DirtyVision : 1 = false;
        bool SkipVision : 1 = false;
        bool Unnamed : 1 = false;
        bool IsSilent : 1 = false; // the renderer is not told of changes
        u32 Others : 27 = 0;
    };
    SFlags m_Flags;
    u32 m_Format = 0;
    u32 m_HiddenComponents = 0; // components that a file marks as hidden: GetFormat and FindVertexData ignore them
    u32 m_VertexCount = 0;
    std::vector<u8> m_Data;
    CMwNodRef<CPlugVisualOctree> Octree;
};
