#pragma once

#include "core/id.h"
#include "core/text/xml_tree.h"

class CSystemFid;

// Typed values in the attributes and texts of XML elements. If an attribute is absent or cannot be read, the value
// stays as it was.
bool XmlGetAttributeInt(const TiXmlElement& element, const char* name, s32* value);
bool XmlGetAttributeIntInRange(const TiXmlElement& element, const char* name, u32 min, u32 max, u32* value);
bool XmlGetAttributeFloat(const TiXmlElement& element, const char* name, float* value);
bool XmlGetAttributeVec2(const TiXmlElement& element, const char* name, GmVec2* value);
bool XmlGetAttributeVec3(const TiXmlElement& element, const char* name, GmVec3* value);
bool XmlGetAttributeColor(const TiXmlElement& element, const char* name, GmVec3* rgb); // "ff8000"
// Returns true for an unknown text, too, and sets `value` to false.
bool XmlGetAttributeBool(const TiXmlElement& element, const char* name, bool* value);
bool XmlGetAttributeId(const TiXmlElement& element, const char* name, CMwId* id);
enum class EXmlEnum { Found, Absent, Unknown };
EXmlEnum XmlGetAttributeEnum(const TiXmlElement& element, const char* name, std::span<const char* const> names,
                             u32* index);

// Returns false if the text does not have as many numbers as `values`.
bool XmlGetTextFloats(const TiXmlElement& element, std::span<float> values);
bool XmlGetTextFloatList(const TiXmlElement& element, std::vector<float>* values);
bool XmlGetTextNaturalList(const TiXmlElement& element, std::vector<u32>* values);

void XmlSetAttributeFloats(TiXmlElement& element, const char* name, std::span<const float> values, u32 decimals);
void XmlSetAttributeId(TiXmlElement& element, const char* name, CMwId id);

// Returns all elements of that name below `element`, a parent before its descendants.
std::vector<TiXmlElement*> XmlFindElementsByName(TiXmlElement& element, std::string_view name);

// Adds the reason of a failure to `error`.
bool XmlLoadFidText(const CSystemFid& fid, CXmlTree* document, CFastString* error);
SResult XmlSaveFid(const CXmlTree& document, CSystemFid& fid);
