/*
 * Adds small static items to a zone whose vertex packer merges them, then checks that the packer
 * can still change the merged meshes and their shaders. Each test adds items through the fixture,
 * changes their constants or the parameters of a shader's file, calls the packer, and reads the
 * result from an item's batch or tree.
 */
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/light_mapped.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

namespace {

using enum EPlugVertexUsage;

class PackedUpdates : public testing::Test {
protected:
    PackedUpdates()
    {
        SHmsVPackerParams params = kSmallMapCells;
        params.LightMap = LightMap.Get();
        Zone.SetupVertexPacker(params);
    }
    CHmsZoneVPacker& Packer() { return *Zone.GetVertexPacker(); }
    // Gives the visual a tree and an item of its own, so that items can share a mesh and a shader
    // but have separate constants.
    CHmsSolidVisCst_Static& Add(CPlugVisual& visual, CPlugShader& shader, const GmVec3& position)
    {
        const CMwNodRef<CPlugTree> node = new CPlugTree;
        node->SetVisual(&visual, &shader);
        Zone.AddItem(*Items.emplace_back(StaticItemOf(node)), PlaceAt(position));
        return Items.back()->FindCorpus(&Zone)->GetVisCst();
    }
    // Returns the texture coordinates of the mesh that the item was merged into.
    SPlugVertexValues<GmVec2> UvsNear(const CMwNodRef<CHmsItem>& item)
    {
        // Add gives an item a single visual, so the first object is enough. The result covers the
        // whole merged mesh: with two items of three vertices, indices 3 to 5 belong to the
        // second.
        return Packer().GetObjects(*item->FindCorpus(&Zone))[0].Batch->GetTree().Visual->FindVertexData<GmVec2>(
            TexCoord0);
    }

    // Members are destroyed in reverse order, so the light map outlasts the zone whose packer was
    // set up with it.
    const CMwNodRef<SStandInLightMap> LightMap = new SStandInLightMap;
    CHmsZone Zone;
    std::vector<CMwNodRef<CHmsItem>> Items;
};

// The scale comes first, then the offset: (1, 0.5) becomes (0.25 + 0.125, 0.25 + 0.25) = (0.375,
// 0.5).
constexpr GmScaleOffset2 kPlace = { { 0.25f, 0.5f }, { 0.125f, 0.25f } };

} // namespace

TEST_F(PackedUpdates, MergedMeshesGetNewLightMapCoordinates)
{
    const auto mesh = RandomMesh(3);
    const auto shader = MakeLightMappedShader();
    std::vector<CHmsSolidVisCst_Static*> constants;
    for (const GmVec3& position : { GmVec3{ 8, 8, 8 }, { 8, 8, 8 }, { 40, 8, 8 }, { 40, 8, 8 } })
        constants.push_back(&Add(*mesh, *shader, position));
    const auto own = mesh->FindVertexData<GmVec2>(TexCoord0);
    for (const auto& item : { Items[0], Items[2] }) EXPECT_EQ(UvsNear(item)[4], own[1]);

    for (CHmsSolidVisCst_Static* each : constants) each->SetLightMapTransform(kPlace);
    // Marks the mesh of Items[2], to see below when its texture coordinates are written again.
    UvsNear(Items[2])[0] = { 7, 7 };
    // Items[0] and Items[1] are in one merged mesh, so naming the solid of one renews the
    // coordinates of both.
    Packer().UpdateLightMapUVs(Items[1]->GetSolid());
    for (u32 i = 0; i < 6; ++i) EXPECT_EQ(UvsNear(Items[0])[i], kPlace.Map(own[i % 3]));
    EXPECT_EQ(UvsNear(Items[2])[0], (GmVec2{ 7, 7 }));
    Packer().UpdateLightMapUVs();
    EXPECT_EQ(UvsNear(Items[2])[0], kPlace.Map(own[0]));
}

TEST_F(PackedUpdates, SpriteCoordinatesUseTheAllocTransform)
{
    const auto shader = MakeLightMappedShader(0, "PreLightGenSprite");
    shader->VIdFlags.VIdLightGenP = false;
    const CMwNodRef<CPlugVisualSprite> sprites = new CPlugVisualSprite;
    sprites->AddSprite({});
    sprites->AddTexCoordLayer();
    sprites->FindVertexData<GmVec2>(TexCoord0)[0] = { 1, 0.5f };
    for (u32 i = 0; i < 2; ++i) {
        CHmsSolidVisCst_Static& constants = Add(*sprites, *shader, { 8, 8, 8 });
        // If this transform were used, (1, 0.5) would become (18, 13.5).
        constants.SetLightMapTransform({ { 9, 9 }, { 9, 9 } });
        constants.SetAllocTransform(kPlace);
    }
    Packer().UpdateLightMapUVs();
    EXPECT_EQ(UvsNear(Items[0])[1], (GmVec2{ 0.375f, 0.5f }));
}

TEST_F(PackedUpdates, ItemsShareOneLoadedProbeShader)
{
    const CMwId order("ProbeSH_Order");
    CInstallation files;
    CSystemFid& file = *files->CreateFidByPath(u":data:\\Tree.Shader.Kvz");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *MakeLightMappedShader(0, "PreLightGenSprite")));
    file.UnlinkNod();
    // SetProbeShOrder leaves shaders without a Fid alone, so this one has to come from a file.
    const auto shader = LoadNodRefFromFid<CPlugShader>(file);
    ASSERT_TRUE(shader);
    file.Parameters.SetParam(CSystemFidParameters::SParam_Id(order, 0));
    const auto mesh = RandomMesh(3);
    for (u32 i = 0; i < 1000; ++i) Add(*mesh, *shader, { float(i % 60), 8, 8 });

    Packer().SetProbeShOrder(false);
    EXPECT_EQ(Items[0]->GetTree()->Shader, shader);
    Packer().SetProbeShOrder(true);
    const CMwNodRef<CPlugShader> variant = Items[0]->GetTree()->Shader;
    EXPECT_NE(variant, shader);
    EXPECT_EQ(&Packer().GetObjects(*Items[0]->FindCorpus(&Zone))[0].Batch->GetShader(), variant.Get());
    variant->Fid->Parameters.SetParam(CSystemFidParameters::SParam_Id(order, 1));
    variant->Fid->UnlinkNod(); // the shader has no file any more, so that the next call has to leave it as it is
    Packer().SetProbeShOrder(true);
    for (const auto& item : Items) ASSERT_EQ(item->GetTree()->Shader, variant);
    // The fixture outlives the local `files`, so its items are released while the installation
    // still exists.
    Items.clear();
}
