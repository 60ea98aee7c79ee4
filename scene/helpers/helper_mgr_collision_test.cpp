/*
 * Runs helpers against small scenes and checks the vertices that they leave in the draw set. The
 * fixture holds a scene with a collision zone and two drawers, one for the overlay and one inside
 * the scene. Its Draw calls a helper directly and keeps the set for inspection, without a flush.
 * Further tests use the surface drawer alone, or let Scene->Update create and remove the helpers
 * by their switches.
 */
#include "scene/helpers/helper_mgr_collision.h"

#include "hms/mgr_vis_env_map.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/sound/sound.h"
#include "plug/weapon/bullet_model.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/characters/mgr_char_phy.h"
#include "scene/helpers/surface_drawing.h"
#include "scene/pocs/sound_manager.h"
#include "scene/scene_phy.h"
#include "tests/collision_shapes.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

struct HelperViews : testing::Test {
    HelperViews() { Scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>); }
    CHmsCollZone& Zone() { return *Scene->ScenePhy->MgrCollision; }
    void Draw(CSceneHelperMgr& view)
    {
        Overlay.TakeDrawSet();
        // The shapes stay readable through `Set` until the next call, which takes a set without
        // them.
        Set = &InScene.TakeDrawSet();
        view.Draw(*Scene, Overlay.TakeDrawSet(), *Set);
    }

    // Declared before the drawers because InScene is built from it. The drawers are then also
    // destroyed before this reference is released.
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CSceneHelperDrawer Overlay{ 2 }, InScene{ *Scene };
    const SSceneHelperDrawSet* Set = nullptr;
};

} // namespace

TEST_F(HelperViews, CollisionSurfacesAreShownByGroup)
{
    // Each floor has its group number as its half size, so a size found among the vertices tells
    // which group was drawn.
    for (const u32 group : { 1, 2, 3, 4 })
        Zone().AddItem(Floor(float(group)), 0, nullptr, EHmsCollCategory::Static, group, { {}, { 0, 9, 0 } });
    Zone().UpdateStatic();
    const CMwNodRef<CSceneHelperMgrCollision> view = new CSceneHelperMgrCollision;
    // Returns the half sizes of the floors that are shown.
    const auto getShown = [&] {
        Draw(*view);
        std::vector<float> shown;
        // DrawOverlay is on by default, so the surfaces land in Triangles1. The floors are centred
        // at z = 0, so their largest z is their half size.
        for (const SPlugVisual3DVertex& vertex : Set->Triangles1->GetVertexArray())
            if (std::ranges::count(shown, vertex.Pos.z) == 0 && vertex.Pos.z > 0) shown.push_back(vertex.Pos.z);
        return shown;
    };
    EXPECT_EQ(getShown(), std::vector{ 3.f });
    view->SetMemberText("CollisionGroup", u"None");
    EXPECT_EQ(getShown(), (std::vector{ 1.f, 2.f, 3.f, 4.f }));
    // Modes 1 to 3 replace the group None with Actor, Detection and TrafficSimple, which are 3, 1
    // and 2.
    for (const float shown : { 3.f, 1.f, 2.f }) {
        view->NextMode();
        EXPECT_EQ(getShown(), std::vector{ shown });
    }
    view->NextMode(); // shows only the surfaces of the map that are near InterAABBCenter
    // The box reaches only 1 from its centre, and the floors are at a height of 9.
    EXPECT_TRUE(getShown().empty());
    view->SetMemberText("InterAABBCenter", u"0 9 0");
    EXPECT_EQ(getShown(), std::vector{ 4.f });
    Scene->ScenePhy->CreateManager(ClassIdOf<CSceneMgrCharPhy>);
    SCharPhyRecord& player = *Scene->ScenePhy->MgrCharPhy->CreateRecord();
    // The position of the new character replaces the centre set by text, so the floor is out of
    // reach again until the character moves to it.
    EXPECT_TRUE(getShown().empty());
    player.State.Pos = { 0, 9, 0 };
    EXPECT_EQ(getShown(), std::vector{ 4.f });
    // Back at the first mode, the group None set above applies again, and the box no longer hides
    // anything.
    view->NextMode();
    EXPECT_EQ(getShown().size(), 4u);
    view->SetMemberText("DrawSurfaceOnlyMaterialId", u"2");
    EXPECT_TRUE(getShown().empty());
    view->SetMemberText("DrawStats", u"True");
    // Has no expectation on the texts: it only runs the code that prints the table.
    Draw(*view);
}

TEST_F(HelperViews, CollisionSurfacesFarFromTheOriginAreShown)
{
    Zone().AddItem(Floor(16), 0, nullptr, EHmsCollCategory::Static, 3, { {}, { 500, 0, 0 } });
    Zone().UpdateStatic();
    Draw(*CMwNodRef<CSceneHelperMgrCollision>(new CSceneHelperMgrCollision));
    // With UseInterAABB off, the distance of 500 from the centre of the box plays no part.
    EXPECT_FALSE(Set->Triangles1->GetVertexArray().empty());
}

TEST_F(HelperViews, EllipsoidsAreShownAtTheirPlace)
{
    GmSurfEllipsoid wheel;
    wheel.Radii = { 0.5f, 1, 2 };
    const CMwNodRef<CPlugVisualIndexedTriangles> triangles = new CPlugVisualIndexedTriangles;
    CSceneSurfaceDrawer().Draw(*triangles, wheel, { GmMat3().SetRotYQuarterTurns(1), { 4, 5, 6 } }, { 1, 1, 1, 1 });
    triangles->ComputeBBox();
    // A quarter turn about y swaps the extents along x and z, so the radii 0.5, 1, 2 become the
    // half sizes 2, 1, 0.5.
    EXPECT_NEARLY(triangles->GetBBox(), (GmBoxAligned{ { 4, 5, 6 }, { 2, 1, 0.5f } }));
}

TEST_F(HelperViews, SurfaceDrawerStopsAtTheMaximumOfIndices)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> triangles = new CPlugVisualIndexedTriangles;
    // Leaves room for a single triangle. The first round fills it, and later draws must not add an
    // index.
    triangles->GetIndices().resize(CSceneSurfaceDrawer::kMaxIndices - 3);
    CSceneSurfaceDrawer drawer;
    for (u32 i = 0; i < 3; ++i) {
        drawer.Draw(*triangles, *Floor(1), {}, { 1, 1, 1, 1 });
        drawer.Draw(*triangles, *Ball(1), {}, { 1, 1, 1, 1 });
        EXPECT_EQ(triangles->GetIndexCount(), CSceneSurfaceDrawer::kMaxIndices);
    }
    EXPECT_TRUE(drawer.DrawnSurfaceIds[u32(ESurfaceId::Concrete)]);
}

TEST_F(HelperViews, AreSeenWhileTheirSwitchIsOn)
{
    Scene->ScenePhy->CreateManager(ClassIdOf<CSceneMgrBulletPhy>);
    CSceneMgrBulletPhy& bullets = *Scene->ScenePhy->MgrBulletPhy;
    const CMwNodRef<CPlugBulletModel> model = new CPlugBulletModel;
    bullets.BulletModels->Add(model.Get());
    bullets.AddBullet(bullets.AddGun(0)).StartVelocity = { 0, 0, 100 };
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    Scene->GetManager<CSceneSoundManager>()->CreateSoundSource(sound.Get(), EAudioBalanceGroup::Guns, 0, {}, {}, false);

    Scene->SetMemberText("Helpers_BulletPhy", u"True");
    Scene->SetMemberText("Helpers_Sound", u"True");
    Scene->Update(1000, 0);
    ASSERT_TRUE(Scene->Helpers.Managers[8]);
    ASSERT_TRUE(Scene->Helpers.Managers[7]);
    Draw(*Scene->Helpers.Managers[8]);
    const std::span<const SPlugVisual3DVertex> line = Set->Lines1->GetVertexArray();
    // A bullet without a radius is drawn as a line from where it is now to where it will be in 10 ms.
    ASSERT_EQ(line.size(), 2u);
    // At 100 per second the bullet is at 100 after 1000 ms, and 10 ms add 1.
    EXPECT_NEAR(line[0].Pos.z, 100, 1e-3f);
    EXPECT_NEAR(line[1].Pos.z, 101, 1e-3f);
    Draw(*Scene->Helpers.Managers[7]);
    EXPECT_GT(Set->Triangles0->GetIndexCount(), 0u);

    Scene->SetMemberText("Helpers_VisEnvMap", u"True");
    Scene->Update(1005, 0);
    // The switch alone is not enough: the helper appears in the first Update after the zone has a
    // manager for it to show.
    EXPECT_FALSE(Scene->Helpers.Managers[9]) << "no renderer";
    Scene->GetDefaultZone()->MgrVisEnvMap = new CHmsMgrVisEnvMap;
    Scene->GetDefaultZone()->MgrVisEnvMap->ProbePositions = { { 1, 2, 3 }, { 4, 5, 6 } };
    Scene->Update(1006, 0);
    ASSERT_TRUE(Scene->Helpers.Managers[9]);
    Draw(*Scene->Helpers.Managers[9]);
    // Two probes with three axes of two ends each make 12 vertices.
    EXPECT_EQ(Set->Lines0->GetVertexArray().size(), 12u) << "three axes for each probe";

    Scene->ScenePhy->DeleteManager(ClassIdOf<CSceneMgrBulletPhy>);
    Scene->Update(1010, 0);
    // The switch is still on, but the helper has to go along with the manager whose data it draws.
    EXPECT_FALSE(Scene->Helpers.Managers[8]);
}
