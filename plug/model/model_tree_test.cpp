/*
 * Tests reading the old chunks of tree nodes, saving and loading the current ones, and walking a
 * tree. The old chunks are put together from hex text, since the class table only reads them and
 * cannot save them. The other tests build small trees with AddChild, which makes the parent own
 * the new nodes.
 */
#include "plug/model/model_tree.h"

#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// What DoPlace reads: an id, twelve floats of location and six of pivots. The translation is (0,
// 2, 0), and its 2 is checked below.
constexpr const char* kPlace = R"(
    03 00 00 00  FF FF FF FF                                                       // no name
    00 00 80 3F 00 00 00 00 00 00 00 00  00 00 00 00 00 00 80 3F 00 00 00 00       // location
    00 00 00 00 00 00 00 00 00 00 80 3F  00 00 00 00 00 00 00 40 00 00 00 00
    00 00 00 00 00 00 00 00 00 00 00 00  00 00 00 00 00 00 00 00 00 00 00 00       // pivots
)";
// The marker 0xFACADE01 ends the chunks of a node, of a mesh inside a tree as well as of the tree.
constexpr const char* kEndText = "01 DE CA FA ";

TEST(ModelTree, MeshesOfOldFilesBecomeLevelsOfDetail)
{
    const std::string mesh = "00 30 07 09 "; // a mesh without chunks
    // Chunk 0x000 makes no lod mesh of a null mesh, while 0x004 makes one with a single level.
    // Chunk 0x005 has three meshes but two distances, 1 and 2, so the last level gets FLT_MAX.
    const struct {
        std::string Chunk, Meshes;
        std::vector<float> Distances;
    } cases[] = {
        { "00 20 07 09", "FF FF FF FF", {} },
        { "04 20 07 09", "FF FF FF FF", { FLT_MAX } },
        { "00 20 07 09", "01 00 00 00 " + mesh + kEndText, { FLT_MAX } },
        { "05 20 07 09",
          "0A 00 00 00 03 00 00 00 FF FF FF FF 01 00 00 00 " + mesh + kEndText +
              "FF FF FF FF  02 00 00 00 00 00 80 3F 00 00 00 40",
          { 1, 2, FLT_MAX } },
    };
    for (const auto& [chunk, meshes, distances] : cases) {
        SCOPED_TRACE(chunk + meshes);
        CPlugModelTree tree;
        // After the meshes comes an empty list of children: the word 0x0A, then a count of 0.
        ASSERT_TRUE(Load(tree, chunk + kPlace + meshes + "0A 00 00 00 00 00 00 00" + kEndText));
        EXPECT_EQ(tree.Location.Transl.y, 2);
        ASSERT_EQ(tree.LodMeshes.size(), distances.empty() ? 0u : 1u);
        if (distances.empty()) continue;
        ASSERT_EQ(tree.LodMeshes[0].Nod->Levels.size(), distances.size());
        for (u32 i = 0; i < distances.size(); ++i) {
            EXPECT_EQ(tree.LodMeshes[0].Nod->Levels[i].Distance, distances[i]);
            // A level has its entry even where the mesh is null.
            EXPECT_EQ(tree.LodMeshes[0].Nod->Levels[i].Meshes.size(), 1u);
        }
    }
}

TEST(ModelTree, KeepsChildrenMeshesAndFlagsThroughAFile)
{
    CPlugModelTree tree;
    tree.Id.SetName("Car");
    CPlugModelTree* const wheel = new CPlugModelTree;
    // The flag is true by default, so parent and child test both values of the bit.
    wheel->Flags.OptimIsKeepTree = false;
    tree.AddChild(wheel);
    tree.AddChild(nullptr);
    ASSERT_EQ(tree.Childs.size(), 1u);
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    wheel->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), {} });
    wheel->LodMeshes[0].Location.Transl.x = 4;
    wheel->Surfaces.push_back({ mesh, {} });

    CPlugModelTree loaded;
    const std::vector<u8> file = Save(tree);
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
    EXPECT_EQ(loaded.GetIdName(), "Car");
    EXPECT_EQ(loaded.Childs[0]->Parent, &loaded);
    EXPECT_TRUE(Member<bool>(loaded, "OptimIsKeepTree"));
    EXPECT_FALSE(Member<bool>(*loaded.Childs[0], "OptimIsKeepTree"));
    const auto& [lodMesh, location] = loaded.Childs[0]->LodMeshes[0];
    EXPECT_EQ(location.Transl.x, 4);
    // The mesh was used twice in the saved tree, and both uses must lead to one node again, not to
    // two copies.
    EXPECT_EQ(lodMesh->Levels[0].Meshes[0].Nod.Get(), loaded.Childs[0]->Surfaces[0].Nod.Get());
}

TEST(ModelTree, IsWalkedFromParentsToChildren)
{
    CPlugModelTree root;
    CPlugModelTree *a = new CPlugModelTree, *b = new CPlugModelTree, *a1 = new CPlugModelTree;
    root.AddChild(a);
    root.AddChild(b);
    a->AddChild(a1);
    SPlugModelTreeIterator walk(root);
    for (CPlugModelTree* expected : { &root, a, a1, b, (CPlugModelTree*)nullptr }) EXPECT_EQ(walk.Next(), expected);
}
