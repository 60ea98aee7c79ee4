#include "plug/crystal/plug_crystal.h"

#include "core/archive_fields.h"
#include "plug/crystal/vertex_cells.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <numeric>
#include <unordered_map>

namespace {

void ReadFaceShader(CClassicArchive& archive, SCrystalFace& face)
{
    CMwNodRef<CPlugShader> shader;
    archive.DoNodRef(&shader);
    face.Material = shader ? new CPlugMaterial(shader.Get()) : new CPlugMaterial;
}

// Some files have a shader in the place of a material.
void DoFaceMaterial(CClassicArchive& archive, SCrystalFace& face)
{
    CMwNodRef<CMwNod> nod = face.Material.Get();
    archive.DoNodRef(&nod);
    if (!nod || nod->IsKindOf(ClassIdOf<CPlugMaterial>))
        face.Material.SetNod(nod.Get());
    else if (auto* const shader = NodAs<CPlugShader>(nod.Get()))
        face.Material = new CPlugMaterial(shader);
    else
        archive.ThrowCorrupted("The material of a face is an object of another class");
}

// Returns the texture coordinates of a layer. A layer can have up to four numbers for each vertex: the first two are
// the coordinates.
SPlugVertexValues<const GmVec2> FindUvs(const CPlugVisual& visual, u32 layer)
{
    const EPlugVertexUsage usage = TexCoordUsage(layer);
    if (const auto uvs = visual.FindVertexData<GmVec3>(usage)) return { uvs.Data, uvs.Stride, uvs.Count };
    if (const auto uvs = visual.FindVertexData<GmVec4>(usage)) return { uvs.Data, uvs.Stride, uvs.Count };
    return visual.FindVertexData<GmVec2>(usage);
}

// Adds the visible triangles of a tree to a crystal. Visuals repeat a vertex for each normal and texture coordinate
// that it has; the crystal gets each vertex once. Faces whose normals agree along their common edge go into one
// smoothing group, so that other edges can stay hard.
class CTreeImport {
public:
    explicit CTreeImport(CCrystal& crystal) : m_Crystal(crystal)
    {
        for (CCrystalVertex* vertex : crystal.Vertices) m_Vertices.Add(vertex);
    }

    void AddTree(const CPlugTree& tree, const GmIso4& location)
    {
        if (!tree.Flags.IsVisible) return;
        const GmIso4 place = tree.Flags.UseLocation ? GmIso4().SetMult(tree.Location, location) : location;
        if (tree.Visual && tree.GetClassId() == ClassIdOf<CPlugTree>)
            AddVisual(*tree.Visual, tree.Material.Get(), place);
        const auto* const mip = dynamic_cast<const CPlugTreeVisualMip*>(&tree);
        if (mip && !mip->GetLevels().empty()) AddTree(*mip->GetLevels()[0], place); // the finest level of detail
        for (const auto& child : tree.GetChilds()) AddTree(*child, place);
    }

    // Puts faces that are connected by smooth edges into one smoothing group. A group of which all faces are shaded
    // flat gets 0 in SmoothFactors, so that faces which are added to it later are shaded flat as well.
    void AddSmoothGroups(u32 firstGroup)
    {
        // For each face, the place of an earlier face in its group. The first face of a group has its own place.
        std::vector<u32> reached(m_Faces.size());
        std::iota(reached.begin(), reached.end(), 0);
        const auto findFirst = [&](u32 place) {
            while (reached[place] != place) place = reached[place] = reached[reached[place]];
            return place;
        };
        std::unordered_map<const SCrystalFace*, u32> places;
        for (const SImported& imported : m_Faces) places.emplace(imported.Face, u32(places.size()));
        for (const CCrystalEdge* edge : m_Crystal.Edges) {
            const auto shared = edge->GetSharedFacesInAnyOrder();
            const auto a = places.find(shared.First), b = places.find(shared.Second);
            if (a == places.end() || b == places.end()) continue;
            if (!IsSmooth(*edge, m_Faces[a->second], m_Faces[b->second])) continue;
            const auto [first, second] = std::minmax({ findFirst(a->second), findFirst(b->second) });
            reached[second] = first;
        }
        m_Crystal.SmoothFactors.resize(firstGroup);
        for (u32 place = 0; place < m_Faces.size(); ++place) {
            SCrystalFace* const face = m_Faces[place].Face;
            const u32 first = findFirst(place);
            if (first == place) m_Crystal.SmoothFactors.push_back(0);
            face->SmoothGroup =
                first == place ? u32(m_Crystal.SmoothFactors.size()) - 1 : m_Faces[first].Face->SmoothGroup;
            if (!IsFlat(m_Faces[place])) m_Crystal.SmoothFactors[face->SmoothGroup] = 1;
        }
        if (m_Crystal.SmoothFactors.empty()) m_Crystal.SmoothFactors = { 1 };
    }

private:
    struct SImported {
        SCrystalFace* Face;
        std::array<GmVec3, 3> Normals; // the visual's normals at the corners
    };
    static constexpr float kSame = 0.01f; // normals that differ less count as equal, because packed ones are not exact

    static bool IsFlat(const SImported& imported)
    {
        return std::ranges::all_of(
            imported.Normals, [&](const GmVec3& normal) { return Length(normal - imported.Face->Normal) < kSame; });
    }
    static bool IsSmooth(const CCrystalEdge& edge, const SImported& a, const SImported& b)
    {
        return std::ranges::all_of(std::array{ edge.Vertex0, edge.Vertex1 }, [&](const CCrystalVertex* end) {
            return Length(a.Normals[a.Face->FindSlot(end)] - b.Normals[b.Face->FindSlot(end)]) < kSame;
        });
    }

    void AddVisual(const CPlugVisual& visual, CPlugMaterial* material, const GmIso4& place)
    {
        const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
        const auto normals = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
        const std::array layers = { FindUvs(visual, 0), FindUvs(visual, 1) };
        const bool isMirrored = place.IsMirroring();
        std::vector<u16> room;
        const std::span<const u16> indices = visual.GetTriangles(room);
        for (size_t i = 0; i + 3 <= indices.size(); i += 3) {
            const u32 a = indices[i], b = indices[i + (isMirrored ? 2 : 1)], c = indices[i + (isMirrored ? 1 : 2)];
            const u32 highest = std::max({ a, b, c });
            if (highest >= positions.Count) continue;
            const auto corner = [&](u32 index) { return FindOrAddVertex(GmVec3(positions[index]).MultIso4(place)); };
            SCrystalFace* const face = AddTriangle({ corner(a), corner(b), corner(c) });
            if (!face) continue;
            face->Material = material;
            SImported& imported = m_Faces.emplace_back(SImported{ face, {} });
            if (highest < normals.Count) imported.Normals = { normals[a], normals[b], normals[c] };
            for (GmVec3& normal : imported.Normals) normal.MultMat3(place).Normalize();
            for (const auto& uvs : layers)
                if (highest < uvs.Count)
                    face->SetLayerUvs(u32(face->AddDefaultUvLayer()), std::array{ uvs[a], uvs[b], uvs[c] });
        }
    }

    CCrystalVertex* FindOrAddVertex(const GmVec3& position)
    {
        CCrystalVertex* vertex = m_Vertices.FindExactOrFirst(position);
        if (!vertex) m_Vertices.Add(vertex = m_Crystal.AddVertex(position));
        return vertex;
    }

    SCrystalFace* AddTriangle(const std::array<CCrystalVertex*, 3>& corners)
    {
        const auto [a, b, c] = corners;
        if (a == b || a == c || b == c) return nullptr;
        m_Crystal.GetOrCreateEdge(a, b);
        m_Crystal.GetOrCreateEdge(a, c);
        m_Crystal.GetOrCreateEdge(b, c);
        return m_Crystal.AddFace(ECrystalFaceKind::Triangle, { a, b, c });
    }

    CCrystal& m_Crystal;
    CCrystalVertexCells m_Vertices{ 1e-10f };
    std::vector<SImported> m_Faces;
};

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugCrystal) = {
    .ClassId = 0x09003000,
    .Factory = MwNew<CPlugCrystal>,
    .Members = {
        VALUE(u32, CrystalVertexCount, .Access = kRead, GET(GetVertexCount)),
        VALUE(u32, CrystalEdgeCount, .Access = kRead, GET(GetEdgeCount)),
        VALUE(u32, CrystalFaceCount, .Access = kRead, GET(GetFaceCount)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& resource, CClassicArchive& archive) { resource.ArchiveCrystal(archive); }},
        {0x001, kReadOnly, [](Self& resource, CClassicArchive& archive) {
            for (SCrystalFace* face : resource.GetFacesForChunk(archive)) ReadFaceShader(archive, *face);
        }},
        {0x002, kReadOnly, [](Self&, CClassicArchive& archive) { DoFields(archive, u32(), 0.f); }},
        {0x003, kSaved, [](Self& resource, CClassicArchive& archive) {
            for (SCrystalFace* face : resource.GetFacesForChunk(archive)) DoFaceMaterial(archive, *face);
        }},
    },
};
// clang-format on

CPlugCrystal::CPlugCrystal()
{
    Flags.IsSaveGenerated = true;
    Flags.IsToKeepInSaveAsRelease = false;
}

void CPlugCrystal::OnCreate()
{
    SetCrystal(std::make_unique<CCrystal>());
    m_Crystal->ResetToDefault();
}

void CPlugCrystal::SetCrystal(std::unique_ptr<CCrystal> crystal)
{
    m_Crystal = std::move(crystal);
    if (m_Crystal) m_Crystal->Owner = this;
}

void CPlugCrystal::ArchiveCrystal(CClassicArchive& archive)
{
    if (archive.IsWriting) return m_Crystal ? m_Crystal->Archive(archive) : CCrystal().Archive(archive);
    auto crystal = std::make_unique<CCrystal>();
    crystal->Archive(archive);
    SetCrystal(std::move(crystal)); // replaces the old mesh only now, so that it stays if the data is damaged
}

// Returns the faces, for a chunk that holds a value for each of them. Such a chunk has no count of its own, so the mesh
// must have been read before it.
const CCrystalList<SCrystalFace>& CPlugCrystal::GetFacesForChunk(CClassicArchive& archive) const
{
    static const CCrystalList<SCrystalFace> kNone;
    if (!m_Crystal && !archive.IsWriting) archive.ThrowCorrupted("The materials of a crystal come before its faces");
    return m_Crystal ? m_Crystal->Faces : kNone;
}

void CPlugCrystal::AddTree(const CPlugTree& tree, const GmIso4& location)
{
    const u32 firstGroup = m_Crystal ? u32(m_Crystal->SmoothFactors.size()) : 0;
    if (!m_Crystal) {
        SetCrystal(std::make_unique<CCrystal>());
        m_Crystal->SmoothFactors[0] = 1;
    }
    CTreeImport import(*m_Crystal);
    import.AddTree(tree, location);
    import.AddSmoothGroups(firstGroup);
}

void CPlugCrystal::SetFaceMaterial(SCrystalFace& face, CPlugMaterial* material)
{
    face.Material = material;
    if (!material) return;
    const u32 layerCount = std::min(material->GetMaxTexCoordCount(), SCrystalFace::kMaxUvLayers);
    while (face.UvLayerCount < layerCount) face.AddDefaultUvLayer();
}

std::vector<SCrystalFace*> CPlugCrystal::GetFacesWithMaterial(const CPlugMaterial* material) const
{
    if (!m_Crystal || !material) return {};
    return m_Crystal->Faces.Select([&](const SCrystalFace& face) { return face.Material.Get() == material; });
}

const SCrystalFaceTessellation& CPlugCrystal::Tessellate(SCrystalFace& face, u32 level)
{
    TessellateFace(*m_Crystal, face, level, &m_FaceTessellation);
    return m_FaceTessellation;
}
