#include "script/execution_context.h"

#include "core/text/format.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t kMaxLog = 1'048'576; // characters; older ones go

float Checked(float real)
{
    if (!std::isfinite(real)) FailScript("Operation returned an invalid Real value.");
    return real;
}

s32 Divided(s32 a, s32 b)
{
    if (b == 0) FailScript("Division by zero");
    return b == -1 ? s32(-u32(a)) : a / b;
}

s32 Remainder(s32 a, s32 b)
{
    if (b == 0) FailScript("Division by zero");
    return b == -1 ? 0 : a % b;
}

} // namespace

CScriptExecutionContext::CScriptExecutionContext(const CScript& script, CMwNod* thisObject)
    : m_Script(script), m_This(thisObject), m_StepsLeft(AllSteps())
{
}

CScriptExecutionContext::~CScriptExecutionContext() { ReleaseFrame(); }

// The one that goes beyond the limit still begins.
u64 CScriptExecutionContext::AllSteps() const
{
    return m_Script.Params.MaxInstructions == -1 ? ~0ull : u64(m_Script.Params.MaxInstructions) + 1;
}

void CScriptExecutionContext::ReleaseFrame()
{
    if (m_Frame)
        for (const u32 slot : m_Script.HeldSlots) Release(std::exchange(m_Frame[slot].Held, nullptr));
    m_Frame = nullptr;
}

void CScriptExecutionContext::Reset()
{
    ReleaseFrame();
    m_State = EScriptExecState::Running;
    m_ErrorText.clear();
    m_LogText.clear();
    m_NextOperation = m_Place = 0;
    m_StepsLeft = AllSteps();
    m_Work = 0;
}

void CScriptExecutionContext::Stop()
{
    Reset();
    m_State = EScriptExecState::Stopped;
}

CFastStringInt CScriptExecutionContext::TakeLog()
{
    if (m_LogText.size() > kMaxLog) m_LogText.erase(0, m_LogText.size() - kMaxLog);
    return std::exchange(m_LogText, {});
}

void CScriptExecutionContext::Log(const SScriptOperation& op)
{
    AppendText(TypeOf(op), m_Frame[op.A], m_LogText);
    m_LogText += u'\n';
    if (m_LogText.size() > 2 * kMaxLog) m_LogText.erase(0, m_LogText.size() - kMaxLog);
}

void CScriptExecutionContext::Execute(u32 nowMs)
{
    if (m_State != EScriptExecState::Running && m_State != EScriptExecState::Suspended) return;
    m_Now = nowMs;
    m_State = EScriptExecState::Running;
    if (!m_Frame) {
        m_Slots.assign(m_Script.FrameSize, SScriptSlot{ .Integers = {} });
        m_Frame = m_Slots.data();
    }
    const s32 maxLevel = m_Script.Params.MaxDepth;
    if (maxLevel == -1 || m_Script.DeepestLevel <= u32(maxLevel))
        Run<false>();
    else
        Run<true>();
    if (m_State != EScriptExecState::Suspended) ReleaseFrame();
}

void CScriptExecutionContext::Work(u64 amount)
{
    constexpr u64 kMaxWork = 100'000'000;
    m_Work += amount;
    if (m_Work > kMaxWork) FailForResources();
}

// Whether an element that begins with this operation lies too deep.
void CScriptExecutionContext::CheckLevel(u32 operation) const
{
    const auto [first, last] = std::ranges::equal_range(m_Script.Places, operation, {}, &SScriptPlace::Operation);
    for (auto place = first; place != last; ++place)
        if (place->Level > u32(m_Script.Params.MaxDepth)) FailForResources(u32(place - m_Script.Places.begin()));
}

void CScriptExecutionContext::Fail(const SScriptFailure& failure)
{
    const SScriptPlace& place = m_Script.Places[m_Place];
    m_ErrorText = WidenLatin1(Format("[%d, %d] ", place.Line, place.Column)) + FromUtf8(failure.Text);
    m_State = EScriptExecState::Error;
}

// One jump from each operation to the next: the processor foresees these better than a common one.
template <bool ChecksLevels> void CScriptExecutionContext::Run()
{
#define X(name) &&L_##name,
    static const void* const kLabels[] = { SCRIPT_SHORT_OPERATIONS(X) SCRIPT_LONG_OPERATIONS(X) };
#undef X
#define GO                                                                                                             \
    {                                                                                                                  \
        if constexpr (ChecksLevels) CheckLevel(u32(op - code));                                                        \
        goto* kLabels[u32(op->Code)];                                                                                  \
    }
#define NEXT                                                                                                           \
    {                                                                                                                  \
        ++op;                                                                                                          \
        GO                                                                                                             \
    }
#define JUMP_IF(condition)                                                                                             \
    {                                                                                                                  \
        op = condition ? code + op->To : op + 1;                                                                       \
        GO                                                                                                             \
    }
#define to r[op->To]
#define a r[op->A]
#define b r[op->B]
#define number s32(op->B)

    const SScriptOperation* const code = m_Script.Code.data();
    const SScriptOperation* op = code + m_NextOperation;
    SScriptSlot* const r = m_Frame;
    u64 stepsLeft = m_StepsLeft;
    u32 place = m_Place;
    try {
        GO;
    L_Step:
        if (stepsLeft == 0) FailForResources();
        --stepsLeft;
        NEXT;
    L_Enter:
        if (stepsLeft < 2) FailForResources(stepsLeft == 0 ? 0 : op->A);
        stepsLeft -= 2;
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
        if ((&a)[0].Integer >= (&a)[1].Integer) NEXT;
        ++a.Integer;
        op = code + op->To;
        GO;
    L_ForNextEnter:
        place = op->B ? op->B : place;
        if ((&a)[0].Integer >= (&a)[1].Integer) NEXT;
        ++a.Integer;
        op = code + op->To;
        if (!ChecksLevels && stepsLeft >= 2) {
            stepsLeft -= 2;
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
        SetHeld(to, a.Held);
        NEXT;
    L_Drop:
        Release(std::exchange(to.Held, nullptr));
        NEXT;
    L_Constant:
        SetHeld(to, m_Script.Constants[op->A]);
        NEXT;
    L_AddInteger:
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
        if (b.Real == 0) FailScript("Division by zero");
        to.Real = Checked(a.Real / b.Real);
        NEXT;
    L_NegateReal:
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
        const SScriptArray& list = static_cast<const SScriptArray&>(*a.Held);
        const u32 index = b.Word;
        if (index >= list.Values.size()) FailScript(Format("Out of bounds access at [%d]", s32(index)));
        to.Word = list.Values[index].Word;
        NEXT;
    }
    L_SetItem : {
        SScriptArray& list = to.Held->RefCount == 1 ? static_cast<SScriptArray&>(*to.Held) : OwnArrayAt(op->To);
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
        JUMP_IF(s32(m_Now - a.Word) >= 0);
    L_Pause:
        m_NextOperation = op->To;
        m_Place = place;
        m_StepsLeft = AllSteps();
        m_Work = 0;
        m_State = EScriptExecState::Suspended;
        return;
    L_End:
        m_State = EScriptExecState::Ended;
        return;
#define X(name)                                                                                                        \
    L_##name : name(*op);                                                                                              \
    NEXT;
        SCRIPT_LONG_OPERATIONS(X)
#undef X
    } catch (const SScriptFailure& failure) {
        const u32 known = m_Script.CodePlaces[size_t(op - code)];
        m_Place = failure.Place ? failure.Place : known ? known : place;
        Fail(failure);
    }
#undef GO
#undef NEXT
#undef JUMP_IF
#undef to
#undef a
#undef b
#undef number
}
