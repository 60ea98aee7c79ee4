#pragma once

#include "platform/types.h"

#include <chrono>
#include <coroutine>

// Limits how long a computation keeps the engine's thread before it waits for the next frame. Between any two pieces of
// work, the computation calls `co_await slice.YieldWhenDue()`.
struct SHmsYieldOnTimeOut {
    using Clock = std::chrono::steady_clock;

    void Restart() { Start = Clock::now(); }
    bool IsTimeOut() const { return Clock::now() - Start > std::chrono::milliseconds(300); }
    // Returns true at once after an error, because the code that drives the computation has to decide how it goes on.
    bool ShouldYield() const { return RenderErrorCount != 0 || (!IsSafeMode && IsTimeOut()); }

    struct SYield {
        bool await_ready() const { return !Slice.ShouldYield(); }
        void await_suspend(std::coroutine_handle<>) { HasWaited = true; }
        void await_resume() const
        {
            if (HasWaited) Slice.Restart();
        }

        SHmsYieldOnTimeOut& Slice;
        bool HasWaited = false;
    };
    SYield YieldWhenDue() { return { *this }; }

    Clock::time_point Start = Clock::now();
    u32 RenderErrorCount = 0;
    bool IsSafeMode = false; // the computation only waits after an error
};
