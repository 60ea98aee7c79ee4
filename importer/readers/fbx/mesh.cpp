#include "importer/readers/fbx/mesh.h"

#include "core/gm/gm_real.h"
#include "importer/readers/model_limits.h"
#include "plug/fbx/document.h"
#include "plug/model/mesh/triangulation.h"

#include <algorithm>

namespace {

struct SPlace {
    u32 Vertex, Polygon, Corner; // the corner counts through the whole mesh
};

// Normals, colours or texture coordinates, and where those of a corner stand.
struct SElement {
    enum EMapping { None, ByVertex, ByCorner, ByPolygon, AllSame };

    EMapping Mapping = None;
    u32 Size = 0; // numbers for each corner
    std::vector<float> Values = {};
    std::vector<s32> Indices = {};
    bool IsIndexed = false;
    CMwId Name = {};

    explicit operator bool() const { return Mapping != None && !Values.empty(); }

    s64 Map(const SPlace& place) const
    {
        switch (Mapping) {
        case ByVertex:
            return place.Vertex;
        case ByCorner:
            return place.Corner;
        case ByPolygon:
            return place.Polygon;
        case AllSame:
            return 0;
        default:
            return -1;
        }
    }
    // Null where the file says nothing.
    const float* Find(const SPlace& place) const
    {
        s64 index = Map(place);
        if (IsIndexed) index = index >= 0 && index < s64(Indices.size()) ? Indices[index] : -1;
        return index >= 0 && (index + 1) * Size <= s64(Values.size()) ? &Values[index * Size] : nullptr;
    }
};

std::string_view GetChildText(const CFbxRecord& record, std::string_view name)
{
    const CFbxRecord* const child = record.Find(name);
    return child ? child->GetText(0) : std::string_view();
}

SElement::EMapping ReadMapping(const CFbxRecord& record)
{
    const std::string_view mapping = GetChildText(record, "MappingInformationType");
    if (mapping == "ByVertice" || mapping == "ByVertex" || mapping == "ByControlPoint") return SElement::ByVertex;
    if (mapping == "ByPolygonVertex") return SElement::ByCorner;
    if (mapping == "ByPolygon") return SElement::ByPolygon;
    return mapping == "AllSame" ? SElement::AllSame : SElement::None;
}

class CMeshReader {
public:
    CMeshReader(const CFbxDocument& document, const CFbxRecord& record, u32 maxUvLayerCount)
        : m_Document(document), m_Record(record), m_MaxUvLayerCount(maxUvLayerCount),
          m_Vertices(record.ReadList<float>("Vertices"))
    {
        if (record.Find("Layer"))
            ReadLayers();
        else
            ReadOldElements();
        for (size_t i = 0; i + 3 <= m_Normals.Values.size(); i += 3) {
            GmVec3 normal{ m_Normals.Values[i], m_Normals.Values[i + 1], m_Normals.Values[i + 2] };
            if (!IsUsable(normal) || !normal.Normalize()) normal = {};
            std::copy_n(&normal.x, 3, &m_Normals.Values[i]);
        }
    }

    CMwNodRef<CPlugModelMesh> Read(std::span<const CMwId> materials);

private:
    void ReadLayers();
    void ReadOldElements();
    SElement ReadElement(const CFbxRecord& record, std::string_view values, std::string_view indices, u32 size) const;
    void ReadPolygon(CPlugModelMesh& mesh, std::span<const SPlace> corners);

    const CFbxDocument& m_Document;
    const CFbxRecord& m_Record;
    const u32 m_MaxUvLayerCount;
    std::vector<float> m_Vertices; // three numbers for each
    SElement m_Normals, m_Colors;
    std::vector<SElement> m_Uvs;
    SElement m_Materials; // its indices are the materials
    u32 m_TriangleCount = 0;
    std::vector<std::array<u32, 3>> m_Triangles; // of the polygon that is read
    std::vector<GmVec3> m_Positions;
};

SElement CMeshReader::ReadElement(const CFbxRecord& record, std::string_view values, std::string_view indices,
                                  u32 size) const
{
    SElement element{ .Mapping = ReadMapping(record), .Size = size };
    if (GetChildText(record, "ReferenceInformationType") == "Index") return {};
    element.Values = record.ReadList<float>(values);
    if (GetChildText(record, "ReferenceInformationType") != "Direct") {
        element.Indices = record.ReadList<s32>(indices);
        element.IsIndexed = !element.Indices.empty();
    }
    element.Name.SetName(m_Document.Decode(GetChildText(record, "Name")));
    return element;
}

// Elements that no layer names do not exist.
void CMeshReader::ReadLayers()
{
    bool isFirst = true;
    for (const CFbxRecord& layer : m_Record.Records) {
        if (layer.Name != "Layer") continue;
        for (const CFbxRecord& entry : layer.Records) {
            const std::string_view type = GetChildText(entry, "Type");
            const CFbxRecord* const index = entry.Find("TypedIndex");
            const auto element = std::ranges::find_if(m_Record.Records, [&](const CFbxRecord& record) {
                return record.Name == type && record.GetInteger(0) == (index ? index->GetInteger(0) : 0);
            });
            if (element == m_Record.Records.end()) continue;
            if (type == "LayerElementUV" && m_Uvs.size() < m_MaxUvLayerCount) {
                if (SElement uvs = ReadElement(*element, "UV", "UVIndex", 2)) m_Uvs.push_back(std::move(uvs));
            } else if (isFirst && type == "LayerElementNormal")
                m_Normals = ReadElement(*element, "Normals", "NormalsIndex", 3);
            else if (isFirst && type == "LayerElementColor")
                m_Colors = ReadElement(*element, "Colors", "ColorIndex", 4);
            else if (isFirst && type == "LayerElementMaterial")
                m_Materials = { .Mapping = ReadMapping(*element), .Indices = element->ReadList<s32>("Materials") };
        }
        isFirst = false;
    }
}

// Version 5 has one of each, and calls corners polygons.
void CMeshReader::ReadOldElements()
{
    m_Normals = { .Mapping = SElement::ByCorner, .Size = 3, .Values = m_Record.ReadList<float>("Normals") };
    if (m_Normals.Values.size() == m_Vertices.size()) m_Normals.Mapping = SElement::ByVertex;
    m_Materials = { .Mapping = GetChildText(m_Record, "MaterialAssignation") == "ByPolygon" ? SElement::ByPolygon
                                                                                            : SElement::AllSame,
                    .Indices = m_Record.ReadList<s32>("Materials") };
    if (const CFbxRecord* info = m_Record.Find("GeometryUVInfo")) {
        SElement uvs = ReadElement(*info, "TextureUV", "TextureUVVerticeIndex", 2);
        if (uvs.Mapping == SElement::ByPolygon) uvs.Mapping = SElement::ByCorner;
        if (uvs && m_MaxUvLayerCount != 0) m_Uvs.push_back(std::move(uvs));
    }
}

void CMeshReader::ReadPolygon(CPlugModelMesh& mesh, std::span<const SPlace> corners)
{
    m_Positions.clear();
    for (const SPlace& corner : corners) {
        if (corner.Vertex >= mesh.GetVertexCount() || !IsUsable(mesh.Positions[corner.Vertex])) return;
        m_Positions.push_back(mesh.Positions[corner.Vertex]);
    }
    m_Triangles.clear();
    SplitPolygon(m_Positions, &m_Triangles);
    SPlugModelMeshPolyGroup& lists = mesh.PolyGroups[0];
    for (const std::array<u32, 3>& triangle : m_Triangles) {
        const u32 polygon = m_TriangleCount++, first = 3 * polygon;
        if (mesh.PolyFormat.IsMaterialIndex) {
            const s64 index = m_Materials.Map(corners[0]);
            const u32 material = index >= 0 && index < s64(m_Materials.Indices.size()) ? m_Materials.Indices[index] : 0;
            mesh.PolyMaterialIndices[polygon] = material < mesh.Materials.size() ? material : 0;
        }
        for (u32 i = 0; i < 3; ++i) {
            const SPlace& corner = corners[triangle[i]];
            lists.VertexIndices[first + i] = corner.Vertex;
            if (const float* v = mesh.PolyFormat.IsVertexNormal ? m_Normals.Find(corner) : nullptr)
                lists.Normals[first + i] = { v[0], v[1], v[2] };
            if (const float* v = mesh.PolyFormat.IsVertexColor ? m_Colors.Find(corner) : nullptr)
                lists.Colors[first + i] = { v[0], v[1], v[2], v[3] };
            for (u32 layer = 0; layer < m_Uvs.size(); ++layer)
                if (const float* v = m_Uvs[layer].Find(corner); v && IsRealValid(v[0]) && IsRealValid(v[1]))
                    lists.Uvs[(first + i) * m_Uvs.size() + layer] = { v[0], v[1] };
        }
    }
}

// As many as there can be: some polygons may turn out to have damaged corners.
u32 CountTriangles(std::span<const s32> indices)
{
    u32 count = 0, corners = 0;
    for (const s32 index : indices) {
        ++corners;
        if (index >= 0) continue;
        count += std::max(corners, 2u) - 2;
        corners = 0;
    }
    return count;
}

CMwNodRef<CPlugModelMesh> CMeshReader::Read(std::span<const CMwId> materials)
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->Positions.resize(m_Vertices.size() / 3);
    for (u32 i = 0; i < mesh->Positions.size(); ++i)
        mesh->Positions[i] = { m_Vertices[3 * i], m_Vertices[3 * i + 1], m_Vertices[3 * i + 2] };
    if (mesh->Positions.empty()) return {};
    m_Vertices = {};

    SPlugModelMeshPolyFormat& format = mesh->PolyFormat;
    format.IsMaterialIndex = !materials.empty();
    format.IsVertexNormal = bool(m_Normals);
    format.IsVertexColor = bool(m_Colors);
    for (const SElement& uvs : m_Uvs) format.UvLayerIds.push_back(uvs.Name);
    for (const CMwId& material : materials) mesh->Materials.push_back({ material, {} });

    // The last corner of a polygon is stored as its complement.
    const std::vector<s32> indices = m_Record.ReadList<s32>("PolygonVertexIndex");
    mesh->AddPolygons(3, CountTriangles(indices));
    std::vector<SPlace> corners;
    u32 polygon = 0, corner = 0;
    for (const s32 index : indices) {
        corners.push_back({ u32(index < 0 ? ~index : index), polygon, corner++ });
        if (index >= 0) continue;
        if (corners.size() > 2) ReadPolygon(*mesh, corners);
        corners.clear();
        ++polygon;
    }
    mesh->KeepPolygons(m_TriangleCount);
    std::ranges::replace_if(
        mesh->Positions, [](const GmVec3& position) { return !IsUsable(position); }, GmVec3());
    return mesh;
}

} // namespace

CMwNodRef<CPlugModelMesh> ReadFbxMesh(const CFbxDocument& document, const CFbxRecord& record,
                                      std::span<const CMwId> materials, u32 maxUvLayerCount)
{
    return CMeshReader(document, record, std::min(maxUvLayerCount, kMaxUvLayers)).Read(materials);
}
