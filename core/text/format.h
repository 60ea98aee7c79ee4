#pragma once

#include "core/text/text.h"

// Formats a text as printf does. The decimal separator is always '.'.
[[gnu::format(printf, 1, 2)]] CFastString Format(const char* format, ...);

struct SNumberStyle {
    bool Group = false; // digits in threes, hexadecimal ones in fours, separated by a blank
    u32 MinWidth = 0;   // least number of characters; for hexadecimal numbers, of digits
    bool ZeroPad = false;
    bool Hex = false;
    bool Prefix0x = false;
};
CFastString FormatNatural(u64 value, const SNumberStyle& style = {});
CFastString FormatInteger(s32 value, bool group, u32 minWidth = 0);
inline CFastString Grouped(u64 value) { return FormatNatural(value, { .Group = true }); }

// Replaces "%1" to "%9" by the arguments. An argument that is missing shows as "<XXX>". "%%" gives a '%'. Any other '%'
// is left out, together with the character behind it.
CFastStringInt FormatArgs(std::u16string_view format, std::span<const std::u16string_view> args);
inline CFastStringInt FormatArgs(std::u16string_view format, std::initializer_list<std::u16string_view> args)
{
    return FormatArgs(format, std::span(args.begin(), args.size()));
}
inline CFastStringInt FormatArgs(std::string_view format, std::initializer_list<std::u16string_view> args)
{
    return FormatArgs(WidenLatin1(format), args);
}

// Blanks anywhere in the text are ignored, and so is what follows a number other than 0: "5 m" is 5, but "0 m" fails. A
// number that is too large gives the highest value of the type, or infinity for a real. A failure gives 0.
bool ParseInteger(std::string_view text, s32* value);
bool ParseNatural(std::string_view text, u32* value, int base = 10);
bool ParseNatural(std::string_view text, u64* value, int base = 10);
bool ParseReal(std::string_view text, float* value); // an exponent may be written with d or e
