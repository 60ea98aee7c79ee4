/*
 * Tests how a model keeps, loads and generates its tree. Some models are saved to memory and
 * loaded again, others pass through files of a test installation. A model with a source file takes
 * its tree from that file when it is loaded, and one whose source cannot be loaded has its own
 * tree saved instead. The generated CPlugTree shows what a model's tree turns into.
 */
#include "plug/model/model.h"

#include "core/members/member_path.h"
#include "plug/geometry/tree.h"
#include "plug/model/file_model.h"
#include "plug/model/model_tree.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(Model, KeepsItsTreeThroughAFile)
{
    CPlugModel model, loaded;
    model.ModelTree = new CPlugModelTree;
    model.ModelTree->Id.SetName("Car");
    model.Origin = "Car.3ds";
    const std::vector<u8> file = Save(model);
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(loaded.ModelTree->GetIdName(), "Car");
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
    // The bytes are chunk 0x09092003 with the float 0.5, then the end marker 0xFACADE01.
    EXPECT_TRUE(Load(loaded, "03 20 09 09  00 00 00 3F  01 DE CA FA"));
    EXPECT_EQ(loaded.VertexPositionsQuantize, 0);
}

TEST(Model, TakesItsTreeFromItsSourceFile)
{
    CInstallation installation;
    installation.Disk.Write("app/GameData/Roof.obj", "g Tile\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    {
        CSystemFids* const data = installation->GetDataFolder();
        const auto file = LoadNodRefFromFid<CPlugFileModel>(*data->GetFidByPath(u"Roof.obj"));
        ASSERT_TRUE(file);
        EXPECT_EQ(file->LoadedModel->ModelTree->GetIdName(), "CorvaneDummy");
        EXPECT_NE(file->LoadModel(), file->LoadModel());
        // This model has no tree of its own, so a tree found after loading can only come from the
        // source file.
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        model->SetSourceFile(file.Get());
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Roof.Model.kvz", *model, data));
    }
    // The group gets another name, so finding "Slate" below proves that the source was read again.
    installation.Disk.Write("app/GameData/Roof.obj", "g Slate\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    installation.Restart();
    const auto model = LoadNodRefFromFid<CPlugModel>(*installation->GetDataFolder()->GetFidByPath(u"Roof.Model.kvz"));
    ASSERT_TRUE(model && model->ModelTree);
    CPlugTree tree;
    tree.SetGenerator(model.Get(), true);
    const CPlugTree* const slate = tree.FindById(CMwId("Slate"));
    ASSERT_TRUE(slate);
    EXPECT_TRUE(tree.GetChilds()[0]->Flags.IsVisible && slate->Flags.IsVisible && !slate->BBox.IsEmpty());
}

TEST(Model, SavesItsTreeIfTheSourceFileCannotBeLoadedAgain)
{
    CInstallation installation;
    installation.Disk.Write("app/GameData/Car.dae", "<COLLADA/>");
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromPath(u"Car.dae", installation->GetDataFolder()));

    CPlugModel model, loaded;
    model.ModelTree = new CPlugModelTree;
    model.SetSourceFile(new CPlugFileModelCollada);
    ASSERT_TRUE(Load(loaded, Save(model)));
    EXPECT_TRUE(loaded.ModelTree && !loaded.SourceFile && model.SourceFile);
}

TEST(Model, GenerateReplacesEarlierChildren)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    const CMwNodRef<CPlugTree> tree(new CPlugTree);
    model->Generate(*tree);
    EXPECT_TRUE(tree->GetChilds().empty()); // the model has no ModelTree yet
    model->ModelTree = new CPlugModelTree;
    for (int i = 0; i < 2; ++i) {
        model->Generate(*tree);
        EXPECT_EQ(tree->GetChilds().size(), 1u);
    }
}

TEST(Model, ToolsCannotPutANodeIntoItself)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    const CMwNodRef<CPlugModelTree> root = new CPlugModelTree, child = new CPlugModelTree;
    model->ModelTree = root;
    root->AddChild(child.Get());
    // A null child must neither stop the search for ancestors nor show up in the generated tree.
    root->Childs.push_back(nullptr);
    SMwMemberPath childs;
    // Both additions would close a loop: root into itself, and root into its own child. The sum
    // stays at 2, the child and the null entry.
    for (CMwNod* parent : { root.Get(), child.Get() }) {
        ASSERT_EQ(childs.SetFromText(*parent, "Childs"), 0);
        parent->ParamAddByPath(childs, root.Get());
    }
    EXPECT_EQ(root->Childs.size() + child->Childs.size(), 2u);
    const CMwNodRef<CPlugTree> tree(new CPlugTree);
    tree->SetGenerator(model.Get(), true);
    EXPECT_EQ(tree->GetChilds().size(), 1u);
}
