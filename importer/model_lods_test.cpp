/*
 * Checks how ProcessModelLods folds named children into levels of detail. Fold builds a flat tree
 * with one mesh for each name and reports the levels made, the children left and the error. The
 * second test builds its tree by hand, to check places, distances and the descent into deeper
 * nodes.
 */
#include "importer/model_lods.h"

#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <gtest/gtest.h>

namespace {

struct SFolded {
    std::vector<u32> MeshesOfLevels;
    std::vector<std::string> ChildsLeft;
    std::string Error;
    bool operator==(const SFolded&) const = default;
};

SFolded Fold(const std::vector<const char*>& names)
{
    const CMwNodRef<CPlugModelTree> root(new CPlugModelTree);
    for (const char* name : names) {
        const CMwNodRef<CPlugModelTree> child(new CPlugModelTree);
        child->Id.SetName(name);
        child->LodMeshes.push_back({ new CPlugModelLodMesh(new CPlugModelMesh), {} });
        root->AddChild(child.Get());
    }
    // This runs the folding, so the root must be complete before it and may only be read after it.
    // One distance allows two levels, _LOD0 and _LOD1.
    SFolded result{ .Error = ToUtf8(ProcessModelLods(*root, std::vector{ 1.f }).Why) };
    for (const auto& [lodMesh, location] : root->LodMeshes)
        for (const SPlugModelLodLevel& level : lodMesh->Levels)
            result.MeshesOfLevels.push_back(u32(level.Meshes.size()));
    for (const auto& child : root->Childs) result.ChildsLeft.push_back(child->Id.GetText());
    return result;
}

} // namespace

TEST(ModelLods, FindsLevelsOfDetailByNodeNames)
{
    const struct {
        std::vector<const char*> Names;
        SFolded Expected;
    } cases[] = {
        { { "A_lod0", "Mesh", "A_LOD1_hi" }, { { 1, 1 }, { "Mesh" }, "" } },
        { { "A_LOD 0", "A_LOD 1" }, { { 1, 1 }, {}, "" } },
        { { "A_LODX", "B_LOD0" }, { { 2 }, {}, "" } },
        { { "A_LOD1" }, { {}, { "A_LOD1" }, "" } },
        { { "A_LOD2" }, { {}, { "A_LOD2" }, "too many lods (2 > 2) " } },
        { { "A_LOD99999999999" }, { {}, { "A_LOD99999999999" }, "too many lods (2147483647 > 2) " } },
    };
    for (const auto& [names, expected] : cases) {
        const SFolded result = Fold(names);
        EXPECT_EQ(result.MeshesOfLevels, expected.MeshesOfLevels) << names[0];
        EXPECT_EQ(result.ChildsLeft, expected.ChildsLeft) << names[0];
        EXPECT_EQ(result.Error, expected.Error) << names[0];
    }
}

TEST(ModelLods, LevelsKeepTheirPlacesAndDistances)
{
    const CMwNodRef<CPlugModelTree> root(new CPlugModelTree), inner(new CPlugModelTree);
    root->AddChild(inner.Get());
    for (const char* name : { "A_LOD0", "A_LOD1" }) {
        const CMwNodRef<CPlugModelTree> child(new CPlugModelTree);
        child->Id.SetName(name);
        child->Location.Transl.x = 5;
        // The same shift is set on the node and on its mesh, so a result of 10 shows that both are
        // applied, and 5 that one was lost.
        child->LodMeshes.push_back({ new CPlugModelLodMesh(new CPlugModelMesh), child->Location });
        inner->AddChild(child.Get());
    }
    ASSERT_TRUE(ProcessModelLods(*root, std::vector{ 1.f }));
    const auto& levels = inner->LodMeshes.at(0).Nod->Levels;
    EXPECT_EQ(levels.at(0).Distance, 1);
    // The last level gets no distance from the list and keeps the default, so it is shown however
    // far away it is.
    EXPECT_EQ(levels.at(1).Distance, std::numeric_limits<float>::max());
    EXPECT_EQ(levels[1].Meshes[0].Location.Transl.x, 10);
}
