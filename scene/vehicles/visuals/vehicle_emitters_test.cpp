#include "scene/vehicles/visuals/vehicle_emitters.h"

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/vehicle/vehicle_body.h"
#include "scene/particles/mgr_particle.h"
#include "tests/car_solids.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(VehicleEmitters, GlassBreaksWhereItIs)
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
                                      *MakeCarSolid({ { "gLDoor", MakePiece(), { {}, { 1, 0.8f, 0.5f } } } }), {},
                                      look->InstanceQuality, messages))
        << messages;
    const SHmsDynaVisual visual(*look->InstanceQuality.Solid);
    const CVehicleRig rig(*look, nullptr, 1, visual);
    CVehicleEmitters emitters(*look, &rig, { .DetailLevel = 1 }, particles);
    SVehicleVisState state;
    state.Location.Transl = { 10, 0, 0 };
    emitters.BreakPane(0, state, {}, 0);
    particles.Update(0);
    GmBoxAligned box;
    for (const SPlugVisual3DVertex& corner :
         static_cast<CPlugVisual3D&>(*particles.FindGroup(shards)->GetVisual()).GetVertexArray().first(36))
        box.AddBox({ corner.Pos, {} });
    EXPECT_LT(Length(box.Center - GmVec3{ 11, 0.8f, 0.5f }), 1e-3f) << box.Center.x << ' ' << box.Center.y;
}
