#pragma once

#include "platform/types.h"

// Decides how many bytes may be sent by TCP in each round, in which the connections send one after the other. If
// SendRateLimit is in force, a round may only use a part of it. This part grows slowly while every round uses up all
// that it may.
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
