/*
 * Checks that old chunks load into the right members, and that emitters enter and leave a scene
 * correctly. The first test loads raw words and compares members as text. The other two change
 * models, mobils, activity and lifetimes in a CTestScene, and then look at what the scene has
 * registered. The order of the steps matters there, because each expectation builds on the state
 * before it.
 */
#include "core/log.h"
#include "motion/emitters/emitter_flock.h"
#include "motion/emitters/emitter_leaves.h"
#include "motion/emitters/emitter_particles.h"
#include "motion/test_scene.h"
#include "plug/shading/effects/particle_emitter.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

TEST(MotionEmitters, ReadOldChunks)
{
    constexpr u32 kNone = 0xFFFFFFFF;
    // The position of a number shows which field has read it. In the first case, kNone stands in
    // the place of the model, then come two switches and three unused reals. So 2 is the
    // intensity, 3 to 5 are the half size, and 6 to 8 are the color. The flock cases expect
    // IsLandingArea to be 1 only where there are birds to spawn and the emitter is no repulsor.
    const struct {
        u32 Class, Chunk;
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { 0x08058000,
          0x0804F003,
          { kNone, 1, 0, 9.f, 9.f, 9.f, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f, 8.f },
          "EmitIntensity=2 EmitHalfSize.x=3 EmitColor.b=8" },
        { 0x08058000,
          0x0804F002,
          { kNone, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f, 8.f },
          "EmitIntensity=2 EmitHalfSize.z=5 EmitColor.r=6" },
        { 0x08058000,
          0x0804F004,
          { kNone, 1, 1, 2.f, 3.f, 0, 0, 4.f, 0, 0, 0, 0, 0, 0, 0, 0, 5.f, 0, 0, 6.f, 0, 0 },
          "EmitIntensity=2 EmitLoc.9=3 EmitHalfSize.x=4 EmitVel.x=5 EmitColor.r=6" },
        { 0x0804F000, 0x0804F000, { 1, 2.5f, 1.f, 3, 0 }, "Radius=2.5 Power=1 SpawnCount=3 IsLandingArea=1" },
        { 0x0804F000, 0x0804F000, { 1, 2.5f, 1.f, 3, 1 }, "IsRepulsor=1 IsLandingArea=0" },
        { 0x0804F000, 0x0804F000, { 1, 2.5f, 1.f, 0, 0 }, "IsLandingArea=0" },
        { 0x0804C000, 0x0804C000, { kNone, 1.f, 2.f, 3.f, 4.f }, "Pos.z=3 Radius.x=4 Radius.z=4" },
    };
    for (const auto& [classId, chunk, words, members] : cases) {
        const CMwNodRef<CMwNod> emitter = CreateNodByClassId(classId);
        // The expected text is printed on failure, because the loop does not otherwise tell which
        // case it was.
        ASSERT_TRUE(Load(*emitter, MakeStoredObject(chunk, words))) << members;
        ExpectMembers(*emitter, members);
    }
}

TEST(MotionEmitters, LeafEmittersShareTheManagerOfTheirModel)
{
    const CLogCapture quiet;
    const CMwNodRef<CMotionManagerLeaves> model = new CMotionManagerLeaves;
    model->SetMobilLeaves(nullptr);
    // The words are little-endian: 00 C0 04 08 is chunk 0x0804C000, the id of the emitter's class
    // and not of the manager's. FF FF FF FF is the null mobil.
    EXPECT_EQ(ToHex(Save(*model)), ToHex(Hex("00 C0 04 08  FF FF FF FF  01 DE CA FA")));

    CTestScene scene;
    CTestMobil tree(scene);
    CMwNodRef<CMotionEmitterLeaves> first = tree.AddMotion(new CMotionEmitterLeaves),
                                    second = tree.AddMotion(new CMotionEmitterLeaves);
    // Without a model, an emitter joins no manager.
    EXPECT_FALSE(first->GetManager());
    first->SetManagerModel(model.Get());
    second->SetManagerModel(model.Get());
    ASSERT_EQ(scene.Managers.size(), 1u);
    // The emitters join the scene's copy of the model, so the test must change this manager and
    // not `model`.
    auto& manager = static_cast<CMotionManagerLeaves&>(*scene.Managers[0]);
    CMwNod* const mobil = new CMwNod;
    manager.SetMobilLeaves(mobil);
    // SetMobilLeaves() registers both emitters again under the new mobil. The mobil is in the set
    // only if the manager is active and has a zone.
    EXPECT_EQ(scene.ObjectsAndEmitters, (std::set<const void*>{ mobil, first.Get(), second.Get() }));

    manager.SetIsActive(false);
    // This drops the last reference, so the destructor must take the emitter out. The inactive
    // manager has withdrawn its mobil but still keeps the second emitter registered.
    first = nullptr;
    EXPECT_EQ(scene.ObjectsAndEmitters, (std::set<const void*>{ second.Get() }));
    manager.SetIsActive(true);
    EXPECT_TRUE(scene.ObjectsAndEmitters.contains(mobil));
    second->SetManagerModel(nullptr);
    // When the last emitter has left, the scene must drop the manager together with its mobil.
    EXPECT_TRUE(scene.Managers.empty() && scene.ObjectsAndEmitters.empty());
}

TEST(MotionEmitters, StayRegisteredWithTheSceneWhileBothExist)
{
    CMwNodRef<CTestScene> scene = new CTestScene;
    CMwNodRef<CTestMobil> mobil = new CTestMobil(*scene);
    CMwNodRef<CMotionEmitterFlock> birds = mobil->AddMotion(new CMotionEmitterFlock);
    birds->UpdateParams();
    EXPECT_EQ(scene->FlockUpdates, 1u);
    const CMwNodRef<CMotionEmitterParticles> smoke = mobil->AddMotion(new CMotionEmitterParticles);
    // There is no emitter yet, so the value waits in m_Emission and must reach the emitter that is
    // created later.
    smoke->SetMemberText("EmitIntensity", u"3");
    smoke->SetEmitterModel(new CPlugParticleEmitterModel);
    // A second model must replace the emitter of the first, not add another.
    smoke->SetEmitterModel(new CPlugParticleEmitterModel);
    smoke->SetMemberText("EmitVel.y", u"2");
    ASSERT_EQ(scene->ParticleEmitters.size(), 1u);
    EXPECT_EQ(scene->ParticleEmitters.front()->Intensity, 3);
    EXPECT_EQ(scene->ParticleEmitters.front()->Vel, GmVec3({ 0, 2, 0 }));
    smoke->SetLoc({ {}, { 0, 5, 0 } });
    mobil->SetLocation({ {}, { 64, 0, 96 } });
    // SetLocation() alone does not move the emitter; the follow command does so during the frame.
    scene->Frame(10);
    EXPECT_EQ(scene->ParticleEmitters.front()->Loc.Transl, GmVec3({ 64, 5, 96 }))
        << "it comes from the chimney of each house";

    // Both motions outlive their mobil. The entry that remains belongs to the birds, whose
    // destructor must still find the scene to remove it.
    mobil = nullptr;
    EXPECT_EQ(scene->ObjectsAndEmitters.size(), 1u);
    birds = nullptr;
    EXPECT_TRUE(scene->ObjectsAndEmitters.empty());
    scene = nullptr;
    // The setter must work with neither object nor scene, since CopyEmissionToEmitter() uses a
    // default location when the object is gone.
    EXPECT_EQ(smoke->SetMemberText("EmitVel.y", u"1"), kParamDone);
}
