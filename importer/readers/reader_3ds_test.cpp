#include "importer/readers/reader_3ds.h"

#include "tests/meshes.h"
#include "tests/write_3ds.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

using Nodes = std::vector<S3dsTestNode>;

S3dsTestNode NodeOf(const char* name, u16 id = 0, u16 parent = 0xFFFF)
{
    S3dsTestNode node;
    node.Name = name;
    node.Id = id;
    node.Parent = parent;
    return node;
}

const S3dsTestMesh kBox = Make3dsBox("Box", { 0, 0, 0 }, { 1, 2, 3 });

float GetVolume(const CPlugModelMesh& mesh)
{
    float volume = 0;
    const std::vector<u32>& corners = mesh.PolyGroups[0].VertexIndices;
    for (u32 i = 0; i < corners.size(); i += 3)
        volume +=
            Dot(mesh.Positions[corners[i]], Cross(mesh.Positions[corners[i + 1]], mesh.Positions[corners[i + 2]]));
    return volume;
}

// Returns nodes that hang below one another. Either the parents or the children come first in the file.
Nodes MakeChain(u32 count, bool isParentFirst)
{
    Nodes nodes;
    for (u32 i = 0; i < count; ++i) nodes.push_back(NodeOf("x", u16(i), u16(isParentFirst ? i - 1 : i + 1)));
    return nodes;
}

} // namespace

TEST(Reader3ds, ShowsEachMeshWhereANodePlacesIt)
{
    const auto root = Read3dsModel(Write3ds({ kBox }, { NodeOf("$$$DUMMY", 5), NodeOf("Box", 6, 5) }), true);
    ASSERT_TRUE(root);
    EXPECT_EQ(root->GetIdName(), "CorvaneDummy");
    ASSERT_EQ(root->Childs.size(), 1u);
    const CPlugModelTree& box = *root->Childs[0]->Childs[0];
    EXPECT_EQ(box.GetIdName(), "Box");
    const CPlugModelMesh& mesh = MeshOf(box);
    EXPECT_EQ(mesh.Positions[7], (GmVec3{ 1, 3, -2 }));
    EXPECT_EQ(mesh.GetPolyCount(), 12u);
    EXPECT_EQ(mesh.PolySmoothingGroups, std::vector<u32>(12, 1));
    EXPECT_EQ(mesh.Materials.size(), 1u);
    EXPECT_FALSE(mesh.Materials[0].Name.IsAssigned());

    EXPECT_TRUE(Read3dsModel(Write3ds({ kBox }, {}), true)->Childs.empty());
    EXPECT_TRUE(Read3dsModel(Write3ds({ kBox }, { NodeOf("Sphere") }), true)->Childs[0]->LodMeshes.empty());
}

TEST(Reader3ds, ReadsTextureCoordinatesAndMaterials)
{
    S3dsTestMesh box = kBox;
    for (const GmVec3& vertex : box.Vertices) box.Uvs.push_back({ vertex.x, vertex.y });
    box.Materials = { { "Paint", { 0, 1, 99 } }, { "Glass", { 1, 2 } } };
    const std::vector<u8> file = Write3ds({ box }, { NodeOf("Box") });
    const auto root = Read3dsModel(file, true);
    const CPlugModelMesh& mesh = MeshOf(*root->Childs[0]);
    EXPECT_EQ(mesh.Materials[1].Name.GetText(), "Glass");
    EXPECT_EQ(mesh.PolyMaterialIndices, (std::vector<u32>{ 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0 }));
    EXPECT_EQ(mesh.PolyGroups[0].VertexIndices[1], 2u);
    EXPECT_EQ(mesh.PolyGroups[0].UvsByCorner[1], (GmVec2{ 0, 2 }));

    const auto plain = Read3dsModel(file, false);
    EXPECT_TRUE(MeshOf(*plain->Childs[0]).Materials.empty());
}

// The keys of a node decide where the corner (1, 2, 3) of its box comes to stand in the scene.
TEST(Reader3ds, MovesMeshesByTheirKeys)
{
    const float quarter = 1.5707963f;
    S3dsTestNode still = NodeOf("Box");
    still.Positions = { {} };
    S3dsTestNode moved = still, turned = still, turnedTwice = still, grown = still;
    moved.Positions = { { 9, 9, 9 }, { 10, 0, 0 } };
    turned.Rotations = { { quarter, 0, 0, 1 }, { 0, 1, 0, 0 } };
    turnedTwice.Rotations = { { quarter, 0, 0, 1 }, { quarter, 1, 0, 0 } };
    grown.Pivot = { 1, 2, 0 };
    grown.Scales = { { 2, 2, 2 } };
    const struct {
        S3dsTestNode Node;
        GmVec3 Corner; // the place of the mesh's corner, in the axes of the file
    } cases[] = {
        { still, { 1, 2, 3 } },       { moved, { 11, 2, 3 } }, { turned, { 2, -1, 3 } },
        { turnedTwice, { 2, 3, 1 } }, { grown, { 0, 0, 6 } },
    };
    const GmVec3 matrices[] = { { 1, 1, 1 }, { 0.01f, 0.01f, 0.01f }, { 1000, 1000, 1000 }, { -1, 1, 1 } };
    for (const auto& [x, y, z] : matrices)
        for (const auto& [node, corner] : cases) {
            SCOPED_TRACE(testing::Message() << x << " " << corner.x);
            // In the file, the vertices are scaled by the matrix of the mesh, but not mirrored by it. The keys of the
            // node are not mirrored, either.
            S3dsTestMesh box = kBox;
            box.Matrix = { { x, 0, 0 }, { 0, y, 0 }, { 0, 0, z }, {} };
            for (GmVec3& vertex : box.Vertices) vertex = { vertex.x * std::fabs(x), vertex.y * y, vertex.z * z };
            const auto root = Read3dsModel(Write3ds({ box }, { node }), true);
            const CPlugModelTree& tree = *root->Childs[0];
            const GmVec3 found = GmVec3(MeshOf(tree).Positions[7]).MultIso4(tree.Location);
            EXPECT_LT(Length(found - GmVec3{ corner.x, corner.z, -corner.y }), 1e-5f);
            EXPECT_GT(GetVolume(MeshOf(tree)), 0);
        }
}

// Files hold vertices in the space of the scene, but keys relative to the node above. So a mesh below another node must
// stay where its vertices are.
TEST(Reader3ds, ChildMeshesStayWhereTheirVerticesAre)
{
    for (const bool isBelowCamera : { false, true }) {
        const GmVec3 origins[] = { { 10, 0, 0 }, { 10, 20, 0 }, { 10, 20, 30 } }, size{ 1, 2, 3 }, pivot{ 1, 1, 1 };
        std::vector<S3dsTestMesh> boxes;
        Nodes nodes;
        for (u16 i = 0; i < 3; ++i) {
            const std::string name(1, char('A' + i));
            boxes.push_back(Make3dsBox(name, origins[i], origins[i] + size));
            boxes[i].Matrix = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, origins[i] - pivot };
            nodes.push_back(NodeOf(name.c_str(), i, u16(i - 1)));
            nodes[i].Pivot = pivot;
            nodes[i].Positions = { i ? origins[i] - origins[i - 1] : origins[0] };
        }
        // The keys of a node below a camera are relative to the camera. The file does not tell how the camera is
        // turned.
        if (isBelowCamera) {
            nodes[0].Parent = 99;
            nodes[0].Positions = { { 0, 0, -10 } };
        }
        std::ranges::reverse(nodes); // in a file, children may come before their parents
        auto node = Read3dsModel(Write3ds(boxes, nodes), true);
        GmIso4 place;
        for (const GmVec3& origin : origins) {
            node = node->Childs.at(0);
            place.MultRight(node->Location);
            const GmVec3 found = GmVec3(MeshOf(*node).Positions[7]).MultIso4(place), corner = origin + size;
            EXPECT_LT(Length(found - GmVec3{ corner.x, corner.z, -corner.y }), 1e-4f) << node->Id.GetText();
            const GmVec3 start = origin - pivot;
            EXPECT_LT(Length(place.Transl - GmVec3{ start.x, start.z, -start.y }), 1e-4f) << node->Id.GetText();
        }
    }
}

// In files by Blender, vertices are in the space of the scene, and so are the matrices and pivots of nodes without a
// parent. So the reader must not move the meshes by their keys.
TEST(Reader3ds, KeysDoNotMoveMeshesInBlenderFiles)
{
    const GmVec3 origins[] = { {}, { 10, 0, 0 }, { 10, 20, 30 } }, size{ 1, 2, 3 };
    // the axes of each mesh, turned and mirrored
    const std::vector<GmVec3> turned{ { 0, 1, 0 }, { 1, 0, 0 }, { 0, 0, 1 } };
    for (const bool hasKeys : { false, true }) {
        std::vector<S3dsTestMesh> boxes;
        Nodes nodes;
        for (const GmVec3& origin : origins) {
            const std::string name(1, char('A' + boxes.size()));
            boxes.push_back(Make3dsBox(name, origin, origin + size));
            boxes.back().Matrix = turned;
            boxes.back().Matrix.push_back(origin);
            nodes.push_back(NodeOf(name.c_str(), u16(nodes.size())));
            nodes.back().Pivot = origin;
            if (!hasKeys) continue;
            nodes.back().Positions = { origin };
            nodes.back().Rotations = { { 1.5707963f, 0, 0, 1 } };
            nodes.back().Scales = { { -1, 1, 1 } };
        }
        const auto root = Read3dsModel(Write3ds(boxes, nodes, "Blender"), true);
        ASSERT_EQ(root->Childs.size(), std::size(origins));
        for (size_t i = 0; i < std::size(origins); ++i) {
            const CPlugModelTree& tree = *root->Childs[i];
            const GmVec3 &origin = origins[i], corner = origin + size;
            EXPECT_LT(Length(tree.Location.Transl - GmVec3{ origin.x, origin.z, -origin.y }), 1e-4f);
            const GmVec3 found = GmVec3(MeshOf(tree).Positions[7]).MultIso4(tree.Location);
            EXPECT_LT(Length(found - GmVec3{ corner.x, corner.z, -corner.y }), 1e-4f) << i << hasKeys;
        }
    }
}

// A table has moved since its leg was made its child. The leg's matrix, pivot and keys alone would put the leg
// elsewhere.
TEST(Reader3ds, FindsParentsByNameInBlenderFiles)
{
    std::vector<S3dsTestMesh> boxes{ Make3dsBox("Leg", { 5.85f, 3.35f, 0 }, { 5.95f, 3.45f, 1 }),
                                     Make3dsBox("Top", { 4, 2.5f, 0.95f }, { 6, 3.5f, 1.05f }) };
    // Blender writes no smoothing groups if all faces are flat
    for (S3dsTestMesh& box : boxes) box.SmoothingGroups.clear();
    boxes[0].Matrix = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, { 1.1f, -1.6f, -0.7f } };
    boxes[1].Matrix = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, { 5, 3, 1 } };
    Nodes nodes{ NodeOf("Leg", 0), NodeOf("Top", 1) };
    nodes[0].ParentName = "Top";
    nodes[0].Pivot = { 0.9f, 0.4f, 0.5f };
    nodes[0].Positions = { { -4.1f, -2.6f, -0.5f } };
    nodes[1].Pivot = { 5, 3, 1 };
    nodes[1].Positions = { { 5, 3, 1 } };
    const auto root = Read3dsModel(Write3ds(boxes, nodes, "Blender"), true);
    ASSERT_EQ(root->Childs.size(), 1u);
    const CPlugModelTree &top = *root->Childs[0], &leg = *top.Childs.at(0);
    EXPECT_LT(Length(GmVec3(MeshOf(top).Positions[7]).MultIso4(top.Location) - GmVec3{ 6, 1.05f, -3.5f }), 1e-5f);
    const GmIso4 place = GmIso4(top.Location).MultRight(leg.Location);
    EXPECT_LT(Length(GmVec3(MeshOf(leg).Positions[7]).MultIso4(place) - GmVec3{ 5.95f, 1, -3.45f }), 1e-5f);
    EXPECT_EQ(MeshOf(leg).PolySmoothingGroups, std::vector<u32>(12, 0));
}

TEST(Reader3ds, RefusesTooDeepOrTooLargeModels)
{
    for (bool isParentFirst : { false, true }) {
        EXPECT_TRUE(Read3dsModel(Write3ds({}, MakeChain(500, isParentFirst)), true));
        EXPECT_FALSE(Read3dsModel(Write3ds({}, MakeChain(501, isParentFirst)), true));
    }
    EXPECT_FALSE(Read3dsModel(Write3ds({}, MakeChain(60000, false)), true));
    S3dsTestMesh large = kBox;
    large.Vertices.resize(60000);
    EXPECT_FALSE(Read3dsModel(Write3ds({ large }, Nodes(200, NodeOf("Box"))), true));
}

TEST(Reader3ds, BreaksCyclesOfParentNodes)
{
    const auto root = Read3dsModel(Write3ds({}, { NodeOf("a", 0, 1), NodeOf("b", 1, 0), NodeOf("c", 2, 2) }), true);
    ASSERT_EQ(root->Childs.size(), 2u);
    EXPECT_EQ(root->Childs[0]->GetIdName(), "b");
    EXPECT_EQ(root->Childs[0]->Childs[0]->GetIdName(), "a");
    EXPECT_EQ(root->Childs[1]->GetIdName(), "c");
}

TEST(Reader3ds, SkipsBadFacesAndRefusesDamagedFiles)
{
    S3dsTestMesh box = kBox;
    box.Vertices[0].x = NAN;
    box.Faces[11][0] = 8;
    const std::vector<u8> file = Write3ds({ box }, { NodeOf("Box") });
    EXPECT_EQ(MeshOf(*Read3dsModel(file, true)->Childs[0]).GetPolyCount(), 5u);
    for (size_t size = 0; size < file.size(); ++size) EXPECT_FALSE(Read3dsModel(std::span(file).first(size), true));

    const std::vector<u8> vertices = Make3dsChunk(0x4100, Make3dsChunk(0x4110, u16(9)));
    const std::vector<u8> keys = Make3dsChunk(0xB020, u16(0), u32(0), u32(0), 0xFFFFFFFF);
    const struct {
        const char* What;
        std::vector<u8> File;
    } cases[] = {
        { "another first chunk", Make3dsChunk(0x4D4E) },
        { "more vertices than data",
          Make3dsChunk(0x4D4D, Make3dsChunk(0x3D3D, Make3dsChunk(0x4000, std::string("x"), vertices))) },
        { "more keys than data", Make3dsChunk(0x4D4D, Make3dsChunk(0xB000, Make3dsChunk(0xB002, keys))) },
    };
    for (const auto& [what, bytes] : cases) EXPECT_FALSE(Read3dsModel(bytes, true)) << what;
}
