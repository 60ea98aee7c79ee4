/*
 * Tests the moving models of a zone through the manager that the zone hands out. Tests that need
 * instances first fill the fixture's model and add it, which gives the row for AddInstance. Others
 * convert the model into trees with the static BuildSolidFromModel, which needs no row. The lights
 * are checked in the zone's own list, where the instances put them.
 */
#include "hms/mgr_vis_dyna.h"

#include "plug/anim/skel.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/tree_light.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

namespace {

class MovingModels : public testing::Test {
protected:
    void AddLamp(const GmVec3& position)
    {
        Model->Lights.push_back({ {}, PlaceAt(position), new CPlugLight });
        Model->Lights.back().Light->OnCreate();
    }

    CHmsZone Zone;
    CHmsMgrVisDyna& Manager = Zone.GetMgrVisDyna();
    const CMwNodRef<CPlugSolid2Model> Model = new CPlugSolid2Model;
};

} // namespace

TEST_F(MovingModels, AModelAddedTwiceTakesTwoReleases)
{
    // Takes row 0 and is not released, so the model under test gets row 1.
    Manager.AddModel(*new CPlugSolid2Model);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Manager.AddModel(*Model), 1u);
    // After two adds, the first release leaves one user and the row stays; the second leaves none,
    // and ReleaseUnusedModels frees it.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Manager.GetModels()[1].Source, Model);
        Manager.ReleaseModel(*Model);
        Manager.ReleaseUnusedModels();
    }
    // Only the fixture holds the model now, and the next new model gets the freed row 1.
    EXPECT_EQ(Model->GetRefCount(), 1u);
    EXPECT_EQ(Manager.AddInstanceOfModel(*Model, {}), kNoPlace);
    EXPECT_EQ(Manager.AddModel(*new CPlugSolid2Model), 1u);
}

TEST_F(MovingModels, IdsOfRemovedInstancesAreReused)
{
    const u32 row = Manager.AddModel(*Model);
    // Takes a copy of the id, since RemoveInstance overwrites it, and returns the length of the
    // list with its unused records.
    const auto remove = [&](u32 id) {
        Manager.RemoveInstance(&id);
        EXPECT_EQ(id, kNoPlace);
        return Manager.GetInstances().size();
    };
    for (u32 id = 0; id < 3; ++id) EXPECT_EQ(Manager.AddInstance(row, {}), id);
    // Removal at the end shortens the list. The ids cut off must not also count as free, or the
    // next ones would not be 1 and 2.
    EXPECT_EQ(remove(2), 2u);
    EXPECT_EQ(remove(1), 1u);
    for (u32 id = 1; id < 3; ++id) EXPECT_EQ(Manager.AddInstance(row, {}), id);

    // Record 0 is followed by used ones, so the list keeps its length. The second 0, 7 and
    // kNoPlace name no instance and change nothing.
    for (u32 old : { 0u, 0u, 7u, kNoPlace }) {
        EXPECT_EQ(remove(old), 3u);
        Manager.SetInstanceLocation(old, PlaceAt({ 1, 1, 1 }));
    }
    // Although removed twice, 0 is given out only once.
    EXPECT_EQ(Manager.AddInstance(row, {}), 0u);
    EXPECT_EQ(Manager.AddInstance(row, {}), 3u);
}

TEST_F(MovingModels, InstanceHasItsOwnLevelOfDetailAndPose)
{
    Model->LodVertexCounts = { 100, 50, 10 };
    Model->Kind = CPlugSolid2Model::kCar;
    Model->Flags.CanHideJoints = true;
    Model->Skel = new CPlugSkel;
    Model->Skel->AddJoint(CMwId("Hub"), kNoJoint, PlaceAt({ 1, 2, 3 }));
    const u32 row = Manager.AddModel(*Model);
    // Pairs of lodValue and expected level: 60 gives the level with 50 vertices, 5 is below all
    // counts and gives the last level, and 0, the default, gives the first.
    const std::pair<u32, u32> cases[] = { { 0, 0 }, { 120, 0 }, { 60, 1 }, { 20, 2 }, { 5, 2 } };
    for (const auto& [value, level] : cases)
        EXPECT_EQ(Manager.FindInstance(Manager.AddInstance(row, {}, value))->VisCst->Visual.LodIndex, level);

    CHmsSolidVisCst_Dynamic& constants = *Manager.FindInstance(0)->VisCst;
    EXPECT_TRUE(constants.IsKind(EHmsVisKind::SkCar));
    // Changes the pose and the flags, so that the reset has something to restore.
    constants.Visual.JointData.at(0) = {};
    constants.Visual.JointFlags.at(0) = 0;
    constants.Visual.ResetFromModel();
    EXPECT_EQ(constants.Visual.JointData[0], PlaceAt({ 1, 2, 3 }));
    EXPECT_EQ(constants.Visual.JointFlags[0], 1u);
}

TEST_F(MovingModels, HidesGeomsOnlyIfTheModelAllowsIt)
{
    for (bool isVisible : { true, false })
        Model->ShadedGeoms.push_back({ -1, ~0u, RandomMesh(3).Get(), {}, isVisible });
    // Without CanHideGeoms, the flag of the hidden geom is ignored: GeomVisible stays empty and
    // its tree is visible.
    for (bool counts : { true, false }) {
        Model->Flags.CanHideGeoms = counts;
        EXPECT_EQ(SHmsDynaVisual(*Model).GeomVisible, counts ? std::vector<u32>({ 1, 0 }) : std::vector<u32>());
        const CMwNodRef<CPlugSolid> solid = CHmsMgrVisDyna::BuildSolidFromModel(*Model);
        const CPlugTree& hidden = *solid->GetTree()->GetChilds().at(1);
        EXPECT_EQ(hidden.Flags.IsVisible, !counts);
        EXPECT_EQ(hidden.Flags.IsShadowCaster, !counts);
        EXPECT_TRUE(solid->GetTree()->GetChilds()[0]->Flags.IsVisible);
    }
}

TEST_F(MovingModels, LightsFollowTheirInstanceAndLeaveWithIt)
{
    AddLamp({ 0, 0, 2 });
    u32 id = Manager.AddInstance(Manager.AddModel(*Model), PlaceAt({ 10, 0, 0 }));
    const auto& lights = Zone.CorpusLights[GxLight::Ball];
    ASSERT_EQ(lights.size(), 1u);
    EXPECT_TRUE(lights[0]->Light->IsActive);
    EXPECT_NEARLY(lights[0]->Location.Transl, (GmVec3{ 10, 0, 2 }));
    // The half turn takes the lamp from z = 2 to z = -2.
    Manager.SetInstanceLocation(id, PlaceAt({ 20, 0, 0 }, kPi));
    EXPECT_NEARLY(lights[0]->Location.Transl, (GmVec3{ 20, 0, -2 }));

    // Keeps the light alive after RemoveInstance, so that its ItemContainer can still be read.
    const CMwNodRef<CHmsLight> held = lights[0]->Light;
    EXPECT_TRUE(held->ItemContainer);
    Manager.RemoveInstance(&id);
    EXPECT_TRUE(lights.empty());
    EXPECT_FALSE(held->ItemContainer);
    // this instance is not removed, so that it is still there when the zone is destroyed
    Manager.AddInstanceOfModel(*Model, {});
}

TEST_F(MovingModels, BuildsASolidWithTheLevelsOfDetailOfTheModel)
{
    Model->LodDistances = { 30 };
    // Bit n of the mask stands for level n. The first two meshes each belong to one level and go
    // into the mip, split at distance 30; the third is in all levels and becomes a child of its
    // own.
    for (u32 mask : { 1u, 2u, ~0u }) Model->ShadedGeoms.push_back({ -1, mask, RandomMesh(3).Get() });
    AddLamp({ 0, 0, 2 });
    const CMwNodRef<CPlugSolid> solid = CHmsMgrVisDyna::BuildSolidFromModel(*Model);

    const auto& children = solid->GetTree()->GetChilds();
    ASSERT_EQ(children.size(), 3u);
    const auto& mip = dynamic_cast<CPlugTreeVisualMip&>(*children[0]);
    EXPECT_EQ(mip.SelectLevel(29)->GetChilds().at(0)->Visual, Model->ShadedGeoms[0].Visual);
    EXPECT_EQ(mip.SelectLevel(31)->GetChilds().at(0)->Visual, Model->ShadedGeoms[1].Visual);
    EXPECT_EQ(children[1]->Visual, Model->ShadedGeoms[2].Visual);
    EXPECT_EQ(dynamic_cast<CPlugTreeLight&>(*children[2]).PlugLight, Model->Lights[0].Light);
    EXPECT_NEARLY(solid->GetTree()->BBox, Model->GetBox());
}
