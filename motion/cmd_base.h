#pragma once

#include "core/commands/cmd.h"
#include "motion/frame.h"

// The period of a motion that repeats itself, and how far the motion is when the clock stands at 0.
struct SMotionRhythm {
    u32 PeriodMs = 1000; // 0 acts as 1000: files and tools may set 0
    float Phase = 0;

    u32 GetPeriodMs() const { return PeriodMs ? PeriodMs : 1000; }
    u32 GetOffsetMs() const;
    void SetOffsetMs(double offset);
};

enum class EMotionTimeUnit : u32 { mSecond, Second, Minute, Hour, Day };
template <>
inline constexpr SMwEnum EnumOf<EMotionTimeUnit> = { "ETimeUnit", { "mSecond", "Second", "Minute", "Hour", "Day" } };

// A rhythm that several time bases follow together.
class CMotionCmdBaseParams : public CMwNod {
    MW_CLASS(CMotionCmdBaseParams, CMwNod)

    EMotionTimeUnit TimeUnit = EMotionTimeUnit::Second; // the unit in which tools see the period
    SMotionRhythm Rhythm{ 10000 };

private:
    float GetUnitMs() const;
    float GetPeriod() const { return float(Rhythm.PeriodMs) / GetUnitMs(); }
    void SetPeriod(float units) { Rhythm.PeriodMs = TruncateToMs(units * GetUnitMs()); }
};

enum class EMotionWave : u32 { Sin, Triangle, Square, SawTooth, InverseSawTooth };
template <>
inline constexpr SMwEnum EnumOf<EMotionWave> = { "EWave",
                                                 { "Sin", "Triangle", "Square", "SawTooth", "InverseSawTooth" } };

// The time of a CMotionPlayer: where in its period it is now, as the value of a wave from 0 to 1.
class CMotionCmdBase : public CMwCmd {
    MW_CLASS(CMotionCmdBase, CMwCmd)

    void Start() override; // goes on where it stopped, unless IsAbsolutePhase is set
    void Stop() override;
    void Run() override;

    // The value does not jump when the clock or the period changes. Only if IsAbsolutePhase is set, it jumps when the
    // clock changes.
    void SetClock(EMwClock clock);
    void SetPeriod(u32 ms); // 0 counts as 1
    void SetPeriodSeconds(float seconds) { SetPeriod(TruncateToMs(seconds * 1000)); }

    void SetPhase(float phase); // from 0 to 1; ignored between Start() and Stop(), unless IsAbsolutePhase is set
    void SetCmdBaseParams(CMotionCmdBaseParams* params);

    u32 GetTime() const { return MwGetTime(m_Clock); }
    float GetPeriodSeconds() const { return float(GetRhythm().GetPeriodMs()) * 0.001f; }
    float GetPhase() const { return GetRhythm().Phase; }
    float GetNormedValue() const { return NormedValue; }
    float GetValue() const { return NormedValue * GetPeriodSeconds(); }
    // Returns how often the value has jumped from 1 back to 0 and gone on from there. Only the value of the saw-tooth
    // does so.
    u32 GetTotalWrapCount() const { return m_TotalWrapCount; }

    EMotionWave WaveType = EMotionWave::SawTooth;
    bool IsOnce = false;          // stops `Player` at the end of the period
    bool IsAbsolutePhase = false; // the clock and the phase decide the value, not the time of Start()
    CMotionPlayer* Player = nullptr;

private:
    SMotionRhythm& GetRhythm() { return CmdBaseParams ? CmdBaseParams->Rhythm : m_OwnRhythm; }
    const SMotionRhythm& GetRhythm() const { return CmdBaseParams ? CmdBaseParams->Rhythm : m_OwnRhythm; }
    u64 GetTimePlusOffsetMs() const { return u64(GetTime()) + GetRhythm().GetOffsetMs(); }
    float Locate();
    void ArchiveCmdBaseParams(CClassicArchive& archive);
    void ReadOld(CClassicArchive& archive, u32 chunk);

    float NormedValue = 0;
    u32 LoopCount = 0; // how many periods ended between the last two calls of Run()
    CMwNodRef<CMotionCmdBaseParams> CmdBaseParams;

    SMotionRhythm m_OwnRhythm;
    EMwClock m_Clock = EMwClock::Game;
    u64 m_ResumePositionMs = 0;
    u64 m_PeriodIndex = 0;
    u32 m_IndexedPeriodMs = 0; // m_PeriodIndex counts periods of this length
    u32 m_TotalWrapCount = 0;
    bool m_IsOver = false; // played once, and about to be stopped
};
