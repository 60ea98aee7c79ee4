#include "plug/crystal/plug_crystal.h"

#include "core/archive_fields.h"
#include "plug/crystal/vertex_cells.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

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
    else if (nod->IsKindOf(ClassIdOf<CPlugShader>))
        face.Material = new CPlugMaterial(static_cast<CPlugShader*>(nod.Get()));
    else
        archive.ThrowCorrupted("A face whose material is something else");
}

// The first two values of each vertex in a texture layer, however many it has.
SPlugVertexValues<const GmVec2> FindUvs(const CPlugVisual& visual, u32 layer)
{
    const EPlugVertexUsage usage = TexCoordUsage(layer);
    if (const auto uvs = visual.FindVertexData<GmVec3>(usage)) return { uvs.Data, uvs.Stride, uvs.Count };
    if (const auto uvs = visual.FindVertexData<GmVec4>(usage)) return { uvs.Data, uvs.Stride, uvs.Count };
    return visual.FindVertexData<GmVec2>(usage);
}

// Visuals repeat a vertex for each normal and texture coordinate that it has; the crystal gets it once.
class CTreeImport {
public:
    explicit CTreeImport(CCrystal& crystal) : m_Crystal(crystal)
    {
        for (CCrystalVertex* vertex : crystal.Vertices) m_Vertices.Add(vertex);
    }

    void AddTree(const CPlugTree& tree, const GmIso4& location)
    {
        const GmIso4 place = tree.Flags.UseLocation ? GmIso4().SetMult(tree.Location, location) : location;
        if (tree.Visual && tree.GetClassId() == ClassIdOf<CPlugTree>)
            AddVisual(*tree.Visual, tree.Material.Get(), place);
        const auto* const mip = dynamic_cast<const CPlugTreeVisualMip*>(&tree);
        if (mip && !mip->GetLevels().empty()) AddTree(*mip->GetLevels()[0], place); // the finest one
        for (const auto& child : tree.GetChilds()) AddTree(*child, place);
    }

private:
    void AddVisual(const CPlugVisual& visual, CPlugMaterial* material, const GmIso4& place)
    {
        const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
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
            for (const auto& uvs : layers)
                if (highest < uvs.Count)
                    face->SetLayerUvs(u32(face->AddDefaultUvLayer()), std::array{ uvs[a], uvs[b], uvs[c] });
        }
    }

    CCrystalVertex* FindOrAddVertex(const GmVec3& position)
    {
        CCrystalVertex* vertex = m_Vertices.FindFirst(position);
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
            for (SCrystalFace* face : resource.GetStoredFaces(archive)) ReadFaceShader(archive, *face);
        }},
        {0x002, kReadOnly, [](Self&, CClassicArchive& archive) { DoFields(archive, u32(), 0.f); }},
        {0x003, kSaved, [](Self& resource, CClassicArchive& archive) {
            for (SCrystalFace* face : resource.GetStoredFaces(archive)) DoFaceMaterial(archive, *face);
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
    SetCrystal(std::move(crystal)); // only now: damaged data leaves the old mesh
}

// The chunks that hold something for each face have no count of their own.
const CCrystalList<SCrystalFace>& CPlugCrystal::GetStoredFaces(CClassicArchive& archive) const
{
    static const CCrystalList<SCrystalFace> kNone;
    if (!m_Crystal && !archive.IsWriting) archive.ThrowCorrupted("The materials of a crystal come before its faces");
    return m_Crystal ? m_Crystal->Faces : kNone;
}

void CPlugCrystal::AddTree(const CPlugTree& tree, const GmIso4& location)
{
    if (!m_Crystal) {
        SetCrystal(std::make_unique<CCrystal>());
        m_Crystal->SmoothFactors[0] = 1;
    }
    CTreeImport(*m_Crystal).AddTree(tree, location);
}

void CPlugCrystal::SetFaceMaterial(SCrystalFace& face, CPlugMaterial* material)
{
    face.Material = material;
    if (!material) return;
    const u32 layerCount = std::min(material->GetMaxTexCoordCount(), SCrystalFace::kMaxUvLayers);
    while (face.UvLayerCount < layerCount) face.AddDefaultUvLayer();
    face.UvLayerCount = layerCount;
}

std::vector<SCrystalFace*> CPlugCrystal::GetFacesWithMaterial(const CPlugMaterial* material) const
{
    if (!m_Crystal || !material) return {};
    return m_Crystal->Faces.Select([&](const SCrystalFace& face) { return face.Material.Get() == material; });
}

const SCrystalTessellation& CPlugCrystal::Tessellate(SCrystalFace& face, u32 level)
{
    TessellateFace(*m_Crystal, face, level, &m_Tessellation);
    return m_Tessellation;
}
