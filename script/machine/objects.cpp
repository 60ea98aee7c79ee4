// The operations on engine objects and the lists that they hold.
#include "script/execution_context.h"

#include "core/buffer.h"
#include "core/members/member_kind.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "core/text/user_text.h"
#include "script/member_tags.h"

#include <algorithm>
#include <cstring>

namespace {

// The slot must hold a path: the payload is neither tested for null nor for its type. Callers such
// as `Resolve` and `MemberPath` test `Payload` first.
const SMwMemberPath& PathOf(const SScriptSlot& slot) { return static_cast<const SScriptPath*>(slot.Payload)->Path; }
// The path must end at the list member itself. On a path that ends at an element, the last entry
// would be the key and not the member.
const SMwMemberInfo& ListOf(const SScriptSlot& slot) { return *PathOf(slot).Entries.back().Info; }

void FailForPath(const SMwMemberPath& path)
{
    // Callers go on as if this never returns. `Read`, for instance, hands out its pointer right
    // after the test that calls this.
    FailScript("Invalid access to parameter (Null object or elem not found in array) : " + path.ToText());
}

// Room for a value in the form that members and methods take.
struct SEngineValue {
    // The pointers that `ForMember` and `Set` return lead into these fields, except for the object
    // that `ForMember` passes through. The struct must therefore live until the engine has
    // finished with the value.
    SScriptSlot Plain{ .Integers = {} };
    bool Flag = false;
    CMwNod* Nod = nullptr;
    CFastString Text;
    CFastStringInt Wide;
    CFastBuffer<s32> Integers;
    CFastBuffer<float> Reals;
    CFastBuffer<CFastStringInt> Texts;

    // A member that is an object gets the object's address. A method gets the address of a pointer to the object.
    const void* ForMember(EMwParam kind, const SScriptSlot& value, CMwNod* nod)
    {
        // `nod` is the object already resolved by the caller, and may be null. The other kinds
        // ignore the third argument of `Set`, so null is passed there.
        return kind == EMwParam::Class ? nod : Set(kind, value, nullptr);
    }

    void* Set(EMwParam kind, const SScriptSlot& value, CMwNod* nod)
    {
        // Appends to the buffer without emptying it first, so one `SEngineValue` serves for one
        // list only. The payload must be an array and not null.
        const auto fill = [&](auto& list, auto&& get) -> void* {
            for (const SScriptSlot& item : static_cast<const SScriptArray*>(value.Payload)->Values)
                list.push_back(get(item));
            return &list;
        };
        switch (u32(kind)) {
        case u32(EMwParam::Bool):
            Flag = value.Word != 0;
            return &Flag;
        case u32(EMwParam::Class):
            Nod = nod;
            return &Nod;
        case u32(EMwParam::String):
            // Scripts hold their texts wide, while a member of the kind String takes UTF-8.
            // `TakeValue` converts the other way.
            Text = ToUtf8(TextOf(value));
            return &Text;
        case u32(EMwParam::StringInt):
            Wide = TextOf(value);
            return &Wide;
        case u32(ParamKind<CFastBuffer<s32>>):
            return fill(Integers, [](const SScriptSlot& item) { return item.Integer; });
        case u32(ParamKind<CFastBuffer<float>>):
            return fill(Reals, [](const SScriptSlot& item) { return item.Real; });
        case u32(ParamKind<CFastBuffer<CFastStringInt>>):
            return fill(Texts, TextOf);
        default:
            // Numbers and vectors lie at the start of the slot just as the engine reads them, so a
            // copy of the whole slot will do. The `memcpy` in `TakeValue` relies on the same
            // layout.
            Plain = value;
            return &Plain;
        }
    }
};

bool IsEqual(EMwParam kind, const void* element, const void* value)
{
    const auto areNear = [&](u32 count) {
        return AreScriptRealsNear(static_cast<const float*>(element), static_cast<const float*>(value), count);
    };
    // Objects are compared by address, which fits the address that `ForMember` gives for them. A
    // single real must match exactly, while the parts of a vector need only be near. Kinds without
    // a case of their own are compared byte by byte over the size in the kind table.
    switch (kind) {
    case EMwParam::Class:
        return element == value;
    case EMwParam::Real:
        return *static_cast<const float*>(element) == *static_cast<const float*>(value);
    case EMwParam::String:
        return *static_cast<const CFastString*>(element) == *static_cast<const CFastString*>(value);
    case EMwParam::StringInt:
        return *static_cast<const CFastStringInt*>(element) == *static_cast<const CFastStringInt*>(value);
    case EMwParam::Vec2:
        return areNear(2);
    case EMwParam::Vec3:
        return areNear(3);
    default:
        return std::memcmp(element, value, GetValueKindInfo(kind).Size) == 0;
    }
}

// Fails if the value is outside of the range that the class table gives for the member.
void CheckRange(const SMwMemberPath& path, const SMwMemberInfo& member, const SScriptSlot& value)
{
    // A member has a range only if its minimum lies below its maximum. With both at 0, for
    // example, every value passes.
    if (!(member.Min < member.Max)) return;
    const bool isReal = member.Type == EMwParam::Real;
    // A double holds each 32-bit integer and each float exactly, so the comparison with the limits
    // does not round the value.
    const double number = isReal ? double(value.Real) : double(value.Integer);
    // The test is written for what is allowed, so a real that is not a number fails it and is
    // refused. A Natural must also not be negative, whatever its minimum says.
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
    // The work is counted before the engine follows the path, so a script that has used up its
    // allowance stops before the access. `m_This` is tested because the object may end while the
    // script still runs. Callers keep `room` for as long as they use the returned pointer.
    ChargePath(path);
    if (!m_This || m_This->ParamGetByPath(path, &room) != kParamDone) FailForPath(path);
    return room.Ptr;
}

void CScriptExecutionContext::Write(const SMwMemberPath& path, const void* value)
{
    ChargePath(path);
    // `value` must have the form that `SEngineValue::ForMember` gives. Any result other than done
    // stops the script, so a caller need not test for success.
    if (!m_This || m_This->ParamSetByPath(path, value) != kParamDone) FailForPath(path);
}

// Counts the work of handing a value to the engine. Returns the object if the value is one. All other values are
// copied. A text that stands several times in a list is copied each time.
CMwNod* CScriptExecutionContext::ChargeAndResolve(EMwParam kind, const SScriptSlot& value)
{
    // The object may come back null, if the script passes Null or if the object is gone. The
    // caller hands that null on to the engine.
    if (kind == EMwParam::Class) return Resolve(value);
    if (kind == EMwParam::String || kind == EMwParam::StringInt) ChargeWork(TextOf(value).size());
    if (!IsList(kind) || !value.Payload) return nullptr;
    const auto& array = static_cast<const SScriptArray&>(*value.Payload);
    // A list costs one unit for each element, and a list of texts also the length of each text.
    // For ["ab", "ab"] that is 2 + 2 + 2 = 6.
    ChargeWork(array.Count());
    if (array.Type.Value->Kind == EScriptType::Text)
        for (const SScriptSlot& text : array.Values) ChargeWork(TextOf(text).size());
    return nullptr;
}

// Returns the object, or null if it is gone.
CMwNod* CScriptExecutionContext::Resolve(const SScriptSlot& object)
{
    // Two cases give null without following a path: a variable that holds Null, and a script whose
    // own object has ended.
    if (!object.Payload || !m_This) return nullptr;
    const SMwMemberPath& path = PathOf(object);
    // The empty path stands for the script's own object. `FindPath` makes such a path for it.
    if (path.Entries.empty()) return m_This.Nod();
    ChargePath(path);
    SMwParamValue room;
    // Unlike `Read`, this does not stop the script when the path leads nowhere. An element that
    // has left its list thus reads as Null, and the caller decides whether that is an error.
    const bool isThere = m_This->ParamGetByPath(path, &room) == kParamDone;
    return isThere ? static_cast<CMwNod*>(const_cast<void*>(room.Ptr)) : nullptr;
}

CScriptExecutionContext::SObjectIdentity CScriptExecutionContext::Identify(const SScriptSlot& object)
{
    // An object that can be reached is identified by its address, so two different paths to it
    // give the same identity.
    if (const CMwNod* const nod = Resolve(object)) return { nod };
    // For an object that is gone, the id at the end of its path still tells it from Null and from
    // other lost elements. If Parts[##Left] no longer resolves, the result is a null address with
    // the id of Left. Paths that end in an index or a member give the unassigned id, as Null does.
    const bool isElement = object.Payload && !PathOf(object).Entries.empty() &&
                           PathOf(object).Entries.back().Kind == SMwMemberPath::SEntry::IdKey;
    return { nullptr, isElement ? PathOf(object).Entries.back().Value : CMwId::kUnassigned };
}

// Converts a value of the engine for a slot. Objects and lists are converted elsewhere.
void CScriptExecutionContext::TakeValue(EMwParam kind, const void* value, u32 tags, SScriptSlot& to)
{
    // Makes a new script text from either kind of engine text. The length is counted before the
    // conversion, so that the work is paid for before it is done.
    const auto take = [&](const auto& text, auto&& widen) {
        ChargeWork(text.size());
        CFastStringInt wide = widen(text);
        // `kUserTextLines` is compared as a whole, so that the option applies only if all of its
        // bits are set and not just one shared with `kUserText`.
        if (tags & kUserText) MakeSafeForPages(wide, (tags & kUserTextLines) == kUserTextLines);
        SetPayload(to, new SScriptText(std::move(wide)));
    };
    // Assigning the bool sets the whole word to 0 or 1. Copying only the bytes of a bool could
    // leave older bits of the slot in place.
    if (kind == EMwParam::Bool)
        to.Word = *static_cast<const bool*>(value);
    else if (kind == EMwParam::String)
        take(*static_cast<const CFastString*>(value), FromUtf8);
    else if (kind == EMwParam::StringInt)
        take(*static_cast<const CFastStringInt*>(value), std::identity());
    else
        std::memcpy(&to, value, GetValueKindInfo(kind).Size);
    // Reals are checked after the copy, once for each part: 1, 2 or 3. The checks follow the chain
    // above instead of standing in it, because these three kinds share the plain copy.
    if (kind == EMwParam::Real) CheckScriptReals(to, 1);
    if (kind == EMwParam::Vec2) CheckScriptReals(to, 2);
    if (kind == EMwParam::Vec3) CheckScriptReals(to, 3);
}

// Reads the value of a member. If the path leads to an element of the member's list, reads only this element.
void CScriptExecutionContext::ReadValue(const SMwMemberPath& path, const SMwMemberInfo& member, SScriptSlot& to)
{
    SMwParamValue room;
    // `ElementKind` lets the same call serve a plain member and one item of a list. `room` is
    // declared outside of the call because the value is still read from it after `Read` has
    // returned.
    TakeValue(ElementKind(member.Type), Read(path, room), member.GetTags(), to);
}

// Returns the path to a member. `object` is kThis for a member that is named without an object.
const SMwMemberPath& CScriptExecutionContext::MemberPath(u32 object, u32 member)
{
    // `m_Path` is shared with `ItemPath`. The returned reference is good only until the next call
    // of either one, so callers that need the path for longer make a copy.
    m_Path.Entries.clear();
    if (object != kThis) {
        // This catches a variable that holds Null. A variable whose object is gone still has a
        // path, passes here, and fails later in `Read` or `Write` with the text of that path.
        if (!m_Frame[object].Payload) FailScript("Can not acces to member of Null value.");
        m_Path.Entries = PathOf(m_Frame[object]).Entries;
    }
    m_Path.Push(*m_Script.Members[member]);
    return m_Path;
}

void CScriptExecutionContext::GetPath(const SScriptOperation& op)
{
    const SMwMemberPath& path = MemberPath(op.A, op.B);
    SMwParamValue room;
    // Only the test matters here, not the value: a path that leads nowhere stops the script at
    // this operation and not at a later use of the variable.
    Read(path, room);
    // The slot needs a path of its own, because `m_Path` is overwritten by the next operation.
    SetPayload(m_Frame[op.To], new SScriptPath(path));
}

void CScriptExecutionContext::GetMember(const SScriptOperation& op)
{
    ReadValue(MemberPath(op.A, op.B), *m_Script.Members[op.B], m_Frame[op.To]);
}

void CScriptExecutionContext::SetMember(const SScriptOperation& op)
{
    const SMwMemberInfo& member = *m_Script.Members[op.B];
    const SScriptSlot& value = m_Frame[op.A];
    CMwNod* const nod = ChargeAndResolve(member.Type, value);
    const SMwMemberPath& path = MemberPath(op.To, op.B);
    // The range is checked before the write, so a refused value leaves the member as it was.
    CheckRange(path, member, value);
    // The temporary `SEngineValue` lives until the end of the full expression, and so for the
    // whole of `Write`. Taking the pointer in a statement of its own would leave it dangling.
    Write(path, SEngineValue().ForMember(member.Type, value, nod));
}

u32 CScriptExecutionContext::CountOf(const SScriptSlot& list)
{
    SMwParamValue room;
    // The list is read anew on each call, so the count is the present one. The script stops if the
    // list can no longer be reached.
    const void* const array = Read(PathOf(list), room);
    return ListOf(list).Array->Count(array);
}

template <class F> u32 CScriptExecutionContext::FindElement(const SScriptSlot& list, F&& isIt)
{
    SMwParamValue room;
    void* const array = const_cast<void*>(Read(PathOf(list), room));
    const SMwMemberInfo& member = ListOf(list);
    const u32 count = member.Array->Count(array);
    // The whole length is counted before the search, even if the first element turns out to match.
    ChargeWork(count);
    for (u32 i = 0; i < count; ++i) {
        void* const element = member.Array->At(array, i);
        // Where the class table has a `Slot.Get`, the test gets what that makes of the element's
        // address, otherwise the address itself. The search runs from the front, so the first of
        // several equal elements is found.
        if (isIt(member.Slot.Get ? member.Slot.Get(element) : element)) return i;
    }
    return SScriptArray::kNotFound;
}

// Returns true if the key names the object. An object without an id has no name.
bool CScriptExecutionContext::IsNamed(const CMwNod* nod, const SScriptSlot& key, const SScriptType& keyType)
{
    // Without this test, an object that has no id would match a key that is the unassigned id.
    if (!nod || !nod->GetId().IsAssigned()) return false;
    if (keyType.Kind == EScriptType::Ident) return nod->GetId().Value == key.Word;
    if (keyType.Kind == EScriptType::Text) {
        // Counted for each element that is compared, because the key is converted again each time.
        ChargeWork(TextOf(key).size());
        return nod->GetId().GetText() == ToAscii(TextOf(key));
    }
    // An object used as a key stands for its id and not for its address, so another object with
    // the same id matches too. A key that is Null or gone matches nothing.
    const CMwNod* const named = Resolve(key);
    return named && named->GetId() == nod->GetId();
}

const SMwMemberPath& CScriptExecutionContext::ItemPath(u32 list, u32 key, const SScriptType& keyType)
{
    // `id` stays unassigned if the key object is Null or gone, or if the key is of a type without
    // a branch below.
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
        // The key is added before the test, so that the text of the error shows the element that
        // was asked for as well as the list.
        m_Path.PushIdKey(id);
        if (!id.IsAssigned()) FailForPath(m_Path);
    }
    return m_Path;
}

// Stores the path to an element of a list, where possible one that still leads to the element after the list has
// changed.
void CScriptExecutionContext::GetItemPath(const SScriptOperation& op)
{
    // A copy, because the path is changed below and then kept in the slot.
    SMwMemberPath path = ItemPath(op.A, op.B, TypeOf(op));
    SMwParamValue room;
    auto* const nod = static_cast<CMwNod*>(const_cast<void*>(Read(path, room)));
    // In a list that is refilled by each call, a place in the list says nothing lasting about the
    // object. The object is therefore looked for from the owner of the list.
    if (nod && ListOf(m_Frame[op.A]).GetTags() & kRefilledByEachCall) {
        SMwMemberPath owner;
        // Removes two entries, the key and the list member. From Next.Parts[1] this leaves Next.
        owner.Entries.assign(path.Entries.begin(), path.Entries.end() - 2);
        // If no other path is found, the code below keeps the one through the list.
        if (SScriptPath* const lasting = FindPath(nod, owner)) return SetPayload(m_Frame[op.To], lasting);
    }
    // Copied by value, because `pop_back` below destroys the entry and its index is still needed.
    const SMwMemberPath::SEntry item = path.Entries.back();
    // An index is replaced by the element's id: Parts[0] becomes Parts[##Left] if the element
    // there is named Left. The variable then follows the element when others before it are
    // removed. An element without an id keeps its index.
    if (nod && item.Kind == item.Index && nod->GetId().IsAssigned()) {
        path.Entries.pop_back();
        path.PushIdKey(nod->GetId(), item.Value);
    }
    SetPayload(m_Frame[op.To], new SScriptPath(std::move(path)));
}

void CScriptExecutionContext::GetListItem(const SScriptOperation& op)
{
    // The reference leads to the member's description and not into `m_Path`, so it stays good
    // while `ItemPath` fills that path.
    const SMwMemberInfo& list = ListOf(m_Frame[op.A]);
    ReadValue(ItemPath(op.A, op.B, TypeOf(op)), list, m_Frame[op.To]);
}

void CScriptExecutionContext::SetListItem(const SScriptOperation& op)
{
    const EMwParam kind = ElementKind(ListOf(m_Frame[op.To]).Type);
    const SScriptSlot& value = m_Frame[op.A];
    CMwNod* const nod = ChargeAndResolve(kind, value);
    // The result lies in `m_Path`, so nothing that builds another member or item path may come
    // between this line and the write.
    const SMwMemberPath& path = ItemPath(op.To, op.B, TypeOf(op));
    Write(path, SEngineValue().ForMember(kind, value, nod));
}

void CScriptExecutionContext::CountList(const SScriptOperation& op) { m_Frame[op.To].Word = CountOf(m_Frame[op.A]); }

void CScriptExecutionContext::AddToList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.To], &value = m_Frame[op.A];
    const EMwParam kind = ElementKind(ListOf(list).Type);
    CMwNod* const nod = ChargeAndResolve(kind, value);
    // The count itself is not needed. `CountOf` stops the script if the script's object or the
    // list is gone, which is why `m_This` can be used on the next line without a test.
    CountOf(list);
    if (m_This->ParamAddByPath(PathOf(list), SEngineValue().ForMember(kind, value, nod)) != kParamDone)
        FailForPath(PathOf(list));
}

void CScriptExecutionContext::FindInList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.A], &value = m_Frame[op.B];
    const EMwParam kind = ElementKind(ListOf(list).Type);
    // A named variable and not a temporary, because `wanted` may point into it during the whole
    // search.
    SEngineValue room;
    const void* const wanted = room.ForMember(kind, value, ChargeAndResolve(kind, value));
    // For objects, `wanted` is the address. A wanted object that is gone is null, and can equal
    // only an element that is null.
    m_Frame[op.To].Word = FindElement(list, [&](const void* element) { return IsEqual(kind, element, wanted); });
}

void CScriptExecutionContext::FindKeyInList(const SScriptOperation& op)
{
    const SScriptSlot &list = m_Frame[op.A], &key = m_Frame[op.B];
    // In a list of the engine, an integer key is the index itself, so no search is needed. The
    // comparison is unsigned: with 3 elements, key 2 gives 2, while 3 and -1 both give
    // `kNotFound`.
    if (TypeOf(op).Kind == EScriptType::Integer)
        m_Frame[op.To].Word = key.Word < CountOf(list) ? key.Word : SScriptArray::kNotFound;
    else
        m_Frame[op.To].Word = FindElement(
            list, [&](const void* element) { return IsNamed(static_cast<const CMwNod*>(element), key, TypeOf(op)); });
}

void CScriptExecutionContext::RemoveFromList(const SScriptOperation& op)
{
    // The slot holds an index or `kNotFound`. A missing element, a lost object or a refusal by the
    // engine gives False here and does not stop the script.
    const u32 index = m_Frame[op.B].Word;
    m_Frame[op.To].Word = index != SScriptArray::kNotFound && m_This &&
                          m_This->ParamSubByPath(PathOf(m_Frame[op.A]), &index) == kParamDone;
}

void CScriptExecutionContext::ClearList(const SScriptOperation& op)
{
    const SScriptSlot& list = m_Frame[op.A];
    // Removes from the end, so that no remaining element has to move and each index stays right:
    // with 3 elements it removes 2, then 1, then 0. The count is read once, but `m_This` is tested
    // before each removal.
    for (u32 count = CountOf(list); count != 0 && m_This; --count) {
        const u32 last = count - 1;
        ChargeWork(1);
        m_This->ParamSubByPath(PathOf(list), &last);
    }
}

void CScriptExecutionContext::CheckListCount(const SScriptOperation& op)
{
    // Slot B holds the length that the loop expects. `UpdateLoopListCounts` rewrites the same slot
    // after a pause, so only a change made by the running script is caught here.
    if (CountOf(m_Frame[op.A]) != m_Frame[op.B].Word)
        FailScript("The array used in a foreach loop has changed during the loop. Do not remove or add elems inside "
                   "foreach loops!");
    // The slot after `To` gets the last index of the list: 2 for 3 elements, and -1 for an empty
    // list.
    m_Frame[op.To + 1].Integer = m_Frame[op.B].Integer - 1;
}

// Stores the present length of each list that a running loop goes through, because a list may change during a pause of
// the script without an error.
void CScriptExecutionContext::UpdateLoopListCounts()
try {
    // Goes through all active calls and not only the newest one, because a function that pauses
    // may have been called from within a loop of its caller.
    for (size_t i = 0; i < m_Calls.size(); ++i) {
        const bool isNewest = i + 1 == m_Calls.size();
        // The newest call goes on at `m_NextOperation`. For a caller, the place is that of the
        // operation recorded with the call after it, as an index from the start of the code.
        const u32 next = isNewest ? m_NextOperation : u32(m_Calls[i + 1].Operation - m_Script.Code.data());
        SScriptSlot* const frame = &m_Slots[m_Calls[i].FirstSlotOfFunction];
        for (const CScript::SEngineListLoop& loop : m_Script.EngineListLoops)
            if (loop.FirstOperation <= next && next <= loop.CountCheck) {
                const SScriptOperation& check = m_Script.Code[loop.CountCheck];
                // Uses the operands of the check operation, so this writes just the slot that
                // `CheckListCount` will compare. They count from the frame of this call, not from
                // that of the newest one.
                frame[check.B].Word = CountOf(frame[check.A]);
            }
    }
} catch (const SScriptFailure&) { // the list has gone with its owner; if the loop goes on, it fails
}

// Returns the path to an object, for example one that a method has given. Looks for it from the object at
// `searchStart`, then from each object on the way back to the script's own.
SScriptPath* CScriptExecutionContext::FindPath(CMwNod* nod, const SMwMemberPath& searchStart)
{
    if (!nod) return nullptr;
    // The script's own object needs no search. It gets the empty path, which `Resolve` turns back
    // into that object.
    if (nod == m_This.Nod()) return new SScriptPath({});
    SMwMemberPath path;
    // Each pass drops the last entry. From Next.Parts[0] the search tries that element, then
    // Next.Parts, then Next, and at last the script's own object. The first hit is thus the one
    // nearest to the start.
    for (path.Entries = searchStart.Entries;; path.Entries.pop_back()) {
        // Counted on each pass, so a long path that finds nothing costs more than one that
        // succeeds at once.
        ChargeWork(path.Entries.size());
        SMwParamValue room;
        // the object to which `path` leads; null if `path` leads to a list, or if the object is gone
        CMwNod* holder = nullptr;
        if (path.Entries.empty())
            holder = m_This.Nod();
        else if (path.GetTargetInfo().Type == EMwParam::Class && m_This &&
                 m_This->ParamGetByPath(path, &room) == kParamDone)
            holder = static_cast<CMwNod*>(const_cast<void*>(room.Ptr));
        SMwMemberPath rest;
        // `rest` leads from the holder to the object, so the whole path is the present one
        // followed by `rest`.
        if (holder && holder->FindChildPath(*nod, &rest)) {
            path.Entries.insert(path.Entries.end(), rest.Entries.begin(), rest.Entries.end());
            return new SScriptPath(std::move(path));
        }
        // Tested before the loop shortens the path again, because `pop_back` must not be called on
        // an empty list of entries.
        if (path.Entries.empty()) return nullptr;
    }
}

void CScriptExecutionContext::StoreMethodOutput(const SMwArgType& type, const void* from, const SMwMemberPath& called,
                                                SScriptSlot& to, const SScriptType& scriptType)
{
    const auto take = [&](const auto& list) {
        ChargeWork(list.size());
        auto* const array = new SScriptArray(scriptType);
        // The slot owns the array before it is filled, so the array is not lost if `TakeValue`
        // stops the script at a later element.
        SetPayload(to, array);
        for (const auto& item : list) {
            SScriptSlot slot{ .Integers = {} };
            const CScriptSlotGuard guard(slot, *scriptType.Value);
            TakeValue(ParamKind<std::remove_cvref_t<decltype(item)>>, &item, 0, slot);
            array->Add(slot);
        }
    };
    switch (u32(type.Type)) {
    case u32(EMwParam::Class):
        // `from` is the address of a pointer, as `SEngineValue::Set` gives it for methods. An
        // object to which `FindPath` finds no path is stored as Null.
        return SetPayload(to, FindPath(*static_cast<CMwNod* const*>(from), called));
    case u32(ParamKind<CFastBuffer<s32>>):
        return take(*static_cast<const CFastBuffer<s32>*>(from));
    case u32(ParamKind<CFastBuffer<float>>):
        return take(*static_cast<const CFastBuffer<float>*>(from));
    case u32(ParamKind<CFastBuffer<CFastStringInt>>):
        return take(*static_cast<const CFastBuffer<CFastStringInt>*>(from));
    default:
        TakeValue(type.Type, from, 0, to);
    }
}

void CScriptExecutionContext::CallMethod(const SScriptOperation& op)
{
    const SMwMemberInfo& method = *m_Script.Members[op.B];
    const std::span<const SMwArgType> types = method.Call.Types;
    // Made in its full size at once, because `values` keeps addresses inside of the elements.
    // Growing the vector later would move them.
    std::vector<SEngineValue> arguments(types.size());
    std::vector<SMwArgValue> values;
    for (size_t i = 0; i < types.size(); ++i) {
        // The operations right after the call carry the arguments, one for each entry in `types`,
        // with the slot in their `A`. The compiled code must keep them together and in order.
        const SScriptSlot& slot = m_Frame[(&op)[1 + i].A];
        const bool isResult = i == 0 && types[0].IsOut;
        CMwNod* const nod = isResult ? nullptr : ChargeAndResolve(types[i].Type, slot);
        // The old content of the result's slot is not handed to the method. The method gets a
        // default value of the result's type instead.
        SScriptSlot value = isResult ? DefaultScriptValue(TypeOf((&op)[1])) : slot;
        values.push_back({ types[i].Type, arguments[i].Set(types[i].Type, value, nod) });
        // Only the default value belongs to this function, and `Set` has already copied from it.
        // The other values are plain copies of slots that still own their payloads.
        if (isResult && TypeOf((&op)[1]).HasPayload()) Release(value.Payload);
    }
    SMwMemberPath path = MemberPath(op.A, op.B);
    path.MethodArgs = std::move(values);
    ChargePath(path);
    // The engine calls the method when the path that carries `MethodArgs` is set. There is no
    // value to write, hence the null.
    const int result = m_This ? m_This->ParamSetByPath(path, nullptr) : int(kParamNoPath);
    // Separates two reasons for failure: the object is gone, or the method itself did not succeed.
    // Only in the first case may the tag on the method turn the call into one that does nothing.
    if (result != kParamDone && !(op.A == kThis ? m_This.Nod() : Resolve(m_Frame[op.A]))) {
        if (method.GetTags() & kIgnoredWhenGone) return;
        FailForPath(path);
    }
    if (result != kParamDone)
        FailScript(CFastString("The procedure ") + method.Name + " failed to complete : \n\t" +
                   (result == kParamFailed ? MwMethodErrorText : ""));
    // The arguments leave the path here, but their pointers still lead into `arguments`, where the
    // method has put its results.
    const std::vector<SMwArgValue> given = std::move(path.MethodArgs);
    path.MethodArgs.clear();
    path.Entries.pop_back(); // removes the method from the path, which then leads to the object
    // Results are stored only after the call has succeeded, so a failed call leaves the script's
    // variables as they were. `path` now leads to the object, and objects among the results are
    // looked for from there.
    for (size_t i = 0; i < types.size(); ++i)
        if (types[i].IsOut)
            StoreMethodOutput(types[i], given[i].Ptr, path, m_Frame[(&op)[1 + i].A], TypeOf((&op)[1 + i]));
}

// Counts the work of copying the value of a variable that belongs to an object. An array that stands in another many
// times counts each time, because the copy has it as often.
void CScriptExecutionContext::ChargeCopy(const SScriptType& type, const SScriptSlot& value)
{
    constexpr u32 kOfArray = 10; // the work of copying an array, beside that for its elements
    // An array of 5 integers costs 10 + 5 = 15. Values that are no arrays add nothing here.
    ForEachScriptValue(type, value, [this](const SScriptType& type, const SScriptSlot& value) {
        if (type.Kind == EScriptType::Array)
            ChargeWork(kOfArray + static_cast<const SScriptArray&>(*value.Payload).Count());
    });
}

void CScriptExecutionContext::DeclareTrait(const SScriptOperation& op)
{
    const SScriptTrait& trait = m_Script.Traits[op.B];
    SScriptSlot& owner = m_Frame[op.To];
    CMwNod* const nod = Resolve(owner);
    if (!nod) FailScript("Null object does not support declaration of attribute " + trait.Name + ".");
    // `nod` is not null, so the owner's slot surely holds a path. The slot is changed only if
    // `FindPath` has a result, otherwise it keeps the path that has just worked.
    if (SScriptPath* path = FindPath(nod, PathOf(owner))) SetPayload(owner, path);
    SScriptTraitsSet* const traits = nod->GetScriptTraits();
    CScriptTraitStorage* const storage = traits ? traits->Get(trait.Kind) : nullptr;
    // Variables of the kind Local may have any type. All other kinds take only types that can be
    // persistent.
    if (traits && trait.Kind != EScriptTraitKind::Local && !IsPersistable(*trait.Type))
        FailScript("This type is not allowed as persistent attribute.");
    if (!storage)
        FailScript(CFastString("The objects of type ") + nod->GetClassInfo().Name +
                   " does not support declaration of attribute " + trait.Name + ".");
    ChargeWork(storage->GetCount());
    // A variable that exists already keeps its value, and the initial value in slot A is stored
    // only by the first declaration. For this reason, the copy is counted only if the variable is
    // new.
    const CScriptTraitStorage::SVariable* const known = storage->Find(trait.Name);
    if (!known) ChargeCopy(*trait.Type, m_Frame[op.A]);
    if (!known && !storage->Set(trait.Name, *trait.Type, m_Frame[op.A]))
        FailScript("Persistent storage limit reached.");
    // A variable of the kind NetRead comes from another machine, and may have any type. A wrong type is no error: the
    // variable then reads as its default.
    const bool isOfOthers = trait.Kind == EScriptTraitKind::NetRead;
    if (known && !isOfOthers && !AreSameScriptTypes(*known->Type, *trait.Type))
        FailScript("A trait named " + trait.Name +
                   " already exists with a different type. Check that all declarations are consistent.");
}

// Returns the storage of a declared variable. If the variable is gone or has another type now, returns null for a
// read-only variable, and fails for all others.
CScriptTraitStorage* CScriptExecutionContext::FindStorageWithTrait(const SScriptSlot& owner, const SScriptTrait& trait)
{
    // Each step passes null on, so a lost object, one without traits, and one without this kind of
    // storage all end in the same test below.
    CMwNod* const nod = Resolve(owner);
    SScriptTraitsSet* const traits = nod ? nod->GetScriptTraits() : nullptr;
    CScriptTraitStorage* const storage = traits ? traits->Get(trait.Kind) : nullptr;
    if (storage) ChargeWork(storage->GetCount());
    const CScriptTraitStorage::SVariable* const known = storage ? storage->Find(trait.Name) : nullptr;
    if (known && AreSameScriptTypes(*known->Type, *trait.Type)) return storage;
    if (!trait.IsReadOnly) FailScript("Variable " + trait.Alias + " has been undefined since its declaration");
    return nullptr;
}

void CScriptExecutionContext::GetTrait(const SScriptOperation& op)
{
    const SScriptTrait& trait = m_Script.Traits[op.B];
    const CScriptTraitStorage* const storage = FindStorageWithTrait(m_Frame[op.A], trait);
    // Looks for the name again, because `FindStorageWithTrait` returns only the storage. Without a
    // storage, the variable is read-only, and the script gets the default of its type.
    const CScriptTraitStorage::SVariable* const known = storage ? storage->Find(trait.Name) : nullptr;
    if (known) ChargeCopy(*known->Type, known->Value);
    SScriptSlot value =
        known ? ImportScriptValue(*trait.Type, *known->Type, known->Value) : DefaultScriptValue(*trait.Type);
    // `value` belongs to this function until its end, also if one of the checks below stops the
    // script.
    const CScriptSlotGuard guard(value, *trait.Type);
    // The script fails here if the variable has reals that are infinite or not a number, for example from a file.
    ForEachScriptValue(*trait.Type, value,
                       [](const auto& type, const auto& value) { CheckScriptValue(type.Kind, value); });
    SetScriptValue(m_Frame[op.To], *trait.Type, value);
}

void CScriptExecutionContext::SetTrait(const SScriptOperation& op)
{
    const SScriptTrait& trait = m_Script.Traits[op.B];
    const SScriptSlot& value = m_Frame[op.A];
    ChargeCopy(*trait.Type, value);
    CScriptTraitStorage* const storage = FindStorageWithTrait(m_Frame[op.To], trait);
    // A null storage means a read-only variable that is missing or has another type, and the write
    // is then skipped. In the other cases, `FindStorageWithTrait` has already stopped the script.
    if (storage && !storage->Set(trait.Name, *trait.Type, value)) FailScript("Persistent storage limit reached.");
}

void CScriptExecutionContext::IsOfClass(const SScriptOperation& op)
{
    const CMwNod* const nod = Resolve(m_Frame[op.A]);
    // For Null, the compiled operation carries the answer in `Detail`. An `is` test can thus
    // accept Null, while a case of a `switchtype` rejects it.
    m_Frame[op.To].Word = nod ? nod->IsKindOf(op.B) : op.Detail;
}

void CScriptExecutionContext::AppendListText(const SMwMemberInfo& member, const SScriptSlot& list, CFastStringInt& text)
{
    const SScriptType* const element = m_ListElementTypes.OfElement(member);
    const u32 count = CountOf(list);
    text += u'[';
    // If the element type is not known, no element is written and the text is just "[]".
    for (u32 i = 0; element && i < count; ++i) {
        if (i != 0) text += u", ";
        SMwMemberPath path = PathOf(list);
        path.PushIndex(i);
        SScriptSlot value{ .Integers = {} };
        const CScriptSlotGuard guard(value, *element);
        // An object is given by its path alone. Any other element is read from the engine first,
        // under the same rules as in `GetListItem`.
        if (element->Kind == EScriptType::Class)
            SetPayload(value, new SScriptPath(std::move(path)));
        else
            ReadValue(path, member, value);
        AppendText(*element, value, text);
    }
    text += u']';
}
