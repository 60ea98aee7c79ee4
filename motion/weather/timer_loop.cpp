/*
 * Advances the two times of a day clock, one per frame and one per simulation step, by two calls
 * that share one command container. Enabling the container starts the clock and disabling it stops
 * it. Both calls go through Advance, so the two times follow the same mode and rate.
 */
#include "motion/weather/timer_loop.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_real.h"
#include "motion/frame.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CMotionTimerLoop) = {
    .ClassId = 0x08056000,
    .Factory = MwNew<CMotionTimerLoop>,
    .Members = {
        ACTION(Stop),
        FIELD(RealTimePhase, SET(SetRealTimePhase)),
        VALUE(float, TimeIn01, .Min = 0, .Max = 1, GET(GetTimeIn01), SET(SetTimeIn01)),
    },
};
// clang-format on

CMotionTimerLoop::CMotionTimerLoop(ETimeSource mode) : m_Mode(mode)
{
    m_Commands.AddFastCall(MwBind<&CMotionTimerLoop::RunFrame>(*this), kMomentUpdate);
    m_Commands.AddFastCall(MwBind<&CMotionTimerLoop::RunStep>(*this), kMomentPhysicsDayClock);
}

void CMotionTimerLoop::Start(float rate)
{
    // A NaN rate would otherwise turn both times into NaN until they are set anew.
    m_Rate = IsRealValid(rate) ? rate : 0;
    m_Commands.EnableCommands();
}

void CMotionTimerLoop::SetMode(ETimeSource mode)
{
    if (!IsRunning()) m_Mode = mode;
}

void CMotionTimerLoop::SetRealTimePhase(u32 msAheadOfGameClock)
{
    if (!IsRunning()) RealTimePhase = msAheadOfGameClock;
}

void CMotionTimerLoop::SetTimeIn01(float fraction)
{
    // A fraction of 1 gives 86,400,000 ms, not 0; std::fmod in Advance wraps it later.
    if (!IsRunning()) m_TimeMs = m_PhysicsTimeMs = std::trunc(ClampReal(fraction, 0, 1) * kDayMs);
}

void CMotionTimerLoop::RunFrame()
{
    const CMwTimerScaled& game = CMwCmdBufferCore::s_Instance->ScaledTimer;
    Advance(m_TimeMs, game.Current, game.ScaledStepMs());
}

void CMotionTimerLoop::RunStep()
{
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    Advance(m_PhysicsTimeMs, core.SimulationTimeMs, core.CurrentPeriodMs);
}

void CMotionTimerLoop::Advance(double& timeMs, u32 clockMs, u32 stepMs) const
{
    if (m_Mode == kFollowsClock) timeMs = (clockMs + RealTimePhase) % kDayMs;
    if (m_Mode != kOwnRate) return;
    timeMs = std::fmod(timeMs + double(m_Rate) * stepMs, kDayMs);
    // std::fmod keeps the sign, so a clock running backwards from midnight may get -20, which
    // becomes 86,399,980.
    if (timeMs < 0) timeMs += kDayMs;
}
