#pragma once

#include "core/commands/cmd_container.h"

// The clock of a day. It has one time for the frames and one for the steps of the simulation. It can only be set while
// it stands.
class CMotionTimerLoop : public CMwNod {
    MW_CLASS(CMotionTimerLoop, CMwNod)

    static constexpr u32 kDayMs = 86'400'000;
    enum ETimeSource : u32 { kFollowsClock, kOwnRate, kFrozen };

    explicit CMotionTimerLoop(ETimeSource mode = kFollowsClock);

    void Start(float rate);
    void Stop() { m_Commands.DisableCommands(); }
    bool IsRunning() const { return m_Commands.IsActive(); }
    float GetRate() const { return m_Rate; }

    void SetMode(ETimeSource mode);
    void SetRealTimePhase(u32 msAheadOfGameClock);
    void SetTimeIn01(float fraction);
    float GetTimeIn01() const { return float(GetTimeMs()) / kDayMs; }
    u32 GetTimeMs() const { return u32(m_TimeMs); }
    u32 GetPhysicsTimeMs() const { return u32(m_PhysicsTimeMs); }

private:
    void RunFrame();
    void RunStep();
    void Advance(double& timeMs, u32 clockMs, u32 stepMs) const;

    u32 RealTimePhase = 0; // in ms: how far the loop is ahead of the game's clock, if it follows that clock
    ETimeSource m_Mode;
    float m_Rate = 1;
    double m_TimeMs = kDayMs / 2, m_PhysicsTimeMs = kDayMs / 2; // fractional, because a frame can add less than 1 ms
    CMwCmdContainer m_Commands;
};
