/*
 * Starts, stops and runs commands. A started command stands in one category of its buffer, and the
 * list's reference keeps it alive. Stop marks the command, and the buffer drops it at once if the
 * pass under way has yet to reach it, otherwise when the next pass begins. Commands may start,
 * stop or move others during a pass, because each change to the running category also corrects
 * m_RunIndex and m_RunCount.
 */
#include "core/commands/cmd_buffer.h"

#include "core/commands/cmd_buffer_core.h"

#include <algorithm>
#include <iterator>

MW_CLASS_TABLE(CMwCmd) = { .ClassId = 0x01005000 };
MW_CLASS_TABLE(CMwCmdFastCall) = { .ClassId = 0x01012000 };
MW_CLASS_TABLE(CMwCmdFastCallUser) = { .ClassId = 0x010C0000 };

MW_CLASS_TABLE(CMwCmdBuffer) = {
    .ClassId = 0x0101C000,
    .Factory = MwNew<CMwCmdBuffer>,
    .Members = {
        FIELD_AS(Cmds, m_Cmds, .Access = kRead, .ElementName = "Cmd"),
        VALUE(u32, CmdCount, .Access = kRead, GET(GetCmdCount)),
    },
};

// Without a CMwCmdBufferCore there are no frames: the command gets no buffer, and so never starts.
void CMwCmd::SelectBuffer(u32 index)
{
    CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    CMwCmdBuffer* const former = std::exchange(Buffer, core ? &core->GetBuffer(index) : nullptr);
    // A stopped command that is still listed has to leave the former buffer too. Otherwise its
    // pending flag would make the next Start skip AddCmd, and it would never run in the new
    // buffer.
    if (former == Buffer || (!m_IsStarted && !m_IsRemovalPending)) return;
    m_IsStarted = m_IsStarted && Buffer;
    if (m_IsStarted) Buffer->AddCmd(*this);
    former->RemoveCmd(*this, true);
}

void CMwCmd::Start()
{
    if (m_IsStarted || !Buffer) return;
    // A command that was stopped but not yet removed is still listed. Clearing the flag revives
    // it, while a second entry would make it run twice in a pass.
    if (!m_IsRemovalPending) Buffer->AddCmd(*this);
    m_IsStarted = true;
    m_IsRemovalPending = false;
}

void CMwCmd::Stop()
{
    if (!m_IsStarted) return;
    m_IsStarted = false;
    // Set before the call, because RemoveCmd clears it again if it removes the command at once.
    m_IsRemovalPending = true;
    Buffer->RemoveCmd(*this, false);
}

CMwCmdBuffer::~CMwCmdBuffer()
{
    for (u32 category = 0; category < m_Cmds.GetCategoryCount(); ++category)
        for (const CMwNodRef<CMwCmd>& cmd : m_Cmds[category]) {
            // Commands that others hold outlive the buffer. Without this, their Stop would call a
            // destroyed buffer.
            cmd->m_IsStarted = cmd->m_IsRemovalPending = false;
            cmd->Buffer = nullptr;
        }
}

void CMwCmdBuffer::AddCmd(CMwCmd& cmd)
{
    u32 fewest = 0;
    // Of equal categories the first wins: with sizes 3, 1 and 1, the command goes to category 1.
    for (u32 category = 1; category < m_Cmds.GetCategoryCount(); ++category)
        if (m_Cmds[category].size() < m_Cmds[fewest].size()) fewest = category;
    m_Cmds[fewest].emplace_back(&cmd);
    if (fewest == m_RunningCategory) ++m_RunCount;
}

// Removes a command at once if `isImmediate` is set, or if the command is still to come in the pass under way.
// Otherwise the command is removed when the next pass begins.
void CMwCmdBuffer::RemoveCmd(CMwCmd& cmd, bool isImmediate)
{
    if (!isImmediate && m_RunningCategory == kNoCategory) {
        m_HasStoppedCmds = true;
        return;
    }
    for (u32 category = 0; category < m_Cmds.GetCategoryCount(); ++category) {
        std::vector<CMwNodRef<CMwCmd>>& cmds = m_Cmds[category];
        const u32 position = u32(std::ranges::find(cmds, &cmd, &CMwNodRef<CMwCmd>::Get) - cmds.begin());
        if (position == cmds.size()) continue;
        const bool isRunning = category == m_RunningCategory, isReached = !isRunning || position <= m_RunIndex;
        if (isReached && !isImmediate) {
            m_HasStoppedCmds = true;
            return;
        }
        if (isRunning) --m_RunCount;
        // The later commands move down by one. If position 1 is removed while index 2 runs, the
        // index becomes 1, and the loop goes on with 2, which was 3 before. At index 0 it wraps
        // round, and the loop's increment brings it back to 0.
        if (isRunning && isReached) --m_RunIndex;
        // The list may hold the last reference, and the flag is still written after the erase.
        const CMwNodRef<CMwCmd> held(&cmd);
        cmds.erase(cmds.begin() + position);
        cmd.m_IsRemovalPending = false;
        return;
    }
}

void CMwCmdBuffer::RemoveStopped()
{
    std::vector<CMwNodRef<CMwCmd>> stopped; // keeps the removed commands alive until the lists are in order again
    for (u32 category = 0; category < m_Cmds.GetCategoryCount(); ++category) {
        std::vector<CMwNodRef<CMwCmd>>& cmds = m_Cmds[category];
        // Stable, so that the remaining commands keep their order.
        const auto first =
            std::stable_partition(cmds.begin(), cmds.end(), [](const auto& cmd) { return !cmd->m_IsRemovalPending; });
        std::move(first, cmds.end(), std::back_inserter(stopped));
        cmds.erase(first, cmds.end());
    }
    // From here on, Start has to add these commands to a list again.
    for (const CMwNodRef<CMwCmd>& cmd : stopped) cmd->m_IsRemovalPending = false;
}

void CMwCmdBuffer::RunCategory(u32 category)
{
    // The flag is cleared before the sweep, so that a Stop caused by destroying a removed command
    // counts for the next pass.
    if (std::exchange(m_HasStoppedCmds, false)) RemoveStopped();
    m_RunningCategory = category;
    m_RunCount = u32(m_Cmds[category].size());
    for (m_RunIndex = 0; m_RunIndex < m_RunCount; ++m_RunIndex) {
        // Looked up afresh each time, because AddCmd may move the list in memory.
        const CMwNodRef<CMwCmd> cmd = m_Cmds[category][m_RunIndex]; // held, because it may remove itself
        cmd->Run();
    }
    m_RunningCategory = kNoCategory;
}

void CMwCmdBuffer::SetCategoryCount(u32 count) { m_Cmds.SetCategoryCount(count); }

CMwCmdFastCall* CMwCmdBuffer::FindFastCall(SMwBoundMethod<void> call)
{
    for (u32 i = 0; i < m_Cmds.size(); ++i) {
        auto* const cmd = NodAs<CMwCmdFastCall>(m_Cmds.At(i)->Get());
        // A stopped command may still be listed, but does not count as found.
        if (cmd && cmd->IsStarted() && cmd->Call == call) return cmd;
    }
    return nullptr;
}

CMwCmdFastCall& CMwCmdBuffer::AddFastCall(SMwBoundMethod<void> call)
{
    // Only the list owns the new command. A caller that needs it after Stop must hold a reference.
    CMwCmdFastCall& cmd = *new CMwCmdFastCall(call);
    cmd.Buffer = this;
    cmd.Start();
    return cmd;
}
