/*
 * Checks the FBX reader on small scenes. Most tests describe nodes and meshes as records, write
 * them to bytes in memory, read these back and compare the tree with values worked out by hand.
 * Read() takes the way that gives only a tree of meshes, Import() the one that also gives a
 * skeleton and a skin. GetMesh() and GetArea() fetch what is compared, while MakeElement() and
 * MakeLayer() add texture coordinates or materials to a mesh. Only the first test runs the whole
 * importer program, on a file in its folder.
 */
#include "importer/readers/reader_fbx.h"

#include "core/log.h"
#include "plug/anim/skel.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "tests/nearly.h"
#include "tests/program.h"
#include "tests/write_fbx.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

// Reads a file from memory and, if `error` is given, hands on the reader's message as UTF-8. No
// file "a.fbx" is opened: the name only turns up in messages, which SaysWhyAFileFails compares
// word for word.
CMwNodRef<CPlugModelTree> Read(const std::string& file, CFastString* error = nullptr)
{
    CFastStringInt text;
    const CMwNodRef<CPlugModelTree> tree = ReadFbxModel(file, u"a.fbx", &text);
    if (error) *error = ToUtf8(text);
    return tree;
}
// Versions below 7000 are written as text and the others as binary, so a test that loops over 6100
// and 7400 covers both notations as well as both layouts of the records.
CMwNodRef<CPlugModelTree> Read(const std::vector<SFbxTestNode>& nodes, u32 version = 7400)
{
    return Read(WriteFbx(MakeFbxScene(nodes, version), { version, version < 7000 }));
}

// Returns the first mesh of the node's finest entry in the lists, with its place. Each at() throws
// if the node has no mesh, so that a test fails there instead of reading beyond a list.
const SPlugPlaced<CPlugModelMesh> GetMesh(const CPlugModelTree& node)
{
    const auto& [lodMesh, location] = node.LodMeshes.at(0);
    return { lodMesh->Levels.at(0).Meshes.at(0).Nod, location };
}

// Adds up half the length of the cross product of two edges. It looks at the first three corners
// of each polygon, so it needs a mesh of triangles, which is what the reader makes of larger
// polygons. Lengths have no sign, so a triangle that is turned over or lies outside the shape adds
// to the sum instead of cancelling out.
double GetArea(const CPlugModelMesh& mesh)
{
    double area = 0;
    for (u32 i = 0; i < mesh.GetPolyCount(); ++i) {
        const auto poly = mesh.GetPoly(i);
        const auto corner = [&](u32 k) { return mesh.Positions[poly.Lists.VertexIndices[poly.First + k]]; };
        area += Length(Cross(corner(1) - corner(0), corner(2) - corner(0))) / 2;
    }
    return area;
}

// Wraps lists of values as a layer element with the index 0. The mapping tells what the values
// belong to (corners, vertices, polygons or the whole mesh), the reference whether a list of
// indices lies in between.
SFbxTestRecord MakeElement(const std::string& type, const std::string& mapping, const std::string& reference,
                           std::vector<SFbxTestRecord> lists)
{
    lists.push_back({ "MappingInformationType", { mapping } });
    lists.push_back({ "ReferenceInformationType", { reference } });
    return { type, { s64(0) }, std::move(lists) };
}
// Names element types as parts of one layer. The index 0 has to be the one that MakeElement()
// gives, because type and index together lead from the layer to the element.
SFbxTestRecord MakeLayer(const std::vector<std::string>& types)
{
    SFbxTestRecord layer{ "Layer", { s64(0) } };
    for (const std::string& type : types)
        layer.Records.push_back({ "LayerElement", {}, { { "Type", { type } }, { "TypedIndex", { s64(0) } } } });
    return layer;
}

} // namespace

// Converts the same cube from seven formats and expects the same bytes each time, so neither the
// version nor the notation of a file may show in its solid.
TEST(ReaderFbx, TextAndBinaryVersionsGiveTheSameSolid)
{
    CImporterProgram program;
    const SFbxTestFormat formats[] = {
        { 6100, true }, { 7400, true }, { 7400 }, { 7500 }, { 6100 }, { 7400, false, true }, { 7700, false, true, true }
    };
    std::string first;
    for (const SFbxTestFormat& format : formats) {
        SCOPED_TRACE(std::to_string(format.Version) + (format.IsText ? " text" : " binary"));
        const std::vector<SFbxTestNode> nodes{ { .Name = "Cube", .Mesh = MakeFbxCubeMesh(), .Materials = { "Wood" } } };
        program.Folder.Write("Cube.fbx", WriteFbx(MakeFbxScene(nodes, format.Version), format));
        ASSERT_EQ(program.Run({ "Solid", "Cube.fbx" }), 0) << program.Output;
        const std::string solid = program.Folder.Read("Cube.solid.kvz");
        // The first solid becomes the measure for the others, so the comparison begins to count
        // with the second format.
        if (first.empty()) first = solid;
        EXPECT_EQ(solid, first);
    }
}

TEST(ReaderFbx, PlacesMeshesByAllPartsOfTheTransform)
{
    const std::vector<SFbxTestNode> nodes{
        { .Name = "Arm",
          .Mesh = MakeFbxCubeMesh(),
          .Properties = { { "Lcl Translation", { 10, 0, 0 } },
                          { "RotationActive", { 1 } },
                          { "PreRotation", { 0, 0, 90 } },
                          { "RotationPivot", { 1, 0, 0 } },
                          { "GeometricTranslation", { 0, 0, 5 } } } },
        { .Name = "Hand", .Mesh = MakeFbxCubeMesh(), .Parents = { "Arm" } },
    };
    for (const u32 version : { 6100, 7400 }) {
        const CMwNodRef<CPlugModelTree> root = Read(nodes, version);
        ASSERT_TRUE(root);
        const CPlugModelTree& arm = *root->Childs[0];
        // The arm is turned about the point (1, 0, 0), so this point itself is only moved: by 10 along x with the node,
        // and by 5 along z, because the mesh lies beside the node.
        EXPECT_NEARLY(GmVec3({ 1, 0, 0 }).MultIso4(GetMesh(arm).Location), (GmVec3{ 11, 0, 5 }));
        // The point (2, 0, 0) lies 1 beyond the pivot along x. The turn by 90 degrees makes this 1
        // along y, which gives (1, 1, 0), and the moves by 10 and 5 lead to (11, 1, 5).
        EXPECT_NEARLY(GmVec3({ 2, 0, 0 }).MultIso4(GetMesh(arm).Location), (GmVec3{ 11, 1, 5 }));
        // The hand has no transform of its own. It follows the arm's turn and its move by 10, but
        // not the 5 along z: a geometric translation places the mesh of its own node and is not
        // passed on to children.
        EXPECT_NEARLY(GmVec3({ 1, 0, 0 }).MultIso4(GetMesh(*arm.Childs[0]).Location), (GmVec3{ 11, 0, 0 }));
    }
}

// The parent is stretched along x, the child turned by 90 degrees about z and scaled by 3.
TEST(ReaderFbx, InheritsScalesInThreeWays)
{
    // InheritType tells how the rotations R and scales S of parent and child combine: 0 is
    // R(parent) R(child) S(parent) S(child), 1 is R(parent) S(parent) R(child) S(child), and 2
    // leaves out S(parent). For type 1, the child's y axis is first scaled to 3 and turned to (-3,
    // 0, 0), and then stretched by the parent to (-6, 0, 0).
    const struct {
        double Type;
        GmVec3 AxisX, AxisY;
    } cases[] = {
        { 0, { 0, 6, 0 }, { -3, 0, 0 } }, // the child is stretched along its own x axis
        { 1, { 0, 3, 0 }, { -6, 0, 0 } },
        { 2, { 0, 3, 0 }, { -3, 0, 0 } },
    };
    for (const auto& [type, axisX, axisY] : cases) {
        const CMwNodRef<CPlugModelTree> root = Read({
            { .Name = "Parent", .Properties = { { "Lcl Scaling", { 2, 1, 1 } } } },
            { .Name = "Child",
              .Mesh = MakeFbxCubeMesh(),
              .Properties = { { "InheritType", { type } },
                              { "Lcl Translation", { 1, 0, 0 } },
                              { "Lcl Rotation", { 0, 0, 90 } },
                              { "Lcl Scaling", { 3, 3, 3 } } },
              .Parents = { "Parent" } },
        });
        const GmIso4 place = GetMesh(*root->Childs[0]->Childs[0]).Location;
        EXPECT_NEARLY(place.GetAxisX(), axisX) << type;
        EXPECT_NEARLY(place.GetAxisY(), axisY) << type;
        // The parent's stretch doubles the child's translation of 1 for each of the three types,
        // as the type matters only for the axes.
        EXPECT_NEARLY(place.Transl, (GmVec3{ 2, 0, 0 }));
    }
}

TEST(ReaderFbx, IgnoresNanInTransforms)
{
    const CMwNodRef<CPlugModelTree> root =
        Read({ { .Name = "A",
                 .Mesh = MakeFbxCubeMesh(),
                 .Properties = { { "InheritType", { NAN } }, { "Lcl Scaling", { NAN, 1, 1 } } } } });
    // An exact identity shows that each NaN gave way to a harmless value. A single one left in the
    // matrix would spread to the points that it moves, and would also make this comparison fail.
    EXPECT_EQ(GetMesh(*root->Childs[0]).Location, GmIso4());
}

TEST(ReaderFbx, NodesShareAMeshWithTheirOwnMaterials)
{
    // The mesh says that all its polygons use material 1, but this is a place in the list of the
    // node, not of the mesh. For A it leads to "Stone", and for B, which borrows A's mesh, to
    // "__Wood__2". Materials looked up once for each mesh would be wrong for one of the two.
    std::vector<SFbxTestRecord> cube = MakeFbxCubeMesh();
    cube.push_back(
        MakeElement("LayerElementMaterial", "AllSame", "IndexToDirect", { { "Materials", { std::vector{ 1 } } } }));
    cube.push_back(MakeLayer({ "LayerElementMaterial" }));
    const CMwNodRef<CPlugModelTree> root =
        Read({ { .Name = "A", .Mesh = cube, .Materials = { "Wood__2", "Stone" } },
               { .Name = "B", .Materials = { "Stone", "__Wood__2" }, .Parents = { "Scene", "A" }, .MeshOf = "A" } });
    ASSERT_EQ(root->Childs.size(), 2u);
    const CPlugModelMesh &a = *GetMesh(*root->Childs[0]).Nod, &b = *GetMesh(*root->Childs[1]).Nod;
    const auto getMaterial = [](const CPlugModelMesh& mesh) {
        return mesh.Materials.at(mesh.PolyMaterialIndices.at(0)).Name.GetText();
    };
    EXPECT_EQ(getMaterial(a), "Stone");
    EXPECT_EQ(getMaterial(b), "__Wood__2");
    EXPECT_EQ(root->Childs[0]->Childs.size(), 1u); // a node with several parents appears below each of them
}

TEST(ReaderFbx, ReadsUvsInDifferentMappingModes)
{
    using CDoubles = std::vector<double>;
    using CInts = std::vector<s32>;
    const CDoubles corners{ 0, 0, 0, 4, 0, 0, 4, 4, 0, 0, 4, 0 };
    // The corner at (4, 4, 0) is vertex 2, and corner 4 if corners are counted through all
    // polygons, because the edge takes 0 and 1. So "Direct" by corner takes the fifth pair, (1,
    // 1), and the index list takes its fifth entry, 1, which is the pair (7, 8). The index 9 lies
    // beyond the two pairs and gives (0, 0). By polygon, the square is number 1 and gets (4, 2).
    const struct {
        const char *Mapping, *Reference;
        CDoubles Values;
        CInts Indices;
        GmVec2 Third; // the texture coordinates of the corner at (4, 4, 0)
    } cases[] = {
        { "ByPolygonVertex", "Direct", { 9, 9, 9, 9, 0, 0, 1, 0, 1, 1, 0, 1 }, {}, { 1, 1 } },
        { "ByPolygonVertex", "IndexToDirect", { 5, 6, 7, 8 }, { 0, 0, 0, 0, 1, 0 }, { 7, 8 } },
        { "ByPolygonVertex", "IndexToDirect", { 5, 6, 7, 8 }, { 0, 0, 0, 0, 9, 0 }, { 0, 0 } },
        { "ByVertice", "Direct", { 0, 0, 1, 0, 2, 3, 0, 1 }, {}, { 2, 3 } },
        { "ByPolygon", "Direct", { 9, 9, 4, 2 }, {}, { 4, 2 } },
        { "AllSame", "Direct", { 3, 1 }, {}, { 3, 1 } },
    };
    for (const auto& [mapping, reference, values, indices, third] : cases) {
        SCOPED_TRACE(std::string(mapping) + ' ' + reference);
        // The first polygon is only an edge. It is not shown, but lists by polygon, or by corner of a polygon, hold
        // texture coordinates for it, too.
        const std::vector<SFbxTestRecord> mesh = MakeFbxMesh(
            corners, { { 0, 1 }, { 0, 1, 2, 3 } },
            { MakeElement("LayerElementUV", mapping, reference, { { "UV", { values } }, { "UVIndex", { indices } } }),
              MakeLayer({ "LayerElementUV" }) });
        for (const u32 version : { 6100, 7400 }) {
            const CMwNodRef<CPlugModelTree> root = Read({ { .Name = "A", .Mesh = mesh } }, version);
            const CPlugModelMesh& read = *GetMesh(*root->Childs[0]).Nod;
            // The edge is gone, and the square is cut into two triangles.
            ASSERT_EQ(read.GetPolyCount(), 2u);
            const auto poly = read.GetPoly(0);
            // The corner is looked up by its position, so the test does not depend on the order of
            // the corners within the triangle.
            const auto at = std::ranges::find(read.Positions, GmVec3{ 4, 4, 0 }) - read.Positions.begin();
            bool isFound = false;
            for (u32 i = poly.First; i < poly.End; ++i)
                if (poly.Lists.VertexIndices[i] == at) {
                    isFound = true;
                    EXPECT_EQ(poly.Lists.UvsByCorner[i], third);
                }
            // Without this check, the test would also pass if the first triangle did not touch the
            // corner and nothing had been compared.
            EXPECT_TRUE(isFound);
        }
    }
}

// No vertex is joined or dropped, because the meshes for two states of a part are matched vertex by vertex.
TEST(ReaderFbx, KeepsTheVerticesOfTheFile)
{
    // Vertices 1 and 4 lie at the same point, as do 2 and 5, and no polygon uses vertex 3. Joining
    // equal vertices would leave five of the seven, and dropping the unused one four.
    const std::vector<double> corners{ 5, 0, 0, 0, 0, 0, 0, 1, 0, 9, 9, 9, 0, 0, 0, 0, 1, 0, -5, 0, 0 };
    const CMwNodRef<CPlugModelTree> root =
        Read({ { .Name = "A", .Mesh = MakeFbxMesh(corners, { { 0, 1, 2 }, { 4, 5, 6 } }) } });
    const std::vector<GmVec3>& positions = GetMesh(*root->Childs[0]).Nod->Positions;
    ASSERT_EQ(positions.size(), 7u);
    for (u32 i = 0; i < 7; ++i) EXPECT_EQ(positions[i].x, corners[3 * i]);
}

TEST(ReaderFbx, ReadsTextFilesWithCommentsAndByteOrderMark)
{
    std::string text = WriteFbx(MakeFbxScene({ { .Name = "A", .Mesh = MakeFbxCubeMesh() } }, 7400), { 7400, true });
    const size_t list = text.find("a: ");
    ASSERT_NE(list, text.npos);
    // The later place is changed first, so that `list` still points to the start of "a: " for the
    // second insertion. The braces, the colon and the comma would upset a reader that does not
    // skip a comment up to the end of its line.
    text.insert(list + 3, "; corners: { 1, 2 }\n");
    text.insert(list, "; the list\n");
    const CMwNodRef<CPlugModelTree> root = Read("\xEF\xBB\xBF" + text);
    ASSERT_TRUE(root);
    // A cube with sides of 2 has a surface of 6 * 4 = 24. A number lost from the list, or one
    // taken from the comment, would shift the corners and change this.
    EXPECT_NEAR(GetArea(*GetMesh(*root->Childs[0]).Nod), 24, 1e-5);
}

TEST(ReaderFbx, ConcavePolygonsKeepTheirArea)
{
    const CMwNodRef<CPlugModelTree> root =
        Read({ { .Name = "L",
                 .Mesh = MakeFbxMesh({ 0, 0, 0, 3, 0, 0, 3, 1, 0, 1, 1, 0, 1, 3, 0, 0, 3, 0 },
                                     { { 4, 5, 0, 1, 2, 3 } }) } });
    // The L covers 3 * 1 + 1 * 2 = 5. The polygon begins at the corner (1, 3), from where a plain
    // fan would give triangles of 1.5, 4.5, 1 and 2, which is 9 in all, because some of them reach
    // outside the shape.
    EXPECT_NEAR(GetArea(*GetMesh(*root->Childs[0]).Nod), 5, 1e-5);
}

// Files before version 6 have no list of connections: each model names its children.
TEST(ReaderFbx, ReadsFilesWithoutConnections)
{
    const CMwNodRef<CPlugModelTree> root = Read(R"(
Model: "Model::Body" {
    Children: "Model::Wheel"
}
Model: "Model::Wheel" {
    Channel: "Transform" {
        Channel: "T" {
            Channel: "X" { Default: 7 }
        }
    }
    Vertices: ; the first value comes late
        0,0,0, 1,0,0
        ,1,1,0, 0,1,0 ; the last
    PolygonVertexIndex: 0,1,2,-4
    MaterialAssignation: "AllSame"
    Materials: 0
    GeometryUVInfo: {
        MappingInformationType: "ByPolygon"
        TextureUVVerticeIndex: 0,0,1,0
        TextureUV: 0,0,0.5,1
    }
    Material: "Material::Rubber" {
    }
})");
    ASSERT_TRUE(root);
    // Both models stand side by side in the file. Only the line "Children" puts the wheel below
    // the body.
    const CPlugModelTree& wheel = *root->Childs.at(0)->Childs.at(0);
    EXPECT_EQ(wheel.Id.GetText(), "Wheel");
    EXPECT_EQ(GetMesh(wheel).Location.Transl, (GmVec3{ 7, 0, 0 }));
    const CPlugModelMesh& mesh = *GetMesh(wheel).Nod;
    // A negative index ends a polygon and stands for its bitwise complement, so -4 is corner 3.
    // This makes one square, which is cut into two triangles.
    EXPECT_EQ(mesh.GetPolyCount(), 2u);
    EXPECT_EQ(mesh.Materials.at(0).Name.GetText(), "Rubber");
    // The mapping is called "ByPolygon", yet the four indices 0, 0, 1, 0 are taken corner by
    // corner. The third corner gets the pair 1, which is (0.5, 1), and it is counted twice because
    // both triangles touch it.
    EXPECT_EQ(std::ranges::count(mesh.PolyGroups[0].UvsByCorner, GmVec2{ 0.5f, 1 }), 2);
}

TEST(ReaderFbx, SaysWhyAFileFails)
{
    const std::string whole = WriteFbx(MakeFbxScene({ { .Name = "A", .Mesh = MakeFbxCubeMesh() } }, 7400), {});
    // This opens 100000 lists and closes none. A reader that calls itself for each level needs a
    // limit, or it runs out of stack.
    std::string endless = "; FBX\n";
    for (u32 i = 0; i < 100000; ++i) endless += "A: {";
    // "Unable to initialize" is for bytes that are not taken for an FBX file at all, "Unable to
    // import" for a file that is recognized and then turns out to be broken. The first 200 bytes
    // of the whole file still have its header, so they belong to the second kind.
    const std::pair<std::string, std::string> cases[] = {
        { "no scene", "Unable to initialize import for a.fbx" },
        { "", "Unable to initialize import for a.fbx" },
        { WriteFbx(MakeFbxScene({}, 7400), {}), "" }, // a valid file without a mesh gives no error message
        { whole.substr(0, 200), "Unable to import file a.fbx .Error reported:A record reaches beyond its list" },
        { endless, "Unable to import file a.fbx .Error reported:Too many levels" },
        { "; FBX\nObjects: { Model: \"a", "Unable to import file a.fbx .Error reported:A text has no end" },
    };
    for (const auto& [file, message] : cases) {
        CFastString error;
        EXPECT_FALSE(Read(file, &error));
        EXPECT_EQ(error, message);
    }
    // no part of a file may keep the reader busy for ever
    for (size_t size = 0; size < whole.size(); ++size) Read(whole.substr(0, size));
}

TEST(ReaderFbx, WarnsOfWrongUnitsAxesAndDistortedNodes)
{
    const CLogCapture log;
    const std::vector<SFbxTestNode> cube{ { .Name = "A", .Mesh = MakeFbxCubeMesh() } };
    // An UpAxis of 2 is z, and 1 is y. The four files give, in this order, both warnings, only the
    // one for the unit, only the one for the side, and none.
    for (const double unit : { 0.1, 100. })
        for (const double up : { 2., 1. })
            Read(WriteFbx(MakeFbxScene(cube, 7400, {}, { { "UnitScaleFactor", { unit } }, { "UpAxis", { up } } }), {}));
    // In the tests of the solid command, a file with the unit 1 is reported as 100 times too
    // large. This one, of version 6100 and with Blender as its creator, has to stay without a
    // warning: the expected text below has nothing for it.
    std::vector<SFbxTestRecord> inMetres = MakeFbxScene(cube, 6100, {}, { { "UnitScaleFactor", { 1 } } });
    inMetres.push_back({ "Creator", { "Blender version 2.79 (sub 0)" } });
    Read(WriteFbx(inMetres, { 6100 }));
    const std::string
        unit = "Everything is 1000 times too large, because its unit is 0.1 cm: export in metres. In Blender's "
               "export, \"Apply "
               "Scalings\" has to be \"FBX Units Scale\", \"Apply Unit\" off, and \"Scale\" the \"Unit Scale\" of the "
               "scene, which is mostly 1.\n",
        side = "It lies on its side: export with y up.\n";
    EXPECT_EQ(log.Text, unit + side + unit + side);

    // With InheritType 1, the door's stretch acts after the knob's turn by 45 degrees. A height of
    // 3 takes the knob's axes from (1, 1) and (-1, 1) to (1, 3) and (-1, 3), which are no longer
    // at right angles. A height of 1 changes nothing, so there must be no warning.
    for (const double height : { 1., 3. }) {
        const CLogCapture notes;
        Read(WriteFbx(MakeFbxScene({ { .Name = "Door", .Properties = { { "Lcl Scaling", { 1, height, 1 } } } },
                                     { .Name = "Knob",
                                       .Mesh = MakeFbxCubeMesh(),
                                       .Properties = { { "Lcl Rotation", { 0, 0, 45 } }, { "InheritType", { 1 } } },
                                       .Parents = { "Door" } } },
                                   7400),
                      {}));
        EXPECT_EQ(notes.Text.find("\"Knob\" is distorted") != std::string::npos, height == 3);
    }
}

// Returns hips with a leg, the end of the leg's last bone ("LeftLeg_End"), a socket ("#Gun"), and a triangle with a
// skin. In the files of Import(), lengths are in inches.
static std::vector<SFbxTestNode> MakeSkinnedLeg()
{
    const FFbxTestProperties down{ { "Lcl Translation", { 0, -10, 0 } } };
    // Vertex 0 has four weights, which add up to 0.95, vertex 1 has a single weight of 2, and
    // vertex 2 has none. The skin of "Hips" also names the vertices 7 and -1, which the triangle
    // does not have.
    return { { .Name = "Hips" },
             { .Name = "LeftUpLeg", .Properties = down, .Parents = { "Hips" } },
             { .Name = "LeftLeg", .Properties = down, .Parents = { "LeftUpLeg" } },
             { .Name = "LeftLeg_End", .Parents = { "LeftLeg" } },
             { .Name = "#Gun", .Properties = down, .Parents = { "Hips" } },
             { .Name = "Body",
               .Mesh = MakeFbxMesh({ 0, 0, 0, 100, 0, 0, 0, 100, 0 }, { { 0, 1, 2 } }),
               .Skin = { { "Hips", { 0, 7, -1 }, { 0.1, 1, 1 } },
                         { "LeftUpLeg", { 0, 1 }, { 0.5, 2 } },
                         { "LeftLeg", { 0 }, { 0.3 } },
                         { "#Gun", { 0 }, { 0.05 } } } } };
}

// A unit of 2.54 cm makes a length of 10 into 0.254 m if the parameters ask for metres by a
// negative scale. With the default scale of 1, the numbers of the file stay as they are.
static CMwNodRef<CPlugModel> Import(const std::vector<SFbxTestNode>& nodes, const SFbxImportParams& params,
                                    CFastStringInt* error, u32 version = 7400)
{
    return ImportFbxModel(WriteFbx(MakeFbxScene(nodes, version, {}, { { "UnitScaleFactor", { 2.54 } } }), { version }),
                          u"a.fbx", params, error);
}

TEST(ReaderFbx, BindsASkinToTheStandardSkeleton)
{
    for (const u32 version : { 6100, 7400 }) {
        CFastStringInt error;
        const CMwNodRef<CPlugModel> model =
            Import(MakeSkinnedLeg(), { 3, 2, SFbxImportParams::FromHips, nullptr, -1 }, &error, version);
        ASSERT_TRUE(model) << ToUtf8(error);
        const CPlugSkel& skel = static_cast<const CPlugSkel&>(*model->LinkedNod);
        // "LeftUpLeg" and "LeftLeg" get the names of the standard skeleton. "LeftLeg_End" only
        // marks the end of a bone and becomes no joint, and "#Gun" becomes a socket without its
        // mark.
        EXPECT_EQ(skel.JointNames, (std::vector{ CMwId("Hips"), CMwId("LeftThigh"), CMwId("LeftCalf") }));
        // Two steps of 10 inches down from the hips are 20 * 0.0254 = 0.508 m.
        EXPECT_NEARLY(skel.RefGlobalJoints[2].Transl, (GmVec3{ 0, -0.508f, 0 }));
        EXPECT_EQ(skel.Sockets.at(0).Name, CMwId("Gun"));
        EXPECT_NEARLY(skel.Sockets[0].Loc.Transl, (GmVec3{ 0, -0.254f, 0 }));

        const CPlugModelMesh& mesh = *GetMesh(*model->ModelTree->Childs.at(0)).Nod;
        EXPECT_NEARLY(mesh.Positions[1], (GmVec3{ 2.54f, 0, 0 }));
        EXPECT_EQ(mesh.InfluenceIds[1], CMwId("LeftThigh"));
        // Each vertex has three places, filled by falling weight. Vertex 0 keeps 0.5, 0.3 and 0.1
        // and loses the smallest, 0.05, so its weights are divided by 0.9. The single weight 2 of
        // vertex 1 becomes 1. Vertex 2 has the index 0 and stored weights of 0, so the weight left
        // out, 1, binds it to the first influence.
        EXPECT_EQ(mesh.InfluenceIndices, (std::vector<u32>{ 1, 2, 0, 1, 0, 0, 0, 0, 0 }));
        // the mesh leaves out the last weight of each vertex, because the weights of a vertex add up to 1
        const float weights[] = { 0.5f / 0.9f, 0.3f / 0.9f, 1, 0, 0, 0 };
        for (u32 i = 0; i < 6; ++i) EXPECT_NEAR(mesh.InfluenceWeights.at(i), weights[i], 1e-6);
    }
}

TEST(ReaderFbx, ImportsJointsByTheirNamePrefix)
{
    CFastStringInt error;
    const CMwNodRef<CPlugModel> model = Import(MakeSkinnedLeg(), { .JointNamePrefix = "LeftLeg" }, &error);
    const CPlugSkel& skel = static_cast<const CPlugSkel&>(*model->LinkedNod);
    EXPECT_EQ(skel.GetRootCount(), 2u);
    // The joint keeps its place although the prefix leaves out its parents: both steps of 10 are
    // in the 20. The unit is that of the file, because the scale is the default.
    EXPECT_NEARLY(skel.LocalJoints[1].Trans, (GmVec3{ 0, -20, 0 }));
    // The mesh has a skin in the file, but the default of 0 influences leaves it out.
    EXPECT_EQ(GetMesh(*model->ModelTree->Childs.at(0)).Nod->VertexInfluenceCount, 0u);
}

TEST(ReaderFbx, RefusesSkinsAndRigsThatItCannotPlay)
{
    const struct {
        // Changes a sound rig in one way: another type of skinning, a single node that is not
        // called "Hips", or a leg whose lower part hangs directly from the hips while the upper
        // part lies beside them.
        void (*Change)(std::vector<SFbxTestNode>&);
        const char* Error;
    } cases[] = {
        { [](auto& nodes) { nodes.back().SkinningType = "DualQuaternion"; }, "Unsupported Skinning type" },
        { [](auto& nodes) { nodes.resize(1), nodes[0].Name = "Root"; }, "Skel Root not found : \"Hips\"\r\n" },
        { [](auto& nodes) { nodes[1].Parents = { "Scene" }, nodes[2].Parents = { "Hips" }; },
          "Error : humano joint \"LeftCalf\" has unavaible ancestor \"LeftThigh\".\r\n" },
    };
    for (const auto& [change, expected] : cases) {
        std::vector<SFbxTestNode> nodes = MakeSkinnedLeg();
        change(nodes);
        CFastStringInt error;
        EXPECT_FALSE(Import(nodes, { 3, 2, SFbxImportParams::FromHips }, &error));
        EXPECT_EQ(ToUtf8(error), expected);
    }
}
