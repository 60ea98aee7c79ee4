/*
 * Passes short OBJ texts to ReadObjModel and compares the resulting meshes with indices, positions
 * and volumes worked out by hand. The helpers reach a group's mesh through its node and measure
 * the volume its triangles enclose. The last test numbers the same cubes in different ways and
 * expects equal geometry.
 */
#include "plug/model/reader_obj.h"

#include "core/text/format.h"
#include "plug/model/model_lod_mesh.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

const std::string kSquare = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\n";

CMwNodRef<CPlugModelMesh> MeshOf(const CMwNodRef<CPlugModelTree>& root, u32 group = 0)
{
    return root->Childs.at(group)->LodMeshes[0].Nod->Levels[0].Meshes[0].Nod;
}

// Adds up the signed volumes of the tetrahedra between the origin and each triangle. In a closed
// mesh the position of the origin cancels out, while a wrong or reversed triangle changes the sum.
float VolumeOf(const CPlugModelMesh& mesh)
{
    const std::vector<u32>& corners = mesh.PolyGroups.at(0).VertexIndices;
    const auto at = [&](size_t i) { return mesh.Positions.at(corners[i]); };
    float volume = 0;
    for (size_t i = 0; i < corners.size(); i += 3) volume += Dot(at(i), Cross(at(i + 1), at(i + 2)));
    return volume / 6;
}

} // namespace

TEST(ObjReader, SplitsFacesIntoTriangles)
{
    // The numbers 5 and 99999999999 lie beyond the four positions and give index 0. A face ends at
    // the first item without a leading digit, so -1 also drops the 1 behind it.
    const struct {
        const char* Face;
        std::vector<u32> Vertices;
    } cases[] = {
        { "f 1/1/1 2/2/2 3/3/3 4/4/4", { 0, 1, 2, 0, 2, 3 } },
        { " \tf 2//1 3/1 4 \r\n", { 1, 2, 3 } },
        { "f 2 5 99999999999", { 1, 0, 0 } },
        { "f 2 3 4 -1 1", { 1, 2, 3 } },
        { "f 1 2", {} },
    };
    for (const auto& [face, vertices] : cases) {
        const auto mesh = MeshOf(ReadObjModel(kSquare + face));
        EXPECT_EQ(mesh->GetVertexCount(), 4u) << face;
        EXPECT_EQ(mesh->GetPolyCount() ? mesh->PolyGroups[0].VertexIndices : std::vector<u32>(), vertices) << face;
    }
    EXPECT_EQ(MeshOf(ReadObjModel("f 1 2 3"))->GetPolyCount(), 0u);
    EXPECT_TRUE(ReadObjModel("# nothing\nmtllib a.mtl\n")->Childs.empty());
}

TEST(ObjReader, ReadsGroupNamesPositionsUvsAndNormals)
{
    // The second g line renames the first group, which has no faces yet. The scan of a line ends
    // at nan, so y and z stay 2 and 3 from the vertex before.
    const auto root = ReadObjModel("g first\r\ng my part\r\nv 1 2 3\nv +4 nan 9\nv" + std::string(1020, ' ') +
                                   "12345 1e-1 0\nvt 0.5 1\nvt 0 2\nvn 0 0 0\nvn 0 1 0\nf 1/2/1 2/1/2 3/7/7\n");
    EXPECT_EQ(root->Childs[0]->GetIdName(), "my_part");
    const auto mesh = MeshOf(root);
    EXPECT_EQ(mesh->Positions, (std::vector<GmVec3>{ { 1, 2, 3 }, { 4, 2, 3 }, { 12345, 0.1f, 0 } }));
    EXPECT_EQ(mesh->PolyGroups[0].UvsByCorner, (std::vector<GmVec2>{ { 0, 2 }, { 0.5f, 1 }, { 0.5f, 1 } }));
    EXPECT_EQ(mesh->PolyGroups[0].Normals, (std::vector<GmVec3>{ { 1, 0, 0 }, { 0, 1, 0 }, { 1, 0, 0 } }));
}

TEST(ObjReader, AcceptsVertexNumbersPerGroupOrPerFile)
{
    const auto cube = MakeCube();
    const struct {
        bool IsNameFirst;
        u32 Step;
    } cases[] = { { true, 0 }, { true, 8 }, { false, 8 } };
    for (const auto [isNameFirst, step] : cases) {
        std::string text;
        for (u32 group = 0; group < 3; ++group) {
            std::string vertices;
            for (const GmVec3& at : cube->Positions)
                vertices += Format("v %g %g %g\n", at.x / 2 + float(group), at.y / 2, at.z / 2);
            // Adds 20 vertices that no face uses.
            for (u32 unused = 0; !isNameFirst && group == 2 && unused < 20; ++unused) vertices += "v 0 0 0\n";
            // With the name last, vertices count towards the group before. Group 1 ends with 28
            // values, more than its highest number, 16, but AddFace compares while its count is
            // still 0.
            text += isNameFirst ? "g cube\n" + vertices : vertices + "g cube\n";
            for (u32 i = 0; i < 24; ++i)
                text += Format("%s %u", i % 4 ? "" : "\nf", cube->PolyGroups[0].VertexIndices[i] + 1 + group * step);
            text += "\n";
        }
        const auto root = ReadObjModel(text);
        for (u32 group = 0; group < 3; ++group) {
            const auto mesh = MeshOf(root, group);
            EXPECT_FLOAT_EQ(VolumeOf(*mesh), 1) << isNameFirst << step << group;
            EXPECT_EQ(mesh->Positions[0].x, float(group) - 0.5f);
        }
    }
}
