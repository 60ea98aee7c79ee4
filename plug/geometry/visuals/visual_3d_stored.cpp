// Reads and writes the vertices. Files hold whole records, or shorter ones: unused values may be left out, and normals
// or colours packed into one word each.
#include "core/archive.h"
#include "core/gm/gm_packed.h"
#include "plug/geometry/visuals/visual_3d.h"

#include <algorithm>
#include <cstring>

namespace {

// Normals of a scaled mesh may be too long for the packed form, or too short to keep their direction in it: such
// normals are normalized. All others stay as they are, so that a normal that was read is written back as the same word.
u32 PackNormal(GmVec3 normal)
{
    const float largest = std::max({ std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z) });
    if (largest > 1 || SquaredLength(normal) < 0.99f) normal.Normalize();
    return EncodeNormal10(normal);
}

// How many bytes the normal and the colour of a vertex take in a file: 0 if there is none, 4 if it is packed, otherwise
// the size of the value.
struct SForm {
    u32 Normal, Color;
    u32 Vertex() const { return u32(sizeof(GmVec3)) + Normal + Color; }
};

u8* Store(const SPlugVisual3DVertex& vertex, SForm form, u8* to)
{
    const auto put = [&](const auto& value) {
        std::memcpy(to, &value, sizeof value);
        to += sizeof value;
    };
    put(vertex.Pos);
    if (form.Normal == sizeof(u32))
        put(PackNormal(vertex.Normal));
    else if (form.Normal)
        put(vertex.Normal);
    if (form.Color == sizeof(u32))
        put(PackColor(vertex.Color));
    else if (form.Color)
        put(vertex.Color);
    return to;
}

SPlugVisual3DVertex Fetch(const u8* from, SForm form)
{
    SPlugVisual3DVertex vertex = { {}, { 0, 1, 0 }, { 1, 1, 1, 1 } };
    u32 word;
    std::memcpy(&vertex.Pos, from, sizeof vertex.Pos);
    from += sizeof vertex.Pos;
    if (form.Normal == sizeof word) {
        std::memcpy(&word, from, sizeof word);
        vertex.Normal = DecodeNormal10(word);
    } else
        std::memcpy(&vertex.Normal, from, form.Normal);
    from += form.Normal;
    if (form.Color == sizeof word) {
        std::memcpy(&word, from, sizeof word);
        vertex.Color = UnpackColor(word);
    } else
        std::memcpy(&vertex.Color, from, form.Color);
    return vertex;
}

void ArchiveTangents(CClassicArchive& archive, CFastBuffer<GmVec3>& tangents, bool isPacked, u32 vertexCount)
{
    auto list = std::exchange(tangents, {}); // the tangents stay empty if the file is damaged
    if (isPacked) {
        CFastBuffer<u32> words(list.size());
        std::ranges::transform(list, words.begin(), PackNormal);
        archive.DoArray(&words);
        if (!archive.IsWriting) {
            list.resize(words.size());
            std::ranges::transform(words, list.begin(), DecodeNormal10);
        }
    } else
        archive.DoArray(&list);
    if (!list.empty() && list.size() != vertexCount)
        archive.ThrowCorrupted("The numbers of tangents and vertices differ");
    tangents = std::move(list);
}

} // namespace

void CPlugVisual3D::ArchiveVertices(CClassicArchive& archive)
{
    const bool packsNormals = m_Flags.PacksNormals && !IsKindOf(ClassIdOf<CPlugVisualSprite>);
    const SForm form = {
        .Normal = m_Flags.StoresUsedDataOnly && !m_Flags.UseVertexNormal ? 0
                  : packsNormals                                         ? 4u
                                                                         : 12u,
        .Color = m_Flags.StoresUsedDataOnly && !m_Flags.UseVertexColor ? 0
                 : m_Flags.PacksColors                                 ? 4u
                                                                       : 16u,
    };
    const u32 size = GetOwnVertexCount() * form.Vertex();
    if (form.Vertex() == sizeof(SPlugVisual3DVertex))
        archive.DoData(m_Vertices.data(), size);
    else if (archive.IsWriting) {
        const auto bytes = std::make_unique_for_overwrite<u8[]>(size);
        u8* end = bytes.get();
        for (const SPlugVisual3DVertex& vertex : m_Vertices) end = Store(vertex, form, end);
        archive.DoData(bytes.get(), size);
    } else {
        const std::vector<u8> bytes = archive.ReadBlock(size);
        for (u32 i = 0; i < GetOwnVertexCount(); ++i) m_Vertices[i] = Fetch(&bytes[i * form.Vertex()], form);
    }
    for (CFastBuffer<GmVec3>* tangents : { &m_TangentsU, &m_TangentsV })
        ArchiveTangents(archive, *tangents, m_Flags.PacksNormals, GetOwnVertexCount());
}

void CPlugVisual3D::ReadOldVertices(CClassicArchive& archive, std::initializer_list<CFastBuffer<GmVec3>*> tangents)
{
    archive.DoData(m_Vertices.data(), GetOwnVertexCount() * u32(sizeof(SPlugVisual3DVertex)));
    for (CFastBuffer<GmVec3>* list : tangents) ArchiveTangents(archive, *list, false, GetOwnVertexCount());
}
