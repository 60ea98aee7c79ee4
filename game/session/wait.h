#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/routine.h"
#include "core/text/text.h"

#include <functional>

class CGameNetwork;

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

// What another machine has to do first is waited for as long as the line to it stands: after a while the player may
// cancel. False: he has, or the line is gone.
CMwRoutineOf<bool> WaitForServer(CGameNetwork& session, std::function<bool()> isDone);

// A message that the player confirms before the game goes on. Where a tool leads it, nobody has to.
CMwRoutine AskToConfirm(const CGameNetwork& session, CFastStringInt text);

// Whether something has stood still for so long that nobody waits for it any more.
class CStandstill {
public:
    explicit CStandstill(u32 patience = 30000) : m_Patience(patience) {} // ms

    bool IsOver(u64 progress)
    {
        const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
        if (std::exchange(m_Progress, progress) != progress) m_Since = now;
        return now - m_Since > m_Patience;
    }

private:
    const u32 m_Patience;
    u64 m_Progress = 0;
    u32 m_Since = CMwCmdBufferCore::s_Instance->Timer.NowMs;
};
