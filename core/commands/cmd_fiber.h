#pragma once

#include "core/commands/cmd.h"
#include "core/commands/routine.h"

// Runs a routine: each time the command's buffer runs, the routine goes on to its next wait. The command stops when the
// routine has finished, unless AutoStop is false.
class CMwCmdFiber : public CMwCmd {
    MW_CLASS(CMwCmdFiber, CMwCmd)

    explicit CMwCmdFiber(SMwBoundMethod<CMwRoutine> method) : m_Method(method) {}
    // a command that is made from a routine can go through it only once
    explicit CMwCmdFiber(CMwRoutine routine) : m_Routine(std::move(routine)) {}

    void Run() override;
    // a method that has finished starts again from its beginning; a routine that was given to the constructor does not
    void Start() override;
    void AbortRun();

    enum EState { NotStarted, Waiting, Finished };
    EState GetState() const { return m_State; }
    bool IsRunning() const { return m_IsRunning; } // true only when asked from within the routine

    bool AutoStop = true;

private:
    void Finish();

    const SMwBoundMethod<CMwRoutine> m_Method;
    CMwRoutine m_Routine;
    EState m_State = NotStarted;
    bool m_IsRunning = false, m_IsAbortWanted = false;
};
