#include "net/remote/rpc_text.h"

#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

CFastString ToRpcText(std::string_view utf8)
{
    constexpr char16_t kLast = 0xFFFD;
    const auto isFirstHalf = [](char16_t c) { return 0xD800 <= c && c < 0xDC00; };
    const auto isSecondHalf = [](char16_t c) { return 0xDC00 <= c && c < 0xE000; };
    CFastStringInt text = FromUtf8(utf8);
    std::erase_if(text, isSecondHalf);
    std::ranges::replace_if(
        text, [&](char16_t c) { return isFirstHalf(c) || c > kLast; }, kLast);
    return ToUtf8(text);
}

// Returns whether a reference such as "&#x1F3C1;" or "&#127937;" stands for a character above U+FFFD.
static bool IsNumberOfUnsupportedCharacter(std::string_view reference)
{
    const bool isHexadecimal = reference.starts_with("&#x");
    const std::string_view digits = reference.substr(isHexadecimal ? 3 : 2);
    u32 number = 0;
    const auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), number, isHexadecimal ? 16 : 10);
    return error == std::errc() && end != digits.data() + digits.size() && *end == ';' && number > 0xFFFD;
}

CFastString ReplaceUnsupportedCharacters(const CFastString& xml)
{
    const bool hasHighBytes = std::ranges::any_of(xml, [](char c) { return u8(c) >= 0xEF; });
    // If the message is no UTF-8, the library reads which encoding it declares.
    const bool isUtf8 = hasHighBytes && FromHostText(xml);
    CFastString message = isUtf8 ? ToRpcText(xml) : xml;
    for (size_t at = 0; (at = message.find("&#", at)) != message.npos; ++at)
        if (const std::string_view reference = std::string_view(message).substr(at, 12);
            // the reference is replaced by one of the same length, so that no text has to move
            IsNumberOfUnsupportedCharacter(reference))
            message.replace(at, reference.find(';'), "&#x" + CFastString(reference.find(';') - 7, '0') + "FFFD");
    return message;
}

CFastString ReadRpcText(xmlrpc_env* fault, const xmlrpc_value* value)
{
    size_t length = 0;
    const char* text = nullptr;
    xmlrpc_read_string_lp(fault, value, &length, &text);
    if (fault->fault_occurred) return {};
    const std::unique_ptr<const char, decltype([](const char* bytes) { std::free(const_cast<char*>(bytes)); })> held(
        text);
    return { text, length };
}
