/*
 * Brings logins and passwords into the form that accounts use, and checks logins, passwords and
 * e-mail addresses. NormalizeLogin, SanitizeLogin and PadPassword produce changed text, while the
 * checks leave their input as it is. Lengths are counted in bytes, not characters, and no state is
 * kept between calls.
 */
#include "net/master/account_rules.h"

#include <algorithm>

u32 GetLongestLogin(bool hasPassword)
{
    // A login from another service, which has no password here, may be this many bytes longer than LoginMaxLength.
    constexpr u32 kRoomForOthers = 21;
    return AccountFieldLimits.LoginMaxLength + (hasPassword ? 0 : kRoomForOthers);
}

CFastString NormalizeLogin(std::string_view login, bool hasPassword)
{
    CFastString normal(Trim(login));
    if (hasPassword) {
        // Cuts at the first zero byte: "ab", a zero and "cd" become "ab". Without one, find
        // returns npos and the min keeps the full size.
        normal.resize(std::min(normal.find('\0'), normal.size()));
        KeepIdentifierChars(normal, '_');
    }
    // Changes only A to Z, as 0x41 | 0x20 is 0x61, so the bytes of longer UTF-8 characters stay
    // intact.
    for (char& c : normal)
        if (c >= 'A' && c <= 'Z') c |= 0x20;
    // With a limit of 5, "abcd" followed by the bytes C3 A9 would be cut between the two. The
    // first dropped byte, A9, continues a character, so size goes back to 4, where C3 begins one.
    size_t size = std::min<size_t>(normal.size(), GetLongestLogin(hasPassword));
    // Shortens the login further if its last character would be cut in two.
    while (size != 0 && size < normal.size() && (normal[size] & 0xC0) == 0x80) --size;
    normal.resize(size);
    return CFastString(TrimRight(normal)); // the cut to the longest length may have left a blank at the end
}

void SanitizeLogin(CFastString& login)
{
    static constexpr std::string_view kMarks = "\"'<>&$";
    // Each byte is replaced by one '_', so the length stays the same. The cast to u8 keeps bytes
    // from 128 up from counting as negative and thus as control characters.
    std::ranges::replace_if(
        login, [](char c) { return u8(c) < 32 || c == 127 || kMarks.find(c) != kMarks.npos; }, '_');
}

static bool IsWithin(size_t length, u32 min, u32 max) { return length >= min && length <= max; }

bool IsLoginLengthValid(std::string_view login)
{
    return IsWithin(login.size(), AccountFieldLimits.LoginMinLength, AccountFieldLimits.LoginMaxLength);
}

bool IsPasswordLengthValid(std::string_view password)
{
    return IsWithin(password.size(), AccountFieldLimits.PasswordMinLength, AccountFieldLimits.PasswordMaxLength);
}

bool IsLoginCharsValid(const CFastString& login)
{
    // A copy, because KeepIdentifierChars may change its text; only its return value matters here.
    CFastString kept = login;
    return KeepIdentifierChars(kept, 0);
}

void PadPassword(CFastString& password)
{
    ReplaceNonAscii(password, '_');
    // The max means that a long password is never shortened. If the minimum were 6, "abc" would
    // become "abc___".
    password.resize(std::max<size_t>(password.size(), AccountFieldLimits.PasswordMinLength), '_');
}

bool IsAsciiText(std::string_view text)
{
    return std::ranges::all_of(text, [](char c) { return u8(c) < 128; });
}

static bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Empty text passes, so callers must rule it out themselves.
static bool ConsistsOf(std::string_view text, std::string_view marks)
{
    return std::ranges::all_of(
        text, [marks](char c) { return IsLetter(c) || (c >= '0' && c <= '9') || marks.find(c) != marks.npos; });
}

bool IsValidEmailAddress(std::string_view address)
{
    constexpr const char* kLongEnds[] = { "aero", "asia", "biz", "cat",  "com", "coop",  "edu",
                                          "gov",  "info", "int", "jobs", "mil", "mobi",  "museum",
                                          "name", "net",  "org", "pro",  "tel", "travel" };
    // The last '@' splits the address. An earlier one falls into the name, where ConsistsOf
    // refuses it.
    const size_t at = address.rfind('@');
    if (at == 0 || at == address.npos || !ConsistsOf(address.substr(0, at), "%+-._")) return false;
    const std::string_view domain = address.substr(at + 1);
    const size_t dot = domain.rfind('.');
    if (dot == 0 || dot == domain.npos || !ConsistsOf(domain.substr(0, dot), "-.")) return false;
    const std::string_view end = domain.substr(dot + 1);
    // Two letters pass without a list, so "de" is accepted and "d1" is not. An empty end, after a
    // final dot, matches nothing below and fails.
    if (end.size() == 2) return std::ranges::all_of(end, IsLetter);
    return std::ranges::any_of(kLongEnds, [end](const char* known) { return EqualsNoCase(end, known); });
}
