/*
 * Load swaps the text of each list element for a mark and an index, and parses what remains. `<p>0
 * 1 2</p>` becomes `<p>@0</p>`, with "0 1 2" at index 0 of m_Lists. GetNumbers follows the mark
 * back to that view.
 */
#include "importer/collada_document.h"

#include "core/format.h"
#include "core/log.h"

#include <algorithm>
#include <array>

// Stands for a list that was left out of the elements, before its place among these.
constexpr char kListMark = '@';

static bool IsListTag(std::string_view tag)
{
    // Whole names are compared, so the closing "/p" does not match.
    constexpr std::array kNames{ "float_array", "p", "vcount" };
    return tag.back() != '/' && std::ranges::count(kNames, tag.substr(0, tag.find_first_of(" \t\r\n")));
}

bool CColladaDocument::Load(std::string_view text, CFastString* error)
{
    CFastString elements;
    size_t copied = 0, next;
    for (size_t at = text.find('<'); at != text.npos; at = next) {
        const size_t end = text.find('>', at);
        next = text.find('<', end);
        // Also ends the loop when '>' is missing, as a search from npos finds nothing.
        if (next == text.npos) break;
        // The length check comes first because IsListTag reads the last character of the tag.
        if (end < at + 2 || next == end + 1 || !IsListTag(text.substr(at + 1, end - at - 1))) continue;
        elements += text.substr(copied, end + 1 - copied);
        elements += kListMark + std::to_string(m_Lists.size());
        m_Lists.push_back(text.substr(end + 1, next - end - 1));
        copied = next;
    }
    elements += text.substr(copied);
    if (m_Elements.LoadFromMemory(elements)) return true;

    // Only the whole text has the error in its true place.
    CXmlDocument whole;
    whole.LoadFromMemory(text);
    *error = whole.ErrorDesc();
    if (whole.ErrorRow()) Log(Format("%s (line %d, column %d)", whole.ErrorDesc(), whole.ErrorRow(), whole.ErrorCol()));
    return false;
}

std::string_view CColladaDocument::GetNumbers(const TiXmlElement* element) const
{
    const char* const text = element ? element->GetText() : nullptr;
    if (!text) return {};
    std::string_view place = text;
    size_t index = 0;
    // Text without a mark was never taken out, so the element still holds it.
    if (*text != kListMark) return place;
    place.remove_prefix(1);
    return TakeNumber(&place, &index) && index < m_Lists.size() ? m_Lists[index] : std::string_view();
}
