#pragma once

#include "core/commands/cmd_buffer.h"
#include "core/commands/timer.h"

#include <array>

// Drives the frames of the engine. Each frame runs the simulation up to the present in steps of a fixed length, then
// everything else once. Some calls, such as those of network connections, cannot wait for the end of a long frame.
// These high-frequency calls also run within long operations.
class CMwCmdBufferCore : public CMwNod {
    MW_CLASS(CMwCmdBufferCore, CMwNod)

    static constexpr u32 kFrameBuffers = 39, kFirstSimulationBuffer = 128, kSimulationBuffers = 6;
    static inline CMwCmdBufferCore* s_Instance = nullptr;
    static CMwNodRef<CMwCmdBufferCore> CreateGlobal();

    CMwCmdBufferCore();
    ~CMwCmdBufferCore() override;

    void Frame();
    CMwCmdBuffer& GetBuffer(u32 index); // 0 to 38 run once a frame, 128 to 133 in simulated time

    // Gives frames a fixed length in place of real time. `fraction` is added to `ms`, in units of 2^-31 ms.
    void SetFixedStep(bool enable, u32 ms = 0, u32 fraction = 0);
    void SetFixedFrameRate(bool enable, u32 framesPerSecond = 0); // 0 frames per second: time stands still

    // How often buffers run: 128 to 132 go by the first rate, 133 by the second. Each command runs once in a period.
    // The commands of a buffer are spread over `Subdivisions` categories, which run one after the other, at equal
    // intervals.
    struct SRate {
        u32 PeriodMs, Subdivisions;
    };
    static constexpr std::array<SRate, 2> kDefaultRates = { { { 10, 1 }, { 100, 1 } } };
    bool SetRates(const std::array<SRate, 2>& rates = kDefaultRates); // returns false if any number is 0
    u32 GetRatePeriod(u32 rate) const { return m_Rates[rate].PeriodMs; }
    u32 GetRatePeriodOfBuffer(u32 index) const { return GetRatePeriod(GetRateIndex(index - kFirstSimulationBuffer)); }
    u32 RoundDownToPeriod(u32 rate, u32 time) const { return time - time % GetRatePeriod(rate); }
    u32 RoundUpToPeriod(u32 rate, u32 time) const { return RoundDownToPeriod(rate, time + GetRatePeriod(rate) - 1); }

    // Starts the game clock: at 1 ms if `resetGameClock` is set, otherwise from where it stands. The steps of the
    // simulation only run if IsSimulationEnabled is set after this call. The clock runs at the pace of
    // SetSimulationTimeFactor, and stands still while the game is paused, even if the pace is changed meanwhile.
    void StartSimulation(bool resetGameClock);
    void StopSimulation();
    void InitSimulationSchedule(u32 newGameTime);
    void SetSimulationTimeFactor(float factor);
    void SetGamePaused(bool isPaused);
    bool IsGamePaused() const { return m_IsGamePaused; }

    // The registered calls run whenever simulated time jumps.
    CMwCmdFastCall& RegisterResyncCall(SMwBoundMethod<void> call);
    void UnregisterResyncCall(SMwBoundMethod<void> call);

    CMwCmdFastCall& AddHighFreqFastCall(SMwBoundMethod<void> call) { return m_HighFreqBuffer->AddFastCall(call); }
    void RemoveHighFreqFastCall(SMwBoundMethod<void> call);
    // Runs the high-frequency calls, at most every 10 ms, and not before `minCallsBetweenRuns` calls of this function.
    // If `minCallsBetweenRuns` is 0, the high-frequency calls run each time.
    void HighFreqTick(u32 minCallsBetweenRuns);

    u32 GetComputerTime() const { return Timer.NowMs; }
    u32 GetGameTime() const { return ScaledTimer.Current; }
    float GetSimulationRelativeSpeed() const { return ScaledTimer.GetRate(); }

    CMwTimer Timer;
    CMwTimerScaled ScaledTimer{ Timer };
    // the time and the period of the simulation buffer that is running or, between the steps, has run last
    u32 SimulationTimeMs = 0, CurrentPeriodMs = 100;
    u32 FrameCount = 1;
    // The longest slice of work that is spread over frames. The computation of light maps sets it, but nothing reads
    // it.
    u32 SliceSettingMs = 250;
    bool IsEnabled = false, IsSimulationEnabled = false, IsLagForbidden = false;
    // The engine does not use PeriodEstimated, PeriodSmoothing, DeltaSmoothed or DeltaSmoothing. Tools can see and
    // change them.
    float PeriodEstimated = 20, PeriodSmoothing = 0.6f;
    float DeltaSmoothed = 0, DeltaSmoothing = 0.25f;

private:
    struct SSimulationBuffer {
        CMwNodRef<CMwCmdBuffer> Buffer;
        u32 NextPeriodStart = 0, NextRun = 0, Subdivision = 0;
    };
    static u32 GetRateIndex(u32 simulationBuffer) { return simulationBuffer == kSimulationBuffers - 1; }
    void AdvanceTime();
    void RunSimulation();
    void RunNextSubdivision(SSimulationBuffer& simulation, const SRate& rate);

    std::array<CMwNodRef<CMwCmdBuffer>, kFrameBuffers> m_FrameBuffers;
    std::array<SSimulationBuffer, kSimulationBuffers> m_SimulationBuffers;
    CMwNodRef<CMwCmdBuffer> m_HighFreqBuffer, m_ResyncCalls;
    std::array<SRate, 2> m_Rates = kDefaultRates;
    float m_TimeFactor = 0;
    bool m_IsGamePaused = false;
    bool m_IsStepFixed = false;
    u32 m_FixedStepMs = 0, m_FixedStepFraction = 0, m_FixedStepAccumulator = 0;
    u64 m_LastHighFreqTicks = 0;
    u32 m_HighFreqTickCalls = 0;
    bool m_IsInHighFreq = false;
};

// Called again and again by long operations, such as reading or writing a large file. Runs the high-frequency calls if
// it is time, but only on the thread that runs the frames. These calls must therefore be able to run within any code
// that reads or writes a file.
void MwHighFreqTick(u32 minCallsBetweenRuns);
