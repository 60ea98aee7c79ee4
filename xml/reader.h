#pragma once

#include "core/text/text.h"

namespace XML {

// Why a text cannot be read, and where.
struct ParseException {
    enum ECode : u32 { NotWellFormed = 1, InvalidValue = 2, PrematureEof = 3 } Code;
    u32 Line = 1, Column = 1;
    size_t Offset = 0;
};

} // namespace XML

class XmlReader;

// Names the function that reads the elements with a certain name. A binding without a name is for all elements that
// have no binding of their own.
template <class T> struct XmlBinding {
    const char* Name;
    void (*Read)(XmlReader& reader, T& target);
};

// Reads XML that may not have arrived whole. If the text ends too early, the reader throws PrematureEof, and another
// reader can read the text anew once there is more. A reader keeps no tree, and does not copy the input.
class XmlReader {
public:
    explicit XmlReader(std::string_view input) : m_Input(input) {}

    // Enters the next element within the current one. At the end of the current element, leaves this element and
    // returns false. Also returns false at the end of the input if no element is open.
    bool ReadElement() { return Next(nullptr); }
    std::string_view GetName() const { return m_Name; }
    // Returns an attribute of the current element. To be called before the content of the element is read.
    CFastString GetAttribute(std::string_view name, std::string_view defaultValue = {}) const;
    CFastString ReadText(); // returns the text of the current element, and leaves the element
    void Skip() { SkipTo(m_Depth > 0 ? m_Depth - 1 : 0); }
    size_t GetPosition() const { return m_At; }

    // Reads the elements within the current one, each by the first binding of its name. Elements without a binding are
    // skipped.
    template <class T> void Parse(std::span<const XmlBinding<T>> table, T& target)
    {
        while (ReadElement()) {
            const int outside = m_Depth - 1;
            const XmlBinding<T>* found = nullptr;
            for (const XmlBinding<T>& each : table)
                if (each.Name ? m_Name == each.Name : !found) {
                    found = &each;
                    if (each.Name) break;
                }
            if (found) found->Read(*this, target);
            SkipTo(outside);
        }
    }

private:
    struct SAttribute {
        // name and value as they stand in the text: entities such as "&amp;" are not replaced yet
        std::string_view Name, Value;
    };

    // Goes to the next start of an element. Returns false if the current element or the input ends first. Adds the text
    // before this start or end to `text`.
    bool Next(CFastString* text);
    void ReadStartTag();
    void ReadAttribute();
    bool SkipMarkup(CFastString* text);
    void SkipTo(int depth);
    size_t FindOrFail(std::string_view what, size_t from) const;
    char PeekPastBlanks();
    [[noreturn]] void Fail(XML::ParseException::ECode code) const;

    const std::string_view m_Input;
    size_t m_At = 0;
    int m_Depth = 0;
    bool m_IsSingleTag = false; // the current element is a single tag such as "<a/>"
    std::string_view m_Name;
    std::vector<SAttribute> m_Attributes;
};

bool XmlTextToNumber(std::string_view text, s64* number);

// XmlText, XmlFlag and XmlNumber are functions for bindings: XmlText<&SItem::Name> reads an element into this
// field.
template <class T, class V> T XmlOwnerOf(V T::*);
template <auto Field, class T = decltype(XmlOwnerOf(Field))> void XmlText(XmlReader& reader, T& target)
{
    target.*Field = reader.ReadText();
}
template <auto Field, class T = decltype(XmlOwnerOf(Field))> void XmlFlag(XmlReader& reader, T& target)
{
    const CFastString text = reader.ReadText();
    target.*Field = text == "True" || text == "true";
}
// Reads a number. A text that is no number counts as 0. A number below `Min` becomes `Min`, and one above `Max` becomes
// `Max`, unless both limits are 0.
template <auto Field, s64 Min = 0, s64 Max = 0, class T = decltype(XmlOwnerOf(Field))>
void XmlNumber(XmlReader& reader, T& target)
{
    s64 number = 0;
    XmlTextToNumber(reader.ReadText(), &number);
    if constexpr (Min != 0 || Max != 0) number = number < Min ? Min : number > Max ? Max : number;
    target.*Field = std::remove_reference_t<decltype(target.*Field)>(number);
}
