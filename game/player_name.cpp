/*
 * Brings names and other texts of players into the form and length that can be shared, and derives
 * logins from names. Lengths are counted in bytes of UTF-8, so UTF-16 text is converted before it
 * is measured or cut.
 */
#include "game/player_name.h"

#include "core/text/encode.h"
#include "net/master/account_rules.h"
#include "plug/font/text_state.h"

bool NormalizePlayerName(CFastStringInt& name)
{
    // Bytes, not characters: a name of 40 characters with three bytes each has 120 bytes and is
    // cut to 25 characters.
    constexpr size_t kLongest = 75; // the most bytes that a name may have in UTF-8
    CFastStringInt line = FilterText(name);
    const bool hadLineEnds = std::erase_if(line, [](char16_t c) { return c == '\r' || c == '\n'; }) != 0;
    const CFastString bytes = ToUtf8(line);
    if (!hadLineEnds && bytes.size() <= kLongest) return false;
    name = FromUtf8(bytes.substr(0, GetFittingUtf8Size(bytes, kLongest)));
    return true;
}

void LimitSharedText(CFastStringInt& text, size_t longest)
{
    const CFastString bytes = ToUtf8(text);
    if (bytes.size() > longest) text = FromUtf8(bytes.substr(0, GetFittingUtf8Size(bytes, longest)));
}

void LimitSharedText(CFastString& text, size_t longest) { text.resize(GetFittingUtf8Size(text, longest)); }

CFastString MakeLoginFromName(std::u16string_view name)
{
    CFastString login = UrlEncode(StripStyleCodes(name), true);
    // Only the percent signs of encoded characters go, and their digits stay: %C3%A9 becomes C3A9.
    // So letters outside ASCII can still contribute to the login.
    std::erase_if(login, [](char c) { return c == ' ' || c == '\t' || c == '%'; });
    KeepIdentifierChars(login, 0);
    return NormalizeLogin(login, true);
}
