#include "net/remote/message_check.h"

#include <algorithm>

static constexpr int kMaxDepth = 500, kMaxAttributes = 500, kMaxMembers = 5000;

// Returns where a start tag ends, or npos if it has too many attributes.
static size_t FindTagEnd(std::string_view xml, size_t at)
{
    int attributes = 0;
    for (; at < xml.size() && xml[at] != '>'; ++at) {
        if (xml[at] == '=' && ++attributes > kMaxAttributes) return xml.npos;
        if (xml[at] == '"' || xml[at] == '\'') at = std::min(xml.find(xml[at], at + 1), xml.size() - 1);
    }
    return at;
}

bool IsSafeMessage(std::string_view xml)
{
    constexpr struct {
        std::string_view Begin, End;
    } kSkipped[] = { { "<!--", "-->" }, { "<![CDATA[", "]]>" }, { "<?", "?>" }, { "</", ">" } };

    if (xml.find('\0') != xml.npos) return false; // refuses 16-bit text, which the checks below would not understand
    int depth = 0, members[kMaxDepth + 1] = {}; // how many <member> elements the open element of each level has so far
    for (size_t at = 0; (at = xml.find('<', at)) != xml.npos;) {
        const std::string_view tag = xml.substr(at);
        const auto* const skipped =
            std::ranges::find_if(kSkipped, [&](auto& each) { return tag.starts_with(each.Begin); });
        if (skipped != std::end(kSkipped)) {
            if (skipped->Begin == "</" && --depth < 0) return false;
            at = xml.find(skipped->End, at + skipped->Begin.size());
            if (at == xml.npos) return true; // the end of this part is missing, so the parser stops here, too
            continue;
        }
        if (tag.starts_with("<!")) return false; // refuses a document type, which may bring entities
        if (tag.starts_with("<i8") || tag.starts_with("<ex:i8")) return false;
        if (tag.starts_with("<member") && ++members[depth] > kMaxMembers) return false;
        at = FindTagEnd(xml, at);
        if (at == xml.npos) return false;
        if (xml[at - 1] == '/') continue;
        if (++depth > kMaxDepth) return false;
        members[depth] = 0;
    }
    return true;
}
