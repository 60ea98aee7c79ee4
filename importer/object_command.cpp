/*
 * Lists the materials or makes items from source files. The typed path is resolved against the
 * folder of sources, its folder is looked up there, and the matching files are imported one after
 * another within one run. Each file adds its own line and outcome, so a failure does not stop
 * those after it.
 */
#include "core/text/format.h"
#include "importer/command.h"
#include "importer/import_object.h"
#include "importer/material_libraries.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/paths.h"

static void ImportObjects(const CFastStringInt& typedPath, CCommandResult& result)
{
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    CSystemFids* const work = user->GetFolderByPath(kItemSourcesFolder);
    // Reads the names of the folders from the disk. Maps know an item by its path, and the command may spell this path
    // with other upper and lower case.
    if (work) work->Browse(true);
    const CFastStringInt path = ReadPath(typedPath, { user->GetFullDirName() + kItemSourcesFolder });
    const CFastStringInt folder = PathGetFolder(path), name = PathGetFileName(path);
    const CSystemFids* const found = work ? work->GetFolderByPath(folder) : nullptr;
    if (!found) Warn("Looked for it below " + HostPath(user->GetFullDirName() + kItemSourcesFolder));
    const auto names = found ? ListSourceFiles(found->GetFullDirName(), path, result) : std::nullopt;
    const bool isPattern = name.find_first_of(u"*?") != name.npos;
    // A pattern such as *.dae that matches nothing is no failure, but a plain name without a match
    // is.
    if (!names || (names->empty() && !isPattern)) return result.Fail(FormatArgs("File not found : %1", { path }));

    CFastStringInt place;
    // The place has the spelling of the disk, while the lines of the result keep the typed
    // spelling in folder.
    found->GetDirNameRelativeTo(*work, &place);
    CImportRun run;
    for (const CFastStringInt& file : *names) {
        CFastStringInt item;
        const SResult imported = ImportObject(place + file, run, &item);
        const CFastStringInt message = imported ? u"Saved " + item : imported.Why;
        result.Append(FormatArgs("%1 : %2\r\n", { folder + file, message }));
        result.AddOutcome(file, imported.Why);
    }
}

void RunObjectCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    if (EqualsNoCase(ToUtf8(arguments[0]), "/MaterialList"))
        result.Append(Widen(ListMaterials()));
    else
        ImportObjects(arguments[0], result);
}
