/*
 * Builds small Collada files in memory and checks the tree, the error or the warnings that
 * ReadColladaModel gives for them, and what TakeNumbers takes from a list. MakeFile sets the mesh
 * elements and scene nodes of a test into a minimal document whose geometry is "g" and whose scene
 * is "s"; kNode and the scene reference rely on these ids, so they have to change together. Where
 * a test needs text elsewhere, it searches the finished file for a tag and inserts there.
 * ReadCollada runs the reader with its log captured, while the test of warnings calls the reader
 * directly, because it has to look at the log.
 */
#include "importer/readers/reader_collada.h"

#include "core/log.h"
#include "importer/readers/collada_document.h"
#include "tests/allocations.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

// A rectangle of 2 by 3 in the plane z = 0, with its corners counter-clockwise as seen from +z.
// Tests count on these four vertices: index 3 is the last valid one, and index 2 is the corner at
// 2 3 0.
const std::string kPositions =
    R"(<source id="p"><float_array count="12">0 0 0  2 0 0  2 3 0  0 3 0</float_array></source>
    <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>)";
const std::string kVertexInput = R"(<input semantic="VERTEX" source="#v" offset="0"/>)";
const std::string kTriangles =
    kPositions + R"(<triangles count="2" material="Wood">)" + kVertexInput + "<p>0 1 2 0 2 3</p></triangles>";
const std::string kNode = R"(<node name="Sign"><instance_geometry url="#g"/></node>)";

// Returns a whole file around a mesh and the nodes of its scene.
std::string MakeFile(const std::string& mesh, const std::string& nodes = kNode, const std::string& meter = "1")
{
    return "<?xml version=\"1.0\"?>\n<COLLADA><asset><unit meter=\"" + meter +
           "\"/></asset><library_geometries><geometry id=\"g\"><mesh>" + mesh +
           "</mesh></geometry></library_geometries><library_visual_scenes><visual_scene id=\"s\" name=\"Scene\">" +
           nodes +
           "</visual_scene></library_visual_scenes><scene><instance_visual_scene url=\"#s\"/></scene></COLLADA>";
}

// Checks for each file that there is either a tree or a reason, never both or neither, so a test
// that only looks at the tree covers this rule too.
CMwNodRef<CPlugModelTree> ReadCollada(const std::string& file, std::string* error = nullptr)
{
    const CLogCapture quiet;
    CFastStringInt reason;
    CMwNodRef<CPlugModelTree> tree = ReadColladaModel(file, &reason);
    EXPECT_EQ(!tree, !reason.empty());
    if (error) *error = ToUtf8(reason);
    return tree;
}

} // namespace

TEST(ReaderCollada, ShowsGeometriesWhereNodesPlaceThem)
{
    // "Empty" shows no geometry and is expected to vanish, which leaves two children of the scene.
    // "Post" has two translations that add up to 2 2 3 and become 0.02 0.02 0.03 at 0.01 metres
    // per unit; its quarter turn about z takes the x axis to the y axis.
    const auto scene = ReadCollada(MakeFile(
        kTriangles,
        R"(<node name="Empty"><translate>1 2 3</translate></node>
        <node name="Post"><translate>1 2 3</translate><translate>1 0 0</translate><rotate>0 0 1 90</rotate>)" +
            kNode + "</node>" +
            R"(<node><matrix>1 0 0 5  0 0 -1 6  0 1 0 7  0 0 0 1</matrix><instance_geometry url="#g"/></node>)",
        "0.01"));
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->GetIdName(), "Scene");
    ASSERT_EQ(scene->Childs.size(), 2u);
    const CPlugModelTree &post = *scene->Childs[0], &sign = *post.Childs[0];
    EXPECT_LT(Length(post.Location.Transl - GmVec3{ 0.02f, 0.02f, 0.03f }), 1e-6f);
    EXPECT_LT(Length(GmVec3{ 1, 0, 0 }.MultMat3(post.Location) - GmVec3{ 0, 1, 0 }), 1e-6f);
    EXPECT_EQ(MeshOf(sign).Positions[2], (GmVec3{ 2 * 0.01f, 3 * 0.01f, 0 }));
    // The triangles name the material "Wood", but nothing in the file binds that symbol to a
    // material, so the fallback name is expected.
    EXPECT_EQ(MeshOf(sign).Materials[0].Name.GetText(), "NoMat");

    const CPlugModelTree& other = *scene->Childs[1];
    // Compares addresses: two nodes that show one geometry have to share a single mesh, not hold
    // equal copies.
    EXPECT_EQ(&MeshOf(other), &MeshOf(sign));
    // The matrix is written row by row with the position in the last column. The point 0 1 2 gives
    // x = 0 + 5, y = -2 + 6 and z = 1 + 7. The position 5 6 7 is expected as written, whereas the
    // translate elements above are scaled by the unit.
    EXPECT_EQ((GmVec3{ 0, 1, 2 }.MultIso4(other.Location)), (GmVec3{ 5, 4, 8 }));
}

TEST(ReaderCollada, PolygonsOfAllKindsBecomeTriangles)
{
    // The third corner, 1 1 0, is a dent, so only the cut between corners 0 and 2 stays inside the
    // polygon. The UV source has three numbers per entry, of which the first two count; its stride
    // has to be respected or later UVs shift. The fifth position is not a number on purpose.
    const std::string concave =
        R"(<source id="p"><float_array count="15">0 0 0  4 0 0  1 1 0  0 4 0  nan 0 0</float_array></source>
        <source id="t"><float_array count="15">0 0 9  1 0 9  1 1 9  0 1 9  0 0 9</float_array>
            <technique_common><accessor stride="3"/></technique_common></source>
        <vertices><input semantic="POSITION" source="#p"/></vertices>)";
    // Each corner is a pair of UV index and vertex index, because VERTEX has offset 1. The counts
    // stand for a quad, a triangle, a polygon of two corners, an empty one and a triangle at the
    // unusable vertex 4. The ">" within the attribute of p must not end the tag early.
    const auto tree = ReadCollada(MakeFile(concave + R"(<polylist count="5">
        <input semantic="VERTEX" source="#v" offset="1"/><input semantic="TEXCOORD" source="#t" offset="0"/>
        <vcount>+4 3 2 0 3</vcount><p note="a > b">0 0 1 1 2 2 3 3   1 0 2 1 3 3   0 0 0 0   0 4 0 1 0 2</p></polylist>)"));
    ASSERT_TRUE(tree);
    const CPlugModelMesh& mesh = MeshOf(*tree->Childs[0]);
    const SPlugModelMeshPolyGroup& triangles = mesh.PolyGroups[0];
    // The quad gives the first two triangles and the second polygon the third. The polygon of two
    // corners, the empty one and the one at vertex 4 give none, but their indices still have to be
    // skipped.
    EXPECT_EQ(triangles.VertexIndices, (std::vector<u32>{ 0, 1, 2, 2, 3, 0, 0, 1, 3 }));
    // Corner 7 is the second corner of the third triangle. Its pair is 2 1, so it takes UV 2,
    // which is 1 1, although its vertex is 1.
    EXPECT_EQ(triangles.UvsByCorner[7], (GmVec2{ 1, 1 }));
    // The unusable position becomes zero instead of being removed, so that the indices of the
    // other vertices stay valid.
    EXPECT_EQ(mesh.Positions[4], GmVec3());
}

TEST(ReaderCollada, PartsOfOneGeometryShareTheirVertices)
{
    // The second part runs through the corners 3 2 1, clockwise as seen from +z, and all three use
    // the only normal.
    const auto tree = ReadCollada(MakeFile(kTriangles + R"(
        <source id="n"><float_array count="3">0 0 -100</float_array></source>
        <triangles count="1">)" + kVertexInput +
                                           R"(<input semantic="NORMAL" source="#n" offset="1"/>
            <p>3 0 2 0 1 0</p></triangles>)"));
    const CPlugModelMesh& mesh = MeshOf(*tree->Childs[0]);
    EXPECT_EQ(mesh.GetVertexCount(), 4u);
    EXPECT_EQ(mesh.PolyMaterialIndices, std::vector<u32>(3));
    // The file gives this triangle no normals, so its corners get the direction in which the triangle looks.
    EXPECT_EQ(mesh.PolyGroups[0].Normals[0], (GmVec3{ 0, 0, 1 }));
    // Corner 8 belongs to the second part. Its normal has the length 100 in the file and must come
    // out with the length 1.
    EXPECT_EQ(mesh.PolyGroups[0].Normals[8], (GmVec3{ 0, 0, -1 }));
}

// Some programs write the normals and UVs of a mesh below <vertices> if each vertex has only one of them.
TEST(ReaderCollada, ReadsNormalsAndUvsOfVertices)
{
    std::string file =
        MakeFile(R"(<source id="n"><float_array count="12">0 0 1  0 0 1  0 0 1  2 0 0</float_array></source>
        <source id="t"><float_array count="8">0 0  1 0  1 1  0 1</float_array></source>)" +
                 kTriangles);
    // The inputs below the vertices have no index of their own: the vertex index also selects the
    // normal and the UV. Corner 5 is the end of the triangle 0 2 3, so it gets entry 3 of both
    // sources, with the normal 2 0 0 shortened to 1 0 0.
    file.insert(file.find("</vertices>"),
                R"(<input semantic="NORMAL" source="#n"/><input semantic="TEXCOORD" source="#t"/>)");
    const auto tree = ReadCollada(file);
    const SPlugModelMeshPolyGroup& triangles = MeshOf(*tree->Childs[0]).PolyGroups[0];
    EXPECT_EQ(triangles.Normals.at(5), (GmVec3{ 1, 0, 0 }));
    EXPECT_EQ(triangles.UvsByCorner.at(5), (GmVec2{ 0, 1 }));
}

TEST(ReaderCollada, ReadsNumbersAndRefusesMalformedOnes)
{
    const std::vector<float> expected{ 1.5f,     -0.000001f, 3, .5f, 5, 1e-3f, 0.12345679f, 1.234567890123456789012e21f,
                                       INFINITY, -INFINITY };
    std::vector<float> numbers(expected.size());
    // Covers spaces, tabs and line breaks between numbers, a leading plus, a missing digit on
    // either side of the point, and more digits than a 64-bit integer holds. 1e39 is too large for
    // a float and becomes infinity, whereas 1e999 below, too large even for a double, is refused.
    std::string_view list = " 1.5\t-0.000001\n+3 .5 5. 1e-3 0.1234567890123456789 1234567890123456789012 1e39 -inf";
    EXPECT_TRUE(TakeNumbers(&list, numbers));
    EXPECT_EQ(numbers, expected);
    for (std::string_view wrong : { "", " ", ".", "-", "1x", "1,5", "1e999", "1e3x" }) {
        float number;
        EXPECT_FALSE(TakeNumbers(&wrong, { &number, 1 })) << wrong;
    }
    u32 indices[2];
    // 4294967295 is the largest u32. The first call has to move the list past the two numbers it
    // took, so that the second meets 4294967296, which must be refused rather than wrap to 0.
    list = "007 4294967295 4294967296";
    EXPECT_TRUE(TakeNumbers(&list, indices));
    EXPECT_EQ(indices[1], 4294967295u);
    EXPECT_FALSE(TakeNumbers(&list, { indices, 1 }));
}

TEST(ReaderCollada, SaysWhyAFileFails)
{
    // This file refers to its scene before the library that defines it. The same reference at the
    // end of the file works, so the order of the elements matters to the reader.
    std::string scene = "<scene><instance_visual_scene url=\"#s\"/></scene>", early = MakeFile(kTriangles);
    early.insert(early.find("<asset>"), scene);
    const auto part = [](const std::string& start, const std::string& rest) {
        return MakeFile(kPositions + start + kVertexInput + rest);
    };
    // Nodes nested this deeply must end in an error, not exhaust the stack.
    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<node>";
    // The messages are compared to the letter, line ends included. Among the last cases, index 4
    // lies just behind the four vertices, "0 1" is one index short, and 2000000000 triangles would
    // need 6000000000 indices, more than 32 bits can count.
    const struct {
        std::string File, Error;
    } cases[] = {
        { "<COLLADA><asset", "Failed to read Element name : Could not read Collada\r\n" },
        { "", "Error document empty. : Could not read Collada\r\n" },
        { deep, "Error parsing Unknown. : Could not read Collada\r\n" },
        { early, "Scene not found #s" },
        { "<?xml version=\"1.0\"?>", "No scene / sceneinstance found" },
        { "<COLLADA/>", "No scene / sceneinstance found" },
        { MakeFile(kTriangles, ""), "No scene / sceneinstance found" },
        { "<COLLADA><scene><instance_visual_scene/></scene></COLLADA>", "url attribute not found" },
        { part("<triangles>", "<p>0 1 2</p></triangles>"), "\"count\" attribute not found" },
        { MakeFile(kPositions + "<triangles count=\"1\"><p>0 1 2</p></triangles>"), "Vertex offset not defined" },
        { part("<polylist count=\"1\">", "<p>0 1 2</p></polylist>"), "No vcount elem for polylist" },
        { part("<polylist count=\"1\">", "<vcount>-3</vcount><p>0 1 2</p></polylist>"), "failed to read vcount" },
        { part("<polylist count=\"1\">", "<vcount>3 3</vcount><p>0 1 2</p></polylist>"),
          "PolyVertexCount != PolyCount" },
        { part("<triangles count=\"1\">", "<p>0 1 4</p></triangles>"), "Faile to read p" },
        { part("<triangles count=\"1\">", "<p>0 1</p></triangles>"), "Faile to read p" },
        { part("<triangles count=\"2000000000\">", "<p>0 1 2</p></triangles>"), "Faile to read p" },
    };
    for (const auto& [file, expected] : cases) {
        std::string error;
        EXPECT_FALSE(ReadCollada(file, &error));
        EXPECT_EQ(error, expected);
    }
}

TEST(ReaderCollada, WarnsOfUnsuitableExports)
{
    const CLogCapture log;
    CFastStringInt error;
    // The only node shows a mesh through a controller, so no model is left, but the warnings must
    // come nevertheless.
    std::string file = MakeFile(kTriangles, "<node><instance_controller/></node>");
    file.insert(file.find("</asset>"), "<up_axis>Z_UP</up_axis>");
    file.insert(file.find("<input semantic=\"VERTEX\""), "<input semantic=\"COLOR\" offset=\"0\"/>");
    EXPECT_FALSE(ReadColladaModel(file, &error));
    EXPECT_NE(log.Text.find("Meshes that are moved by skeletons are left out"), std::string::npos);
    EXPECT_NE(log.Text.find("It lies on its side"), std::string::npos);
    EXPECT_NE(log.Text.find("vertex colours are left out"), std::string::npos);

    // Blender says of every file that z is up, so this is no reason for a warning.
    file = MakeFile(kTriangles, kNode);
    file.insert(file.find("</asset>"), "<contributor><authoring_tool>Blender 3.4.1</authoring_tool></contributor>"
                                       "<up_axis>Z_UP</up_axis>");
    const CLogCapture ofBlender;
    EXPECT_TRUE(ReadColladaModel(file, &error));
    EXPECT_EQ(ofBlender.Text, "");

    // Several rotations are no reason for a warning at cameras and lights, because these are left out.
    const std::string turns = "<rotate>0 0 1 90</rotate><rotate>0 1 0 90</rotate>";
    // The node from kNode gives each of these files a mesh, so that reading succeeds and only the
    // log differs. The camera must leave it empty; a node without content and one with a geometry
    // must not.
    for (const std::string& shown : { "<instance_camera/>", "", R"(<instance_geometry url="#g"/>)" }) {
        const CLogCapture notes;
        EXPECT_TRUE(ReadColladaModel(MakeFile(kTriangles, kNode + "<node>" + turns + shown + "</node>"), &error));
        EXPECT_EQ(notes.Text.empty(), shown == "<instance_camera/>") << notes.Text;
    }

    file = MakeFile(kTriangles, R"(<node id="Door"><instance_geometry url="#g"/></node>)");
    // The 8 is the length of the closing asset tag, so the library lands right behind it. The
    // channel sits in a nested animation and names its target by the id of the node, "Door".
    file.insert(file.find("</asset>") + 8,
                R"(<library_animations><animation><animation><channel target="Door/transform"/>
                                              </animation></animation></library_animations>)");
    const CLogCapture notes;
    EXPECT_TRUE(ReadColladaModel(file, &error));
    EXPECT_NE(notes.Text.find("set the frame that it shall show"), std::string::npos);
}

TEST(ReaderCollada, HugeInputOffsetsTakeLittleMemory)
{
    const std::string input = R"(<input semantic="VERTEX" source="#v" offset="2147483647"/>)";
    // Both parts announce far more numbers than they contain. With this offset a corner takes
    // 2147483648 numbers. The three counts add up to 8589934592 corners, which is 0 in 32 bits,
    // and their product with the numbers per corner is 2 to the power of 64, which is 0 in 64
    // bits, so a size computed carelessly would look harmless.
    const std::string parts[] = {
        R"(<triangles count="2">)" + input + "</triangles>",
        R"(<polylist count="3">)" + input + "<vcount>4294967295 4294967295 2</vcount><p>0 1 2</p></polylist>",
    };
    for (const std::string& part : parts) {
        const CAllocations allocations;
        ReadCollada(MakeFile(kPositions + part));
        // The limit of 1 MiB also covers the text that MakeFile builds. Whether a model comes out
        // does not matter here.
        EXPECT_LT(allocations.GetRequestedBytes(), 1u << 20);
    }
}

// The text behind a list may change while it is read, if another program writes the file. Digits there may get into the
// last number, but reading must still end with the list.
TEST(ReaderCollada, ReadsNoMoreNumbersThanTheListHolds)
{
    const std::vector<char> text{ '1', ' ', '2', '3', '\0', '\0' };
    // The list ends between the digits 2 and 3, so it holds two numbers, and asking for three must
    // fail.
    std::string_view list(text.data(), 3);
    std::array<u32, 3> numbers;
    EXPECT_FALSE(TakeNumbers(&list, numbers));
    // Uses the same list again, so the failed call must not have moved it. The second number may
    // be 2 or 23, which is why its value is not checked.
    EXPECT_TRUE(TakeNumbers(&list, std::span(numbers).first(2)) && list.empty());
}
