#pragma once

#include "core/gm/gm.h"
#include "core/stream.h"

#include <tinyxml.h>

// An XML text in an engine stream. Its error tells why an operation failed. Element texts keep every blank, and
// line ends are line feeds.
class CXmlTree : public TiXmlDocument {
public:
    bool LoadFromBuffer(CClassicBuffer& buffer);
    bool LoadFromMemory(std::string_view text);
    bool SaveToBuffer(CClassicBuffer& buffer) const;

private:
    bool Fail(int error);

    bool m_HasUtf8Mark = false; // kept from load to save
};

// Where a document ends that other bytes may follow. npos: its levels or attributes are too many for the parser.
size_t XmlFindEnd(std::string_view text);

CFastString XmlReadElementText(const TiXmlElement* element); // of its own text, without its elements
CFastStringInt XmlReadElementTextInt(const TiXmlElement* element);
bool XmlReadAttributeBool(const TiXmlElement* element, const char* name, bool defaultValue);
bool XmlParseBool(std::string_view text);
bool XmlParseColor(std::string_view text, GmVec4* color); // "F80" or, with alpha, "F80A"

// For XML that is put together as text.
void XmlAppendEncoded(CFastString& xml, const CFastString& text);
inline void XmlAppendEncodedInt(CFastString& xml, std::u16string_view text) { XmlAppendEncoded(xml, ToUtf8(text)); }
