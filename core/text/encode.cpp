/*
 * Converts bytes to and from hexadecimal, Base64 and Base63 texts, and encodes and decodes URLs.
 * The parsers clear their output first and then append to it, so after a failure it may hold the
 * part that was read before. Both URL decoders share DecodePercents, and both encoders share
 * AppendPercent.
 */
#include "core/text/encode.h"

#include <algorithm>

namespace {

constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view kBase63 = "_0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";

constexpr bool IsAlphanumeric(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

// Returns 16 if `c` is no hexadecimal digit.
constexpr u32 HexDigit(char c)
{
    // Setting bit 32 turns 'A' to 'F' into 'a' to 'f', so one range test serves both cases.
    return c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : 16;
}

// A character outside the alphabet counts as 0; Base64Decode relies on this for '='.
u32 DigitOf(std::string_view alphabet, char c)
{
    const size_t digit = alphabet.find(c);
    return digit == alphabet.npos ? 0 : u32(digit);
}

void AppendPercent(CFastString& out, char c)
{
    constexpr std::string_view kDigits = "0123456789abcdef";
    // Without the conversion to u8, a byte above 127 could become a negative index where char is
    // signed.
    out += { '%', kDigits[u8(c) >> 4], kDigits[u8(c) & 15] };
}

CFastString DecodePercents(std::string_view text)
{
    CFastString out;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') {
            out += text[i] == '+' ? ' ' : text[i];
            continue;
        }
        // Drops a '%' without two hexadecimal digits behind it, and the characters that were read in search of them.
        const u32 high = ++i < text.size() ? HexDigit(text[i]) : 16;
        // The second character is only consumed if the first was a digit: "a%zb" loses "%z" and
        // "a%4zb" loses "%4z", so both give "ab".
        const u32 low = high < 16 && ++i < text.size() ? HexDigit(text[i]) : 16;
        if (low < 16) out += char(high << 4 | low);
    }
    return out;
}

} // namespace

size_t GetFittingUtf8Size(std::string_view text, size_t maxSize)
{
    // Past this line text[maxSize] exists. The loop then steps back while that byte continues a
    // character: for the bytes C3 A9 and a limit of 1, it returns 0.
    if (text.size() <= maxSize) return text.size();
    while (maxSize > 0 && (u8(text[maxSize]) & 0xC0) == 0x80) --maxSize;
    return maxSize;
}

CFastString BytesToHex(std::string_view bytes, bool prefix0x)
{
    CFastString out(prefix0x ? "0x" : "");
    for (char byte : bytes) out += { "0123456789ABCDEF"[u8(byte) >> 4], "0123456789ABCDEF"[u8(byte) & 15] };
    return out;
}

bool ParseHexBytes(std::string_view text, CFastString* bytes)
{
    bytes->clear();
    // The prefix has two characters, so the test holds with or without it, and the loop can take
    // pairs.
    if (text.size() % 2 != 0) return false;
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    for (; !text.empty(); text.remove_prefix(2)) {
        const u32 high = HexDigit(text[0]), low = HexDigit(text[1]);
        if (high > 15 || low > 15) return false;
        *bytes += char(high << 4 | low);
    }
    return true;
}

CFastString Base64Encode(std::string_view bytes)
{
    CFastString out;
    for (size_t at = 0; at < bytes.size(); at += 3) {
        u32 word = 0;
        // Bytes missing in the last group count as 0.
        for (size_t i = 0; i < 3; ++i) word = word << 8 | (at + i < bytes.size() ? u8(bytes[at + i]) : 0);
        for (int shift = 18; shift >= 0; shift -= 6) out += kBase64[word >> shift & 63];
    }
    // The outer remainder turns 3 into 0 when the length is a multiple of 3. "Ma" has two bytes,
    // so one character is replaced by '='.
    const size_t padding = (3 - bytes.size() % 3) % 3;
    return out.replace(out.size() - padding, padding, padding, '=');
}

bool Base64Decode(std::string_view text, CFastString* bytes)
{
    bytes->clear();
    if (text.size() % 4 != 0) return false;
    for (size_t at = 0; at < text.size(); at += 4) {
        u32 word = 0;
        for (size_t i = 0; i < 4; ++i) word = word << 6 | DigitOf(kBase64, text[at + i]);
        *bytes += { char(word >> 16), char(word >> 8), char(word) };
    }
    // Each '=' at the end stands for one byte that was only filled in. A text that ends so has
    // given at least three bytes, so there is something to remove.
    if (text.ends_with('=')) bytes->pop_back();
    if (text.ends_with("==")) bytes->pop_back();
    return true;
}

// Divides the number by 63 again and again; each remainder is the next digit. "Ma" is 0x614D =
// 24909, which gives the remainders 24, 17 and 6, written "ng5".
CFastString EncodeBase63(std::string_view bytes)
{
    CFastString number(bytes), out;
    for (;;) {
        while (number.ends_with('\0')) number.pop_back();
        if (number.empty()) return out;
        u32 rest = 0;
        for (size_t i = number.size(); i-- != 0;) {
            // The rest is below 63, so the quotient fits into one byte.
            const u32 word = rest << 8 | u8(number[i]);
            number[i] = char(word / 63);
            rest = word % 63;
        }
        out += kBase63[rest];
    }
}

bool DecodeBase63(std::string_view text, size_t maxSize, CFastString* bytes)
{
    bytes->clear();
    // Goes from the highest digit to the lowest, multiplying the number so far by 63 and adding
    // the digit.
    for (size_t at = text.size(); at-- != 0;) {
        u32 carry = DigitOf(kBase63, text[at]);
        for (char& byte : *bytes) {
            carry += u8(byte) * 63u;
            byte = char(carry);
            carry >>= 8;
        }
        // The carry is at most 62 here, so one new byte can take it; zeros at the high end add
        // none.
        if (carry == 0) continue;
        if (bytes->size() == maxSize) return false;
        *bytes += char(carry);
    }
    return true;
}

CFastString UrlEncode(std::u16string_view text, bool keepPrintable)
{
    CFastString out;
    // The text ends at its first character 0, if it has one.
    for (char c : ToUtf8(text.substr(0, text.find(u'\0')))) {
        // This test comes before the one for blanks, so with `keepPrintable` a blank stays a blank
        // instead of becoming '+'.
        if (IsAlphanumeric(c) || c == '-' || c == '.' || c == '_' || (keepPrintable && u8(c) <= '~'))
            out += c;
        else if (c == ' ')
            out += '+';
        else
            AppendPercent(out, c);
    }
    return out;
}

CFastStringInt UrlDecode(std::string_view text) { return FromUtf8(DecodePercents(text)); }

void UrlEncodeInPlace(CFastString& url)
{
    CFastString out;
    // Leaves out a UTF-8 mark at the start.
    for (char c : std::string_view(url).substr(url.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0)) {
        if (IsAlphanumeric(c) || (c != 0 && std::string_view("#%&+,-./:=?@_").find(c) != std::string_view::npos))
            out += c;
        else
            AppendPercent(out, c);
    }
    url = std::move(out);
}

void UrlDecodeInPlace(CFastString& url)
{
    url = DecodePercents(url);
    std::erase(url, '\0'); // otherwise, RemoveControlChars would cut the URL at its first character 0
    RemoveControlChars(url);
}
