/*
 * Tests how players and lists of motions play, save and load, and how motions are made from other
 * nodes. Most player tests build a CTestScene, change the play state and run frames of a chosen
 * length, then look at the mobil's location or at the values that a CRecordingTrack has collected.
 * The storage tests compare saved bytes, or load stored chunks and check the members that result.
 */
#include "motion/player.h"

#include "curve/keys_trans.h"
#include "function/light.h"
#include "motion/from_node.h"
#include "motion/test_scene.h"
#include "motion/tracks/mobil_rotate.h"
#include "motion/tracks/mobil_scale.h"
#include "plug/shading/effects/particle_emitter.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"

using enum EMotionPlayState;

namespace {

// Notes the value of the time base at each run. Since the command runs only while the track is
// started, Values also tells in which frames the track was active.
struct CRecordingTrack : CMotionTrack {
    CRecordingTrack() { AddFastCall(MwBind<&CRecordingTrack::Run>(*this), kMomentFloating); }
    void Run() { Values.push_back(GetNormedValue()); }

    std::vector<float> Values;
};

} // namespace

TEST(MotionPlayer, IsStoredWithItsTimeBase)
{
    // The comparison covers the whole file, so changing the order of the steps in ArchivePlayer
    // makes this test fail.
    CMotionPlayer player;
    EXPECT_EQ(ToHex(Save(player)), ToHex(Hex(R"(
        00 10 00 08  03 00 00 00  FF FF FF FF                                         // no name
        04 40 03 08
        02 90 02 08  E8 03 00 00  00 00 00 00  03 00 00 00  00 00 00 00  00 00 00 00  // a saw-tooth of a second
        FF FF FF FF  01 DE CA FA
        02 00 00 00  00 00 00 00  FF FF FF FF  00 00 00 00  01 DE CA FA               // a stopped player without tracks
    )")));
}

TEST(MotionPlayer, LoadsWithItsSavedPlayState)
{
    CTestScene scene;
    CTestMobil mobil(scene);
    // Each player is paused when it is saved, so Current must bring back Paused, while Playing and
    // Stopped override it. The unknown number 9 must end as Stopped.
    const std::pair<EMotionPlayState, bool (CMotion::*)() const> cases[] = {
        { Playing, &CMotion::IsPlaying },
        { Current, &CMotion::IsPaused },
        { Stopped, &CMotion::IsStopped },
        { EMotionPlayState(9), &CMotion::IsStopped },
    };
    for (const auto& [state, holds] : cases) {
        const CMwNodRef<CMotionPlayer> saved = CreateMotionPlayer(nullptr, *new CMotionTrackMobilRotate);
        saved->SavePlayState = state;
        saved->Pause();
        CMotionPlayer loaded;
        ASSERT_TRUE(Load(loaded, Save(*saved)));
        loaded.SetSceneObject(&mobil);
        // Loading has only set the state. The object comes first, so that the track has an owner
        // when it starts.
        loaded.ApplyPlayState();
        EXPECT_TRUE((loaded.*holds)());
        const GmIso4 before = mobil.GetLocation();
        scene.Frame(100);
        // Only a playing time base moves on during the 100 ms. A paused track runs too, but shows
        // the same value again, so the mobil stays where it is.
        EXPECT_EQ(mobil.GetLocation().IsNearlyEqual(before), state != Playing);
    }
}

TEST(MotionPlayer, ReadsOldChunks)
{
    constexpr u32 kNone = 0xFFFFFFFF, kEnd = 0xFACADE01;
    CMotionPlayer player;
    // The flag 1 announces an unused node, and the word after it is a null one.
    EXPECT_TRUE(Load(player, MakeStoredObject(0x08034001, { 1, kNone, 3, kNone })));
    // After the time base, 3 is Current, so the next word is read as the state, and 0 means
    // Playing. The list at the end has one entry, a null track, which AppendTrack drops, so no
    // tracks remain.
    ASSERT_TRUE(
        Load(player, MakeStoredObject(0x08034002, { kNone, 0x0802A000, 500, 1.f, kEnd, 3, 0, 3, kNone, 1, kNone })));
    ExpectMembers(player, "Base.Period=0.5 IsPlaying=1 SavePlayState=3");
    EXPECT_TRUE(player.GetTracks().empty());
}

TEST(MotionPlayer, RunsTracksWhilePausedButNotWhileStopped)
{
    CTestScene scene;
    auto* const track = new CRecordingTrack;
    const CMwNodRef<CMotionPlayer> player = CreateMotionPlayer(nullptr, *track);
    for (const auto operation : { &CMotion::Pause, &CMotion::Play, &CMotion::Pause, &CMotion::Stop, &CMotion::Play }) {
        (*player.*operation)();
        scene.Frame(250);
    }
    // The frames after Pause, Play and Pause give 0, 0.25 and 0.25. The frame after Stop records
    // nothing, and the last Play goes on to 0.5, because Stop does not reset the time base.
    EXPECT_EQ(track->Values, (std::vector{ 0.f, 0.25f, 0.25f, 0.5f }));
}

// A track that is played once ends on its last value, also in simulated time, where a frame may have steps beyond the
// end.
TEST(MotionPlayer, PlayedOnceEndsOnItsLastValue)
{
    for (const bool isPhysics : { false, true }) {
        CTestScene scene;
        // Without this, the case with isPhysics would have no simulation steps to follow.
        scene.Core->IsSimulationEnabled = true;
        CTestMobil mobil(scene);
        auto* const track = new CRecordingTrack;
        const CMwNodRef<CMotionPlayer> player = mobil.Play(track);
        player->SetPhysics(isPhysics);
        player->GetTimeBase()->IsOnce = true;
        scene.Frame(755);
        // The time base passes its end at 1000 ms within this frame and must stop the player, but
        // only after the track has seen the value 1.
        scene.Frame(750);
        EXPECT_TRUE(player->IsStopped());
        scene.Frame(750);
        // Simulated time has only reached 750 ms after the first frame of 755 ms, hence 0.75
        // instead of 0.755. The third frame adds no value, since the player is stopped.
        EXPECT_EQ(track->Values, (std::vector{ isPhysics ? 0.75f : 0.755f, 1.f }));
    }
}

TEST(MotionPlayer, OutlivesItsObjectAndTakesAnother)
{
    CTestScene scene;
    CMwNodRef<CTestMobil> first = new CTestMobil(scene);
    CTestMobil second(scene);
    const CMwNodRef<CMotionTrack> track = new CMotionTrackMobilRotate;
    CMwNodRef<CMotionPlayer> player = first->Play(track.Get());
    player->AddTrack(*new CMotionTrackMobilScale);
    player->SetSceneObject(&second);
    // The first mobil still exists, so the second one was refused.
    EXPECT_EQ(player->GetSceneObject(), first.Get());

    first = nullptr;
    // The player is still playing here, and its tracks have to cope with an owner that is gone.
    scene.Frame(100);
    player->Stop();
    // Now that the link to the first mobil is null, the second one is accepted and passed on to
    // both tracks.
    player->SetSceneObject(&second);
    player->Play();
    scene.Frame(100);
    EXPECT_NE(second.GetLocation(), GmIso4());

    player = nullptr;
    // The test still holds this track, so it outlives the player, whose destructor must have
    // switched off its commands. The frame below would run any command left behind.
    EXPECT_FALSE(track->IsActive());
    scene.Frame(100);
}

TEST(Motions, CombineThePlayStatesOfTheirElements)
{
    CTestScene scene;
    CMotions list;
    // An empty list counts as paused and stopped at once, but not as playing.
    EXPECT_TRUE(list.IsPaused() && list.IsStopped() && !list.IsPlaying());
    EXPECT_EQ(list.AddMotion(new CMotionPlayer), 0u);
    EXPECT_EQ(list.AddMotion(new CMotionTrack), 1u);
    // Adding a motion again returns its old index and does not lengthen the list.
    EXPECT_EQ(list.AddMotion(list.GetMotions()[0].Get()), 0u);
    EXPECT_EQ(list.FindById(CMwId("NewMotion_ 1")), list.GetMotions()[1].Get());

    list.Play();
    list.Pause();
    EXPECT_TRUE(list.GetMotions()[1]->IsPaused());
    EXPECT_TRUE(list.IsPaused());
    list.GetMotions()[1]->Play();
    // One playing element makes the whole list playing, although the other one is still paused.
    EXPECT_TRUE(list.IsPlaying() && !list.IsPaused());

    list.GetMotions()[0]->IsSaved = false;
    CMotions loaded;
    ASSERT_TRUE(Load(loaded, Save(list)));
    ASSERT_EQ(loaded.GetMotions().size(), 1u);
    // The motion that is left moves to index 0 but keeps the name it got at index 1.
    EXPECT_EQ(loaded.GetMotions()[0]->GetIdName(), "NewMotion_ 1");
}

TEST(Motions, RefuseCyclesAndObjectsThatAreNoMotions)
{
    const CMwNodRef<CMotions> outer = new CMotions, inner = new CMotions;
    CMwNod other;
    outer->AddMotion(inner.Get());
    // The four refusals are the list itself, a list that already contains it, a node that is no
    // motion, and null.
    for (CMwNod* nod : std::initializer_list<CMwNod*>{ inner.Get(), outer.Get(), &other, nullptr })
        EXPECT_EQ(inner->AddMotion(nod), CMotions::kRefused);
}

TEST(MotionEngine, MakesMotionsOfResources)
{
    auto* const keys = new CFuncKeysTrans;
    keys->AppendKey({ 1 });
    keys->AppendKey({ 3.5f });
    auto* const flicker = new CFuncLightIntensity;
    flicker->Period = 0.0004f;
    // The keys run from 1 to 3.5, which gives a period of 2.5 seconds. The flicker's 0.0004
    // seconds are raised to 0.001. The emitter model has no time base to check, as it does not
    // become a player.
    const std::pair<CMwNodRef<CMwNod>, const char*> cases[] = {
        { keys, "Base.Period=2.5 Tracks[0].IsAbsolute=0" },
        { flicker, "Base.Period=0.001 Tracks[0].FuncLight.Intensity1=1" },
        { new CMotionTrackMobilRotate, "Base.Period=1 Tracks[0].LoopAngle=360" },
        { new CPlugParticleEmitterModel, "EmitIntensity=1" },
    };
    for (const auto& [nod, members] : cases) ExpectMembers(*CreateMotionFromNode(nullptr, nod.Get()), members);
    CFuncKeysReal curve;
    EXPECT_FALSE(CreateMotionFromNode(nullptr, &curve));
}

TEST(MotionClasses, KeepTheirMembersInFiles)
{
    // Looking the classes up by name spares this test their headers. Each name must be registered,
    // because the result is dereferenced.
    for (const char* name :
         { "CMotionFunc", "CMotionLight", "CMotionTrackTree", "CMotionTrackVisual", "CMotionTrackMobilScale",
           "CMotionTrackMobilRotate", "CMotionTrackMobilPitchin", "CMotionWindBlocker", "CMotionEmitterFlock",
           "CMotionEmitterLeaves", "CMotionEmitterParticles" })
        ExpectMembersSurviveFile(*FindClassInfoByName(name));
}
