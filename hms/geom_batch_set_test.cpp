/*
 * Tests how a zone gathers copies of a model into shared meshes. Each test builds small models
 * with ModelOf, registers them with AddBatchModel, appends instances, and calls HideEmptyBatches
 * before it looks at which trees are visible.
 */
#include "hms/geom_batch_set.h"

#include "plug/geometry/solid2_model.h"
#include "plug/shading/material.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

using enum EPlugVertexUsage;

// Returns a model of these meshes, with a material for each.
static CMwNodRef<CPlugSolid2Model> ModelOf(std::initializer_list<CMwNodRef<CPlugVisualIndexedTriangles>> meshes)
{
    const CMwNodRef<CPlugSolid2Model> model = new CPlugSolid2Model;
    for (const auto& mesh : meshes) {
        // Materials.size() is read before the material is pushed, so it is the index which that
        // material is about to get: 0 for the first mesh, 1 for the second.
        model->ShadedGeoms.push_back({ s32(model->Materials.size()), ~0u, mesh.Get() });
        model->Materials.push_back(new CPlugMaterial);
    }
    return model;
}

TEST(GeomBatches, InstancesShareAMeshForOneFrame)
{
    const auto quad = RandomMesh(4);
    quad->GetIndices() = { 0, 1, 2, 2, 1, 3 };
    const auto model = ModelOf({ quad }), unused = ModelOf({ quad });
    CHmsZone zone;
    // Refused, because the model has not been added to the zone yet.
    EXPECT_FALSE(zone.AppendBatchInstance(*model, {}, {}));
    const CPlugTree &tree = zone.AddBatchModel(*model), &unusedTree = zone.AddBatchModel(*unused);
    GmIso4 location = PlaceAt({ 5, 0, 0 });
    location.RotateX(kPi);
    EXPECT_TRUE(zone.AppendBatchInstance(*model, {}, {}));
    EXPECT_TRUE(zone.AppendBatchInstance(*model, location, { 1.5f, 0.5f, 0, 1 }));
    zone.HideEmptyBatches();
    EXPECT_TRUE(tree.Flags.IsVisible);
    EXPECT_FALSE(unusedTree.Flags.IsVisible);

    const CPlugVisual& mesh = *tree.GetChilds().at(0)->Visual;
    ASSERT_EQ(mesh.GetVertexCount(), 8u);
    // The second copy's indices are raised by the 4 vertices of the first, so 2, 1, 3 becomes 6,
    // 5, 7.
    EXPECT_TRUE(std::ranges::equal(mesh.GetIndexArray(), std::array{ 0, 1, 2, 2, 1, 3, 4, 5, 6, 6, 5, 7 }));
    EXPECT_NEARLY(mesh.FindVertexData<GmVec3>(Position)[7], GmVec3(quad->GetVertexArray()[3].Pos).MultIso4(location));
    EXPECT_NEARLY(mesh.FindVertexData<GmVec3>(Normal)[7], (GmVec3{ 0, -1, 0 }));
    // Red 1.5 is clamped to FF, and green 0.5 gives 127.5, which is cut to 7F. Alpha is the top
    // byte.
    EXPECT_EQ(mesh.FindVertexData<u32>(Color0)[7], 0xFFFF7F00u);
    EXPECT_EQ(mesh.FindVertexData<GmVec2>(TexCoord0)[7], quad->FindVertexData<GmVec2>(TexCoord0)[3]);

    // A new frame empties the meshes but keeps the tree and its visual, so `mesh` and `tree` may
    // still be used.
    zone.UpdateTime(10, 0.01f);
    zone.HideEmptyBatches();
    EXPECT_EQ(mesh.GetVertexCount() + mesh.GetIndexCount(), 0u);
    EXPECT_FALSE(tree.Flags.IsVisible);
}

TEST(GeomBatches, InstanceIsLeftOutIfOneOfItsMeshesCannotBeAdded)
{
    const auto bare = RandomMesh(3);
    bare->RemoveTexCoordLayers();
    // The number is how many of three copies fit. Two copies of 32768 vertices make exactly 65536,
    // which still fits, while two of 32769 make 65538.
    const std::pair<CMwNodRef<CPlugSolid2Model>, u32> cases[] = {
        { ModelOf({ RandomMesh(3), RandomMesh(32768) }), 2 },
        { ModelOf({ RandomMesh(3), RandomMesh(32769) }), 1 },
        { ModelOf({ RandomMesh(3), bare }), 0 },
    };
    CHmsZone zone;
    for (const auto& [model, fitting] : cases) {
        const CPlugTree& tree = zone.AddBatchModel(*model);
        for (u32 i = 0; i < 3; ++i) EXPECT_EQ(zone.AppendBatchInstance(*model, {}, {}), i < fitting);
        zone.HideEmptyBatches();
        // The small mesh comes first in the model, yet a refused copy must leave no vertices in
        // it.
        EXPECT_EQ(tree.GetChilds()[0]->Visual->GetVertexCount(), 3 * fitting);
        EXPECT_EQ(tree.Flags.IsVisible, fitting > 0);
    }
}

TEST(GeomBatches, AModelAddedTwiceTakesTwoRemovals)
{
    const auto model = ModelOf({ RandomMesh(3) });
    CHmsZone zone;
    EXPECT_EQ(&zone.AddBatchModel(*model), &zone.AddBatchModel(*model));
    EXPECT_EQ(zone.CorpusCats.size(), 0u);
    // The first removal only undoes one of the two additions, the second takes the tree away, and
    // a third does nothing.
    for (size_t left : { 1, 0, 0 }) {
        zone.RemoveBatchModel(*model);
        EXPECT_EQ(zone.GeomInstancingCorpus->Item->GetTree()->GetChilds().size(), left);
    }
}
