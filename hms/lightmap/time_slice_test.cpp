/*
 * Runs a coroutine with three pieces of work under different time slices, and counts how often it
 * has to be resumed again before it ends.
 */
#include "hms/lightmap/time_slice.h"

#include "core/commands/routine.h"

#include <gtest/gtest.h>

static CMwRoutine WorkThrough(u32 pieces, SHmsYieldOnTimeOut& slice)
{
    while (pieces--) co_await slice.YieldWhenDue();
}

TEST(LightMapTimeSlice, ComputationWaitsForAFrameAfterTimeoutsAndErrors)
{
    const struct {
        std::chrono::milliseconds Used;
        u32 Errors;
        bool IsSafeMode;
        u32 Frames;
    } cases[] = {
        { std::chrono::milliseconds(0), 0, false, 0 },
        { std::chrono::milliseconds(301), 0, false, 1 }, // waits for one frame only, because a new slice begins then
        { std::chrono::milliseconds(301), 0, true, 0 },
        { std::chrono::milliseconds(0), 1, true, 3 },
    };
    for (const auto& [used, errors, isSafeMode, expected] : cases) {
        SHmsYieldOnTimeOut slice{ .RenderErrorCount = errors, .IsSafeMode = isSafeMode };
        // Moves the start into the past instead of sleeping. The limit is 300 ms, so 301 is just
        // over it. The error count is not reset, so in the last case all three pieces wait.
        slice.Start -= used;
        CMwRoutine work = WorkThrough(3, slice);
        u32 frames = 0;
        while (work.Resume()) ++frames;
        EXPECT_EQ(frames, expected) << used.count() << ' ' << errors;
    }
}
