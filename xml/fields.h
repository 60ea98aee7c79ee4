#pragma once

#include "core/text/text.h"

class TiXmlElement;

// Finds those children of an element whose names have one or two characters. The search must be fast, because the
// master server lists thousands of records with many values each.
class CXmlShortNameChildFields {
public:
    explicit CXmlShortNameChildFields(const TiXmlElement& element);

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
