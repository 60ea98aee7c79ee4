/*
 * Formats numbers and messages and parses numbers from text. The formatters build the plain digits
 * first, then group and pad them. The parsers remove blanks first, so grouped numbers can be read
 * back, and they ignore what follows a number. They set the output to 0 before reading, so a
 * result of 0 needs a separate test to tell a real zero from a failure.
 */
#include "core/text/format.h"

#include "core/text/user_text.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdarg>
#include <limits>

namespace {

CFastString WithoutBlanks(std::string_view text)
{
    CFastString out(text);
    std::erase_if(out, [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; });
    return out;
}

// Puts blanks between groups of digits. `prefix` is the length of the sign or "0x" in front, which is not grouped.
CFastString GroupDigits(std::string_view number, size_t prefix, size_t group)
{
    CFastString out(number);
    // Works from the end, so positions further left stay valid. "-1234567" with a prefix of 1 and
    // groups of 3 becomes "-1 234 567"; the condition prevents a blank right after the prefix.
    for (size_t at = number.size(); at > prefix + group;) out.insert(at -= group, 1, ' ');
    return out;
}

CFastString PadLeft(CFastString text, size_t width, char pad)
{
    // The test also keeps the unsigned subtraction from wrapping around.
    if (text.size() < width) text.insert(0, width - text.size(), pad);
    return text;
}

// Reads sign and size separately and limits the size to the range of T, so a number that is too
// large gives the nearest limit instead of failing.
template <class T> bool ParseWhole(std::string_view text, T* value, int base)
{
    *value = 0;
    const CFastString digits = WithoutBlanks(text);
    const char *begin = digits.data(), *end = begin + digits.size();
    if (begin == end) return false;
    const bool isNegative = *begin == '-';
    if (isNegative || *begin == '+') ++begin;
    if (base == 16 && end - begin > 1 && begin[0] == '0' && (begin[1] | 32) == 'x') begin += 2;
    u64 size = 0;
    // from_chars leaves `size` unchanged when the number is too large, so the highest value is put
    // in for the limit below.
    if (std::from_chars(begin, end, size, base).ec == std::errc::result_out_of_range) size = ~u64(0);
    // A negative s32 may be one larger in size: "-3000000000" is limited to 2147483648 and becomes
    // the lowest s32.
    size = std::min(size, u64(std::numeric_limits<T>::max()) + (std::is_signed_v<T> && isNegative));
    *value = T(isNegative ? 0 - size : size); // "-1" is the highest natural
    // Zero counts as read if the text has only zeros: "000" succeeds, "abc" fails.
    return *value != 0 || digits.find_first_not_of('0') == digits.npos;
}

} // namespace

CFastString Format(const char* format, ...)
{
    // Keeps '.' as the decimal separator, whatever locale a library has set.
    static const locale_t s_Plain = newlocale(LC_ALL_MASK, "C", nullptr);
    // uselocale changes the locale of the calling thread only; it must be restored before
    // returning.
    const locale_t outer = uselocale(s_Plain);
    va_list args, again;
    va_start(args, format);
    // The first vsnprintf, which only measures, uses up `args`, so the second needs its own copy.
    va_copy(again, args);
    // A negative result means an error and gives an empty text.
    CFastString out(size_t(std::max(0, std::vsnprintf(nullptr, 0, format, args))), '\0');
    // The extra byte is for the terminating zero, which goes where the string keeps its own.
    std::vsnprintf(out.data(), out.size() + 1, format, again);
    va_end(again);
    va_end(args);
    uselocale(outer);
    return out;
}

CFastString FormatNatural(u64 value, const SNumberStyle& style)
{
    char digits[24];
    const auto end = std::to_chars(digits, std::end(digits), value, style.Hex ? 16 : 10).ptr;
    CFastString text(digits, end);
    if (style.Hex) {
        std::ranges::transform(text, text.begin(), [](char c) { return c >= 'a' ? char(c - 32) : c; });
        // Fills up before the prefix and the blanks are added, so these come on top of the width:
        // AB with a width of 4 gives "0x00AB". The padding at the end then has nothing left to do
        // for hexadecimal numbers.
        text = PadLeft(std::move(text), style.MinWidth, '0');
        if (style.Prefix0x) text.insert(0, "0x");
    }
    if (style.Group) text = GroupDigits(text, style.Hex && style.Prefix0x ? 2 : 0, style.Hex ? 4 : 3);
    return PadLeft(std::move(text), style.MinWidth, style.ZeroPad ? '0' : ' ');
}

CFastString FormatInteger(s32 value, bool group, u32 minWidth)
{
    CFastString text = std::to_string(value);
    if (group) text = GroupDigits(text, value < 0, 3);
    return PadLeft(std::move(text), minWidth, ' ');
}

// Replaces "%1" to "%9" by the arguments and "%%" by '%'. Any other character after '%' is dropped
// with it, and so is a '%' at the end. Inserted arguments are not searched for placeholders.
CFastStringInt FormatArgs(std::u16string_view format, std::span<const std::u16string_view> args)
{
    const CFastStringInt clean = FilterText(format);
    CFastStringInt out;
    for (size_t i = 0; i < clean.size(); ++i) {
        if (clean[i] != '%') {
            out += clean[i];
            continue;
        }
        if (++i == clean.size()) break;
        if (clean[i] == '%') out += u'%';
        if (clean[i] < '1' || clean[i] > '9') continue;
        const size_t index = clean[i] - '1';
        // True if the placeholder stands directly between "$<" and "$>".
        const bool isClosed = out.ends_with(u"$<") && std::u16string_view(clean).substr(i + 1).starts_with(u"$>");
        const CFastStringInt text = index < args.size() ? FilterText(args[index]) : u"<XXX>";
        out += isClosed ? BalanceStyleBrackets(text) : text;
    }
    return out;
}

bool ParseInteger(std::string_view text, s32* value) { return ParseWhole(text, value, 10); }
bool ParseNatural(std::string_view text, u32* value, int base) { return ParseWhole(text, value, base); }
bool ParseNatural(std::string_view text, u64* value, int base) { return ParseWhole(text, value, base); }

bool ParseReal(std::string_view text, float* value)
{
    *value = 0;
    CFastString number = WithoutBlanks(text);
    // Accepts 'd' as the sign of an exponent, so "1d3" is 1000.
    for (char& c : number)
        if (c == 'd' || c == 'D') c = 'e';
    // What follows the number is ignored. "nan" and "inf" are refused, which from_chars would accept.
    std::string_view digits(number);
    // from_chars accepts a leading '-' but no '+'.
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const std::string_view unsignedDigits = digits.substr(digits.starts_with('-'));
    if (unsignedDigits.empty() || !(unsignedDigits[0] == '.' || (unsignedDigits[0] >= '0' && unsignedDigits[0] <= '9')))
        return false;
    double wide = 0;
    const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), wide);
    if (result.ec == std::errc::result_out_of_range) {
        // The number does not fit into a double: it becomes 0 if the exponent is negative, else infinite.
        wide = digits.find("e-") == digits.npos && digits.find("E-") == digits.npos ? HUGE_VAL : 0;
        if (digits[0] == '-') wide = -wide;
    }
    *value = float(wide);
    // A zero is only accepted if the mantissa consists of zeros and at most one '.'. "0.00"
    // succeeds, while "1e-999" sets the value to 0 but returns false.
    if (*value != 0) return true;
    const std::string_view mantissa = unsignedDigits.substr(0, unsignedDigits.find_first_of("eE"));
    const size_t other = mantissa.find_first_not_of('0');
    return other == mantissa.npos ||
           (mantissa[other] == '.' && mantissa.find_first_not_of('0', other + 1) == mantissa.npos);
}
