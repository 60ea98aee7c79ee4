/*
 * Reads attributes of page elements into numbers, colours, words and alignments, so that a faulty
 * page falls back to the values its caller has set. The readers of real numbers share `ScanReals`,
 * and both alignments go through `ReadWord`.
 */
#include "game/drovalink/elements/attributes.h"

#include <algorithm>
#include <charconv>

// Reads the numbers at the beginning of `text` into `values`, and returns how many of them are usable. If a number is
// too large, its value stays as it was.
static u32 ScanReals(std::string_view text, std::span<float> values)
{
    u32 count = 0;
    for (float& value : values) {
        text = TrimLeft(text);
        // `std::from_chars` does not accept a leading plus.
        if (text.starts_with('+')) text.remove_prefix(1);
        float read = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
        // Text that is no number ends the scan: "3 x 4" gives only the 3.
        if (error == std::errc::invalid_argument) break;
        // A number out of range is skipped but keeps its place: "1 2e6 3" sets the first and third
        // value and returns 2. NaN fails the range check as well.
        if (error == std::errc() && IsInPageRange(read)) value = read, ++count;
        text.remove_prefix(size_t(end - text.data()));
    }
    return count;
}

bool ReadPageReals(const TiXmlElement& element, const char* name, std::span<float> values)
{
    const char* const text = element.Attribute(name);
    if (text) ScanReals(text, values);
    // Tells that the attribute is there, even if no number could be read. `ReadSize` relies on
    // this to choose between its attributes.
    return text;
}

bool ReadPageReal(const TiXmlElement& element, const char* name, float* value)
{
    const char* const text = element.Attribute(name);
    return text && ScanReals(text, { value, 1 }) == 1;
}

bool ReadPageNatural(const TiXmlElement& element, const char* name, u32* value)
{
    constexpr int kLargest = 1'000'000;
    int read = 0;
    // The sign is checked before the conversion, because -1 would become 4294967295.
    if (element.QueryIntAttribute(name, &read) != TIXML_SUCCESS || read < 0 || read > kLargest) return false;
    *value = u32(read);
    return true;
}

bool ReadPageColor(const TiXmlElement& element, const char* name, GmVec4* color)
{
    const char* const text = element.Attribute(name);
    return text && XmlParseColor(text, color);
}

CFastString ReadPageText(const TiXmlElement& element, const char* name)
{
    const char* const text = element.Attribute(name);
    // An absent attribute and an empty one look the same to the caller.
    return text ? text : "";
}

bool HasAnyAttribute(const TiXmlElement& element, std::initializer_list<const char*> names)
{
    return std::ranges::any_of(names, [&](const char* name) { return element.Attribute(name); });
}

template <class T>
static void ReadWord(const TiXmlElement& element, const char* name, std::span<const std::pair<const char*, T>> words,
                     T* value)
{
    const CFastString text = ReadPageText(element, name);
    // A word that is not in the list changes nothing.
    for (const auto& [word, meaning] : words)
        if (text == word) *value = meaning;
}

SPageAlignment ReadPageAlignment(const TiXmlElement& element, SPageAlignment alignment)
{
    using enum EAlignVertical;
    constexpr std::pair<const char*, EAlignHorizontal> kHorizontal[] = {
        { "left", EAlignHorizontal::Left },
        { "right", EAlignHorizontal::Right },
        { "center", EAlignHorizontal::HCenter },
    };
    constexpr std::pair<const char*, EAlignVertical> kVertical[] = {
        { "top", Top },
        { "bottom", Bottom },
        { "center", VCenter },
        { "center2", VCenter2 },
    };
    // The type is given explicitly because it cannot be deduced from an array passed as a span.
    ReadWord<EAlignHorizontal>(element, "halign", kHorizontal, &alignment.Horizontal);
    ReadWord<EAlignVertical>(element, "valign", kVertical, &alignment.Vertical);
    return alignment;
}
