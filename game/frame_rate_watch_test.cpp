/*
 * Drives the watch with a timer that is advanced by hand, one Tick after each step, and checks
 * whether it trips after a change of frame rate.
 */
#include "game/frame_rate_watch.h"

#include "core/commands/cmd_buffer_core.h"

#include <gtest/gtest.h>

TEST(FrameRateWatch, TripsWhenMostFramesAreSlow)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    // In the fifth case, 2 s at 125 ms give 16 slow gaps. The span first exceeds 5000 ms after 151
    // more gaps of 20 ms, so the fast ones win and the watch stays untripped.
    const struct {
        u32 FirstMs, FirstSeconds, FrameMs;
        bool Trips;
    } cases[] = {
        { 7, 0, 125, true }, { 7, 60, 125, true },  { 100, 2, 125, true },
        { 7, 0, 100, true }, { 125, 2, 20, false }, { 7, 0, 20, false },
    };
    for (const auto& [firstMs, firstSeconds, frameMs, trips] : cases) {
        SCOPED_TRACE(testing::Message() << firstMs << " ms for " << firstSeconds << " s, then " << frameMs << " ms");
        SFrameRateWatch watch;
        watch.Start();
        const auto run = [&](u32 ms, u32 duration) {
            for (u32 time = 0; time < duration; time += ms) core->Timer.AdvanceBy(ms), watch.Tick();
        };
        run(125, 125); // the watch counts frames only from the first slow one on
        run(firstMs, firstSeconds * 1000);
        EXPECT_FALSE(watch.HasTripped());
        run(frameMs, 10000);
        EXPECT_EQ(watch.HasTripped(), trips);
    }
}
