#pragma once

#include <ctime>

// How long the processor works on something, in seconds: unlike the clock, this holds on a busy machine.
template <class F> double ProcessorTime(const F& work)
{
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}
