#pragma once

#include "platform/types.h"

#include <algorithm>

// Whether others wait for somebody. Whoever has let them wait in vain has to be in time first, and more often each
// time.
class CPatience {
public:
    bool IsAwaited() const { return m_ToProve == 0; }
    void OnInTime() { m_ToProve -= m_ToProve != 0; }
    void OnMissed()
    {
        constexpr u32 kMost = 1000;
        if (IsAwaited()) m_ToProve = m_Last = std::min(2 * m_Last + 1, kMost);
    }

private:
    u32 m_ToProve = 0, m_Last = 0;
};
