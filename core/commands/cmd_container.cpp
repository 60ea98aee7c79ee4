/*
 * Starts and stops a group of commands together. Commands can be added at any time, and start at
 * once if the group is active.
 */
#include "core/commands/cmd_container.h"

MW_CLASS_TABLE(CMwCmdContainer) = {
    .ClassId = 0x01093000,
    .Factory = MwNew<CMwCmdContainer>,
};

CMwCmdContainer::~CMwCmdContainer()
{
    // Needed because the buffers hold references of their own and would go on running the
    // commands.
    if (m_IsActive) CMwCmdContainer::DisableCommands();
}

void CMwCmdContainer::AddCmd(CMwCmd* cmd, u32 bufferIndex)
{
    // Comes before Start, which does nothing without a buffer.
    cmd->SelectBuffer(bufferIndex);
    m_Cmds.emplace_back(cmd);
    if (m_IsActive) cmd->Start();
}

CMwCmdFastCall& CMwCmdContainer::AddFastCall(SMwBoundMethod<void> call, u32 bufferIndex)
{
    CMwCmdFastCall* const cmd = new CMwCmdFastCall(call);
    AddCmd(cmd, bufferIndex);
    return *cmd;
}

void CMwCmdContainer::EnableCommands()
{
    m_IsActive = true;
    for (const CMwNodRef<CMwCmd>& cmd : m_Cmds) cmd->Start();
}

void CMwCmdContainer::DisableCommands()
{
    for (const CMwNodRef<CMwCmd>& cmd : m_Cmds) cmd->Stop();
    m_IsActive = false;
}
