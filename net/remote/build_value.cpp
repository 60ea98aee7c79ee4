/*
 * Turns each character beyond 16 bits into one U+FFFD: the second surrogate is erased, then the
 * first is replaced, as are U+FFFE and U+FFFF.
 */
#include "net/remote/build_value.h"

#include <algorithm>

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
