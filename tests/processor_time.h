#pragma once

#include <ctime>

// Returns the processor time that the process uses during `work`, in seconds. Unlike the time on the clock, the
// processor time hardly changes on a busy machine.
template <class F> double MeasureProcessorTime(const F& work)
{
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}
