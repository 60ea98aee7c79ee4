#pragma once

#include "core/text/xml_tree.h"

// The elements of a Collada file. Most of the file is lists of numbers, which are usually not copied, but read from the
// text that was given to Load().
class CColladaDocument {
public:
    // Returns false, with the reason in `error`, if the text is no XML. The text has to outlive the document.
    bool Load(std::string_view text, CFastString* error);

    const TiXmlElement* GetRoot() const { return m_Elements.RootElement(); }
    std::string_view GetNumbers(const TiXmlElement* element) const; // returns an empty text if `element` is null

private:
    CXmlTree m_Elements;
    std::vector<std::string_view> m_Lists;
};

// Take the next numbers off a list. Return false if there are fewer, or one is invalid. Behind the list, the text has
// to go on with a character that is no digit, because only such a character ends the last number.
bool TakeNumbers(std::string_view* list, std::span<u32> numbers);
bool TakeNumbers(std::string_view* list, std::span<float> numbers);
