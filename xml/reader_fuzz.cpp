#include "xml/reader.h"

#include <cstdlib>

// Any text must be read, or refused at a position within it.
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
        if (error.Offset > size) std::abort();
    }
    if (reader.GetPosition() > size) std::abort();
    return 0;
}
