#include "net/remote/rpc_text.h"

#include <algorithm>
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
