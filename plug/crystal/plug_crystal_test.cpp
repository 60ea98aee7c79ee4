/*
 * Tests the mesh resource by sending small grids and cubes through its conversions and counting
 * what comes out. The fixture gives each test a resource with an empty mesh and a separate empty
 * tree. The tests then generate or build trees, import trees as meshes, fill collision surfaces or
 * rebuild the editor display. Expected numbers mostly follow from the shape: a cube has 8 corners
 * and 6 sides, and each flat side gives two triangles.
 */
#include "plug/crystal/plug_crystal.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/crystals.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// Makes a material whose shader reads `layerCount` layers of texture coordinates.
CMwNodRef<CPlugMaterial> MakeMaterial(u32 layerCount, ESurfaceId surface = {})
{
    CPlugShaderApply* const shader = new CPlugShaderApply;
    for (u32 layer = 0; layer < layerCount; ++layer) shader->AddBitmapApply(new CPlugBitmap, {}, s32(layer));
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader);
    material->Flags.SurfaceId = u32(surface);
    return material;
}

// Adds up the triangles of the root and of all nodes below it. Nodes without a visual count as
// zero.
u32 CountTriangles(CPlugTree& root)
{
    u32 count = 0;
    for (const CPlugTree* tree : root.GetHierarchy()) count += tree->Visual ? tree->Visual->GetIndexCount() / 3 : 0;
    return count;
}

// The tree itself must have a surface, and its shape must be a mesh, because the cast does not
// check this. The result belongs to the tree's surface, so the tree must outlive it.
const GmSurfMesh& GetCollision(const CPlugTree& tree) { return static_cast<GmSurfMesh&>(*tree.Surface->GetGmSurf()); }

struct PlugCrystal : testing::Test {
    PlugCrystal() { Resource->SetCrystal(std::make_unique<CCrystal>()); }
    // Must not be called while the resource has no mesh.
    CCrystal& Mesh() { return *Resource->GetCrystal(); }
    SCrystalFace& Face(u32 id) { return *Mesh().Faces.GetById(id); }

    const CMwNodRef<CPlugCrystal> Resource = new CPlugCrystal;
    const CMwNodRef<CPlugTree> Tree = new CPlugTree;
};

} // namespace

TEST_F(PlugCrystal, StartsAsASquareWithFlapsAndIsEmptyWithoutAMesh)
{
    Resource->SetCrystal(nullptr);
    Tree->SetGenerator(Resource.Get(), true);
    EXPECT_TRUE(Tree->GetChilds().empty());
    EXPECT_EQ(Member<u32>(*Resource, "CrystalFaceCount"), 0u);

    Resource->OnCreate();
    // The square has 4 vertices and 4 edges. Each of the 4 flaps adds 2 vertices and 3 edges,
    // which makes 12 vertices, 16 edges and 5 faces.
    EXPECT_EQ(Member<u32>(*Resource, "CrystalVertexCount"), 12u);
    EXPECT_EQ(Member<u32>(*Resource, "CrystalEdgeCount"), 16u);
    EXPECT_EQ(Member<u32>(*Resource, "CrystalFaceCount"), 5u);
    // A normal with y above 0.7 leans at most about 45 degrees from straight up, so no face may be
    // upside down.
    for (const SCrystalFace* face : Mesh().Faces) EXPECT_GT(face->Normal.y, 0.7f);
}

TEST_F(PlugCrystal, FaceGetsUpToTwoUvLayersForItsMaterial)
{
    BuildGrid(Mesh(), 2, 1);
    // The pairs are the layers that the material reads and those that the face then holds. The
    // order matters: 3 is cut to 2, and the later materials, which read fewer, must not take a
    // layer away.
    for (const auto& [read, held] : { std::pair(1u, 1u), { 3, 2 }, { 1, 2 }, { 0, 2 } }) {
        CPlugCrystal::SetFaceMaterial(Face(1), MakeMaterial(read).Get());
        EXPECT_EQ(Face(1).UvLayerCount, held);
    }
    EXPECT_EQ(Resource->GetFacesWithMaterial(Face(1).Material.Get()), std::vector{ &Face(1) });
    CPlugCrystal::SetFaceMaterial(Face(1), nullptr);
    EXPECT_EQ(Face(1).UvLayerCount, 2u);
    // Face 1 has no material now, yet a search for null must not return it.
    EXPECT_TRUE(Resource->GetFacesWithMaterial(nullptr).empty());
}

TEST_F(PlugCrystal, CubeSurvivesConversionToATreeAndBack)
{
    BuildCube(Mesh());
    Tree->AddChild(new CPlugTree);
    Tree->SetGenerator(Resource.Get(), true);
    // Generating again must replace the generated child and not add another. The tree's own child
    // must stay, since only children that are not rooted are deleted.
    Tree->Generate(true);
    ASSERT_EQ(Tree->GetChilds().size(), 2u) << "its own, and one generated";
    CPlugTree& solid = *Tree->GetChilds()[1];
    EXPECT_FALSE(solid.IsRooted());
    EXPECT_TRUE(solid.Flags.IsCollidable);
    EXPECT_EQ(CountTriangles(solid), 12u);
    // Each side brings its own 4 vertices, 24 in all. Welding joins the three at each corner,
    // which leaves 8.
    EXPECT_EQ(GetCollision(solid).Vertices.size(), 8u);
    EXPECT_EQ(GetCollision(solid).Triangles.size(), 12u);

    GmIso4 moved;
    moved.Transl.x = 2;
    Tree->SetLocation(moved);
    // A mirrored import turns the triangles inside out unless their winding is reversed, so the
    // volume must be +1 in both cases. The corner at x = 1 moves to 3 with the tree, and the
    // mirror takes it to -3.
    for (const float mirror : { 1, -1 }) {
        GmIso4 location;
        location.RotL1C1 = mirror;
        CPlugCrystal imported;
        imported.AddTree(*Tree, location);
        const CCrystal& cube = *imported.GetCrystal();
        EXPECT_EQ(CheckInvariants(cube), "");
        // The import makes a face of each triangle, so the 6 diagonals join the cube's 12 edges.
        EXPECT_EQ(CountElements(cube), (FElementCounts{ 8, 18, 12 }));
        EXPECT_EQ(CountFaultySides(cube), 0u);
        EXPECT_EQ(ComputeVolume(cube), 1);
        EXPECT_TRUE(cube.FindVertexAt({ 3 * mirror, 1, 1 }));
    }
}

TEST_F(PlugCrystal, ImportKeepsHardAndSmoothEdges)
{
    for (const float smoothness : { 0.f, 1.f }) {
        Mesh().Clear();
        BuildCube(Mesh());
        Mesh().SmoothFactors = { smoothness };
        CPlugCrystal again;
        again.AddTree(*Resource->BuildTree(true), {});
        // With hard edges, each of the six sides needs its own entry. With smooth edges, all faces
        // share one.
        EXPECT_EQ(again.GetCrystal()->SmoothFactors.size(), smoothness == 0 ? 6u : 1u);
        u32 vertexCount = 0;
        const CMwNodRef<CPlugTree> built = again.BuildTree(true);
        for (const CPlugTree* tree : built->GetHierarchy()) {
            if (!tree->Visual) continue;
            vertexCount += tree->Visual->GetVertexCount();
            // On a hard cube, each normal points along an axis, so its largest component is about
            // 1. On a smooth cube, the normals at the corners are slanted, and no component may
            // come near 1.
            for (const GmVec3& normal : tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Normal))
                EXPECT_EQ(std::max({ std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z) }) > 0.99f,
                          smoothness == 0);
        }
        // A hard corner has three normals and so needs three vertices, 8 * 3 = 24 in all, while a
        // smooth corner can do with one. These are lower bounds, as vertices may be split for
        // other reasons.
        EXPECT_GE(vertexCount, smoothness == 0 ? 24u : 8u);
    }
}

// The mesh is a box with bulging sides, which are flat if BaseVisualLevel is 0.
TEST_F(PlugCrystal, BaseVisualLevelDividesCurvedFacesOfTheSolid)
{
    BuildCube(Mesh());
    // Only edges whose ends are at the same height get a curve here: the bottom ones share curve
    // 0, and the top ones curve 1.
    Mesh().MakeFacesCurved(Mesh().Faces.GetAll());
    for (CCrystalEdge* edge : Mesh().Edges)
        if (edge->Vertex0->Position.y == edge->Vertex1->Position.y) edge->CurveId = s32(edge->Vertex0->Position.y);
    // Level 4 divides a curved edge into 2^4 = 16 parts. The four upright sides are divided in one
    // direction, into 2 * 16 triangles each, and the top and bottom in both, into 2 * 16 * 16
    // each. The sum is 1152, far below the limit at which the level would be lowered.
    for (const auto& [level, triangles] : { std::pair(0u, 12u), { 4, 4 * 2 * 16 + 2 * 2 * 16 * 16 } }) {
        Mesh().BaseVisualLevel = level;
        Mesh().MarkDirty();
        const CMwNodRef<CPlugTree> solid = Resource->BuildTree(true);
        EXPECT_EQ(CountTriangles(*solid), triangles);
        EXPECT_EQ(GetCollision(*solid).Triangles.size(), triangles);
        float widest = 0;
        for (const GmVec3& vertex : GetCollision(*solid).Vertices) widest = std::max(widest, vertex.x);
        // The undivided cube ends at x = 1, so a vertex beyond 1.1 shows that the collision mesh
        // bulges too.
        EXPECT_EQ(widest > 1.1f, level > 0);
    }
}

// A face can have two layers of texture coordinates, such as one for images and one for the light map. Both layers must
// survive when the mesh becomes a tree and a mesh again.
TEST_F(PlugCrystal, ImportKeepsBothUvLayers)
{
    BuildGrid(Mesh(), 1, 1);
    Face(0).AddUvLayer({ { { { 0.1f, 0 }, { 0.2f, 0 }, { 0.1f, 1 }, { 0.2f, 1 } } } });
    Face(0).AddUvLayer({ { { { 0.5f, 0.5f }, { 0.6f, 0.5f }, { 0.5f, 0.7f }, { 0.6f, 0.7f } } } });
    CPlugCrystal again;
    again.AddTree(*Resource->BuildTree(true), {});
    u32 count = 0;
    for (const SCrystalFace* face : again.GetCrystal()->Faces) {
        ASSERT_EQ(face->UvLayerCount, 2u);
        for (u32 slot = 0; slot < face->CornerCount; ++slot, ++count) {
            // The import makes triangles, whose corners need not be in the order of the square's
            // corners. The expected coordinates are therefore derived from the position of each
            // corner.
            const GmVec3& place = face->Corners[slot]->Position;
            EXPECT_EQ(face->UvLayers[0].Uv[slot], GmVec2(place.x ? 0.2f : 0.1f, place.y));
            EXPECT_EQ(face->UvLayers[1].Uv[slot], GmVec2(place.x ? 0.6f : 0.5f, place.y ? 0.7f : 0.5f));
        }
    }
    // Two triangles have 6 corners. This also fails if the import gave no faces, in which case the
    // loop would check nothing.
    EXPECT_EQ(count, 6u);
}

TEST_F(PlugCrystal, ImportTakesTheFinestLevelOfDetail)
{
    const CMwNodRef<CPlugTreeVisualMip> levels = new CPlugTreeVisualMip;
    // The level with the smaller distance has the finer surface, 3 by 3 squares or 18 triangles.
    // The coarse one has 2, so importing both would give 20.
    for (const auto& [farZ, size] : { std::pair(100.f, 1u), { 10.f, 3u } }) {
        const CMwNodRef<CPlugTree> level = new CPlugTree;
        level->SetVisual(MakeSurface(size, size,
                                     [](float u, float v) {
                                         return GmVec3{ u, v, 0 };
                                     })
                             .Get(),
                         nullptr, nullptr);
        levels->AddLevel(level.Get(), farZ);
    }
    Tree->AddChild(levels.Get());
    Resource->AddTree(*Tree, {});
    EXPECT_EQ(CountElements(Mesh())[2], 18u);
}

TEST_F(PlugCrystal, ImportWeldsNearVerticesAndSkipsInvalidTriangles)
{
    BuildGrid(Mesh(), 1, 1);
    // The left edge of this surface is 0.000005 away from the right edge of the grid, near enough
    // to be joined to it.
    const auto visual = MakeSurface(1, 1, [](float u, float v) { return GmVec3{ 1.000005f + u, v, 0 }; });
    visual->AddTransformedTexCoordLayer(2, 2, 0, 0);
    visual->AddTexCoordLayer();
    // Adds a triangle that uses vertex 1 twice, one with index 4 although the vertices end at 3,
    // and a single index that makes no triangle. None of these may become a face.
    for (const u16 index : { 0, 1, 1, 0, 1, 4, 2 }) visual->GetIndices().push_back(index);
    Tree->SetVisual(visual.Get(), nullptr, MakeMaterial(1).Get());
    Resource->AddTree(*Tree, {});
    EXPECT_EQ(CheckInvariants(Mesh()), "");
    // Two of the 4 + 4 vertices are joined, which leaves 6. The grid's 4 edges and the 5 of the
    // two triangles have one in common, which leaves 8.
    EXPECT_EQ(CountElements(Mesh()), (FElementCounts{ 6, 8, 3 }));
    EXPECT_EQ(Face(1).Material, Tree->Material);
    EXPECT_EQ(Face(1).UvLayerCount, 2u);
    EXPECT_EQ(Face(1).UvLayers[1].Uv[2], GmVec2(2, 2));
}

TEST_F(PlugCrystal, SolidLeavesOutDisabledFacesAndPlaneGroups)
{
    BuildCube(Mesh());
    const auto grass = MakeMaterial(1, ESurfaceId::Grass), air = MakeMaterial(1, ESurfaceId::NotCollidable);
    Face(0).Material = Face(2).Material = grass;
    Face(3).Material = air;
    Face(4).Material = Face(5).Material = MakeMaterial(1);
    Face(4).Enabled = false;
    Face(5).PlaneGroupId = 3;
    // Materials come in the order of the faces, each once. Face 1 has none and gives the null. The
    // material of faces 4 and 5 is missing, since one is disabled and the other is in a plane
    // group.
    EXPECT_EQ(Resource->GetMaterials(), (std::vector<CPlugMaterial*>{ grass.Get(), nullptr, air.Get() }));
    const CMwNodRef<CPlugTree> solid = Resource->BuildTree(true);
    EXPECT_EQ(CountTriangles(*solid), 8u);
    // Of the four faces shown, face 3 cannot be collided with, which leaves three faces with two
    // triangles each.
    ASSERT_EQ(GetCollision(*solid).Triangles.size(), 6u);
    for (const GmSurfMesh::STriangle& triangle : GetCollision(*solid).Triangles) {
        const bool isRight = GetCollision(*solid).GetCorners(triangle)[0].x == 1 && triangle.Plane.Normal.x > 0;
        EXPECT_EQ(solid->Surface->Materials.at(triangle.MaterialIndex).Get(), isRight ? nullptr : grass.Get());
    }

    // First only the face that cannot be collided with is enabled, then no face at all. Neither
    // tree may get a surface.
    for (const u32 shown : { 2, 0 }) {
        for (SCrystalFace* face : Mesh().Faces) face->Enabled = shown && face->Material == air;
        const CMwNodRef<CPlugTree> ghost = Resource->BuildTree(true);
        EXPECT_EQ(CountTriangles(*ghost), shown);
        EXPECT_FALSE(ghost->Surface || ghost->Flags.IsCollidable);
    }
}

TEST_F(PlugCrystal, CollisionMergesTooManyMaterialsBySurfaceId)
{
    BuildGrid(Mesh(), 300, 1);
    // 300 different materials are more than the 256 places of a surface, so those with the same
    // surface id must share a place. The ids are 0 to 6, which leaves 7 places.
    for (SCrystalFace* face : Mesh().Faces) face->Material = MakeMaterial(0, ESurfaceId(face->Id % 7));
    Resource->BuildCollision(*Tree);
    EXPECT_EQ(Tree->Surface->Materials.size(), 7u);
    for (const GmSurfMesh::STriangle& triangle : GetCollision(*Tree).Triangles) {
        const auto [a, b, c] = GetCollision(*Tree).GetCorners(triangle);
        // Face n covers x from n to n + 1, so the smallest x of a triangle tells which face it
        // came from.
        ASSERT_EQ(triangle.SurfaceId, u32(std::min({ a.x, b.x, c.x })) % 7);
    }
}

TEST_F(PlugCrystal, DisplayShowsBothSidesWithOneMaterialPerChild)
{
    BuildGrid(Mesh(), 1502, 1);
    const auto back = MakeMaterial(0), portal = MakeMaterial(0);
    Face(0).PlaneGroupId = 0;
    Face(1).Enabled = false;
    const auto rebuild = [&] {
        Resource->RebuildDisplay(*Tree, 2, back.Get(), portal.Get());
        std::vector<std::pair<CPlugMaterial*, u32>> children;
        for (const auto& child : Tree->GetChilds())
            children.push_back({ child->Material.Get(), child->Visual->GetVertexCount() });
        return children;
    };
    using CChildren = decltype(rebuild());
    // Of 1502 faces, 1501 are enabled. Face 0 is in a plane group and fills the portal child with
    // 4 vertices, and the other 1500 fill the child without material with 6000. The backs need
    // 1501 * 4 = 6004, so the last one goes to a second child.
    ASSERT_EQ(rebuild(),
              (CChildren{ { portal.Get(), 4 }, { back.Get(), 6000 }, { nullptr, 6000 }, { back.Get(), 4 } }));
    const CPlugVisual& lastBack = *Tree->GetChilds()[3]->Visual;
    EXPECT_TRUE(std::ranges::equal(lastBack.GetIndexArray(), std::array{ 0, 2, 1, 1, 2, 3 }));
    EXPECT_EQ(lastBack.FindVertexData<GmVec3>(EPlugVertexUsage::Normal)[3], GmVec3(0, 0, -1));
    EXPECT_EQ(lastBack.FindVertexData<GmVec2>(TexCoordUsage(0))[3], GmVec2(1, 1));
    EXPECT_EQ(Tree->BBox.Max(), GmVec3(1502, 1, 0));

    Face(0).Enabled = false;
    // Without face 0, the backs fit into one child with exactly 6000 vertices. The portal child
    // and the second back child stay empty and must be gone.
    EXPECT_EQ(rebuild(), (CChildren{ { back.Get(), 6000 }, { nullptr, 6000 } }));
}

// A generated tree shows curved faces flat, and collides as if they were flat. A copy of the tree must do the same,
// else replays of older maps would no longer fit.
TEST_F(PlugCrystal, CurvedFacesAreFlatInGeneratedTreesAndCopies)
{
    BuildCube(Mesh());
    Mesh().MakeFacesCurved(FacesById(Mesh(), { kCubeLeft, kCubeRight, kCubeBack, kCubeFront }));
    for (CCrystalEdge* edge : Mesh().Edges)
        if (edge->Vertex0->Position.y == edge->Vertex1->Position.y) edge->CurveId = s32(edge->Vertex0->Position.y);
    Mesh().MarkDirty();
    Tree->SetGenerator(Resource.Get(), true);
    for (const CMwNodRef<CPlugTree>& tree : { Tree, Tree->DeepCopy() }) {
        // A single child shows that the copy does not hold a copied child besides a generated one.
        ASSERT_EQ(tree->GetChilds().size(), 1u);
        EXPECT_EQ(CountTriangles(*tree), 12u);
        EXPECT_EQ(GetCollision(*tree->GetChilds()[0]).Triangles.size(), 12u);
    }
}
