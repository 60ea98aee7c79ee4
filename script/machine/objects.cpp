// The operations on engine objects and the lists that they hold.
#include "script/execution_context.h"

#include "core/gm/gm_real.h"
#include "core/members/member_kind.h"
#include "core/text/format.h"

#include <algorithm>
#include <cstring>

namespace {

const SMwMemberPath& PathOf(const SScriptSlot& slot) { return static_cast<const SScriptPath*>(slot.Held)->Path; }
const SMwMemberInfo& ListOf(const SScriptSlot& slot) { return *PathOf(slot).Entries.back().Info; }

void FailForPath(const SMwMemberPath& path)
{
    FailScript("Invalid access to parameter (Null object or elem not found in array) : " + path.ToText());
}

// A slot's value in the form that members take.
class CEngineValue {
public:
    CEngineValue(EMwParam kind, const SScriptSlot& value, CMwNod* nod) : m_Flag(value.Word != 0)
    {
        switch (kind) {
        case EMwParam::Bool:
            Ptr = &m_Flag;
            break;
        case EMwParam::Class:
            Ptr = nod;
            break;
        case EMwParam::String:
            Ptr = &(m_Text = ToUtf8(TextOf(value)));
            break;
        case EMwParam::StringInt:
            Ptr = &TextOf(value);
            break;
        default:
            Ptr = &value;
            break;
        }
    }
    CEngineValue(const CEngineValue&) = delete;

    const void* Ptr;

private:
    bool m_Flag;
    CFastString m_Text;
};

bool IsEqual(EMwParam kind, const void* element, const CEngineValue& value)
{
    const auto areNear = [&](u32 count) {
        for (u32 i = 0; i < count; ++i)
            if (!RealsAreNearlyEqual(static_cast<const float*>(element)[i], static_cast<const float*>(value.Ptr)[i]))
                return false;
        return true;
    };
    switch (kind) {
    case EMwParam::Class:
        return element == value.Ptr;
    case EMwParam::Real:
        return *static_cast<const float*>(element) == *static_cast<const float*>(value.Ptr);
    case EMwParam::String:
        return *static_cast<const CFastString*>(element) == *static_cast<const CFastString*>(value.Ptr);
    case EMwParam::StringInt:
        return *static_cast<const CFastStringInt*>(element) == *static_cast<const CFastStringInt*>(value.Ptr);
    case EMwParam::Vec2:
        return areNear(2);
    case EMwParam::Vec3:
        return areNear(3);
    default:
        return std::memcmp(element, value.Ptr, KindOf(kind).Size) == 0;
    }
}

// Scripts keep within the range that the member's row gives.
void CheckRange(const SMwMemberPath& path, const SMwMemberInfo& member, const SScriptSlot& value)
{
    if (!(member.Min < member.Max)) return;
    const bool isReal = member.Type == EMwParam::Real;
    const double number = isReal ? double(value.Real) : double(value.Integer);
    if (number >= member.Min && number <= member.Max && (member.Type != EMwParam::Natural || value.Integer >= 0))
        return;
    FailScript((isReal                             ? "Real out of range for param : "
                : member.Type == EMwParam::Integer ? "Integer out of range for param : "
                                                   : "Integer out of range for param (NaturalRange) : ") +
               path.ToText());
}

} // namespace

const void* CScriptExecutionContext::Read(const SMwMemberPath& path, SMwParamValue& room)
{
    Work(path.Entries.size());
    if (!m_This || m_This->ParamGetByPath(path, &room) != kParamDone) FailForPath(path);
    return room.Ptr;
}

void CScriptExecutionContext::Write(const SMwMemberPath& path, const void* value)
{
    Work(path.Entries.size());
    if (!m_This || m_This->ParamSetByPath(path, value) != kParamDone) FailForPath(path);
}

CMwNod* CScriptExecutionContext::Resolve(const SScriptSlot& object)
{
    if (!object.Held) return nullptr;
    if (PathOf(object).Entries.empty()) return m_This.Nod();
    SMwParamValue room;
    return static_cast<CMwNod*>(const_cast<void*>(Read(PathOf(object), room)));
}

void CScriptExecutionContext::ReadValue(const SMwMemberPath& path, EMwParam kind, SScriptSlot& to)
{
    SMwParamValue room;
    const void* const value = Read(path, room);
    switch (kind) {
    case EMwParam::Bool:
        to.Word = *static_cast<const bool*>(value);
        break;
    case EMwParam::String: {
        const auto& text = *static_cast<const CFastString*>(value);
        Work(text.size());
        SetHeld(to, new SScriptText(FromUtf8(text)));
        break;
    }
    case EMwParam::StringInt: {
        const auto& text = *static_cast<const CFastStringInt*>(value);
        Work(text.size());
        SetHeld(to, new SScriptText(text));
        break;
    }
    default:
        std::memcpy(&to, value, KindOf(kind).Size);
        break;
    }
    if (kind == EMwParam::Real) CheckScriptReals(to, 1);
    if (kind == EMwParam::Vec2) CheckScriptReals(to, 2);
    if (kind == EMwParam::Vec3) CheckScriptReals(to, 3);
}

// The object's slot is kThis for a member that is named by itself.
const SMwMemberPath& CScriptExecutionContext::MemberPath(u32 object, u32 member)
{
    m_Path.Entries.clear();
    if (object != kThis) {
        if (!m_Frame[object].Held) FailScript("Can not acces to member of Null value.");
        m_Path.Entries = PathOf(m_Frame[object]).Entries;
    }
    m_Path.Push(*m_Script.Members[member]);
    return m_Path;
}

void CScriptExecutionContext::GetPath(const SScriptOperation& op)
{
    const SMwMemberPath& path = MemberPath(op.A, op.B);
    SMwParamValue room;
    Read(path, room);
    SetHeld(m_Frame[op.To], new SScriptPath(path));
}

void CScriptExecutionContext::GetMember(const SScriptOperation& op)
{
    ReadValue(MemberPath(op.A, op.B), m_Script.Members[op.B]->Type, m_Frame[op.To]);
}

void CScriptExecutionContext::SetMember(const SScriptOperation& op)
{
    const SMwMemberInfo& member = *m_Script.Members[op.B];
    const SScriptSlot& value = m_Frame[op.A];
    CMwNod* const nod = member.Type == EMwParam::Class ? Resolve(value) : nullptr;
    const SMwMemberPath& path = MemberPath(op.To, op.B);
    CheckRange(path, member, value);
    Write(path, CEngineValue(member.Type, value, nod).Ptr);
}

u32 CScriptExecutionContext::CountOf(const SScriptSlot& list)
{
    SMwParamValue room;
    const void* const array = Read(PathOf(list), room);
    return ListOf(list).Array->Count(array);
}

template <class F> u32 CScriptExecutionContext::FindElement(const SScriptSlot& list, F&& isIt)
{
    SMwParamValue room;
    void* const array = const_cast<void*>(Read(PathOf(list), room));
    const SMwMemberInfo& member = ListOf(list);
    const u32 count = member.Array->Count(array);
    Work(count);
    for (u32 i = 0; i < count; ++i) {
        void* const element = member.Array->At(array, i);
        if (isIt(member.Slot.Get ? member.Slot.Get(element) : element)) return i;
    }
    return SScriptArray::kNotFound;
}

// An object without an id is found by none.
bool CScriptExecutionContext::IsNamed(const CMwNod* nod, const SScriptSlot& key, const SScriptType& keyType)
{
    if (!nod || !nod->GetId().IsAssigned()) return false;
    if (keyType.Kind == EScriptType::Ident) return nod->GetId().Value == key.Word;
    if (keyType.Kind == EScriptType::Text) return nod->GetId().GetText() == ToAscii(TextOf(key));
    const CMwNod* const named = Resolve(key);
    return named && named->GetId() == nod->GetId();
}

const SMwMemberPath& CScriptExecutionContext::ItemPath(u32 list, u32 key, const SScriptType& keyType)
{
    CMwId id;
    if (keyType.Kind == EScriptType::Ident)
        id.Value = m_Frame[key].Word;
    else if (keyType.Kind == EScriptType::Class) {
        const CMwNod* const nod = Resolve(m_Frame[key]);
        if (nod) id = nod->GetId();
    }
    m_Path.Entries = PathOf(m_Frame[list]).Entries;
    if (keyType.Kind == EScriptType::Integer)
        m_Path.PushIndex(m_Frame[key].Word);
    else {
        m_Path.PushIdKey(id);
        if (!id.IsAssigned()) FailForPath(m_Path);
    }
    return m_Path;
}

void CScriptExecutionContext::GetItemPath(const SScriptOperation& op)
{
    const SMwMemberPath& path = ItemPath(op.A, op.B, TypeOf(op));
    SMwParamValue room;
    Read(path, room);
    SetHeld(m_Frame[op.To], new SScriptPath(path));
}

void CScriptExecutionContext::GetListItem(const SScriptOperation& op)
{
    const EMwParam kind = ElementKind(ListOf(m_Frame[op.A]).Type);
    ReadValue(ItemPath(op.A, op.B, TypeOf(op)), kind, m_Frame[op.To]);
}

void CScriptExecutionContext::SetListItem(const SScriptOperation& op)
{
    const EMwParam kind = ElementKind(ListOf(m_Frame[op.To]).Type);
    const SScriptSlot& value = m_Frame[op.A];
    CMwNod* const nod = kind == EMwParam::Class ? Resolve(value) : nullptr;
    const SMwMemberPath& path = ItemPath(op.To, op.B, TypeOf(op));
    Write(path, CEngineValue(kind, value, nod).Ptr);
}

void CScriptExecutionContext::CountList(const SScriptOperation& op) { m_Frame[op.To].Word = CountOf(m_Frame[op.A]); }

void CScriptExecutionContext::AddToList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.To], &value = m_Frame[op.A];
    const EMwParam kind = ElementKind(ListOf(list).Type);
    CMwNod* const nod = kind == EMwParam::Class ? Resolve(value) : nullptr;
    CountOf(list);
    if (m_This->ParamAddByPath(PathOf(list), CEngineValue(kind, value, nod).Ptr) != kParamDone)
        FailForPath(PathOf(list));
}

void CScriptExecutionContext::FindInList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.A], &value = m_Frame[op.B];
    const EMwParam kind = ElementKind(ListOf(list).Type);
    const CEngineValue wanted(kind, value, kind == EMwParam::Class ? Resolve(value) : nullptr);
    m_Frame[op.To].Word = FindElement(list, [&](const void* element) { return IsEqual(kind, element, wanted); });
}

void CScriptExecutionContext::FindKeyInList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.A], &key = m_Frame[op.B];
    if (TypeOf(op).Kind == EScriptType::Integer)
        m_Frame[op.To].Word = key.Word < CountOf(list) ? key.Word : SScriptArray::kNotFound;
    else
        m_Frame[op.To].Word = FindElement(
            list, [&](const void* element) { return IsNamed(static_cast<const CMwNod*>(element), key, TypeOf(op)); });
}

void CScriptExecutionContext::RemoveFromList(const SScriptOperation& op)
{
    const u32 index = m_Frame[op.B].Word;
    m_Frame[op.To].Word = index != SScriptArray::kNotFound && m_This &&
                          m_This->ParamSubByPath(PathOf(m_Frame[op.A]), &index) == kParamDone;
}

void CScriptExecutionContext::ClearList(const SScriptOperation& op)
{
    const SScriptSlot& list = m_Frame[op.A];
    for (u32 count = CountOf(list); count != 0 && m_This; --count) {
        const u32 last = count - 1;
        Work(1);
        m_This->ParamSubByPath(PathOf(list), &last);
    }
}

void CScriptExecutionContext::CheckListCount(const SScriptOperation& op)
{
    if (CountOf(m_Frame[op.A]) != m_Frame[op.B].Word)
        FailScript("The array used in a foreach loop has changed during the loop. Do not remove or add elems inside "
                   "foreach loops!");
}

void CScriptExecutionContext::IsOfClass(const SScriptOperation& op)
{
    const CMwNod* const nod = Resolve(m_Frame[op.A]);
    m_Frame[op.To].Word = nod ? nod->IsKindOf(op.B) : op.Detail;
}

void CScriptExecutionContext::AppendListText(const SMwMemberInfo& member, const SScriptSlot& list, CFastStringInt& text)
{
    const SScriptType* const element = m_ListTypes.OfElement(member);
    const u32 count = CountOf(list);
    text += u'[';
    for (u32 i = 0; element && i < count; ++i) {
        if (i != 0) text += u", ";
        SMwMemberPath path = PathOf(list);
        path.PushIndex(i);
        SScriptSlot value{ .Integers = {} };
        const CScriptSlotGuard guard(value, *element);
        if (element->Kind == EScriptType::Class)
            SetHeld(value, new SScriptPath(std::move(path)));
        else
            ReadValue(path, ElementKind(member.Type), value);
        AppendText(*element, value, text);
    }
    text += u']';
}
