// Compiles the methods of arrays: of the script's own arrays, and of the lists that engine objects hold.
#include "script/compiler/compiler.h"

#include "core/members/member_tags.h"

#include <algorithm>

using Node = EScriptNode;
using Type = EScriptType;

namespace {

// This applies to engine lists whose elements are of a class. Engine lists of other elements take
// only Integer keys.
bool IsKeyOfObjects(const SScriptType* key)
{
    return key->Kind == Type::Integer || key->Kind == Type::Class || key->Kind == Type::Ident;
}

} // namespace

const SScriptType* CScriptCompiler::ElementOf(const SScriptType* array)
{
    // For an engine list, the element type is derived from the member that holds the list. Callers
    // ask for it before they have made sure that the type is an array at all, so they must test
    // the result for null.
    return array->Kind == Type::ParamArray ? m_Script.Types.OfElement(*array->Member) : array->Value;
}

CScriptCompiler::SValue CScriptCompiler::ReadArray(const SNode* node, u32 into)
{
    const SNode *receiver = (*node)[0], *written = (*node)[1];
    const SValue array = ExpressionSafeFrom(receiver, written);
    const SValue argument = written ? Expression(written) : None();
    const bool isScripts = array.Type->Kind == Type::Array, isEngines = array.Type->Kind == Type::ParamArray;
    const SScriptType* const element = ElementOf(array.Type);
    const bool fits = element && argument.Type->IsAssignableTo(*element);
    // Yields the index of the value. The caller chooses the place, because the index is the final
    // result in one case and only a step towards a Boolean in another.
    const auto find = [&](u32 place) {
        return Binary(isScripts ? EOp::FindValue : EOp::FindInList, Type::Integer, array, argument, place);
    };
    // A search that finds nothing gives -1, so existence means that the index differs from -1, and
    // index 0 is a hit. Only the Boolean goes into the slot that the caller asked for.
    const auto isFound = [&](const SValue& index) {
        return Binary(EOp::NotEqualIntegerBy, Type::Boolean, index, { .Slot = u32(-1) }, into);
    };
    switch (node->Kind) {
    case Node::ArrayCount:
        if (!isScripts && !isEngines) AddError(receiver, "Can only get the count of an array");
        // Counting needs no argument, so `fits` plays no part here.
        return Binary(isScripts ? EOp::Count : EOp::CountList, Type::Integer, array, {}, into);
    case Node::ArrayExists:
        if (isScripts && !fits)
            AddError(written, "This array requires another kind of element.");
        else if (isEngines && !fits)
            AddError(receiver, "This array has a different type of values.");
        else if (!isScripts && !isEngines)
            AddError(receiver, "\"exists\" must apply to an array.");
        return isFound(find(kNone));
    case Node::ArrayExistsKey:
        if (isScripts) {
            if (!argument.Type->CanIndex(*array.Type)) AddError(written, "This array requires another kind of key");
            // Script arrays have an instruction that answers directly, without the detour over an
            // index.
            return Binary(EOp::HasKey, Type::Boolean, array, argument, into, TypeIndex(argument.Type));
        }
        if (!isEngines)
            AddError(receiver, "\"existskey\" must apply to an array.");
        else if (element && element->Kind == Type::Class) {
            if (!IsKeyOfObjects(argument.Type))
                AddError(written, "This array requires either an Integer or a Text or an Id or a Class as a key");
        } else if (argument.Type->Kind != Type::Integer)
            AddError(written, "This array requires an Integer as a key");
        // A list of objects accepts keys of several types, so the instruction also carries the
        // type of this key. The index goes into a temporary slot of its own, since `into` is meant
        // for the Boolean.
        return isFound(Binary(EOp::FindKeyInList, Type::Integer, array, argument, kNone, TypeIndex(argument.Type)));
    default:
        break;
    }
    // What remains is the search for the key of a value, so the value must be assignable to the
    // element type.
    if (!fits) {
        AddError(receiver,
                 isScripts || isEngines ? "Searched value and array type do not match." : "Can only find in an array");
        return None();
    }
    // In engine lists and in arrays without keys, the index already is the key, and a miss gives
    // -1. Other arrays need KeyOf, whose result has the type of the array's keys.
    if (isEngines || array.Type->IsList()) return find(into);
    SValue key = NewTemporary(array.Type->Key, into);
    Emit(EOp::KeyOf, key.Slot, array.Slot, argument.Slot);
    return key;
}

CScriptCompiler::SValue CScriptCompiler::SortArray(const SNode* node)
{
    const SNode* const receiver = (*node)[0];
    const SValue array = Expression(receiver);
    const bool isByKey = node->Kind == Node::ArraySortKey;
    constexpr Type kSortable[] = { Type::Boolean, Type::Integer, Type::Real, Type::Text };
    if (array.Type->Kind != Type::Array)
        AddError(receiver, "Can only sort a script array");
    else if (std::ranges::count(kSortable, (isByKey ? array.Type->Key : array.Type->Value)->Kind) == 0)
        AddError(receiver, "Can only get sort arrays with Boolean, Integer, Real, or Text values");
    SValue sorted = NewTemporary(array.Type);
    // The sorted array goes into a new temporary, apart from the slot of the receiver. The last
    // operand chooses between sorting by keys and by values.
    Emit(EOp::Sort, sorted.Slot, array.Slot, 0, isByKey);
    return sorted;
}

// Compiles a method that changes an array. The array is only copied if something else holds it, too.
CScriptCompiler::SValue CScriptCompiler::ChangeArray(const SNode* node, u32 into)
{
    const SNode *receiver = (*node)[0], *written = (*node)[1];
    // The last argument is true only if neither the receiver nor the written argument has effects.
    // Without a written argument, the receiver alone decides.
    STarget array = Target(receiver, false, !receiver->HasEffects && !(written && written->HasEffects));
    const bool isScripts = array.Type->Kind == Type::Array, isEngines = array.Type->Kind == Type::ParamArray;
    // An engine list is loaded before the argument is compiled, so the receiver is evaluated
    // first. A script array is borrowed much later, right before its change.
    const SValue list = isEngines ? Load(array) : None();
    const SValue argument = written ? Expression(written) : None();
    const SScriptType* const element = ElementOf(array.Type);
    const bool fits = element && argument.Type->IsAssignableTo(*element);
    // The rights to add and remove exist only for engine lists. Script arrays get 0 here, which is
    // why the checks below ask for isEngines before they test a bit.
    const u32 access = isEngines ? GetScriptAccess(*array.Type->Member) : 0;
    const SScriptType* result = TypeOf(Type::Boolean);
    const auto checkRemoval = [&] {
        if (isEngines && !(access & kRemove)) AddError(receiver, "You can not remove elements from this array.");
    };
    // Script arrays need only `change`. For a removal from an engine list, `find` locates the
    // element first and `change` is not used.
    EOp change{}, find{};
    switch (node->Kind) {
    case Node::ArrayAdd:
        change = isScripts ? EOp::AddItem : EOp::AddToList;
        result = TypeOf(Type::Void);
        // The order of these tests matters: the later ones rely on the type being an array, and
        // only the first fault is reported. The removals below test IsWritable separately, so they
        // can report that together with a wrong type.
        if (!isScripts && !isEngines)
            AddError(receiver, "Can only add elems in an array.");
        else if (isScripts && !array.Type->IsList())
            AddError(written, "You can only add values to arrays without keys.");
        else if (!fits)
            AddError(isScripts ? written : receiver, "This array requires another kind of value.");
        else if (isEngines && !(access & kAdd))
            AddError(receiver, "You can not add elements to this array.");
        else if (!array.IsWritable)
            AddError(node, "This array cannot be modified.");
        break;
    case Node::ArrayRemove:
        change = EOp::RemoveValue;
        find = EOp::FindInList;
        if (!array.IsWritable) AddError(written, "This array cannot be modified");
        if (!isScripts && !isEngines)
            AddError(receiver, "Can only remove an elem in an array");
        else if (!fits)
            AddError(isScripts ? written : receiver, isScripts ? "This array requires another kind of value"
                                                               : "This array has a different type of values.");
        else
            checkRemoval();
        break;
    case Node::ArrayRemoveKey:
        change = EOp::RemoveKey;
        find = EOp::FindKeyInList;
        if (!array.IsWritable) AddError(written, "This array cannot be modified");
        if (isScripts) {
            if (!argument.Type->CanIndex(*array.Type)) AddError(written, "This array requires another kind of key");
        } else if (!isEngines)
            AddError(receiver, "Can only remove an elem in an array");
        else {
            // These are the same rules for keys as in ReadArray, so a key that can be looked up in
            // an engine list can also be used to remove from it.
            if (element && element->Kind == Type::Class) {
                if (!IsKeyOfObjects(argument.Type)) AddError(receiver, "This array has keys of a different type.");
            } else if (argument.Type->Kind != Type::Integer)
                AddError(receiver, "This array has Integers as keys");
            checkRemoval();
        }
        break;
    default:
        result = TypeOf(Type::Void);
        if (!isScripts && !isEngines)
            AddError(receiver, ".clear only applies to arrays");
        else if (!array.IsWritable)
            AddError(receiver, "This array can not be modified");
        else
            checkRemoval();
        if (isScripts) {
            // A script array is cleared by storing the default value of its type, so its old
            // content need not be borrowed. An engine list is emptied in place instead. Both ways
            // return before the common code below, which has no instruction for this case.
            const SValue empty = NewTemporary(array.Type);
            SetDefault(array.Type, empty.Slot);
            Store(array, empty);
        } else
            Emit(EOp::ClearList, 0, list.Slot);
        return None();
    }
    SValue done = None();
    // Adding gives no value. A removal gives a Boolean, which goes into the caller's slot if there
    // is one.
    if (result->Kind != Type::Void) done = NewTemporary(result, into);
    if (isScripts) {
        // The argument has been compiled already, so between Borrow and GiveBack there is nothing
        // but the change itself. Each Borrow needs its GiveBack, or the target would not receive
        // the changed array.
        SValue borrowed = Borrow(array);
        if (node->Kind == Node::ArrayAdd)
            Emit(change, borrowed.Slot, argument.Slot);
        else
            Emit(change, done.Slot, borrowed.Slot, argument.Slot, argument.Type);
        GiveBack(array, std::move(borrowed));
    } else if (node->Kind == Node::ArrayAdd)
        Emit(change, list.Slot, argument.Slot);
    else {
        // One slot serves twice: it first holds the index that was found, then RemoveFromList
        // reads it and puts the Boolean result in its place. No jump lies between the two, so
        // RemoveFromList also runs after a miss and then gets -1 as the index.
        Emit(find, done.Slot, list.Slot, argument.Slot, argument.Type);
        Emit(EOp::RemoveFromList, done.Slot, list.Slot, done.Slot);
    }
    return done;
}
