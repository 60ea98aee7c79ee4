// Reads and writes visuals, and checks what was read before the program relies on it.
#include "core/archive.h"
#include "core/bits.h"
#include "core/known_version.h"
#include "plug/geometry/visuals/rest_shape.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual.h"

#include <algorithm>

void CPlugVisual::Archive(CClassicArchive& archive)
{
    const CPlugRestShape::CSaveAtRest atRest(*this, archive);
    Super::Archive(archive);
    if (archive.IsWriting) return;
    // The check waits until all chunks are read, because it compares vertices, indices, parts and
    // skin with each other.
    if (const char* fault = FindFault()) archive.ThrowCorrupted(fault);
}

void CPlugVisual::ArchiveContent(CClassicArchive& archive)
{
    u32 version = 0;
    if (!CheckChunkVersion(archive, &version)) return;

    // Some flags only matter while the program runs, so files always contain the same values for them.
    SPlugVisualFlags flags = m_Flags;
    flags.IsGeometryChanged = flags.IsIndexationChanged = flags.IsStructureChanged = false;
    flags.IsFaceCullUnknown = true;
    DoBits(archive, &flags);
    u32 count = GetOwnVertexCount();
    archive.DoNat32(&count);
    if (!archive.IsWriting) {
        // Stops a damaged count before the arrays are resized. The product has 64 bits so that a
        // large count cannot wrap around to a small size.
        archive.CheckBytesLeft(u64(count) * sizeof(GmVec3));
        m_Flags = flags;
        // Reading replaces the content, so these flags are raised whatever the file says.
        m_Flags.IsGeometryChanged = m_Flags.IsIndexationChanged = m_Flags.IsStructureChanged = true;
        m_Flags.IsFaceCullUnknown = true;
        RemoveTexCoordLayers();
        // If the file has no skin, nothing below makes one, so the old skin must go here.
        m_Skin.reset();
        ResizeVertexArrays(count);
    }
    archive.DoNodList(&VertexStreams);
    // A list in a file may contain null references. They are dropped before other code uses the
    // streams.
    std::erase(VertexStreams, nullptr);
    ArchiveTexCoordLayers(archive);
    m_BBox.ArchiveRaw(archive);

    bool hasSkin = m_Skin.has_value();
    archive.DoBool(&hasSkin);
    if (hasSkin) {
        if (!m_Skin) m_Skin.emplace();
        archive.DoNat32(&m_Skin->Header);
        archive.DoCount(&m_Skin->Joints, 2 * sizeof(u32));
        for (SPlugVisualSkin::SJoint& joint : m_Skin->Joints) {
            joint.Name.Archive(archive);
            archive.DoInteger(&joint.Index);
        }
        archive.DoArray(&m_Skin->Vertices);
    }
    archive.DoNodRef(&FuncVisual);
}

void CPlugVisual::ArchiveTexCoordLayers(CClassicArchive& archive)
{
    auto layers = std::exchange(m_TexCoordLayers, {}); // if reading fails, the visual is left without layers
    u32 layerCount = u32(layers.size());
    archive.DoNat32(&layerCount);
    if (layerCount > kMaxTexCoordLayers) archive.ThrowCorrupted("Too many texture layers");
    layers.resize(layerCount);
    for (SPlugTexCoordLayer& layer : layers) {
        archive.DoNat32(&layer.Format);
        if (layer.Format > 2) archive.ThrowCorrupted("The texture coordinates have an unknown form", kNewerVersionCode);
        u32 count = GetOwnVertexCount();
        archive.DoNat32(&count);
        // Each layer repeats the vertex count. ArchiveContent must have set the visual's own count
        // before this, or good files would fail here.
        if (count != GetOwnVertexCount())
            archive.ThrowCorrupted("The numbers of texture coordinates and vertices differ");
        const u64 size = u64(count) * layer.FloatsPerVertex() * sizeof(float);
        if (!archive.IsWriting) {
            archive.CheckBytesLeft(size);
            // The values need their full size before DoData fills them: 4 vertices with 2 floats
            // each take 32 bytes, so 8 values.
            layer.Values.resize(size / sizeof(float));
        }
        archive.DoData(layer.Values.data(), u32(size));
    }
    m_TexCoordLayers = std::move(layers);
}

// Returns a text about the first fault, or null if everything fits together. The streams come
// first because GetVertexCount, on which the later checks rely, can take its result from them.
const char* CPlugVisual::FindFault() const
{
    for (const auto& stream : VertexStreams)
        if (!stream || stream->GetVertexCount() != VertexStreams[0]->GetVertexCount())
            return "The vertex streams have different lengths";
    if (!VertexStreams.empty() && GetVertexCount() && !FindVertexData<GmVec3>(EPlugVertexUsage::Position))
        return "The vertex streams have no positions";
    if (!AreIndicesInside()) return "An index refers to a vertex that does not exist";
    if (!AreSubVisualsInside()) return "A part reaches beyond its visual";
    if (!IsSkinWhole()) return "A skin does not fit its vertices or joints";
    return nullptr;
}

bool CPlugVisual::AreIndicesInside() const
{
    const u32 vertexCount = GetVertexCount();
    // Gives the number of vertices that the indices need: the largest index plus one, or 0 without
    // indices. With 4 vertices, index 3 needs 4 and passes, while index 4 needs 5 and fails.
    const auto countUsed = [](std::span<const u16> some) {
        return some.empty() ? 0u : *std::ranges::max_element(some) + 1u;
    };
    if (countUsed(GetIndexArray()) > vertexCount) return false;
    if (FrameIndexRanges.empty()) return true;

    // Ranges must either share their indices, as the frames of an animated visual do, or lie one after the other. So
    // the loop reads each index at most once, however many ranges a damaged file claims.
    std::vector<u16> room;
    const std::span<const u16> indices = GetTriangles(room);
    SPlugVisualIndexRange last;
    u32 used = 0;
    for (const SPlugVisualFrame& frame : GetFrames()) {
        // Subtracting avoids the overflow that FirstVertex + VertexCount could have, and the first
        // comparison keeps the difference from falling below zero.
        if (frame.VertexCount > vertexCount || frame.FirstVertex > vertexCount - frame.VertexCount) return false;
        if (frame.FirstIndex != last.FirstIndex || frame.IndexCount != last.IndexCount) {
            // A new range may begin where the last one ended, but not before. The sum cannot
            // overflow, because the last range has passed these same checks.
            if (frame.FirstIndex < last.FirstIndex + last.IndexCount || frame.FirstIndex > indices.size() ||
                frame.IndexCount > indices.size() - frame.FirstIndex)
                return false;
            used = countUsed(indices.subspan(frame.FirstIndex, frame.IndexCount));
            last = frame;
        }
        // Indices count from the first vertex of their frame, so they are compared with the
        // frame's own vertex count. Frames that share a range reuse `used` but may have different
        // counts, so this runs for each frame.
        if (used > frame.VertexCount) return false;
    }
    return true;
}

bool CPlugVisual::AreSubVisualsInside() const
{
    const u32 indexCount = std::max(GetIndexCount(), u32(GetIndexArray().size()));
    u32 vertex = 0, index = 0;
    // Parts store only where they begin. As these places may not decrease, comparing the last one
    // with the totals is enough for all. Equal places are allowed, and so is a last part that
    // begins at the very end.
    for (const SPlugSubVisual& part : SubVisuals) {
        if (part.FirstVertex < vertex || part.FirstIndex < index) return false;
        vertex = part.FirstVertex;
        index = part.FirstIndex;
    }
    return vertex <= GetVertexCount() && index <= indexCount;
}

bool CPlugVisual::IsSkinWhole() const
{
    if (!m_Skin) return true;
    const u32 size = GetSkinVertexSize(m_Flags.SkinFormat);
    // This also protects the loop below: if the size of a vertex is 0, the array must be empty, so
    // the loop does not run with a step of 0.
    if (m_Skin->Vertices.size() != size_t(GetOwnVertexCount()) * size) return false;
    // Formats above 4 have four influences, too.
    const u32 influenceCount = m_Flags.SkinFormat <= 4 ? m_Flags.SkinFormat : 4;
    for (size_t i = 0; i < m_Skin->Vertices.size(); i += size)
        for (u32 k = 0; k < influenceCount; ++k)
            if (m_Skin->Vertices[i + k] >= m_Skin->Joints.size()) return false;
    return true;
}
