#include "core/text/format.h"
#include "importer/command.h"
#include "importer/import_object.h"
#include "importer/material_libraries.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

static void ImportObjects(CFastStringInt pattern, CCommandResult& result)
{
    std::ranges::replace(pattern, u'/', u'\\');
    const CFastStringInt folder = PathGetFolder(pattern), name = PathGetFileName(pattern);
    CSystemFids* const work = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(kItemSourcesFolder);
    // Reads the names of the folders from the disk. Maps know an item by its path, and the command may spell this path
    // with other upper and lower case.
    if (work) work->Browse(true);
    const CSystemFids* const found = work ? work->GetFolderByPath(folder) : nullptr;
    CFastStringInt place;
    if (found) found->GetDirNameRelativeTo(*work, &place);
    const auto names = found ? ListSourceFiles(found->GetFullDirName(), name, result) : std::nullopt;
    if (!names || names->empty()) {
        Warn("Looked for " + ToUtf8(name) + " in " +
             HostPath(CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName() + kItemSourcesFolder + folder));
        const bool isPattern = name.find_first_of(u"*?") != name.npos;
        if (!names || !isPattern) return result.Fail(FormatArgs("File not found : %1", { pattern }));
    }
    CImportRun run;
    for (const CFastStringInt& file : *names) {
        CFastStringInt item;
        const SResult imported = ImportObject(place + file, run, &item);
        const CFastStringInt message = imported ? u"Saved " + item : imported.Why;
        result.Append(FormatArgs("%1 : %2\r\n", { folder + file, message }), !imported);
    }
}

void RunObjectCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    if (EqualsNoCase(ToUtf8(arguments[0]), "/MaterialList"))
        result.Append(Widen(ListMaterials()), false);
    else
        ImportObjects(arguments[0], result);
}
