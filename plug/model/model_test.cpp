#include "plug/model/model.h"

#include "plug/geometry/tree.h"
#include "plug/model/model_tree.h"
#include "tests/fixtures.h"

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
    EXPECT_TRUE(Load(loaded, "03 20 09 09  00 00 00 3F  01 DE CA FA"));
    EXPECT_EQ(loaded.VertexPositionsQuantize, 0);
}

TEST(Model, ReplacesWhatItGenerated)
{
    const auto convert = std::exchange(CPlugModel::s_ConvertToTree, [](CPlugModel&) {
        const CMwNodRef<CPlugTree> tree(new CPlugTree);
        tree->Flags.IsRooted = false;
        return tree;
    });
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    const CMwNodRef<CPlugTree> tree(new CPlugTree);
    model->Generate(*tree);
    EXPECT_TRUE(tree->GetChilds().empty()); // nothing to show yet
    model->ModelTree = new CPlugModelTree;
    for (int i = 0; i < 2; ++i) {
        model->Generate(*tree);
        EXPECT_EQ(tree->GetChilds().size(), 1u);
    }
    CPlugModel::s_ConvertToTree = convert;
}
