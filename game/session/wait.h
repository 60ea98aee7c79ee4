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

// Whether something has stood still for so long that nobody waits for it any more.
class CStandstill {
public:
    bool IsOver(u32 progress)
    {
        constexpr u32 kPatience = 30000; // ms
        const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
        if (std::exchange(m_Progress, progress) != progress) m_Since = now;
        return now - m_Since > kPatience;
    }

private:
    u32 m_Progress = 0, m_Since = CMwCmdBufferCore::s_Instance->Timer.NowMs;
};
