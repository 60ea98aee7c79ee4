#pragma once

#include "platform/types.h"

#include <ctime>

inline u64 ReadClockNs(clockid_t clock)
{
    timespec time = {};
    clock_gettime(clock, &time);
    return u64(time.tv_sec) * 1'000'000'000 + u64(time.tv_nsec);
}

// How long the processor has worked for this thread, in ns: unlike the clock, this holds on a busy machine.
inline u64 GetThreadProcessorNs() { return ReadClockNs(CLOCK_THREAD_CPUTIME_ID); }
// Some ms behind at most, and asked for as cheaply as a call.
inline u64 GetRoughClockNs() { return ReadClockNs(CLOCK_MONOTONIC_COARSE); }
