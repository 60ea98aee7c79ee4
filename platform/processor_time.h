#pragma once

#include "platform/types.h"

#include <ctime>

inline u64 ReadClockNs(clockid_t clock)
{
    timespec time = {};
    clock_gettime(clock, &time);
    return u64(time.tv_sec) * 1'000'000'000 + u64(time.tv_nsec);
}

// Returns how long the processor has worked for this thread, in ns. Unlike the time of a clock, this measure is
// reliable on a busy machine.
inline u64 GetThreadProcessorNs() { return ReadClockNs(CLOCK_THREAD_CPUTIME_ID); }
// Returns the time of a clock that is some ms behind at most, in ns. Reading it costs no more than a function call.
inline u64 GetRoughClockNs() { return ReadClockNs(CLOCK_MONOTONIC_COARSE); }
