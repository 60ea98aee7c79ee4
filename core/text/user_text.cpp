#include "core/text/user_text.h"

#include <algorithm>
#include <vector>

void MakeOneLine(CFastStringInt& text)
{
    text = FilterText(text);
    std::ranges::replace_if(
        text, [](char16_t c) { return c < u' '; }, u' ');
}

namespace {

// Reads the codes for styles as fonts do. Adds a "$>" at the end for each "$<" that has none.
struct SBalancedStyleBrackets {
    explicit SBalancedStyleBrackets(std::u16string_view text);

    CFastStringInt Text;
    // Whether a link is open at the end of Text, and whether a "[" there would begin a link's target.
    bool IsLink = false, TakesTarget = false;
};

SBalancedStyleBrackets::SBalancedStyleBrackets(std::u16string_view text)
{
    std::vector<bool> kept;                 // for each open "$<", whether a link was open there
    while (!text.empty() && text != u"$") { // a "$" at the end would take the next character as its code
        const char16_t code = text[0] == u'$' ? text[1] : u'\0';
        const bool isOutside = code == u'>' && kept.empty();
        // Leaves out a "$>" without its "$<", and a "[" that could turn the text up to the next "]" into a link's
        // target.
        if (isOutside || (TakesTarget && text[0] == u'[')) {
            text.remove_prefix(isOutside ? 2 : 1);
            continue;
        }
        const bool isLink = std::u16string_view(u"lhpLHP").find(code) != std::u16string_view::npos;
        const size_t end = isLink && text.substr(2).starts_with(u'[') ? text.find_first_of(u"]\n") : text.npos;
        const bool hasTarget = end != text.npos && text[end] == u']';
        TakesTarget = isLink && !hasTarget;
        if (isLink) IsLink = hasTarget || !IsLink;
        if (code == u'<') kept.push_back(IsLink);
        if (code == u'>') {
            IsLink = kept.back();
            kept.pop_back();
        }
        const size_t size = hasTarget ? end + 1 : code ? 2 : 1;
        Text += text.substr(0, size);
        text.remove_prefix(size);
    }
    if (kept.empty()) return;
    IsLink = kept.front();
    TakesTarget = false;
    for (size_t i = 0; i < kept.size(); ++i) Text += u"$>";
}

} // namespace

CFastStringInt BalanceStyleBrackets(std::u16string_view text) { return SBalancedStyleBrackets(text).Text; }

CFastStringInt CloseLinks(std::u16string_view text)
{
    SBalancedStyleBrackets closed(text);
    if (closed.IsLink) closed.Text += u"$l";
    // "$s" twice changes nothing, but ends an unfinished code before it.
    if (closed.IsLink || closed.TakesTarget) closed.Text += u"$s$s";
    return std::move(closed.Text);
}

void MakeSafeForPages(CFastStringInt& text, bool hasLines)
{
    constexpr std::u16string_view kMarks = u"\"'<>&\\{}\r\n",
                                  kAlike = u"\u201D\u2019\u2039\u203A\uFF06\uFF3C\uFF5B\uFF5D  ";
    const std::u16string_view marks = kMarks.substr(0, kMarks.size() - (hasLines ? 2 : 0));
    for (char16_t& c : text)
        if (const size_t mark = marks.find(c); mark != marks.npos) c = kAlike[mark];
    if (text.find(u'$') != text.npos) text = CloseLinks(text);
}

CFastStringInt MakePathSafeForPages(CFastStringInt path)
{
    MakeSafeForPages(path);
    // Restores each backslash that MakeSafeForPages has replaced, if a different character follows it. At the end of
    // the path, a backslash would escape the quotation mark that a page puts behind the path.
    for (size_t i = 1; i < path.size(); ++i)
        if (path[i - 1] == u'\uFF3C' && path[i] != u'\uFF3C') path[i - 1] = u'\\';
    return path;
}
