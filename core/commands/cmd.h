#pragma once

#include "core/bound.h"
#include "core/nod.h"

class CMwCmdBuffer;

// Work that the engine does again and again: each time the command buffer runs that holds it.
class CMwCmd : public CMwNod {
    MW_CLASS(CMwCmd, CMwNod)

    virtual void Run() {}
    virtual void Start();
    virtual void Stop(); // may also be called from within Run

    void SelectBuffer(u32 index); // `index`: the number of a buffer, as for CMwCmdBufferCore::GetBuffer
    bool IsStarted() const { return m_IsStarted; }

    CMwCmdBuffer* Buffer = nullptr;

private:
    friend CMwCmdBuffer;
    bool m_IsStarted = false;
    bool m_IsRemovalPending = false; // the command is stopped, but still in the buffer's list
};

class CMwCmdFastCall : public CMwCmd {
    MW_CLASS(CMwCmdFastCall, CMwCmd)

    explicit CMwCmdFastCall(SMwBoundMethod<void> call) : Call(call) {}
    void Run() override { Call(); }

    const SMwBoundMethod<void> Call;
};

// Calls a function with two values that the creator of the command chose.
class CMwCmdFastCallUser : public CMwCmd {
    MW_CLASS(CMwCmdFastCallUser, CMwCmd)

    using FFunction = void (*)(void* user, u32 value);
    CMwCmdFastCallUser(void* user, FFunction function, u32 value) : Function(function), User(user), Value(value) {}
    void Run() override { Function(User, Value); }

    const FFunction Function;
    void* const User;
    const u32 Value;
};
