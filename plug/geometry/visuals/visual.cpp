/*
 * Gives 2D and 3D visuals their common vertex access, texture layers, skin, bounding box and
 * change marks. Vertex lookups use the streams if there are any, and otherwise the lists of this
 * class and the records of the derived ones. Texture layers and skin are sized by
 * GetOwnVertexCount, so they have to be resized along with the records. Each of the three change
 * marks notifies the renderer when it becomes set, and stays silent until TakeChanges clears it.
 */
#include "plug/geometry/visuals/visual.h"

#include "core/bits.h"
#include "core/members/member_tags.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/renderer.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugVisual) = {
    .ClassId = 0x09006000,
    .Members = {
        ACTION(Inverse),
        BITS(IsGeometryStatic, m_Flags),
        BITS(IsGeometryDynaPart, m_Flags),
        BITS(IsIndexationStatic, m_Flags),
        BITS(OptimizeInVision, m_Flags),
        BITS(UseVertexNormal, m_Flags),
        BITS(UseVertexColor, m_Flags),
        NODE(FuncVisual, CFuncVisual),
        NODE(VertexStreams, CPlugVertexStream, .Access = kReadWrite | kRefusesNull,
             .Add = {[](CMwNod& nod, const void* stream) { // refuses a stream that would make the visual invalid
                 Self& visual = static_cast<Self&>(nod);
                 // The stream has to be in the list before the check, because FindFault judges the
                 // visual as a whole. A refused stream is taken out again.
                 MwSetCounted(&visual.VertexStreams.emplace_back(), static_cast<CMwNod*>(const_cast<void*>(stream)));
                 if (visual.FindFault()) visual.VertexStreams.pop_back();
                 visual.MarkStructureChanged();
             }, EMwParam::Class}),
        VALUE(u32, cBone, .Access = kRead, GET(cBone)),
    },
    .Chunks = {
        {0x005, kSaved, [](Self& visual, CClassicArchive& archive) { archive.DoArray(&visual.FrameIndexRanges); }},
        {0x00B, kSaved, [](Self& visual, CClassicArchive& archive) {
            archive.DoArray(&visual.SubVisuals);
            if (archive.IsWriting) return;
            for (SPlugSubVisual& part : visual.SubVisuals) part.Words[1] = part.Words[2] = 0;
        }},
        {0x00F, kSaved, [](Self& visual, CClassicArchive& archive) { visual.ArchiveContent(archive); }},
    },
};

CPlugVisual::CPlugVisual(const CPlugVisual& source)
    : CPlug(), SubVisuals(source.SubVisuals), FrameIndexRanges(source.FrameIndexRanges), FuncVisual(source.FuncVisual),
      m_Flags(source.m_Flags), m_BBox(source.m_BBox), m_TexCoordLayers(source.m_TexCoordLayers), m_Skin(source.m_Skin)
{
    // Streams are copied one by one, so that writing into the vertices of the copy leaves the
    // source alone. FuncVisual, in contrast, is shared.
    for (const auto& stream : source.VertexStreams) VertexStreams.emplace_back(new CPlugVertexStream(*stream));
    // Marks everything as changed, because no renderer has seen the copy yet.
    m_Flags.IsGeometryChanged = m_Flags.IsIndexationChanged = m_Flags.IsStructureChanged = true;
}

u32 CPlugVisual::GetVertexCount() const
{
    return VertexStreams.empty() ? GetOwnVertexCount() : VertexStreams[0]->GetVertexCount();
}

// The qualified call bypasses overrides of GetVertexCount, which may report fewer vertices than
// are stored.
bool CPlugVisual::HasVertexData() const { return CPlugVisual::GetVertexCount() > 0; }

void CPlugVisual::SetVertexCount(u32 count)
{
    if (count == GetOwnVertexCount()) return;
    ResizeVertexArrays(count);
    MarkChanged();
}

SPlugVertexData CPlugVisual::FindData(EPlugVertexUsage usage)
{
    // The first stream with the usage wins. If there are streams but none has it, the result is
    // empty, even if m_TexCoordLayers has such a layer.
    for (const auto& stream : VertexStreams)
        if (const SPlugVertexData data = stream->FindVertexData(usage); data.Data) return data;
    // The subtraction is unsigned: for Normal, 5 - 10 wraps to a huge number, so the check against
    // the layer count also rejects usages before TexCoord0.
    const u32 layer = u32(usage) - u32(EPlugVertexUsage::TexCoord0);
    if (!VertexStreams.empty() || layer >= GetTexCoordLayerCount()) return {};
    const u32 size = m_TexCoordLayers[layer].FloatsPerVertex() * u32(sizeof(float));
    return { reinterpret_cast<u8*>(m_TexCoordLayers[layer].Values.data()), size, size, GetOwnVertexCount() };
}

u32 CPlugVisual::GetVertexFormat() const
{
    u32 format = 0;
    for (const auto& stream : VertexStreams) format |= stream->GetFormat();
    if (!VertexStreams.empty()) return format;
    format = VertexFormatBit(EPlugVertexUsage::Position);
    if (m_Flags.UseVertexNormal) format |= VertexFormatBit(EPlugVertexUsage::Normal);
    if (m_Flags.UseVertexColor) format |= VertexFormatBit(EPlugVertexUsage::Color0);
    // Multiplying by the lowest bit of the layer shifts the code into place. A layer 1 with three
    // floats has Format 1, so its code 2 lands at bit 13.
    for (u32 layer = 0; layer < GetTexCoordLayerCount(); ++layer)
        format |= (m_TexCoordLayers[layer].Format + 1) * VertexFormatBit(TexCoordUsage(layer));
    return format;
}

u32 CPlugVisual::GetVertexSizeBytes() const
{
    u32 size = 0;
    for (const auto& stream : VertexStreams) size += VertexSize(stream->GetFormat());
    // Only the texture layers are counted here, because the records belong to the derived classes.
    if (VertexStreams.empty())
        for (const SPlugTexCoordLayer& layer : m_TexCoordLayers) size += layer.FloatsPerVertex() * u32(sizeof(float));
    return size;
}

std::span<const u16> CPlugVisual::GetTriangles(std::vector<u16>& room) const
{
    // The returned span points into `room`, so it is valid only until the caller changes or
    // destroys that vector.
    room.resize(GetIndexCount());
    CopyIndicesTo(room.data());
    return room;
}

std::vector<SPlugVisualFrame> CPlugVisual::GetFrames() const
{
    if (FrameIndexRanges.empty()) return { { { 0, 0, GetIndexCount() }, GetVertexCount() } };
    std::vector<SPlugVisualFrame> frames;
    for (size_t i = 0; i < FrameIndexRanges.size(); ++i) {
        // A frame ends where the next one starts: with starts 0 and 100 and 250 vertices, the
        // frames have 100 and 150. The starts must not fall, or the unsigned difference would
        // wrap.
        const u32 end = i + 1 < FrameIndexRanges.size() ? FrameIndexRanges[i + 1].FirstVertex : GetVertexCount();
        frames.push_back({ FrameIndexRanges[i], end - FrameIndexRanges[i].FirstVertex });
    }
    return frames;
}

s32 CPlugVisual::AddTexCoordLayer(u32 format)
{
    if (m_TexCoordLayers.size() == kMaxTexCoordLayers) return -1;
    SPlugTexCoordLayer& layer = m_TexCoordLayers.emplace_back();
    // The format has to be set before the resize, because FloatsPerVertex depends on it.
    layer.Format = format;
    layer.Values.resize(size_t(GetOwnVertexCount()) * layer.FloatsPerVertex());
    MarkStructureChanged();
    return s32(m_TexCoordLayers.size() - 1);
}

s32 CPlugVisual::AddTransformedTexCoordLayer(float scaleU, float scaleV, float offsetU, float offsetV)
{
    const s32 layer = AddTexCoordLayer();
    const auto from = FindVertexData<GmVec2>(TexCoordUsage(0));
    // The result -1 means that there was no room. The result 0 means that the new layer is itself
    // the first, so there is nothing to copy. A source that does not have two floats for each
    // vertex also leaves the new layer at zeros.
    if (layer <= 0 || !from) return layer;
    const auto to = FindVertexData<GmVec2>(TexCoordUsage(u32(layer)));
    for (u32 i = 0; i < to.Count; ++i) to[i] = { from[i].x * scaleU + offsetU, from[i].y * scaleV + offsetV };
    return layer;
}

void CPlugVisual::RemoveTexCoordLayers()
{
    m_TexCoordLayers.clear();
    MarkStructureChanged();
}

// Returns how many bytes the skin has for each vertex. A single joint takes one byte. Two to four joints take four
// bytes, and four more for the weight of each joint but the last. The format 5 stands for four joints without weights.
u32 CPlugVisual::GetSkinVertexSize(u32 skinFormat)
{
    // Three joints take 4 + 2 * 4 = 12 bytes. The flags have room for the formats 6 and 7 too,
    // which get the size 0.
    constexpr u32 kSizes[] = { 0, 1, 8, 12, 16, 4 };
    return skinFormat < std::size(kSizes) ? kSizes[skinFormat] : 0;
}

bool CPlugVisual::SetSkinInfluenceCount(u32 count)
{
    if (count > 4) return false;
    m_Flags.SkinFormat = count;
    if (!count)
        m_Skin.reset();
    else {
        if (!m_Skin) m_Skin.emplace();
        // Old influences are dropped rather than resized, since another count means another
        // layout: 100 vertices with two joints take 800 bytes. The list of joints is kept.
        m_Skin->Vertices.assign(size_t(GetOwnVertexCount()) * GetSkinVertexSize(count), 0);
    }
    return true;
}

void CPlugVisual::ComputeBBox()
{
    const u32 count = GetVertexCount();
    m_BBox = count ? GetVertexRangeBBox(0, count) : GmBoxAligned();
}

GmBoxAligned CPlugVisual::GetVertexRangeBBox(u32 first, u32 count) const
{
    const auto positions = FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    // GetPart does not check its range, so `first` + `count` must not exceed the number of
    // vertices.
    return positions ? GmBoxAligned().SetAroundPoints(positions.GetPart(first, count)) : GmBoxAligned();
}

void CPlugVisual::SetStoredForm(bool packsNormals, bool packsColors, bool storesUsedDataOnly)
{
    // These flags concern only the form in files, so no change is marked for the renderer.
    m_Flags.PacksNormals = packsNormals;
    m_Flags.PacksColors = packsColors;
    m_Flags.StoresUsedDataOnly = storesUsedDataOnly;
}

void CPlugVisual::SetIsGeometryStatic(bool isStatic)
{
    // Setting the same value again must not cause a notice.
    if (m_Flags.IsGeometryStatic == isStatic) return;
    m_Flags.IsGeometryStatic = isStatic;
    MarkStructureChanged();
}

void CPlugVisual::SetIsIndexationStatic(bool isStatic)
{
    if (m_Flags.IsIndexationStatic == isStatic) return;
    m_Flags.IsIndexationStatic = isStatic;
    MarkStructureChanged();
}

void CPlugVisual::SetUseVertexNormal(bool use)
{
    if (m_Flags.UseVertexNormal == use) return;
    m_Flags.UseVertexNormal = use;
    MarkChanged();
}

void CPlugVisual::SetUseVertexColor(bool use)
{
    if (m_Flags.UseVertexColor == use) return;
    m_Flags.UseVertexColor = use;
    MarkChanged();
}

// Nothing tells this method which flag was set, so it marks both structure and geometry.
void CPlugVisual::OnBitFieldSet()
{
    MarkStructureChanged();
    MarkChanged();
}

CPlugVisual::SChanges CPlugVisual::TakeChanges()
{
    // The marks are copied before they are cleared. Without the clearing, the Mark methods would
    // return early and the renderer would hear of no further change.
    const SChanges changes{ m_Flags.IsGeometryChanged, m_Flags.IsIndexationChanged, m_Flags.IsStructureChanged };
    m_Flags.IsGeometryChanged = m_Flags.IsIndexationChanged = m_Flags.IsStructureChanged = false;
    return changes;
}

void CPlugVisual::MarkChanged()
{
    // This call comes before the early return, so that derived classes learn of each change, even
    // if the renderer has not yet taken the last one.
    OnVerticesOrIndicesChanged();
    if (m_Flags.IsGeometryChanged) return;
    m_Flags.IsGeometryChanged = true;
    CPlugRenderer::NotifyChanged(*this);
}

void CPlugVisual::MarkIndexationChanged()
{
    OnVerticesOrIndicesChanged();
    // If the indexation is not static, there is neither a mark nor a notice, so TakeChanges does
    // not report new indices.
    if (m_Flags.IsIndexationChanged || !m_Flags.IsIndexationStatic) return;
    m_Flags.IsIndexationChanged = true;
    CPlugRenderer::NotifyChanged(*this);
}

void CPlugVisual::MarkStructureChanged()
{
    // OnVerticesOrIndicesChanged is not called here, so a change that also affects vertices needs
    // MarkChanged as well.
    if (m_Flags.IsStructureChanged) return;
    m_Flags.IsStructureChanged = true;
    CPlugRenderer::NotifyChanged(*this);
}
