// Checks that whatever was read from an XML document can be saved and loaded, and that the log says why a document is
// refused. Start with the files in plug/anim/import/seeds.
#include "core/text/xml_tree.h"
#include "plug/anim/import/xml_file.h"
#include "system/archive_nod.h"
#include "tests/humanoid.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    constexpr std::u16string_view kFolder = u"\\nowhere\\";
    static const CMwNodRef<CPlugSkel> skelToCopy = MakeHumanoid();
    CFastString text(data, data + size);
    CFastStringInt log;
    CXmlTree document;
    if (!AnimXmlExpandIncludes(kFolder, text, &log) || !document.LoadFromMemory(text) || !document.RootElement())
        return 0;
    CPlugAnimFile file;
    const bool isRead = AnimXmlReadSections(*document.RootElement(), file, kFolder, skelToCopy.Get(), &log);
    if ((!isRead && log.empty()) || !CloneNodViaArchive(file)) __builtin_trap();
    file.CreateCache(&log);
    return 0;
}
