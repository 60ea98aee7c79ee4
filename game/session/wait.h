#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/routine.h"
#include "core/text/text.h"

#include <algorithm>
#include <functional>

class CGameNetwork;

// Measures how long the program has waited for something. Get has to be called each frame. A frame counts as one second
// at most: if this program has stood still for longer, what has arrived meanwhile is still to be read.
class CWaitTimer {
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

// Waits until `holds` returns true. Returns false if that takes longer than `time`, in ms.
inline CMwRoutineOf<bool> WaitUntil(std::function<bool()> holds, u32 time = 0xFFFFFFFF)
{
    CWaitTimer waited;
    while (!holds()) {
        if (waited.Get() >= time) co_return false;
        co_await NextFrame();
    }
    co_return true;
}

// Waits for another machine, as long as the connection stands. After a while, the player can cancel. Returns false if
// the player has done so, or if the connection is lost.
CMwRoutineOf<bool> WaitForServer(CGameNetwork& session, std::function<bool()> isDone);

// Shows a message and waits until the player has confirmed it. On a dedicated server, or if a tool has started or
// joined the game, there may be nobody to confirm it: the message is also logged, and the function does not wait.
CMwRoutine ShowMessageAndWait(const CGameNetwork& session, CFastStringInt text);

// Tells when something has made no progress for so long that nobody should wait for it any more.
class CStallTimer {
public:
    explicit CStallTimer(u32 patience = 30000) : m_Patience(patience) {} // ms

    bool IsOver(u64 progress)
    {
        if (std::exchange(m_Progress, progress) != progress) m_Waited = {};
        return m_Waited.Get() > m_Patience;
    }

private:
    const u32 m_Patience;
    u64 m_Progress = 0;
    CWaitTimer m_Waited;
};
