#include "plug/crystal/plug_crystal.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/model_tree.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"

#include <unordered_map>

namespace {

// Lists materials in the order in which they were first asked for. Null counts as a material, too.
struct SMaterialPlaces {
    u32 FindOrAdd(CPlugMaterial* material)
    {
        const auto [entry, isNew] = Places.try_emplace(material, u32(Materials.size()));
        if (isNew) Materials.push_back(material);
        return entry->second;
    }

    std::vector<CPlugMaterial*> Materials;
    std::unordered_map<const CPlugMaterial*, u32> Places;
};

SMaterialPlaces ListMaterials(CCrystalFaces faces)
{
    SMaterialPlaces list;
    for (const SCrystalFace* face : faces) list.FindOrAdd(face->Material.Get());
    return list;
}

// Adds the materials that `surface` lacks, and returns the places of all `materials` in the surface's list. If there
// would be more than 256 in all, materials with the same surface id share one place.
std::vector<u16> AddToSurface(std::span<CPlugMaterial* const> materials, CPlugSurface& surface)
{
    auto& listed = surface.Materials;
    const auto isMissing = [&](CPlugMaterial* material) { return !std::ranges::count(listed, CMwNodRef(material)); };
    const bool areTooMany = listed.size() + std::ranges::count_if(materials, isMissing) > 256;
    std::vector<u16> places;
    for (CPlugMaterial* material : materials) {
        const auto found = std::ranges::find_if(listed, [&](const CMwNodRef<CPlugMaterial>& other) {
            return areTooMany ? GetSurfaceIdOf(other.Get()) == GetSurfaceIdOf(material) : other.Get() == material;
        });
        places.push_back(u16(found - listed.begin()));
        if (found == listed.end()) listed.push_back(material);
    }
    return places;
}

bool IsBare(const CPlugTree& tree)
{
    return tree.GetClassId() == ClassIdOf<CPlugTree> && !tree.Name.IsAssigned() && !tree.Visual && !tree.Surface &&
           !tree.FuncTree;
}

// Removes the visible meshes of a tree, and the surface of each node that had a mesh on or below it. Returns false if
// there was no visible mesh.
bool RemoveMeshes(CPlugTree& tree)
{
    if (!tree.Flags.IsVisible) return false;
    // AddTree has also copied the meshes that the generator made, so they must not be made again
    if (tree.GetGenerator()) tree.SetGenerator(nullptr, false);
    bool hadMesh = tree.Visual && tree.GetClassId() == ClassIdOf<CPlugTree>;
    if (hadMesh) tree.SetVisual(nullptr);
    for (CPlugTree* part : tree.GetTreesDirectlyBelow()) {
        if (!RemoveMeshes(*part)) continue;
        hadMesh = true;
        if (IsBare(*part) && part->GetTreesDirectlyBelow().empty()) tree.DeleteChild(part);
    }
    if (hadMesh) tree.Surface = nullptr;
    return hadMesh;
}

CMwNodRef<CPlugModel> MakeModelFromMesh(CPlugModelMesh* mesh)
{
    CMwNodRef<CPlugModel> model = new CPlugModel;
    model->ModelTree = new CPlugModelTree;
    model->ModelTree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh), {} });
    return model;
}

} // namespace

std::vector<SCrystalFace*> CPlugCrystal::GetFacesForTree() const
{
    if (!m_Crystal) return {};
    return m_Crystal->Faces.Select(
        [](const SCrystalFace& face) { return face.Enabled && face.PlaneGroupId == SCrystalFace::kNoPlaneGroup; });
}

std::vector<SCrystalFace*> CPlugCrystal::GetCollidableFaces() const
{
    std::vector<SCrystalFace*> faces = GetFacesForTree();
    std::erase_if(faces, [](const SCrystalFace* face) {
        return GetSurfaceIdOf(face->Material.Get()) == ESurfaceId::NotCollidable;
    });
    return faces;
}

std::vector<CPlugMaterial*> CPlugCrystal::GetMaterials() const { return ListMaterials(GetFacesForTree()).Materials; }

bool CPlugCrystal::HasCollidableFace() const { return !GetCollidableFaces().empty(); }

void CPlugCrystal::Generate(CPlugTree& tree)
{
    ClearGenerated(tree);
    if (m_Crystal) tree.AddChild(BuildTree(false).Get());
}

void CPlugCrystal::ClearGenerated(CPlugTree& tree)
{
    tree.DeleteNonRootedChildren();
    tree.SetVisual(nullptr);
    tree.Surface = nullptr;
}

// Builds the tree by way of a model, so that it gets the same visuals and shaders as an imported mesh.
CMwNodRef<CPlugTree> CPlugCrystal::BuildTree(bool isPermanent)
{
    if (m_Crystal) m_Crystal->Update();
    const u32 level = isPermanent ? GetSubdivisionLevel() : 0;
    CFastStringInt error; // only needed for the call, because plain triangles cause no error
    CMwNodRef<CPlugTree> tree =
        ConvertModelTree(*MakeModelFromMesh(BuildModelMesh(level).Get()), { .IsRooted = isPermanent }, &error);
    BuildCollision(*tree, level);
    return tree;
}

CMwNodRef<CPlugTree> CPlugCrystal::BuildTreeReplacingMeshesOf(const CMwNodRef<CPlugTree>& former)
{
    const CMwNodRef<CPlugTree> tree = BuildTree(true);
    // The parts must not have names: BuildTreeReplacingMeshesOf only deletes parts without a name when it replaces an
    // older mesh.
    for (CPlugTree* part : tree->GetHierarchy()) part->Name = {};
    if (!former) return tree;
    RemoveMeshes(*former);
    std::vector<CMwNodRef<CPlugTree>> kept = { former };
    if (IsBare(*former) && (!former->Flags.UseLocation || former->Location.IsNearlyEqual({}))) {
        kept.assign(former->GetChilds().begin(), former->GetChilds().end());
        former->DeleteChilds();
    }
    for (const auto& part : kept) {
        tree->AddChild(part.Get());
        if (part->Flags.IsCollidable) tree->Flags.IsCollidable = true;
    }
    return tree;
}

// Returns the subdivision level that the mesh wants, or a lower one if that level would give a solid too many
// triangles.
u32 CPlugCrystal::GetSubdivisionLevel() const
{
    constexpr u64 kMaxTriangles = 1 << 18;
    const std::vector<SCrystalFace*> faces = GetFacesForTree();
    const u64 curvedCount = u64(std::ranges::count_if(faces, &SCrystalFace::IsCurved));
    u32 level = std::min(m_Crystal ? m_Crystal->BaseVisualLevel : 0, 7u);
    while (level > 0 && curvedCount << (2 * level + 1) > kMaxTriangles) --level;
    return level;
}

// Triangles do not share vertices here, because the conversion to a tree joins equal vertices later.
CMwNodRef<CPlugModelMesh> CPlugCrystal::BuildModelMesh(u32 level)
{
    CMwNodRef<CPlugModelMesh> mesh = new CPlugModelMesh;
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->PolyFormat.IsVertexNormal = true;
    const std::vector<SCrystalFace*> faces = GetFacesForTree();
    u32 layerCount = 1;
    for (const SCrystalFace* face : faces) layerCount = std::max(layerCount, face->UvLayerCount);
    mesh->PolyFormat.UvLayerIds.resize(layerCount);
    SMaterialPlaces materials;
    for (SCrystalFace* face : faces) {
        const u32 material = materials.FindOrAdd(face->Material.Get());
        const auto& [vertices, triangles] = Tessellate(*face, level);
        for (const auto& triangle : triangles) {
            const u32 polygon = mesh->AddPolygon(3);
            mesh->PolyMaterialIndices[polygon] = material;
            const auto [lists, first, end] = mesh->GetPoly(polygon);
            for (u32 corner = first; corner < end; ++corner) {
                const SCrystalTessVertex& vertex = vertices[triangle[corner - first]];
                lists.VertexIndices[corner] = mesh->AddVertex();
                mesh->Positions.back() = vertex.Position;
                lists.Normals[corner] = vertex.Normal;
                std::copy_n(vertex.Uvs.begin(), layerCount, lists.UvsByCorner.begin() + s64(corner) * layerCount);
            }
        }
    }
    for (CPlugMaterial* material : materials.Materials) mesh->Materials.push_back({ {}, material });
    return mesh;
}

void CPlugCrystal::BuildCollision(CPlugTree& tree, u32 level)
{
    const std::vector<SCrystalFace*> faces = GetCollidableFaces();
    if (!tree.Surface && !faces.empty()) {
        tree.Surface = new CPlugSurface;
        tree.Surface->SetGmSurf(std::make_shared<GmSurfMesh>());
        tree.Flags.IsCollidable = true;
    }
    GmSurf* const shape = tree.Surface ? tree.Surface->GetGmSurf() : nullptr;
    if (!shape || shape->Type != EGmSurfType::Mesh) return;

    SMaterialPlaces materials = ListMaterials(faces);
    const std::vector<u16> places = AddToSurface(materials.Materials, *tree.Surface);
    GmSurfMesh& mesh = static_cast<GmSurfMesh&>(*shape);
    mesh.Vertices.clear();
    mesh.Triangles.clear();
    for (SCrystalFace* face : faces) {
        const u16 material = places[materials.FindOrAdd(face->Material.Get())];
        const u32 first = u32(mesh.Vertices.size());
        const auto& [vertices, triangles] = Tessellate(*face, level);
        for (const SCrystalTessVertex& vertex : vertices) mesh.Vertices.push_back(vertex.Position);
        for (const auto [a, b, c] : triangles)
            mesh.Triangles.push_back(
                { .Plane = {}, .Vertices = { first + a, first + b, first + c }, .MaterialIndex = material });
    }
    mesh.WeldVertices(1e-5f);
    mesh.Rebuild();
    tree.Surface->UpdateSurfMaterialIdsFromMaterialIndexs();
}
