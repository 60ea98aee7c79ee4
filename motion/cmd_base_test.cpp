/*
 * Drives a time base through a player and a simulated scene: Play() starts it, and Frame() moves
 * the clock by the given milliseconds and runs it. The tests then compare the wave value and the
 * loop counts, mostly with the default period of 1000 ms.
 */
#include "motion/cmd_base.h"

#include "motion/test_scene.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

namespace {

// Whole periods of 1000 ms, but far above 2^24, where a float can no longer hold each millisecond.
constexpr u32 kTenDays = 864'000'000;

struct MotionTimeBase : testing::Test {
    u32 GetLoopCount() { return Member<u32>(TimeBase, "LoopCount"); }

    CTestScene Scene;
    CMotionPlayer Player;
    CMotionCmdBase& TimeBase = *Player.GetTimeBase();
};

} // namespace

TEST_F(MotionTimeBase, WaveTypeShapesItsValue)
{
    using enum EMotionWave;
    const std::tuple<EMotionWave, float, float> cases[] = {
        { Sin, 1, 0 },
        { Triangle, 0.5f, 0.5f },
        { Square, 0, 1 },
        { SawTooth, 0.25f, 0.75f },
        { InverseSawTooth, 0.75f, 0.25f },
    };
    Player.Play();
    for (const auto& [wave, atQuarter, atThreeQuarters] : cases) {
        TimeBase.WaveType = wave;
        // The three frames add up to 1000 ms, so the next wave starts at phase 0 again.
        Scene.Frame(250);
        EXPECT_NEAR(TimeBase.GetNormedValue(), atQuarter, 1e-6);
        Scene.Frame(500);
        EXPECT_NEAR(TimeBase.GetNormedValue(), atThreeQuarters, 1e-6);
        Scene.Frame(250);
        EXPECT_EQ(GetLoopCount(), 1u);
    }
}

// The base must not resume a millisecond too early: at the start of a period, that would count as a loop.
TEST_F(MotionTimeBase, ResumesWhereItStopped)
{
    for (const float phase : { 0.f, 0.25f })
        for (u32 pause = 1; pause < 1000; ++pause) {
            TimeBase.SetPhase(phase);
            Player.Play();
            Player.Pause();
            // A pause of 3 lasts 3003 ms, 3 ms more than whole periods, so the clock resumes at
            // another point of the period than it stopped at.
            Scene.Frame(pause * 1001);
            Player.Play();
            ASSERT_EQ(TimeBase.GetNormedValue(), phase) << pause;
            // SetPhase() ignores a started base, so the next round needs it stopped.
            Player.Stop();
        }
}

TEST_F(MotionTimeBase, KeepsItsPhaseWhenPeriodOrClockChanges)
{
    Player.Play();
    Scene.Frame(kTenDays + 333);
    TimeBase.SetPeriod(700);
    Scene.Frame(0);
    // 333 of 1000 ms becomes 233 of 700 ms, or 0.3329. The tolerance covers about two milliseconds
    // of rounding.
    EXPECT_NEAR(TimeBase.GetNormedValue(), 0.333f, 0.003f);
    TimeBase.SetClock(EMwClock::Physics);
    Scene.Frame(0);
    EXPECT_NEAR(TimeBase.GetNormedValue(), 0.333f, 0.003f);
    EXPECT_EQ(TimeBase.GetTotalWrapCount(), kTenDays / 1000);

    Player.Pause();
    // While stopped, the stored resume position is scaled instead: 233 * 5000 / 700 gives 1664 ms,
    // or 0.3328.
    TimeBase.SetPeriod(5000);
    Player.Play();
    EXPECT_NEAR(TimeBase.GetNormedValue(), 0.333f, 0.003f);
}

TEST_F(MotionTimeBase, ChangesOfSharedParamsAreNotCountedAsLoops)
{
    auto* const shared = new CMotionCmdBaseParams;
    TimeBase.SetCmdBaseParams(shared);
    Player.Play();
    Scene.Frame(kTenDays + 1000);
    EXPECT_FLOAT_EQ(TimeBase.GetNormedValue(), 0.1f);
    // Set only now, because the long frame has ended many periods and would have stopped the
    // player.
    TimeBase.IsOnce = true;
    // The clock reaches 1250 ms within a period of 5000, then 500 ms within one of 1000, as a
    // period of 0 acts as 1000. Run() counts no loops when the period length differs from the one
    // it last indexed.
    for (const auto& [period, value] : { std::pair(u"5", 0.25f), std::pair(u"0", 0.5f) }) {
        ASSERT_EQ(shared->SetMemberText("Period", period), kParamDone);
        Scene.Frame(250);
        EXPECT_EQ(GetLoopCount(), 0u);
        EXPECT_EQ(TimeBase.GetNormedValue(), value);
    }
    EXPECT_TRUE(Player.IsPlaying());

    shared->TimeUnit = EMotionTimeUnit::Minute;
    shared->SetMemberText("Period", u"1.5");
    EXPECT_EQ(shared->Rhythm.PeriodMs, 90'000u);
}

TEST_F(MotionTimeBase, ReadsOldChunksAndExtremePhases)
{
    // The old class's chunks store length and speed: 4000 / 2 gives 2000 ms, and a start of 1000 /
    // 4000 gives phase 0.25. A speed of 0 falls back to the default of 1000 ms.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { 0x08029000, { 0, 0.5f, 1, 1 }, "Period=1 Phase=0.5 WaveType=1 IsOnce=1" },
        { 0x08029001, { 2000, -1e30f, 3, 0, 1 }, "Period=2 IsAbsolutePhase=1" },
        { 0x0802A000, { 4000, 0.f }, "Period=1" },
        { 0x0802A001, { 4000, -2.f, 2 }, "Period=1 WaveType=2" },
        { 0x0802A003, { 4000, 2.f, 4, 1, 1000 }, "Period=2 WaveType=4 IsOnce=1 Phase=0.25" },
    };
    for (const auto& [chunk, words, members] : cases) {
        // The low 12 bits number the chunk within its class, and the rest is the class ID.
        const CMwNodRef<CMotionCmdBase> base = static_cast<CMotionCmdBase*>(CreateNodByClassId(chunk & ~0xFFFu));
        ASSERT_TRUE(Load(*base, MakeStoredObject(chunk, words))) << members;
        ExpectMembers(*base, members);
        base->Start();
        // Makes the base convert the loaded phase, even -1e30, to a new period.
        base->SetPeriod(300);
        base->Run();
        EXPECT_TRUE(base->GetNormedValue() >= 0 && base->GetNormedValue() <= 1) << members;
    }
}
