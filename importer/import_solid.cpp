#include "importer/import_solid.h"

#include "core/log.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/readers/read_model.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/model_tree.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>

static bool HasMesh(CPlugModelTree& model)
{
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* node = walk.Next())
        if (!node->LodMeshes.empty()) return true;
    return false;
}

CMwNodRef<CSystemFid> ImportSolid(CSystemFid& source, CSystemFids& folder, bool withMaterials,
                                  std::vector<CMwNodRef<CSystemFid>>& written, CFastStringInt* error)
{
    const CFastString path = HostPath(source.GetFullFileName());
    const CCrashNote importing("importing \"" + path + "\"");
    const CMwNodRef<CPlugModel> model = LoadModelByExtension(source, withMaterials, error);
    if (!model) return {};
    if (!HasMesh(*model->ModelTree))
        Log(path + " : the solid is empty, as no node shows a mesh. Export with the hierarchy or with key frames.");

    CFastStringInt why;
    const SPlugModelConvertParams params{ .IsPrepareTree = true, .DamagePartPrefix = '_' };
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(*model, params, &why);
    solid->SetVisualFlags(true);

    const CFastStringInt name = PathStripAllExtensions(source.FileName) + u".solid.kvz";
    const CMwNodRef<CSystemFid> target = folder.GetOrCreateFidByPath(name);
    if (why.empty() && std::ranges::find(written, target.Get(), &CMwNodRef<CSystemFid>::Get) != written.end())
        why = FormatArgs("%1 holds another of these files already.", { name });
    if (why.empty() && !CSystemArchiveNod::SaveNodToFid(*target, *solid, kSaveCompressed | kSaveForReading, true))
        why = FormatArgs("Cannot write %1.", { name });
    if (!why.empty()) {
        *error = FormatArgs(CClassicI18n::s_Instance.Translate(u"Failed to export file \"%1\":\n%2"),
                            { FromUtf8(path), why });
        return {};
    }
    written.push_back(target);
    return target;
}
