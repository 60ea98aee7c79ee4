// Combines placed visuals into one, which is drawn in one batch. Each of the former visuals becomes a sub-visual that
// can be found, hit by rays and removed on its own.
#include "plug/geometry/light_map_uvs.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr u32 kMaxVertices = 0x10000; // as many as indices can name

bool IsTexCoord(EPlugVertexUsage usage)
{
    return usage >= EPlugVertexUsage::TexCoord0 && usage < EPlugVertexUsage::TangentU;
}

EPlugVertexUsage FindLightMap(const SPlugVisualMergeEntry& entry)
{
    const CPlugBitmapApply* sampler = entry.Shader ? GetBakedLightSampler(*entry.Shader) : nullptr;
    return sampler && sampler->TexCoordIndex >= 0 ? TexCoordUsage(u32(sampler->TexCoordIndex))
                                                  : EPlugVertexUsage::Count;
}

SPlugTexCoordLayer Widened(const SPlugTexCoordLayer& layer, u32 format)
{
    SPlugTexCoordLayer wide{ std::max(format, layer.Format), {} };
    for (size_t i = 0; i < layer.Values.size(); i += layer.FloatsPerVertex()) {
        wide.Values.insert(wide.Values.end(), &layer.Values[i], &layer.Values[i] + layer.FloatsPerVertex());
        wide.Values.resize(wide.Values.size() + wide.Format - layer.Format, 1);
    }
    return wide;
}

// Copies one value of a vertex. Converts colours between the one word that vertex streams hold and the four floats that
// visuals without streams hold. A third or fourth texture coordinate that the source lacks becomes 1.
void CopyValue(const u8* from, u32 fromSize, u8* to, u32 toSize)
{
    if (fromSize == sizeof(GmVec4) && toSize == sizeof(u32)) {
        GmVec4 color;
        std::memcpy(&color, from, sizeof color);
        const u32 word = PackColor(color);
        std::memcpy(to, &word, sizeof word);
    } else if (fromSize == sizeof(u32) && toSize == sizeof(GmVec4)) {
        u32 word;
        std::memcpy(&word, from, sizeof word);
        const GmVec4 color = UnpackColor(word);
        std::memcpy(to, &color, sizeof color);
    } else {
        std::memcpy(to, from, std::min(fromSize, toSize));
        const float one = 1;
        for (u32 at = fromSize; at < toSize; at += sizeof one) std::memcpy(to + at, &one, sizeof one);
    }
}

using CJoints = CFastBuffer<SPlugVisualSkin::SJoint>;

// Adds those joints of `added` that `all` lacks. Returns the position in `all` of each joint of `added`.
std::vector<u32> JoinJoints(CJoints& all, const CJoints& added)
{
    std::vector<u32> places;
    for (const auto& joint : added) {
        const auto isSame = [&](const auto& other) {
            return other.Name == joint.Name && (joint.Name.IsAssigned() || other.Index == joint.Index);
        };
        places.push_back(u32(std::ranges::find_if(all, isSame) - all.begin()));
        if (places.back() == all.size()) all.push_back(joint);
    }
    return places;
}

// Returns whether one skin can serve all `visuals`. The visuals must have the same number of influences for each
// vertex, and together no more joints than a byte can name. Visuals with a skin must not have vertex streams.
bool CanShareSkin(std::span<CPlugVisual3D* const> visuals)
{
    const auto formatOf = [](CPlugVisual3D& visual) { return visual.GetSkin() ? visual.GetFlags().SkinFormat : 0; };
    constexpr size_t kMaxJoints = 0x100;
    CJoints joints;
    for (CPlugVisual3D* visual : visuals) {
        if (formatOf(*visual) != formatOf(*visuals[0])) return false;
        const SPlugVisualSkin* const skin = visual->GetSkin();
        if (!skin) continue;
        if (!visual->VertexStreams.empty() || skin->Joints.size() > kMaxJoints) return false;
        JoinJoints(joints, skin->Joints);
        if (joints.size() > kMaxJoints) return false;
    }
    return true;
}

} // namespace

// Copies the vertices of `entry`, moved to its location, into this visual from vertex `first` on.
void CPlugVisual3D::FillFrom(const SPlugVisualMergeEntry& entry, u32 first)
{
    CPlugVisual3D& source = *entry.Visual;
    const EPlugVertexUsage lightMap = FindLightMap(entry);
    const bool keepsNormals = IsKindOf(ClassIdOf<CPlugVisualSprite>); // sprites keep other values in the normals
    for (u32 i = 0; i < u32(EPlugVertexUsage::Count); ++i) {
        const auto usage = EPlugVertexUsage(i);
        SPlugVertexData from = source.FindData(usage), to = FindData(usage);
        if (!from.Data && IsTexCoord(usage)) from = source.FindData(EPlugVertexUsage::TexCoord0);
        if (!from.Data || !to.Data) continue;
        to.Data += size_t(first) * to.Stride;
        to.Count = from.Count;
        for (u32 k = 0; k < from.Count; ++k)
            CopyValue(from.Data + size_t(k) * from.Stride, from.ElementSize, to.Data + size_t(k) * to.Stride,
                      to.ElementSize);

        if (usage < EPlugVertexUsage::BlendWeights)
            for (GmVec3& position : to.As<GmVec3>()) position.MultIso4(entry.Location);
        // Turns normals and tangents, and also texture layers of three floats, because these hold directions.
        else if (usage >= EPlugVertexUsage::Normal && !keepsNormals)
            for (GmVec3& direction : to.As<GmVec3>()) direction.MultMat3(entry.Location);
        if (usage == lightMap)
            for (GmVec2& uv : to.As<GmVec2>()) uv = entry.LightMapPlace.Map(uv);
    }
    if (const auto stamps = FindVertexData<u32>(EPlugVertexUsage::BlendIndices); stamps && entry.VertexStamp)
        for (u32 i = 0; i < source.GetVertexCount(); ++i) stamps[first + i] = *entry.VertexStamp;

    if (!m_Skin || !source.m_Skin) return;
    const std::vector<u32> joints = JoinJoints(m_Skin->Joints, source.m_Skin->Joints);
    const u32 size = GetSkinVertexSize(m_Flags.SkinFormat), influenceCount = std::min<u32>(m_Flags.SkinFormat, 4);
    const std::span<const u8> values = source.m_Skin->Vertices;
    for (size_t i = 0; i < values.size(); ++i) {
        // Only the first `influenceCount` bytes of each vertex are numbers of joints.
        const bool isJoint = i % size < influenceCount && values[i] < joints.size();
        m_Skin->Vertices[size_t(first) * size + i] = isJoint ? u8(joints[values[i]]) : values[i];
    }
}

bool CPlugVisual3D::MergeVisuals(std::span<const SPlugVisualMergeEntry> entries)
{
    if (entries.empty()) return true;
    u64 vertexCount = 0;
    std::vector<CPlugVisual3D*> visuals;
    for (const SPlugVisualMergeEntry& entry : entries) {
        if (entry.Visual == this) return false;
        vertexCount += entry.Visual->GetVertexCount();
        visuals.push_back(entry.Visual);
    }
    if (vertexCount > kMaxVertices || !CanShareSkin(visuals)) return false;
    if (entries[0].Shader)
        for (const SPlugVisualMergeEntry& entry : entries) entry.Visual->AddTexCoordLayersForShader(*entries[0].Shader);

    RemoveTriangleIndices(0, GetIndexCount(), 0);
    SetMergedFormat(entries, u32(vertexCount));
    SubVisuals.clear();
    u32 vertex = 0, index = 0;
    for (const SPlugVisualMergeEntry& entry : entries) {
        SubVisuals.push_back({ GmBoxAligned(entry.Visual->GetBBox()).Transform(entry.Location), index, vertex });
        FillFrom(entry, vertex);
        InsertTriangleIndices(index, *entry.Visual, vertex);
        vertex += entry.Visual->GetVertexCount();
        index += entry.Visual->GetIndexCount();
    }
    SetIsGeometryStatic(true);
    MarkIndexationChanged();
    MarkChanged();
    ComputeBBox();
    return true;
}

// The combined visual has normals and colors if any entry has them, but tangents and texture layers only if every entry
// has them. If the first entry has vertex streams, its format decides instead.
void CPlugVisual3D::SetMergedFormat(std::span<const SPlugVisualMergeEntry> entries, u32 vertexCount)
{
    const CPlugVisual3D& first = *entries[0].Visual;
    u32 any = 0, all = ~0u;
    std::vector<SPlugTexCoordLayer> layers = first.m_TexCoordLayers;
    for (const auto& entry : entries) {
        const u32 format = entry.Visual->GetVertexFormat();
        any |= format;
        all &= format;
        const auto& own = entry.Visual->m_TexCoordLayers;
        layers.resize(std::min(layers.size(), own.size()));
        for (size_t i = 0; i < layers.size(); ++i) layers[i].Format = std::max(layers[i].Format, own[i].Format);
    }

    VertexStreams.clear();
    FrameIndexRanges.clear();
    m_TexCoordLayers.clear();
    m_Skin.reset();
    m_TangentsU.clear();
    m_TangentsV.clear();
    if (!first.VertexStreams.empty()) {
        ResizeVertexArrays(0);
        const u32 stamp = entries[0].VertexStamp ? VertexFormatBit(EPlugVertexUsage::BlendIndices) : 0;
        VertexStreams.emplace_back(new CPlugVertexStream);
        VertexStreams[0]->SetFormat(first.GetVertexFormat() | stamp, vertexCount);
        return;
    }
    ResizeVertexArrays(vertexCount);
    for (const SPlugTexCoordLayer& layer : layers) AddTexCoordLayer(layer.Format);
    if (all & VertexFormatBit(EPlugVertexUsage::TangentU)) m_TangentsU.resize(vertexCount);
    if (all & VertexFormatBit(EPlugVertexUsage::TangentV)) m_TangentsV.resize(vertexCount);
    m_Flags.UseVertexNormal = any & VertexFormatBit(EPlugVertexUsage::Normal);
    m_Flags.UseVertexColor = any & VertexFormatBit(EPlugVertexUsage::Color0);
    m_Flags.SkinFormat = first.m_Flags.SkinFormat;
    if (first.m_Skin) {
        m_Skin = { first.m_Skin->Header, first.m_Skin->Joints, {} };
        m_Skin->Vertices.resize(size_t(vertexCount) * GetSkinVertexSize(m_Flags.SkinFormat));
    }
}

bool CPlugVisual3D::InsertVisual(const SPlugVisualMergeEntry& entry, u32 subVisual)
{
    const u32 oldCount = GetVertexCount(), count = entry.Visual->GetVertexCount();
    if (!oldCount) return MergeVisuals({ &entry, 1 });
    if (entry.Visual == this || !FrameIndexRanges.empty() || u64(oldCount) + count > kMaxVertices) return false;
    if (!CanShareSkin(std::array{ this, entry.Visual })) return false;

    if (SubVisuals.empty()) SubVisuals.push_back({ m_BBox });
    subVisual = std::min(subVisual, u32(SubVisuals.size()));
    SPlugSubVisual part = { GmBoxAligned(entry.Visual->GetBBox()).Transform(entry.Location), GetIndexCount(),
                            oldCount };
    if (subVisual < SubVisuals.size()) {
        part.FirstIndex = SubVisuals[subVisual].FirstIndex;
        part.FirstVertex = SubVisuals[subVisual].FirstVertex;
    }
    const u32 indexCount = InsertTriangleIndices(part.FirstIndex, *entry.Visual, part.FirstVertex);
    InsertVertices(part.FirstVertex, count);
    AdaptFormatTo(*entry.Visual);
    FillFrom(entry, part.FirstVertex);
    for (u32 i = subVisual; i < SubVisuals.size(); ++i) {
        SubVisuals[i].FirstIndex += indexCount;
        SubVisuals[i].FirstVertex += count;
    }
    SubVisuals.insert(SubVisuals.begin() + subVisual, part);
    m_BBox.AddBox(GetVertexRangeBBox(part.FirstVertex, count));
    MarkIndexationChanged();
    MarkChanged();
    return true;
}

// Adds the normals and colors that `other` has, and removes tangents that `other` lacks. If a texture layer has more
// floats for each vertex in `other`, it gets as many here.
void CPlugVisual3D::AdaptFormatTo(const CPlugVisual3D& other)
{
    const u32 format = other.GetVertexFormat();
    if (format & VertexFormatBit(EPlugVertexUsage::Normal)) m_Flags.UseVertexNormal = true;
    if (format & VertexFormatBit(EPlugVertexUsage::Color0)) m_Flags.UseVertexColor = true;
    if (!(format & VertexFormatBit(EPlugVertexUsage::TangentU))) m_TangentsU.clear();
    if (!(format & VertexFormatBit(EPlugVertexUsage::TangentV))) m_TangentsV.clear();
    for (size_t i = 0; i < std::min(m_TexCoordLayers.size(), other.m_TexCoordLayers.size()); ++i)
        if (other.m_TexCoordLayers[i].Format > m_TexCoordLayers[i].Format)
            m_TexCoordLayers[i] = Widened(m_TexCoordLayers[i], other.m_TexCoordLayers[i].Format);
}

void CPlugVisual3D::RemoveSubVisual(u32 subVisual)
{
    const bool isLast = subVisual + 1 == SubVisuals.size();
    const SPlugSubVisual part = SubVisuals[subVisual];
    const u32 count = (isLast ? GetVertexCount() : SubVisuals[subVisual + 1].FirstVertex) - part.FirstVertex;
    const u32 indexCount =
        RemoveTriangleIndices(part.FirstIndex, isLast ? GetIndexCount() : SubVisuals[subVisual + 1].FirstIndex, count);
    SubVisuals.erase(SubVisuals.begin() + subVisual);
    for (u32 i = subVisual; i < SubVisuals.size(); ++i) {
        SubVisuals[i].FirstIndex -= indexCount;
        SubVisuals[i].FirstVertex -= count;
    }
    RemoveVertices(part.FirstVertex, count);
    MarkIndexationChanged();
    MarkChanged();
}

void CPlugVisual3D::InsertVertices(u32 first, u32 count)
{
    for (const auto& stream : VertexStreams) stream->InsertVertices(first, count);
    if (VertexStreams.empty())
        ForEachVertexList([&](auto& list, u32 width) {
            list.insert(list.begin() + size_t(first) * width, size_t(count) * width, {});
        });
}

void CPlugVisual3D::RemoveVertices(u32 first, u32 count)
{
    for (const auto& stream : VertexStreams) stream->RemoveVertices(first, count);
    if (VertexStreams.empty())
        ForEachVertexList([&](auto& list, u32 width) {
            const auto begin = list.begin() + size_t(first) * width;
            list.erase(begin, begin + size_t(count) * width);
        });
}
