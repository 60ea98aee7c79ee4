/*
 * Feeds arbitrary bytes to the reader and aborts if a position it reports lies outside the input.
 */
#include "xml/reader.h"

#include <cstdlib>

// Whatever the text is, XmlReader must not go beyond its end.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    XmlReader reader(text);
    try {
        while (reader.ReadElement()) {
            reader.GetAttribute("a");
            if (reader.GetName() == "t") reader.ReadText();
            if (reader.GetName() == "s") reader.Skip();
        }
    } catch (const XML::ParseException& error) {
        // An offset equal to the size is allowed, since a text that ends too early fails exactly
        // there.
        if (error.Offset > size) std::abort();
    }
    if (reader.GetPosition() > size) std::abort();
    return 0;
}
