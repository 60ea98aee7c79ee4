#include "motion/tracks/mobil_move.h"

#include "curve/keys_path.h"
#include "motion/test_scene.h"
#include "tests/nearly.h"

namespace {

struct MotionMove : testing::Test {
    // Adds `positions` to the keys, a second apart, and moves the mobil along the keys.
    CMotionCmdBase& Play(CFuncKeysTrans* keys, std::initializer_list<GmVec3> positions)
    {
        for (const GmVec3& position : positions) keys->AppendKey({ float(keys->GetKeyCount()), position });
        Track->KeysTrans = keys;
        Player = Mobil.Play(Track.Get());
        return *Player->GetTimeBase();
    }
    GmVec3 After(u32 ms)
    {
        Scene.Frame(ms);
        return Mobil.GetLocation().Transl;
    }

    CTestScene Scene;
    CTestMobil Mobil{ Scene };
    const CMwNodRef<CMotionTrackMobilMove> Track = new CMotionTrackMobilMove;
    CMwNodRef<CMotionPlayer> Player;
};

} // namespace

TEST_F(MotionMove, EachCycleStartsWhereTheLastEnded)
{
    CMotionCmdBase& base = Play(new CFuncKeysTransQuat, { { 0, 0, 0 }, { 2, 0, 0 } });
    EXPECT_NEARLY(After(250), GmVec3({ 0.5f, 0, 0 }));
    EXPECT_NEARLY(After(2000), GmVec3({ 4.5f, 0, 0 }));
    base.SetPeriod(4);
    EXPECT_NEAR(After(40'000'000).x, 20'000'004.5f, 4);
}

// The clock of a player's game is set back if it is far ahead of the server's.
TEST_F(MotionMove, ComesToTheSamePlaceWhenItsClockIsSetBack)
{
    Play(new CFuncKeysTransQuat, { { 0, 0, 0 }, { 2, 0, 0 } });
    EXPECT_NEARLY(After(1100), GmVec3({ 2.2f, 0, 0 }));
    for (u32 i = 0; i < 5; ++i) {
        Scene.Core->InitSimulationSchedule(Scene.Core->GetGameTime() - 300);
        After(1);
        EXPECT_NEARLY(After(299), GmVec3({ 2.2f, 0, 0 }));
    }
}

TEST_F(MotionMove, LosesNoCycleBetweenTheStepsOfTheSimulation)
{
    Scene.Core->IsSimulationEnabled = true;
    Play(new CFuncKeysTransQuat, { { 0, 0, 0 }, { 2, 0, 0 } });
    Player->SetPhysics(true);
    EXPECT_NEARLY(After(1500), GmVec3({ 3, 0, 0 }));
    EXPECT_NEARLY(After(500), GmVec3({ 4, 0, 0 }));
    EXPECT_NEARLY(After(1), GmVec3({ 4, 0, 0 }));
}

TEST_F(MotionMove, CyclesOfATurningPathAreJoinedEndToEnd)
{
    auto* const corner = new CFuncKeysTransQuat;
    corner->InsertKey({ 0, { 5, 0, 5 } });
    corner->InsertKey({ 1, { 5, 0, 6 }, GmQuat().SetRotY(kPi / 2) });
    Play(corner, {});
    EXPECT_NEARLY(After(3000), GmVec3({ 1, 0, 0 })); // by now, the mobil has gone along three sides of a square
    EXPECT_NEARLY(After(7000), GmVec3({ 1, 0, 1 }));
}

TEST_F(MotionMove, AddsUpCyclesOnlyIfTheValueWraps)
{
    CMotionCmdBase& base = Play(new CFuncKeysTransQuat, { { 0, 0, 0 }, { 2, 0, 0 } });
    base.WaveType = EMotionWave::Triangle;
    for (u32 period = 0; period < 3; ++period) {
        EXPECT_NEARLY(After(500), GmVec3({ 2, 0, 0 }));
        EXPECT_NEARLY(After(500), GmVec3());
    }
    base.WaveType = EMotionWave::SawTooth;
    base.IsOnce = true;
    EXPECT_NEARLY(After(1200), GmVec3({ 2, 0, 0 }));
}

TEST_F(MotionMove, FacesAlongThePathIfKeysHaveNoRotation)
{
    Play(new CFuncKeysTrans, { { 0, 0, 0 }, { 2, 0, 0 } });
    EXPECT_NEARLY(After(2500), GmVec3({ 5, 0, 0 }));
    // the mobil is on the first key, where the way has no direction, so the mobil keeps its own direction
    EXPECT_NEARLY(After(500), GmVec3({ 6, 0, 0 }));
    EXPECT_NEARLY(Mobil.GetLocation().GetAxisZ(), GmVec3({ 1, 0, 0 }));
}

TEST_F(MotionMove, KeepsAnEvenSpeedToTheEndOfItsWay)
{
    Play(new CFuncKeysTrans, { { 0, 0, 0 }, { 1, 0, 0 }, { 2, 0, 0 } }).IsOnce = true;
    Track->IsAbsolute = true;
    Track->SetMemberText("ParametrizationDistMax", u"0.6");
    Track->BuildChordLengthParametrization();
    CMotionTrackMobilMove::s_ParametrizationDistMax = 1;
    EXPECT_NEAR(After(500).x, 0.5f, 0.02f); // the speed is even; by the times of the keys, x would be 0.4375
    EXPECT_NEARLY(After(1500), GmVec3({ 2, 0, 0 }));
}
