#include "importer/import_solid.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/model_lods.h"
#include "importer/readers/read_model.h"
#include "importer/warnings.h"
#include "platform/crash_report.h"
#include "platform/files.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/mesh/corner_welding.h"
#include "plug/model/mesh/splitting_for_visuals.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_tree.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>
#include <set>

// Returns the names of the nodes that have a mesh.
static std::set<u32> FindShown(CPlugModelTree& model)
{
    std::set<u32> names;
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* node = walk.Next())
        if (!node->LodMeshes.empty()) names.insert(node->Id.Value);
    return names;
}

static CPlugModelMesh* FindOnlyMesh(const CPlugModelTree& node)
{
    const auto isOne = [](const auto& list) { return list.size() == 1 && list[0].Nod; };
    if (!isOne(node.LodMeshes) || node.LodMeshes[0].Nod->Levels.size() != 1) return nullptr;
    const auto& meshes = node.LodMeshes[0].Nod->Levels[0].Meshes;
    return isOne(meshes) ? meshes[0].Nod.Get() : nullptr;
}

// Returns a list that is equal for two meshes if their welded vertices have the same order. The list has the welded
// vertex of each corner, then for each of these vertices the first one at the same position. Expects a mesh with one
// material.
static std::vector<u32> FindCornerVertices(CPlugModelMesh& mesh)
{
    const CMwNodRef<CPlugModelMesh> part = CMeshPartsForVisuals(mesh, {}, 1).Next();
    if (!part) return {};
    const SWeldedCorners welded = WeldCorners(*part, {}, false);
    std::vector<u32> vertices = welded.CornerVertices, firstOnes(part->GetVertexCount(), ~0u);
    for (u32 i = 0; i < welded.PositionIndices.size(); ++i) {
        u32& first = firstOnes[welded.PositionIndices[i]];
        first = std::min(first, i);
        vertices.push_back(first);
    }
    return vertices;
}

// Renames a damaged part "@sDoor" to "_sDoor" if it has as many vertices as "sDoor", but in another order. The order
// differs where dents make edges, or where Blender cuts squares along other diagonals. To show "@sDoor" as the damaged
// "sDoor" of a car, the game needs the same order in both. "_sDoor" becomes a second state of the mesh of "sDoor", and
// so gets its order.
static void KeepVertexOrderOfDamagedParts(CPlugModelTree& model)
{
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* parent = walk.Next())
        for (const auto& damaged : parent->Childs) {
            const CFastString name = damaged->Id.GetText();
            if (name.size() < 2 || name[0] != '@') continue;
            const CMwId intactName(name.substr(1));
            const auto intact =
                std::ranges::find(parent->Childs, intactName, [](const auto& node) { return node->Id; });
            if (intact == parent->Childs.end()) continue;
            CPlugModelMesh *const mesh = FindOnlyMesh(**intact), *const dented = FindOnlyMesh(*damaged);
            if (mesh && dented && mesh->GetVertexCount() == dented->GetVertexCount() &&
                FindCornerVertices(*mesh) != FindCornerVertices(*dented))
                damaged->Id.SetName("_" + name.substr(1));
        }
}

bool ShowsSomething(const CPlugSolid& solid)
{
    CPlugTree* const root = solid.GetTree();
    return root && std::ranges::any_of(root->GetHierarchy(), [](const CPlugTree* tree) { return bool(tree->Visual); });
}

// Makes the solid and saves it.
static SResult MakeSolid(const CPlugModel& model, CSystemFid& target, CImportRun& run, CMwNodRef<CPlugSolid>* kept)
{
    KeepVertexOrderOfDamagedParts(*model.ModelTree);
    const std::set<u32> shown = FindShown(*model.ModelTree);
    WarnOfNamesInSolid(*model.ModelTree);
    const SPlugModelConvertParams params{ .IsPrepareTree = true, .DamagePartPrefix = '_', .IsModelUsedUp = true };
    CFastStringInt why;
    CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(model, params, &why);
    if (!why.empty()) return { why };
    const bool isEmpty = !ShowsSomething(*solid);
    if (isEmpty && !shown.empty()) return { kNothingToShow };
    // A caller that wants the solid itself saves it in a temporary folder, where nothing is worth keeping.
    if (isEmpty && !kept && FileExists(target.GetFullFileName()))
        if (const auto former = LoadNodRefFromFid<CPlugSolid>(target); former && ShowsSomething(*former))
            return { FormatArgs("There is no mesh in it, so %1 stays as it was.", { target.FileName }) };
    for (const CPlugTree* tree : solid->GetTree()->GetHierarchy()) {
        if (tree->Visual || !tree->GetChilds().empty() || !shown.contains(tree->Name.Value)) continue;
        const CWarningPlace place("node \"" + tree->Name.GetText() + "\"");
        Warn(kNothingToShow);
    }
    solid->SetVisualFlags(true);
    if (kept) *kept = solid;
    CMwNodRef<CMwNod> referenceToRelease(solid.Get());
    solid = nullptr;
    const SResult saved = run.Save(*referenceToRelease, target, &referenceToRelease);
    if (isEmpty && saved) run.AllowReplacing(target);
    return saved;
}

SMwNodResult<CSystemFid> ImportSolid(CSystemFid& source, CSystemFids& folder, bool with3dsMaterials, CImportRun& run,
                                     CMwNodRef<CPlugSolid>* kept)
{
    const CFastString path = HostPath(source.GetFullFileName());
    const CCrashNote importing("importing \"" + path + "\"");
    const CWarningPlace place(path);
    const CMwNodRef<CSystemFid> target =
        folder.GetOrCreateFidByPath(PathStripAllExtensions(source.FileName) + u".solid.kvz");
    SResult made;
    try {
        const SMwNodResult<CPlugModel> model = LoadModelByExtension(source, with3dsMaterials);
        if (!model) return SResult{ model.Why };
        made = MakeSolid(*model, *target, run, kept);
    } catch (...) {
        made = { DescribeException() };
    }
    if (made) return target;
    NoteFault(ToUtf8(made.Why));
    return SResult{ FormatArgs(CClassicI18n::s_Instance.Translate(u"Failed to export file \"%1\":\n%2"),
                               { FromUtf8(path), made.Why }) };
}
