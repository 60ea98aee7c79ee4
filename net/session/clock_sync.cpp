#include "net/session/clock_sync.h"

#include "core/commands/cmd_buffer_core.h"
#include "net/form/timed.h"

#include <algorithm>
#include <cmath>

constexpr u32 kMaxSamples = 12;

CNetClockSync::CNetClockSync(CMwCmdBufferCore& core) : m_Core(core)
{
    m_Stats.SetMaxSamples(kMaxSamples);
    m_Stats.ComputeMedian = m_Stats.ComputeDeviatedMean = true;
    m_Stats.ReductionRatio = 20;
    m_Stats.StdDevRatio = 1.25f;
}

void CNetClockSync::ForgetSamples()
{
    SmoothedEpsilon = 0;
    m_Stats.Clear();
    m_Epsilons.clear();
    LatestSynchronization = 0;
}

void CNetClockSync::SetUnusedCorrectionWeight(float weight)
{
    UnusedCorrectionWeight = weight;
    if (weight > 0.99f) {
        UnusedCorrectionWeight = 1;
        ForgetSamples();
        LatestEpsilon = 0;
        NotifyDiscontinuity = false;
    }
    PrevDiscontinuityTime = 0;
    GamePing = -1;
}

void CNetClockSync::Reset()
{
    ForgetSamples();
    UnusedCorrectionWeight = 1;
    LatestEpsilon = 0;
    PrevDiscontinuityTime = m_Core.GetGameTime();
    GamePing = -1;
}

void CNetClockSync::AddSample(const CNetFormTimed& answer, bool viaTcp, bool isServerInThisProcess)
{
    constexpr u32 kMaxHold = 3000, kMaxTrip = 4000, kLongFrame = 300, kGoodPing = 500, kPatience = 1000;
    constexpr s64 kMaxSteered = 9999;
    const u32 realTime = m_Core.Timer.GetClockTimeMs(), gameTime = m_Core.ScaledTimer.ValueNow();
    const u32 sent = answer.OriginTime, received = answer.PeerReceiveTime, answered = answer.PeerSendTime;
    LatestReception = realTime;
    HumanPing = s32(realTime - answer.OriginValue);
    if (sent == 0 || received == 0 || answered < received || sent > gameTime) return;
    const u32 hold = answered - received, trip = gameTime - sent;
    if (hold > kMaxHold || trip > kMaxTrip) return;

    if (gameTime < PrevDiscontinuityTime) PrevDiscontinuityTime = 0;
    if (sent < PrevDiscontinuityTime || m_IsJumpPending) return;
    if (m_Core.Timer.RealStepMs >= kLongFrame || realTime - m_Core.Timer.NowMs >= kLongFrame) return;
    GamePing = hold > trip ? -1 : s32(trip - hold);
    if (isServerInThisProcess || m_Core.IsGamePaused()) return; // a paused clock is only corrected after the pause
    // A slow answer shows the difference between the clocks less exactly, so it is only used if no other answer was
    // used in the last second.
    const bool isRecent = LatestSynchronization != 0 && realTime - LatestSynchronization < kPatience;
    if (isRecent && u32(GamePing) > kGoodPing) return;
    LatestSynchronization = realTime;

    const s64 epsilon = (s64(received) + answered - sent - gameTime) / 2;
    if (std::abs(epsilon) <= kMaxSteered) {
        Record(float(epsilon), gameTime, realTime, answer.ClockRate);
        if (m_Epsilons.size() < 5 || TryToAdjustClockRate(answer.ClockRate, epsilon, viaTcp)) return;
    }
    // A time of kLatest or later must be wrong, because a server's program ends before its game clock has used up 32
    // bits of milliseconds.
    constexpr u32 kLatest = 0xFDDAAF00;
    if (answered >= kLatest) return;
    m_JumpTarget = answered + 100;
    m_JumpRate = answer.ClockRate;
    m_IsJumpPending = true;
}

// Adds the latest difference between the clocks to the samples. What the game clock has caught up since the earlier
// samples is subtracted from them. Otherwise it would be caught up again and again, and the clock would swing around
// the right time for ever.
void CNetClockSync::Record(float epsilon, u32 gameTime, u32 realTime, float serverRate)
{
    const float caughtUp =
        float(s32(gameTime - m_LastSampleGameTime)) - serverRate * float(realTime - m_LastSampleRealTime);
    for (float& earlier : m_Epsilons) earlier -= caughtUp;
    m_LastSampleGameTime = gameTime;
    m_LastSampleRealTime = realTime;
    LatestEpsilon = epsilon;
    m_Epsilons.push_back(epsilon);
    if (m_Epsilons.size() > kMaxSamples) m_Epsilons.pop_front();
    m_Stats.Clear();
    for (const float sample : m_Epsilons) m_Stats.AddSample(sample);
}

bool CNetClockSync::TryToAdjustClockRate(float serverRate, s64 epsilon, bool viaTcp)
{
    const CMwStatsValue::SResults& stats = m_Stats.Compute();
    SmoothedEpsilon = stats.DeviatedMean;
    const float threshold = Threshold * (viaTcp ? 3 : 1);
    const auto isFar = [&](float difference) { return std::fabs(difference) > threshold; };
    if (isFar(SmoothedEpsilon) && isFar(stats.Median) && isFar(float(epsilon))) return false;

    const float lookahead = float(std::max(Lookahead, 1u)) * (viaTcp ? 2 : 1);
    const float least = 0.8f * serverRate, most = 1.25f * serverRate;
    const auto rateFor = [&](float difference) {
        return (std::trunc(lookahead * serverRate) + std::trunc(difference)) / lookahead;
    };
    const auto isPossible = [&](float rate) { return rate > 0.1f && least < rate && rate < most; };
    const float wanted = rateFor(SmoothedEpsilon);
    if (isPossible(wanted)) return m_Core.SetSimulationTimeFactor(wanted), true;
    if (!isPossible(rateFor(float(epsilon))) && !isPossible(rateFor(stats.Median))) return false;
    m_Core.SetSimulationTimeFactor(std::clamp(wanted, least, most));
    return true;
}

void CNetClockSync::ApplyJump()
{
    if (!m_IsJumpPending) return;
    m_IsJumpPending = false;
    m_Core.InitSimulationSchedule(m_JumpTarget);
    m_Core.SetSimulationTimeFactor(m_JumpRate);
    ForgetSamples();
    PrevDiscontinuityTime = m_JumpTarget;
    UnusedCorrectionWeight = 0.9f;
    NotifyDiscontinuity = true;
}
