#pragma once

#include "platform/types.h"

// Ticks of a clock that never goes back.
u64 GetPerfTicks();
float TicksToSeconds(u64 ticks);

// Measures the frames of the engine, in milliseconds since it started.
class CMwTimer {
public:
    void Update();          // begins a frame, and measures how long the last one took
    void AdvanceBy(u32 ms); // begins a frame that counts as `ms` long, however much time has really passed
    // Keeps StepMs between MinStepMs and MaxStepMs, so that things that move by StepMs do not jump in a long frame.
    void ClampStep();
    u32 GetClockTimeMs() const;
    // Update calls this function before it ends the program after kLongestRunMs. The function may run further frames.
    static inline void (*s_BeforeEnd)() = nullptr;

    u32 NowMs = 0; // the time of the current frame
    u32 StepMs = 0, RealStepMs = 0;
    u32 MinStepMs = 1, MaxStepMs = 100;
    float StepSeconds = 0;
    float FramesPerSecond = 0;

private:
    u64 m_Start = GetPerfTicks();
    bool m_IsCurrentStepGiven = false;
    u32 m_CountedMs = 0, m_CountedFrames = 0;
};

// Time that follows another clock at a rate of its own: the time of the game and of its simulation.
class CMwTimerScaled {
public:
    explicit CMwTimerScaled(const CMwTimer& timer) : m_Timer(timer) {}

    u32 UpdateCurrent();
    void SetRate(float rate); // the time goes on from where it is, at the new rate
    void Rebase(u32 value);   // sets the current time
    float GetRate() const { return m_Rate; }
    u32 ValueAtTimerMs(u32 timerMs) const;
    u32 ValueNow() const { return ValueAtTimerMs(m_Timer.GetClockTimeMs()); }
    u32 ScaledStepMs() const { return u32(m_Rate * float(m_Timer.StepMs)); }
    float ScaledStepSeconds() const { return m_Rate * m_Timer.StepSeconds; }

    u32 Current = 0; // the time of the current frame

private:
    const CMwTimer& m_Timer;
    float m_Rate = 1;
    u32 m_BaseTimerMs = 0, m_BaseValue = 0;
};
