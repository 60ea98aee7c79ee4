#pragma once

#include "core/text/text.h"

void XmlAppendEscaped(CFastString& xml, std::string_view text);

// Writes XML to the end of a text, element by element. The tags of elements that are not inline stand on lines of their
// own.
class XmlWriter {
public:
    enum ELineBreaks { Block, NoInnerBreaks };

    explicit XmlWriter(CFastString& xml) : m_Xml(xml) {}

    void WriteDeclaration(std::string_view version, std::string_view encoding, bool isStandalone);
    void OpenStartTag(std::string_view name); // attributes may follow
    void WriteAttribute(std::string_view name, std::string_view value);
    void CloseStartTag(ELineBreaks lineBreaks);
    void StartElement(std::string_view name, ELineBreaks lineBreaks);
    void WriteEscaped(std::string_view text) { XmlAppendEscaped(m_Xml, text); }
    void EndElement(ELineBreaks lineBreaks);

private:
    CFastString& m_Xml;
    std::vector<CFastString> m_Open;
};
