/*
 * Holds the vertices of a visual as records of position, normal and colour, with tangents in
 * separate lists that may be empty. Other code reaches the values by usage through FindData, which
 * returns a pointer and a stride, so it need not know the layout. As soon as the visual has vertex
 * streams, these queries pass to CPlugVisual and the records no longer count. Code that changes
 * vertices ends with MarkChanged.
 */
#include "plug/geometry/visual_3d.h"

#include "core/archive.h"

// Chunks 1 and 3 read older layouts, the first with one list of tangents and the other with two.
// Only 2 and 4 are written.
MW_CLASS_TABLE(CPlugVisual3D) = {
    .ClassId = 0x0902C000,
    .Members = {
        NODE(BlendShapes, CPlugBlendShapes),
        ACTION(NegNormals),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            visual.ReadOldVertices(archive, { &visual.m_TangentsU });
        }},
        {0x002, kSaved, [](Self& visual, CClassicArchive& archive) { archive.DoNodRef(&visual.BlendShapes); }},
        {0x003, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            visual.ReadOldVertices(archive, { &visual.m_TangentsU, &visual.m_TangentsV });
        }},
        {0x004, kSaved, [](Self& visual, CClassicArchive& archive) { visual.ArchiveVertices(archive); }},
    },
};

// The face cull cones are not copied either, so GetFaceCull returns null for a new copy.
CPlugVisual3D::CPlugVisual3D(const CPlugVisual3D& source) : CPlugVisual(source), m_Vertices(source.m_Vertices) {}

CPlugVisual3D::~CPlugVisual3D() = default;

void CPlugVisual3D::SetVertexArray(CFastBuffer<SPlugVisual3DVertex> vertices)
{
    // Brings the base class and the tangent lists to the new count before the records are
    // replaced. Tangents keep their old values here.
    ResizeVertexArrays(u32(vertices.size()));
    m_Vertices = std::move(vertices);
    MarkChanged();
}

void CPlugVisual3D::FillVertexColor(const GmVec4& color)
{
    for (SPlugVisual3DVertex& vertex : m_Vertices) vertex.Color = color;
    MarkChanged();
}

// An empty tangent list stays empty, which means that the visual has none. A resize to 0 therefore
// drops the tangents, and growing again does not bring them back.
void CPlugVisual3D::ResizeVertexArrays(u32 count)
{
    CPlugVisual::ResizeVertexArrays(count);
    m_Vertices.resize(count);
    for (CFastBuffer<GmVec3>* tangents : { &m_TangentsU, &m_TangentsV })
        if (!tangents->empty()) tangents->resize(count);
}

SPlugVertexData CPlugVisual3D::FindData(EPlugVertexUsage usage)
{
    // Points into the first record and steps by whole records: normals begin at byte 12 and follow
    // each other at 40 bytes. The pointer is good only until m_Vertices is resized or replaced.
    const auto inRecords = [&](auto& value) -> SPlugVertexData {
        return { reinterpret_cast<u8*>(&value), sizeof value, sizeof(SPlugVisual3DVertex), GetRecordCount() };
    };
    const auto inList = [](CFastBuffer<GmVec3>& list) -> SPlugVertexData {
        if (list.empty()) return {};
        return { reinterpret_cast<u8*>(list.data()), sizeof(GmVec3), sizeof(GmVec3), u32(list.size()) };
    };
    if (VertexStreams.empty() && !m_Vertices.empty()) switch (usage) {
        case EPlugVertexUsage::Position:
            return inRecords(m_Vertices[0].Pos);
        case EPlugVertexUsage::Normal:
            return inRecords(m_Vertices[0].Normal);
        case EPlugVertexUsage::Color0:
            return inRecords(m_Vertices[0].Color);
        case EPlugVertexUsage::TangentU:
            return inList(m_TangentsU);
        case EPlugVertexUsage::TangentV:
            return inList(m_TangentsV);
        default:
            break;
        }
    return CPlugVisual::FindData(usage);
}

u32 CPlugVisual3D::GetVertexFormat() const
{
    u32 format = CPlugVisual::GetVertexFormat();
    if (!VertexStreams.empty() || m_Flags.HidesTangents) return format;
    if (!m_TangentsU.empty()) format |= VertexFormatBit(EPlugVertexUsage::TangentU);
    if (!m_TangentsV.empty()) format |= VertexFormatBit(EPlugVertexUsage::TangentV);
    return format;
}

u32 CPlugVisual3D::GetVertexSizeBytes() const
{
    u32 size = CPlugVisual::GetVertexSizeBytes();
    if (!VertexStreams.empty()) return size;
    for (const CFastBuffer<GmVec3>* tangents : { &m_TangentsU, &m_TangentsV })
        if (!tangents->empty()) size += sizeof(GmVec3);
    return size + u32(sizeof(SPlugVisual3DVertex));
}

// Leaves the blend shapes alone, so a caller that turns the visual round must negate theirs too,
// as CPlugVisualIndexedTriangles::Inverse does.
void CPlugVisual3D::NegNormals()
{
    const auto normals = FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    for (u32 i = 0; i < normals.Count; ++i) normals[i] = -normals[i];
    MarkChanged();
}
