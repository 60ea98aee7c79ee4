#pragma once

#include "core/nod_link.h"
#include "script/script.h"

enum class EScriptExecState { Running, Ended, Stopped, Error, Suspended };

struct SScriptPosition {
    CFastStringInt FileName; // empty for the script itself, otherwise the name of a text that it includes or extends
    s32 Line, Column;        // 0: nothing ran yet
};

// The execution of a script for an object. After a pause, the next run goes on at the same place, with all values.
class CScriptExecutionContext {
public:
    CScriptExecutionContext(const CScript& script, CMwNod* thisObject)
        : CScriptExecutionContext(script, thisObject, 0, {})
    {
    }
    // Lets Execute run one of CScript::Functions instead of main. `functionArguments` must have the types of the
    // function's parameters.
    CScriptExecutionContext(const CScript& script, CMwNod* thisObject, u32 function,
                            std::vector<CScriptSetting::SValue> functionArguments);
    ~CScriptExecutionContext();
    CScriptExecutionContext(const CScriptExecutionContext&) = delete;

    void Execute(u32 nowMs); // runs the script until it pauses, ends or fails
    void Reset();            // the next run starts the script anew
    void Stop();

    const CScript& GetScript() const { return m_Script; }
    EScriptExecState GetState() const { return m_State; }
    bool IsOver() const { return m_State != EScriptExecState::Running && m_State != EScriptExecState::Suspended; }
    // Returns true if the last run has done nothing but find that a `sleep` or `wait` of the script is not over yet.
    bool HasOnlyWaited() const { return m_State == EScriptExecState::Suspended && m_HasOnlyWaited; }
    const CFastStringInt& GetErrorText() const { return m_ErrorText; }
    CFastStringInt TakeLog();
    SScriptPosition GetPosition() const; // returns the position of the element that ran last, also after a stop

    CFastStringInt Name; // the name that the script debugger shows

    // Limits for the processor time of a script, because not all that the program does for it counts as work. A script
    // begins with s_MaxTime. Each run adds s_TimeAddedPerRun to what is left, up to s_MaxTime. Scripts without a limit
    // of instructions have none of time either.
    static inline s64 s_MaxTime = 2'000'000'000, s_TimeAddedPerRun = 100'000'000; // both in nanoseconds

private:
    friend void CountScriptWork(u64 amount);
    class CTimedRun;
    // Returns false when the run is over. Returns true if Run must go on with the other value of `ChecksNestingLevels`,
    // because the script has come to a function where elements may nest too deeply, or to one where they cannot.
    template <bool ChecksNestingLevels> bool Run();
    void CheckNestingLevel(u32 operation) const;
    void Fail(const SScriptFailure& failure);
    CFastString GetCalledName(const SScriptOperation& op) const;
    // Sets m_LastKnownPlace to the place in the script that CodePlaces has for the operation, or to `fallback` if this
    // place is 0.
    void SetPlaceFrom(u32 operation, u32 fallback);
    const SScriptPlace& FindCallerInOwnText() const;
    u64 GetInstructionsPerRun() const;
    void ChargeWork(u64 amount);
    void ChargePath(const SMwMemberPath& path); // counts the work of using a member at this path, and checks the time
    void CheckTime();
    void ReleaseAll();
    void Begin();
    void EnterFunction(u32 function, u32 nestingLevel, const SScriptOperation* call);
    const SScriptOperation& LeaveAndGetNextOperation(const SScriptOperation& op);
    bool CanNestTooDeeply() const;

    // Declares one function for each of SCRIPT_LONG_OPERATIONS.
#define X(name) void name(const SScriptOperation& op);
    SCRIPT_LONG_OPERATIONS(X)
#undef X

    const SScriptType& TypeOf(const SScriptOperation& op) const { return *m_Script.DetailTypes[op.Detail]; }
    SScriptArray& ArrayAt(u32 slot) const { return *static_cast<SScriptArray*>(m_Frame[slot].Payload); }
    SScriptArray& OwnArrayAt(u32 slot);  // copies the array first if something else holds it, too
    bool RemoveAt(u32 array, u32 index); // returns false if `index` is kNotFound
    u32 FindKeyIn(const SScriptArray& array, const SScriptSlot& key, const SScriptType& keyType);
    u32 FindValueIn(const SScriptArray& array, const SScriptSlot& value);
    bool AreEqual(const SScriptType& type, const SScriptSlot& a, const SScriptSlot& b);

    void AppendText(const SScriptType& type, const SScriptSlot& value, CFastStringInt& text);
    void AppendListText(const SMwMemberInfo& member, const SScriptSlot& list, CFastStringInt& text);

    // Finds an engine object by its path from the script's own object. Each use of the object follows the path anew.
    CMwNod* Resolve(const SScriptSlot& object);
    // By these values, arrays tell the objects that they hold from each other. `Nod` is null if the object is gone.
    // `LostId` is then the id at the end of its path, if there is one, because the object may come back.
    struct SObjectIdentity {
        const CMwNod* Nod = nullptr;
        u32 LostId = 0xFFFFFFFF;
        bool operator==(const SObjectIdentity&) const = default;
    };
    SObjectIdentity Identify(const SScriptSlot& object);
    bool IsNamed(const CMwNod* nod, const SScriptSlot& key, const SScriptType& keyType);
    const SMwMemberPath& MemberPath(u32 object, u32 member);
    const SMwMemberPath& ItemPath(u32 list, u32 key, const SScriptType& keyType);
    const void* Read(const SMwMemberPath& path, SMwParamValue& room);
    void Write(const SMwMemberPath& path, const void* value);
    CMwNod* ChargeAndResolve(EMwParam kind, const SScriptSlot& value);
    void ChargeCopy(const SScriptType& type, const SScriptSlot& value);
    void TakeValue(EMwParam kind, const void* value, u32 tags, SScriptSlot& to);
    void ReadValue(const SMwMemberPath& path, const SMwMemberInfo& member, SScriptSlot& to);
    u32 CountOf(const SScriptSlot& list);
    void UpdateLoopListCounts();
    CScriptTraitStorage* FindStorageWithTrait(const SScriptSlot& owner, const SScriptTrait& trait);
    SScriptPath* FindPath(CMwNod* nod, const SMwMemberPath& searchStart);
    void StoreMethodOutput(const SMwArgType& type, const void* from, const SMwMemberPath& called, SScriptSlot& to,
                           const SScriptType& scriptType);
    template <class F> u32 FindElement(const SScriptSlot& list, F&& isIt);

    const CScript& m_Script;
    const u32 m_Function;
    const std::vector<CScriptSetting::SValue> m_FunctionArguments;
    CMwNodLink<CMwNod> m_This;
    EScriptExecState m_State = EScriptExecState::Running;
    CFastStringInt m_ErrorText, m_LogText;
    struct SCall {
        const SScriptFunction* Function;
        const SScriptOperation* Operation; // the operation that called the function
        u32 FirstSlotOfFunction;           // an index in m_Slots
        u32 NestingLevel;
    };
    std::vector<SCall> m_Calls;
    std::vector<SScriptSlot> m_Slots, m_Globals;
    SScriptSlot* m_Frame = nullptr; // the slots of the newest call
    u32 m_NextOperation = 0;
    // an index in CScript::Places: the element of the text that ran last; out of date during a run
    u32 m_LastKnownPlace = 0;
    u64 m_InstructionsLeft = 0;
    bool m_HasOnlyWaited = false;
    u64 m_WorkSincePause = 0; // too much work ends the script
    s64 m_TimeLeft = s_MaxTime;
    u64 m_NextTimeCheckNs = 0; // when CheckTime measures the processor time again, on the clock of GetRoughClockNs
    const CTimedRun* m_TimedRun = nullptr;
    u32 m_Now = 0;
    SMwMemberPath m_Path;            // the path that MemberPath or ItemPath has returned last
    CScriptTypes m_ListElementTypes; // the element types of the lists that AppendListText writes
};
