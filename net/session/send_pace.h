#pragma once

#include "platform/types.h"

// Decides how much is sent by TCP at a time. If there is a limit, each round may use a share of it, which grows slowly
// while every round uses all that it may.
class CNetSendPace {
public:
    struct SRound {
        bool IsLimited = false;
        u32 Budget = 0; // 0: nothing is sent now
    };
    SRound BeginRound(u32 now);
    void EndRound(const SRound& round, u32 left, u32 now);

    u32 SendRateLimit = 0; // in bytes a second, if g_NetSettings.SendRateLimitEnabled is set; 0: 4096 bytes a round

private:
    float m_Gain = 0;
    u32 m_LastTime = 0, m_SaturatedSince = 0;
};
