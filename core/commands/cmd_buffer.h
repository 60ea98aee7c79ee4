#pragma once

#include "core/buffer_cat.h"
#include "core/commands/cmd.h"

// A list of commands that run one after the other. The list can be split into categories, which take turns: a pass runs
// the commands of one category.
class CMwCmdBuffer : public CMwNod {
    MW_CLASS(CMwCmdBuffer, CMwNod)

    ~CMwCmdBuffer() override;

    // Adds the command to the category with the fewest commands. If that category is running now, the command still
    // runs in this pass.
    void AddCmd(CMwCmd& cmd);
    void RemoveCmd(CMwCmd& cmd, bool isImmediate);
    void RunCategory(u32 category);
    void SetCategoryCount(u32 count);

    // returns the started command that makes this call, or null if there is none
    CMwCmdFastCall* FindFastCall(SMwBoundMethod<void> call);
    CMwCmdFastCall& AddFastCall(SMwBoundMethod<void> call);

    u32 GetCmdCount() const { return m_Cmds.size(); }

private:
    static constexpr u32 kNoCategory = 0xFFFFFFFF;
    void RemoveStopped();

    CFastBufferCat<CMwNodRef<CMwCmd>> m_Cmds;
    u32 m_RunningCategory = kNoCategory, m_RunIndex = 0, m_RunCount = 0; // how far RunCategory has come
    bool m_HasStoppedCmds = false;
};
