/*
 * Judges the frame rate from a ring of frame times and two running counts of short and long gaps
 * between them. Push and DropOldest change the ring and the counts together, so Tick never has to
 * recount. At 125 ms a frame, the 42nd time makes the span 5125 ms, and 41 slow gaps against no
 * fast one trip the watch.
 */
#include "game/frame_rate_watch.h"

#include "core/commands/cmd_buffer_core.h"

void SFrameRateWatch::Clear()
{
    m_Times.clear();
    m_FastCount = m_SlowCount = 0;
}

void SFrameRateWatch::Start()
{
    if (m_HasTripped) return;
    Clear();
    m_LastTime = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    m_IsActive = m_WasEnabled = true;
}

void SFrameRateWatch::Reset()
{
    Clear();
    m_IsActive = m_HasTripped = false;
}

void SFrameRateWatch::Tick()
{
    constexpr u32 kWindowMs = 5000;
    constexpr float kSlowFrame = 0.083333336f;
    if (!m_IsActive) return;
    // Times from before a pause must not be joined to those after it.
    if (!std::exchange(m_WasEnabled, s_IsEnabled)) Clear();
    if (!s_IsEnabled) return;

    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    // If the clock went back, the unsigned differences below would wrap to huge spans.
    if (timer.NowMs < m_LastTime) return Start();
    m_LastTime = timer.NowMs;
    if (m_Times.empty() && timer.StepSeconds <= kSlowFrame) return;
    Push(timer.NowMs);
    if (m_Times.front() - m_Times.back() <= kWindowMs) return;
    m_HasTripped = m_FastCount < m_SlowCount;
    m_IsActive = !m_HasTripped;
    while (m_Times.front() - m_Times.back() > kWindowMs) DropOldest();
}

void SFrameRateWatch::Push(u32 nowMs)
{
    if (m_Times.size() == m_Times.GetMaxCount()) DropOldest();
    if (!m_Times.empty()) Count(nowMs - m_Times.front(), 1);
    m_Times.PushFront(nowMs);
}

void SFrameRateWatch::DropOldest()
{
    const u32 oldest = m_Times.back();
    m_Times.pop_back();
    if (!m_Times.empty()) Count(m_Times.back() - oldest, -1);
}
