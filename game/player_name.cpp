#include "game/player_name.h"

#include "core/text/encode.h"
#include "net/master/account_rules.h"
#include "plug/font/text_state.h"

bool NormalizePlayerName(CFastStringInt& name)
{
    constexpr size_t kLongest = 75; // bytes of UTF-8
    CFastStringInt line = FilterText(name);
    const bool hadLineEnds = std::erase_if(line, [](char16_t c) { return c == '\r' || c == '\n'; }) != 0;
    CFastString bytes = ToUtf8(line);
    const bool isLong = bytes.size() > kLongest;
    if (!hadLineEnds && !isLong) return false;
    if (isLong) {
        size_t end = kLongest;
        while (end > 0 && (bytes[end] & 0xC0) == 0x80) --end; // no half letter
        bytes.resize(end);
    }
    name = FromUtf8(bytes);
    return true;
}

CFastString MakeLoginFromName(std::u16string_view name)
{
    CFastString login = UrlEncode(StripStyleCodes(name), true);
    std::erase_if(login, [](char c) { return c == ' ' || c == '\t' || c == '%'; });
    KeepIdentifierChars(login, 0);
    return NormalizeLogin(login, true);
}
