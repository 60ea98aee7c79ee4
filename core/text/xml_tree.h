#pragma once

#include "core/gm/gm.h"
#include "core/stream.h"

#include <tinyxml.h>

// An XML document that can be read from and written to engine streams. Element texts keep the blanks around and between
// their words, and line ends are line feeds.
class CXmlTree : public TiXmlDocument {
public:
    bool LoadFromBuffer(CClassicBuffer& buffer);
    bool LoadFromMemory(std::string_view text);
    bool SaveToBuffer(CClassicBuffer& buffer) const;

private:
    bool Fail(int error);

    bool m_HasUtf8Mark = false; // the loaded file began with kUtf8Mark, so saving writes it again
};

// Returns where a document ends, because other bytes may follow it. Returns npos if the document is not safe to parse:
// it has too many levels or attributes, or a declaration whose end is unclear.
size_t XmlFindEnd(std::string_view text);

CFastString XmlReadElementText(const TiXmlElement* element); // the element's own text, without that of inner elements
CFastStringInt XmlReadElementTextInt(const TiXmlElement* element);
bool XmlReadAttributeBool(const TiXmlElement* element, const char* name, bool defaultValue);
bool XmlParseBool(std::string_view text);
bool XmlParseColor(std::string_view text, GmVec4* color); // "F80" or, with alpha, "F80A"

// The Append functions add text to XML that is put together as a string. They encode the characters that XML reserves.
void XmlAppendEncoded(CFastString& xml, const CFastString& text);
inline void XmlAppendEncodedInt(CFastString& xml, std::u16string_view text) { XmlAppendEncoded(xml, ToUtf8(text)); }
