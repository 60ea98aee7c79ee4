/*
 * Checks a scaled clock against steps of known length, the comparison of times across the u32
 * range, and the text forms of times. AdvanceBy takes the place of Update, so the results do not
 * depend on real time.
 */
#include "core/commands/timer.h"

#include "core/commands/clock.h"
#include "core/text/time_text.h"

#include <gtest/gtest.h>

TEST(Timers, ScaledTimeDoesNotJumpWhenItsRateChanges)
{
    CMwTimer timer;
    CMwTimerScaled game(timer);
    timer.AdvanceBy(1000);
    EXPECT_EQ(game.UpdateCurrent(), 1000u);
    EXPECT_EQ(timer.GetClockTimeMs(), 1000u);
    game.SetRate(2);
    timer.AdvanceBy(250);
    EXPECT_EQ(game.UpdateCurrent(), 1500u);
    // Only the step is cut, from 250 to 100 ms; NowMs and the game's time stay as they are.
    timer.ClampStep();
    EXPECT_EQ(timer.StepMs, 100u);
    EXPECT_EQ(game.ScaledStepMs(), 200u);
    game.SetRate(-4);
    timer.AdvanceBy(1000);
    // 1500 - 4 * 1000 is -2500, which is given as 0.
    EXPECT_EQ(game.UpdateCurrent(), 0u); // time never gets below 0
}

TEST(Timers, TellWhetherATimeIsReached)
{
    // 30 days are 2,592,000,000 ms, more than an s32 holds, so a comparison by signed difference
    // alone would fail the cases with kMonth.
    constexpr u32 kMonth = 30u * 24 * 3600 * 1000;
    const struct {
        u32 Now, Time;
        bool IsReached;
    } cases[] = {
        { 1000, 1000, true },      { 1000, 1001, false },     { 1000, kMonth, false },
        { kMonth, 0, true }, // 0, the value of a time that was never set, always counts as reached
        { 1000, 0u - 4000, true }, { 1000, kNeverMs, false },
    };
    for (const auto& [now, time, isReached] : cases)
        EXPECT_EQ(IsTimeReached(now, time), isReached) << now << ' ' << time;
}

TEST(Timers, FormatAndParseTimes)
{
    const struct {
        s32 Time;
        const char *Hundredths, *Hms, *MinutesSeconds;
    } cases[] = {
        { -1, "???", "???", "???" },
        { 61234, "1:01.23", "0:01:01", "1:01" },
        { 3723450, "1:02:03.45", "1:02:03", "2:03" },
        { -5000, "-0:05.00", "0:00:05", "0:05" },
    };
    for (const auto& [time, hundredths, hms, minutesSeconds] : cases) {
        EXPECT_EQ(FormatTimeWithHundredths(time), hundredths);
        EXPECT_EQ(FormatTimeHMS(time), hms);
        EXPECT_EQ(FormatTimeMinutesSeconds(time), minutesSeconds);
    }
    const struct {
        const char* Text;
        s32 Time;
    } texts[] = { { "1:2.3", 62030 }, { "1:2:3", 62000 }, { "5", 300000 }, { "1:02:03.45", 3723450 }, { "x", 7 } };
    for (const auto& [text, time] : texts) {
        // 7 marks the text that is refused: the parser must then leave the variable as it was.
        s32 parsed = 7;
        EXPECT_EQ(ParseTimeWithHundredths(text, &parsed), time != 7) << text;
        EXPECT_EQ(parsed, time) << text;
    }
    s32 parsed = 0;
    EXPECT_TRUE(ParseTimeHMS("1:2", &parsed));
    // Two parts are hours and minutes here: 3,600,000 + 120,000.
    EXPECT_EQ(parsed, 3720000);
}
