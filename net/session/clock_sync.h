#pragma once

#include "core/stats_value.h"

#include <deque>

class CMwCmdBufferCore;
class CNetFormTimed;

// Keeps the game clock in step with the server's. Small differences change its rate for a while; large ones make it
// jump at the beginning of a frame.
class CNetClockSync {
public:
    explicit CNetClockSync(CMwCmdBufferCore& core);

    // With `isServerInThisProcess`, only the ping is measured, because the server has the same clock.
    void AddSample(const CNetFormTimed& answer, bool viaTcp, bool isServerInThisProcess = false);
    void ApplyJump();
    void Reset();
    // forgets all samples if `weight` is above 0.99; the weight has no other effect on the clock
    void SetUnusedCorrectionWeight(float weight);

    s32 HumanPing = -1;                           // ms; the way there and back, with the time the server took
    s32 GamePing = -1;                            // ms; like HumanPing, but without the time that the server took
    float LatestEpsilon = 0, SmoothedEpsilon = 0; // how far the server's clock is ahead, in ms
    u32 LatestSynchronization = 0, LatestReception = 0;
    bool NotifyDiscontinuity = false;
    u32 PrevDiscontinuityTime = 0;
    float UnusedCorrectionWeight = 1, Threshold = 200, UnusedSmoothing = 0.8f;
    // The clock makes up a difference in this many ms, or in twice as many if the server's time came by TCP.
    u32 Lookahead = 2000;

private:
    void ForgetSamples();
    void Record(float epsilon, u32 gameTime, u32 realTime, float serverRate);
    bool TryToAdjustClockRate(float serverRate, s64 epsilon, bool viaTcp); // false when the clock has to jump

    CMwCmdBufferCore& m_Core;
    CMwStatsValue m_Stats;
    std::deque<float> m_Epsilons;
    u32 m_LastSampleGameTime = 0, m_LastSampleRealTime = 0; // when the latest sample came
    bool m_IsJumpPending = false;
    u32 m_JumpTarget = 0;
    float m_JumpRate = 1;
};
