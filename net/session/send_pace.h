#pragma once

#include "platform/types.h"

// Gives each round of sending by TCP its budget. If there is a limit, the budget is a share of it, which grows slowly
// while every round uses all that it may.
class CNetSendPace {
public:
    struct SRound {
        bool IsRateLimited = false;
        u32 Budget = 0; // 0: nothing is sent now
    };
    SRound BeginRound(u32 now);
    void EndRound(const SRound& round, u32 left, u32 now);

    // In bytes a second; 0: 4096 bytes a round. Has no effect unless g_NetSettings.SendRateLimitEnabled is set.
    u32 SendRateLimit = 0;

private:
    float m_Gain = 0;
    u32 m_LastTime = 0, m_SaturatedSince = 0;
};
