/*
 * Turns a monotonic clock into frame times in milliseconds, and derives from them clocks that run
 * at another rate. A frame begins with Update, which measures its step, or with AdvanceBy, which
 * is given the step. A scaled clock then takes its new time from NowMs in UpdateCurrent, by a base
 * point and a rate.
 */
#include "core/commands/timer.h"

#include "core/commands/clock.h"
#include "core/log.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <utility>

constexpr u64 kTicksPerMs = 1'000'000;

u64 GetPerfTicks()
{
    using namespace std::chrono;
    return u64(duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count());
}

float TicksToSeconds(u64 ticks) { return float(double(ticks) * 1e-9); }

u32 CMwTimer::GetClockTimeMs() const
{
    return m_IsCurrentStepGiven ? NowMs : u32((GetPerfTicks() - m_Start) / kTicksPerMs);
}

void CMwTimer::Update()
{
    constexpr u32 kFramesOfRate = 20;

    m_IsCurrentStepGiven = false;
    const u32 now = GetClockTimeMs();
    StepMs = RealStepMs = now - NowMs;
    StepSeconds = float(StepMs) * 0.001f;
    NowMs = now;
    m_CountedMs += StepMs;
    if (++m_CountedFrames == kFramesOfRate) {
        FramesPerSecond = float(kFramesOfRate) / (float(std::max(m_CountedMs, 1u)) * 0.001f);
        m_CountedMs = m_CountedFrames = 0;
    }
    static bool s_IsEnding = false;
    // The hook may run frames, which come back here. The flag makes those calls return, so the
    // hook is called once.
    if (now < kLongestRunMs || std::exchange(s_IsEnding, true)) return;
    Log("[MwTimer] MwTime limit reached.");
    if (s_BeforeEnd) s_BeforeEnd();
    std::exit(2);
}

void CMwTimer::AdvanceBy(u32 ms)
{
    NowMs += ms;
    m_Start = GetPerfTicks() - NowMs * kTicksPerMs; // the next frame of real time is measured from this moment
    m_IsCurrentStepGiven = true;
    StepMs = ms;
    StepSeconds = float(ms) * 0.001f;
}

void CMwTimer::ClampStep()
{
    StepMs = std::max(std::min(StepMs, MaxStepMs), MinStepMs);
    StepSeconds = float(StepMs) * 0.001f;
}

u32 CMwTimerScaled::ValueAtTimerMs(u32 timerMs) const
{
    // The difference is taken as signed, so times shortly before the base point work too: at rate
    // 2, from timer 1000 with value 1000, 1250 gives 1500 and 900 gives 800.
    const double value = m_BaseValue + std::trunc(double(m_Rate) * s32(timerMs - m_BaseTimerMs));
    return value >= 0 && value <= 0xFFFFFFFF ? u32(value) : 0;
}

u32 CMwTimerScaled::UpdateCurrent()
{
    constexpr u32 kDay = 24 * 3600 * 1000;
    Current = ValueAtTimerMs(m_Timer.NowMs);
    // ValueAtTimerMs gives wrong times if `m_BaseTimerMs` is more than 24 days old, so it is renewed after a day.
    if (m_Timer.NowMs - m_BaseTimerMs >= kDay) Rebase(Current);
    return Current;
}

void CMwTimerScaled::SetRate(float rate)
{
    if (rate == m_Rate) return;
    // Without a new base, the new rate would also apply to the time already passed since the old
    // one.
    Rebase(Current);
    m_Rate = rate;
}

void CMwTimerScaled::Rebase(u32 value)
{
    m_BaseTimerMs = m_Timer.NowMs;
    m_BaseValue = Current = value;
}
