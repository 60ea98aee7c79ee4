/*
 * Flies flocks of birds in small test scenes and checks where the birds are, how many there are,
 * how often they change course and which part of their model is visible. The fixture saves a bird
 * solid into a test installation and makes one flock model, which a test may change before its
 * emitters bring it into a scene. Time advances only through the values passed to Update, so that
 * two runs can be compared.
 */
#include "core/members/member_path.h"
#include "motion/emitters/emitter_flock.h"
#include "plug/ambience/flock_model.h"
#include "plug/sound/sound.h"
#include "scene/environment/mgr_flock.h"
#include "scene/pocs/sound_source.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

struct Flocks : testing::Test {
    Flocks()
    {
        // The solid has to be in a file, because the flock manager loads the bird through
        // BirdModelFid when an emitter brings the model.
        CSystemFid& bird = *Files->CreateFidByPath(u":data:\\Bird.Solid.kvz");
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(bird, *NewSolid()));
        Model->BirdModelFid = &bird;
    }
    // A birdCount of 0 makes a repulsor, which spawns no birds and drives those of other emitters
    // away.
    CMotionEmitterFlock& AddEmitter(CScene3d& scene, const GmVec3& position, u32 birdCount)
    {
        const CMwNodRef<CMotionEmitterFlock> emitter = new CMotionEmitterFlock;
        emitter->FlockModel = Model;
        emitter->SpawnCount = birdCount;
        emitter->Radius = 35;
        emitter->IsRepulsor = birdCount == 0;
        const CMwNodRef<CSceneMobil> tree = NewMobil();
        tree->SetMotion(emitter.Get());
        scene.AddObject(*tree, { PlaceAt(position) });
        return *emitter;
    }
    // Emitters sit on mobils that have a motion, while spawned birds have none, which tells the
    // two apart.
    static std::vector<GmVec3> BirdsOf(const CScene3d& scene)
    {
        std::vector<GmVec3> birds;
        for (const auto& mobil : scene.Mobils)
            if (!mobil->GetMotion()) birds.push_back(mobil->GetLocation().Transl);
        return birds;
    }

    CInstallation Files;
    const CMwNodRef<CPlugFlockModel> Model = new CPlugFlockModel;
};

} // namespace

TEST_F(Flocks, StayNearTheirTreeAndFlyAlikeEachTime)
{
    constexpr u32 kTenMinutes = 600'000, kHalfAMinute = 30'000;
    std::vector<GmVec3> first;
    // The long run comes first and stores the positions at 30 s. The short run, in a new scene,
    // must reach exactly the same ones.
    for (u32 duration : { kTenMinutes, kHalfAMinute }) {
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        AddEmitter(*scene, { 100, 5, 50 }, 20);
        bool hasFlown = false;
        for (u32 now = 0; now <= duration; now += 200) {
            scene->Update(now, 0.2f);
            const std::vector<GmVec3> birds = BirdsOf(*scene);
            ASSERT_EQ(birds.size(), 20u);
            for (const GmVec3& bird : birds) {
                ASSERT_LT(Length(bird - GmVec3{ 100, 5, 50 }), 250) << now;
                // Birds start level with the centre of their tree, which stands at a height of 5,
                // so passing 8 is taken as proof of a climb.
                hasFlown |= bird.y > 8;
            }
            if (now != kHalfAMinute) continue;
            if (first.empty()) first = birds;
            EXPECT_EQ(birds, first);
        }
        EXPECT_TRUE(hasFlown);
    }
}

TEST_F(Flocks, AreSeenAlsoWhenTheTimeIsSetBack)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    AddEmitter(*scene, { 100, 5, 50 }, 20);
    scene->Update(0, 0.2f);
    std::vector<CPlugTree*> birds;
    for (const auto& mobil : scene->Mobils)
        if (!mobil->GetMotion()) birds.push_back(mobil->GetTree());
    // Five children make the manager animate by children: the first four are frames of flight, the
    // last is the standing bird.
    for (CPlugTree* const bird : birds)
        for (u32 i = 0; i < 5; ++i) bird->AddChild(new CPlugTree);
    for (u32 now = 200; now <= 60600; now += 200) scene->Update(now, 0.2f);
    // Goes back by 700 ms, less than the 1000 ms beyond which the manager starts all birds anew.
    // The birds keep an animation that may have begun after the new time, and a negative elapsed
    // time would select no child at all.
    scene->Update(59900, 0);
    for (const CPlugTree* const bird : birds)
        EXPECT_EQ(std::ranges::count_if(bird->GetChilds(), [](const auto& child) { return child->Flags.IsVisible; }),
                  1);
}

TEST_F(Flocks, ComeAndGoWithTheirEmitter)
{
    Model->Sound = new CPlugSound;
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CMotionEmitterFlock> emitter = &AddEmitter(*scene, {}, 3), other = &AddEmitter(*scene, {}, 4);
    EXPECT_EQ(BirdsOf(*scene).size(), 7u);
    // Only the first bird of each emitter carries a sound, hence two sounds for seven birds.
    EXPECT_EQ(scene->Sounds.size(), 2u);
    scene->Update(100, 0.1f);

    const CMwNodRef<CPlugFlockModel> ours = Model;
    const CMwNodRef<CMotionEmitterFlock> refused = new CMotionEmitterFlock;
    // This is another model than that of the birds already there, so the manager does not register
    // the emitter, and removing its rock must leave the seven birds alone.
    refused->FlockModel = new CPlugFlockModel;
    const CMwNodRef<CSceneMobil> rock = NewMobil();
    rock->SetMotion(refused.Get());
    scene->AddObject(*rock);
    EXPECT_EQ(scene->GetManager<CSceneMgrFlock>()->GetEmitters().size(), 2u);
    scene->RemoveObject(*rock);
    EXPECT_EQ(BirdsOf(*scene).size(), 7u);

    static_cast<CSceneObject&>(emitter->GetSceneObject()->GetNod()).RemoveFromScene();
    EXPECT_EQ(BirdsOf(*scene).size(), 4u);
    EXPECT_EQ(scene->Sounds.size(), 1u);
    // The remaining birds must still fly after the list was closed up around the removed ones.
    scene->Update(200, 0.1f);
}

TEST_F(Flocks, BirdsKeepFinitePositionsWithInvalidModels)
{
    Model->Range = INFINITY;
    Model->vAvoidance = 0;
    // The lower bound of a random interval becomes 1 - 3 = -2 times its usual length, which the
    // manager has to clamp to 0.
    Model->Variance = 3;
    Model->MaxSpeed = NAN;
    Model->AnimPeriod = 0;
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    AddEmitter(*scene, {}, 5).Radius = 0;
    for (u32 now = 0; now < 5000; now += 100) scene->Update(now, 0.1f);
    // One NaN or infinite coordinate makes the sum not finite, so a single check covers all three.
    for (const GmVec3& bird : BirdsOf(*scene)) EXPECT_TRUE(std::isfinite(bird.x + bird.y + bird.z));
}

// Between two decisions a bird turns evenly, so the test takes each change of its turning for a decision.
TEST_F(Flocks, ChangeCourseRegularlyAndMoreOftenInDanger)
{
    // Together with the variance this gives intervals of 800 to 1200 ms, and a quarter of that in
    // danger, 200 to 300 ms. The upper limits of the test add 50 ms, the length of one step.
    Model->UpdateFrequency = 1000;
    Model->Variance = 0.2f;
    Model->StandingDuration = 0;
    for (const auto& [isInDanger, least, most] : { std::tuple(false, 800u, 1250u), { true, 200u, 350u } }) {
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        AddEmitter(*scene, { 0, 50, 0 }, 1);
        if (isInDanger) {
            CMotionEmitterFlock& danger = AddEmitter(*scene, { 0, 50, 0 }, 0);
            danger.Radius = 1e4f;
            // With a power of 0 the push is about equally strong at any distance, and the large
            // radius keeps the bird in danger throughout.
            danger.Power = 0;
            danger.UpdateParams();
        }
        const CSceneMobil& bird = **std::ranges::find_if(scene->Mobils, [](const auto& m) { return !m->GetMotion(); });
        GmMat3 last, turn;
        u32 decided = 0, typical = 0, early = 0;
        for (u32 now = 0; now < 60'000; now += 50) {
            scene->Update(now, 0.05f);
            // This is the rotation since the last update. An update is as long as a step of the
            // flight, so it stays the same while the angular velocity does.
            const GmMat3 place = bird.GetLocation(), newTurn = GmMat3().SetMult(place, GmMat3(last).Transpose());
            // Two changes within 100 ms belong to the same decision of the bird.
            if (Distance(newTurn, turn) > 1e-4f && now - decided > 100) {
                // The first 10 s do not count, because a bird that takes off decides again after a
                // quarter of the usual time.
                early += now > 10'000 && now - decided < least;
                typical += now - decided >= least && now - decided <= most;
                decided = now;
            }
            last = place;
            turn = newTurn;
        }
        EXPECT_EQ(early, 0u) << isInDanger;
        EXPECT_GT(typical, 10u) << isInDanger;
    }
}
