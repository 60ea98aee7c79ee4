/*
 * Checks how vortex filaments carry smoke, by running whole particle steps on a real scene. The
 * fixture builds a model with a smoke and a filament submodel. The scene tests emit one filament
 * and one smoke particle, call Update, and read the smoke back from the sprites it is drawn with.
 * The last test needs no scene and calls UpdateSegments directly.
 */
#include "scene/particles/vortex_groups.h"

#include "curve/keys.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/particles/mgr_particle.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

using CSubModel = CPlugParticleEmitterSubModel;

namespace {

struct Vortices : testing::Test {
    Vortices()
    {
        Smoke.ParticleEmitterSubModel = CSubModel::EKind::VortexSim_Particle;
        Filaments.ParticleEmitterSubModel = CSubModel::EKind::VortexSim_VortexFilament;
        Filaments.SimulatedSmokeFilamentBaseStrength = 0.1f;
        Filaments.SimulatedSmokeFilamentStrengthOverLife = nullptr;
        for (CSubModel* sub : { &Smoke, &Filaments }) sub->SpawnCond = CSubModel::ESpawnCond::None;
        // The tests change Smoke and Filaments after this call, and expect the groups to follow
        // the new settings.
        Particles.AcquireModelGroups(*Model);
    }
    // Emits a filament that reaches from `position` 5 m along z.
    void EmitFilament(u32 time, const GmVec3& position) { Emit(Filaments, time, position); }
    void EmitSmoke(u32 time, const GmVec3& position) { Emit(Smoke, time, position); }
    std::vector<GmVec3> GetSmoke()
    {
        // The places come from the visual, so they are those of the latest Update; an emission
        // after it is not seen here.
        const auto& sprites = static_cast<const CPlugVisualSprite&>(*Particles.FindGroup(Smoke)->GetVisual());
        std::vector<GmVec3> positions;
        for (u32 i = 0; i < sprites.GetOwnVertexCount(); ++i) positions.push_back(sprites.GetSprite(i).Position);
        return positions;
    }

    // The members are initialised in this order: Particles needs Scene, and Smoke and Filaments
    // need Model.
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CSceneMgrParticle& Particles = *Scene->GetManager<CSceneMgrParticle>();
    const CMwNodRef<CPlugParticleEmitterModel> Model = new CPlugParticleEmitterModel;
    CSubModel& Smoke = *Model->ParticleEmitterSubModels.emplace_back(new CSubModel);
    CSubModel& Filaments = *Model->ParticleEmitterSubModels.emplace_back(new CSubModel);

private:
    void Emit(CSubModel& sub, u32 time, const GmVec3& position)
    {
        SSceneParticleEmitterState state;
        state.Loc.Transl = position;
        Particles.FindGroup(sub)->EmitOne(time, state, nullptr);
    }
};

} // namespace

TEST_F(Vortices, TurnTheSmokeAroundThem)
{
    EmitFilament(0, {});
    EmitSmoke(0, { 1, 0, 2.5f });
    // Smoke 1 m beside the middle of the filament, as z = 2.5 is half of its 5 m.
    Particles.Update(1);
    ASSERT_EQ(GetSmoke().size(), 1u);
    EXPECT_NEARLY((GetSmoke()[0] - GmVec3{ 1, 0, 2.5f }) * 40, (GmVec3{ 0, 0.23138f, 0 })); // a step takes 1/40 s
    Particles.Update(1000);
    EXPECT_TRUE(GetSmoke().empty());
}

TEST_F(Vortices, DoNotMoveSmokeBeyondTheirInfluenceRadius)
{
    Filaments.SimulatedSmokeInfluenceRadius = 10;
    Smoke.SimulatedSmokeGravity = 4;
    EmitFilament(0, {});
    EmitSmoke(0, { 11, 0, 2.5f });
    Particles.Update(1);
    // One step of 25 ms at 4 m/s gives 4 / 40 = 0.1 m downwards. The comparison is exact, so even
    // a slight swirl would fail it.
    EXPECT_EQ(GetSmoke()[0], (GmVec3{ 11, -0.1f, 2.5f }));
}

TEST_F(Vortices, StrengthFollowsItsCurveOverTheirLife)
{
    Filaments.SimulatedSmokeFilamentStrengthOverLife = MakeCurve({ { 0, 0 }, { 1, 2 } });
    EmitFilament(0, {});
    EmitSmoke(0, { 1, 0, 2.5f });
    Particles.Update(750);
    // At 750 of 1000 ms the curve from 0 to 2 has reached 0.75 * 2 = 1.5.
    EXPECT_NEARLY((GetSmoke()[0] - GmVec3{ 1, 0, 2.5f }) * 40, (GmVec3{ 0, 0.23138f * 1.5f, 0 }));
}

TEST_F(Vortices, StayFiniteIfPointsOfAFilamentCoincide)
{
    SSceneVortexFilament filament;
    // The default of 0 would hide a core that gets scaled by mistake.
    for (auto& segment : filament.Segments) segment.Core = 1;
    for (u32 i = 0; i < 6; ++i) filament.Points[i] = { 0, 0, float(i / 2) }; // two points at each place
    // The second round starts from what the first one stored for the segments without length.
    for (u32 round = 0; round < 2; ++round) {
        filament.UpdateSegments();
        for (u32 i = 0; i < 5; ++i) {
            EXPECT_EQ(filament.Segments[i].Core, 1) << i;
            EXPECT_EQ(filament.Segments[i].Direction, (GmVec3{ 0, 0, i % 2 ? -1.f : 0 })) << i;
        }
    }
}
