#include "core/text/format.h"
#include "importer/command.h"
#include "importer/import_solid.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "plug/geometry/solid.h"
#include "system/engine.h"
#include "system/machine/known_folders.h"
#include "system/paths.h"

#include <algorithm>

void RunSolidCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    CFastStringInt pattern = arguments[0];
    std::ranges::replace(pattern, u'/', u'\\');
    CFastStringInt folder = PathGetFolder(pattern);
    if (!folder.starts_with(u'\\')) folder.insert(0, GetCurrentDirectoryFolder());
    const auto names = ListSourceFiles(folder, PathGetFileName(pattern), result);
    if (!names || names->empty()) {
        Warn("Looked for " + ToUtf8(PathGetFileName(pattern)) + " in " + HostPath(folder));
        return result.Fail(u"Error : no file found.");
    }

    CImportRun run;
    for (const CFastStringInt& name : *names) {
        const CMwNodRef<CSystemFid> source = CSystemEngine::s_Instance->GetFidByPath(folder + name);
        if (!source) {
            Warn("Files have to lie below " + HostPath(GetCurrentDirectoryFolder()) + " or " +
                 HostPath(CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName()));
            result.Fail(FormatArgs("Error : file not found (or not in base): %1", { arguments[0] }));
        } else if (const auto saved = ImportSolid(*source, *source->Folder, true, run))
            result.SetText(FormatArgs("Saved %1", { saved->FileName }));
        else
            result.Fail(saved.Why);
    }
}
