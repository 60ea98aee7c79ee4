/*
 * Checks meshes in two ways: by building them in memory and looking at the lists that result, and
 * by loading them from bytes written as hex text. The bytes of kTriangle serve twice, once to show
 * that saving gives back what was loaded, and once as the sound mesh that is damaged in one
 * respect per case and must then fail to load. The last two tests load older layouts and compare
 * the lists with expected values.
 */
#include "plug/model/model_mesh.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ModelMesh, GroupsPolygonsByCornerCount)
{
    CPlugModelMesh mesh;
    mesh.PolyFormat.IsMaterialIndex = true;
    // The number of ids sets the number of UV layers; the ids themselves can stay unset.
    mesh.PolyFormat.UvLayerIds.resize(2);
    // The quad in the middle forces a second group and with it a PolyMap, so the last triangle is
    // polygon 2 but has place 1 in group 0.
    for (u32 corners : { 3, 4, 3 }) mesh.AddPolygon(corners);

    const auto poly = mesh.GetPoly(2);
    // Place 1 times 3 corners gives 3. The lists of the group cover both triangles: 6 corners, and
    // with 2 layers 12 UVs.
    EXPECT_EQ(poly.First, 3u);
    EXPECT_EQ(poly.End, 6u);
    EXPECT_EQ(poly.Lists.VertexIndices.size(), 6u);
    EXPECT_EQ(poly.Lists.UvsByCorner.size(), 12u);
    EXPECT_EQ(mesh.PolyMaterialIndices.size(), 3u);
    EXPECT_EQ(Member<u32>(mesh, "PolyCount"), 3u);
    EXPECT_EQ(Member<u32>(mesh, "TriCount"), 2u);
    EXPECT_EQ(Member<u32>(mesh, "QuadCount"), 1u);
    EXPECT_EQ(Member<u32>(mesh, "PolyVertexUvLayerCount"), 2u);
}

TEST(ModelMesh, SetPolyFormatAddsAndRemovesCornerValues)
{
    CPlugModelMesh mesh;
    mesh.PolyFormat.UvLayerIds.resize(1);
    mesh.AddPolygon(3);
    // The reference stays valid through the calls below: they assign new contents to this same
    // vector, and PolyGroups does not grow.
    std::vector<GmVec2>& uvs = mesh.PolyGroups[0].UvsByCorner;
    uvs = { { 1, 2 }, { 3, 4 }, { 5, 6 } };

    SPlugModelMeshPolyFormat format;
    format.IsVertexNormal = true;
    format.UvLayerIds.resize(2);
    mesh.SetPolyFormat(format);
    EXPECT_EQ(mesh.PolyGroups[0].Normals, std::vector<GmVec3>(3, { 1, 0, 0 }));
    // Each corner keeps its old UV as layer 1 and gets the default { 1, 0 } as layer 2.
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 2 }, { 1, 0 }, { 3, 4 }, { 1, 0 }, { 5, 6 }, { 1, 0 } }));

    mesh.RemapUvLayers(std::vector<u32>{ 2, 1 });
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 0 }, { 1, 2 }, { 1, 0 }, { 3, 4 }, { 1, 0 }, { 5, 6 } }));
    // After the swap above, layer 2 is the layer that the mesh began with, so the first UVs come
    // back.
    mesh.RemapUvLayers(std::vector<u32>{ 2 });
    EXPECT_EQ(uvs, (std::vector<GmVec2>{ { 1, 2 }, { 3, 4 }, { 5, 6 } }));
    // A default format asks for no layers and no normals, so both lists must end up empty.
    mesh.SetPolyFormat({});
    EXPECT_TRUE(uvs.empty() && mesh.PolyGroups[0].Normals.empty());
}

TEST(ModelMesh, ACopyIsAMeshOfItsOwn)
{
    CPlugModelMesh mesh;
    mesh.NameId.SetName("Wheel");
    mesh.SetVertexCount(2);
    const CMwNodRef<CPlugModelMesh> copy = mesh.Copy();
    // Writes through the copy; the check on `mesh` below would fail if both shared their
    // positions.
    copy->Positions[1].x = 5;
    EXPECT_EQ(copy->NameId, mesh.NameId);
    EXPECT_EQ(mesh.Positions[1].x, 0);
}

// A triangle with a material and one UV layer.
constexpr const char* kTriangle = R"(
    03 30 07 09  00 00 00 00                                             // no frames
    04 30 07 09  03 00 00 00 FF FF FF FF                                 // no name for blend shapes
    0B 30 07 09  00 00 00 00  00 00 00 00                                // no spheres, no boxes
    0C 30 07 09  0A 00 00 00 00 00 00 00
    0E 30 07 09  00 00 00 00                                             // no influences
        03 00 00 00  00 00 00 00 00 00 00 00 00 00 00 00
        00 00 80 3F 00 00 00 00 00 00 00 00  00 00 00 00 00 00 80 3F 00 00 00 00
        0A 00 00 00 01 00 00 00 FF FF FF FF FF FF FF FF                  // a material without a name
        00 00 00 00
    10 30 07 09  00 00 00 00  00 00 00 00  00 00 00 00                   // LineOptions, Lines, LineColors
    11 30 07 09  00 00 00 00                                             // streams
    13 30 07 09  01 00 00 00  00 00 00 00 00 00 80 3F 00 00 00 00  00 00 00 00 00 00 00 00  01 00 01 00
        00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00
    14 30 07 09  00 00 00 00  01 00 00 00 00 00  01 00 00 00 FF FF FF FF // with materials, one UV layer
        01 00 00 00  03 00 00 00                                         // a group of triangles
            03 00 00 00 02 00 00 00 01 00 00 00 00 00 00 00
            03 00 00 00 00 00 80 3F 00 00 80 3F 00 00 00 00 00 00 80 3F 00 00 00 00 00 00 00 00
        01 00 00 00 00 00 00 00 00 00 00 00
        01 00 00 00 00 00 00 00
    01 DE CA FA)";

TEST(ModelMesh, SavesWhatItLoads)
{
    CPlugModelMesh mesh;
    ASSERT_TRUE(Load(mesh, kTriangle));
    EXPECT_EQ(mesh.PolyGroups[0].VertexIndices, (std::vector<u32>{ 2, 1, 0 }));
    // Has to come before ComputeTangents, which switches on IsVertexTangent and so changes what
    // the mesh holds.
    EXPECT_EQ(ToHex(Save(mesh)), ToHex(Hex(kTriangle)));

    mesh.ComputeTangents();
    const SPlugModelMeshTangent expected{ { -1, 1, 0 }, { 1, 0, 0 }, 1 };
    // ComputeTangents works out one tangent per polygon and gives it to the first three corners,
    // so a triangle has three equal ones.
    EXPECT_EQ(mesh.PolyGroups[0].Tangents, std::vector(3, expected));
}

// In memory, polygons that all have the same number of corners need no PolyMap. Saving adds one.
TEST(ModelMesh, SavingAddsAMissingPolyMap)
{
    CPlugModelMesh mesh, loaded;
    // New polygons have the vertex index 0 at each corner, so one vertex is enough to make them
    // valid.
    mesh.SetVertexCount(1);
    // Both triangles go to group 0, which leaves the PolyMap of `mesh` empty. The two entries
    // found after loading thus come from saving.
    mesh.AddPolygons(3, 2);
    ASSERT_TRUE(Load(loaded, Save(mesh)));
    EXPECT_EQ(loaded.PolyMap.size(), 2u);
    EXPECT_EQ(loaded.GetPoly(1).First, 3u);
}

TEST(ModelMesh, RefusesFilesWithInvalidIndices)
{
    const struct {
        const char* What;
        void (*Damage)(CPlugModelMesh&);
    } cases[] = {
        { "vertex", [](CPlugModelMesh& mesh) { mesh.PolyGroups[0].VertexIndices[1] = 3; } },
        { "material", [](CPlugModelMesh& mesh) { mesh.PolyMaterialIndices[0] = 1; } },
        { "group", [](CPlugModelMesh& mesh) { mesh.PolyMap[0].Group = 1; } },
        { "polygon", [](CPlugModelMesh& mesh) { mesh.PolyMap[0].Index = 1; } },
        { "corners", [](CPlugModelMesh& mesh) { mesh.PolyGroups[0].CornerCount = 0; } },
        { "UVs", [](CPlugModelMesh& mesh) { mesh.PolyGroups[0].UvsByCorner.pop_back(); } },
        { "a second group of triangles",
          [](CPlugModelMesh& mesh) {
              // The copied group gets a map entry and a material index of its own, so the lists
              // still fit together and the repeated corner count is what remains wrong.
              // FindOrAddPolyGroup would never reach such a second group, as it stops at the first
              // match.
              mesh.PolyGroups.push_back(mesh.PolyGroups[0]);
              mesh.PolyMap.push_back({ 1, 0 });
              mesh.PolyMaterialIndices.push_back(0);
          } },
        { "bone", [](CPlugModelMesh& mesh) { mesh.VertexInfluenceCount = 1, mesh.InfluenceIndices.resize(3); } },
        { "line",
          [](CPlugModelMesh& mesh) {
              // The colours grow along with the lines, so that the vertex index 3 is the fault.
              // Valid indices are 0 to 2.
              mesh.Lines.resize(1), mesh.LineColors.resize(1), mesh.Lines[0] = { 0, 3 };
          } },
    };
    for (const auto& [what, damage] : cases) {
        // Each case starts from a freshly loaded mesh, so that one damage cannot hide behind
        // another.
        CPlugModelMesh mesh, loaded;
        ASSERT_TRUE(Load(mesh, kTriangle));
        damage(mesh);
        EXPECT_FALSE(Load(loaded, Save(mesh))) << what;
    }
}

TEST(ModelMesh, ReadsOlderFiles)
{
    CPlugModelMesh mesh;
    ASSERT_TRUE(Load(mesh, R"(
        02 30 07 09  00 00 00 00  01 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00 // with materials
            01 00 00 00  00 00 80 3F 00 00 00 00 00 00 00 00                         // a vertex
            01 00 00 00  03 00 00 00 FF FF FF FF                                     // a blend shape
                01 00 00 00  00 00 00 00 00 00 00 40 00 00 00 00 00 00 00 00
            00 00 00 00  00 00 00 00  00 00 00 00
            0A 00 00 00 02 00 00 00 FF FF FF FF FF FF FF FF
        0F 30 07 09  00 00 00 00  00 00 00 00  03 00 00 00                           // IsVertexTangent, IsDoubleSide
            01 00 00 00  01 00 00 00  01 00 00 00 00 00 00 00
                01 00 00 00  00 00 00 00 00 00 80 3F 00 00 00 00  00 00 00 00 00 00 00 00 00 00 80 3F
            01 00 00 00 00 00 00 00 00 00 00 00
        01 DE CA FA)"));
    // The material has no name in the file and is named after its index.
    EXPECT_EQ(mesh.Materials[1].Name.GetText(), "Material1");
    ASSERT_EQ(mesh.BlendShapes.size(), 1u);
    // A new target has the weight 0, so the 1 must have been set while loading.
    EXPECT_EQ(mesh.BlendShapes[0].Targets[0].Weight, 1);
    EXPECT_EQ(mesh.BlendShapes[0].Targets[0].Positions[0].x, 2);
    const SPlugModelMeshTangent expected{ { 0, 1, 0 }, { 0, 0, 1 }, 1 };
    // The polygon has a single corner, for which ComputeTangents would do nothing: the expected
    // tangent has to come from the file.
    EXPECT_EQ(mesh.PolyGroups[0].Tangents, std::vector(1, expected));
    EXPECT_TRUE(Member<bool>(mesh, "PolyIsDoubleSide"));
}

TEST(ModelMesh, ReadsTheOldestFiles)
{
    CPlugModelMesh mesh;
    ASSERT_TRUE(Load(mesh, R"(
        00 30 07 09  01 00 00 00  00 00 80 3F 00 00 00 00 00 00 00 00               // a vertex
            00 00 00 00  03 00 00 00  00 00 00 00  00 00 00 00                      // three bones for each vertex
            01 00 00 00  01 02 00 FF  00 00 00 3F 00 00 80 3E  00 00 00 00
            03 00 00 00  03 00 00 00 FF FF FF FF FF FF FF FF FF FF FF FF            // the bones have no names
            01 00 00 00  01 00 00 00                                                // one polygon with one corner
                00 00 00 00  00 00 00 00 00 00 80 3F 00 00 00 00
                00 00 80 3F 00 00 00 00 00 00 00 00 00 00 80 3F
                02 00 00 00 00 00 80 3F 00 00 00 40 00 00 00 00 00 00 00 00         // two UV layers
                00 00 00 00  00 00 00 00
            0A 00 00 00 01 00 00 00 FF FF FF FF
        01 DE CA FA)"));
    EXPECT_EQ(mesh.InfluenceIndices, (std::vector<u32>{ 1, 2, 0 }));
    // Three bones need two weights, as the third follows from the sum: 1 - 0.5 - 0.25 = 0.25.
    EXPECT_EQ(mesh.InfluenceWeights, (std::vector<float>{ 0.5f, 0.25f }));
    // The file has two UV layers for the corner, but one pair is expected: the second layer is
    // dropped.
    EXPECT_EQ(mesh.PolyGroups[0].UvsByCorner, (std::vector<GmVec2>{ { 1, 2 } }));
    EXPECT_EQ(mesh.PolyGroups[0].Normals, (std::vector<GmVec3>{ { 0, 1, 0 } }));
}
