#pragma once

#include <chrono>

// How long a computation may keep the engine's thread before it waits for the next frame.
struct SHmsYieldOnTimeOut {
    using Clock = std::chrono::steady_clock;

    void Restart() { Start = Clock::now(); }
    bool IsTimeOut() const { return Clock::now() - Start > std::chrono::milliseconds(300); }

    Clock::time_point Start = Clock::now();
};
