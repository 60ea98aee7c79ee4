/*
 * Converts text between UTF-8 and UTF-16 through single char32_t values, and folds or compares
 * UTF-16 text without regard to case. ReadUtf8 checks only the form of a sequence, so FromHostText
 * itself rejects numbers that UTF-16 cannot hold. Case is folded for each 16-bit unit alone, so
 * characters made of two surrogates keep their case.
 */
#include "platform/text.h"

#include <algorithm>

#include <locale.h>
#include <wctype.h>

// Returns the length of the UTF-8 sequence at the front, or 0 if its bytes do not form one.
static size_t SequenceLength(std::string_view text)
{
    const u8 lead = u8(text[0]);
    // 0x80 to 0xBF only continue a sequence, and 0xC0 and 0xC1 could only begin overlong forms of
    // ASCII.
    const size_t length = lead < 0x80   ? 1
                          : lead < 0xC2 ? 0
                          : lead < 0xE0 ? 2
                          : lead < 0xF0 ? 3
                          : lead < 0xF8 ? 4
                          : lead < 0xFC ? 5
                          : lead < 0xFE ? 6
                                        : 0;
    if (length > text.size()) return 0;
    for (size_t i = 1; i < length; ++i)
        if ((u8(text[i]) & 0xC0) != 0x80) return 0;
    // An overlong form spells a number that fits in fewer bytes: E0 9F BF would give 0x7FF, which
    // needs only two.
    const bool overlong = (lead == 0xE0 && u8(text[1]) < 0xA0) || (lead == 0xF0 && u8(text[1]) < 0x90) ||
                          (lead == 0xF8 && u8(text[1]) < 0x88) || (lead == 0xFC && u8(text[1]) < 0x84);
    return overlong ? 0 : length;
}

bool ReadUtf8(std::string_view& text, char32_t* character)
{
    const size_t length = SequenceLength(text);
    if (length == 0) return false;
    *character = length == 1 ? u8(text[0]) : u8(text[0]) & (0xFF >> (length + 1));
    // For E2 82 AC, the lead byte leaves 2, and the next two make it 0x82 and then 0x20AC.
    for (size_t i = 1; i < length; ++i) *character = *character << 6 | (u8(text[i]) & 0x3F);
    text.remove_prefix(length);
    return true;
}

void AppendUtf8(std::string& text, char32_t c)
{
    if (c < 0x80)
        text += char(c);
    else if (c < 0x800)
        text += { char(0xC0 | c >> 6), char(0x80 | (c & 0x3F)) };
    else if (c < 0x10000)
        text += { char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F)) };
    else
        text += { char(0xF0 | c >> 18), char(0x80 | (c >> 12 & 0x3F)), char(0x80 | (c >> 6 & 0x3F)),
                  char(0x80 | (c & 0x3F)) };
}

void AppendUtf16(std::u16string& text, char32_t c)
{
    // 0xD7C0 is 0xD800 less 0x10000 >> 10, so 0x1F600 becomes D83D DE00. The result is only valid
    // up to 0x10FFFF.
    if (c < 0x10000)
        text += char16_t(c);
    else
        text += { char16_t(0xD7C0 + (c >> 10)), char16_t(0xDC00 + (c & 0x3FF)) };
}

std::string ToHostText(std::u16string_view text)
{
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if ((c & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
            c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FF);
        else if ((c & 0xF800) == 0xD800)
            c = 0xFFFD; // a surrogate without the other half of its character
        AppendUtf8(out, c);
    }
    return out;
}

std::optional<std::u16string> FromHostText(std::string_view text)
{
    std::u16string out;
    out.reserve(text.size());
    // The loop appends a character only after it has passed the checks below.
    for (char32_t c; !text.empty(); AppendUtf16(out, c))
        if (!ReadUtf8(text, &c) || c > 0x10FFFF || (c & 0xFFFFF800) == 0xD800) return {};
    return out;
}

char16_t FoldCase(char16_t c)
{
    if (c < 128) return c >= 'A' && c <= 'Z' ? char16_t(c + 32) : c;
    // Created once, at the first character beyond ASCII. Without this locale, such characters stay
    // as they are.
    static const locale_t s_Unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return s_Unicode ? char16_t(towlower_l(c, s_Unicode)) : c;
}

std::u16string FoldCase(std::u16string_view text)
{
    std::u16string out(text);
    std::ranges::transform(out, out.begin(), [](char16_t c) { return FoldCase(c); });
    return out;
}

int CompareNoCase(std::u16string_view a, std::u16string_view b)
{
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (const int difference = FoldCase(a[i]) - FoldCase(b[i])) return difference < 0 ? -1 : 1;
    // The common part is equal, so the shorter text comes first: "ab" against "abc" gives 0 - 1.
    return int(a.size() > common) - int(b.size() > common);
}
