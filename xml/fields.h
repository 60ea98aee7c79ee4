#pragma once

#include "core/text/text.h"

class TiXmlElement;

// Finds the children of an element by their names, which have two letters at most. This must be fast, because the
// master server lists thousands of records, and each of their values is looked for once.
class CXmlFields {
public:
    explicit CXmlFields(const TiXmlElement& element);

    CFastString Text(std::string_view name) const;
    CFastStringInt TextInt(std::string_view name) const { return FromUtf8(Text(name)); }
    u32 Number(std::string_view name, u32 missing = 0) const; // returns `missing` also if the text is no number
    float Real(std::string_view name) const;
    bool Flag(std::string_view name) const { return Number(name) != 0; }

private:
    struct SField {
        u32 Key;
        const TiXmlElement* Element;
    };
    const TiXmlElement* Find(std::string_view name) const;

    std::vector<SField> m_Fields;
};
