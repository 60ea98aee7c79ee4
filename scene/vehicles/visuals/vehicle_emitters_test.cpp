/*
 * Checks where a vehicle's particles appear in the world, with small car solids built in code and
 * the vehicle moved 10 along x. Both tests fill a look, build its quality from a solid, make a
 * visual and a rig from that, and then create the emitters. The order matters, as the visual is
 * made from the solid that BuildQualityFromSolid fills in. Each expected position is a place in
 * the car plus the car's translation.
 */
#include "scene/vehicles/visuals/vehicle_emitters.h"

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/light.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/vehicle/vehicle_body.h"
#include "scene/particles/mgr_particle.h"
#include "tests/car_solids.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(VehicleEmitters, GlassShardsAppearAtTheBrokenPane)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& particles = static_cast<CSceneMgrParticle&>(*scene->CreateManager(ClassIdOf<CSceneMgrParticle>));
    const CMwNodRef<CPlugParticleEmitterModel> glass = new CPlugParticleEmitterModel;
    CPlugParticleEmitterSubModel& shards =
        *glass->ParticleEmitterSubModels.emplace_back(new CPlugParticleEmitterSubModel);
    shards.StandardRenderMode = CPlugParticleEmitterSubModel::EStandardRender::Triangle;
    shards.MaxParticleCount = 100;
    shards.Life = 100;

    const CMwNodRef<CPlugVehicleVisModel> look = new CPlugVehicleVisModel;
    look->VisModelShared = new CPlugVehicleVisModelShared;
    look->VisModelShared->GlassSmashParticleModel = glass;
    CFastString messages;
    ASSERT_TRUE(BuildQualityFromSolid(look->VisModelShared.Get(),
                                      *MakeCarSolid({ { "gLDoor", MakeBoxVisual(), { {}, { 1, 0.8f, 0.5f } } } }), {},
                                      look->InstanceQuality, messages))
        << messages;
    const SHmsDynaVisual visual(*look->InstanceQuality.Solid);
    const CVehicleRig rig(*look, nullptr, 1, visual);
    CVehicleEmitters emitters(*look, &rig, { .DetailLevel = 1 }, particles);
    SVehicleVisState state;
    state.Location.Transl = { 10, 0, 0 };
    // The solid's only part, gLDoor, provides pane 0. The pane breaks at time 0 with no velocity,
    // and the particles are updated to that same time, so the shards are still where they started.
    emitters.BreakPane(0, state, {}, 0);
    particles.Update(0);
    GmBoxAligned box;
    // With one triangle for each shard, 36 vertices are 12 triangles, as many as the six faces of
    // a box need. Together they should span the pane, so the centre of their bounds is compared.
    for (const SPlugVisual3DVertex& corner :
         static_cast<CPlugVisual3D&>(*particles.FindGroup(shards)->GetVisual()).GetVertexArray().first(36))
        box.AddBox({ corner.Pos, {} });
    // The pane lies at x = 1 in the car and the car at x = 10, hence 11; y and z stay as they are
    // in the car.
    EXPECT_LT(Length(box.Center - GmVec3{ 11, 0.8f, 0.5f }), 1e-3f) << box.Center.x << ' ' << box.Center.y;
}

// The body of a car has no lights at its rear, only locators that mark their places. Light trails must begin there.
TEST(VehicleEmitters, TrailsBeginAtTheRearLights)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& particles = static_cast<CSceneMgrParticle&>(*scene->CreateManager(ClassIdOf<CSceneMgrParticle>));
    const CMwNodRef<CPlugVehicleVisModel> look = new CPlugVehicleVisModel;
    CPlugVehicleVisModelShared& shared = *(look->VisModelShared = new CPlugVehicleVisModelShared);
    shared.Look.LightRear = new CPlugLight;
    SPlugVehicleRigNames entry;
    for (const char* name : { "RLLight", "RRLight" }) {
        entry.Lights.push_back({ .Light = CMwId(name), .IsRear = true });
        const CMwNodRef<CPlugVehicleVisEmitterModel> trail = new CPlugVehicleVisEmitterModel;
        // All entries get the same model, so the trail has particles whichever entry is picked.
        trail->ParticleModels.fill(new CPlugParticleEmitterModel);
        trail->Kind = CPlugVehicleVisEmitterModel::LightTrail;
        // The light has just been added, so this is its index: 0 for RLLight, 1 for RRLight.
        trail->Light = s32(entry.Lights.size()) - 1;
        shared.EmitterModels.emplace_back(trail.Get());
    }
    // Copies the entry, so this has to wait until the loop has added both lights.
    shared.SharedEntries = { entry };
    // The places differ only in the sign of x, so swapped lights would fail the test.
    const GmVec3 left{ 0.7f, 0.6f, -2 }, right{ -0.7f, 0.6f, -2 };
    CFastString messages;
    ASSERT_TRUE(BuildQualityFromSolid(&shared,
                                      *MakeCarSolid({ { "sBody" },
                                                      { "RLLight", MakeBoxVisual(), { {}, left } },
                                                      { "RRLight", MakeBoxVisual(), { {}, right } } }),
                                      {}, look->InstanceQuality, messages))
        << messages;
    const SHmsDynaVisual visual(*look->InstanceQuality.Solid);
    const CVehicleRig rig(*look, nullptr, 1, visual);
    CVehicleEmitters emitters(*look, &rig, { .DetailLevel = 1 }, particles);
    SVehicleVisState state;
    state.LightTrailOn = true;
    state.Location.Transl = { 10, 0, 0 };
    emitters.Update({ state, &visual, {}, 10, false });
    // An assertion that ends the test, because GetEmitter below does not check its index.
    ASSERT_EQ(emitters.GetCount(), 2u);
    EXPECT_EQ(emitters.GetEmitter(0).Loc.Transl, left + GmVec3({ 10, 0, 0 }));
    EXPECT_EQ(emitters.GetEmitter(1).Loc.Transl, right + GmVec3({ 10, 0, 0 }));
}
