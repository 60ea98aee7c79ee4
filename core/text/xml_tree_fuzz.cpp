#include "core/text/xml_tree.h"

// Every document that can be loaded can also be saved.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    CXmlTree document;
    if (!document.LoadFromMemory({ reinterpret_cast<const char*>(data), size })) return 0;
    XmlReadElementTextInt(document.RootElement());
    CClassicBufferMemory buffer;
    if (!document.SaveToBuffer(buffer)) __builtin_trap();
    return 0;
}
