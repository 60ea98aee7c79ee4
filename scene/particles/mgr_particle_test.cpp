/*
 * Checks particle emission, motion, drawing and clean-up by driving a scene's particle manager
 * with explicit clock values in milliseconds. The main fixture builds a scene and a model with one
 * sub model. A test changes that sub model, starts emitters, moves them and calls Update, then
 * reads the result back from the group's visual or its shown count. Expected values are worked out
 * by hand from times and distances, so they depend on the order of the Update calls. A second
 * fixture adds decals and a table of impact effects per surface material.
 */
#include "scene/particles/mgr_particle.h"

#include "audio/buffer_keeper.h"
#include "audio/engine.h"
#include "core/log.h"
#include "gx/light_ball.h"
#include "hms/item.h"
#include "hms/particle_node.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/shading/shader_apply.h"
#include "plug/sound/sound_multi.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "tests/allocations.h"
#include "tests/fixtures.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

using CSubModel = CPlugParticleEmitterSubModel;

namespace {

// Birth size is kept apart from the emitter's intensity here, so a test that doesn't set an
// intensity still gets the sub model's own size.
CMwNodRef<CPlugParticleEmitterModel> NewModel()
{
    const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
    model->ParticleEmitterSubModels.emplace_back(new CSubModel)->SizeBirthUseIntensity = false;
    return model;
}

// The scene must be created before its manager, which the constructor does in that order. Tests
// edit Sub before they call Start, because Start acquires the groups that are built from it.
class SceneParticles : public testing::Test {
protected:
    SceneParticles()
    {
        Scene->OnCreate();
        Particles = static_cast<CSceneMgrParticle*>(Scene->CreateManager(ClassIdOf<CSceneMgrParticle>));
        Sub.MaxParticleCount = 1000;
        // The life is in seconds, so a particle lasts 100,000 ms. Unless a test shortens it, no
        // particle dies and counts only grow.
        Sub.Life = 100;
    }

    // Groups are acquired before the emitter exists, and the position is set before activation, so
    // the first particle is born there and not at the origin. Each call acquires the model once
    // more, so two calls need two releases.
    SSceneParticleEmitter& Start(u32 time = 0, const GmVec3& position = {})
    {
        Particles->AcquireModelGroups(*Model);
        SSceneParticleEmitter& emitter = Particles->CreateEmitterInstance(*Model);
        emitter.Loc.Transl = position;
        emitter.SetActive(true, time);
        return emitter;
    }
    // The emitter's path during a frame runs from its place at the previous update to the one set
    // here. Particles born between the two frames are spread over that path.
    void Move(SSceneParticleEmitter& emitter, const GmVec3& position, u32 time)
    {
        emitter.Loc.Transl = position;
        Particles->Update(time);
    }

    // FindGroup gives null for a group that was refused or released, so this may only be called
    // while the group exists.
    SSceneParticleGroup& Group() const { return *Particles->FindGroup(Sub); }
    // The cast holds only for kinds drawn as sprites; the strip and chain tests use Mesh instead.
    // The sprites come in the order of their slots, which is not their age once slots are reused.
    std::vector<CPlugVisualSprite::SSprite> Sprites() const
    {
        const auto& visual = static_cast<const CPlugVisualSprite&>(*Group().GetVisual());
        std::vector<CPlugVisualSprite::SSprite> sprites;
        for (u32 i = 0; i < visual.GetVertexCount(); ++i) sprites.push_back(visual.GetSprite(i));
        return sprites;
    }
    std::vector<float> SpriteXs() const
    {
        std::vector<float> xs;
        for (const auto& sprite : Sprites()) xs.push_back(sprite.Position.x);
        return xs;
    }
    const CPlugVisualIndexedTriangles& Mesh() const
    {
        return static_cast<const CPlugVisualIndexedTriangles&>(*Group().GetVisual());
    }

    const CMwNodRef<CScene3d> Scene = new CScene3d;
    const CMwNodRef<CPlugParticleEmitterModel> Model = NewModel();
    // Refers into Model, so Model has to be declared first. It names the sub model itself, not the
    // list entry, and stays valid when a test adds further sub models.
    CSubModel& Sub = *Model->ParticleEmitterSubModels[0];
    CSceneMgrParticle* Particles;
};

using Floats = std::vector<float>;

} // namespace

// Pins exact random values. A changed generator, or one random draw more or less while a particle
// is born, shows up here.
TEST_F(SceneParticles, SeedsFollowAFixedSequence)
{
    for (u32 seed : { 0, 6552, 3048, 6750, 1067 }) EXPECT_EQ(Particles->CreateEmitterInstance(*Model).Seed, seed);
    Particles->Clear();

    const CMwNodRef<CPlugParticleEmitterModel> plain = new CPlugParticleEmitterModel;
    CSubModel& kind = *plain->ParticleEmitterSubModels.emplace_back(new CSubModel);
    // A group made directly from seed 0, without a manager, so the final seed depends only on the
    // draws of the single EmitOne below.
    const auto group = SSceneParticleGroup::Create(kind, 0);
    group->EmitOne(0, {}, nullptr);
    EXPECT_EQ(group->GetSeed(), 794471793u);
}

TEST_F(SceneParticles, AreTheSameInEachRun)
{
    Sub.Life = 0.5f;
    Sub.LifeVariation = 0.2f;
    Sub.SplashModel->VelLength = 3;
    Sub.SplashModel->PosType = CPlugParticleSplashModel::RandomInEllipsoid;
    // Each call builds its own scene and manager, so the two runs can agree only if nothing random
    // carries over from one to the other.
    const auto run = [this] {
        const CMwNodRef<CScene3d> scene = new CScene3d;
        scene->OnCreate();
        auto& particles = static_cast<CSceneMgrParticle&>(*scene->CreateManager(ClassIdOf<CSceneMgrParticle>));
        particles.AcquireModelGroups(*Model);
        std::vector<SSceneParticleEmitter*> emitters;
        for (u32 i = 0; i < 50; ++i) {
            emitters.push_back(&particles.CreateEmitterInstance(*Model));
            // Starts are staggered by 10 ms, from 0 to 490, so emitters join while the frames are
            // already running.
            emitters.back()->SetActive(true, i * 10);
        }
        std::vector<GmVec3> positions;
        for (u32 frame = 0; frame < 200; ++frame) {
            for (u32 i = 0; i < 50; ++i) emitters[i]->Loc.Transl = { float(frame), float(i), 0 };
            particles.Update(frame * 16);
            const auto& visual = static_cast<CPlugVisual3D&>(*particles.FindGroup(Sub)->GetVisual());
            for (const SPlugVisual3DVertex& vertex : visual.GetVertexArray()) positions.push_back(vertex.Pos);
        }
        return positions;
    };
    const std::vector<GmVec3> first = run();
    // Guards against a comparison of two empty or nearly empty lists, which would be equal for no
    // good reason.
    EXPECT_GT(first.size(), 50000u);
    EXPECT_TRUE(first == run());
}

// The births fall at 1000, 1050 and 1100 ms, not on the frames. The emitter covers 12 units in 120
// ms, so they lie at 0, 12 * 50 / 120 = 5 and 10. At 1120 the last two are 70 and 20 ms old, which
// at one radian per second gives rotations of 0.070 and 0.020.
TEST_F(SceneParticles, AreSpawnedOnTimeBetweenTwoFrames)
{
    Sub.RollSpeedBirth = 1; // particles turn at a known speed, so that their rotation shows their age
    SSceneParticleEmitter& emitter = Start(1000);
    Particles->Update(1000);
    Move(emitter, { 12, 0, 0 }, 1120);
    EXPECT_EQ(SpriteXs(), (Floats{ 0, 5, 10 }));
    EXPECT_NEAR(Sprites()[1].Rotation, 0.070f, 0.001f);
    EXPECT_NEAR(Sprites()[2].Rotation, 0.020f, 0.001f);
    // The next birth is due at 1150, so an update at 1151 brings exactly one more.
    Move(emitter, { 12, 0, 0 }, 1151);
    EXPECT_EQ(SpriteXs().size(), 4u);
}

TEST_F(SceneParticles, AreSpawnedAtFixedDistancesOnTheEmitterPath)
{
    Sub.SpawnCond = CSubModel::ESpawnCond::ActiveFixedDist;
    Sub.SpawnMinDist = 1;
    Sub.RollSpeedBirth = 1;
    SSceneParticleEmitter& emitter = Start();
    Particles->Update(0);
    Move(emitter, { 3.5f, 0, 0 }, 100);
    EXPECT_EQ(SpriteXs(), (Floats{ 0, 1, 2, 3 }));
    // The three new particles share the 100 ms evenly, with births at 33, 66 and 100 ms. The last
    // one therefore has age 0, although it lies half a unit behind the emitter.
    const float ages[] = { 0.1f, 0.067f, 0.034f, 0 };
    for (u32 i = 0; i < 4; ++i) EXPECT_NEAR(Sprites()[i].Rotation, ages[i], 0.001f);

    Move(emitter, { 1e9f, 0, 0 }, 200); // the emitter has jumped, so nothing is emitted on its way
    EXPECT_EQ(SpriteXs().size(), 4u);
    // With a distance of 0 the path can't be divided into steps, so the frame must give one
    // particle and not an endless number.
    Sub.SpawnMinDist = 0;
    Move(emitter, { 0, 0, 0 }, 300);
    EXPECT_EQ(SpriteXs().size(), 5u);
}

// Memory may be taken while the buffers grow, but not once the number of living particles has
// levelled off.
TEST_F(SceneParticles, RunningEmittersAllocateNoMemory)
{
    Sub.Life = 0.5f;
    Sub.Light = new GxLightBall;
    // The second sub model adds the trail mesh to the sprites and lights of the first. It has to
    // be there before Start, which acquires the groups.
    CSubModel& trail = *Model->ParticleEmitterSubModels.emplace_back(new CSubModel);
    trail.ParticleEmitterSubModel = CSubModel::EKind::MultiState;
    trail.MultiStateRenderMode = CSubModel::EMultiStateRender::LightTrail;
    std::vector<SSceneParticleEmitter*> emitters;
    for (u32 i = 0; i < 20; ++i) emitters.push_back(&Start());
    const auto run = [&](u32 from, u32 to) {
        for (u32 time = from; time < to; time += 20) {
            for (SSceneParticleEmitter* emitter : emitters) emitter->Loc.Transl.x = float(time);
            Particles->Update(time);
        }
    };
    // Two seconds are four lives of 0.5 s, so particles already die as fast as they are born
    // before the measurement begins.
    run(0, 2000);
    const CAllocations allocations;
    run(2000, 3000);
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}

// A period of 6 s spans 375 frames of 16 ms, so the waiting time has to carry over from frame to
// frame. Births at 0, 6, 12 and so on up to 60 s make 11, and none has died by then.
TEST_F(SceneParticles, SpawnPeriodMayLastSeconds)
{
    Sub.SpawnPeriod = 6;
    Start();
    for (u32 time = 0; time <= 60016; time += 16) Particles->Update(time);
    EXPECT_EQ(SpriteXs().size(), 11u);
}

// A model emits a single burst if its start and its end are one instant.
TEST_F(SceneParticles, BurstOnceInEachActivation)
{
    // Both times count in milliseconds from the activation, so the burst belongs to the frame at
    // 250 and not to the one at 150.
    Sub.SpawnStartTime = Sub.SpawnEndTime = 200;
    Sub.SplashModel->SplashCount = 3;
    SSceneParticleEmitter& idle = Start();
    // Switched off again before its burst is due at 200 ms, so it must add nothing to the counts
    // below.
    idle.SetActive(false, 0);
    SSceneParticleEmitter& emitter = Start();
    const struct {
        u32 Time, Count;
    } frames[] = { { 0, 0 }, { 150, 0 }, { 250, 3 }, { 300, 3 }, { 1000, 3 } };
    for (const auto& [time, count] : frames) {
        Particles->Update(time);
        EXPECT_EQ(Sprites().size(), count) << time;
    }
    // With the instant moved to 0, a new activation bursts at once, without another wait of 200
    // ms.
    Sub.SpawnStartTime = Sub.SpawnEndTime = 0;
    emitter.SetActive(false, 1000);
    emitter.SetActive(true, 1000); // the emitter is switched off and on again after the frame's update
    Particles->Update(1016);
    Particles->Update(1032);
    // Three old particles and three of the second activation. The update at 1032 must not repeat
    // the burst.
    EXPECT_EQ(Sprites().size(), 6u);
}

// Motion is a closed formula of the age, so it is checked against known values and against small
// steps. Without friction the height after one second is 10 - 9.81 / 2 = 5.095. With friction 1 it
// is -9.81 + 19.81 * (1 - 1/e) = 2.712.
TEST_F(SceneParticles, FallWithGravityAndAirFriction)
{
    const struct {
        // The tiny frictions matter because a formula that divides by the friction loses its
        // precision close to 0. They must still give the height without friction, to within 0.001.
        float Friction, Height;
    } cases[] = { { 0, 5.095f }, { 0.00002f, 5.095f }, { 0.0001f, 5.095f }, { 1, 2.712f } };
    for (const auto& [friction, height] : cases)
        EXPECT_NEAR((SSceneParticleMotion{ {}, { 0, 10, 0 }, { 0, -9.81f, 0 }, friction }.At(1).Position.y), height,
                    0.001f);
    const GmVec3 end = SSceneParticleMotion{ {}, { 1, 10, 0 }, { 0, -9.81f, 0 }, 0.7f }.At(2).Position;
    GmVec3 position, velocity{ 1, 10, 0 };
    // 20,000 steps of 0.0001 s make the same two seconds as the formula. The step error explains
    // the wider tolerance of 0.01.
    for (u32 step = 0; step < 20000; ++step) {
        velocity += (GmVec3{ 0, -9.81f, 0 } - velocity * 0.7f) * 0.0001f;
        position += velocity * 0.0001f;
    }
    EXPECT_LT(Length(position - end), 0.01f);
}

// Six frames emit one particle each, at x = 1 to 6, into four slots. The fifth and sixth overwrite
// slots 0 and 1, which hold the two oldest, so the slot order reads 5, 6, 3, 4.
TEST_F(SceneParticles, ReplaceTheOldest)
{
    Sub.MaxParticleCount = 4;
    Sub.SpawnCond = CSubModel::ESpawnCond::Active;
    SSceneParticleEmitter& emitter = Start();
    for (u32 i = 0; i < 6; ++i) Move(emitter, { float(i + 1), 0, 0 }, i * 51);
    EXPECT_EQ(SpriteXs(), (Floats{ 5, 6, 3, 4 }));
}

// A group of the kind OneParticle shows one particle for each emitter. A particle without an emitter, such as that of
// an impact, is left out.
TEST_F(SceneParticles, FullOneParticleGroupIgnoresFurtherParticles)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::OneParticle;
    Sub.MaxParticleCount = 1;
    Start();
    Particles->Update(0);
    // The only slot belongs to the running emitter. Had this particle taken it, the sprite would
    // stand at 7 and not at 0.
    Particles->EmitModelAt(*Model, 0, { 7, 0, 0 });
    Particles->Update(0);
    EXPECT_EQ(SpriteXs(), Floats{ 0 });
}

// A relative particle keeps the address of its emitter's location. A destroyed emitter must
// therefore stay in memory, counted as ending, until its last particle is dead.
TEST_F(SceneParticles, RelativeParticlesFollowTheirEmitter)
{
    Sub.RelativeToEmitter = true;
    Sub.Life = 1;
    SSceneParticleEmitter& emitter = Start(0, { 1, 0, 0 });
    Particles->Update(0);
    Move(emitter, { 9, 0, 0 }, 10);
    EXPECT_EQ(SpriteXs(), Floats{ 9 });
    Particles->DestroyEmitterInstance(emitter);
    EXPECT_EQ(Particles->GetEndingEmitterCount(), 1u);
    // Death comes at birth + 1000 ms, and the particle is gone at that very instant: still shown
    // at 999, no longer at 1000.
    Particles->Update(999);
    EXPECT_EQ(SpriteXs(), Floats{ 9 });
    Particles->Update(1000);
    EXPECT_EQ(SpriteXs(), Floats());
    EXPECT_EQ(Particles->GetEmitterCount(), 0u);
}

TEST_F(SceneParticles, DisappearWhenTheClockJumpsBack)
{
    Sub.RelativeToEmitter = true;
    SSceneParticleEmitter& emitter = Start(1000);
    // This emitter's start lies ahead of the clock, so at 1000 only the first emitter has a
    // particle.
    Start(5000);
    Particles->Update(1000);
    Particles->DestroyEmitterInstance(emitter);
    // The destroyed emitter still counts, because its relative particle is alive.
    EXPECT_EQ(Particles->GetEmitterCount(), 2u);
    EXPECT_TRUE(Particles->ItemParticles->GetTree()->Flags.IsVisible);
    // Going back from 1000 to 500 drops the particles, and with them the ending emitter that was
    // kept for their sake. With nothing left to draw, the tree is hidden.
    Particles->Update(500);
    EXPECT_EQ(Particles->GetEmitterCount(), 1u);
    EXPECT_FALSE(Particles->ItemParticles->GetTree()->Flags.IsVisible);
    Particles->Update(520);
    EXPECT_EQ(Sprites().size(), 1u); // the particle of the emitter that still exists

    SSceneParticleEmitter& last = Start(520);
    Particles->Update(540);
    // A second jump back, this time while the new emitter still exists and is followed by a
    // particle. The destruction below must then free it at once.
    Particles->Update(0);
    Particles->DestroyEmitterInstance(last); // no particle follows this emitter any more
    EXPECT_EQ(Particles->GetEmitterCount(), 1u);
}

TEST_F(SceneParticles, LightsOfParticlesAreAddedToTheZone)
{
    Sub.Light = new GxLightBall;
    Sub.StandardRenderMode = CSubModel::EStandardRender::LightOnly;
    SSceneParticleEmitter& emitter = Start(0, { 3, 0, 0 });
    // A reference to the zone's own list, so it shows later additions and removals without being
    // fetched again.
    const auto& arrays = Scene->GetDefaultZone()->DynamicLightArrays;
    Particles->Update(0);
    ASSERT_EQ(arrays.size(), 1u);
    ASSERT_EQ(arrays[0]->Balls.size(), 1u);
    EXPECT_EQ(arrays[0]->Balls[0].Position.x, 3);
    Particles->DestroyEmitterInstance(emitter);
    // The array of lights belongs to the group and has to leave the zone with it, or the zone
    // would go on using lights of a group that is gone.
    Particles->ReleaseModelGroups(*Model);
    EXPECT_TRUE(arrays.empty());
}

TEST_F(SceneParticles, AreNotSpawnedWhileTheClockStands)
{
    Sub.SpawnCond = CSubModel::ESpawnCond::Active;
    SSceneParticleEmitter& emitter = Start();
    for (u32 frame = 1; frame <= 5; ++frame) Move(emitter, { float(frame), 0, 0 }, frame * 10);
    const u32 count = Group().GetShownCount();
    // A paused game repeats the same time. Emission must follow the time that has passed and not
    // the number of updates, so 50 calls at 50 ms add nothing.
    for (u32 frame = 0; frame < 50; ++frame) Particles->Update(50);
    EXPECT_EQ(Group().GetShownCount(), count);
    Move(emitter, {}, 60);
    EXPECT_GT(Group().GetShownCount(), count);
}

TEST_F(SceneParticles, MotionEmittersEndWhenTheirMobilLeavesTheScene)
{
    const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
    CSubModel& sub = *model->ParticleEmitterSubModels.emplace_back(new CSubModel);
    const CMwNodRef<CMotionEmitterParticles> motion = new CMotionEmitterParticles;
    motion->SetEmitterModel(model.Get());
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetMotion(motion.Get());
    Scene->AddObject(*mobil);
    // The scene takes the time in milliseconds and the step in seconds. One second with a birth
    // every 50 ms gives about 20 particles, and the range below allows one either way.
    for (u32 time = 0; time <= 1000; time += 20) Scene->Update(time, 0.02f);
    const u32 count = Particles->FindGroup(sub)->GetShownCount();
    EXPECT_TRUE(count >= 19 && count <= 21) << count;
    // The motion has to give back both its emitter and its hold on the groups when its mobil
    // leaves.
    Scene->RemoveObject(*mobil);
    EXPECT_EQ(Particles->FindGroup(sub), nullptr);
    EXPECT_EQ(Particles->GetEmitterCount(), 0u);
}

TEST_F(SceneParticles, ManagerAndEmittersMayEndInAnyOrder)
{
    Sub.RelativeToEmitter = true;
    // This reference keeps the manager in memory after the scene has deleted it, so the emitter
    // can still be given back to it afterwards.
    const CMwNodRef<CSceneMgrParticle> held = Particles;
    SSceneParticleEmitter& emitter = Start();
    Particles->Update(0);
    Scene->DeleteManager(ClassIdOf<CSceneMgrParticle>);
    held->DestroyEmitterInstance(emitter);
    held->ReleaseModelGroups(*Model);

    // The pointer in the fixture still names the deleted manager, so it must be replaced before
    // Start and Sprites use it.
    Particles = static_cast<CSceneMgrParticle*>(Scene->CreateManager(ClassIdOf<CSceneMgrParticle>));
    Start();
    Particles->Update(0);
    EXPECT_EQ(Sprites().size(), 1u);

    CMwNodRef<CMotionEmitterParticles> motion = new CMotionEmitterParticles;
    motion->SetEmitterModel(Model.Get());
    // The same motion goes through both orders of ending. In the first pass the mobil is released
    // before the scene, in the second the scene goes first.
    for (bool isSceneFirst : { false, true }) {
        CMwNodRef<CScene3d> scene = new CScene3d;
        scene->OnCreate();
        CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        mobil->SetMotion(motion.Get());
        scene->AddObject(*mobil);
        scene->Update(0, 0);
        if (isSceneFirst) scene = nullptr;
        mobil = nullptr;
    }

    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetMotion(motion.Get());
    Scene->AddObject(*mobil);
    // The motion received its emitter from this manager. The new manager created next knows
    // nothing of it.
    Scene->DeleteManager(ClassIdOf<CSceneMgrParticle>);
    Scene->CreateManager(ClassIdOf<CSceneMgrParticle>);
    motion->SetIntensity(2); // this call must not crash, though the scene has lost the emitter
}

TEST_F(SceneParticles, GroupsWithTooManyParticlesAreRefused)
{
    // Must exist before the groups are acquired, so that the refusal is captured. The message has
    // to name the count, 4294967295.
    const CLogCapture log;
    Sub.MaxParticleCount = 0xFFFFFFFF;
    Particles->AcquireModelGroups(*Model);
    EXPECT_EQ(Particles->FindGroup(Sub), nullptr);
    EXPECT_NE(log.Text.find("4294967295"), std::string::npos);
    // Zero is a valid size: the group exists and merely shows nothing.
    Sub.MaxParticleCount = 0;
    Start();
    Particles->Update(0);
    EXPECT_EQ(Group().GetShownCount(), 0u);

    CMwNodRef<CPlugParticleEmitterModel> many = NewModel();
    for (int i = 0; i < 9; ++i) many->ParticleEmitterSubModels.emplace_back(new CSubModel);
    for (const auto& sub : many->ParticleEmitterSubModels) {
        sub->MaxParticleCount = 0x40000;
        // QuadSpeed particles are not drawn, and take no memory.
        sub->StandardRenderMode = CSubModel::EStandardRender::QuadSpeed;
    }
    Particles->AcquireModelGroups(*many);
    // The empty group of Sub is one of the five. The other four hold 4 * 262,144 = 1,048,576
    // particles, and the remaining six sub models are refused.
    EXPECT_EQ(Particles->GetGroups().size(), 5u);
    Particles->ReleaseModelGroups(*many);
    Particles->AcquireModelGroups(*many);
    EXPECT_EQ(Particles->GetGroups().size(), 5u) << "their room is free again";
}

TEST_F(SceneParticles, ShatterMeshEmitsOnlyValidTriangles)
{
    Sub.StandardRenderMode = CSubModel::EStandardRender::Triangle;
    Particles->AcquireModelGroups(*Model);
    GmVec3 corners[] = { { 0, 0, 0 }, { 3, 0, 0 }, { 0, 3, 0 } };
    // The positions are given as an address, a stride and a count. The count of 3 is what makes
    // index 3 below invalid.
    const SPlugVertexValues<const GmVec3> positions{ reinterpret_cast<u8*>(corners), sizeof(GmVec3), 3 };
    const u16 triangles[] = { 0, 1, 2, 0, 1, 3, 0 };
    Particles->ShatterMesh(*Model, 0, { positions, triangles, {} }, {});
    Particles->Update(0);
    EXPECT_EQ(Group().GetShownCount(), 0u); // seven indices do not make whole triangles, so none is taken
    Particles->ShatterMesh(*Model, 0, { positions, std::span(triangles).first(6), {} }, {});
    Particles->Update(0);
    ASSERT_EQ(Group().GetShownCount(), 1u); // the second triangle names a vertex that does not exist
    const auto& visual = static_cast<CPlugVisual3D&>(*Group().GetVisual());
    // The update happens at the instant of birth, so the triangle has not moved yet and must lie
    // on the original corners.
    for (u32 i = 0; i < 3; ++i) EXPECT_LT(Length(visual.GetVertexArray()[i].Pos - corners[i]), 0.001f);
}

TEST_F(SceneParticles, EachEmitterDrawsItsOwnStripOfMarks)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::MultiState;
    Sub.MultiStateRenderMode = CSubModel::EMultiStateRender::QuadCenterLeft;
    Sub.Shader = new CPlugShaderApply;
    Sub.SpawnCond = CSubModel::ESpawnCond::ActiveFixedDist;
    Sub.SpawnMinDist = 1;
    SSceneParticleEmitter &left = Start(), &right = Start(0, { 0, 0, 5 });
    Particles->Update(0);
    for (u32 i = 1; i <= 3; ++i) {
        // Only the location of the left emitter is set here. The Move of the right one then
        // updates both in a single frame.
        left.Loc.Transl = { float(i), 0, 0 };
        Move(right, { float(i), 0, 5 }, 100 * i);
    }
    // Each of the two strips has two vertices for the emitter and two for each of its four marks.
    EXPECT_EQ(Mesh().GetVertexCount(), 20u);
    EXPECT_EQ(Group().GetShownCount(), 8u);
    // Six indices make one quad, whose first and last corner lie on the same side of a strip. The
    // strips are 5 units apart in z, so unequal values would betray a quad that joins them.
    for (size_t i = 0; i < Mesh().GetIndexArray().size(); i += 6) {
        const auto zOf = [&](size_t index) { return Mesh().GetVertexArray()[Mesh().GetIndexArray()[index]].Pos.z; };
        EXPECT_EQ(zOf(i), zOf(i + 5));
    }

    Particles->DestroyEmitterInstance(right);
    // The pause from 300 to 500 ms splits the left strip, with marks up to x = 3 before it and
    // from x = 10 after it.
    left.SetActive(false, 300);
    Particles->Update(400);
    left.SetActive(true, 500);
    Move(left, { 10, 0, 0 }, 500);
    Move(left, { 11, 0, 0 }, 600);
    // no triangle connects the marks before the pause with those after it
    for (size_t i = 0; i < Mesh().GetIndexArray().size(); i += 3) {
        const auto xOf = [&](size_t index) { return Mesh().GetVertexArray()[Mesh().GetIndexArray()[index]].Pos.x; };
        EXPECT_LE(std::abs(xOf(i) - xOf(i + 2)), 1);
    }
    // The marks on either side of the pause must have opacity 0, so that the strip fades out and
    // in again.
    for (const SPlugVisual3DVertex& vertex : Mesh().GetVertexArray())
        if (vertex.Pos.x == 3 || vertex.Pos.x == 10) EXPECT_EQ(vertex.Color.w, 0) << vertex.Pos.x;
}

TEST_F(SceneParticles, LongTrailsUseOnlyValidVertexIndices)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::MultiState;
    Sub.MultiStateRenderMode = CSubModel::EMultiStateRender::LightTrail;
    Sub.MaxParticleCount = 20000;
    Sub.SpawnCond = CSubModel::ESpawnCond::ActiveFixedDist;
    Sub.SpawnMinDist = 1;
    SSceneParticleEmitter& emitter = Start();
    // Four moves of 4900 units with a mark at each unit give about 19,600 marks, just below the
    // maximum of 20,000. Their vertices come close to the limit of 16-bit indices.
    for (u32 i = 0; i < 5; ++i) Move(emitter, { float(i) * 4900, 0, 0 }, i * 1000);
    EXPECT_GT(Mesh().GetVertexCount(), 65000u);
    EXPECT_LT(std::ranges::max(Mesh().GetIndexArray()), Mesh().GetVertexCount());
}

TEST_F(SceneParticles, ChainsHaveClosedMeshesAndAreAssignedInOrder)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::Chain;
    Sub.MultiStateRenderMode = CSubModel::EMultiStateRender::LightTrail;
    Sub.PartChain_MaxCount = 2;
    Sub.SpawnPeriod = 0.1f;
    Sub.Life = 0.3f;
    SSceneParticleEmitter& first = Start();
    first.Loc.SetFromDir({ 1, 0, 0 });
    for (u32 i = 0; i <= 10; ++i) Move(first, { float(i), 0, 0 }, i * 101);
    EXPECT_EQ(Group().GetShownCount(), 5u);
    EXPECT_EQ(Mesh().GetVertexCount(), 38u);
    const std::span<const u16> indices = Mesh().GetIndexArray();
    EXPECT_EQ(indices.size(), 3 * 72u);
    // Counts each edge with its direction. In a closed mesh with consistent winding, an edge
    // occurs once in each direction, in two neighbouring triangles. With 38 vertices, 108 edges
    // and 72 triangles, 38 - 108 + 72 = 2, as for one closed body.
    std::map<std::pair<u16, u16>, int> edges;
    for (size_t i = 0; i < indices.size(); ++i) ++edges[{ indices[i], indices[i % 3 == 2 ? i - 2 : i + 1] }];
    for (const auto& [edge, count] : edges) {
        EXPECT_EQ(count, 1);
        EXPECT_TRUE(edges.contains({ edge.second, edge.first }));
    }

    SSceneParticleEmitter& second = Start(1010);
    SSceneParticleEmitter& third = Start(1010);
    Particles->Update(1111);
    EXPECT_EQ(second.Links[0]->Chain, 1);
    // Both chains are taken, so the third emitter waits with -1.
    EXPECT_EQ(third.Links[0]->Chain, -1);
    // frees chain 1, but the next emitter has to get chain 0, because chains are given strictly in turn
    Particles->DestroyEmitterInstance(second);
    Particles->Update(1212);
    EXPECT_EQ(third.Links[0]->Chain, -1);
    Particles->DestroyEmitterInstance(first);
    Particles->Update(1313);
    EXPECT_EQ(third.Links[0]->Chain, 0);
}

namespace {

// Material 3 is the default and has both particles and a decal. It uses the fixture's Model, so
// Sprites also shows what an impact emits.
class SceneImpacts : public SceneParticles {
protected:
    SceneImpacts()
    {
        Decals->Configure({ { 10, 10, 10 }, { 4, 4, 4 }, { -20, -20, -20 } });
        Decals->EnsureRings({ {}, { 20, 20, 20 } }, {});
        // Handed over before AddImpactModels, so that the decal kinds of the set have a place to
        // go.
        Particles->SetDecals2d(Decals.Get());
        Set->DefaultMaterial = 3;
        Set->ImpactModels[3] = new CPlugParticleImpactModel;
        Set->ImpactModels[3]->ParticleModel = Model;
        Set->ImpactModels[3]->Decal2dModel = Decal;
        Particles->AddImpactModels(*Set);
        Decals->ResetCellsAndFlag();
    }
    // Returns the total after the attempt. A decal that is left out or replaces another leaves the
    // number as it was.
    u32 CountDecals(float size, const GmVec3& at)
    {
        Particles->AddDecal2d(*Decal, { {}, at }, size, {}, 1);
        return Decals->GetDecalCount();
    }

    const CMwNodRef<CHmsMgrVisDynaDecal2d> Decals = new CHmsMgrVisDynaDecal2d;
    const CMwNodRef<CPlugDecalModel> Decal = new CPlugDecalModel;
    const CMwNodRef<CPlugParticleMaterialImpactModel> Set = new CPlugParticleMaterialImpactModel;
};

} // namespace

TEST_F(SceneImpacts, SurfacesWithoutEffectsUseTheDefaultMaterial)
{
    Set->ImpactModels[4] = new CPlugParticleImpactModel; // an impact model without particles, sound and decal
    u32 count = 0;
    // Surface 0 has no impact model, 3 is the default itself, 4 has an empty model and 200 was
    // never set. Each must give one particle and one decal.
    for (u32 surface : { 0, 3, 4, 200 }) {
        Particles->SpawnMaterialImpact(*Set, 0, { { float(surface), 0, 0 }, { 0, -1, 0 }, { 0, 1, 0 }, surface });
        Particles->Update(0);
        EXPECT_EQ(Sprites().size(), ++count);
    }
    EXPECT_EQ(Decals->GetDecalCount(), 4u);
    // Now neither the surface nor the default has an effect, so the call must get by without one.
    Set->DefaultMaterial = 200;
    Particles->SpawnMaterialImpact(*Set, 0, { {}, { 0, -1, 0 }, { 0, 1, 0 }, 0 });
    Particles->RemoveImpactModels(*Set);
    EXPECT_EQ(Particles->FindGroup(Sub), nullptr);
    EXPECT_TRUE(Decals->GetKinds().empty());
}

TEST_F(SceneImpacts, SoundsStayLoadedAsLongAsTheirModels)
{
    CMwEngineMain engines;
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = port;
    Set->ImpactModels[4] = new CPlugParticleImpactModel;
    const CMwNodRef<CPlugSoundMulti> steps = new CPlugSoundMulti;
    steps->PlugFile = new CPlugFileSndGen;
    steps->AdditionalSounds = { new CPlugFileSndGen };
    Set->ImpactModels[4]->Sound = steps.Get();
    const auto countLoadedFiles = [&] {
        port->Update();
        return Member<CFastBuffer<CMwNodRef<CAudioBufferKeeper>>>(*port, "BufferKeepers").size();
    };
    // The fixture added the set before material 4 had a sound. Only these two additions hold the
    // two sound files, so two removals are enough to free them.
    for (u32 i = 0; i < 2; ++i) Particles->AddImpactModels(*Set);
    EXPECT_EQ(countLoadedFiles(), 2u);
    Particles->RemoveImpactModels(*Set);
    EXPECT_EQ(countLoadedFiles(), 2u);
    Particles->RemoveImpactModels(*Set);
    EXPECT_EQ(countLoadedFiles(), 0u);

    Particles->AddImpactModels(*Set);
    // The manager must give back the sounds it still holds, though RemoveImpactModels wasn't
    // called for the last addition.
    Scene->DeleteManager(ClassIdOf<CSceneMgrParticle>);
    EXPECT_EQ(countLoadedFiles(), 0u);
}

TEST_F(SceneImpacts, DecalsDoNotPileUpAtOnePlace)
{
    EXPECT_EQ(CountDecals(4, {}), 1u);
    // The new decal is left out, because it would lie in the middle of a larger one.
    EXPECT_EQ(CountDecals(1, { 0.05f, 0, 0 }), 1u);
    EXPECT_EQ(CountDecals(2, { 10, 0, 0 }), 2u);
    EXPECT_EQ(CountDecals(2, { 10, 0, 0 }), 2u); // the new decal replaces the one before
    // At a size of 2, an offset of 0.3 is already enough for both decals to stay.
    EXPECT_EQ(CountDecals(2, { 10.3f, 0, 0 }), 3u);
}

TEST_F(SceneParticles, GpuParticlesAreRequestedFromTheParticleNode)
{
    const CMwNodRef<CHmsParticleNode> node = new CHmsParticleNode;
    Particles->AttachGpuSystem(node.Get());
    Sub.ParticleEmitterSubModel = CSubModel::EKind::Gpu;
    Sub.GpuModel->Params.Bitmap = new CPlugBitmap;
    Sub.GpuSpawn->Params.Spawn = CPlugParticleGpuSpawn::Continuous;
    Sub.GpuSpawn->Params.cParticlePerSecond = 25;
    Start();
    Particles->UpdateVis();
    EXPECT_EQ(node->GetSlots().size(), 1u);
    // At 25 particles per second, a frame of 10 ms is worth only a quarter of a particle. The
    // fractions have to add up over the frames, or nothing would be requested.
    for (u32 time = 0; time <= 1000; time += 10) Particles->Update(time);
    u32 count = 0;
    for (const SHmsParticleSpawn& spawn : node->Spawns) count += spawn.Params.cParticleSplash;
    EXPECT_NEAR(count, 25, 1);
    Particles->DetachGpuSystem();
    EXPECT_TRUE(node->GetSlots().empty());
    // The GPU emitter is still running, so the update has to work without a node.
    Particles->Update(1010);
}
