/*
 * Stores vertices as rows of bytes and finds each component by an offset computed from the format
 * mask. The editing methods keep m_Data at the vertex count times the row size, then call
 * MarkChanged, which notifies the renderer only if DirtyVision was not set yet. Edits can move
 * m_Data, so results of FindVertexData must be fetched again after them.
 */
#include "plug/geometry/visuals/vertex_stream.h"

#include "core/bits.h"
#include "plug/renderer.h"

MW_CLASS_TABLE(CPlugVertexStream) = {
    .ClassId = 0x09056000,
    .Factory = MwNew<CPlugVertexStream>,
    .Members = {
        BITS(IsStatic, m_Flags),
        BITS(SkipVision, m_Flags),
        BITS(DirtyVision, m_Flags),
        NODE(Octree, CPlugVisualOctree),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& stream, CClassicArchive& archive) { stream.ArchiveVertices(archive); }},
    },
};

CPlugVertexStream::CPlugVertexStream(const CPlugVertexStream& source)
    : CPlug(), m_Flags(source.m_Flags), m_Format(source.m_Format), m_HiddenComponents(source.m_HiddenComponents),
      m_VertexCount(source.m_VertexCount), m_Data(source.m_Data), Octree(source.Octree)
{
}

void CPlugVertexStream::SetFormat(u32 format, u32 vertexCount)
{
    m_Format = format;
    // A hidden bit left from the old format would make GetFormat deny a component that the new
    // rows contain.
    m_HiddenComponents = 0;
    m_VertexCount = vertexCount;
    m_Data.assign(size_t(vertexCount) * VertexSize(format), 0);
    MarkChanged();
}

void CPlugVertexStream::InsertVertices(u32 first, u32 count)
{
    const size_t stride = VertexSize(m_Format);
    // The position is counted in bytes. If `first` equals the vertex count, the new rows are
    // appended.
    m_Data.insert(m_Data.begin() + std::ptrdiff_t(first * stride), count * stride, 0);
    m_VertexCount += count;
    MarkChanged();
}

void CPlugVertexStream::RemoveVertices(u32 first, u32 count)
{
    const size_t stride = VertexSize(m_Format);
    const auto begin = m_Data.begin() + std::ptrdiff_t(first * stride);
    m_Data.erase(begin, begin + std::ptrdiff_t(count * stride));
    m_VertexCount -= count;
    MarkChanged();
}

void CPlugVertexStream::RemapVertices(std::span<const u32> sources)
{
    const size_t stride = VertexSize(m_Format);
    // The old rows must stay readable while the new ones are built, because sources can repeat,
    // skip or reorder them: { 2, 0, 0 } gives three rows, the last two alike.
    const std::vector<u8> old = std::exchange(m_Data, {});
    m_Data.reserve(sources.size() * stride);
    for (u32 source : sources)
        m_Data.insert(m_Data.end(), old.data() + source * stride, old.data() + (source + 1) * stride);
    m_VertexCount = u32(sources.size());
    MarkChanged();
}

SPlugVertexData CPlugVertexStream::FindVertexData(EPlugVertexUsage usage)
{
    // The size comes from the visible format, but offset and stride come from m_Format, since
    // hidden components still take up room in each row.
    const u32 size = VertexElementSize(GetFormat(), usage);
    if (!size || !m_VertexCount) return {};
    // the lower bits of a format stand for values that lie earlier in a vertex
    const u32 before = VertexFormatBit(usage) - 1;
    // With positions and normals, the normal has bit 6, so the mask 63 leaves the position: offset
    // 12, stride 24.
    return { m_Data.data() + VertexSize(m_Format & before), size, VertexSize(m_Format), m_VertexCount };
}

void CPlugVertexStream::MarkChanged()
{
    if (m_Flags.DirtyVision) return;
    m_Flags.DirtyVision = true;
    if (!m_Flags.IsSilent) CPlugRenderer::NotifyChanged(*this);
}

void CPlugVertexStream::ArchiveVertices(CClassicArchive& archive)
{
    u32 version = 0;
    if (!CheckChunkVersion(archive, &version)) return;
    SFlags flags = m_Flags;
    flags.DirtyVision = false;
    DoBits(archive, &flags);
    u32 format = m_Format, hidden = m_HiddenComponents, count = m_VertexCount;
    for (u32* word : { &format, &hidden, &count }) archive.DoNat32(word);
    if (archive.IsWriting)
        archive.DoData(m_Data.data(), u32(m_Data.size()));
    else {
        // The product is formed in 64 bits so that a huge count cannot wrap to a small size.
        // Vertices without any component are refused too.
        const u64 size = u64(count) * VertexSize(format);
        if (size > kMaxBlockSize || (count && !size)) archive.ThrowCorrupted("The size of the vertices is wrong");
        m_Data = archive.ReadBlock(u32(size));
        m_Flags = flags;
        m_Format = format;
        m_HiddenComponents = hidden;
        m_VertexCount = count;
    }
    archive.DoNodRef(&Octree);
}
