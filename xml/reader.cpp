/*
 * Reads XML in one pass over a text in memory, without building a tree. Next goes to the following
 * tag, returns true for a start tag, and keeps the number of open elements in m_Depth. Attribute
 * values are stored as written and decoded when GetAttribute asks for them. Errors leave as
 * exceptions from Fail, which works out the line and column from m_At, so m_At must be a valid
 * position before each failure.
 */
#include "xml/reader.h"

#include <algorithm>
#include <charconv>

static constexpr size_t kMaxAttributes = 500;

// Appends a text with its entities decoded. Unknown entities stay as they are; each kind of line end becomes a line
// feed.
static void AppendDecoded(CFastString& out, std::string_view text)
{
    constexpr struct {
        std::string_view Name;
        char Character;
    } kEntities[] = { { "&lt;", '<' }, { "&gt;", '>' }, { "&amp;", '&' }, { "&apos;", '\'' }, { "&quot;", '"' } };
    // Copies plain stretches whole and stops at '&' and '\r' only. Decoded characters are not
    // scanned again, so "&amp;lt;" gives "&lt;" and not "<".
    for (size_t mark; (mark = text.find_first_of("&\r")) != text.npos;) {
        out.append(text, 0, mark);
        text.remove_prefix(mark);
        const auto* const entity =
            std::ranges::find_if(kEntities, [text](const auto& each) { return text.starts_with(each.Name); });
        if (text[0] == '\r') {
            out += '\n';
            text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
        } else if (entity != std::end(kEntities)) {
            out += entity->Character;
            text.remove_prefix(entity->Name.size());
        } else {
            out += '&';
            text.remove_prefix(1);
        }
    }
    out += text;
}

void XmlReader::Fail(XML::ParseException::ECode code) const
{
    const std::string_view read = m_Input.substr(0, m_At);
    const size_t lineStart = read.rfind('\n') + 1; // 0 on the first line, where there is no '\n' to be found
    throw XML::ParseException{ code, u32(std::ranges::count(read, '\n') + 1), u32(m_At - lineStart + 1), m_At };
}

size_t XmlReader::FindOrFail(std::string_view what, size_t from) const
{
    const size_t found = m_Input.find(what, from);
    if (found == m_Input.npos) Fail(XML::ParseException::PrematureEof);
    return found;
}

char XmlReader::PeekPastBlanks()
{
    const size_t at = m_Input.find_first_not_of(kBlanks, m_At);
    if (at == m_Input.npos) Fail(XML::ParseException::PrematureEof);
    m_At = at;
    return m_Input[at];
}

CFastString XmlReader::GetAttribute(std::string_view name, std::string_view defaultValue) const
{
    const auto attribute = std::ranges::find(m_Attributes, name, &SAttribute::Name);
    // The default is returned as it is, without decoding.
    if (attribute == m_Attributes.end()) return CFastString(defaultValue);
    CFastString value;
    AppendDecoded(value, attribute->Value);
    return value;
}

// Reads to the end of the current element but keeps only the text directly in it: after the start
// tag of "<a>x<b>y</b>z</a>", the result is "xz". With no element open, it reads nothing.
CFastString XmlReader::ReadText()
{
    CFastString text;
    const int outside = std::max(m_Depth - 1, 0);
    while (m_Depth > outside) Next(m_Depth == outside + 1 ? &text : nullptr);
    return text;
}

void XmlReader::SkipTo(int depth)
{
    while (m_Depth > depth) ReadElement();
}

bool XmlReader::Next(CFastString* text)
{
    // A tag such as "<b/>" is both start and end. The call before reported its start, and this one
    // reports its end without moving on.
    if (std::exchange(m_IsSingleTag, false)) {
        --m_Depth;
        return false;
    }
    for (;;) {
        const size_t tag = std::min(m_Input.find('<', m_At), m_Input.size());
        if (text) AppendDecoded(*text, m_Input.substr(m_At, tag - m_At));
        m_At = tag;
        if (m_At == m_Input.size()) {
            // The input may end only outside all elements. There, false means the end of the
            // input, and not an end tag.
            if (m_Depth > 0) Fail(XML::ParseException::PrematureEof);
            return false;
        }
        // Also makes sure that SkipMarkup can look at the character after '<'.
        if (m_At + 1 == m_Input.size()) Fail(XML::ParseException::PrematureEof);
        if (m_Input[m_At + 1] == '/') {
            m_At = FindOrFail(">", m_At) + 1;
            // `m_Depth` may be 0: if `m_Input` is a part of a longer text, this tag may end an element whose start is
            // in an earlier part.
            m_Depth -= m_Depth > 0;
            return false;
        }
        if (!SkipMarkup(text)) {
            ReadStartTag();
            return true;
        }
    }
}

// Skips comments and other markup, and adds the text of CDATA sections to `text`. Returns false for an element.
bool XmlReader::SkipMarkup(CFastString* text)
{
    constexpr struct {
        std::string_view Begin, End;
    } kMarkup[] = { { "<?", "?>" }, { "<!--", "-->" }, { "<![CDATA[", "]]>" }, { "<!DOCTYPE", ">" } };
    const std::string_view rest = m_Input.substr(m_At);
    if (rest[1] != '?' && rest[1] != '!') return false;
    for (const auto& [begin, end] : kMarkup) {
        // Input that breaks off within a mark, such as "<!-", counts as cut short and not as
        // malformed.
        if (begin.starts_with(rest)) Fail(XML::ParseException::PrematureEof);
        if (!rest.starts_with(begin)) continue;
        const size_t content = m_At + begin.size();
        size_t close = FindOrFail(end, content);
        // A '[' before the first '>' opens a list of declarations that contain '>' themselves, so
        // the end is "]>". The added 1 puts `close` on the '>', where the step past `end` expects
        // it.
        if (begin == "<!DOCTYPE" && m_Input.substr(content, close - content).find('[') != m_Input.npos)
            close = FindOrFail("]>", content) + 1;
        if (text && begin == "<![CDATA[") text->append(m_Input, content, close - content);
        m_At = close + end.size();
        return true;
    }
    Fail(XML::ParseException::NotWellFormed);
}

void XmlReader::ReadStartTag()
{
    const size_t name = m_At + 1;
    m_At = m_Input.find_first_of(" \t\r\n/>", name);
    if (m_At == name) Fail(XML::ParseException::NotWellFormed);
    if (m_At == m_Input.npos) {
        // Fail needs a real position, and m_At is npos here.
        m_At = name;
        Fail(XML::ParseException::PrematureEof);
    }
    m_Name = m_Input.substr(name, m_At - name);
    m_Attributes.clear();
    char mark;
    while ((mark = PeekPastBlanks()) != '>' && mark != '/') ReadAttribute();
    m_IsSingleTag = mark == '/';
    m_At += m_IsSingleTag;
    if (m_At == m_Input.size()) Fail(XML::ParseException::PrematureEof);
    if (m_Input[m_At++] != '>') Fail(XML::ParseException::NotWellFormed);
    // Single tags count as open too, until the next call of Next.
    ++m_Depth;
}

void XmlReader::ReadAttribute()
{
    const size_t name = m_At, end = m_Input.find_first_of("=<>\"'", name);
    if (end == m_Input.npos) Fail(XML::ParseException::PrematureEof);
    // Another mark before '=' means an attribute without a value. The 501st attribute is refused
    // as well.
    if (m_Input[end] != '=' || m_Attributes.size() == kMaxAttributes) Fail(XML::ParseException::NotWellFormed);
    m_At = end + 1;
    const char quote = PeekPastBlanks();
    if (quote != '"' && quote != '\'') Fail(XML::ParseException::NotWellFormed);
    // Only the same kind of quote ends the value, so "it's" may stand in double quotes.
    const size_t value = m_At + 1, close = FindOrFail({ &quote, 1 }, value);
    m_Attributes.push_back({ TrimRight(m_Input.substr(name, end - name)), m_Input.substr(value, close - value) });
    m_At = close + 1;
}

// Characters after the number are ignored: "12 px" gives 12. If there is no number or it does not
// fit, `number` keeps its value.
bool XmlTextToNumber(std::string_view text, s64* number)
{
    text = TrimLeft(text);
    return std::from_chars(text.data(), text.data() + text.size(), *number).ec == std::errc();
}
