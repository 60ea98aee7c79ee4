/*
 * Builds a solid whose trees mirror the nodes of a model. The model is cloned first, and the clone
 * is searched for content that this path cannot convert. If nothing is found, the clone is
 * flattened on request and exported recursively, so each model node becomes a tree with the same
 * name and location. Refused content does not give null but an empty tree, with the reason
 * appended to `error`.
 */
#include "importer/model_to_solid.h"

#include "core/format.h"
#include "core/log.h"
#include "importer/flatten_model_tree.h"
#include "importer/mesh_trees.h"
#include "importer/model_tree_copy.h"
#include "plug/geometry/tree_light.h"
#include "plug/model/model.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/tree_generator.h"

namespace {

// What only models from resource files may hold, and the conversion cannot make yet.
const char* FindUnsupported(CPlugModelTree& model)
{
    SPlugModelTreeIterator walk(model);
    while (const CPlugModelTree* node = walk.Next()) {
        if (!node->Surfaces.empty()) return "Surfaces to collide with cannot be converted yet.";
        // A negative index means that the node stands for no instance.
        if (node->InstanceIndex >= 0) return "Models within models cannot be converted yet.";
        for (const auto& placed : node->LodMeshes)
            if (placed.Nod->IsSplitGridUsed()) return "Meshes to be split by a grid cannot be converted yet.";
    }
    return nullptr;
}

// Adds at most one child to `tree`. A missing generator is skipped silently, and one of another
// class is logged and skipped, so the rest of the export goes on.
void ExportChildGen(const SPlugModelChildGen& child, const CPlugModelTree& node, CPlugTree& tree, bool isRooted)
{
    CMwNod* const generator = child.Generator.Get();
    if (!generator) return;
    CMwNodRef<CPlugTree> made;
    if (generator->IsKindOf(ClassIdOf<CPlugTreeGenerator>)) {
        made = new CPlugTree;
        made->Flags.IsRooted = isRooted;
        made->SetGenerator(static_cast<CPlugTreeGenerator*>(generator), true);
    } else if (generator->IsKindOf(ClassIdOf<CPlugLight>)) {
        const CMwNodRef<CPlugTreeLight> light = new CPlugTreeLight;
        light->PlugLight.SetNod(generator);
        // `made` takes a reference of its own before `light` goes out of scope, which keeps the
        // new tree alive.
        made = light.Get();
    } else
        return Log(" while exporting tree(" + node.Id.GetText() + "), gen of unsupported classid ( " +
                   Grouped(generator->GetClassId()) + ")");
    made->SetLocation(child.Location);
    made->Name = child.Id;
    tree.AddChild(made.Get());
}

CMwNodRef<CPlugTree> ExportModelTree(const CPlugModelTree& node, const SPlugModelConvertParams& params)
{
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Name = node.Id;
    tree->Flags.IsRooted = params.IsRooted;
    tree->SetLocation(node.Location);
    // Nothing but the first entry is looked at. If it is of another class, FuncTree stays unset.
    if (!node.AuxNods.empty() && node.AuxNods[0]->IsKindOf(ClassIdOf<CFuncTree>))
        tree->FuncTree.SetNod(node.AuxNods[0].Get());
    for (const auto& child : node.Childs) tree->AddChild(ExportModelTree(*child, params).Get());
    for (const SPlugModelChildGen& child : node.ChildGens) ExportChildGen(child, node, *tree, params.IsRooted);
    // Children and generators are already in place here, so a tree without meshes still has its
    // whole hierarchy.
    if (params.IsSurfacesOnly) return tree;

    // True for exactly one level with exactly one mesh entry that is not null.
    const auto isOnlyMesh = [](const CPlugModelLodMesh& lodMesh) {
        return lodMesh.Levels.size() == 1 && lodMesh.Levels[0].Meshes.size() == 1 && lodMesh.Levels[0].Meshes[0].Nod;
    };
    if (params.IsSingleMeshInNode && node.LodMeshes.size() == 1 && isOnlyMesh(*node.LodMeshes[0].Nod)) {
        const auto& [lodMesh, location] = node.LodMeshes[0];
        const auto& [mesh, meshLocation] = lodMesh->Levels[0].Meshes[0];
        // MultLeft changes the object it is called on, hence the copy. The result goes from the
        // mesh through the LOD mesh to the node. The node's own location is left out because
        // `tree` already carries it.
        ExportMeshTrees(*mesh, GmIso4(meshLocation).MultLeft(location), *tree, params);
    } else
        for (const auto& [lodMesh, location] : node.LodMeshes) ExportLodMeshTrees(*lodMesh, location, *tree, params);
    return tree;
}

} // namespace

CMwNodRef<CPlugTree> ConvertModelTree(const CPlugModelTree& model, const SPlugModelConvertParams& params,
                                      CFastStringInt* error)
{
    CMwNodRef<CPlugModelTree> prepared = CloneModelTreeWithInstances(model);
    if (const char* unsupported = FindUnsupported(*prepared)) {
        *error += Widen(unsupported);
        return new CPlugTree;
    }
    // Flattening replaces the clone, so the check for unsupported content has to come before it to
    // see the tree as cloned.
    if (params.IsPrepareTree) prepared = FlattenModelTree(*prepared, params.DamagePartPrefix, error);
    CMwNodRef<CPlugTree> tree = ExportModelTree(*prepared, params);
    tree->PruneVisibilityFlags();
    // A box depends on everything below its tree, so this waits until the hierarchy is complete.
    tree->UpdateBBox();
    return tree;
}

// The solid is never null, so callers have to look at `error` to learn that a model was refused.
CMwNodRef<CPlugSolid> ConvertModelToSolid(const CPlugModelTree& model, const SPlugModelConvertParams& params,
                                          CFastStringInt* error)
{
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(ConvertModelTree(model, params, error).Get());
    return solid;
}
