#include "core/format.h"
#include "core/i18n.h"
#include "core/log.h"
#include "importer/command.h"
#include "importer/model_to_solid.h"
#include "importer/read_model.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "plug/model/model_tree.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/known_folders.h"
#include "system/paths.h"

#include <algorithm>

static bool HasMesh(CPlugModelTree& model)
{
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* node = walk.Next())
        if (!node->LodMeshes.empty()) return true;
    return false;
}

// Writes the solid beside its source. The files that the command has written before are not written again.
static void ImportSolidFile(CSystemFid& source, std::vector<CMwNodRef<CSystemFid>>& written, CCommandResult& result)
{
    const CFastString path = HostPath(source.GetFullFileName());
    const CCrashNote importing("importing \"" + path + "\"");
    CFastStringInt error;
    const CMwNodRef<CPlugModel> model = LoadModelByExtension(source, &error);
    if (!model) return result.Fail(error);
    if (!HasMesh(*model->ModelTree))
        Log(path + " : the solid is empty, as no node shows a mesh. Export with the hierarchy or with key frames.");

    SPlugModelConvertParams params;
    params.IsPrepareTree = true;
    params.DamagePartPrefix = '_';
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(*model, params, &error);
    solid->SetVisualFlags(true);

    const CFastStringInt name = PathStripAllExtensions(source.FileName) + u".solid.kvz";
    const CMwNodRef<CSystemFid> target = source.Folder->GetOrCreateFidByPath(name);
    if (error.empty() && std::ranges::find(written, target.Get(), &CMwNodRef<CSystemFid>::Get) != written.end())
        error = FormatArgs("%1 holds another of these files already.", { name });
    if (error.empty() && !CSystemArchiveNod::SaveNodToFid(*target, *solid, kSaveCompressed | kSaveForReading, true))
        error = FormatArgs("Cannot write %1.", { name });
    if (!error.empty())
        return result.Fail(FormatArgs(CClassicI18n::s_Instance.Translate(u"Failed to export file \"%1\":\n%2"),
                                      { FromUtf8(path), error }));
    written.push_back(target);
    result.Say(FormatArgs("Saved %1", { name }));
}

static void ImportSolids(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    CFastStringInt pattern = arguments[0];
    std::ranges::replace(pattern, u'/', u'\\');
    CFastStringInt folder = PathGetFolder(pattern);
    if (!folder.starts_with(u'\\')) folder.insert(0, GetCurrentDirectoryFolder());
    const auto names = ListFiles(folder, PathGetFileName(pattern));
    if (!names || names->empty()) return result.Fail(u"Error : no file found.");

    std::vector<CMwNodRef<CSystemFid>> written;
    for (const CFastStringInt& name : *names)
        result.Try([&] {
            const CMwNodRef<CSystemFid> source = CSystemEngine::s_Instance->GetFidByPath(folder + name);
            if (source)
                ImportSolidFile(*source, written, result);
            else
                result.Fail(FormatArgs("Error : file not found (or not in base): %1", { arguments[0] }));
        });
}

static const CImporterCommand s_Command("Solid", ImportSolids);
