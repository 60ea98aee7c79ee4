/*
 * Tests how material slots are merged and how a mesh is split, on meshes whose results can be
 * counted by hand. The material tests compare slots and polygon indices with the expected ones.
 * The splitting tests make parts with Extract, or go through all steps at once with
 * CMeshPartsForVisuals, and then count polygons and vertices.
 */
#include "plug/model/mesh/splitting.h"

#include "plug/model/mesh/materials.h"
#include "plug/model/mesh/splitting_for_visuals.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_generic.h"
#include "tests/meshes.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(MeshMaterials, CompactMaterialsRemovesDuplicateAndUnusedSlots)
{
    const CMwId a("A"), b("B"), none;
    // In the first case slot 0 is unused and goes, so slots 1 and 2 move down and the indices 2, 1
    // become 1, 0. The third case expects that slots with neither name nor material are not
    // merged. In the last one no slot is used, so none is left.
    const struct {
        std::vector<CMwId> Slots;
        std::vector<u32> Indices;
        std::vector<CMwId> Left;
        std::vector<u32> NewIndices;
    } cases[] = {
        { { a, b, a }, { 2, 1 }, { b, a }, { 1, 0 } },
        { { a, a }, { 0, 1 }, { a }, { 0, 0 } },
        { { none, none }, { 0, 1 }, { none, none }, { 0, 1 } },
        { { a, b }, { kNoMaterial, kNoMaterial }, {}, { kNoMaterial, kNoMaterial } },
    };
    for (const auto& [slots, indices, left, newIndices] : cases) {
        CPlugModelMesh mesh;
        for (const CMwId name : slots) mesh.Materials.push_back({ name, {} });
        mesh.PolyMaterialIndices = indices;
        CompactMaterials(mesh);
        std::vector<CMwId> names;
        for (const SPlugModelMeshMaterial& material : mesh.Materials) names.push_back(material.Name);
        EXPECT_EQ(names, left);
        EXPECT_EQ(mesh.PolyMaterialIndices, newIndices);
    }
}

// Two materials look the same. The others have another shader, are never seen, are of ice, or lack their shaders.
TEST(MeshMaterials, CompactMaterialsByLookMergesEqualLookingMaterials)
{
    const CMwNodRef<CPlugShader> shader(new CPlugShaderGeneric), other(new CPlugShaderGeneric);
    CPlugModelMesh mesh;
    for (const auto& ofMaterial : { shader, other, shader, shader, shader })
        mesh.Materials.push_back({ {}, new CPlugMaterial(ofMaterial.Get()) });
    for (int i = 0; i < 2; ++i) mesh.Materials.push_back({ {}, new CPlugMaterial });
    mesh.Materials[3].Material->Flags.IsVisible = false;
    mesh.Materials[4].Material->Flags.SurfaceId = 3;
    mesh.PolyMaterialIndices = { 0, 1, 2, 3, 4, 5, 6 };
    const CMwNodRef<CPlugModelMesh> same = mesh.Copy();
    CompactMaterials(mesh);
    // Each slot has a material object of its own and a polygon that uses it, so none may go here.
    EXPECT_EQ(mesh.Materials.size(), 7u);
    CompactMaterialsByLook(*same);
    EXPECT_EQ(same->Materials.size(), 6u);
    // Slot 2 merges into slot 0, and slots 3 to 6 move down to 2 to 5.
    EXPECT_EQ(same->PolyMaterialIndices, (std::vector<u32>{ 0, 1, 0, 2, 3, 4, 5 }));
}

static auto Extract(const CPlugModelMesh& mesh, const std::vector<SMeshSelection>& selections)
{
    // One splitter makes all parts, so a test also fails if vertex numbers of one part leak into
    // the next.
    CMeshSplitter splitter(mesh);
    std::vector<CMwNodRef<CPlugModelMesh>> parts;
    for (const SMeshSelection& selection : selections) parts.push_back(splitter.Extract(selection));
    return parts;
}

TEST(MeshSplitting, MakesOnePartForEachMaterialSlot)
{
    const auto mesh = MakeCube();
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->Materials = { { CMwId("A"), {} }, { CMwId("B"), {} }, { CMwId("C"), {} } };
    mesh->PolyMaterialIndices = { 2, 0, 2, kNoMaterial, 0, 0 };
    const auto parts = Extract(*mesh, CMeshSplitter(*mesh).SelectByMaterial());
    ASSERT_EQ(parts.size(), 4u);
    const std::vector<u32> polyCounts{ parts[0]->GetPolyCount(), parts[1]->GetPolyCount(), parts[2]->GetPolyCount(),
                                       parts[3]->GetPolyCount() };
    // Slot 0 has polygons 1, 4 and 5, slot 1 has none but still gets a part, slot 2 has polygons 0
    // and 2, and polygon 3 has no material.
    EXPECT_EQ(polyCounts, (std::vector<u32>{ 3, 0, 2, 1 }));
    EXPECT_EQ(parts[2]->Materials.size(), 1u);
    EXPECT_EQ(parts[2]->Materials[0].Name, CMwId("C"));
    EXPECT_EQ(parts[2]->GetVertexCount(), 6u);
    // Vertices are numbered by first use. The two sides share an edge, so the second one reuses 0
    // and 1, and 8 corners need only 6 vertices.
    EXPECT_EQ(parts[2]->PolyGroups[0].VertexIndices, (std::vector<u32>{ 0, 1, 2, 3, 0, 4, 5, 1 }));
    EXPECT_TRUE(FacesAwayFrom(*parts[2], 1, {}));
}

// A large mesh loses the polygons of the parts that are done, while the next parts are made.
TEST(MeshSplitting, SplitsALargeMeshIntoOneVisualPartPerMaterial)
{
    // Six sides make 102,000 polygons, just above the 100,000 from which DropFormerParts acts. The
    // third call of Next finds 68,000 left, so exactly a third is done and gets dropped.
    constexpr u32 kCopies = 17'000;
    const auto mesh = MakeCube();
    const std::vector<GmVec3> normals = mesh->PolyGroups[0].Normals;
    mesh->PolyFormat.IsMaterialIndex = true;
    for (const char* name : { "A", "B", "C", "D", "E", "F" }) mesh->Materials.push_back({ CMwId(name), {} });
    mesh->PolyMaterialIndices = { 5, 3, 1, 0, 2, 4 };
    CIndexRuns sides;
    for (u32 i = 0; i < 6 * (kCopies - 1); ++i) sides.Add(i % 6);
    mesh->AddPolygons(*mesh->Copy(), sides);
    CMeshPartsForVisuals parts(*mesh, {}, 1);
    // These are the sides in the order of their slots, the inverse of the indices above: slot 0
    // belongs to side 3, slot 1 to side 2.
    for (const u32 side : { 3, 2, 4, 1, 5, 0 }) {
        const auto part = parts.Next();
        ASSERT_TRUE(part && part->GetPolyCount() == kCopies);
        EXPECT_EQ(std::ranges::count(part->PolyGroups[0].Normals, normals[4 * side]), 4 * kCopies);
    }
    EXPECT_FALSE(parts.Next());
}

TEST(MeshSplitting, PartsStayBelowTheVertexLimit)
{
    const auto mesh = MakeSquare();
    // A strip of 8 triangles needs 10 vertices: the first has 0, 1, 2 and the last 7, 8, 9.
    mesh->Positions.resize(10);
    mesh->ClearPolygons();
    mesh->AddPolygons(3, 8);
    // A strip of triangles, each of which shares an edge with the next one.
    for (u32 i = 0; i < 24; ++i) mesh->PolyGroups[0].VertexIndices[i] = i / 3 + i % 3;
    CMeshSplitter splitter(*mesh);
    const SMeshSelection whole = splitter.SelectByMaterial().at(0);
    EXPECT_EQ(splitter.SplitByVertexCount(whole, 11).size(), 1u);

    // Fewer than 6 vertices allow three triangles in a part, so 8 are dealt out as 3, 3 and 2.
    const auto parts = Extract(*mesh, splitter.SplitByVertexCount(whole, 6));
    ASSERT_EQ(parts.size(), 3u);
    for (const u32 i : { 0, 1 }) {
        EXPECT_EQ(parts[i]->GetVertexCount(), 5u);
        EXPECT_EQ(parts[i]->GetPolyCount(), 3u);
    }
    EXPECT_EQ(parts[2]->GetPolyCount(), 2u);
    // Each triangle reaches the limit of 3 by itself, so each gets its own part.
    EXPECT_EQ(splitter.SplitByVertexCount(whole, 3).size(), 8u) << "a polygon that is too large stays whole";
}
