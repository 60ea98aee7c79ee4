#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/routine.h"
#include "core/text/text.h"

#include <algorithm>
#include <functional>

class CGameNetwork;

// How long somebody has waited, asked each frame. While this program stood still itself it has waited for nobody: what
// has come meanwhile is still to be read.
class CWaitedTime {
public:
    u32 Get()
    {
        constexpr u32 kLongestFrame = 1000; // ms
        const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
        return m_Waited += std::min(now - std::exchange(m_Last, now), kLongestFrame);
    }

private:
    u32 m_Last = CMwCmdBufferCore::s_Instance->Timer.NowMs, m_Waited = 0;
};

// Waits until it holds; false when that takes too long.
inline CMwRoutineOf<bool> WaitUntil(std::function<bool()> holds, u32 time = 0xFFFFFFFF)
{
    CWaitedTime waited;
    while (!holds()) {
        if (waited.Get() >= time) co_return false;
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
        if (std::exchange(m_Progress, progress) != progress) m_Waited = {};
        return m_Waited.Get() > m_Patience;
    }

private:
    const u32 m_Patience;
    u64 m_Progress = 0;
    CWaitedTime m_Waited;
};
