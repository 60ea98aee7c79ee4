/*
 * Converts texts between UTF-16, UTF-8, Latin-1 and ASCII, and offers basic work on strings:
 * filtering, splitting, trimming, replacing and matching. Bytes count as UTF-8 if they begin with
 * kUtf8Mark, and else as Latin-1. ToStoredText writes that mark for any text beyond ASCII, and
 * Widen goes by it when reading. Most conversions drop or replace what they cannot represent
 * instead of failing.
 */
#include "core/text/text.h"

#include "platform/text.h"

#include <algorithm>

namespace {

// Tab, line feed and carriage return do not count as control characters, but 0 does.
constexpr bool IsControl(char32_t c) { return c < 32 ? c != 9 && c != 10 && c != 13 : c == 127; }
constexpr char LowerAscii(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

// Returns whether a character is kept when it follows the first byte of a broken two-byte sequence.
constexpr bool SurvivesBrokenLead(u8 c)
{
    return c == '\t' || c == '\n' || (c >= ' ' && c <= '/') || (c >= ':' && c <= '?') || (c >= '{' && c <= '}');
}

// A separator at the end adds no empty token: "a,,b," gives "a", "" and "b". With `mergeRuns`, the
// separators behind a token are skipped together, but a run at the very beginning still gives one
// empty token.
template <class Text>
std::vector<std::basic_string<typename Text::value_type>> SplitText(Text text, Text separators, bool mergeRuns)
{
    std::vector<std::basic_string<typename Text::value_type>> tokens;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find_first_of(separators, at), text.size());
        tokens.emplace_back(text.substr(at, end - at));
        at = end + 1;
        if (mergeRuns) at = std::min(text.find_first_not_of(separators, std::min(at, text.size())), text.size());
    }
    return tokens;
}

} // namespace

CFastStringInt FilterText(std::u16string_view text)
{
    CFastStringInt out(text.substr(0, text.find(u'\0')));
    std::erase_if(out, [](char16_t c) { return IsControl(c); });
    return out;
}

CFastStringInt Widen(std::string_view text) { return text.starts_with(kUtf8Mark) ? FromUtf8(text) : WidenLatin1(text); }

CFastStringInt WidenLatin1(std::string_view text)
{
    CFastStringInt out;
    out.reserve(text.size());
    // The cast to u8 matters where char is signed: the byte E9 would otherwise become FFE9 instead
    // of 00E9.
    for (char c : text.substr(0, text.find('\0')))
        if (!IsControl(u8(c))) out += char16_t(u8(c));
    return out;
}

// Stops at the first null character. ReadUtf8 has to move `text` past each character it reads,
// since this loop shortens it only after a failure.
CFastStringInt FromUtf8(std::string_view text)
{
    text = text.substr(0, text.find('\0'));
    CFastStringInt out;
    out.reserve(text.size());
    while (!text.empty()) {
        char32_t c;
        if (!ReadUtf8(text, &c)) {
            // The bytes C2 to DF begin a sequence of two bytes. If the second one is wrong, it
            // goes too, unless SurvivesBrokenLead keeps it: C3 and "A" give nothing, C3 and ","
            // give ",".
            const bool dropsNext =
                u8(text[0]) >= 0xC2 && u8(text[0]) < 0xE0 && text.size() > 1 && !SurvivesBrokenLead(u8(text[1]));
            text.remove_prefix(dropsNext ? 2 : 1);
        } else if (c != 0xFEFF && !IsControl(c) && c <= 0x10FFFF)
            AppendUtf16(out, c);
    }
    return out;
}

// Leaves out null characters and goes on behind them, where FilterText would stop. The result has
// no mark.
CFastString ToUtf8(std::u16string_view text)
{
    CFastStringInt clean(text);
    std::erase_if(clean, [](char16_t c) { return c == 0 || c == 0xFEFF; });
    return ToHostText(clean);
}

CFastString ToStoredText(std::u16string_view text)
{
    const bool isAscii = std::ranges::all_of(text, [](char16_t c) { return c < 128; });
    CFastString out(isAscii ? "" : kUtf8Mark);
    out.reserve(text.size() + 3);
    // Encodes each UTF-16 unit by itself, so a surrogate pair takes six bytes instead of four.
    for (char16_t c : text)
        if (c != 0 && c != 0xFEFF) AppendUtf8(out, c);
    return out;
}

CFastString ToLatin1(std::u16string_view text)
{
    CFastString out;
    // The character 255 becomes '_' too, although Latin-1 has it.
    for (char16_t c : text.substr(0, text.find(u'\0'))) out += c > 254 ? '_' : char(c);
    return out;
}

CFastString ToAscii(std::u16string_view text)
{
    CFastString out;
    for (char16_t c : text) out += c > 127 ? '_' : char(c);
    return out;
}

// Returns true if the text was already free of control characters, and so stayed as it was.
bool RemoveControlChars(CFastString& text)
{
    const size_t size = text.size();
    text.resize(std::min(text.find('\0'), size));
    std::erase_if(text, [](char c) { return IsControl(u8(c)); });
    return text.size() == size;
}

bool MatchWildcard(std::string_view text, std::string_view pattern, bool caseSensitive)
{
    const auto equal = [&](char a, char b) { return caseSensitive ? a == b : LowerAscii(a) == LowerAscii(b); };
    return pattern.empty() || MatchPattern(text, pattern, equal);
}

bool Replace(CFastString& text, std::string_view what, std::string_view with, u32 start, u32 count)
{
    if (what.empty()) return false;
    CFastString out;
    size_t done = 0;
    // Goes on behind each match in the old text, so replacing "a" by "aa" comes to an end. `text`
    // changes only in the last step, and until then `what` and `with` may be views into it.
    for (size_t at = start; (at = text.find(what, at)) != text.npos;) {
        out.append(text, done, at - done).append(with);
        done = at += what.size();
        if (count <= 1) break;
        --count;
    }
    // `what` is not empty, so any match would have moved `done` beyond 0.
    if (done == 0) return false;
    text = out.append(text, done);
    return true;
}

std::vector<CFastString> Split(std::string_view text, std::string_view separators, bool mergeRuns)
{
    // Drops leading separators, so ",a,,b" gives "a" and "b". The UTF-16 version below does not,
    // and gives an empty token first.
    if (mergeRuns) text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
    return SplitText(text, separators, mergeRuns);
}

std::vector<CFastStringInt> Split(std::u16string_view text, std::u16string_view separators, bool mergeRuns)
{
    return SplitText(text, separators, mergeRuns);
}

std::string_view TrimLeft(std::string_view text, std::string_view set)
{
    return text.substr(std::min(text.find_first_not_of(set), text.size()));
}

std::string_view TrimRight(std::string_view text, std::string_view set)
{
    // If all characters are in the set, the search gives npos, and adding 1 wraps it to 0, which
    // leaves an empty text.
    return text.substr(0, text.find_last_not_of(set) + 1);
}

// Replaces the characters that `fits` refuses by `replacement`, or removes them if `replacement` is 0. Returns true if
// `fits` refuses none.
template <class Text, class Fits> static bool ReplaceOthers(Text& text, char replacement, Fits fits)
{
    const auto isOther = [&](auto c) { return !fits(c); };
    // Has to be found out before the text changes, as afterwards nothing would be left to find.
    const bool allFit = std::ranges::none_of(text, isOther);
    if (replacement)
        std::ranges::replace_if(text, isOther, typename Text::value_type(replacement));
    else
        std::erase_if(text, isOther);
    return allFit;
}

bool KeepIdentifierChars(CFastString& text, char replacement)
{
    return ReplaceOthers(text, replacement, [](char c) {
        return (c >= '0' && c <= '9') || (LowerAscii(c) >= 'a' && LowerAscii(c) <= 'z') || c == '-' || c == '.' ||
               c == '_';
    });
}

bool ReplaceNonAscii(CFastString& text, char replacement)
{
    // Returns true if something was replaced, the opposite of KeepIdentifierChars.
    return !ReplaceOthers(text, replacement, [](char c) { return u8(c) < 128; });
}

bool FoldToAscii(CFastString& text, char replacement)
{
    if (!text.starts_with(kUtf8Mark)) return ReplaceNonAscii(text, replacement);
    // Decoding first makes one replacement for each UTF-16 unit, not for each byte. It also
    // removes the mark, so the text can change even when the result is false.
    CFastStringInt wide = FromUtf8(text);
    const bool replaced = !ReplaceOthers(wide, replacement, [](char16_t c) { return c < 128; });
    text = ToAscii(wide);
    return replaced;
}

bool EqualsNoCase(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, LowerAscii, LowerAscii);
}
