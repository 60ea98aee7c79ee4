/*
 * Checks the body manager on a tiny map by calling Simulate with chosen steps and looking at the
 * body's phase, pose, target and ammo. The fixture builds the scene, zone, clips and graph, and
 * Run moves its clock. As the seed is fixed, runs with the same steps repeat exactly, but the
 * tests still avoid assuming at which spot the body starts.
 */
#include "hms/physics/coll_zone.h"
#include "plug/character/body_path.h"
#include "plug/character/char_phy_model.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/characters/bodies/helper_mgr_body.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/scene3d.h"
#include "tests/character_model.h"

namespace {

// A map with two spots, 10 m apart, and a path of 5 seconds between them.
struct SBodies {
    SBodies()
    {
        Scene->OnCreate();
        // The visual manager has to exist before StartBodies, which hands it the animation file,
        // and before the first body asks for its visible character.
        Scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
        Manager = static_cast<CSceneMgrBody*>(Scene->CreateManager(ClassIdOf<CSceneMgrBody>));
        Zone->Init(16, 16, 16);
        for (const char* clip : { "SitEnter", "SitIn", "SitExit" }) AddRestClip(*File, clip, 10, false);
        File->PhasedClips.push_back(
            { .Name = CMwId("Sit"), .ClipNames = { CMwId("SitEnter"), CMwId("SitIn"), CMwId("SitExit") } });
        const CMwNodRef<CPlugBodyGraph> graph = new CPlugBodyGraph;
        const CMwNodRef<CPlugBodyPath> path = new CPlugBodyPath;
        const GmVec3 points[] = { { 0, 0, 0 }, { 0, 0, 10 } };
        const u32 times[] = { 0, 5000 };
        // The path covers 10 m in 5 s, which is 2 m/s. With the default SpeedCoeff of 0.5 the body
        // walks at 1 m/s and needs 10 s.
        path->SetPath(points, times);
        const auto first = graph->AddVertex(0), second = graph->AddVertex(1);
        graph->AddEdge(first, second, path.Get());
        Manager->Init({ .BulletMgr = Bullets.Get(),
                        .CollZone = Zone.Get(),
                        .PhyModel = new CPlugCharPhyModel,
                        .VisParams = new CSceneBodyVisParams(*Scene, *CSceneGlobalMgrCharVis::Get().GetHandle(*Model)),
                        .Graph = graph.Get(),
                        .AnimFile = File.Get(),
                        .Spots = { { .Position = points[0], .ClipName = CMwId("Sit") },
                                   { .Position = points[1], .ClipName = CMwId("Sit") } } });
        Manager->StartBodies();
    }
    // The first call creates the body, and its first step has no elapsed time. The returned
    // reference stays valid over later calls, because the manager keeps the same body until it is
    // stopped. If `ms` is not a multiple of `stepMs`, the clock runs past the end.
    SBody& Run(u32 ms, u32 stepMs = 25, std::span<const SBodyTarget> players = {})
    {
        for (u32 end = Time + ms; Time < end;) Manager->Simulate(Time += stepMs, stepMs, players);
        return *Manager->GetBodies()[0];
    }

    const CMwNodRef<CPlugAnimFile> File = new CPlugAnimFile;
    const CMwNodRef<CPlugCharVisModel> Model = MakeCharVisModel();
    const CMwNodRef<CScene3d> Scene = new CScene3d;
    CMwNodRef<CHmsCollZone> Zone = new CHmsCollZone;
    const CMwNodRef<CSceneMgrBulletPhy> Bullets = new CSceneMgrBulletPhy;
    CSceneMgrBody* Manager;
    u32 Time = 10000;
};

} // namespace

TEST(MgrBody, BodiesPlayTheClipsOfASpotAndWalkToTheNext)
{
    SBodies bodies;
    SBody& body = bodies.Run(25);
    const s32 start = body.LastReachedVertex;
    EXPECT_EQ(body.Phase, SBody::In);
    // The clip of In lasts 1000 ms, and a phase ends as soon as its full duration is reached, so
    // this run ends exactly at the start of Exit.
    EXPECT_EQ(bodies.Run(1000).Phase, SBody::Exit);
    EXPECT_EQ(bodies.Run(1000).Phase, SBody::Walking);
    // SpeedCoeff lets bodies walk half as fast as their path says
    EXPECT_NEAR(Length(bodies.Run(5000).Pose.Vel), 1, 0.05f);
    EXPECT_EQ(bodies.Run(5000).Phase, SBody::Enter);
    EXPECT_NE(body.LastReachedVertex, start);
    EXPECT_NEAR(body.Pose.Pos.z, body.LastReachedVertex ? 10 : 0, 0.01f);

    bodies.Scene->Update(bodies.Time, 0.025f); // the character that is seen plays the clip of the body
    const SSceneCharVisState& state = body.Toy->GetCharVis()->State;
    EXPECT_EQ(state.WeaponInfo >> 8, body.Clip);
    EXPECT_EQ(state.ActionTime, body.ClipStart);
    // The scene is updated at the time of the last step, so the blend weight is 0 and the
    // character stands at the previous pose.
    EXPECT_NEAR(state.Pos.z, body.PrevPose.Pos.z, 1e-5f);
}

// An editor can join the three clips of a spot into one, and leave the other two empty. The body then walks on after
// the first clip.
TEST(MgrBody, BodiesWalkOnAfterTheOnlyClipOfASpot)
{
    SBodies bodies;
    // This has to be set before the first Run, since the first Simulate chooses the start phase
    // from it.
    bodies.File->PhasedClips[0].Value = 1;
    SBody& body = bodies.Run(25);
    EXPECT_EQ(body.Phase, SBody::Enter);
    EXPECT_EQ(bodies.Run(1000).Phase, SBody::Walking);
    EXPECT_EQ(bodies.Run(10000).Phase, SBody::Enter);
}

TEST(MgrBody, BodiesSurviveTheEndOfTheirCollisionZone)
{
    SBodies bodies;
    ASSERT_TRUE(bodies.Run(25).CollItem);
    // The manager only watches the zone and does not keep it alive, so dropping this reference
    // ends it and triggers OnZoneEnds.
    bodies.Zone = nullptr;
    EXPECT_FALSE(bodies.Run(25).CollItem);
}

TEST(MgrBody, WalkedDistanceDoesNotDependOnTheTimeStep)
{
    SBodies slow, fast;
    const SBody &a = slow.Run(10000, 100), &b = fast.Run(10000, 10);
    EXPECT_EQ(a.Phase, SBody::Walking);
    // The first step counts no time, so the bodies live for 9900 and 9990 ms. After 2000 ms of
    // clips they have walked 7.9 and 7.99 m, and the difference of 0.09 m is just within the
    // tolerance.
    EXPECT_NEAR(a.Pose.Pos.z, b.Pose.Pos.z, 0.1f);
}

TEST(MgrBody, BodiesShootFarTargetsOnlyWithEnoughAmmo)
{
    for (const u32 ammo : { 2u, 1u }) {
        SBodies bodies;
        SBody& body = bodies.Run(25);
        body.Ammo = ammo;
        // The lower maximum keeps UpdateGun from adding a round before the shot. Both cases end
        // with one round: two rounds allow a shot at band 2, while a single one is held back.
        bodies.Manager->MaxAmmo = ammo;
        const SBodyTarget player = { body.Pose.Pos + GmVec3{ 20, 0, 0 }, 1 };
        bodies.Run(25, 25, { &player, 1 });
        EXPECT_EQ(body.DistanceBand, 2u);
        EXPECT_EQ(body.Ammo, 1u);
        EXPECT_EQ(body.Gun->IsTriggerHeld, ammo == 2);
        EXPECT_NEAR(body.Pose.Yaw, kPi / 2, 0.01f);
    }
}

TEST(MgrBody, BodiesForgetTargetsUnseenForThreeSeconds)
{
    SBodies bodies;
    SBody& body = bodies.Run(25);
    const SBodyTarget player = { { 3, 0, 0 }, 1 };
    bodies.Run(25, 25, { &player, 1 });
    // Exactly 3000 ms after the last sight the target is still remembered, because only a longer
    // time counts. The extra millisecond below makes it 3001.
    bodies.Run(3000, 1000);
    EXPECT_TRUE(body.HasTarget);
    EXPECT_FALSE(body.SeesTarget);
    bodies.Run(1, 1);
    EXPECT_FALSE(body.HasTarget);
}

TEST(MgrBody, StopBodiesRemovesAllTheirObjects)
{
    SBodies bodies;
    bodies.Run(25);
    // The zone is updated before its leaves are counted, both after adding the item and after
    // removing it.
    bodies.Zone->UpdateAll();
    EXPECT_EQ(bodies.Scene->Mobils.size(), 1u);
    EXPECT_EQ(bodies.Bullets->GetGuns().size(), 1u);
    EXPECT_EQ(bodies.Zone->GetLeaves(EHmsCollCategory::Continuous).size(), 1u);
    bodies.Manager->StopBodies();
    bodies.Zone->UpdateAll();
    EXPECT_TRUE(bodies.Scene->Mobils.empty());
    EXPECT_TRUE(bodies.Scene->GetManager<CSceneMgrCharVis>()->GetInstances().empty());
    EXPECT_TRUE(bodies.Bullets->GetGuns().empty());
    EXPECT_TRUE(bodies.Zone->GetLeaves(EHmsCollCategory::Continuous).empty());
}

TEST(MgrBody, HelperDrawsPathsSpotsAndLinesOfSight)
{
    SBodies bodies;
    SBody& body = bodies.Run(25);
    const SBodyTarget player = { body.Pose.Pos + GmVec3{ 20, 0, 0 }, 1 };
    bodies.Run(25, 25, { &player, 1 });
    CSceneHelperMgrBody helper;
    ASSERT_TRUE(helper.CanShow(*bodies.Scene));
    CSceneHelperDrawer drawer(2);
    const auto draw = [&] {
        const SSceneHelperDrawSet& set = drawer.TakeDrawSet();
        helper.Draw(*bodies.Scene, set, set);
        return std::pair(set.Lines0->GetIndexArray().size() / 2, set.Triangles0->GetIndexArray().size() > 0);
    };
    // The line of sight is drawn as three lines, which end after 5, 12 and 20 m. The path adds none: it has only two
    // points, and every fourth point is drawn.
    EXPECT_EQ(draw(), std::pair(size_t(3), true));
    // With every point drawn, the two points of the path give one more line: 3 + 1 = 4.
    helper.PathPointStep = 1;
    EXPECT_EQ(draw().first, 4u);
    helper.DrawShapes = helper.DrawVelocity = helper.DrawAim = helper.DrawWeapon = true;
    EXPECT_GT(draw().first, 6u);
    helper.Enabled = false;
    EXPECT_EQ(draw(), std::pair(size_t(0), false));
}
