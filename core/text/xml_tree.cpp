#include "core/text/xml_tree.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"

#include <algorithm>
#include <array>

// The parser calls itself for each level, so deeper documents could exhaust the stack.
constexpr int kMaxDepth = 500;
constexpr int kMaxAttributes = 500; // limited, because the parser compares each attribute with all before it

size_t XmlFindEnd(std::string_view text)
{
    int depth = 0;
    for (size_t at = 0; (at = text.find('<', at)) != text.npos; ++at) {
        const std::string_view tag = text.substr(at);
        if (tag.starts_with("<!--") || tag.starts_with("<![CDATA[")) {
            at = text.find(tag[2] == '-' ? "-->" : "]]>", at + 4);
            if (at == text.npos) break;
            at += 2;
        } else if (tag.starts_with("</")) {
            depth = std::max(depth - 1, 0);
            at = std::min(text.find('>', at), text.size());
        } else if (!tag.starts_with("<!") && !tag.starts_with("<?")) {
            int attributes = 0;
            for (; at < text.size() && text[at] != '>'; ++at) {
                if (text[at] == '=' && ++attributes > kMaxAttributes) return text.npos;
                if (text[at] == '"' || text[at] == '\'') at = std::min(text.find(text[at], at + 1), text.size() - 1);
            }
            if (text[at - 1] != '/' && ++depth > kMaxDepth) return text.npos;
        } else {
            // Refuses a declaration ("<!" or "<?") that contains another '<', and a "<?" whose quotation marks are not
            // in pairs, because the parser could take another '>' for the end of such a declaration.
            const std::string_view markup = tag.substr(0, tag.find('>'));
            if (markup.find('<', 1) != markup.npos) return text.npos;
            if (markup[1] == '?' && (std::ranges::count(markup, '"') | std::ranges::count(markup, '\'')) & 1)
                return text.npos;
            at += markup.size();
        }
        if (depth > 0) continue;
        const size_t next = std::min(text.find_first_not_of(kBlanks, at + 1), text.size());
        if (next == text.size() || text[next] != '<') return next;
    }
    return text.size();
}

bool CXmlTree::Fail(int error)
{
    SetError(error, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
    return false;
}

bool CXmlTree::LoadFromBuffer(CClassicBuffer& buffer)
{
    CFastString text(buffer.GetSize(), '\0');
    if (!buffer.ReadAll(text.data(), u32(text.size()))) return Fail(TIXML_ERROR_OPENING_FILE);
    const bool isLoaded = LoadFromMemory(text);
    if (const CFastStringInt* name = buffer.GetFileName()) SetValue(ToUtf8(*name));
    return isLoaded;
}

static bool IsCalledUtf8(std::string_view text)
{
    constexpr size_t kLongest = 200;
    return MatchWildcard(text.substr(0, std::min(text.find("?>"), kLongest)), "*<?xml*encoding*utf*8*", false);
}

// Turns a document that does not declare itself as UTF-8 into UTF-8. The document may be old, or contain old names,
// which FromUtf8OrLatin1 reads.
static CFastString ReadOldLetters(std::string_view text)
{
    const auto isAscii = [](char c) { return u8(c) < 128; };
    CFastString read;
    for (auto at = text.begin(); at != text.end();) {
        const auto letters = std::find_if_not(at, text.end(), isAscii);
        read.append(at, letters);
        at = std::find_if(letters, text.end(), isAscii);
        // If a run of letters outside ASCII contains valid UTF-8, the whole run is read as UTF-8. Its last letter may
        // still be invalid, because the text may have been cut within this letter.
        const CFastStringInt known = FromUtf8({ letters, at });
        read += ToUtf8(known.empty() ? FromUtf8OrLatin1({ letters, at }) : known);
    }
    return read;
}

// Returns whether the parser knows what a text that begins with "&" stands for, such as "&lt;", "&#233;" or "&#xE9;".
static bool IsReference(std::string_view text)
{
    for (const std::string_view name : { "&amp;", "&lt;", "&gt;", "&quot;", "&apos;" })
        if (text.starts_with(name)) return true;
    if (!text.starts_with("&#")) return false;
    const size_t digits = text.starts_with("&#x") ? 3 : 2;
    const size_t end = text.find_first_not_of(digits == 3 ? "0123456789abcdefABCDEF" : "0123456789", digits);
    return end != text.npos && end > digits && text[end] == ';';
}

// Writes "&amp;" for each other "&", as in "R&D" or in the address of a page. The parser would leave it out.
static CFastString EncodeAmpersands(std::string_view text)
{
    CFastString out;
    size_t done = 0;
    for (size_t at = 0; (at = text.find_first_of("&<", at)) != text.npos; ++at) {
        const std::string_view rest = text.substr(at);
        if (rest.starts_with("<!--") || rest.starts_with("<![CDATA["))
            at = std::min(text.find(rest[2] == '-' ? "-->" : "]]>", at + 4), text.size());
        else if (rest[0] == '&' && !IsReference(rest)) {
            out.append(text, done, at + 1 - done).append("amp;");
            done = at + 1;
        }
    }
    return out.append(text, done);
}

bool CXmlTree::LoadFromMemory(std::string_view text)
{
    Clear();
    if (text.empty()) return Fail(TIXML_ERROR_DOCUMENT_EMPTY);
    CFastString clean(text.substr(0, text.find('\0')));
    const size_t end = RemoveControlChars(clean) ? XmlFindEnd(clean) : clean.npos;
    if (end == clean.npos) return Fail(TIXML_ERROR_PARSING_UNKNOWN);
    clean.resize(end);
    size_t size = 0;
    for (size_t i = 0; i < clean.size(); ++i)
        if (clean[i] != '\r' || clean[i + 1] != '\n') clean[size++] = clean[i] == '\r' ? '\n' : clean[i];
    clean.resize(size);
    m_HasUtf8Mark = clean.starts_with(kUtf8Mark);
    if (!IsCalledUtf8(clean)) clean = ReadOldLetters(clean);
    clean = EncodeAmpersands(clean);
    clean.append(4, '\0'); // if the text ends within a character, the parser reads past the first 0
    SetCondenseWhiteSpace(false);
    Parse(clean.c_str(), nullptr, TIXML_ENCODING_UTF8); // characters that are given as numbers become UTF-8, too
    return !Error();
}

bool CXmlTree::SaveToBuffer(CClassicBuffer& buffer) const
{
    TiXmlPrinter printer;
    printer.SetIndent("\t");
    Accept(&printer);
    return (!m_HasUtf8Mark || buffer.WriteAll(kUtf8Mark.data(), u32(kUtf8Mark.size()))) &&
           buffer.WriteAll(printer.CStr(), u32(printer.Size()));
}

CFastString XmlReadElementText(const TiXmlElement* element)
{
    CFastString text;
    for (const TiXmlNode* child = element ? element->FirstChild() : nullptr; child; child = child->NextSibling())
        if (child->ToText()) text += child->Value();
    return text;
}

CFastStringInt XmlReadElementTextInt(const TiXmlElement* element) { return FromUtf8(XmlReadElementText(element)); }

bool XmlReadAttributeBool(const TiXmlElement* element, const char* name, bool defaultValue)
{
    const char* value = element ? element->Attribute(name) : nullptr;
    return value && *value ? XmlParseBool(value) : defaultValue;
}

// A text that is not valid UTF-8 is converted first. Half a character at its end would swallow the quotation mark or
// '<' behind it, and make the whole document unreadable.
void XmlAppendEncoded(CFastString& xml, const CFastString& text)
{
    TiXmlBase::EncodeString(FromHostText(text) ? text : ToUtf8(FromUtf8OrLatin1(text)), &xml);
}

bool XmlParseBool(std::string_view text)
{
    return std::ranges::any_of(std::array{ "1", "true", "yes", "t", "y" },
                               [text](const char* word) { return EqualsNoCase(text, word); });
}

bool XmlParseColor(std::string_view text, GmVec4* color)
{
    const auto digit = [text](size_t index) {
        u32 value = 0;
        ParseNatural(text.substr(index, 1), &value, 16);
        return float(value * 17) / 255;
    };
    u32 first;
    if (text.size() < 3 || !ParseNatural(text.substr(0, 1), &first, 16)) return false;
    *color = { digit(0), digit(1), digit(2), text.size() > 3 ? digit(3) : 1 };
    return true;
}
