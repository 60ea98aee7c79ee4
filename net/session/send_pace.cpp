/*
 * Turns the time since the last round into a budget of bytes, and raises the share m_Gain while
 * EndRound keeps finding the budget used up.
 */
#include "net/session/send_pace.h"

#include "net/form/session_config.h"

#include <algorithm>

CNetSendPace::SRound CNetSendPace::BeginRound(u32 now)
{
    constexpr u32 kUnlimited = 4096, kLeastRate = 12288;
    if (m_LastTime == 0) {
        m_LastTime = now;
        m_Gain = g_NetSettings.SendGainInitial;
        return {};
    }
    SRound round = { g_NetSettings.SendRateLimitEnabled && SendRateLimit != 0, kUnlimited };
    if (round.IsRateLimited) {
        if (now <= m_LastTime) return {};
        const float seconds = std::min(float(now - m_LastTime) / 1000, 1.0f);
        // With a gain of 0.2, 100 ms and a limit of 10000, which is raised to 12288, this gives
        // 245 bytes.
        round.Budget = u32(m_Gain * seconds * float(std::max(SendRateLimit, kLeastRate)));
        // After a full second even a small budget is granted, because seconds is capped and a
        // longer wait would not raise it.
        if (seconds < 1 && round.Budget < g_NetSettings.MinSendBudget)
            return {}; // m_LastTime stays, so the next round counts this time, too
    }
    m_LastTime = now;
    return round;
}

void CNetSendPace::EndRound(const SRound& round, u32 left, u32 now)
{
    if (!round.IsRateLimited || left != 0) {
        m_SaturatedSince = 0;
        m_Gain = g_NetSettings.SendGainInitial;
    } else if (m_SaturatedSince == 0)
        m_SaturatedSince = now;
    else if (now - m_SaturatedSince > g_NetSettings.SendGainPeriod) {
        m_SaturatedSince = now;
        m_Gain = std::min(m_Gain + g_NetSettings.SendGainStep, g_NetSettings.SendGainMax);
    }
}
