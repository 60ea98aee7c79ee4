/*
 * Converts small cubes and checks the resulting geoms, masks, joints and light map, or the error
 * text. MakeObject builds a cube with two UV layers, each test hangs it into a tree, and Convert
 * runs the conversion with flattening switched on. Some tests convert one tree several times, so
 * they also rely on the conversion leaving its input intact.
 */
#include "importer/model_to_solid2.h"

#include "plug/anim/skel.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_tree.h"
#include "plug/shading/material.h"
#include "tests/light_mapped.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

// The first entry has its light map in UV layer 1, while "Glass" has none, so tests with glass do
// without the light map.
const std::vector<SLibraryMaterial> kLibrary{
    { CMwId("TDSN"), { { EUvLayer::BaseMaterial, 0 }, { EUvLayer::Lightmap, 1 } }, {}, {} },
    { CMwId("Glass"), {}, {}, {} },
};

// Returns a cube whose sides overlap on the light map.
CMwNodRef<CPlugModelMesh> MakeObject(const char* material)
{
    const auto mesh = MakeCube();
    mesh->Materials = { { CMwId(material), {} } };
    mesh->PolyFormat.IsMaterialIndex = true;
    // Six zeros, one for each side, so the whole cube uses material 0.
    mesh->PolyMaterialIndices.resize(6);
    mesh->PolyFormat.UvLayerIds.resize(2);
    // Six sides with four corners each. The corners of a side get (0, 0), (2, 0), (2, 2) and (0,
    // 2), the same on every side, hence the overlap. Each corner adds its UV once for each layer
    // before the next corner follows.
    for (u32 corner = 0; corner < 24; ++corner) {
        const GmVec2 uv{ corner % 4 == 1 || corner % 4 == 2 ? 2.f : 0.f, corner % 4 >= 2 ? 2.f : 0.f };
        for (u32 layer = 0; layer < 2; ++layer) mesh->PolyGroups[0].UvsByCorner.push_back(uv);
    }
    return mesh;
}

// A text in Error does not imply that Model is null: some messages leave the conversion running.
struct SConverted {
    CMwNodRef<CPlugSolid2Model> Model;
    std::string Error;
};

SConverted Convert(CPlugModelTree* tree, CMwNod* skel = nullptr)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    model->ModelTree = tree;
    model->LinkedNod = skel;
    CFastStringInt error;
    const auto converted =
        ConvertModelTreeToSolid2Model(*model, { .IsPrepareTree = true, .DamagePartPrefix = '_' }, kLibrary, &error);
    return { converted, ToUtf8(error) };
}

} // namespace

TEST(ModelToSolid2, AMeshHasItsMaterialAndItsPlaceInTheLightMap)
{
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    // Moves the node itself, to show that its location ends up in the vertices.
    tree->Location.Transl.x = 3;
    tree->LodMeshes = { { new CPlugModelLodMesh(MakeObject("_TDSN_Rock").Get()), {} } };
    const auto [model, error] = Convert(tree.Get());
    ASSERT_TRUE(model) << error;
    EXPECT_EQ(model->MaterialIds, CFastBuffer<CMwId>{ CMwId("_TDSN_Rock") });
    EXPECT_TRUE(model->LodDistances.empty());
    ASSERT_EQ(model->ShadedGeoms.size(), 1u);
    EXPECT_EQ(model->ShadedGeoms[0].MaterialIndex, 0);
    EXPECT_EQ(model->ShadedGeoms[0].LodMask, 0xFFFFFFFF);
    // The center has moved by 3, and the half size of 1 matches sides that are 2 m wide.
    EXPECT_EQ(model->GetBox(), (GmBoxAligned{ { 3, 0, 0 }, { 1, 1, 1 } }));

    // Each side of the cube is 2 m wide. The coordinates of the sides on the light map ended at 2, outside the light
    // map, so the conversion has scaled them to end at 0.99.
    ASSERT_TRUE(model->PreLight);
    EXPECT_NEAR(model->PreLight->UnitsPerUv, 2 / 0.99f, 1e-5f);
    EXPECT_EQ(model->PreLight->FirstUvRect, (SPlugPreLight::SRect{ {}, { 0.99f, 0.99f } }));
}

TEST(ModelToSolid2, LevelsOfDetailHaveMasks)
{
    const CMwNodRef<CPlugModelLodMesh> lodMesh(new CPlugModelLodMesh(MakeObject("Glass").Get()));
    lodMesh->Levels.push_back(lodMesh->Levels[0]);
    // An entry without a mesh, which has to be skipped: each node still gives two geoms, not
    // three.
    lodMesh->Levels[1].Meshes.emplace_back();
    // Of two levels, just the first one's distance is taken over, so the other needs none.
    lodMesh->Levels[0].Distance = 1;
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree), second(new CPlugModelTree);
    // Both nodes hold the same LOD mesh with two levels. The second one to be converted finds the
    // distances already filled and causes the message expected below.
    tree->LodMeshes = second->LodMeshes = { { lodMesh, {} } };
    tree->AddChild(second.Get());
    const auto [model, error] = Convert(tree.Get());
    ASSERT_TRUE(model);
    EXPECT_EQ(error, "CPlugModelTree=>CPlugSolid2Model : Lod distance fusion not supported yet. TODO !");
    EXPECT_EQ(model->LodDistances, CFastBuffer<float>{ 1 });
    std::vector<u32> masks;
    for (const auto& geom : model->ShadedGeoms) masks.push_back(geom.LodMask);
    EXPECT_EQ(masks, (std::vector<u32>{ 1, 2, 1, 2 }));
    EXPECT_FALSE(model->PreLight) << "glass has no light map";
}

TEST(ModelToSolid2, SkinsFindTheirJointsInTheSkeleton)
{
    const auto mesh = MakeObject("Glass");
    mesh->VertexInfluenceCount = 1;
    mesh->InfluenceIds = { CMwId("Hand"), CMwId("Foot") };
    // All eight vertices follow influence 1, "Foot". Nothing uses "Hand", so its absence from the
    // skeleton must not matter.
    mesh->InfluenceIndices.assign(8, 1);
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->LodMeshes = { { new CPlugModelLodMesh(mesh.Get()), {} } };
    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    // Having no skeleton and having one without joints must give the same error.
    EXPECT_EQ(Convert(tree.Get()).Error, "Influence not found in skel :Foot\r\n");
    EXPECT_EQ(Convert(tree.Get(), skel.Get()).Error, "Influence not found in skel :Foot\r\n");

    for (const char* joint : { "Hips", "Foot" }) skel->AddJoint(CMwId(joint), kNoJoint, {});
    const auto [model, error] = Convert(tree.Get(), skel.Get());
    ASSERT_TRUE(model) << error;
    // The unused influence is gone, so "Foot" is joint 0 of the skin, but it has index 1 in the
    // skeleton, after "Hips".
    EXPECT_EQ(model->ShadedGeoms[0].Visual->GetSkin()->Joints[0].Index, 1);
}

TEST(ModelToSolid2, KeepsEngineMaterialsOfTheMesh)
{
    const auto mesh = MakeObject("");
    const CMwNodRef<CPlugMaterial> material(new CPlugMaterial(MakeLightMappedShader(1, "PreLightGenTx").Get()));
    // The entry has a nod, so the material is taken from there and not looked up in the library.
    mesh->Materials = { { {}, material } };
    const CMwNodRef<CPlugModelTree> tree(new CPlugModelTree);
    tree->LodMeshes = { { new CPlugModelLodMesh(mesh.Get()), {} } };
    const auto [model, error] = Convert(tree.Get());
    ASSERT_TRUE(model) << error;
    EXPECT_EQ(model->Materials, CFastBuffer<CMwNodRef<CPlugMaterial>>{ material });
    EXPECT_EQ(model->ShadedGeoms.at(0).MaterialIndex, 0);
    EXPECT_TRUE(model->PreLight);

    // One more than the limit. The number of influences alone is enough to fail, though no vertex
    // uses them.
    mesh->InfluenceIds.resize(257);
    EXPECT_EQ(Convert(tree.Get()).Error, "A mesh has too many bones: it can have 256, and each vertex 4.");
    material->Flags.IsVisible = material->Flags.IsShadowCaster = false;
    // The influences are checked before the materials, so they have to go for the hidden material
    // to be reached.
    mesh->InfluenceIds.clear();
    // Leaving out every part is no failure: the model exists but has no geoms.
    EXPECT_TRUE(Convert(tree.Get()).Model->ShadedGeoms.empty());
}
