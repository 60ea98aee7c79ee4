/*
 * Turns the polygons, spheres and boxes of meshes into collision geometry: one merged mesh, a list
 * of placed surfaces, or a single compound surface. Both ways to surfaces reduce the polygons to
 * collidable triangles with ExtractCollidable, make shapes of them and of the primitives with
 * MakeSurf, and wrap these with MakeSurface. Material indices tie the steps together: the index in
 * a shape is a position in the Materials of the CPlugSurface around it, so a shape and its list
 * must be made to match.
 */
#include "plug/model/mesh/collision.h"

#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/merging.h"
#include "plug/model/mesh/transform.h"
#include "plug/model/mesh/triangulation.h"
#include "plug/model/model_mesh.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"

#include <algorithm>

namespace {

using CMaterials = CFastBuffer<CMwNodRef<CPlugMaterial>>;

CPlugMaterial* GetMaterial(const CPlugModelMesh& mesh, u32 index)
{
    // Any index other than kNoMaterial must lie within Materials. The slot itself may hold no
    // material, so callers have to expect null in both cases.
    return index == kNoMaterial ? nullptr : mesh.Materials[index].Material.Get();
}

bool IsCollidable(const CPlugMaterial* material)
{
    return material && GetSurfaceIdOf(material) != ESurfaceId::NotCollidable;
}

// Returns a mesh of the triangles that things can collide with, with nothing but their materials. CleanMesh explains
// `scaleInModel`.
CMwNodRef<CPlugModelMesh> ExtractCollidable(const CPlugModelMesh& mesh, float scaleInModel = 1)
{
    const CMwNodRef<CPlugModelMesh> part(new CPlugModelMesh);
    part->PolyFormat.IsMaterialIndex = true;
    // With all positions copied, the vertex indices of `mesh` stay valid in `part` without
    // renumbering.
    part->Positions = mesh.Positions;
    part->Materials = mesh.Materials;
    std::vector<u32> vertices, materials;
    std::vector<GmVec3> corners;
    std::vector<std::array<u32, 3>> triangles;
    // Counts material indices rather than polygons, so a mesh without material indices gives no
    // triangles.
    for (u32 i = 0; i < mesh.PolyMaterialIndices.size(); ++i) {
        const u32 material = mesh.PolyMaterialIndices[i];
        if (!IsCollidable(GetMaterial(mesh, material))) continue;
        const auto [lists, first, end] = mesh.GetPoly(i);
        corners.clear();
        triangles.clear();
        // The triangulation numbers the corners of this polygon from 0. Adding `first` below leads
        // back to the list of the group: if a polygon starts at corner 4, its triangle 0, 2, 3
        // takes the vertex indices at 4, 6 and 7.
        for (u32 corner = first; corner < end; ++corner) corners.push_back(mesh.Positions[lists.VertexIndices[corner]]);
        TriangulateWithoutOverlaps(corners, &triangles);
        for (const auto& triangle : triangles)
            for (const u32 corner : triangle) vertices.push_back(lists.VertexIndices[first + corner]);
        // Adds one entry for each triangle, so a quad of material 1 that becomes two triangles
        // adds 1, 1. The size of `materials` is therefore also the number of triangles.
        materials.insert(materials.end(), triangles.size(), material);
    }
    // The polygons must be added before PolyGroups[0] is used. The lists gathered above then
    // replace those of the new polygons, with three vertex indices for each material index.
    part->AddPolygons(3, u32(materials.size()));
    part->PolyGroups[0].VertexIndices = std::move(vertices);
    part->PolyMaterialIndices = std::move(materials);
    // Cleaning can drop unused materials and renumber the rest, so from here on the material
    // indices refer to part->Materials and no longer to mesh.Materials.
    CleanMesh(*part, {}, scaleInModel);
    return part;
}

// Makes a surface of triangles. Its material indices are positions in `ofOwner`, the materials of the CPlugSurface that
// will hold it.
GmSurfRef MakeSurf(const CPlugModelMesh& triangles, const CMaterials& ofOwner)
{
    // For each material slot of `triangles`, its position in `ofOwner`. If the slots are grass and
    // wood, and the owner lists an uncollidable material, grass and wood, this is 1, 2. Materials
    // are compared by pointer and the first match counts. Each must be in `ofOwner`, or its place
    // would be one past the end.
    std::vector<u16> places;
    for (const SPlugModelMeshMaterial& slot : triangles.Materials)
        places.push_back(
            u16(std::ranges::find(ofOwner, slot.Material.Get(), &CMwNodRef<CPlugMaterial>::Get) - ofOwner.begin()));
    const auto surf = std::make_shared<GmSurfMesh>();
    surf->Vertices.assign(triangles.Positions.begin(), triangles.Positions.end());
    // Runs through the corners once, three for each material index. This works because all
    // polygons are triangles in one group, in the same order as their materials.
    const u32* vertex = triangles.PolyGroups[0].VertexIndices.data();
    for (const u32 material : triangles.PolyMaterialIndices) {
        GmSurfMesh::STriangle& triangle = surf->Triangles.emplace_back();
        triangle.MaterialIndex = places[material];
        for (u32& index : triangle.Vertices) index = *vertex++;
    }
    surf->Rebuild();
    return surf;
}

// The shape has no center. The caller must place it with GetLocation.
GmSurfRef MakeSurf(const SPlugModelMeshSphere& sphere, u32 material)
{
    const auto surf = std::make_shared<GmSurfSphere>();
    surf->Radius = sphere.Radius;
    surf->MaterialIndex = u16(material);
    return surf;
}

// Makes an ellipsoid for collisions. `ellipsoid.Size` holds the radii.
GmSurfRef MakeSurf(const SPlugModelMeshBox& ellipsoid, u32 material)
{
    const auto surf = std::make_shared<GmSurfEllipsoid>();
    surf->Radii = ellipsoid.Size;
    surf->MaterialIndex = u16(material);
    return surf;
}

GmIso4 GetLocation(const SPlugModelMeshSphere& sphere) { return GmIso4().SetDiagTrans({ 1, 1, 1 }, sphere.Center); }
GmIso4 GetLocation(const SPlugModelMeshBox& ellipsoid) { return ellipsoid.Location; }

// Keeps the order of the slots, and empty ones too, so that a material index of the mesh means the
// same in the list.
CMaterials GetMaterials(const CPlugModelMesh& mesh)
{
    CMaterials materials;
    for (const SPlugModelMeshMaterial& slot : mesh.Materials) materials.push_back(slot.Material);
    return materials;
}

CMwNodRef<CPlugSurface> MakeSurface(GmSurfRef surf, const CMaterials& materials)
{
    const CMwNodRef<CPlugSurface> surface(new CPlugSurface);
    // The materials and the shape must both be in place before the last call, which finds the
    // surface ids through the material indices.
    surface->Materials = materials;
    surface->SetGmSurf(std::move(surf));
    surface->UpdateSurfMaterialIdsFromMaterialIndexs();
    return surface;
}

} // namespace

CMwNodRef<CPlugModelMesh> MergeSurfaceMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                             const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    const CMwNodRef<CPlugModelMesh> merged(new CPlugModelMesh);
    merged->PolyFormat.IsMaterialIndex = true;
    for (const auto& [mesh, location] : meshes) {
        // Works on a copy, because the steps below change the mesh and the caller's must stay as
        // it is.
        const CMwNodRef<CPlugModelMesh> part = mesh->Copy();
        // All parts get the format of `merged`. A part that had no material indices gets zeros
        // from the resize below, and is remembered for the correction after AppendMesh.
        const bool hasMaterials = std::exchange(part->PolyFormat.IsMaterialIndex, true);
        part->PolyMaterialIndices.resize(part->GetPolyCount());
        part->Lines.clear();
        part->SetSpriteCount(0);
        TransformMesh(*part, location);
        AppendMesh(*merged, *part);
        // The polygons of this part are now the last of `merged`. Whatever index AppendMesh gave
        // them, they go back to 0, the first merged material.
        if (!hasMaterials) std::fill_n(merged->PolyMaterialIndices.rbegin(), part->GetPolyCount(), 0);
    }
    if (merged->Positions.empty() && merged->Spheres.empty() && merged->Boxes.empty()) return {};
    // Without this slot, the index 0 of polygons that came without a material would point at
    // nothing.
    if (merged->Materials.empty()) merged->Materials.push_back({ {}, GetBareSurfaceMaterial(ESurfaceId::Concrete) });
    CleanMesh(*merged, tolerances, scaleInModel);
    return merged;
}

std::vector<SPlugPlaced<CPlugSurface>> BuildSurfaces(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                                     float scaleInModel)
{
    std::vector<SPlugPlaced<CPlugSurface>> surfaces;
    for (const auto& [mesh, location] : meshes) {
        // Each primitive gets a surface of its own with a single material, hence the index 0. Its
        // location within the mesh is combined with that of the mesh: a sphere at (0, 5, 0) in a
        // mesh moved by 7 along x ends up at (7, 5, 0).
        const auto addPrimitives = [&, &mesh = mesh, &location = location](const auto& primitives) {
            for (const auto& primitive : primitives)
                if (CPlugMaterial* const material = GetMaterial(*mesh, primitive.MaterialIndex); IsCollidable(material))
                    surfaces.push_back({ MakeSurface(MakeSurf(primitive, 0), { material }),
                                         GetLocation(primitive).MultLeft(location) });
        };
        addPrimitives(mesh->Spheres);
        addPrimitives(mesh->Boxes);
        const CMwNodRef<CPlugModelMesh> triangles = ExtractCollidable(*mesh, scaleInModel);
        // Must come from the extracted mesh, whose material slots can differ from those of `mesh`.
        const CMaterials materials = GetMaterials(*triangles);
        if (triangles->GetPolyCount())
            surfaces.push_back({ MakeSurface(MakeSurf(*triangles, materials), materials), location });
    }
    return surfaces;
}

CMwNodRef<CPlugSurface> BuildCompoundSurface(const CPlugModelMesh& mesh)
{
    // The full list, with uncollidable materials too, because the primitives keep their material
    // indices from the mesh. MakeSurf translates those of the triangles to this list.
    const CMaterials materials = GetMaterials(mesh);
    const auto compound = std::make_shared<GmSurfCompound>();
    const auto addPrimitives = [&](const auto& primitives) {
        for (const auto& primitive : primitives)
            compound->AddSurface(MakeSurf(primitive, primitive.MaterialIndex), GetLocation(primitive));
    };
    // The order of the parts is spheres, ellipsoids, then at most one part for all triangles.
    addPrimitives(mesh.Spheres);
    addPrimitives(mesh.Boxes);
    const CMwNodRef<CPlugModelMesh> triangles = ExtractCollidable(mesh);
    if (triangles->GetPolyCount()) compound->AddSurface(MakeSurf(*triangles, materials), {});
    return MakeSurface(compound, materials);
}
