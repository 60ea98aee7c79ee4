/*
 * Prepares texts for places where some characters have a special meaning: a single line, a message
 * with style codes, or a page with markup.
 */
#include "core/text/typed.h"

#include <algorithm>

void MakeOneLine(CFastStringInt& text)
{
    // Of the characters below the blank, only tabs and line breaks are left after this. Each
    // becomes a blank, so "\r\n" gives two.
    text = FilterText(text);
    std::ranges::replace_if(
        text, [](char16_t c) { return c < u' '; }, u' ');
}

CFastStringInt CloseStyles(std::u16string_view text)
{
    CFastStringInt closed;
    size_t depth = 0;
    const auto take = [&](size_t size) {
        closed += text.substr(0, size);
        text.remove_prefix(std::min(size, text.size()));
    };
    while (!text.empty()) {
        const char16_t code = text[0] == u'$' && text.size() > 1 ? text[1] : u'\0';
        if (text == u"$") break; // half a code would take what follows
        // This "$>" has no "$<" within the text, and would end a group of the text around it.
        if (code == u'>' && depth == 0) {
            text.remove_prefix(2);
            continue;
        }
        depth += code == u'<';
        depth -= code == u'>';
        const bool hasTarget =
            std::u16string_view(u"lhpLHP").find(code) != std::u16string_view::npos && text.substr(2).starts_with(u'[');
        // A target in brackets must end on the same line. It is copied whole, so a "$<" within it
        // does not count as an opening.
        const size_t end = hasTarget ? text.find_first_of(u"]\n") : text.npos;
        const bool isWhole = end != text.npos && text[end] == u']';
        take(isWhole ? end + 1 : code ? 2 : 1);
        if (hasTarget && !isWhole) text.remove_prefix(1); // else it goes on to the next bracket
    }
    while (depth-- > 0) closed += u"$>";
    return closed;
}

void FitIntoPages(CFastStringInt& text)
{
    // Both lists have the same order, and each character is a single UTF-16 unit, so the text
    // keeps its length.
    constexpr std::u16string_view kMarks = u"\"'<>&", kAlike = u"\u201D\u2019\u2039\u203A\uFF06";
    for (char16_t& c : text)
        if (const size_t mark = kMarks.find(c); mark != kMarks.npos) c = kAlike[mark];
}
