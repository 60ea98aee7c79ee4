/*
 * Checks the three ways to make collision geometry on a cube with mixed materials, a sphere and an
 * ellipsoid. The expected numbers follow from MakeObstacle, so a change there affects all tests.
 */
#include "plug/model/mesh/collision.h"

#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

SPlugModelMeshMaterial MaterialOf(ESurfaceId id) { return { {}, GetBareSurfaceMaterial(id) }; }

// A cube of six quads: some of grass, some of wood, and one that nothing collides with. The mesh also has a sphere and
// an ellipsoid.
CMwNodRef<CPlugModelMesh> MakeObstacle()
{
    const auto mesh = MakeCube();
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->PolyMaterialIndices = { 1, 1, 2, 2, 2, 0 };
    mesh->Materials = { MaterialOf(ESurfaceId::NotCollidable), MaterialOf(ESurfaceId::Grass),
                        MaterialOf(ESurfaceId::Wood) };
    // The sphere has the uncollidable material 0, the ellipsoid wood. This shows which function
    // filters primitives by material.
    mesh->Spheres = { { 2, { 0, 5, 0 }, 0 } };
    mesh->Boxes = { { { 1, 2, 3 }, {}, 2 } };
    return mesh;
}

GmIso4 Move(float x) { return GmIso4().SetDiagTrans({ 1, 1, 1 }, { x, 0, 0 }); }

} // namespace

TEST(MeshCollision, EachCollidablePieceBecomesASurface)
{
    const std::vector<SPlugPlaced<CPlugModelMesh>> meshes{ { MakeObstacle(), Move(7) } };
    const auto surfaces = BuildSurfaces(meshes);
    ASSERT_EQ(surfaces.size(), 2u) << "nothing collides with the sphere";
    EXPECT_EQ(static_cast<GmSurfEllipsoid*>(surfaces[0].Nod->GetGmSurf())->Radii, GmVec3(1, 2, 3));

    // The surface of the triangles comes after those of the primitives. Its vertices are not
    // moved, so it carries the location of the mesh.
    const auto& [surface, location] = surfaces[1];
    EXPECT_EQ(location, Move(7));
    // Only grass and wood are left, so grass moves from index 1 to 0.
    ASSERT_EQ(surface->Materials.size(), 2u);
    const auto& mesh = static_cast<const GmSurfMesh&>(*surface->GetGmSurf());
    // Five of the six quads are collidable, and each gives two triangles.
    ASSERT_EQ(mesh.Triangles.size(), 10u);
    EXPECT_EQ(mesh.Triangles[0].MaterialIndex, 0);
    EXPECT_EQ(mesh.Triangles[0].SurfaceId, u8(ESurfaceId::Grass));
    EXPECT_EQ(mesh.Triangles[9].SurfaceId, u8(ESurfaceId::Wood));
    for (const GmSurfMesh::STriangle& triangle : mesh.Triangles) EXPECT_LT(triangle.Plane.D, 0);
}

TEST(MeshCollision, ACompoundHoldsAllPiecesOfAMesh)
{
    const auto surface = BuildCompoundSurface(*MakeObstacle());
    // Unlike in BuildSurfaces, the uncollidable material stays in the list, so grass and wood keep
    // the indices 1 and 2 in the triangles checked below.
    EXPECT_EQ(surface->Materials.size(), 3u);
    const auto& parts = static_cast<const GmSurfCompound&>(*surface->GetGmSurf()).Parts;
    // The sphere is part 0 although nothing collides with its material, the ellipsoid is part 1
    // and the triangles are part 2.
    ASSERT_EQ(parts.size(), 3u);
    EXPECT_EQ(parts[0].Location.Transl, GmVec3(0, 5, 0));
    const auto& mesh = static_cast<const GmSurfMesh&>(*parts[2].Surf);
    EXPECT_EQ(mesh.Triangles[0].MaterialIndex, 1);
    EXPECT_EQ(mesh.Triangles[9].MaterialIndex, 2);

    // An empty mesh still gives a surface, with a compound that has no parts, rather than null.
    CPlugModelMesh empty;
    EXPECT_TRUE(static_cast<GmSurfCompound*>(BuildCompoundSurface(empty)->GetGmSurf())->Parts.empty());
}

TEST(MeshCollision, MergedMeshesKeepTheirMaterials)
{
    const auto plain = MakeSquare(); // without a material
    std::vector<SPlugPlaced<CPlugModelMesh>> meshes{ { MakeObstacle(), Move(7) }, { MakeObstacle(), Move(-7) } };
    const auto merged = MergeSurfaceMeshes(meshes, {});
    // The cubes have 8 vertices each and stand 14 apart, so none of their vertices coincide.
    EXPECT_EQ(merged->GetVertexCount(), 16u);
    EXPECT_EQ(merged->Materials.size(), 3u);
    // Both obstacles use the same three materials, which are listed once, so the second has the
    // same indices as the first. Polygons that nothing collides with are kept here.
    EXPECT_EQ(merged->PolyMaterialIndices, (std::vector<u32>{ 1, 1, 2, 2, 2, 0, 1, 1, 2, 2, 2, 0 }));
    EXPECT_EQ(merged->Spheres[1].Center, GmVec3(-7, 5, 0));

    // No mesh brings a material here, so the merged mesh has to supply one.
    meshes = { { plain, {} } };
    const auto ofConcrete = MergeSurfaceMeshes(meshes, {});
    ASSERT_EQ(ofConcrete->Materials.size(), 1u);
    EXPECT_EQ(ofConcrete->Materials[0].Material.Get(), GetBareSurfaceMaterial(ESurfaceId::Concrete));
    EXPECT_FALSE(MergeSurfaceMeshes({}, {}));
}
