// The operations on vectors, texts and arrays.
#include "script/execution_context.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "core/text/user_text.h"
#include "script/library.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

// Widens each char to one unit, which is right only for ASCII. Text in UTF-8 must go through
// FromUtf8 instead.
void AppendAscii(CFastStringInt& text, std::string_view ascii) { text.append(ascii.begin(), ascii.end()); }

// Gives a form such as <1, 2, 3>. The opening bracket comes with the first component, so
// `components` must not be empty.
template <class T, class Append>
void AppendVector(CFastStringInt& text, std::span<const T> components, Append&& appendOne)
{
    for (size_t i = 0; i < components.size(); ++i) {
        text += i == 0 ? u"<" : u", ";
        appendOne(components[i]);
    }
    text += u'>';
}

} // namespace

// Adds ".0" to digits without a point, so that a real does not look like an integer: 2 gives
// "2.0", while 0.5 stays "0.5". %g keeps six significant digits, so 3.14159265 gives "3.14159".
CFastString ScriptRealText(float real)
{
    const CFastString digits = Format("%g", double(real));
    return digits.find('.') == digits.npos ? digits + ".0" : digits;
}

// Appends the printed form of the value and charges work for the units added. Elements of arrays
// pass through here too, so inner text is charged again at each level: [[1]] costs 1 for the
// number, 3 for the inner array and 5 for the outer one.
void CScriptExecutionContext::AppendText(const SScriptType& type, const SScriptSlot& value, CFastStringInt& text)
{
    const size_t before = text.size();
    const auto real = [&](float component) { AppendAscii(text, ScriptRealText(component)); };
    // An id may come from another player's file, so it is made safe for the pages that show it.
    const auto name = [&](const CFastString& id) {
        CFastStringInt wide = FromUtf8(id);
        MakeSafeForPages(wide);
        text += wide;
    };
    switch (type.Kind) {
    case EScriptType::Void:
        text += u"*Void*";
        break;
    case EScriptType::Boolean:
        text += value.Word ? u"True" : u"False";
        break;
    case EScriptType::Integer:
        AppendAscii(text, std::to_string(value.Integer));
        break;
    case EScriptType::Real:
        real(value.Real);
        break;
    case EScriptType::Text:
        text += TextOf(value);
        break;
    case EScriptType::Vec2:
        AppendVector(text, std::span(value.Reals, 2), real);
        break;
    case EScriptType::Vec3:
        AppendVector(text, std::span(value.Reals, 3), real);
        break;
    case EScriptType::Int3:
        AppendVector(text, std::span(value.Integers, 3), [&](s32 n) { AppendAscii(text, std::to_string(n)); });
        break;
    case EScriptType::Iso4:
        text += u"*UNPRINTABLE DATA*";
        break;
    case EScriptType::Ident: {
        CMwId id;
        id.Value = value.Word;
        name(id.IsAssigned() ? id.GetText() : "NullId");
        break;
    }
    case EScriptType::Enum: {
        const auto names = type.Enum->Values;
        AppendAscii(text, CFastString(type.Enum->Name) + "::");
        // A number beyond the last name prints the first name. An enum without names prints only
        // its own name and "::".
        if (names.size() != 0) AppendAscii(text, names.begin()[value.Word < names.size() ? value.Word : 0]);
        break;
    }
    case EScriptType::Class: {
        const CMwClassInfo* info = type.ClassId ? GetClassInfoById(type.ClassId) : nullptr;
        AppendAscii(text, CFastString("(") + (info ? info->Name : "") + "*)");
        CMwNod* const nod = Resolve(value);
        const CMwId* const id = nod ? nod->GetIdPtr() : nullptr;
        name(!nod ? "Null" : id ? id->GetText() : "???");
        break;
    }
    case EScriptType::Array: {
        // The payload is read without a test for null, because even an empty array has one. A list
        // prints as [1, 2], an array with integer keys as [5=>1, 6=>2].
        const auto& array = static_cast<const SScriptArray&>(*value.Payload);
        text += u'[';
        for (u32 i = 0; i < array.Count(); ++i) {
            if (i != 0) text += u", ";
            if (!type.IsList()) {
                AppendText(*type.Key, array.Keys[i], text);
                text += u"=>";
            }
            AppendText(*type.Value, array.Values[i], text);
        }
        text += u']';
        break;
    }
    case EScriptType::ParamArray:
        AppendListText(*type.Member, value, text);
        break;
    }
    ChargeWork(text.size() - before);
}

// The amount stands in the operation itself, not in a slot of the frame.
void CScriptExecutionContext::CountWork(const SScriptOperation& op) { ChargeWork(op.A); }

void CScriptExecutionContext::CheckReals(const SScriptOperation& op) { CheckScriptReals(m_Frame[op.To], op.Detail); }

// `to` may be the same slot as `a` or `b`, because no component is read again after it has been written.
#define FOR_COMPONENTS(assignment)                                                                                     \
    {                                                                                                                  \
        SScriptSlot &to = m_Frame[op.To], &a = m_Frame[op.A], &b = m_Frame[op.B];                                      \
        for (u32 i = 0; i < op.Detail; ++i) assignment;                                                                \
    }
// Finite operands can still give an infinite sum: 3e38 + 3e38 exceeds the largest float.
// CheckReals then stops the script with "Operation returned an invalid Real value."
void CScriptExecutionContext::AddReals(const SScriptOperation& op)
{
    FOR_COMPONENTS(to.Reals[i] = a.Reals[i] + b.Reals[i]);
    CheckReals(op);
}
void CScriptExecutionContext::SubReals(const SScriptOperation& op)
{
    FOR_COMPONENTS(to.Reals[i] = a.Reals[i] - b.Reals[i]);
    CheckReals(op);
}
void CScriptExecutionContext::ScaleReals(const SScriptOperation& op)
{
    // Copied before the loop, because the destination may be the slot of the factor. Writing
    // component 0 would then change the factor for the components after it.
    const float factor = m_Frame[op.B].Real;
    const SScriptSlot& vector = m_Frame[op.A];
    for (u32 i = 0; i < op.Detail; ++i) m_Frame[op.To].Reals[i] = vector.Reals[i] * factor;
    CheckReals(op);
}
void CScriptExecutionContext::ToReals(const SScriptOperation& op)
{
    // No CheckReals is needed, since every s32 becomes a finite float, although large ones are
    // rounded: 16777217 becomes 16777216. The conversion may run in place, because each component
    // is read before it is overwritten.
    for (u32 i = 0; i < op.Detail; ++i) m_Frame[op.To].Reals[i] = float(m_Frame[op.A].Integers[i]);
}
void CScriptExecutionContext::AddIntegers(const SScriptOperation& op)
{
    // Unsigned arithmetic wraps around, where signed overflow would be undefined: 2147483647 + 1
    // gives -2147483648.
    FOR_COMPONENTS(to.Integers[i] = s32(u32(a.Integers[i]) + u32(b.Integers[i])));
}
void CScriptExecutionContext::SubIntegers(const SScriptOperation& op)
{
    FOR_COMPONENTS(to.Integers[i] = s32(u32(a.Integers[i]) - u32(b.Integers[i])));
}
void CScriptExecutionContext::ScaleIntegers(const SScriptOperation& op)
{
    // Copied first for the same reason as in ScaleReals. The low 32 bits of a product do not
    // depend on the sign of the operands, so -2 * 3 still gives -6.
    const u32 factor = m_Frame[op.B].Word;
    for (u32 i = 0; i < op.Detail; ++i) m_Frame[op.To].Integers[i] = s32(u32(m_Frame[op.A].Integers[i]) * factor);
}
#undef FOR_COMPONENTS

void CScriptExecutionContext::GetGlobal(const SScriptOperation& op)
{
    // The frame shares the payload of the global. An array then has at least two references, so
    // OwnArrayAt copies it before a change; TakeGlobal avoids this copy.
    SetScriptValue(m_Frame[op.To], *m_Script.Globals[op.A], m_Globals[op.A]);
}

void CScriptExecutionContext::SetGlobal(const SScriptOperation& op)
{
    SetScriptValue(m_Globals[op.To], *m_Script.Globals[op.To], m_Frame[op.A]);
}

void CScriptExecutionContext::GetSetting(const SScriptOperation& op)
{
    const CScriptSetting::SValue& value = m_Script.Settings[op.A]->Value;
    // Each read of a text setting copies the text into a new payload, so its length is charged
    // before the copy.
    ChargeWork(value.Text.size());
    if (value.Type == EScriptType::Text)
        SetPayload(m_Frame[op.To], new SScriptText(value.Text));
    else
        m_Frame[op.To].Word = value.Word;
    CheckScriptValue(value.Type, m_Frame[op.To]);
}

// Calls a native function. The operations right after this one name the slots of the arguments,
// one for each parameter in order, so they must stay next to the call.
void CScriptExecutionContext::CallLibrary(const SScriptOperation& op)
{
    const SScriptFunction& function = m_Script.Functions[op.A];
    // The function's library has been removed.
    if (!function.Native) FailScript("Function " + function.Name + " not found");
    CheckTime();
    // The slots are copied without new references, so the frame must hold the payloads for as long
    // as the call runs.
    std::vector<SScriptSlot> arguments;
    for (size_t i = 0; i < function.Parameters.size(); ++i) arguments.push_back(m_Frame[(&op)[1 + i].A]);
    // The result gets a slot of its own, so the destination keeps its value if Invoke or the check
    // throws. The guard releases this slot's reference on every way out, while SetScriptValue adds
    // one for the frame.
    SScriptSlot result = DefaultScriptValue(*function.ResultType);
    const CScriptSlotGuard guard(result, *function.ResultType);
    function.Native->Invoke(*this, arguments, result);
    CheckScriptValue(function.ResultType->Kind, result);
    SetScriptValue(m_Frame[op.To], *function.ResultType, result);
}

// A swap changes no reference counts, so an array that only the global held still has one
// reference in the frame and can change in place. The global holds the former content of the frame
// slot until it is written again.
void CScriptExecutionContext::TakeGlobal(const SScriptOperation& op) { std::swap(m_Frame[op.To], m_Globals[op.A]); }

void CScriptExecutionContext::GetComponent(const SScriptOperation& op)
{
    // The index is part of the operation, not in a slot. Copying the 32 bits as an integer serves
    // components of Vec2 and Vec3 as well as those of Int3.
    m_Frame[op.To].Integer = m_Frame[op.A].Integers[op.B];
}

void CScriptExecutionContext::SetComponent(const SScriptOperation& op)
{
    m_Frame[op.To].Integers[op.B] = m_Frame[op.A].Integer;
}

void CScriptExecutionContext::GetComponentAt(const SScriptOperation& op)
{
    // Read as unsigned, a negative index becomes huge: -1 is 4294967295. One comparison with the
    // number of components thus catches both ends, and the message shows the index with its sign
    // again.
    const u32 index = m_Frame[op.B].Word;
    if (index >= op.Detail) FailScript(Format("Out of bounds access at [%d]", s32(index)));
    m_Frame[op.To].Integer = m_Frame[op.A].Integers[index];
}

void CScriptExecutionContext::SetComponentAt(const SScriptOperation& op)
{
    const u32 index = m_Frame[op.B].Word;
    if (index >= op.Detail) FailScript(Format("Out of bounds access at [%d]", s32(index)));
    m_Frame[op.To].Integers[index] = m_Frame[op.A].Integer;
}

bool CScriptExecutionContext::AreEqual(const SScriptType& type, const SScriptSlot& a, const SScriptSlot& b)
{
    // Objects are compared after Resolve, so two different paths to the same object are equal, and
    // so are two values that resolve to no object.
    if (type.Kind == EScriptType::Class || type.Kind == EScriptType::ParamArray) return Resolve(a) == Resolve(b);
    if (type.Kind == EScriptType::Text) ChargeWork(std::min(TextOf(a).size(), TextOf(b).size()));
    return AreSimpleScriptValuesEqual(type, a, b);
}

void CScriptExecutionContext::Equal(const SScriptOperation& op)
{
    m_Frame[op.To].Word = AreEqual(TypeOf(op), m_Frame[op.A], m_Frame[op.B]);
}

void CScriptExecutionContext::LessText(const SScriptOperation& op)
{
    // The comparison reads no further than the end of the shorter text, so that length bounds the
    // work. Sort orders texts with the same operator.
    ChargeWork(std::min(TextOf(m_Frame[op.A]).size(), TextOf(m_Frame[op.B]).size()));
    m_Frame[op.To].Word = TextOf(m_Frame[op.A]) < TextOf(m_Frame[op.B]);
}

void CScriptExecutionContext::LessEqualText(const SScriptOperation& op)
{
    ChargeWork(std::min(TextOf(m_Frame[op.A]).size(), TextOf(m_Frame[op.B]).size()));
    m_Frame[op.To].Word = TextOf(m_Frame[op.A]) <= TextOf(m_Frame[op.B]);
}

void CScriptExecutionContext::ToText(const SScriptOperation& op)
{
    CFastStringInt text;
    // The whole text is built before the destination changes, because the destination may be the
    // slot that is being read.
    AppendText(TypeOf(op), m_Frame[op.A], text);
    SetPayload(m_Frame[op.To], new SScriptText(std::move(text)));
}

// Joins two texts. If the result goes to the variable that alone holds the first text, that text grows in place.
void CScriptExecutionContext::Concat(const SScriptOperation& op)
{
    SScriptSlot& to = m_Frame[op.To];
    const CFastStringInt &left = TextOf(m_Frame[op.A]), &right = TextOf(m_Frame[op.B]);
    // Growing in place needs a single reference, or other variables would see the change. It also
    // keeps `right` out of the text that grows, as does the test for one slot on both sides.
    // Adding 1 unit to a text of 1000 is charged as 1 here, but as 1001 below.
    if (op.To == op.A && op.A != op.B && to.Payload && to.Payload->RefCount == 1) {
        ChargeWork(right.size());
        static_cast<SScriptText*>(to.Payload)->Append(right);
        return;
    }
    ChargeWork(left.size() + right.size());
    CFastStringInt text;
    text.reserve(left.size() + right.size());
    text += left;
    text += right;
    // `left` and `right` may refer to the payload that this call releases, so the joined text must
    // be complete before it.
    SetPayload(to, new SScriptText(std::move(text)));
}

void CScriptExecutionContext::Assert(const SScriptOperation& op)
{
    // kThis in place of a slot means that the assertion has no message.
    if (!m_Frame[op.A].Word) FailScript(op.B == kThis ? "Assertion failed" : ToUtf8(TextOf(m_Frame[op.B])));
}

// Returns the array in the slot after making sure that no other slot shares it. Operations that
// change an array in place get it here; one that used ArrayAt on a shared array would change it
// for the other holders too. References to the old array or its elements may be out of date after
// the call.
SScriptArray& CScriptExecutionContext::OwnArrayAt(u32 slot)
{
    SScriptArray& array = ArrayAt(slot);
    if (array.RefCount == 1) return array;
    ChargeWork(array.Count());
    // The other holders keep the old array alive, so it can be read while it is copied. SetPayload
    // then gives up only this slot's reference to it.
    SetPayload(m_Frame[slot], new SScriptArray(array));
    return ArrayAt(slot);
}

void CScriptExecutionContext::NewArray(const SScriptOperation& op)
{
    // The array refers to this type for its whole life, so the type must last as long as the
    // array.
    SetPayload(m_Frame[op.To], new SScriptArray(TypeOf(op)));
}

void CScriptExecutionContext::Append(const SScriptOperation& op)
{
    // Does not look for the key first: a key added twice gives two elements, of which FindKey
    // returns the first. For a list, Add ignores the key.
    OwnArrayAt(op.To).Add(m_Frame[op.A], m_Frame[op.B]);
}

void CScriptExecutionContext::AddItem(const SScriptOperation& op) { OwnArrayAt(op.To).Add(m_Frame[op.A]); }
void CScriptExecutionContext::Reverse(const SScriptOperation& op) { ArrayAt(op.To).Reverse(); }

namespace {

SScriptSlot& ItemToRead(SScriptArray& list, const SScriptSlot& index)
{
    // The unsigned comparison also catches negative indices, and an empty list refuses every
    // index.
    if (index.Word >= list.Count()) FailScript(Format("Out of bounds access at [%d]", index.Integer));
    return list.Values[index.Word];
}

SScriptSlot& ItemToSet(SScriptArray& list, const SScriptSlot& index)
{
    if (index.Word >= list.Count())
        FailScript("Out of bounds access. To add a value to a list, use the \"add\" keyword.");
    return list.Values[index.Word];
}

} // namespace

void CScriptExecutionContext::GetItemVector(const SScriptOperation& op)
{
    // Copies the whole slot and counts no reference, so it suits only elements without a payload.
    // GetItemHeld serves the others.
    m_Frame[op.To] = ItemToRead(ArrayAt(op.A), m_Frame[op.B]);
}

void CScriptExecutionContext::SetItemVector(const SScriptOperation& op)
{
    ItemToSet(OwnArrayAt(op.To), m_Frame[op.B]) = m_Frame[op.A];
}

void CScriptExecutionContext::GetItemHeld(const SScriptOperation& op)
{
    // SetPayload retains the item before it releases what the destination held. The item thus
    // survives even if the destination was the last holder of the array itself.
    SetPayload(m_Frame[op.To], ItemToRead(ArrayAt(op.A), m_Frame[op.B]).Payload);
}

void CScriptExecutionContext::SetItemHeld(const SScriptOperation& op)
{
    // The array gets a reference to the new item and gives up the one to the item that it
    // replaces.
    SetPayload(ItemToSet(OwnArrayAt(op.To), m_Frame[op.B]), m_Frame[op.A].Payload);
}

void CScriptExecutionContext::TakeItem(const SScriptOperation& op)
{
    // Moves the item out without a new reference, so that an inner array held only here can change
    // in place. The array keeps the former content of the destination in that position until the
    // item is set again. OwnArrayAt comes first, because the swap changes the array.
    std::swap(m_Frame[op.To], ItemToRead(OwnArrayAt(op.A), m_Frame[op.B]));
}

// Returns the position of the element that the key stands for, or kNotFound. In an array with keys
// it looks among these. In a list an integer is the position itself, and a key of another type is
// matched against the objects in the list with IsNamed.
u32 CScriptExecutionContext::FindKeyIn(const SScriptArray& array, const SScriptSlot& key, const SScriptType& keyType)
{
    const auto search = [&](const std::vector<SScriptSlot>& slots, auto&& isIt) {
        // Charges for all slots before the search, even if the first one matches.
        ChargeWork(slots.size());
        const auto found = std::ranges::find_if(slots, isIt);
        return found == slots.end() ? SScriptArray::kNotFound : u32(found - slots.begin());
    };
    if (!array.Type.IsList()) {
        // Hashing or comparing the key reads its text, which the steps that FindKey counts do not
        // include.
        if (array.Type.Key->Kind == EScriptType::Text) ChargeWork(TextOf(key).size());
        if (array.Type.Key->Kind != EScriptType::Class) {
            u64 work = 0;
            const u32 index = array.FindKey(key, &work);
            ChargeWork(work);
            return index;
        }
        // SScriptArray cannot compare objects, so they are compared here by identity. The wanted
        // identity is computed once, before the search.
        return search(array.Keys,
                      [&, wanted = Identify(key)](const SScriptSlot& other) { return Identify(other) == wanted; });
    }
    // A negative integer is a huge unsigned number and so is not found either.
    if (keyType.Kind == EScriptType::Integer) return key.Word < array.Count() ? key.Word : SScriptArray::kNotFound;
    return search(array.Values, [&](const SScriptSlot& value) { return IsNamed(Resolve(value), key, keyType); });
}

void CScriptExecutionContext::FindKey(const SScriptOperation& op)
{
    const u32 index = FindKeyIn(ArrayAt(op.A), m_Frame[op.B], TypeOf(op));
    if (index == SScriptArray::kNotFound) {
        // The key is turned into text only after the search has failed, so a search that succeeds
        // does not pay for it.
        CFastStringInt key;
        AppendText(TypeOf(op), m_Frame[op.B], key);
        FailScript("Out of bounds access at [" + ToUtf8(key) + "]");
    }
    m_Frame[op.To].Word = index;
}

void CScriptExecutionContext::FindOrAddKey(const SScriptOperation& op)
{
    u32 index = FindKeyIn(ArrayAt(op.A), m_Frame[op.B], TypeOf(op));
    if (index == SScriptArray::kNotFound) {
        // The array is made this slot's own only if an element must be added. A key that is found
        // leaves a shared array shared.
        SScriptArray& array = OwnArrayAt(op.A);
        if (array.Type.IsList()) FailScript("Out of bounds access. To add a value to a list, use the \"add\" keyword.");
        index = array.Count();
        // The new value is all zeros, which is not a valid default for Ident and arrays, so the
        // element must be set before anything reads it.
        array.Add(SScriptSlot{ .Integers = {} }, m_Frame[op.B]);
    }
    m_Frame[op.To].Word = index;
}

// Removes the element and tells whether there was one. With kNotFound it returns before
// OwnArrayAt, so a search without success copies nothing.
bool CScriptExecutionContext::RemoveAt(u32 array, u32 index)
{
    if (index == SScriptArray::kNotFound) return false;
    // Removal moves the later elements, so the work grows with the count. The index found in a
    // shared array also fits its copy, which keeps the order.
    ChargeWork(ArrayAt(array).Count());
    OwnArrayAt(array).RemoveAt(index);
    return true;
}

void CScriptExecutionContext::HasKey(const SScriptOperation& op)
{
    m_Frame[op.To].Word = FindKeyIn(ArrayAt(op.A), m_Frame[op.B], TypeOf(op)) != SScriptArray::kNotFound;
}

void CScriptExecutionContext::RemoveKey(const SScriptOperation& op)
{
    m_Frame[op.To].Word = RemoveAt(op.A, FindKeyIn(ArrayAt(op.A), m_Frame[op.B], TypeOf(op)));
}

void CScriptExecutionContext::KeyAt(const SScriptOperation& op)
{
    const SScriptArray& array = ArrayAt(op.A);
    // Needs an array with keys and an index below its count.
    SetScriptValue(m_Frame[op.To], *array.Type.Key, array.Keys[m_Frame[op.B].Word]);
}

void CScriptExecutionContext::Count(const SScriptOperation& op) { m_Frame[op.To].Word = ArrayAt(op.A).Count(); }

// Returns the position of the first element equal to `value`, or kNotFound. Objects are compared
// by identity, other types with AreEqual, which charges extra for texts. Inner arrays and Iso4
// values are not found, because AreEqual returns false for them even if they are the same.
u32 CScriptExecutionContext::FindValueIn(const SScriptArray& array, const SScriptSlot& value)
{
    ChargeWork(array.Count());
    const bool isObject = array.Type.Value->Kind == EScriptType::Class;
    const SObjectIdentity wanted = isObject ? Identify(value) : SObjectIdentity();
    const auto isIt = [&](const SScriptSlot& other) {
        return isObject ? Identify(other) == wanted : AreEqual(*array.Type.Value, other, value);
    };
    const auto found = std::ranges::find_if(array.Values, isIt);
    return found == array.Values.end() ? SScriptArray::kNotFound : u32(found - array.Values.begin());
}

void CScriptExecutionContext::FindValue(const SScriptOperation& op)
{
    // Without a match the slot gets 0xFFFFFFFF, which reads as -1 when taken as an integer.
    m_Frame[op.To].Word = FindValueIn(ArrayAt(op.A), m_Frame[op.B]);
}

void CScriptExecutionContext::RemoveValue(const SScriptOperation& op)
{
    // Removes only the first of several equal values, and stores whether it found one.
    m_Frame[op.To].Word = RemoveAt(op.A, FindValueIn(ArrayAt(op.A), m_Frame[op.B]));
}

void CScriptExecutionContext::KeyOf(const SScriptOperation& op)
{
    const SScriptArray& array = ArrayAt(op.A);
    const u32 index = FindValueIn(array, m_Frame[op.B]);
    if (index == SScriptArray::kNotFound) FailScript("Trying to get key of a value not found in the array.");
    // If several elements hold the value, this is the key of the first.
    SetScriptValue(m_Frame[op.To], *array.Type.Key, array.Keys[index]);
}

void CScriptExecutionContext::Sort(const SScriptOperation& op)
{
    const SScriptArray& array = ArrayAt(op.A);
    // Sorting is counted as `rounds` passes over all elements.
    const u64 rounds = u64(std::bit_width(array.Count())), costOfRound = 3;
    // 1000 elements have a bit width of 10, so they cost (2 + 3 * 10) * 1000 = 32000; an empty
    // array costs nothing. The charge comes before the copy and the sort.
    ChargeWork((2 + costOfRound * rounds) * array.Count());
    const EScriptType kind = (op.Detail ? array.Type.Key : array.Type.Value)->Kind;
    if (kind == EScriptType::Text)
        for (const SScriptSlot& text : op.Detail ? array.Keys : array.Values) ChargeWork(rounds * TextOf(text).size());
    // Sorts a copy, so the source and all who share it keep their order. If the destination is the
    // source slot, `array` may be destroyed here and must not be used after this line.
    SetPayload(m_Frame[op.To], new SScriptArray(array));
    ArrayAt(op.To).Sort(op.Detail);
}
