#pragma once

#include "platform/types.h"

enum class EMwClock : u32 { Physics, Game, Computer };
// Returns a time in ms: for Physics the time of the latest simulation step, for the other clocks that of the current
// frame. Returns 0 while no engine runs.
u32 MwGetTime(EMwClock clock);

// About 49 days. After this time, CMwTimer::Update ends the program, because the clocks would soon begin again at 0.
constexpr u32 kLongestRunMs = 0xFDDAAF00;
constexpr u32 kNeverMs = 0xFFFFFFFF;

// Returns true if `time` has come. A time before the clock began wraps round to a very large number, and counts as
// past. kNeverMs never comes.
constexpr bool IsTimeReached(u32 now, u32 time)
{
    return time <= now || (time != kNeverMs && time - now > kLongestRunMs);
}
