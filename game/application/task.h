#pragma once

#include "core/commands/cmd_fiber.h"
#include "core/commands/frame_moments.h"

// What the application does beside all else, once at a time: it goes on in each frame, and ends with its holder.
class CGameTask {
public:
    CGameTask() = default;
    CGameTask(const CGameTask&) = delete;
    ~CGameTask() { Abort(); }

    void Start(CMwRoutine routine, u32 moment = kMomentUpdate) // in place of the one that runs
    {
        Abort();
        m_Cmd = new CMwCmdFiber(std::move(routine));
        m_Cmd->SelectBuffer(moment);
        m_Cmd->Start();
    }
    bool IsIdle() const { return !m_Cmd || m_Cmd->GetState() == CMwCmdFiber::Finished; }
    void Abort() // also from within
    {
        if (const CMwNodRef<CMwCmdFiber> cmd = std::exchange(m_Cmd, {})) cmd->AbortRun();
    }

private:
    CMwNodRef<CMwCmdFiber> m_Cmd;
};
