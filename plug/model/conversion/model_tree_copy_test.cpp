/*
 * Tests the cloning of model trees: what is shared and what is copied, how instances are numbered
 * and placed, and how cloning ends when models contain themselves or multiply. The models are
 * built in memory and hold empty meshes, since only identity, number and location matter here.
 */
#include "plug/model/conversion/model_tree_copy.h"

#include "core/log.h"
#include "plug/model/model.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <gtest/gtest.h>

namespace {

// Makes a node at `x` with one LodMesh that has a mesh in its finest level.
CMwNodRef<CPlugModelTree> MakeTree(float x)
{
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->Location.Transl.x = x;
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    tree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), {} });
    return tree;
}

} // namespace

TEST(ModelTreeCopy, ModelsInChildGensBecomeChildNodes)
{
    const CMwNodRef<CPlugModelTree> car = MakeTree(0);
    const CMwNodRef<CPlugModel> wheel(new CPlugModel);
    wheel->ModelTree = MakeTree(1);
    GmIso4 place;
    // Places three wheels, at 10, 20 and 30.
    for (place.Transl.x = 10; place.Transl.x < 40; place.Transl.x += 10)
        car->ChildGens.push_back({ wheel.Get(), place, {} });
    // A model without a tree cannot become a child node, so it has to remain the one entry in
    // ChildGens.
    car->ChildGens.push_back({ new CPlugModel, {}, {} });

    const CMwNodRef<CPlugModelTree> copy = CloneModelTreeWithInstances(*car);
    EXPECT_EQ(copy->LodMeshes[0].Nod.Get(), car->LodMeshes[0].Nod.Get());
    EXPECT_TRUE(copy->Flags.OptimIsKeepTree);
    EXPECT_EQ(copy->ChildGens.size(), 1u);
    ASSERT_EQ(copy->Childs.size(), 3u);
    const CPlugModelTree& second = *copy->Childs[1];
    EXPECT_EQ(second.InstanceIndex, 1);
    EXPECT_FALSE(second.Flags.OptimIsKeepTree);
    // Instances get deep copies, so even the meshes inside the levels differ from the source.
    EXPECT_NE(second.LodMeshes[0].Nod->Levels[0].Meshes[0].Nod.Get(),
              wheel->ModelTree->LodMeshes[0].Nod->Levels[0].Meshes[0].Nod.Get());

    const auto meshes = CollectModelTreeMeshes(*copy);
    ASSERT_EQ(meshes.size(), 4u);
    // Index 0 is the car's own mesh, so 2 is the second wheel: placed at 20, with its tree at 1,
    // it ends up at 21.
    EXPECT_EQ(meshes[2].Location.Transl.x, 21);
}

TEST(ModelTreeCopy, StopsAtAModelThatContainsItself)
{
    const CLogCapture quiet;
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    model->ModelTree = MakeTree(0);
    model->ModelTree->ChildGens.push_back({ model.Get(), {}, {} });
    const CMwNodRef<CPlugModelTree> copy = CloneModelTreeWithInstances(*model->ModelTree);
    // Cloning starts from the tree and does not know its model yet, so one inner copy is made. The
    // next one finds the model open and is left out.
    ASSERT_EQ(copy->Childs.size(), 1u);
    EXPECT_TRUE(copy->Childs[0]->Childs.empty());
    // The model holds its tree and the tree holds the model. Without breaking this cycle, neither
    // would ever be released.
    model->ModelTree->ChildGens.clear();
}

// Five levels of 100 instances each would make 100^5, or ten billion, innermost nodes.
TEST(ModelTreeCopy, LimitsTheNodesOfNestedModels)
{
    const CLogCapture log;
    CMwNodRef<CPlugModel> model = new CPlugModel;
    model->ModelTree = new CPlugModelTree;
    for (u32 level = 0; level < 5; ++level) {
        const CMwNodRef<CPlugModel> outer = new CPlugModel;
        outer->ModelTree = new CPlugModelTree;
        outer->ModelTree->ChildGens.assign(100, { model.Get(), {}, {} });
        model = outer;
    }
    // The limit empties nodes but does not drop them, so the outermost tree still has its 100
    // children.
    EXPECT_EQ(CloneModelTreeWithInstances(*model->ModelTree)->Childs.size(), 100u);
    EXPECT_EQ(log.Text, "[Import] A model repeats too many nodes: the rest is left out.\n");
}
