/*
 * Reads and changes the members of a node through a path of members, list elements and components.
 * Resolve turns a text into the entries of a path. Follow then walks these entries on a real node
 * and leaves an SPlace, which tells where the value lies and who owns it. The functions that get,
 * set, add and subtract all start with Follow and act on that place. What a getter returns may lie
 * in the SMwParamValue that is passed along as `room`, so this must live as long as the place is
 * used. Members with a setter are changed through the setter, and others directly in their slot.
 */
#include "core/members/member_path.h"

#include "core/class_registry.h"
#include "core/members/member_kind.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

using SEntry = SMwMemberPath::SEntry;

namespace {

// Where a path has led so far.
struct SPlace {
    // The object that `Member` belongs to: for a member of a part, this is the part and not the
    // node that the path came to.
    CMwNod* Owner = nullptr;
    const SMwMemberInfo* Member = nullptr;
    EMwParam Type = {};
    void* Value = nullptr;       // null if there is no value; for a node, the node itself
    void* Slot = nullptr;        // the field or list element that holds the value, or null
    void* Whole = nullptr;       // the whole value, also when `Value` is one of its components
    CMwNod* ListOwner = nullptr; // the owner of the list through which the path has come to `Owner`, or null

    // Steps from a node into one of its members. The new ListOwner is worked out from the former
    // Member and Owner, before the assignment replaces them. It is set only if the step before
    // went through a list.
    int EnterMember(CMwNod* owner, const SMwMemberInfo& member, SMwParamValue& room)
    {
        if (!owner) return kParamNotPossible;
        // The offset and the getter of the member only make sense for an object of its class.
        if (!owner->IsKindOf(member.Owner->ClassId)) return kParamNoMember;
        const SMwPartInfo* const part = member.Owner->FindPartOf(member);
        if (part && !(owner = part->Find(*owner))) return kParamNotPossible;
        *this = { .Owner = owner,
                  .Member = &member,
                  .Type = member.Type,
                  .ListOwner = Member && IsList(Member->Type) ? Owner : nullptr };
        // A getter goes before the field. Slot then stays null, which marks the value as one that
        // cannot be written in place. A member with neither getter nor offset keeps a null Value
        // but still succeeds, because it may have a setter.
        if (member.Get.Run) {
            member.Get.Run(*owner, room);
            Value = const_cast<void*>(room.Ptr);
        } else if (member.Offset != 0)
            SetSlot(reinterpret_cast<u8*>(owner) + member.Offset);
        Whole = Value;
        return kParamDone;
    }

    // Steps from a list into one of its elements, by index or by the id of a node. Follow makes
    // sure that a member was entered before, so Member is not null here.
    int EnterElement(const SEntry& entry)
    {
        const SMwArrayOps* ops = Member->Array;
        if (!ops || !Value) return kParamNotPossible;
        void* const list = Value;
        u32 index = entry.Value;
        if (entry.Kind == SEntry::IdKey) {
            if (!Member->Slot.Get) return kParamNotPossible;
            const u32 count = ops->Count(list);
            const auto isWanted = [&](u32 at) {
                const CMwNod* const nod = Member->Slot.Get(ops->At(list, at));
                return nod && nod->GetId().Value == entry.Value;
            };
            // The remembered index saves the search as long as the list has not changed. Otherwise
            // the list is searched from the start, and the first node with the id is taken.
            index = entry.IndexToTryFirst;
            if (index >= count || !isWanted(index))
                for (index = 0; index < count && !isWanted(index);) ++index;
        }
        // At has to return null for an index past the end. An id that was not found relies on
        // this, too, because it leaves `index` equal to `count`.
        void* const element = ops->At(list, index);
        if (!element) return kParamNotPossible;
        // Has to be read before SetSlot replaces the slot of the list with that of the element.
        const bool isField = Slot;
        // Has to come before SetSlot, which decides by the type whether the slot holds a node.
        Type = ElementKind(Type);
        SetSlot(element);
        // If a getter returns the list, its elements can only be written if the member has kWrite. If the list is a
        // field, kWrite is not needed here.
        if (!isField && !(Member->Access & kWrite)) Slot = nullptr;
        Whole = Value;
        return kParamDone;
    }

    // Steps from a value into one of its numbers. Slot and Whole stay at the whole value, so that
    // ChangeThroughClass can work out the offset of the component.
    int EnterComponent(const SEntry& entry, SMwParamValue& room)
    {
        const SMwValueKindInfo& info = GetValueKindInfo(Type);
        if (!Value || entry.Kind != SEntry::Index) return kParamNotPossible;
        // The length is no real component, so it has to be caught before the range check. For (3,
        // 4) it is 5.
        if (entry.Value == SMwMemberPath::kVectorLengthComponent && HasLength(Type)) {
            float sum = 0;
            for (u32 i = 0; i < info.Components.size(); ++i) {
                const float component = static_cast<const float*>(Value)[i];
                sum += component * component;
            }
            // Only now may `room` be overwritten, because the vector itself may lie in it. The new
            // place has neither Slot nor Whole, and so Change refuses to write a length.
            room.Store(std::sqrt(sum));
            *this = { Owner, Member, EMwParam::Real, const_cast<void*>(room.Ptr) };
            return kParamDone;
        }
        if (entry.Value >= info.Components.size()) return kParamNotPossible;
        Type = info.Component;
        Value = static_cast<u8*>(Value) + 4 * entry.Value;
        return kParamDone;
    }

    static bool HasLength(EMwParam type)
    {
        return type == EMwParam::Vec2 || type == EMwParam::Vec3 || type == EMwParam::Vec4;
    }

    // Returns null for anything but a node. EnterMember then refuses to go on.
    CMwNod* Nod() const { return Type == EMwParam::Class ? static_cast<CMwNod*>(Value) : nullptr; }

private:
    // Type and Member must be set before. A slot for a node holds a reference, which Slot.Get
    // turns into the node; for other types the slot is the value.
    void SetSlot(void* slot)
    {
        Slot = slot;
        Value = Type != EMwParam::Class ? slot : Member->Slot.Get ? Member->Slot.Get(slot) : nullptr;
    }
};

// Returns the code of the first step that fails; `place` is then only partly filled and must not
// be used. An entry that is no member means an element after a list, and a component after
// anything else.
int Follow(CMwNod& nod, std::span<const SEntry> entries, SMwParamValue& room, SPlace& place)
{
    if (entries.empty() || entries[0].Kind != SEntry::Member) return kParamNoPath;
    for (size_t i = 0; i < entries.size(); ++i) {
        const SEntry& entry = entries[i];
        const int result = entry.Kind == SEntry::Member ? place.EnterMember(i ? place.Nod() : &nod, *entry.Info, room)
                           : IsList(place.Type)         ? place.EnterElement(entry)
                                                        : place.EnterComponent(entry, room);
        if (result != kParamDone) return result;
    }
    return kParamDone;
}

// `value` must point to a CMwNod or be null. Null is accepted unless the member has kRefusesNull.
bool Accepts(const SMwMemberInfo& member, const void* value)
{
    const CMwNod* nod = static_cast<const CMwNod*>(value);
    return nod ? nod->IsKindOf(member.TargetClass()) : !(member.Access & kRefusesNull);
}

int Call(const SPlace& place, std::span<const SMwArgValue> args)
{
    const SMwCall& call = place.Member->Call;
    // Cleared first, so that the text of an earlier call is not taken for an error of this one.
    MwMethodErrorText.clear();
    if (!call.Run || args.size() != call.Types.size()) return kParamNotPossible;
    for (size_t i = 0; i < args.size(); ++i) {
        const SMwArgType& type = call.Types[i];
        // Types must match exactly: an Integer is not accepted for a Natural.
        if (args[i].Type != type.Type || !args[i].Ptr) return kParamNotPossible;
        // An output argument is filled by the call, so the node that it holds before does not
        // matter.
        if (type.Type != EMwParam::Class || type.IsOut) continue;
        const CMwNod* nod = MwGetPointer(args[i].Ptr);
        if (nod && !nod->IsKindOf(type.Target)) {
            const CMwClassInfo* expected = GetClassInfoById(type.Target);
            MwMethodErrorText = Format("Parameter is not a %s.", expected ? expected->Name : "known object");
            return kParamFailed;
        }
    }
    return call.Run(*place.Owner, args);
}

// A refused value is reported through a global flag. Reading the flag also clears it, or the next
// write would seem refused, too.
int WasTaken() { return std::exchange(g_MwIsValueRefused, false) ? kParamNotPossible : kParamDone; }

int SetThroughClass(const SPlace& place, const void* value)
{
    place.Member->Set.Run(*place.Owner, value);
    return WasTaken();
}

// Calls the setter of a list, if there is one, after an element was written.
void TakeListOver(const SPlace& place)
{
    // The setter gets the list as a whole, which already holds the new element.
    if (IsList(place.Member->Type) && place.Member->Set.Run)
        SetThroughClass(place, reinterpret_cast<u8*>(place.Owner) + place.Member->Offset);
}

// Moves a node that is already in the list to the element where it is to be written. The elements between shift by one,
// so that none is lost.
void MoveWithinList(const SPlace& place, const void* nod)
{
    const SMwMemberInfo& member = *place.Member;
    void* const list = reinterpret_cast<u8*>(place.Owner) + member.Offset;
    const u32 count = member.Array->Count(list);
    const auto getNod = [&](u32 index) { return member.Slot.Get(member.Array->At(list, index)); };
    u32 from = 0, to = 0;
    while (from < count && getNod(from) != nod) ++from;
    while (to < count && member.Array->At(list, to) != place.Slot) ++to;
    // A node that is not in the list yet needs no move: SetNod just writes it into the slot.
    if (from >= count || to >= count) return;
    // Keeps the node alive while its slot is overwritten. If A moves to index 2 of A B C D, B and
    // C each move one place forward, and the result is B C A D. Without the move, A would stand
    // there twice and C would be lost.
    const CMwNodRef<CMwNod> held = getNod(from);
    for (; from != to; from += from < to ? 1 : -1)
        member.Slot.Set(member.Array->At(list, from), getNod(from < to ? from + 1 : from - 1));
    member.Slot.Set(place.Slot, held.Get());
}

int SetNod(const SPlace& place, const void* value)
{
    if (!place.Slot || !place.Member->Slot.Set || !Accepts(*place.Member, value)) return kParamNotPossible;
    // Has to happen before the slot is written, because afterwards the node that stood there would
    // be gone.
    if (value && place.Member->Access & kWriteMovesNode) MoveWithinList(place, value);
    place.Member->Slot.Set(place.Slot, static_cast<CMwNod*>(const_cast<void*>(value)));
    TakeListOver(place);
    return kParamDone;
}

using FChange = bool (*)(EMwParam kind, void* to, const void* value);

// Gives AssignValue the form of FChange, so that assigning, adding and subtracting share the code
// below.
bool Assign(EMwParam kind, void* to, const void* from)
{
    AssignValue(kind, to, from);
    return true;
}

// Changes a member that has a setter. The setter gets the whole value, also when only a component changes. Lists are
// changed in place before their setter is called.
int ChangeThroughClass(const SPlace& place, const void* value, FChange change)
{
    const EMwParam kind = place.Member->Type;
    if (!place.Whole) return kParamNotPossible;
    if (IsList(kind)) {
        // Without an offset there is no list in the owner that could be handed to the setter.
        if (!place.Member->Offset || !change(place.Type, place.Value, value)) return kParamNotPossible;
        TakeListOver(place);
        return kParamDone;
    }
    // The change is made in a copy, so that the member keeps its former value until the setter
    // takes the new one. Texts are copied by Store, because their bytes alone do not make a copy.
    SMwParamValue whole;
    if (kind == EMwParam::String)
        whole.Store(*static_cast<const CFastString*>(place.Whole));
    else if (kind == EMwParam::StringInt)
        whole.Store(*static_cast<const CFastStringInt*>(place.Whole));
    else {
        std::memcpy(whole.Inline, place.Whole, GetValueKindInfo(kind).Size);
        whole.Ptr = whole.Inline;
    }
    // The offset of the component in the value, or 0 for the whole value. For the y of a vector it
    // is 4: adding 5 to the y of (1, 2, 3) hands (1, 7, 3) to the setter.
    const size_t at = size_t(static_cast<u8*>(place.Value) - static_cast<u8*>(place.Whole));
    if (!change(place.Type, static_cast<u8*>(const_cast<void*>(whole.Ptr)) + at, value)) return kParamNotPossible;
    return SetThroughClass(place, whole.Ptr);
}

int Change(const SPlace& place, const void* value, FChange change)
{
    // Nodes go through SetNod, and lists are changed by their elements or by Append and Remove.
    if (place.Type == EMwParam::Class || IsList(place.Type) || !value) return kParamNotPossible;
    // `value` is read as a u32 here: with three names, 2 passes and 3 is refused.
    if (place.Member->Access & kNamedValuesOnly && *static_cast<const u32*>(value) >= place.Member->ValueNames().size())
        return kParamNotPossible;
    if (place.Member->Set.Run) return ChangeThroughClass(place, value, change);
    // Without a slot, the value came from a getter or was computed, and a change would not reach
    // the owner.
    return place.Slot && change(place.Type, place.Value, value) ? kParamDone : kParamNotPossible;
}

// Writes a member or, if `isElement`, one of its elements or components.
int Write(const SPlace& place, bool isElement, const void* value)
{
    const bool isTakenOver = place.Member->Set.Run;
    // A member may have a setter, but no value that can be read. Change would refuse such a member, because Change
    // begins with the former value.
    if (place.Type != EMwParam::Class)
        return isTakenOver && !place.Value && value ? SetThroughClass(place, value) : Change(place, value, Assign);
    // An element goes into its slot even if the member has a setter, because that setter takes the
    // whole list. SetNod calls it afterwards.
    if (isElement || !isTakenOver) return SetNod(place, value);
    return Accepts(*place.Member, value) ? SetThroughClass(place, value) : kParamNotPossible;
}

// Only the class itself may resize a list that others can only read, or whose length follows from something else.
bool MayResize(const SMwMemberInfo& member, u32 access)
{
    // Either kWrite or the special right in `access` is enough, but kFixedLength overrules both.
    return member.Access & (kWrite | access) && !(member.Access & kFixedLength);
}

int Append(const SPlace& place, const void* value)
{
    const SMwMemberInfo& member = *place.Member;
    const bool isNod = ElementKind(place.Type) == EMwParam::Class;
    // Null can be a valid element in a list of nodes, but other lists need a value to copy.
    if (isNod ? !Accepts(member, value) : !value) return kParamNotPossible;
    // A function of the class goes before the list operations, and may add to a list that has no
    // slot.
    if (member.Add.Run) return member.Add.Run(*place.Owner, value), WasTaken();
    if (!member.Array || !place.Slot || !MayResize(member, kAdd)) return kParamNotPossible;
    // A node is added in two steps: first an empty element, and then the node through Slot.Set, as
    // for any other slot.
    if (!member.Array->Add(place.Slot, isNod ? nullptr : value)) return kParamNotPossible;
    void* const last = member.Array->At(place.Slot, member.Array->Count(place.Slot) - 1);
    if (isNod) member.Slot.Set(last, static_cast<CMwNod*>(const_cast<void*>(value)));
    return kParamDone;
}

int Remove(const SPlace& place, const void* value)
{
    const SMwMemberInfo& member = *place.Member;
    if (!value) return kParamNotPossible;
    if (member.Sub.Run) return member.Sub.Run(*place.Owner, value), WasTaken();
    if (!member.Array || !place.Slot || !MayResize(member, kRemove)) return kParamNotPossible;
    // Without a Sub function, `value` points to the index of the element, as a u32.
    return member.Array->Remove(place.Slot, *static_cast<const u32*>(value)) ? kParamDone : kParamNotPossible;
}

CMwId IdFromText(std::string_view text)
{
    CMwId id;
    id.SetText(text);
    return id;
}

// Returns the entry that leads from a list to the node: the node's id, or its index if the node has no id or an earlier
// element has the same one.
std::optional<SEntry> FindElement(const SPlace& list, const CMwNod& target)
{
    const SMwArrayOps* ops = list.Member->Array;
    const auto get = list.Member->Slot.Get;
    if (!ops || !get || !list.Value) return {};
    const CMwId id = target.GetId();
    // An id is only usable if no earlier element has it, because EnterElement stops at the first
    // match. If two nodes share an id, the second one is named by its index.
    bool isIdFree = id.IsAssigned();
    for (u32 i = 0; i < ops->Count(list.Value); ++i) {
        const CMwNod* const element = get(ops->At(list.Value, i));
        if (element == &target)
            return isIdFree ? SEntry{ SEntry::IdKey, nullptr, id.Value, i } : SEntry{ SEntry::Index, nullptr, i };
        if (element && element->GetId() == id) isIdFree = false;
    }
    return {};
}

// Returns the component that a token names, or kVectorLengthComponent for "length". If the token names none, returns
// the number of components.
u32 FindComponent(EMwParam type, std::string_view token)
{
    const std::span<const char* const> names = GetValueKindInfo(type).Components;
    u32 index = 0;
    if (token == "length" && SPlace::HasLength(type)) return SMwMemberPath::kVectorLengthComponent;
    // Only plain digits count as an index, and an index beyond the last component is looked up as
    // a name. For a Vec3, both "1" and "y" give 1, while "w" gives 3, which means none.
    if (token.find_first_not_of("0123456789") == token.npos && ParseNatural(token, &index) && index < names.size())
        return index;
    return u32(std::ranges::find(names, token, [](const char* name) { return std::string_view(name); }) -
               names.begin());
}

} // namespace

// Returns 0, or the number of the token that could not be resolved, counted from 1. `nod` may be
// null; then only the declared classes are known.
int SMwMemberPath::Resolve(const CMwClassInfo* info, CMwNod* nod, std::string_view text)
{
    const std::vector<CFastString> tokens = Split(text, ".[]", true);
    Entries.clear();
    MethodArgs.clear();
    // A failed path is left empty, so that no half of it can be followed.
    const auto fail = [&](size_t token) {
        Entries.clear();
        return int(token + 1);
    };
    for (size_t at = 0; at < tokens.size(); ++at) {
        const SMwMemberInfo* member = info ? info->FindMember(tokens[at]) : nullptr;
        if (!member) return fail(at);
        Push(*member);
        if (at + 1 == tokens.size()) return 0;
        if (IsList(member->Type)) {
            const CFastString& selector = tokens[++at];
            const bool isLast = at + 1 == tokens.size();
            u32 index = 0;
            // These words may only end a path. They add no entry, so the path leads to the list
            // itself.
            if (isLast && (selector == "count" || selector == "add" || selector == "remove")) return 0;
            if (selector.starts_with("##"))
                PushIdKey(IdFromText(std::string_view(selector).substr(2)));
            else if (ParseNatural(selector, &index))
                PushIndex(index);
            else
                return fail(at);
            if (isLast) return 0;
        }
        const EMwParam type = ElementKind(member->Type);
        if (type == EMwParam::Class) {
            SMwParamValue room;
            SPlace place;
            // If the node is there, its real class is used, which may have more members than the
            // declared one. To find it, the entries so far are followed from the start, which runs
            // their getters.
            const bool isHeld = nod && Follow(*nod, Entries, room, place) == kParamDone && place.Nod();
            info = isHeld ? &place.Nod()->GetClassInfo() : GetClassInfoById(member->TargetClass());
            continue;
        }
        // After a member of this type, a path may only name one of its components.
        const u32 count = u32(GetValueKindInfo(type).Components.size());
        // Exactly one more token may follow, because a component has no members.
        if (count == 0 || at + 2 != tokens.size()) return fail(at);
        const u32 component = FindComponent(type, tokens[at + 1]);
        if (component == count) return fail(at + 1);
        PushIndex(component);
        return 0;
    }
    // Reached only if the text has no tokens. Entries is then empty, and GetMemberText and
    // SetMemberText check for this.
    return 0;
}

// Components are written as numbers, such as Pos[1] for Pos.y. FindComponent reads both forms.
CFastString SMwMemberPath::ToText() const
{
    if (Entries.empty()) return "<EmptyStack>";
    CFastString text;
    for (const SEntry& entry : Entries) {
        if (entry.Kind == SEntry::Member)
            (text += text.empty() ? "" : ".") += entry.Info->Name;
        else if (entry.Kind == SEntry::Index)
            text += Format("[%d]", entry.Value);
        else {
            CMwId id;
            id.Value = entry.Value;
            text += "[##" + id.GetText() + "]";
        }
    }
    return text;
}

// Needs no node, since the types follow from the entries. The member stays the last one named,
// because its access rights also hold for its elements and components. It is null if the path is
// empty.
SMwMemberPath::STargetInfo SMwMemberPath::GetTargetInfo() const
{
    STargetInfo target;
    for (const SEntry& entry : Entries) {
        if (entry.Kind == SEntry::Member)
            target = { entry.Info, entry.Info->Type };
        else
            target.Type = IsList(target.Type) ? ElementKind(target.Type) : GetValueKindInfo(target.Type).Component;
    }
    return target;
}

int CMwNod::ParamGetByPath(const SMwMemberPath& path, SMwParamValue* value)
{
    SPlace place;
    // `value` also serves as the room for getters. The test relies on kParamDone being 0.
    if (const int result = Follow(*this, path.Entries, *value, place)) return result;
    value->Ptr = place.Value;
    // A null node is a valid result, but for other types null means that there is nothing to read.
    return place.Value || place.Type == EMwParam::Class ? kParamDone : kParamNotPossible;
}

int CMwNod::ParamSetByPath(const SMwMemberPath& path, const void* value)
{
    SMwParamValue room;
    SPlace place;
    if (const int result = Follow(*this, path.Entries, room, place)) return result;
    // Actions and calls take their arguments from the path, and `value` is ignored.
    if (place.Type == EMwParam::Action || place.Type == EMwParam::Proc) return Call(place, path.MethodArgs);
    const int result = Write(place, path.Entries.back().Kind != SEntry::Member, value);
    // The node was reached through a list, so the owner of the list is told which member of which
    // element was written.
    if (result == kParamDone && place.ListOwner)
        place.ListOwner->OnWatchedNodEvent({ kEventListedNodMemberWritten, place.Member->Id() }, *place.Owner);
    return result;
}

int CMwNod::ParamAddByPath(const SMwMemberPath& path, const void* value)
{
    SMwParamValue room;
    SPlace place;
    if (const int result = Follow(*this, path.Entries, room, place)) return result;
    // A list gets a new element; any other value is increased by `value`.
    return IsList(place.Type) ? Append(place, value) : Change(place, value, AddValue);
}

int CMwNod::ParamSubByPath(const SMwMemberPath& path, const void* indexOrAmount)
{
    SMwParamValue room;
    SPlace place;
    if (const int result = Follow(*this, path.Entries, room, place)) return result;
    return IsList(place.Type) ? Remove(place, indexOrAmount) : Change(place, indexOrAmount, SubValue);
}

// Looks for a member of this node that holds `target`, directly or in a list, and appends the step
// to `path`. Deeper nodes are not searched.
bool CMwNod::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    const auto leadsThere = [&](const SMwMemberInfo& member) {
        SMwParamValue room;
        SPlace place;
        // The rights and tags are checked first, so that no getter runs for a member that may not
        // be used.
        if (ElementKind(member.Type) != EMwParam::Class || !(member.Access & kRead) ||
            !(member.GetTags() & kSeenByScripts) || place.EnterMember(this, member, room) != kParamDone)
            return false;
        const std::optional<SEntry> element = IsList(member.Type) ? FindElement(place, target) : std::nullopt;
        // For a list, Nod() is null, so a list without the target fails here, too.
        if (!element && place.Nod() != &target) return false;
        path->Push(member);
        if (element) path->Entries.push_back(*element);
        return true;
    };
    // FindOwnMember covers a single class, so the parent classes are searched one after the other.
    for (const CMwClassInfo* info = &GetClassInfo(); info; info = info->ParentInfo)
        if (info->FindOwnMember(leadsThere)) return true;
    return false;
}

int CMwNod::GetMemberText(std::string_view pathText, std::u16string* text)
{
    SMwMemberPath path;
    if (const int result = path.SetFromText(*this, pathText)) return result;
    if (path.Entries.empty()) return kParamNoPath;
    const auto [member, type] = path.GetTargetInfo();
    // Checked before ParamGetByPath, so that a member without kRead is not read at all.
    if (!(member->Access & kRead)) return kParamNotPossible;
    if (!HasText(type)) return kParamNoText;
    SMwParamValue value;
    if (const int result = ParamGetByPath(path, &value)) return result;
    *text = ValueToText(type, value.Ptr, member->ValueNames());
    return kParamDone;
}

int CMwNod::SetMemberText(std::string_view pathText, std::u16string_view text)
{
    SMwMemberPath path;
    if (const int result = path.SetFromText(*this, pathText)) return result;
    if (path.Entries.empty()) return kParamNoPath;
    const auto [member, type] = path.GetTargetInfo();
    if (!(member->Access & kWrite)) return kParamNotPossible;
    SMwParamValue value; // stays empty for an action, and when a node is set to null
    const bool needsNone = type == EMwParam::Action || (type == EMwParam::Class && text.empty());
    // A node can only be set to null by text: Class has no text form, so any other text is refused
    // here.
    if (!needsNone && (!HasText(type) || !ValueFromText(type, text, member->ValueNames(), &value))) return kParamNoText;
    return ParamSetByPath(path, value.Ptr);
}
