#pragma once

#include "control/layout.h"
#include "core/text/xml_tree.h"

// Functions that read attributes of pages. A function with an output leaves the output as it was if the attribute is
// absent or makes no sense, or if its number is beyond a million.

// Returns false only if the attribute is absent.
bool ReadPageReals(const TiXmlElement& element, const char* name, std::span<float> values);
bool ReadPageReal(const TiXmlElement& element, const char* name, float* value);
bool ReadPageNatural(const TiXmlElement& element, const char* name, u32* value);
bool ReadPageColor(const TiXmlElement& element, const char* name, GmVec4* color);
CFastString ReadPageText(const TiXmlElement& element, const char* name);
bool HasAnyAttribute(const TiXmlElement& element, std::initializer_list<const char*> names);

struct SPageAlignment {
    EAlignHorizontal Horizontal = EAlignHorizontal::Left;
    EAlignVertical Vertical = EAlignVertical::Top;
};
inline constexpr SPageAlignment kNoPageAlignment = { EAlignHorizontal::None, EAlignVertical::None };
SPageAlignment ReadPageAlignment(const TiXmlElement& element, SPageAlignment alignment = {});

inline bool IsInPageRange(float value) { return value >= -1e6f && value <= 1e6f; }
