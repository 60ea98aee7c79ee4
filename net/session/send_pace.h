#pragma once

#include "platform/types.h"

// How much goes out by TCP at a time. With a limit the share of it that a round may use grows slowly while every round
// uses all it may.
class CNetSendPace {
public:
    struct SRound {
        bool IsLimited = false;
        u32 Budget = 0; // 0: nothing goes now
    };
    SRound BeginRound(u32 now);
    void EndRound(const SRound& round, u32 left, u32 now);

    u32 SendRateLimit = 0; // bytes a second; 0: none

private:
    float m_Gain = 0;
    u32 m_LastTime = 0, m_SaturatedSince = 0;
};
