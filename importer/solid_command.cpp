/*
 * Converts the file that a path names, or all files that match a pattern, to solids, one after the
 * other. A failure does not end the loop: its reason goes into the result, and the next file
 * follows. All files share one CImportRun.
 */
#include "core/text/format.h"
#include "importer/command.h"
#include "importer/import_solid.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "plug/geometry/solid.h"
#include "system/engine.h"
#include "system/machine/known_folders.h"
#include "system/paths.h"

// Needs at least one argument, and converts only what the first one names.
void RunSolidCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    const CFastStringInt path = ReadPath(
        arguments[0], { GetCurrentDirectoryFolder(), CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName() });
    CFastStringInt folder = PathGetFolder(path);
    if (!folder.starts_with(u'\\')) folder.insert(0, GetCurrentDirectoryFolder());
    auto names = ListSourceFiles(folder, path, result);
    // leaves out what an earlier run has saved beside the meshes
    if (names && names->size() > 1)
        std::erase_if(*names, [](const auto& name) { return StringIntEndsWithNoCase(name, ".solid.kvz"); });
    if (!names || names->empty()) return result.Fail(u"Error : no file found.");

    CImportRun run;
    for (const CFastStringInt& name : *names) {
        // Tells the outcome of the file before, because SetText() or Fail() is about to replace
        // it. That of the last file stays in the result.
        result.TellText();
        const CMwNodRef<CSystemFid> source = CSystemEngine::s_Instance->GetFidByPath(folder + name);
        SMwNodResult<CSystemFid> saved;
        if (source)
            saved = ImportSolid(*source, *source->Folder, true, run);
        else {
            Warn("Files have to lie below " + HostPath(GetCurrentDirectoryFolder()) + " or " +
                 HostPath(CSystemEngine::s_Instance->GetUserFolder()->GetFullDirName()));
            saved.Why = FormatArgs("Error : file not found (or not in base): %1", { arguments[0] });
        }
        saved ? result.SetText(FormatArgs("Saved %1", { saved->FileName })) : result.Fail(saved.Why);
        result.AddOutcome(name, saved.Why);
    }
}
