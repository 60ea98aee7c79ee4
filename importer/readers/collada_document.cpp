#include "importer/readers/collada_document.h"

#include "core/text/format.h"
#include "importer/warnings.h"

#include <algorithm>
#include <array>
#include <charconv>

// In the text of the elements, this mark and an index stand for a list of numbers that was taken out.
constexpr char kListMark = '@';

static bool IsListTag(std::string_view tag)
{
    constexpr std::array kNames{ "float_array", "p", "vcount" };
    return tag.back() != '/' && std::ranges::count(kNames, tag.substr(0, tag.find_first_of(" \t\r\n")));
}

bool CColladaDocument::Load(std::string_view text, CFastString* error)
{
    CFastString elements;
    size_t copied = 0, next;
    for (size_t at = text.find('<'); at != text.npos; at = next) {
        const size_t end = text.find('>', at);
        next = text.find('<', end);
        if (next == text.npos) break;
        if (end < at + 2 || next == end + 1 || !IsListTag(text.substr(at + 1, end - at - 1))) continue;
        elements += text.substr(copied, end + 1 - copied);
        elements += kListMark + std::to_string(m_Lists.size());
        m_Lists.push_back(text.substr(end + 1, next - end - 1));
        copied = next;
    }
    elements += text.substr(copied);
    if (m_Elements.LoadFromMemory(elements)) return true;

    // The text without its lists could not be read. The reason may be a '>' in an attribute, which misleads the search
    // for lists, so the whole text is tried. If it cannot be read either, the error has its true line and column.
    m_Lists.clear();
    if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF"))
        WarnOfFault("It is written in UTF-16: save it as UTF-8.");
    if (m_Elements.LoadFromMemory(text)) return true;
    *error = m_Elements.ErrorDesc();
    if (m_Elements.ErrorRow())
        Warn(Format("%s (line %d, column %d)", error->c_str(), m_Elements.ErrorRow(), m_Elements.ErrorCol()));
    return false;
}

std::string_view CColladaDocument::GetNumbers(const TiXmlElement* element) const
{
    const char* const text = element ? element->GetText() : nullptr;
    if (!text) return {};
    std::string_view place = text;
    u32 index = 0;
    if (*text != kListMark) return place;
    place.remove_prefix(1);
    return TakeNumbers(&place, { &index, 1 }) && index < m_Lists.size() ? m_Lists[index] : std::string_view();
}

// Reads digits by a plain loop, because nearly all of a file is read here, and the general conversions take twice the
// time. The loop stops at what follows a list, which is no digit.
static const char* ReadDigits(const char* at, u64* number)
{
    for (u64 digit; (digit = u64(*at) - '0') < 10; ++at) *number = *number * 10 + digit;
    return at;
}

static bool IsAfterNumber(const char* at, const char* end) { return u8(*at) <= ' ' || at == end; }

// ReadNumber returns the place behind the number, or null if there is no valid number.
static const char* ReadNumber(const char* at, const char* end, u32* number)
{
    at += *at == '+';
    u64 value = 0;
    const char* const after = ReadDigits(at, &value);
    if (after == at || after - at > 10 || value >> 32 || !IsAfterNumber(after, end)) return nullptr;
    *number = u32(value);
    return after;
}

static const char* ReadNumber(const char* at, const char* end, float* number)
{
    constexpr double kPowers[] = { 1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15 };
    const bool isNegative = *at == '-';
    const char* const first = at + (isNegative || *at == '+');
    u64 digits = 0;
    const char* const point = ReadDigits(first, &digits);
    const char* const fraction = point + (*point == '.');
    const char* after = ReadDigits(fraction, &digits);
    double value;
    if (point != first && after - first <= 16 && IsAfterNumber(after, end))
        // rounds only once, so the value is as exact as a double can be
        value = double(s64(digits)) / kPowers[after - fraction];
    else {
        const auto [rest, error] = std::from_chars(first, end, value);
        if (error != std::errc() || !IsAfterNumber(rest, end)) return nullptr;
        after = rest;
    }
    *number = float(isNegative ? -value : value);
    return after;
}

template <class T> static bool Take(std::string_view* list, std::span<T> numbers)
{
    const char *at = list->data(), *const end = at + list->size();
    for (T& number : numbers) {
        while (at < end && u8(*at) <= ' ') ++at;
        if (at >= end || !(at = ReadNumber(at, end, &number))) return false;
    }
    // ReadNumber can read beyond `end`, if the file changes meanwhile and digits follow the list
    *list = { std::min(at, end), end };
    return true;
}
bool TakeNumbers(std::string_view* list, std::span<u32> numbers) { return Take(list, numbers); }
bool TakeNumbers(std::string_view* list, std::span<float> numbers) { return Take(list, numbers); }
