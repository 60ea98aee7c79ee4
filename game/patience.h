#pragma once

#include "platform/types.h"

#include <algorithm>

// Whether many wait for few. Else each is waited for: among friends one has the slower computer, and whoever means ill
// there is sent away.
constexpr bool DoManyWait(size_t waiting, size_t awaited) { return waiting > std::max<size_t>(3, 2 * awaited); }

// Whether many wait for somebody. Each time he may take a little longer than they do, and some more now and then.
// Whoever has let them wait in vain has to be in time first, and more often each time.
class CPatience {
public:
    bool IsAwaited() const { return m_ToProve == 0; }
    void OnWaited(u32 time) // ms, for him, after most have come
    {
        m_Left -= std::min(time, m_Left);
        if (m_Left == 0) OnMissed();
    }
    void OnInTime()
    {
        constexpr u32 kEachTime = 3000;
        m_Left = std::min(m_Left + kEachTime, kAtOnce);
        m_ToProve -= m_ToProve != 0;
    }
    void OnMissed()
    {
        constexpr u32 kMost = 1000;
        if (IsAwaited()) m_ToProve = m_Last = std::min(2 * m_Last + 1, kMost);
    }

private:
    static constexpr u32 kAtOnce = 25'000; // ms

    u32 m_Left = kAtOnce, m_ToProve = 0, m_Last = 0;
};
