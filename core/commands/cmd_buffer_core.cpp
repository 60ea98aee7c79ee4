/*
 * Moves time on and runs everything that is due. Frame first advances Timer and the game clock
 * ScaledTimer, then runs the simulation buffers in the order of their NextRun until they reach the
 * game clock, and last runs each frame buffer once, in the order of their numbers. The schedule in
 * m_SimulationBuffers is kept in game time, so a jump of that clock needs InitSimulationSchedule,
 * or a return to the last step, followed by the resync calls. CreateGlobal must be called on the
 * thread that will run the frames.
 */
#include "core/commands/cmd_buffer_core.h"

#include "core/scoped_value.h"

#include <algorithm>

MW_CLASS_TABLE(CMwCmdBufferCore) = {
    .ClassId = 0x01020000,
    .Factory = MwNew<CMwCmdBufferCore>,
    .Members = {
        FIELD(IsEnabled),
        VALUE(u32, ComputerTime, .Access = kRead, GET(GetComputerTime)),
        VALUE(u32, HumanTime, .Access = kRead, GET(GetComputerTime)),
        VALUE(u32, GameTime, .Access = kRead, GET(GetGameTime)),
        VALUE(u32, SimulationTime, .Access = kRead, GET(GetGameTime)),
        VALUE(float, SimulationRelativeSpeed, .Access = kRead, GET(GetSimulationRelativeSpeed)),
        FIELD(PeriodEstimated),
        FIELD(DeltaSmoothed),
        FIELD(PeriodSmoothing, .Min = 0, .Max = 1),
        FIELD(DeltaSmoothing, .Min = 0, .Max = 1),
        FIELD(IsLagForbidden),
    },
};

// Set by CreateGlobal, for the calling thread only.
static constinit thread_local bool t_RunsFrames = false;

CMwNodRef<CMwCmdBufferCore> CMwCmdBufferCore::CreateGlobal()
{
    t_RunsFrames = true;
    // s_Instance holds no reference. The caller must keep the returned one for as long as the
    // engine is to live.
    return s_Instance = new CMwCmdBufferCore;
}

CMwCmdBufferCore::CMwCmdBufferCore() : m_HighFreqBuffer(new CMwCmdBuffer), m_ResyncCalls(new CMwCmdBuffer)
{
    for (CMwNodRef<CMwCmdBuffer>& buffer : m_FrameBuffers) buffer = new CMwCmdBuffer;
    for (SSimulationBuffer& simulation : m_SimulationBuffers) simulation.Buffer = new CMwCmdBuffer;
    StopSimulation();
}

CMwCmdBufferCore::~CMwCmdBufferCore()
{
    // Makes HighFreqTick return at once if one of these calls reaches it, so that no second pass
    // begins within this one.
    m_IsInHighFreq = true;
    m_HighFreqBuffer->RunCategory(0); // the high-frequency calls run once more, so that connections send what waits
    // The factory can create further instances, which must not clear the pointer to the global
    // one.
    if (s_Instance == this) s_Instance = nullptr;
}

CMwCmdBuffer& CMwCmdBufferCore::GetBuffer(u32 index)
{
    // 133 gives simulation buffer 5. For 39 to 127, and from 134 on, `at` throws an exception.
    return index < kFirstSimulationBuffer ? *m_FrameBuffers.at(index)
                                          : *m_SimulationBuffers.at(index - kFirstSimulationBuffer).Buffer;
}

void CMwCmdBufferCore::Frame()
{
    if (!IsEnabled) return;
    const CMwNodRef<CMwCmdBufferCore> held = this; // a command may end the engine
    AdvanceTime();
    if (IsSimulationEnabled) RunSimulation();
    for (const CMwNodRef<CMwCmdBuffer>& buffer : m_FrameBuffers) {
        buffer->RunCategory(0);
        MwHighFreqTick(1);
    }
    ++FrameCount;
}

void CMwCmdBufferCore::AdvanceTime()
{
    if (m_IsStepFixed) {
        // Bit 31 of the sum is a whole millisecond, which is passed on and then masked off. At 60
        // frames per second the step is 16 ms and a fraction of 2/3: starting from 1/2, the frames
        // last 17, 16 and 17 ms, which makes 50 ms for three.
        m_FixedStepAccumulator += m_FixedStepFraction;
        Timer.AdvanceBy(m_FixedStepMs + (m_FixedStepAccumulator >> 31));
        m_FixedStepAccumulator &= 0x7FFFFFFF;
    } else
        Timer.Update();
    Timer.ClampStep();
    // Comes last, because the game clock is derived from Timer.
    ScaledTimer.UpdateCurrent();
}

void CMwCmdBufferCore::RunSimulation()
{
    // At the default rates, this is 10 s of game time in one frame.
    constexpr u32 kMaxSteps = 1000;
    const auto nextRun = [this] {
        return std::ranges::min(m_SimulationBuffers, {}, &SSimulationBuffer::NextRun).NextRun;
    };
    u32 steps = 0;
    for (; steps < kMaxSteps && nextRun() <= ScaledTimer.Current; ++steps) {
        SimulationTimeMs = nextRun();
        // All buffers due at the same time share a step. After a reset to 1 ms at the default
        // rates, buffers 128 to 132 run at 10, 20 and so on, and 133 joins them at 100.
        for (u32 i = 0; i < kSimulationBuffers; ++i)
            if (m_SimulationBuffers[i].NextRun <= SimulationTimeMs)
                RunNextSubdivision(m_SimulationBuffers[i], m_Rates[GetRateIndex(i)]);
        MwHighFreqTick(1);
    }
    if (steps < kMaxSteps) return;
    // The simulation still lags behind the game's clock. So the clock is set back to the last step, instead of running
    // all the missing ones.
    ScaledTimer.Rebase(SimulationTimeMs);
    // The schedule stays as it is, since it goes on from this same step.
    m_ResyncCalls->RunCategory(0);
}

void CMwCmdBufferCore::RunNextSubdivision(SSimulationBuffer& simulation, const SRate& rate)
{
    // The whole period even for a subdivided buffer, because each command still runs once in a
    // period.
    CurrentPeriodMs = rate.PeriodMs;
    simulation.Buffer->RunCategory(simulation.Subdivision);
    if (++simulation.Subdivision < rate.Subdivisions) {
        simulation.NextRun += rate.PeriodMs / rate.Subdivisions;
        return;
    }
    simulation.Subdivision = 0;
    // Taken from the start of the period, so that the rounding of the intervals does not add up. A
    // period of 100 ms in 3 parts runs at 0, 33 and 66, then at 100, not 99.
    simulation.NextRun = simulation.NextPeriodStart;
    simulation.NextPeriodStart += rate.PeriodMs;
}

void CMwCmdBufferCore::SetFixedStep(bool enable, u32 ms, u32 fraction)
{
    // A step of nothing at all counts as not fixed, and frames follow real time.
    m_IsStepFixed = enable && (ms != 0 || fraction != 0);
    m_FixedStepMs = ms;
    m_FixedStepFraction = fraction;
    // Begins at half a millisecond, so that the sum of the fractions is rounded to whole milliseconds, not cut down.
    m_FixedStepAccumulator = 0x40000000;
}

void CMwCmdBufferCore::SetFixedFrameRate(bool enable, u32 framesPerSecond)
{
    // The smallest fraction, because SetFixedStep would take 0 as real time. The first whole
    // millisecond passes only after 2^30 frames.
    if (!enable || framesPerSecond == 0) return SetFixedStep(enable, 0, 1);
    const u32 ms = 1000 / framesPerSecond;
    // The rest of the division as a fraction of 2^31. For 60 it is 40 / 60. The shift needs 64
    // bits, since 40 * 2^31 does not fit into 32.
    SetFixedStep(true, ms, u32((u64(1000 - ms * framesPerSecond) << 31) / framesPerSecond));
}

bool CMwCmdBufferCore::SetRates(const std::array<SRate, 2>& rates)
{
    // Both rates are checked before anything changes, so a refused call leaves the old ones in
    // force. A 0 would later be a divisor.
    for (const SRate& rate : rates)
        if (rate.PeriodMs == 0 || rate.Subdivisions == 0) return false;
    m_Rates = rates;
    for (u32 i = 0; i < kSimulationBuffers; ++i) {
        const u32 count = rates[GetRateIndex(i)].Subdivisions;
        m_SimulationBuffers[i].Buffer->SetCategoryCount(count);
        // Keeps the number within the new categories: 3 becomes 1 if only 2 are left.
        m_SimulationBuffers[i].Subdivision %= count;
    }
    return true;
}

void CMwCmdBufferCore::StartSimulation(bool resetGameClock)
{
    StopSimulation();
    if (resetGameClock) InitSimulationSchedule(1);
    // Must come before the next call, which leaves the clock standing while the game is paused.
    m_IsGamePaused = false;
    SetSimulationTimeFactor(1);
}

void CMwCmdBufferCore::StopSimulation()
{
    SetSimulationTimeFactor(0);
    IsSimulationEnabled = false;
}

void CMwCmdBufferCore::InitSimulationSchedule(u32 newGameTime)
{
    ScaledTimer.Rebase(newGameTime);
    for (u32 i = 0; i < kSimulationBuffers; ++i) {
        SSimulationBuffer& simulation = m_SimulationBuffers[i];
        simulation.Subdivision = 0;
        // A time on a boundary is kept: 250 gives 250 for a period of 10 ms, and 300 for one of
        // 100 ms.
        simulation.NextRun = RoundUpToPeriod(GetRateIndex(i), newGameTime);
        simulation.NextPeriodStart = simulation.NextRun + GetRatePeriod(GetRateIndex(i));
    }
    m_ResyncCalls->RunCategory(0);
}

void CMwCmdBufferCore::SetSimulationTimeFactor(float factor)
{
    // Steps only go forward, so while they are enabled a negative pace counts as 0. During a pause
    // the pace is only stored, and SetGamePaused applies it later.
    m_TimeFactor = IsSimulationEnabled ? std::max(factor, 0.0f) : factor;
    if (!m_IsGamePaused) ScaledTimer.SetRate(m_TimeFactor);
}

void CMwCmdBufferCore::SetGamePaused(bool isPaused)
{
    m_IsGamePaused = isPaused;
    ScaledTimer.SetRate(isPaused ? 0 : m_TimeFactor);
}

CMwCmdFastCall& CMwCmdBufferCore::RegisterResyncCall(SMwBoundMethod<void> call)
{
    // Registering a call twice gives the same command, so one UnregisterResyncCall is enough to
    // end it.
    CMwCmdFastCall* const known = m_ResyncCalls->FindFastCall(call);
    return known ? *known : m_ResyncCalls->AddFastCall(call);
}

void CMwCmdBufferCore::UnregisterResyncCall(SMwBoundMethod<void> call)
{
    if (CMwCmdFastCall* cmd = m_ResyncCalls->FindFastCall(call)) cmd->Stop();
}

void CMwCmdBufferCore::RemoveHighFreqFastCall(SMwBoundMethod<void> call)
{
    const CMwNodRef<CMwCmdFastCall> cmd = m_HighFreqBuffer->FindFastCall(call);
    if (!cmd) return;
    cmd->Stop();
    // Stop may leave the command listed until the next pass, and this takes it out now. If Stop
    // has already removed it, nothing is found, and `cmd` keeps it alive meanwhile.
    m_HighFreqBuffer->RemoveCmd(*cmd, true);
}

void CMwCmdBufferCore::HighFreqTick(u32 minCallsBetweenRuns)
{
    constexpr float kMinSeconds = 0.01f;
    if (!IsEnabled || m_IsInHighFreq || ++m_HighFreqTickCalls < minCallsBetweenRuns) return;
    // Reset even if the 10 ms are not over, so that the clock is read only once in
    // `minCallsBetweenRuns` calls.
    m_HighFreqTickCalls = 0;
    if (minCallsBetweenRuns != 0) {
        const u64 now = GetPerfTicks();
        if (TicksToSeconds(now - m_LastHighFreqTicks) <= kMinSeconds) return;
        m_LastHighFreqTicks = now;
    }
    // Declared before `inside`, and so released after it: `inside` still writes to this object
    // when a call has ended the engine.
    const CMwNodRef<CMwCmdBufferCore> held = this;
    const CScopedValue inside(m_IsInHighFreq, true);
    m_HighFreqBuffer->RunCategory(0);
}

void MwHighFreqTick(u32 minCallsBetweenRuns)
{
    // The thread is tested first, so that other threads never read s_Instance.
    if (t_RunsFrames && CMwCmdBufferCore::s_Instance) CMwCmdBufferCore::s_Instance->HighFreqTick(minCallsBetweenRuns);
}
