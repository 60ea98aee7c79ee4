#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/routine.h"

#include <functional>

// Waits until it holds; false when that takes too long.
inline CMwRoutineOf<bool> WaitUntil(std::function<bool()> holds, u32 time = 0xFFFFFFFF)
{
    const auto now = [] { return CMwCmdBufferCore::s_Instance->Timer.NowMs; };
    const u32 start = now();
    while (!holds()) {
        if (now() - start >= time) co_return false;
        co_await NextFrame();
    }
    co_return true;
}
