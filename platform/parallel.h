#pragma once

#include "platform/crash_report.h"
#include "platform/types.h"

#include <algorithm>
#include <atomic>
#include <system_error>
#include <thread>
#include <vector>

// Calls work(i) for each i below `count`, in no particular order, on at most as many threads as the machine can run at
// once. `work` must not throw.
template <class F> void ParallelFor(u32 count, F&& work)
{
    std::atomic<u32> next = 0;
    const auto run = [&] {
        for (u32 i = next++; i < count; i = next++) work(i);
    };
    std::vector<std::jthread> others;
    try {
        for (u32 i = 1; i < std::min(count, std::thread::hardware_concurrency()); ++i)
            others.emplace_back([&run] {
                const CSpareCrashStack stack;
                run();
            });
    } catch (const std::system_error&) {
    }
    run();
}
