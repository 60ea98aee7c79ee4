/*
 * A table gives the size and the components of each kind, and the functions look a kind up there
 * to copy, add, subtract or convert a value behind an untyped pointer. The caller must name the
 * right kind, because the pointer does not tell it. Kinds made of several numbers are taken apart
 * into components of 4 bytes, and each component is handled as a value of its own. ValueToText and
 * ValueFromText are the two directions of the text form: both use kIso4TextOrder, so that the
 * numbers of a place return to where they were.
 */
#include "core/members/member_kind.h"

#include "core/gm/gm_2d.h"
#include "core/id.h"
#include "core/text/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace {

constexpr const char *kColor[] = { "r", "g", "b" }, *kVector[] = { "x", "y", "z", "w" },
                     *kQuat[] = { "w", "x", "y", "z" };
constexpr const char* kIso4[] = { "AxeXx", "AxeXy", "AxeXz", "AxeYx", "AxeYy", "AxeYz",
                                  "AxeZx", "AxeZy", "AxeZz", "tx",    "ty",    "tz" };
constexpr const char* kIso3[] = { "AxeXx", "AxeXy", "AxeYx", "AxeYy", "tx", "ty" };

// The order in which texts list the numbers of a place: the x axis, the y axis, the z axis, and then the position. In
// memory, the x components of all three axes come first, then their y components, then their z components.
constexpr u8 kIso4TextOrder[] = { 0, 3, 6, 1, 4, 7, 2, 5, 8, 9, 10, 11 };

constexpr std::span kVector2 = std::span(kVector).first(2), kVector3 = std::span(kVector).first(3);
// The rows must stand in ascending order of Kind, because RowOf searches them by halving. List
// kinds have no row: their values lie between the row of their element kind and the next row. A
// new kind of value needs a row in the right place, or it would be taken for a list of the kind
// before it.
constexpr struct {
    EMwParam Kind;
    SMwValueKindInfo Info = {};
} kKinds[] = {
    { EMwParam::Action },
    { EMwParam::Bool, { 1 } },
    { EMwParam::Class },
    { EMwParam::Color, { 12, kColor, EMwParam::Real } },
    { EMwParam::Enum, { 4 } },
    { EMwParam::Integer, { 4 } },
    { EMwParam::Iso4, { 48, kIso4, EMwParam::Real } },
    { EMwParam::Iso3, { 24, kIso3, EMwParam::Real } },
    { EMwParam::MwId, { 4 } },
    { EMwParam::Natural, { 4 } },
    { EMwParam::Real, { 4 } },
    { EMwParam::String },
    { EMwParam::StringInt },
    { EMwParam::Vec2, { 8, kVector2, EMwParam::Real } },
    { EMwParam::Vec3, { 12, kVector3, EMwParam::Real } },
    { EMwParam::Vec4, { 16, kVector, EMwParam::Real } },
    { EMwParam::Int3, { 12, kVector3, EMwParam::Integer } },
    { EMwParam::Nat3, { 12, kVector3, EMwParam::Natural } },
    { EMwParam::Quat, { 16, kQuat, EMwParam::Real } },
    { EMwParam::Proc },
};

const auto& RowOf(EMwParam kind)
{
    // upper_bound finds the first row past `kind`, so the row before it is the kind's own or, for
    // a list, that of its elements. No kind may be lower than the first row, because the step back
    // would then leave the table.
    return *(std::ranges::upper_bound(kKinds, kind, {}, [](const auto& row) { return row.Kind; }) - 1);
}

template <class T> T& As(void* value) { return *static_cast<T*>(value); }
template <class T> const T& As(const void* value) { return *static_cast<const T*>(value); }

// `rounded` is a printf format and counts only for Users. Files get the shortest digits that still
// give the same float: 0.1f becomes "0.1".
CFastString RealToText(float value, ETextFor reader, const char* rounded)
{
    if (reader == ETextFor::Users) return Format(rounded, double(value));
    // Writes 0 for NaN, because ParseReal cannot read "nan". The number is not left out, because the numbers after it
    // must keep their places.
    if (std::isnan(value)) return "0";
    // 1e99 is beyond the largest float, which is about 3.4e38, but it is still written as a
    // number.
    if (std::isinf(value)) return value > 0 ? "1e99" : "-1e99";
    char digits[32];
    return CFastString(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

CFastString WholeToText(EMwParam kind, const void* value, bool group)
{
    return kind == EMwParam::Integer ? FormatInteger(As<s32>(value), group)
                                     : FormatNatural(As<u32>(value), { .Group = group });
}

CFastString ComponentsToText(EMwParam kind, const void* value, ETextFor reader)
{
    const SMwValueKindInfo& info = GetValueKindInfo(kind);
    CFastString text;
    for (u32 i = 0; i < info.Components.size(); ++i) {
        // An Iso4 takes four lines of three numbers: one line for each axis and one for the
        // position.
        if (i != 0) text += kind == EMwParam::Iso4 && i % 3 == 0 ? "\r\n" : " ";
        // Each component is 4 bytes long. The second number in the text of an Iso4 comes from
        // place 3 in memory, which is byte 12.
        const void* component = static_cast<const u8*>(value) + 4 * (kind == EMwParam::Iso4 ? kIso4TextOrder[i] : i);
        text += info.Component == EMwParam::Real ? RealToText(As<float>(component), reader, "%.8g")
                                                 : WholeToText(info.Component, component, false);
    }
    return text;
}

// Fails only if there are too few tokens, and then leaves `value` as it was. Surplus tokens are
// ignored.
bool ComponentsFromText(EMwParam kind, const CFastString& text, void* value)
{
    const SMwValueKindInfo& info = GetValueKindInfo(kind);
    const std::vector<CFastString> tokens = Split(text, kind == EMwParam::Iso4 ? " \r\n" : " ", true);
    if (tokens.size() < info.Components.size()) return false;
    for (u32 i = 0; i < info.Components.size(); ++i) {
        void* component = static_cast<u8*>(value) + 4 * (kind == EMwParam::Iso4 ? kIso4TextOrder[i] : i);
        if (info.Component == EMwParam::Real)
            ParseReal(tokens[i], &As<float>(component));
        else if (info.Component == EMwParam::Integer)
            ParseInteger(tokens[i], &As<s32>(component));
        else
            ParseNatural(tokens[i], &As<u32>(component));
    }
    return true;
}

// Returns the bytes from which Widen makes this text again.
CFastString ToBytes(std::u16string_view text)
{
    // A single character above 255 sends the whole text through ToStoredText. Otherwise each
    // character becomes one byte: U+00E9 becomes 0xE9.
    if (std::ranges::any_of(text, [](char16_t c) { return c > 255; })) return ToStoredText(text);
    CFastString bytes;
    for (char16_t c : text) bytes += char(c);
    return bytes;
}

} // namespace

EMwParam ElementKind(EMwParam kind) { return RowOf(kind).Kind; }
// For a list, this describes one element, so Size is not the size of the list.
const SMwValueKindInfo& GetValueKindInfo(EMwParam kind) { return RowOf(kind).Info; }

void AssignValue(EMwParam kind, void* to, const void* from)
{
    // The two texts need their own assignment, so `to` must already be a constructed text. Other
    // kinds are copied as plain bytes, and kinds of size 0, such as Class, copy nothing.
    if (kind == EMwParam::String)
        As<CFastString>(to) = As<CFastString>(from);
    else if (kind == EMwParam::StringInt)
        As<CFastStringInt>(to) = As<CFastStringInt>(from);
    else
        std::memmove(to, from, GetValueKindInfo(kind).Size);
}

bool AddValue(EMwParam kind, void* to, const void* value)
{
    switch (kind) {
    case EMwParam::Bool:
        As<bool>(to) |= As<bool>(value);
        return true;
    case EMwParam::Real:
        As<float>(to) += As<float>(value);
        return true;
    case EMwParam::Enum:
    case EMwParam::Integer:
    case EMwParam::Natural:
        // Unsigned addition serves signed integers, too, and wraps around: 5 plus -1, which is
        // 0xFFFFFFFF, gives 4.
        As<u32>(to) += As<u32>(value);
        return true;
    case EMwParam::String:
        As<CFastString>(to) += As<CFastString>(value);
        return true;
    case EMwParam::StringInt:
        As<CFastStringInt>(to) += FilterText(As<CFastStringInt>(value));
        return true;
    case EMwParam::Iso4:
        As<GmIso4>(to).MultLeft(As<GmIso4>(value));
        return true;
    case EMwParam::Iso3:
        As<GmIso3>(to).Mult(As<GmIso3>(value));
        return true;
    case EMwParam::Quat:
        // The added turn goes on the left. SubValue puts the conjugate on the same side, which
        // cancels the turn if the quaternion has length 1.
        As<GmQuat>(to) = As<GmQuat>(value) * As<GmQuat>(to);
        return true;
    default:
        break;
    }
    // Colours and vectors are added component by component. Places and turns must not get here,
    // because adding their numbers would not combine them.
    const SMwValueKindInfo& info = GetValueKindInfo(kind);
    for (u32 i = 0; i < info.Components.size(); ++i)
        AddValue(info.Component, static_cast<u8*>(to) + 4 * i, static_cast<const u8*>(value) + 4 * i);
    return !info.Components.empty();
}

// Texts have neither a case here nor components, so they give false, although AddValue can join
// them.
bool SubValue(EMwParam kind, void* to, const void* value)
{
    switch (kind) {
    case EMwParam::Bool:
        As<bool>(to) &= As<bool>(value);
        return true;
    case EMwParam::Real:
        As<float>(to) -= As<float>(value);
        return true;
    case EMwParam::Enum:
    case EMwParam::Integer:
    case EMwParam::Natural:
        As<u32>(to) -= As<u32>(value);
        return true;
    case EMwParam::Iso4:
        As<GmIso4>(to).MultLeftInverse(As<GmIso4>(value));
        return true;
    case EMwParam::Iso3:
        As<GmIso3>(to).MultInverse(As<GmIso3>(value));
        return true;
    case EMwParam::Quat:
        As<GmQuat>(to) = As<GmQuat>(value).Conjugate() * As<GmQuat>(to);
        return true;
    default:
        break;
    }
    const SMwValueKindInfo& info = GetValueKindInfo(kind);
    for (u32 i = 0; i < info.Components.size(); ++i)
        SubValue(info.Component, static_cast<u8*>(to) + 4 * i, static_cast<const u8*>(value) + 4 * i);
    return !info.Components.empty();
}

bool HasText(EMwParam kind)
{
    return !IsList(kind) && kind != EMwParam::Action && kind != EMwParam::Class && kind != EMwParam::Proc;
}

// The kind must pass HasText: the default case would take the memory of a list of vectors for a
// single vector.
CFastStringInt ValueToText(EMwParam kind, const void* value, std::span<const char* const> valueNames, ETextFor reader)
{
    switch (kind) {
    case EMwParam::Bool:
        return As<bool>(value) ? u"True" : u"False";
    case EMwParam::Enum: {
        const u32 index = As<u32>(value);
        if (index < valueNames.size()) return Widen(valueNames[index]);
        // Files get the index itself, which ValueFromText accepts again: with three names, 5
        // becomes "5".
        if (reader == ETextFor::Files || valueNames.empty()) return Widen(std::to_string(index));
        return u"Index hors limite!!";
    }
    case EMwParam::Integer:
    case EMwParam::Natural:
        return Widen(WholeToText(kind, value, reader == ETextFor::Users));
    case EMwParam::Real:
        return Widen(RealToText(As<float>(value), reader, "%.3g"));
    case EMwParam::String:
        return Widen(As<CFastString>(value));
    case EMwParam::StringInt:
        return As<CFastStringInt>(value);
    case EMwParam::MwId:
        return Widen(As<CMwId>(value).GetText());
    default:
        return Widen(ComponentsToText(kind, value, reader));
    }
}

bool ValueFromText(EMwParam kind, std::u16string_view text, std::span<const char* const> valueNames,
                   SMwParamValue* value)
{
    const CFastString narrow = ToBytes(text);
    // Stores the number even if `function` fails, so that `value` holds a number in either case.
    const auto parse = [&](auto number, auto function) {
        const bool done = function(narrow, &number);
        value->Store(number);
        return done;
    };
    switch (kind) {
    case EMwParam::Bool:
        // Only the first character counts. The "True" of ValueToText therefore reads as true, and
        // "False" or an empty text as false.
        value->Store(!narrow.empty() && CFastString("1OoTt").find(narrow[0]) != narrow.npos);
        return true;
    case EMwParam::Enum: {
        const auto found =
            std::ranges::find_if(valueNames, [&](const char* name) { return EqualsNoCase(name, narrow); });
        // If no name fits, this is the number of names until ParseNatural overwrites it. A number
        // is accepted only if it has no name: with three names, "5" is taken, but "1" is refused
        // and 0 is stored.
        u32 index = u32(found - valueNames.begin());
        const bool isNumber = found == valueNames.end() && ParseNatural(narrow, &index) && index >= valueNames.size();
        const bool isKnown = found != valueNames.end() || isNumber;
        value->Store(isKnown ? index : 0);
        return isKnown;
    }
    // Any text reads as an integer: what follows the digits is ignored, and a text without digits gives 0.
    case EMwParam::Integer:
        parse(s32(), ParseInteger);
        return true;
    case EMwParam::Natural:
        return parse(u32(), [](auto digits, u32* out) { return ParseNatural(digits, out); });
    case EMwParam::Real:
        return parse(float(), ParseReal);
    case EMwParam::String:
        value->Store(narrow);
        return true;
    case EMwParam::StringInt:
        value->Store(CFastStringInt(text));
        return true;
    case EMwParam::MwId: {
        CMwId id;
        id.SetText(narrow);
        value->Store(id);
        return true;
    }
    default:
        // The numbers are parsed straight into the inline room, which must hold the 48 bytes of an
        // Iso4, the largest kind in the table.
        value->Ptr = value->Inline;
        return HasText(kind) && ComponentsFromText(kind, narrow, value->Inline);
    }
}
