/*
 * Turns the texts of XML elements into numbers, colors, ids and lists, and writes some of them
 * back. The readers of numeric attributes parse into locals and store the result only once all of
 * it is accepted, so a failed read leaves the caller's value alone. The readers of element texts
 * share ParseList, which skips words that it cannot parse instead of failing. The last two
 * functions move whole documents between a CSystemFid and an XML tree.
 */
#include "system/xml_values.h"

#include "core/text/format.h"
#include "system/fid.h"
#include "system/file.h"

#include <algorithm>

// An absent attribute becomes an empty text, which the callers reject like any other unreadable
// one, so they need no test for null.
static std::string_view GetAttribute(const TiXmlElement& element, const char* name)
{
    const char* const value = element.Attribute(name);
    return value ? value : "";
}

// Turns the comma of "1,5" into a point, because some authors write numbers so. A comma at the end of a word, or one of
// several in a word, separates numbers and stays.
static void ReplaceDecimalComma(CFastString& word)
{
    // "1,5" has its comma at 1, below 2, and becomes "1.5". In "1," the comma is at 1, which is
    // not below 1, so it stays. Without a comma, find returns npos, which is never below size() -
    // 1.
    const size_t comma = word.find(',');
    if (comma < word.size() - 1 && comma == word.rfind(',')) word[comma] = '.';
}

// Reads numbers from the start of a text, which may contain more of them.
static bool ParseReals(std::string_view text, std::span<float> values)
{
    std::vector<CFastString> words = Split(text, " \t\r\n", true);
    std::ranges::for_each(words, ReplaceDecimalComma);
    std::vector<float> parsed(values.size());
    // Too few words fail, but extra ones are ignored: "1 2 3" read into two values gives 1 and 2.
    if (words.size() < parsed.size()) return false;
    for (size_t i = 0; i < parsed.size(); ++i)
        if (!ParseReal(words[i], &parsed[i]) || !std::isfinite(parsed[i])) return false;
    // Copied only after every number has passed, so that a bad third number does not leave the
    // first two behind.
    std::ranges::copy(parsed, values.begin());
    return true;
}

// The list is emptied first, so it is also empty when the element has no content and the result is
// false. Words that `parse` rejects are left out: "1 2.5 x 3 4" gives four floats.
template <class T>
static bool ParseList(const TiXmlElement& element, std::vector<T>* values, bool (*parse)(const CFastString&, T*))
{
    values->clear();
    if (!element.FirstChild()) return false;
    for (const CFastString& word : Split(XmlReadElementText(&element), " \t\r\n", true))
        if (T value; parse(word, &value)) values->push_back(value);
    return true;
}

bool XmlGetAttributeInt(const TiXmlElement& element, const char* name, s32* value)
{
    s32 parsed;
    if (!ParseInteger(GetAttribute(element, name), &parsed)) return false;
    *value = parsed;
    return true;
}

bool XmlGetAttributeIntInRange(const TiXmlElement& element, const char* name, u32 min, u32 max, u32* value)
{
    s32 number;
    // A negative number turns into a large one, such as -1 into 4294967295, so the test against
    // `max` rejects it unless `max` is as large.
    if (!XmlGetAttributeInt(element, name, &number) || u32(number) < min || u32(number) > max) return false;
    *value = u32(number);
    return true;
}

bool XmlGetAttributeFloat(const TiXmlElement& element, const char* name, float* value)
{
    return ParseReals(GetAttribute(element, name), { value, 1 });
}

bool XmlGetAttributeVec2(const TiXmlElement& element, const char* name, GmVec2* value)
{
    return ParseReals(GetAttribute(element, name), { &value->x, 2 });
}

bool XmlGetAttributeVec3(const TiXmlElement& element, const char* name, GmVec3* value)
{
    return ParseReals(GetAttribute(element, name), { &value->x, 3 });
}

bool XmlGetAttributeColor(const TiXmlElement& element, const char* name, GmVec3* rgb)
{
    // Only the first six characters count, so "ff8000ff" reads as "ff8000", which gives 1, 128 /
    // 255 and 0.
    const std::string_view text = GetAttribute(element, name).substr(0, 6);
    u32 value;
    // The digits are tested here because the result of ParseNatural is not looked at.
    if (text.size() != 6 || text.find_first_not_of("0123456789abcdefABCDEF") != text.npos) return false;
    ParseNatural(text, &value, 16);
    *rgb = { float(value >> 16) / 255, float(value >> 8 & 0xFF) / 255, float(value & 0xFF) / 255 };
    return true;
}

bool XmlGetAttributeBool(const TiXmlElement& element, const char* name, bool* value)
{
    const char* const text = element.Attribute(name);
    // A present attribute is always stored, whatever its text is.
    if (text) *value = XmlParseBool(text);
    return text;
}

bool XmlGetAttributeId(const TiXmlElement& element, const char* name, CMwId* id)
{
    const std::string_view text = GetAttribute(element, name);
    // "Unassigned" counts as no id, and `id` keeps its value.
    if (text.empty() || text == "Unassigned") return false;
    *id = CMwId(text);
    return true;
}

// Compares without regard to case and sets `index` only when the result is Found. "Moving" among {
// "static", "moving" } gives 1.
EXmlEnum XmlGetAttributeEnum(const TiXmlElement& element, const char* name, std::span<const char* const> names,
                             u32* index)
{
    const char* const text = element.Attribute(name);
    if (!text) return EXmlEnum::Absent;
    const auto found = std::ranges::find_if(names, [&](const char* n) { return EqualsNoCase(text, n); });
    if (found == names.end()) return EXmlEnum::Unknown;
    *index = u32(found - names.begin());
    return EXmlEnum::Found;
}

bool XmlGetTextFloats(const TiXmlElement& element, std::span<float> values)
{
    std::vector<float> parsed;
    // Skipped words do not count, so the text may hold other words as long as the numbers in it
    // are exactly as many as asked for.
    if (!XmlGetTextFloatList(element, &parsed) || parsed.size() != values.size()) return false;
    std::ranges::copy(parsed, values.begin());
    return true;
}

bool XmlGetTextFloatList(const TiXmlElement& element, std::vector<float>* values)
{
    return ParseList<float>(element, values,
                            [](const CFastString& word, float* value) { return ParseReal(word, value); });
}

bool XmlGetTextNaturalList(const TiXmlElement& element, std::vector<u32>* values)
{
    return ParseList<u32>(element, values,
                          [](const CFastString& word, u32* value) { return ParseNatural(word, value); });
}

void XmlSetAttributeFloats(TiXmlElement& element, const char* name, std::span<const float> values, u32 decimals)
{
    CFastString text;
    // The first number goes without a space before it: 1 and 0.5 with two decimals become "1.00
    // 0.50".
    for (float value : values) text += Format(text.empty() ? "%.*f" : " %.*f", int(decimals), double(value));
    element.SetAttribute(name, text.c_str());
}

void XmlSetAttributeId(TiXmlElement& element, const char* name, CMwId id)
{
    element.SetAttribute(name, id.GetText(true).c_str());
}

std::vector<TiXmlElement*> XmlFindElementsByName(TiXmlElement& element, std::string_view name)
{
    std::vector<TiXmlElement*> found;
    for (TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement()) {
        if (child->Value() == name) found.push_back(child);
        // The child was added before this search below it, which puts parents ahead of their
        // descendants.
        std::ranges::copy(XmlFindElementsByName(*child, name), std::back_inserter(found));
    }
    return found;
}

bool XmlLoadFidText(const CSystemFid& fid, CXmlTree* document, CFastString* error)
{
    // A null file tells a failure to open from a parsing error, for which the document knows the
    // row and column.
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (file && document->LoadFromBuffer(*file)) return true;
    *error += !file ? "Failed to open xml file\r\n"
                    : Format("XML parsing error @ line %d, col %d : %s", document->ErrorRow(), document->ErrorCol(),
                             document->ErrorDesc());
    return false;
}

SResult XmlSaveFid(const CXmlTree& document, CSystemFid& fid)
{
    // The whole document is turned into text in memory first, and then handed to the fid in one
    // piece.
    CClassicBufferMemory text;
    document.SaveToBuffer(text);
    SResult result = fid.WriteContent(text.Bytes);
    if (!result) result.Why.insert(0, u"Could not save .xml : ");
    return result;
}
