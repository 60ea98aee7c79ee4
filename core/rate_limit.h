#pragma once

#include "platform/types.h"

#include <algorithm>
#include <utility>

// Limits how often others can have something done here: `atOnce` times at once, and `perSecond` times a second in the
// long run. Keep one CRateLimit for each sender. When a sender starts again, such as a script, go on with the same
// CRateLimit, because a new one would allow `atOnce` more times.
class CRateLimit {
public:
    constexpr CRateLimit(u32 atOnce, u32 perSecond)
        : m_Most(s64(atOnce) * kUnit), m_PerSecond(perSecond), m_Remaining(m_Most)
    {
    }

    u32 GetRemainingCount(u32 now) // returns how many more times the action may be done at `now`, which is in ms
    {
        m_Remaining = std::min(m_Remaining + s64(now - std::exchange(m_Time, now)) * m_PerSecond, m_Most);
        return u32(m_Remaining / kUnit);
    }
    bool Take(u32 now)
    {
        if (GetRemainingCount(now) == 0) return false;
        m_Remaining -= kUnit;
        return true;
    }

private:
    static constexpr s64 kUnit = 1000;

    s64 m_Most, m_PerSecond, m_Remaining;
    u32 m_Time = 0;
};
