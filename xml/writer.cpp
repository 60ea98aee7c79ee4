/*
 * Appends XML to a string of the caller. The names of open elements form a stack, which supplies
 * the names for end tags and the depth for tabs. Attributes belong between OpenStartTag and
 * CloseStartTag; the order of calls is not checked.
 */
#include "xml/writer.h"

void XmlAppendEscaped(CFastString& xml, std::string_view text)
{
    constexpr std::string_view kMarks = "&<>\"'";
    constexpr const char* kNames[] = { "&amp;", "&lt;", "&gt;", "&quot;", "&apos;" };
    // The position of a mark in `kMarks` selects its entity, so both lists must keep the same
    // order. For "a<b" the loop appends "a" and "&lt;", and leaves "b" for the line after it.
    for (size_t mark; (mark = text.find_first_of(kMarks)) != text.npos; text.remove_prefix(mark + 1))
        xml.append(text, 0, mark).append(kNames[kMarks.find(text[mark])]);
    xml += text;
}

void XmlWriter::WriteDeclaration(std::string_view version, std::string_view encoding, bool isStandalone)
{
    m_Xml.append("<?xml version=\"").append(version).append("\" encoding=\"").append(encoding);
    m_Xml.append("\" standalone=\"").append(isStandalone ? "yes" : "no").append("\"?>\n");
}

void XmlWriter::OpenStartTag(std::string_view name)
{
    m_Xml.append(m_Open.size(), '\t').append("<").append(name);
    m_Open.emplace_back(name);
}

void XmlWriter::WriteAttribute(std::string_view name, std::string_view value)
{
    m_Xml.append(" ").append(name).append("=\"");
    WriteEscaped(value);
    m_Xml += '"';
}

void XmlWriter::CloseStartTag(ELineBreaks lineBreaks) { m_Xml += lineBreaks == NoInnerBreaks ? ">" : ">\n"; }

void XmlWriter::StartElement(std::string_view name, ELineBreaks lineBreaks)
{
    OpenStartTag(name);
    CloseStartTag(lineBreaks);
}

void XmlWriter::EndElement(ELineBreaks lineBreaks)
{
    // Without an open element, the call writes nothing.
    if (m_Open.empty()) return;
    const CFastString name = std::move(m_Open.back());
    // Removed before the tabs are counted, so that the end tag lines up with its start tag.
    m_Open.pop_back();
    if (lineBreaks == Block) m_Xml.append(m_Open.size(), '\t');
    m_Xml.append("</").append(name).append(">\n");
}
