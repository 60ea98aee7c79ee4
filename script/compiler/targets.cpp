// Variables, members and items: what has a name or a place, and can be read or changed.
#include "script/compiler/compiler.h"

#include "core/class_registry.h"
#include "core/members/member_tags.h"

using Node = EScriptNode;
using Type = EScriptType;

// Looks a name up as a variable, then a global, a constant, a setting and last a member of the
// context class; the first match wins, so a variable hides a global of the same name. Target must
// keep this order, or reading and assigning one name would reach different places. A plain
// variable is returned in its own slot and `into` is ignored, so callers must use the slot of the
// result.
CScriptCompiler::SValue CScriptCompiler::Identifier(const SNode* node, u32 into)
{
    if (const SVariable* variable = FindVariable(node->Name)) {
        if (variable->Trait != kNone) return ReadTrait(variable->Value.Slot, variable->Trait, into);
        // The variable keeps its slot; a result that owned it would release the slot while the
        // variable is still in use.
        return variable->Value.WithoutOwner();
    }
    if (const auto global = m_Library->Globals.find(node->Name); global != m_Library->Globals.end())
        return ReadGlobal(global->second, into);
    if (const auto known = m_Library->Constants.find(node->Name); known != m_Library->Constants.end())
        return ReadConstant(known->second, into);
    if (const u32 setting = FindSetting(node->Name); setting != kNone) return ReadSetting(setting, into);
    u32 member = 0;
    const SScriptType* const type = FindMember(node, node->Name, ContextClass(), &member);
    return type ? ReadMember(kThis, member, type, into) : None();
}

CScriptCompiler::SValue CScriptCompiler::ReadGlobal(u32 index, u32 into)
{
    SValue value = NewTemporary(m_Script.Globals[index], into);
    Emit(EOp::GetGlobal, value.Slot, index);
    return value;
}

CScriptCompiler::SValue CScriptCompiler::ReadTrait(u32 owner, u32 trait, u32 into)
{
    SValue value = NewTemporary(m_Script.Traits[trait].Type, into);
    Emit(EOp::GetTrait, value.Slot, owner, trait);
    return value;
}

CScriptCompiler::SValue CScriptCompiler::ReadSetting(u32 index, u32 into)
{
    SValue value = NewTemporary(TypeOf(m_Script.Settings[index]->Value.Type), into);
    Emit(EOp::GetSetting, value.Slot, index);
    return value;
}

// Types with a payload go through Constant. The others are built word by word: for an Int3 of 4,
// 5, 6, the first SetWord writes 4, then 5 and 6 each pass through `part` into components 1 and 2.
CScriptCompiler::SValue CScriptCompiler::ReadConstant(const SConstant& constant, u32 into)
{
    if (constant.Type->HasPayload()) return Constant(constant.Type, constant.Value.Payload, into);
    SValue value = NewTemporary(constant.Type, into);
    Emit(EOp::SetWord, value.Slot, constant.Value.Word);
    if (!constant.Type->IsVector()) return value;
    // The helper is an Integer even if the components are Real, because the words of the constant
    // are copied as they are, without conversion.
    const SValue part = NewTemporary(TypeOf(Type::Integer));
    for (u32 i = 1; i < 3; ++i) {
        Emit(EOp::SetWord, part.Slot, u32(constant.Value.Integers[i]));
        Emit(EOp::SetComponent, value.Slot, part.Slot, i);
    }
    return value;
}

// Returns the type of a member. Returns null, after an error, if there is no such member that the script can use.
const SScriptType* CScriptCompiler::FindMember(const SNode* node, std::string_view name, const CMwClassInfo* info,
                                               u32* member)
{
    // Without a context class, a name that matched nothing else cannot be a member either.
    if (!info) {
        AddError(node, "Unknown variable " + CFastString(name) + ".");
        return nullptr;
    }
    const SMwMemberInfo* const found = info->FindMember(name);
    if (!found || !(found->GetTags() & m_Script.Params.AccessMask) || found->Access == kHidden) {
        AddError(node, "The member or variable " + CFastString(name) + " does not exist.");
        return nullptr;
    }
    const SScriptType* const type = m_Script.Types.OfMember(*found);
    // There is no early return here, so `member` is set although the result is null. After the
    // errors above it is left untouched. Callers must test the returned type before they use the
    // index.
    if (!type) AddError(node, "The parameter " + CFastString(name) + " cannot be handled by scripts (yet).");
    *member = MemberIndex(*found);
    return type;
}

// Returns the type of "Whole.Name". For a vector, `part` is the index of the component, otherwise that of the member in
// CScript::Members.
const SScriptType* CScriptCompiler::FindComponentOrMember(const SNode* node, const SScriptType* whole, u32* part)
{
    const SNode* const written = (*node)[0];
    const std::string_view name = (*node)[1]->Name;
    switch (whole->Kind) {
    case Type::Vec2:
    case Type::Vec3:
    case Type::Int3:
        *part = name.size() == 1 ? u32(name[0] - 'X') : kNone;
        // The subtraction gives 0, 1 and 2 for X, Y and Z. A letter before X wraps to a huge
        // number, so one comparison rejects both sides; Z gives 2 and fails for a Vec2. Names of
        // another length become kNone, which must stay above the valid indices.
        if (*part < (whole->Kind == Type::Vec2 ? 2u : 3u))
            return TypeOf(whole->Kind == Type::Int3 ? Type::Integer : Type::Real);
        AddError(written, "Vectors only have .X .Y and .Z members");
        return nullptr;
    case Type::Class:
        if (whole->ClassId != 0) return FindMember(node, name, GetClassInfoById(whole->ClassId), part);
        AddError(written, "The class Null has no members.");
        return nullptr;
    default:
        AddError(written, "The dot operator '.' must be applied to a class or a vector");
        return nullptr;
    }
}

// `object` is the slot that holds the object, or kThis for a member of the context class.
CScriptCompiler::SValue CScriptCompiler::ReadMember(u32 object, u32 member, const SScriptType* type, u32 into)
{
    const bool isPath = type->Kind == Type::Class || type->Kind == Type::ParamArray;
    SValue value = NewTemporary(type, into);
    Emit(isPath ? EOp::GetPath : EOp::GetMember, value.Slot, object, member);
    return value;
}

CScriptCompiler::SValue CScriptCompiler::Member(const SNode* node, u32 into)
{
    const SValue whole = Expression((*node)[0]);
    u32 part = 0;
    const SScriptType* const type = FindComponentOrMember(node, whole.Type, &part);
    if (!type) return None();
    // Anything but a class is a vector here, as FindComponentOrMember gave null for the rest. The
    // second operand is no real value: its Slot field carries the component index itself.
    if (whole.Type->Kind != Type::Class) return Binary(EOp::GetComponent, type->Kind, whole, { .Slot = part }, into);
    return ReadMember(whole.Slot, part, type, into);
}

// Returns the type of "Array[Index]". A wrong kind of index adds an error but still gives the
// element type, so the caller can go on compiling. Null comes back, after an error, if the value
// cannot be indexed or the elements of a parameter array have no script type.
const SScriptType* CScriptCompiler::FindItemType(const SNode* node, const SScriptType* array, const SScriptType* index)
{
    const auto addWrong = [&](const char* why) {
        AddError((*node)[1], CFastString("The index between square brackets '[]' is not valid") + why);
    };
    const bool isInteger = index->Kind == Type::Integer;
    const bool isName = index->Kind == Type::Class || index->Kind == Type::Ident;
    switch (array->Kind) {
    case Type::Array:
        if (!array->IsList()) {
            // An array with keys takes what can be assigned to its key type. A list takes an
            // Integer position, or a Class or Ident if its elements are objects: an Ident is fine
            // for a list of Class, but an error for a list of Integer.
            if (!index->IsAssignableTo(*array->Key)) addWrong("");
        } else if (!isInteger && !(isName && array->Value->Kind == Type::Class))
            addWrong(" : Lists require Integer or Idents or Class");
        return array->Value;
    case Type::ParamArray: {
        if (!isInteger && !isName) addWrong(" : ParamArrays require Integer or Ident or Class");
        const SScriptType* const type = m_Script.Types.OfElement(*array->Member);
        if (!type) AddError(node, "Can not access this kind of parameter array.");
        return type;
    }
    case Type::Vec2:
    case Type::Vec3:
    case Type::Int3:
        if (!isInteger) addWrong(" : Vectors require Integer");
        return TypeOf(array->Kind == Type::Int3 ? Type::Integer : Type::Real);
    default:
        AddError((*node)[0], "Square brackets '[]' must apply to an array or a vector");
        return nullptr;
    }
}

// Turns what is written between the brackets into a position in the array. An Integer index of a
// list already is one and is returned without ownership. An Integer key of another array is not:
// with the keys 10 and 20, the index 20 has to be searched for. `find` decides whether a missing
// key is added.
CScriptCompiler::SValue CScriptCompiler::FindItemIndex(const SValue& index, const SScriptType* array, u32 slot,
                                                       EOp find)
{
    if (array->IsList() && index.Type->Kind == Type::Integer) return index.WithoutOwner();
    SValue at = NewTemporary(TypeOf(Type::Integer));
    Emit(find, at.Slot, slot, index.Slot, index.Type);
    return at;
}

CScriptCompiler::SValue CScriptCompiler::ReadItem(const SValue& array, const SValue& index, const SScriptType* type,
                                                  u32 into)
{
    SValue value = NewTemporary(type, into);
    switch (array.Type->Kind) {
    case Type::Array: {
        const SValue at = FindItemIndex(index, array.Type, array.Slot, EOp::FindKey);
        Emit(Fitting(type, EOp::GetItem, EOp::GetItemVector, EOp::GetItemHeld), value.Slot, array.Slot, at.Slot);
        break;
    }
    case Type::ParamArray:
        // The type of the index goes with the instruction, since the slot may hold an Integer, an
        // Ident or an object.
        Emit(type->Kind == Type::Class ? EOp::GetItemPath : EOp::GetListItem, value.Slot, array.Slot, index.Slot,
             index.Type);
        break;
    default:
        // The index is known only when the script runs, so the number of components is passed
        // along with it.
        Emit(EOp::GetComponentAt, value.Slot, array.Slot, index.Slot, array.Type->Kind == Type::Vec2 ? 2 : 3);
    }
    return value;
}

CScriptCompiler::SValue CScriptCompiler::Item(const SNode* node, u32 into)
{
    // The array is compiled first, and the index expression may change it. That is why
    // ExpressionSafeFrom is also given the index node.
    const SValue array = ExpressionSafeFrom((*node)[0], (*node)[1]), index = Expression((*node)[1]);
    const SScriptType* const type = FindItemType(node, array.Type, index.Type);
    if (!type) return None();
    return ReadItem(array, index, type, into);
}

// Describes a place without reading its final value, so that Load, Borrow and Store can work on it
// later. Nested places form a chain through Whole: "A[K].X" is a Component whose Whole is an Item
// whose Whole is A. The parts are resolved with `isOfAssignment` false, so a call may stand before
// a dot but not alone on the left of an assignment. After an error the type is Void.
CScriptCompiler::STarget CScriptCompiler::Target(const SNode* node, bool isOfAssignment, bool isIndexStable)
{
    const bool hasPlace = node->Kind == Node::Identifier || node->Kind == Node::Member || node->Kind == Node::Index;
    STarget target;
    target.Type = TypeOf(Type::Void);
    if (!hasPlace) {
        if (isOfAssignment)
            AddError(node, "Assigned expression has to be an LValue.");
        else {
            target.ValueOrHolder = Expression(node);
            target.Type = target.ValueOrHolder.Type;
        }
        return target;
    }
    if (!isOfAssignment) {
        AddPlace(node);
        // Matched by the decrement at the end. An early return added in between would leave the
        // level too high.
        ++m_NestingLevel;
    }
    // The names are tried in the same order as in Identifier.
    if (const SVariable* variable = node->Kind == Node::Identifier ? FindVariable(node->Name) : nullptr) {
        target.Kind = variable->Trait == kNone ? STarget::Variable : STarget::Trait;
        target.Number = variable->Trait;
        target.Type = variable->Value.Type;
        target.IsWritable = !variable->IsReadOnly;
        // For a trait this is the slot of the variable that owns the trait; for a plain variable
        // it is the value itself.
        target.ValueOrHolder = variable->Value.WithoutOwner();
    } else if (node->Kind == Node::Identifier && m_Library->Globals.contains(node->Name)) {
        target.Kind = STarget::Global;
        target.Number = m_Library->Globals[node->Name];
        target.Type = m_Script.Globals[target.Number];
        target.IsWritable = true;
    } else if (node->Kind == Node::Identifier &&
               (m_Library->Constants.contains(node->Name) || FindSetting(node->Name) != kNone)) {
        // Constants and settings have no place to write to. Kind and IsWritable keep their
        // defaults, and the target just carries the value that was read.
        target.ValueOrHolder = Identifier(node, kNone);
        target.Type = target.ValueOrHolder.Type;
    } else
        target = node->Kind == Node::Index ? ItemTarget(node, isIndexStable) : MemberTarget(node, isIndexStable);
    if (!isOfAssignment) --m_NestingLevel;
    return target;
}

CScriptCompiler::STarget CScriptCompiler::MemberTarget(const SNode* node, bool isIndexStable)
{
    STarget target{ .Type = TypeOf(Type::Void) };
    const SScriptType* type;
    if (node->Kind == Node::Identifier) {
        type = FindMember(node, node->Name, ContextClass(), &target.Number);
        target.ValueOrHolder.Slot = kThis;
    } else {
        auto whole = std::make_unique<STarget>(Target((*node)[0], false, isIndexStable));
        type = FindComponentOrMember(node, whole->Type, &target.Number);
        if (type && whole->Type->Kind != Type::Class) {
            target.Kind = STarget::Component;
            target.Type = type;
            // Writing a component means storing the whole vector again, so it is allowed exactly
            // when the vector is writable.
            target.IsWritable = whole->IsWritable;
            target.Whole = std::move(whole);
            return target;
        }
        // The object is read now, so the place is settled before the caller compiles anything
        // else.
        if (type) target.ValueOrHolder = Load(*whole);
        // Load may return a slot that still belongs to `whole`, as for the result of a call, so
        // `whole` must live as long as the target.
        target.Whole = std::move(whole);
    }
    if (!type) return target;
    // Lists also count as writable if elements can be added or removed.
    const u32 access = GetScriptAccess(*m_Script.Members[target.Number], m_Script.Params.MetadataWritable);
    target.Kind = STarget::Member;
    target.Type = type;
    // The access of the member alone decides. Whether the variable holding the object is read-only
    // does not matter, as the variable itself is not changed.
    target.IsWritable = access & (type->Kind == Type::ParamArray ? kWrite | kAdd | kRemove : kWrite);
    return target;
}

CScriptCompiler::STarget CScriptCompiler::ItemTarget(const SNode* node, bool isIndexStable)
{
    STarget target{ .Type = TypeOf(Type::Void) };
    auto whole = std::make_unique<STarget>(Target((*node)[0], false, isIndexStable));
    const SScriptType* const array = whole->Type;
    // A parameter array is read before the index is compiled. Arrays and vectors are left alone
    // here, as Load or Borrow reaches them later through Whole.
    if (array->Kind == Type::ParamArray) target.ValueOrHolder = Load(*whole);
    target.Index = Expression((*node)[1]);
    // Code compiled between here and the use of the target could change a variable used as index.
    // In its own slot the index keeps the value it has now.
    if (!isIndexStable) target.Index = WithOwnSlot(std::move(target.Index));
    const SScriptType* const type = FindItemType(node, array, target.Index.Type);
    if (!type) return target;
    target.Type = type;
    target.Kind = array->Kind == Type::Array        ? STarget::Item
                  : array->Kind == Type::ParamArray ? STarget::ListItem
                                                    : STarget::ComponentAt;
    target.IsWritable = array->Kind == Type::ParamArray ? GetScriptAccess(*array->Member) & kWrite : whole->IsWritable;
    target.Whole = std::move(whole);
    return target;
}

// Emits the code that reads the present value of the target. Values and variables are returned in
// their own slot without ownership, so the target must outlive the result. Components and items of
// arrays first load their Whole, down to something that can be read directly.
CScriptCompiler::SValue CScriptCompiler::Load(const STarget& target)
{
    switch (target.Kind) {
    case STarget::Value:
    case STarget::Variable:
        return { target.Type, target.ValueOrHolder.Slot };
    case STarget::Member:
        return ReadMember(target.ValueOrHolder.Slot, target.Number, target.Type, kNone);
    case STarget::ListItem:
        return ReadItem(target.ValueOrHolder, target.Index, target.Type, kNone);
    case STarget::Trait:
        return ReadTrait(target.ValueOrHolder.Slot, target.Number, kNone);
    case STarget::Global:
        return ReadGlobal(target.Number, kNone);
    default:
        break;
    }
    const SValue whole = Load(*target.Whole);
    SValue value;
    if (target.Kind == STarget::Component) {
        value = NewTemporary(target.Type);
        Emit(EOp::GetComponent, value.Slot, whole.Slot, target.Number);
    } else
        value = ReadItem(whole, target.Index, target.Type, kNone);
    return value;
}

// Gets a value that will be changed and then put back. Every Borrow needs a GiveBack on the same
// target, which stores the value and the wholes around it. Globals and array items use the Take
// instructions; other kinds are simply loaded.
CScriptCompiler::SValue CScriptCompiler::Borrow(STarget& target)
{
    if (target.Kind != STarget::Global && target.Kind != STarget::Item) return Load(target);
    if (target.Kind == STarget::Item) {
        target.BorrowedWhole = Borrow(*target.Whole);
        SValue at = FindItemIndex(target.Index, target.Whole->Type, target.BorrowedWhole.Slot, EOp::FindKey);
        // The position found replaces the key, so GiveBack can use it without a second search.
        // From then on the index is no longer a key, and the target must not be looked up again. A
        // result without ownership is the list index already held here, which must keep its owner.
        if (at.OwnsSlot()) target.Index = std::move(at);
    }
    SValue value = NewTemporary(target.Type);
    if (target.Kind == STarget::Global)
        Emit(EOp::TakeGlobal, value.Slot, target.Number);
    else
        Emit(EOp::TakeItem, value.Slot, target.BorrowedWhole.Slot, target.Index.Slot);
    return value;
}

void CScriptCompiler::GiveBack(STarget& target, SValue value)
{
    // The caller has changed the variable itself, so there is nothing to store.
    if (target.Kind == STarget::Variable) return;
    // Store writes the other kinds, and for a component it borrows and gives back the vector's own
    // whole in turn.
    if (target.Kind != STarget::Item) return Store(target, value);
    Emit(Fitting(target.Type, EOp::SetItem, EOp::SetItemVector, EOp::SetItemHeld), target.BorrowedWhole.Slot,
         value.Slot, target.Index.Slot);
    // The item has to be back in its array before the array itself is given back, so this runs
    // from the inside out.
    GiveBack(*target.Whole, std::move(target.BorrowedWhole));
}

// Writes `value` to the target. Parts of a value are stored by borrowing the whole, changing it
// and giving it back. For "G[K].X" with a global array G of vectors this emits TakeGlobal,
// FindKey, TakeItem, SetComponent, the set instruction for the item, and SetGlobal.
void CScriptCompiler::Store(STarget& target, const SValue& value)
{
    switch (target.Kind) {
    case STarget::Value:
        return;
    case STarget::Variable:
        return MoveTo(target.Type, target.ValueOrHolder.Slot, value);
    case STarget::Global:
        Emit(EOp::SetGlobal, target.Number, value.Slot);
        return;
    case STarget::Trait:
        Emit(EOp::SetTrait, target.ValueOrHolder.Slot, value.Slot, target.Number);
        return;
    case STarget::Member:
        // A parameter array is not replaced as a whole; its elements are written through
        // SetListItem.
        if (target.Type->Kind != Type::ParamArray)
            Emit(EOp::SetMember, target.ValueOrHolder.Slot, value.Slot, target.Number);
        return;
    case STarget::ListItem:
        Emit(EOp::SetListItem, target.ValueOrHolder.Slot, value.Slot, target.Index.Slot, target.Index.Type);
        return;
    default:
        break;
    }
    // If the whole is a plain variable, this is its own slot: the instruction below changes the
    // variable directly and GiveBack has nothing left to do.
    SValue whole = Borrow(*target.Whole);
    if (target.Kind == STarget::Component)
        Emit(EOp::SetComponent, whole.Slot, value.Slot, target.Number);
    else if (target.Kind == STarget::ComponentAt)
        Emit(EOp::SetComponentAt, whole.Slot, value.Slot, target.Index.Slot,
             target.Whole->Type->Kind == Type::Vec2 ? 2 : 3);
    else {
        // Assigning to a key that is not there adds it. Borrow uses FindKey instead, so the outer
        // keys of a nested item are searched for but not added by this search.
        const SValue at = FindItemIndex(target.Index, target.Whole->Type, whole.Slot, EOp::FindOrAddKey);
        Emit(Fitting(target.Type, EOp::SetItem, EOp::SetItemVector, EOp::SetItemHeld), whole.Slot, value.Slot, at.Slot);
    }
    GiveBack(*target.Whole, std::move(whole));
}
