/*
 * Keeps references to a set of commands together with one flag that tells whether the set is
 * active; commands are added for a buffer given by its index.
 */
#pragma once

#include "core/buffer.h"
#include "core/commands/cmd.h"

// Commands that start and stop together.
class CMwCmdContainer : public CMwNod {
    MW_CLASS(CMwCmdContainer, CMwNod)

    ~CMwCmdContainer() override;

    void AddCmd(CMwCmd* cmd, u32 bufferIndex);
    CMwCmdFastCall& AddFastCall(SMwBoundMethod<void> call, u32 bufferIndex);

    virtual void EnableCommands();
    virtual void DisableCommands();
    bool IsActive() const { return m_IsActive; }

private:
    CFastBuffer<CMwNodRef<CMwCmd>> m_Cmds;
    bool m_IsActive = false;
};
