/*
 * Runs the operations of a script on a stack of slots, in runs that can be suspended and
 * continued. Execute begins the script or goes on with a suspended one, and Run jumps from
 * operation to operation until the script ends, pauses or fails. Run keeps the place, the
 * instruction count and the frame in local variables, so the members can be out of date while it
 * works. Failures travel as exceptions to the catch blocks, which turn them into an error text and
 * the state Error. Instructions, work and processor time have separate limits.
 */
#include "script/execution_context.h"

#include "core/text/format.h"
#include "platform/processor_time.h"
#include "script/machine/work.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t kMaxLog = 1'048'576; // in characters; the oldest are removed

// Fails before the caller assigns the result, so the target slot keeps its old value. For example,
// 3e38 + 3e38 overflows to infinity and ends up here.
float Checked(float real)
{
    if (!std::isfinite(real)) FailScript("Operation returned an invalid Real value.");
    return real;
}

// Rounds toward zero: -7 / 2 is -3. The divisor -1 goes through u32, because -2147483648 / -1 does
// not fit into s32; negating it as u32 wraps and gives -2147483648 again.
s32 Divided(s32 a, s32 b)
{
    if (b == 0) FailScript("Division by zero");
    return b == -1 ? s32(-u32(a)) : a / b;
}

// The result has the sign of a: -7 and 3 give -1. The divisor -1 is answered without dividing,
// because -2147483648 % -1 would overflow like the division.
s32 Remainder(s32 a, s32 b)
{
    if (b == 0) FailScript("Division by zero");
    return b == -1 ? 0 : a % b;
}

} // namespace

// Runs nothing yet; the first Execute calls Begin. The instruction count is set here because
// neither of these two sets it.
CScriptExecutionContext::CScriptExecutionContext(const CScript& script, CMwNod* thisObject, u32 function,
                                                 std::vector<CScriptSetting::SValue> functionArguments)
    : m_Script(script), m_Function(function), m_FunctionArguments(std::move(functionArguments)), m_This(thisObject),
      m_InstructionsLeft(GetInstructionsPerRun())
{
}

// A context that is destroyed while suspended still holds references in its frames and globals.
CScriptExecutionContext::~CScriptExecutionContext() { ReleaseAll(); }

// Returns one more than the limit, because the first instruction beyond the limit still runs.
u64 CScriptExecutionContext::GetInstructionsPerRun() const
{
    // With a limit of 1000 this is 1001: that many steps pass, and the next one finds 0 left and
    // fails. A limit of -1 gives the largest u64, which in practice is no limit.
    return m_Script.Params.MaxInstructions == -1 ? ~0ull : u64(m_Script.Params.MaxInstructions) + 1;
}

// Can be called repeatedly, because it empties each list that it has released. The references must
// go first, since the calls tell where in the slots they are.
void CScriptExecutionContext::ReleaseAll()
{
    for (const SCall& call : m_Calls)
        for (const u32 slot : call.Function->PayloadSlots) Release(m_Slots[call.FirstSlotOfFunction + slot].Payload);
    m_Calls.clear();
    // Counts up to the size of m_Globals, not that of the script's list, because Begin may have
    // failed when only some of the globals had their values.
    for (size_t i = 0; i < m_Globals.size(); ++i)
        if (m_Script.Globals[i]->HasPayload()) Release(m_Globals[i].Payload);
    m_Globals.clear();
    SScriptMemoryCounter::Free(m_Slots.size() * sizeof(SScriptSlot));
    m_Slots.clear();
}

// Returns true if elements of the current function can lie deeper than the script may nest. Only then is the level of
// each element checked.
bool CScriptExecutionContext::CanNestTooDeeply() const
{
    const SCall& call = m_Calls.back();
    // For example, a function called at level 40 whose deepest element has level 15 reaches 55, so
    // with a highest level of 50 its elements must be checked.
    return call.NestingLevel + call.Function->DeepestNestingLevel > m_Script.MaxLevel();
}

// Puts the new frame directly behind that of the caller, then copies the arguments into its first
// slots. Without a call, for the outermost function, the parameters are left for Begin to fill.
// Since m_Frame changes and the slots may move, Run must read its frame pointer again afterwards.
void CScriptExecutionContext::EnterFunction(u32 index, u32 nestingLevel, const SScriptOperation* call)
{
    const SScriptFunction& function = m_Script.Functions[index];
    // Pays for the loop below that clears the payload slots, which the instruction count does not
    // cover.
    ChargeWork(function.PayloadSlots.size());
    const u32 frame = m_Calls.empty() ? 0 : m_Calls.back().FirstSlotOfFunction + m_Calls.back().Function->FrameSize;
    if (frame + function.FrameSize > m_Slots.size()) {
        // Growing to at least twice the size keeps reallocations rare: if 64 slots are too few and
        // 70 are needed, there will be 128. The counter takes just the 64 new ones, so that
        // ReleaseAll can free the whole size at once.
        const size_t size = std::max<size_t>(frame + function.FrameSize, 2 * m_Slots.size());
        SScriptMemoryCounter::Take((size - m_Slots.size()) * sizeof(SScriptSlot));
        m_Slots.resize(size, SScriptSlot{ .Integers = {} });
    }
    // Must come after the resize, which can move the slots, and before the new call is pushed,
    // while the last call is still the caller.
    SScriptSlot* const caller = m_Calls.empty() ? nullptr : &m_Slots[m_Calls.back().FirstSlotOfFunction];
    m_Frame = &m_Slots[frame];
    // The slots may hold leftovers of earlier calls, which must not be released as if this frame
    // owned them. Clearing after the arguments are copied would wipe out those that are payloads.
    for (const u32 slot : function.PayloadSlots) m_Frame[slot].Payload = nullptr;
    for (size_t i = 0; call && i < function.Parameters.size(); ++i) {
        // The Argument operations directly follow the call, so parameter 0 is described by
        // call[1].
        const SScriptSlot& value = caller[call[1 + i].A];
        if (call[1 + i].Detail == kCopyWord)
            m_Frame[i].Word = value.Word;
        else
            m_Frame[i] = value;
        // The new frame needs a reference of its own, because LeaveAndGetNextOperation releases
        // all payload slots of the function.
        if (call[1 + i].Detail == kCopyPayload) Retain(value.Payload);
    }
    m_Calls.push_back({ &function, call, frame, nestingLevel });
}

// Hands the result to the caller, and returns the operation after the call.
const SScriptOperation& CScriptExecutionContext::LeaveAndGetNextOperation(const SScriptOperation& op)
{
    const SCall call = m_Calls.back();
    m_Calls.pop_back();
    // The slots of the ended function stay intact after its call is popped, so its result can
    // still be read through the old frame pointer.
    SScriptSlot* const frame = std::exchange(m_Frame, &m_Slots[m_Calls.back().FirstSlotOfFunction]);
    SScriptSlot& to = m_Frame[call.Operation->To];
    if (op.Detail == kCopyWord)
        to.Word = frame[op.A].Word;
    else if (op.Detail == kCopySlot)
        to = frame[op.A];
    else
        SetPayload(to, frame[op.A].Payload);
    // Comes after the result has been handed over; otherwise an object held only by this frame
    // would be gone before the caller gets it.
    for (const u32 slot : call.Function->PayloadSlots) Release(std::exchange(frame[slot].Payload, nullptr));
    // Skips the Argument operations: after a call with 3 parameters, the script goes on 4
    // operations further.
    return call.Operation[1 + call.Function->Parameters.size()];
}

// Since no calls are left afterwards, the next Execute begins the script anew, with the same
// function arguments.
void CScriptExecutionContext::Reset()
{
    ReleaseAll();
    m_State = EScriptExecState::Running;
    m_ErrorText.clear();
    m_LogText.clear();
    m_NextOperation = 0;
    m_InstructionsLeft = GetInstructionsPerRun();
    m_WorkSincePause = 0;
    m_TimeLeft = s_MaxTime;
}

void CScriptExecutionContext::Stop()
{
    Reset();
    // Must follow Reset, which sets the state to Running.
    m_State = EScriptExecState::Stopped;
}

CFastStringInt CScriptExecutionContext::TakeLog()
{
    // Log lets the text grow to twice the limit, so the final cut is made here.
    if (m_LogText.size() > kMaxLog) m_LogText.erase(0, m_LogText.size() - kMaxLog);
    return std::exchange(m_LogText, {});
}

void CScriptExecutionContext::Log(const SScriptOperation& op)
{
    CFastStringInt text;
    AppendText(TypeOf(op), m_Frame[op.A], text);
    // Drops control characters except tabs and line breaks.
    std::erase_if(text, [](char16_t c) { return c < u' ' && c != u'\t' && c != u'\n' && c != u'\r'; });
    m_LogText += text + u'\n';
    // Cutting only at twice the limit saves moving the whole text for each message: at least
    // kMaxLog characters must be added between two cuts.
    if (m_LogText.size() > 2 * kMaxLog) m_LogText.erase(0, m_LogText.size() - kMaxLog);
}

SScriptPosition CScriptExecutionContext::GetPosition() const
{
    const SScriptPlace& place = m_Script.Places[m_LastKnownPlace];
    return { m_Script.Files[place.File], place.Line, place.Column };
}

// The globals come first, then the frame, then the arguments, because EnterFunction sets the
// payload slots to null and would lose texts stored earlier.
void CScriptExecutionContext::Begin()
{
    m_LastKnownPlace = 0;
    for (const SScriptType* type : m_Script.Globals) m_Globals.push_back(DefaultScriptValue(*type));
    EnterFunction(m_Function, 0, nullptr);
    for (size_t i = 0; i < m_FunctionArguments.size(); ++i)
        if (m_FunctionArguments[i].Type == EScriptType::Text)
            SetPayload(m_Frame[i], new SScriptText(m_FunctionArguments[i].Text));
        else
            m_Frame[i].Word = m_FunctionArguments[i].Word;
    m_NextOperation = m_Script.Functions[m_Function].FirstOperation;
}

static CScriptExecutionContext* s_Running = nullptr; // the innermost context that runs now

// For code that has no context at hand. The work is charged to the innermost running context,
// which may fail by it; outside a run, nothing happens.
void CountScriptWork(u64 amount)
{
    if (s_Running) s_Running->ChargeWork(amount);
}

// One run of a context, whose processor time is measured.
class CScriptExecutionContext::CTimedRun {
public:
    explicit CTimedRun(CScriptExecutionContext& context)
        : m_Context(context), m_Outer(std::exchange(s_Running, &context)), m_Start(GetThreadProcessorNs())
    {
        // Time left over from earlier runs is kept, but only up to s_MaxTime. The next line relies
        // on the new value.
        context.m_TimeLeft = std::min(context.m_TimeLeft + s_TimeAddedPerRun, s_MaxTime);
        context.m_NextTimeCheckNs = GetRoughClockNs() + u64(context.m_TimeLeft);
        context.m_TimedRun = this;
    }
    CTimedRun(const CTimedRun&) = delete;
    // Gives control back to the outer context, if there is one, and stores the time that is left.
    // A run that took too long leaves 0 rather than a debt for the next one.
    ~CTimedRun()
    {
        s_Running = m_Outer;
        m_Context.m_TimedRun = nullptr;
        m_Context.m_TimeLeft = std::max<s64>(GetTimeLeft(), 0);
    }
    // m_TimeLeft stays as it was at the start of the run; the time used since then is subtracted
    // here. With 10 ms at the start and 4 ms used, 6 ms are left.
    s64 GetTimeLeft() const { return m_Context.m_TimeLeft - s64(GetThreadProcessorNs() - m_Start); }

private:
    CScriptExecutionContext& m_Context;
    CScriptExecutionContext* const m_Outer;
    const u64 m_Start;
};

void CScriptExecutionContext::ChargePath(const SMwMemberPath& path)
{
    ChargeWork(path.Entries.size());
    CheckTime();
}

void CScriptExecutionContext::CheckTime()
{
    const u64 now = GetRoughClockNs();
    // Processor time, which GetTimeLeft counts, never passes faster than the clock of GetRoughClockNs. So before
    // m_NextTimeCheckNs, the script cannot have exceeded its time by more than s_TimeAddedPerRun, and needs no check.
    if (now < m_NextTimeCheckNs) return;
    const s64 left = m_TimedRun->GetTimeLeft();
    // A script without an instruction limit has no time limit either.
    if (left <= 0 && m_Script.Params.MaxInstructions != -1) FailForResources();
    // Waits at least s_TimeAddedPerRun even if little or no time is left, so that the processor
    // time is not read at each call.
    m_NextTimeCheckNs = now + u64(std::max(left, s_TimeAddedPerRun));
}

void CScriptExecutionContext::Execute(u32 nowMs)
{
    if (IsOver()) return;
    // Declared outside the try block, so it also measures the release of all values at the end.
    // CheckTime needs it during the whole run.
    const CTimedRun timedRun(*this);
    // Stays the same for the whole run, so all alarms in it are compared with one time.
    m_Now = nowMs;
    m_State = EScriptExecState::Running;
    try {
        // A suspended script still has its calls, so an empty list means that it has not begun.
        m_Calls.empty() ? Begin() : UpdateLoopListCounts();
        // Run returns true when the other variant must take over, and the condition then chooses
        // it anew.
        while (CanNestTooDeeply() ? Run<true>() : Run<false>()) {
        }
    } catch (const SScriptFailure& failure) { // there is no memory for the values with which the script begins
        Fail(failure);
    }
    // A suspended script keeps its frames and globals for the next run. Fail has already read the
    // calls by now, as it must.
    if (m_State != EScriptExecState::Suspended) ReleaseAll();
}

// Adds up the work since the last pause or reset. Exactly 100,000,000 still passes; one more
// fails.
void CScriptExecutionContext::ChargeWork(u64 amount)
{
    constexpr u64 kMaxWork = 100'000'000;
    m_WorkSincePause += amount;
    if (m_WorkSincePause > kMaxWork) FailForResources();
}

// Fails if the element that begins with `operation` is nested too deeply, together with the calls around it.
void CScriptExecutionContext::CheckNestingLevel(u32 operation) const
{
    // The other places must be sorted by their first operation, because equal_range searches by
    // halving. Several elements can begin at the same operation, and each of them is checked. The
    // failure names the place of the element itself, which has not run yet.
    const std::span places = std::span(m_Script.Places).subspan(1); // Places[0] means "no place"
    for (const SScriptPlace& place : std::ranges::equal_range(places, operation, {}, &SScriptPlace::FirstOperation))
        if (m_Calls.back().NestingLevel + place.NestingLevel > m_Script.MaxLevel())
            FailForResources(u32(&place - m_Script.Places.data()));
}

// For errors in texts that the script includes or extends: returns the place in the script's own text from which the
// running function was called, perhaps through others.
const SScriptPlace& CScriptExecutionContext::FindCallerInOwnText() const
{
    // Goes from the innermost call outward and stops before call 0, which has no calling
    // operation.
    for (size_t i = m_Calls.size(); i-- > 1;)
        for (auto operation = size_t(m_Calls[i].Operation - m_Script.Code.data()); operation-- > 0;) {
            // Looks at the call itself first, then backward: for a call at operation 57, at 57, 56
            // and so on, until one has a place. If that place is in another file, the search goes
            // on with the next outer call.
            const u32 place = m_Script.CodePlaces[operation + 1];
            if (place == 0) continue;
            if (m_Script.Places[place].File == 0) return m_Script.Places[place];
            break;
        }
    return m_Script.Places[0];
}

// Returns the name of the program's function or member whose number an operation holds.
CFastString CScriptExecutionContext::GetCalledName(const SScriptOperation& op) const
{
    switch (op.Code) {
    case EScriptOperation::CallLibrary:
        return m_Script.Functions[op.A].Name;
    case EScriptOperation::CallMethod:
    case EScriptOperation::GetMember:
    case EScriptOperation::GetPath:
    case EScriptOperation::SetMember:
        return m_Script.Members[op.B]->Name;
    default:
        return {};
    }
}

// The table gives the place of an operation, or 0 if it has none; then the place that Run has
// tracked is used.
void CScriptExecutionContext::SetPlaceFrom(u32 operation, u32 fallback)
{
    const u32 known = m_Script.CodePlaces[operation];
    m_LastKnownPlace = known ? known : fallback;
}

void CScriptExecutionContext::Fail(const SScriptFailure& failure)
{
    const SScriptPlace& place = m_Script.Places[m_LastKnownPlace];
    CFastString where = Format("[%d, %d] ", place.Line, place.Column);
    // File 0 is the script's own text, for which line and column are enough.
    if (place.File != 0) {
        const SScriptPlace& own = FindCallerInOwnText();
        where = "[" + ToUtf8(m_Script.Files[place.File]) +
                Format(" : %d, %d][Called from : %d, %d] ", place.Line, place.Column, own.Line, own.Column);
    }
    m_ErrorText = FromUtf8(where + failure.Text);
    m_State = EScriptExecState::Error;
}

// Runs the operations until the run is over, or must go on with the other value of `ChecksLevels`. Each operation has
// its own jump to the next one, because the processor predicts these jumps better than a common one.
template <bool ChecksLevels> bool CScriptExecutionContext::Run()
{
// The enum is made from the same two lists in the same order, so the code of an operation is the
// index of its label. Taking the address of a label is a GNU extension.
#define X(name) &&L_##name,
    static const void* const kLabels[] = { SCRIPT_SHORT_OPERATIONS(X) SCRIPT_LONG_OPERATIONS(X) };
#undef X
#define GO                                                                                                             \
    {                                                                                                                  \
        if constexpr (ChecksLevels) CheckNestingLevel(u32(op - code));                                                 \
        goto* kLabels[u32(op->Code)];                                                                                  \
    }
// The braces make this a single statement, so it can follow an if; an else after it would not
// compile.
#define NEXT                                                                                                           \
    {                                                                                                                  \
        ++op;                                                                                                          \
        GO                                                                                                             \
    }
// The condition is inserted without parentheses, so it may only use operators that bind more
// tightly than ?:.
#define JUMP_IF(condition)                                                                                             \
    {                                                                                                                  \
        op = condition ? code + op->To : op + 1;                                                                       \
        GO                                                                                                             \
    }
// Until the #undef lines, these short names are replaced everywhere in the function, so no
// variable or member used in it may be called to, a, b or number.
#define to r[op->To]
#define a r[op->A]
#define b r[op->B]
#define number s32(op->B)

    const SScriptOperation* const code = m_Script.Code.data();
    const SScriptOperation* op = code + m_NextOperation;
    SScriptSlot* r = m_Frame;
    u64 instructionsLeft = m_InstructionsLeft;
    u32 place = m_LastKnownPlace;
    try {
        GO;
    L_Step:
        if (instructionsLeft == 0) FailForResources();
        --instructionsLeft;
        NEXT;
    L_Enter:
        // With 1 instruction left, the body still counts but its first statement does not, so the
        // failure is placed at the body. With 0 left, it stays at the place that ran last.
        if (instructionsLeft < 2) FailForResources(instructionsLeft == 0 ? 0 : op->A);
        instructionsLeft -= 2;
        NEXT;
    L_Mark:
        place = op->A;
        NEXT;
    L_Jump:
        place = op->B ? op->B : place;
        op = code + op->To;
        GO;
    L_JumpIf:
        JUMP_IF(a.Word);
    L_JumpUnless:
        JUMP_IF(!a.Word);
    L_JumpUnlessLess:
        JUMP_IF(a.Integer >= b.Integer);
    L_JumpUnlessLessEqual:
        JUMP_IF(a.Integer > b.Integer);
    L_JumpUnlessEqual:
        JUMP_IF(a.Integer != b.Integer);
    L_JumpUnlessNotEqual:
        JUMP_IF(a.Integer == b.Integer);
    L_JumpUnlessLessBy:
        JUMP_IF(a.Integer >= number);
    L_JumpUnlessLessEqualBy:
        JUMP_IF(a.Integer > number);
    L_JumpUnlessEqualBy:
        JUMP_IF(a.Integer != number);
    L_JumpUnlessNotEqualBy:
        JUMP_IF(a.Integer == number);
    L_JumpUnlessGreaterBy:
        JUMP_IF(a.Integer <= number);
    L_JumpUnlessGreaterEqualBy:
        JUMP_IF(a.Integer < number);
    L_ShortAnd:
        if (a.Word) NEXT;
        place = op->B ? op->B : place;
        op = code + op->To;
        GO;
    L_ShortOr:
        if (!a.Word) NEXT;
        place = op->B ? op->B : place;
        op = code + op->To;
        GO;
    L_ForBegin:
        JUMP_IF((&a)[0].Integer > (&a)[1].Integer);
    L_ForNext:
        place = op->B ? op->B : place;
        // Compares before adding, so a loop up to 2147483647 ends without overflow. In a loop from
        // 1 to 3, the number is still 3 afterwards.
        if ((&a)[0].Integer >= (&a)[1].Integer) NEXT;
        ++a.Integer;
        op = code + op->To;
        GO;
    L_ForNextEnter:
        place = op->B ? op->B : place;
        if ((&a)[0].Integer >= (&a)[1].Integer) NEXT;
        ++a.Integer;
        op = code + op->To;
        // Counts for the Enter here and skips it, which saves a jump in each round. If levels are
        // checked or fewer than 2 instructions are left, the Enter runs itself, so that it can
        // fail with the right place.
        if (!ChecksLevels && instructionsLeft >= 2) {
            instructionsLeft -= 2;
            ++op;
        }
        GO;
    L_SetWord:
        to.Word = op->A;
        NEXT;
    L_SetZero:
        to = { .Integers = {} };
        NEXT;
    L_Move:
        to.Word = a.Word;
        NEXT;
    L_MoveVector:
        to = a;
        NEXT;
    L_MoveHeld:
        SetPayload(to, a.Payload);
        NEXT;
    L_Drop:
        // The null keeps the frame from releasing the same reference again when the function ends.
        Release(std::exchange(to.Payload, nullptr));
        NEXT;
    L_Constant:
        SetPayload(to, m_Script.Constants[op->A]);
        NEXT;
    L_AddInteger:
        // Integers are added, subtracted, multiplied and negated as unsigned words, because these
        // wrap around, while signed overflow is undefined: 2147483647 + 1 gives -2147483648.
        to.Word = a.Word + b.Word;
        NEXT;
    L_SubInteger:
        to.Word = a.Word - b.Word;
        NEXT;
    L_MulInteger:
        to.Word = a.Word * b.Word;
        NEXT;
    L_DivInteger:
        to.Integer = Divided(a.Integer, b.Integer);
        NEXT;
    L_ModInteger:
        to.Integer = Remainder(a.Integer, b.Integer);
        NEXT;
    L_AddIntegerBy:
        to.Word = a.Word + op->B;
        NEXT;
    L_MulIntegerBy:
        to.Word = a.Word * op->B;
        NEXT;
    L_DivIntegerBy:
        // Needs none of the checks in Divided, because B is neither 0 nor -1 here.
        to.Integer = a.Integer / number;
        NEXT;
    L_ModIntegerBy:
        to.Integer = a.Integer % number;
        NEXT;
    L_NegateInteger:
        to.Word = -a.Word;
        NEXT;
    L_LessInteger:
        to.Word = a.Integer < b.Integer;
        NEXT;
    L_LessEqualInteger:
        to.Word = a.Integer <= b.Integer;
        NEXT;
    L_EqualInteger:
        to.Word = a.Word == b.Word;
        NEXT;
    L_NotEqualInteger:
        to.Word = a.Word != b.Word;
        NEXT;
    L_LessIntegerBy:
        to.Word = a.Integer < number;
        NEXT;
    L_LessEqualIntegerBy:
        to.Word = a.Integer <= number;
        NEXT;
    L_EqualIntegerBy:
        to.Word = a.Integer == number;
        NEXT;
    L_NotEqualIntegerBy:
        to.Word = a.Integer != number;
        NEXT;
    L_GreaterIntegerBy:
        to.Word = a.Integer > number;
        NEXT;
    L_GreaterEqualIntegerBy:
        to.Word = a.Integer >= number;
        NEXT;
    L_Not:
        to.Word = !a.Word;
        NEXT;
    L_ToReal:
        to.Real = float(a.Integer);
        NEXT;
    L_AddReal:
        to.Real = Checked(a.Real + b.Real);
        NEXT;
    L_SubReal:
        to.Real = Checked(a.Real - b.Real);
        NEXT;
    L_MulReal:
        to.Real = Checked(a.Real * b.Real);
        NEXT;
    L_DivReal:
        // Without this check, Checked would still fail, but with a less helpful message.
        if (b.Real == 0) FailScript("Division by zero");
        to.Real = Checked(a.Real / b.Real);
        NEXT;
    L_NegateReal:
        // Needs no check, because the negative of a finite number is finite.
        to.Real = -a.Real;
        NEXT;
    L_LessReal:
        to.Word = a.Real < b.Real;
        NEXT;
    L_LessEqualReal:
        to.Word = a.Real <= b.Real;
        NEXT;
    L_EqualReal:
        to.Word = a.Real == b.Real;
        NEXT;
    L_GetItem : {
        const SScriptArray& list = static_cast<const SScriptArray&>(*a.Payload);
        // Read as unsigned, a negative index is huge: -1 becomes 4294967295, so one comparison
        // covers both ends. The message turns it back into -1.
        const u32 index = b.Word;
        if (index >= list.Values.size()) FailScript(Format("Out of bounds access at [%d]", s32(index)));
        to.Word = list.Values[index].Word;
        NEXT;
    }
    L_SetItem : {
        // With a count of 1, this slot alone holds the array, which can be changed in place. A
        // shared array must not be written to directly, because the change would show in the other
        // holders.
        SScriptArray& list = to.Payload->RefCount == 1 ? static_cast<SScriptArray&>(*to.Payload) : OwnArrayAt(op->To);
        const u32 index = b.Word;
        if (index >= list.Values.size())
            FailScript("Out of bounds access. To add a value to a list, use the \"add\" keyword.");
        list.Values[index].Word = a.Word;
        NEXT;
    }
    L_SetAlarm:
        to.Word = m_Now + a.Word;
        NEXT;
    L_JumpIfDue:
        // The signed difference stays right when the clock wraps around: at time 5, an alarm at
        // 4294967290 gives 11 and is due. This holds for distances below 2^31 ms, about 24 days.
        JUMP_IF(s32(m_Now - a.Word) >= 0);
    L_Call:
        // While EnterFunction can fail, op still points to the call, so the error gets its place.
        EnterFunction(op->A, m_Calls.back().NestingLevel + op->B, op);
        op = code + m_Calls.back().Function->FirstOperation;
        goto L_OtherFrame;
    L_Return : {
        // The outermost function has no caller to return to, so its return ends the script.
        if (m_Calls.size() == 1) goto L_End;
        // Must be read before op moves on to the code of the caller.
        const u32 known = m_Script.CodePlaces[size_t(op - code)];
        place = known ? known : place;
        op = &LeaveAndGetNextOperation(*op);
    }
    L_OtherFrame:
        r = m_Frame;
        // The function now running may need the other variant. If so, the local state is written
        // back, and Execute starts that variant at this same operation.
        if (CanNestTooDeeply() == ChecksLevels) GO;
        m_NextOperation = u32(op - code);
        m_LastKnownPlace = place;
        m_InstructionsLeft = instructionsLeft;
        return true;
    L_Argument: // nothing to run: this operation belongs to the call before it
        NEXT;
    L_Pause:
        m_NextOperation = op->To;
        SetPlaceFrom(u32(op - code), place);
        // True if nothing has been counted since the last pause. Must be worked out before the
        // next line renews the count.
        m_HasOnlyWaited = instructionsLeft == GetInstructionsPerRun();
        m_InstructionsLeft = GetInstructionsPerRun();
        m_WorkSincePause = 0;
        m_State = EScriptExecState::Suspended;
        return false;
    L_End:
        SetPlaceFrom(u32(op - code), place);
        m_State = EScriptExecState::Ended;
        return false;
// The frame pointer r is not read again after these methods, so they must leave m_Frame as it is.
#define X(name)                                                                                                        \
    L_##name : name(*op);                                                                                              \
    NEXT;
        SCRIPT_LONG_OPERATIONS(X)
#undef X
    } catch (const SScriptFailure& failure) {
        // op still points to the operation that failed. A place that comes with the failure is
        // more exact and replaces this one, so it must be set second.
        SetPlaceFrom(u32(op - code), place);
        if (failure.Place) m_LastKnownPlace = failure.Place;
        Fail(failure);
        return false;
    } catch (...) { // engine code that the script has called has thrown an exception
        SetPlaceFrom(u32(op - code), place);
        // The name is empty unless the operation calls a function or uses a member.
        Fail({ "The procedure " + GetCalledName(*op) + " failed to complete : \n\t" });
        return false;
    }
#undef GO
#undef NEXT
#undef JUMP_IF
#undef to
#undef a
#undef b
#undef number
}
