#pragma once

#include "core/commands/cmd_fiber.h"
#include "core/commands/frame_moments.h"

// Runs a routine beside everything else. The routine continues in each frame, and is aborted when the task is
// destroyed. A task runs one routine at a time.
class CGameTask {
public:
    CGameTask() = default;
    CGameTask(const CGameTask&) = delete;
    ~CGameTask() { Abort(); }

    void Start(CMwRoutine routine, u32 moment = kMomentUpdate) // aborts a routine that still runs
    {
        Abort();
        m_Cmd = new CMwCmdFiber(std::move(routine));
        m_Cmd->SelectBuffer(moment);
        m_Cmd->Start();
    }
    bool IsIdle() const { return !m_Cmd || m_Cmd->GetState() == CMwCmdFiber::Finished; }
    void Abort() // may be called by the routine itself
    {
        if (const CMwNodRef<CMwCmdFiber> cmd = std::exchange(m_Cmd, {})) cmd->AbortRun();
    }

private:
    CMwNodRef<CMwCmdFiber> m_Cmd;
};
