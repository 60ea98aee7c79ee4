#include "importer/readers/fbx/mesh.h"

#include "core/gm/gm_real.h"
#include "importer/readers/model_limits.h"
#include "plug/fbx/document.h"
#include "plug/model/mesh/triangulation.h"

#include <algorithm>
#include <cstring>

namespace {

struct SPlace {
    u32 Vertex, Polygon, Corner; // Corner: its number among all corners of the mesh
};

// The normals, colours, texture coordinates or materials of a mesh, and how they belong to its corners.
struct SElement {
    enum EMapping { None, ByVertex, ByCorner, ByPolygon, AllSame };
    static constexpr u32 kNowhere = ~0u;

    EMapping Mapping = None;
    std::vector<float> Values = {};
    std::vector<s32> Indices = {}; // if empty, Map() returns an index into `Values`
    CMwId Name = {};

    explicit operator bool() const { return Mapping != None && !Values.empty(); }

    // Returns where the value for a corner of the mesh is: an index into `Indices`, or into `Values` if `Indices` is
    // empty. Returns kNowhere if the file does not tell which values belong to which corners.
    u32 Map(const SPlace& place) const
    {
        return std::array{ kNowhere, place.Vertex, place.Corner, place.Polygon, 0u }[Mapping];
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

// Reads one list after the other, so that not all lists of the file are in memory at the same time.
class CMeshReader {
public:
    CMeshReader(const CFbxDocument& document, const CFbxRecord& record, u32 maxUvLayerCount)
        : m_Document(document), m_Record(record), m_MaxUvLayerCount(maxUvLayerCount), m_HasLayers(record.Find("Layer"))
    {
    }

    CMwNodRef<CPlugModelMesh> Read(std::span<const CMwId> materials);

private:
    template <class Use> void ForElements(std::string_view type, Use use) const;
    SElement ReadElement(const CFbxRecord& record, std::string_view values, std::string_view indices) const;
    std::vector<GmVec3> ReadPositions() const;
    SElement ReadMaterials() const;
    SElement ReadNormals(u32 vertexCount) const;
    SElement ReadColors() const;
    std::vector<SElement> ReadUvs() const;
    void ReadTriangles(CPlugModelMesh& mesh);
    template <class Vector>
    void SetCorners(const SElement& element, const CPlugModelMesh& mesh, std::vector<Vector>& list, size_t layer = 0,
                    size_t layerCount = 1) const;

    const CFbxDocument& m_Document;
    const CFbxRecord& m_Record;
    const u32 m_MaxUvLayerCount;
    // false for files of FBX version 5: their meshes have one element of each kind, and no layers
    const bool m_HasLayers;
    struct STriangle {
        u32 Polygon; // the indices that the polygon and its corners have in the file
        std::array<u32, 3> Corners;
    };
    std::vector<STriangle> m_Triangles;
};

// Calls `use` for the elements of a type, but only for those that a layer names. Texture coordinates are taken from all
// layers, anything else only from the first one.
template <class Use> void CMeshReader::ForElements(std::string_view type, Use use) const
{
    for (const CFbxRecord& layer : m_Record.Records) {
        if (layer.Name != "Layer") continue;
        for (const CFbxRecord& entry : layer.Records) {
            if (GetChildText(entry, "Type") != type) continue;
            const CFbxRecord* const index = entry.Find("TypedIndex");
            const auto element = std::ranges::find_if(m_Record.Records, [&](const CFbxRecord& record) {
                return record.Name == type && record.GetInteger(0) == (index ? index->GetInteger(0) : 0);
            });
            if (element != m_Record.Records.end()) use(*element);
        }
        if (type != "LayerElementUV") return;
    }
}

SElement CMeshReader::ReadElement(const CFbxRecord& record, std::string_view values, std::string_view indices) const
{
    SElement element{ .Mapping = ReadMapping(record) };
    if (GetChildText(record, "ReferenceInformationType") == "Index") return {};
    element.Values = record.ReadList<float>(values);
    if (GetChildText(record, "ReferenceInformationType") != "Direct") element.Indices = record.ReadList<s32>(indices);
    element.Name.SetName(m_Document.DecodeEntities(GetChildText(record, "Name")));
    return element;
}

std::vector<GmVec3> CMeshReader::ReadPositions() const
{
    const std::vector<float> numbers = m_Record.ReadList<float>("Vertices");
    std::vector<GmVec3> positions(numbers.size() / 3);
    for (size_t i = 0; i < positions.size(); ++i)
        positions[i] = { numbers[3 * i], numbers[3 * i + 1], numbers[3 * i + 2] };
    return positions;
}

// Reads which materials the polygons have: `Indices` of the result holds the numbers of the materials.
SElement CMeshReader::ReadMaterials() const
{
    SElement materials;
    ForElements("LayerElementMaterial", [&](const CFbxRecord& element) {
        materials = { .Mapping = ReadMapping(element), .Indices = element.ReadList<s32>("Materials") };
    });
    if (m_HasLayers) return materials;
    const bool isByPolygon = GetChildText(m_Record, "MaterialAssignation") == "ByPolygon";
    return { .Mapping = isByPolygon ? SElement::ByPolygon : SElement::AllSame,
             .Indices = m_Record.ReadList<s32>("Materials") };
}

SElement CMeshReader::ReadNormals(u32 vertexCount) const
{
    SElement normals;
    ForElements("LayerElementNormal",
                [&](const CFbxRecord& element) { normals = ReadElement(element, "Normals", "NormalsIndex"); });
    if (!m_HasLayers) {
        normals = { .Mapping = SElement::ByCorner, .Values = m_Record.ReadList<float>("Normals") };
        if (normals.Values.size() == 3 * size_t(vertexCount)) normals.Mapping = SElement::ByVertex;
    }
    for (size_t i = 0; i + 3 <= normals.Values.size(); i += 3) {
        GmVec3 normal;
        // Copies the three floats at once, because Normalize would have to wait for three single copies.
        std::copy_n(&normals.Values[i], 3, &normal.x);
        if (!normal.Normalize()) normal = {};
        std::copy_n(&normal.x, 3, &normals.Values[i]);
    }
    return normals;
}

SElement CMeshReader::ReadColors() const
{
    SElement colors;
    ForElements("LayerElementColor",
                [&](const CFbxRecord& element) { colors = ReadElement(element, "Colors", "ColorIndex"); });
    return colors;
}

std::vector<SElement> CMeshReader::ReadUvs() const
{
    std::vector<SElement> layers;
    const auto add = [&](SElement uvs) {
        if (uvs) layers.push_back(std::move(uvs));
    };
    ForElements("LayerElementUV", [&](const CFbxRecord& element) {
        if (layers.size() < m_MaxUvLayerCount) add(ReadElement(element, "UV", "UVIndex"));
    });
    const CFbxRecord* const info = m_HasLayers || !m_MaxUvLayerCount ? nullptr : m_Record.Find("GeometryUVInfo");
    if (info) {
        SElement uvs = ReadElement(*info, "TextureUV", "TextureUVVerticeIndex");
        // in version 5, "ByPolygon" means that each corner has texture coordinates of its own
        if (uvs.Mapping == SElement::ByPolygon) uvs.Mapping = SElement::ByCorner;
        add(std::move(uvs));
    }
    for (SElement& uvs : layers)
        for (size_t i = 0; i + 2 <= uvs.Values.size(); i += 2)
            if (!IsRealValid(uvs.Values[i]) || !IsRealValid(uvs.Values[i + 1])) uvs.Values[i] = uvs.Values[i + 1] = 0;
    return layers;
}

// The last corner of a polygon is stored as its complement.
u32 GetVertex(s32 index) { return u32(index < 0 ? ~index : index); }

// Returns how many triangles the polygons can have at most. They have fewer if some polygons are left out because their
// corners are damaged.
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

void CMeshReader::ReadTriangles(CPlugModelMesh& mesh)
{
    const SElement materials = mesh.PolyFormat.IsMaterialIndex ? ReadMaterials() : SElement();
    const std::vector<s32> indices = m_Record.ReadList<s32>("PolygonVertexIndex");
    const u32 maxCount = CountTriangles(indices);
    mesh.AddPolygons(3, maxCount);
    SPlugModelMeshPolyGroup& lists = mesh.PolyGroups[0];
    m_Triangles.reserve(maxCount);

    std::vector<GmVec3> positions;
    std::vector<std::array<u32, 3>> triangles;
    u32 polygon = 0, first = 0;
    for (u32 corner = 0; corner < indices.size(); ++corner) {
        const u32 vertex = GetVertex(indices[corner]);
        if (vertex < mesh.GetVertexCount() && IsUsable(mesh.Positions[vertex]))
            positions.push_back(mesh.Positions[vertex]);
        if (indices[corner] >= 0) continue;
        triangles.clear();
        if (positions.size() == corner + 1 - first) TriangulateWithoutOverlaps(positions, &triangles);
        for (const auto& [a, b, c] : triangles) {
            const u32 place = u32(m_Triangles.size());
            if (mesh.PolyFormat.IsMaterialIndex) {
                const u32 index = materials.Map({ GetVertex(indices[first]), polygon, first });
                const u32 material = index < materials.Indices.size() ? materials.Indices[index] : 0;
                mesh.PolyMaterialIndices[place] = material < mesh.Materials.size() ? material : 0;
            }
            const std::array corners{ first + a, first + b, first + c };
            for (u32 i = 0; i < 3; ++i) lists.VertexIndices[3 * place + i] = GetVertex(indices[corners[i]]);
            m_Triangles.push_back({ polygon, corners });
        }
        positions.clear();
        first = corner + 1;
        ++polygon;
    }
    mesh.KeepPolygons(u32(m_Triangles.size()));
}

template <class Vector>
void CMeshReader::SetCorners(const SElement& element, const CPlugModelMesh& mesh, std::vector<Vector>& list,
                             size_t layer, size_t layerCount) const
{
    list.resize(3 * m_Triangles.size() * layerCount);
    constexpr size_t kSize = sizeof(Vector) / sizeof(float);
    const size_t valueCount = element.Values.size() / kSize;
    const std::span<const s32> indices = element.Indices;
    // This loop is kept short, because the processor then works on more rounds at a time, and fetches the values for
    // all of them at once. This matters because the values may lie anywhere in a large list.
    const bool isByCorner = element.Mapping == SElement::ByCorner;
    const float* const values = element.Values.data();
    const u32* vertex = mesh.PolyGroups[0].VertexIndices.data();
    Vector* const vectors = list.data();
    size_t place = layer;
    for (const auto& [polygon, corners] : m_Triangles)
        for (const u32 corner : corners) {
            u32 index = isByCorner ? corner : element.Map({ *vertex, polygon, corner });
            if (!indices.empty()) index = index < indices.size() ? u32(indices[index]) : SElement::kNowhere;
            if (index < valueCount) std::memcpy(&vectors[place], values + index * kSize, sizeof(Vector));
            place += layerCount;
            ++vertex;
        }
}

CMwNodRef<CPlugModelMesh> CMeshReader::Read(std::span<const CMwId> materials)
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->Positions = ReadPositions();
    if (mesh->Positions.empty()) return {};

    SPlugModelMeshPolyFormat& format = mesh->PolyFormat;
    format.IsMaterialIndex = !materials.empty();
    for (const CMwId& material : materials) mesh->Materials.push_back({ material, {} });
    ReadTriangles(*mesh);

    SPlugModelMeshPolyGroup& lists = mesh->PolyGroups[0];
    if (const SElement normals = ReadNormals(mesh->GetVertexCount())) {
        format.IsVertexNormal = true;
        SetCorners(normals, *mesh, lists.Normals);
    }
    if (const SElement colors = ReadColors()) {
        format.IsVertexColor = true;
        SetCorners(colors, *mesh, lists.Colors);
    }
    const std::vector<SElement> uvs = ReadUvs();
    for (const SElement& layer : uvs) {
        SetCorners(layer, *mesh, lists.UvsByCorner, format.UvLayerCount(), uvs.size());
        format.UvLayerIds.push_back(layer.Name);
    }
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
