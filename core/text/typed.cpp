#include "core/text/typed.h"

#include <algorithm>

void MakeOneLine(CFastStringInt& text)
{
    text = FilterText(text);
    std::ranges::replace_if(
        text, [](char16_t c) { return c < u' '; }, u' ');
}

void FitIntoPages(CFastStringInt& text)
{
    constexpr std::u16string_view kMarks = u"\"'<>&", kAlike = u"\u201D\u2019\u2039\u203A\uFF06";
    for (char16_t& c : text)
        if (const size_t mark = kMarks.find(c); mark != kMarks.npos) c = kAlike[mark];
}
