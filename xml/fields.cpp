/*
 * Packs names of one or two characters into integers in one pass over an element's children, so
 * that a lookup compares integers and not strings. Text, numbers and flags all come from this one
 * search. The entries point into the tree, which must therefore outlive them.
 */
#include "xml/fields.h"

#include "core/text/format.h"
#include "core/text/xml_tree.h"

#include <cmath>

// The name must not be empty. "ab" gives 0x6261 and "a" gives 0x61, so the two never match.
static u32 KeyOf(std::string_view name) { return u8(name[0]) | (name.size() > 1 ? u32(u8(name[1])) << 8 : 0); }

CXmlShortNameChildFields::CXmlShortNameChildFields(const TiXmlElement& element)
{
    constexpr size_t kUsual = 32;
    m_Fields.reserve(kUsual);
    for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement())
        if (const std::string_view name = child->Value(); name.size() == 1 || name.size() == 2)
            m_Fields.push_back({ KeyOf(name), child });
}

const TiXmlElement* CXmlShortNameChildFields::Find(std::string_view name) const
{
    const u32 key = KeyOf(name);
    // If a name occurs twice, the first child wins.
    for (const SField& field : m_Fields)
        if (field.Key == key) return field.Element;
    return nullptr;
}

CFastString CXmlShortNameChildFields::Text(std::string_view name) const { return XmlReadElementText(Find(name)); }

u32 CXmlShortNameChildFields::Number(std::string_view name, u32 missing) const
{
    const TiXmlElement* const element = Find(name);
    u32 number = 0;
    return element && ParseNatural(XmlReadElementText(element), &number) ? number : missing;
}

float CXmlShortNameChildFields::Real(std::string_view name) const
{
    float number = 0;
    return ParseReal(Text(name), &number) && std::isfinite(number) ? number : 0;
}
