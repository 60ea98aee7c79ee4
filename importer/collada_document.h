#pragma once

#include "core/xml_document.h"

#include <charconv>

// The elements of a Collada file. Its lists of numbers, which are nearly all of it, stay in the text.
class CColladaDocument {
public:
    // The text has to outlive the document. False, with the reason, for what is no XML.
    bool Load(std::string_view text, CFastString* error);

    const TiXmlElement* GetRoot() const { return m_Elements.RootElement(); }
    std::string_view GetNumbers(const TiXmlElement* element) const; // empty for no element

private:
    CXmlDocument m_Elements;
    std::vector<std::string_view> m_Lists;
};

// Takes the next number off a list; false when there is none.
template <class T> bool TakeNumber(std::string_view* list, T* number)
{
    const char *at = list->data(), *const end = at + list->size();
    while (at != end && u8(*at) <= ' ') ++at;
    if (at != end && *at == '+') ++at;
    const auto [after, error] = std::from_chars(at, end, *number);
    if (error != std::errc() || (after != end && u8(*after) > ' ')) return false;
    *list = { after, size_t(end - after) };
    return true;
}
