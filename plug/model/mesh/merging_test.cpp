/*
 * Merges small squares and cubes, some through a whole node and some directly with MergeMeshes,
 * and checks the results. The cases cover what is merged and what stays apart, how indices, bones
 * and materials are renumbered, and which way the faces of transformed parts point.
 */
#include "plug/model/mesh/merging.h"

#include "plug/model/model_lod_mesh.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Without `group`, the lod mesh keeps the group id it was built with, so such lod meshes can be
// merged with each other.
CMwNodRef<CPlugModelLodMesh> LodMeshOf(CPlugModelMesh* mesh, const char* group = nullptr)
{
    const CMwNodRef<CPlugModelLodMesh> lodMesh(new CPlugModelLodMesh(mesh));
    if (group) lodMesh->OptimGroupId.SetName(group);
    return lodMesh;
}

GmIso4 At(float x)
{
    GmIso4 place;
    place.Transl.x = x;
    return place;
}

GmIso4 Scaled(const GmVec3& scale) { return GmIso4().SetDiagTrans(scale, {}); }

} // namespace

TEST(MeshMerging, MeshesOfTheSameNodeAndGroupAreMerged)
{
    CPlugModelTree node;
    node.LodMeshes = { { LodMeshOf(MakeSquare().Get()), At(0) },
                       { LodMeshOf(MakeSquare().Get()), At(10) },
                       { LodMeshOf(MakeSquare().Get(), "Other"), At(20) } };
    MergeNodeLodMeshes(node, {});

    ASSERT_EQ(node.LodMeshes.size(), 2u);
    // The offsets have moved into the vertices, so the merged lod mesh itself is not displaced.
    EXPECT_EQ(node.LodMeshes[0].Location, GmIso4());
    const auto& meshes = node.LodMeshes[0].Nod->Levels[0].Meshes;
    ASSERT_EQ(meshes.size(), 1u);
    EXPECT_EQ(meshes[0].Nod->GetVertexCount(), 8u);
    EXPECT_EQ(meshes[0].Nod->GetPolyCount(), 4u);
    // The second square reaches x = 1 in its own space and is moved by 10.
    EXPECT_EQ(std::ranges::max(meshes[0].Nod->Positions, {}, &GmVec3::x).x, 11);
    // This square is alone in its group, but still takes the group id as its name.
    EXPECT_EQ(node.LodMeshes[1].Nod->Levels[0].Meshes[0].Nod->NameId.GetText(), "Other");
}

TEST(MeshMerging, MeshesOfDifferentFormatsAreNotMerged)
{
    const struct {
        const char* What;
        void (*Change)(CPlugModelMesh&);
    } cases[] = {
        { "UV layers",
          [](CPlugModelMesh& mesh) {
              mesh.SetPolyFormat({ .UvLayerIds = { {}, {} } });
          } },
        { "normals", [](CPlugModelMesh& mesh) { mesh.SetPolyFormat({ .IsVertexNormal = true, .UvLayerIds = {} }); } },
        { "frames", [](CPlugModelMesh& mesh) { mesh.SetFrameCount(2); } },
        { "streams",
          [](CPlugModelMesh& mesh) {
              // The stream has the same name and kind as the one in `plain`, but 4 bytes for each
              // of the 4 vertices instead of 2.
              mesh.VertexStreams = { { {}, 1, 4, std::vector<u8>(16) } };
          } },
    };
    for (const auto& [what, change] : cases) {
        const auto plain = MakeSquare(), other = MakeSquare();
        // In the other cases only this mesh has a stream, which alone would not keep the meshes
        // apart.
        plain->VertexStreams = { { {}, 1, 2, std::vector<u8>(8) } };
        change(*other);
        CPlugModelTree node;
        node.LodMeshes = { { LodMeshOf(plain.Get()), {} }, { LodMeshOf(other.Get()), {} } };
        MergeNodeLodMeshes(node, {});
        // The lod meshes have equal options and are always merged; it is the meshes within the
        // level that must remain two.
        ASSERT_EQ(node.LodMeshes.size(), 1u) << what;
        EXPECT_EQ(node.LodMeshes[0].Nod->Levels[0].Meshes.size(), 2u) << what;
    }
}

TEST(MeshMerging, EachMergedMeshCanBecomeABone)
{
    std::vector<SPlugPlaced<CPlugModelMesh>> meshes;
    for (const char* name : { "A", "B", "C" }) {
        // The squares are placed at x = 0, 2 and 4, so they do not touch and cleaning has no
        // shared corners to join.
        meshes.push_back({ MakeSquare(), At(float(meshes.size()) * 2) });
        meshes.back().Nod->NameId.SetName(name);
    }
    const auto merged = MergeMeshes(meshes, true, {});
    EXPECT_EQ(merged->InfluenceIds, (std::vector<CMwId>{ CMwId("A"), CMwId("B"), CMwId("C") }));
    EXPECT_EQ(merged->InfluenceIndices, (std::vector<u32>{ 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2 }));
}

// Even if a part is moved, scaled or mirrored, its polygons and normals face outward.
TEST(MeshMerging, MirroredAndScaledPartsStillFaceOutwards)
{
    // The second and fourth scales have a negative determinant, so they turn the polygons inside
    // out unless their winding is corrected.
    for (const GmVec3 scale : { GmVec3(1, 1, 1), GmVec3(-1, 1, 1), GmVec3(0.01f, 0.01f, 0.01f), GmVec3(2, -3, 1) }) {
        const auto cube = MakeCube();
        // One mesh is only copied and transformed, while two are also appended and cleaned, so
        // both paths are tested.
        for (const u32 count : { 1, 2 }) {
            // All entries share one cube, so this would also fail if merging transformed the
            // original.
            std::vector<SPlugPlaced<CPlugModelMesh>> meshes(count, { cube, Scaled(scale) });
            if (count == 2) meshes[1].Location.Transl.x = 9;
            const auto merged = MergeMeshes(meshes, false, {});
            EXPECT_EQ(merged->GetPolyCount(), 6 * count);
            for (u32 i = 0; i < merged->GetPolyCount(); ++i) {
                // The polygons keep the order of the parts: the first six belong to the cube at
                // the origin, the rest to the one at x = 9.
                const GmVec3 center = i < 6 ? GmVec3() : GmVec3(9, 0, 0);
                EXPECT_TRUE(FacesAwayFrom(*merged, i, center)) << scale.x << ' ' << i;
            }
        }
    }
}

TEST(MeshMerging, UpdatesVertexAndMaterialIndices)
{
    const auto sign = MakeSquare();
    sign->PolyFormat.IsMaterialIndex = true;
    sign->PolyMaterialIndices = { 0, 1 };
    sign->Materials = { { CMwId("Wood"), {} }, { CMwId("Paint"), {} } };
    sign->SetSpriteCount(1);
    sign->SpriteVertexIndices = { 3 };
    sign->Lines = { { 1, 2 } };
    sign->LineColors.resize(1);
    const auto other = sign->Copy();
    other->Materials[1].Name.SetName("Metal");
    const std::vector<SPlugPlaced<CPlugModelMesh>> meshes{ { sign, {} }, { other, At(5) } };
    const auto merged = MergeMeshes(meshes, false, {});

    // The first square has 4 vertices, so the second one's sprite moves from vertex 3 to 7, and
    // its line from 1 and 2 to 5 and 6.
    EXPECT_EQ(merged->SpriteVertexIndices, (std::vector<u32>{ 3, 7 }));
    EXPECT_EQ(merged->Lines[1].Vertex0, 5u);
    EXPECT_EQ(merged->Lines[1].Vertex1, 6u);
    // Appending gives Wood, Paint, Wood, Metal. The second Wood is joined with the first by its
    // name, so Metal moves from slot 3 to 2.
    ASSERT_EQ(merged->Materials.size(), 3u);
    EXPECT_EQ(merged->PolyMaterialIndices, (std::vector<u32>{ 0, 1, 0, 2 }));
}
