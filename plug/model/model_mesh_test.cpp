#include "plug/model/model_mesh.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ModelMesh, KeepsPolygonsByTheirCornerCount)
{
    CPlugModelMesh mesh;
    mesh.PolyFormat.IsMaterialIndex = true;
    mesh.PolyFormat.UvLayerIds.resize(2);
    for (u32 corners : { 3, 4, 3 }) mesh.AddPolygon(corners);

    const auto poly = mesh.GetPoly(2);
    EXPECT_EQ(poly.First, 3u);
    EXPECT_EQ(poly.End, 6u);
    EXPECT_EQ(poly.Lists.VertexIndices.size(), 6u);
    EXPECT_EQ(poly.Lists.Uvs.size(), 12u);
    EXPECT_EQ(mesh.PolyMaterialIndices.size(), 3u);
    EXPECT_EQ(Member<u32>(mesh, "PolyCount"), 3u);
    EXPECT_EQ(Member<u32>(mesh, "TriCount"), 2u);
    EXPECT_EQ(Member<u32>(mesh, "QuadCount"), 1u);
    EXPECT_EQ(Member<u32>(mesh, "PolyVertexUvLayerCount"), 2u);
}

TEST(ModelMesh, CornersFollowTheFormat)
{
    CPlugModelMesh mesh;
    mesh.PolyFormat.UvLayerIds.resize(1);
    mesh.AddPolygon(3);
    std::vector<GmVec2>& uvs = mesh.PolyGroups[0].Uvs;
    uvs = { { 1, 2 }, { 3, 4 }, { 5, 6 } };

    SPlugModelMeshPolyFormat format;
    format.IsVertexNormal = true;
    format.UvLayerIds.resize(2);
    mesh.SetPolyFormat(format);
    EXPECT_EQ(mesh.PolyGroups[0].Normals, std::vector<GmVec3>(3, { 1, 0, 0 }));
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 2 }, { 1, 0 }, { 3, 4 }, { 1, 0 }, { 5, 6 }, { 1, 0 } }));

    mesh.RemapUvLayers(std::vector<u32>{ 2, 1 });
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 0 }, { 1, 2 }, { 1, 0 }, { 3, 4 }, { 1, 0 }, { 5, 6 } }));
    mesh.RemapUvLayers(std::vector<u32>{ 2 });
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 2 }, { 3, 4 }, { 5, 6 } }));
    mesh.SetPolyFormat({});
    EXPECT_TRUE(uvs.empty() && mesh.PolyGroups[0].Normals.empty());
}

TEST(ModelMesh, ACopyIsAMeshOfItsOwn)
{
    CPlugModelMesh mesh;
    mesh.NameId.SetName("Wheel");
    mesh.SetVertexCount(2);
    const CMwNodRef<CPlugModelMesh> copy = mesh.Copy();
    copy->Positions[1].x = 5;
    EXPECT_EQ(copy->NameId, mesh.NameId);
    EXPECT_EQ(mesh.Positions[1].x, 0);
}
