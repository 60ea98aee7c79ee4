/*
 * Converts a model into a CPlugTree hierarchy, or into a solid that holds one. ConvertModelTree
 * lays out the light maps, checks the meshes and, if asked, lets PrepareModelTree flatten and tidy
 * the nodes. ExportModelTree then recurses over the nodes and adds children, generators and
 * lights, meshes and surfaces, in that order, since the surfaces look at what the tree already
 * holds. Unsupported meshes are reported through `whyIncomplete`, and the result is then an empty
 * tree.
 */
#include "plug/model/conversion/model_to_solid.h"

#include "core/log.h"
#include "core/text/format.h"
#include "plug/geometry/tree_light.h"
#include "plug/model/conversion/flatten_model_tree.h"
#include "plug/model/conversion/instance_light_maps.h"
#include "plug/model/conversion/mesh_trees.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/collision.h"
#include "plug/model/mesh/grid_splitting.h"
#include "plug/model/mesh/influences.h"
#include "plug/model/mesh/merging.h"
#include "plug/model/mesh/quantizing.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/tree_generator.h"
#include "plug/physics/surface.h"

namespace {

// Returns the first fault found in any level of any node, or null if there is none. Null meshes
// are skipped.
const char* FindUnsupported(CPlugModelTree& tree)
{
    SPlugModelTreeIterator walk(tree);
    while (const CPlugModelTree* node = walk.Next())
        for (const auto& [lodMesh, lodLocation] : node->LodMeshes)
            for (const SPlugModelLodLevel& level : lodMesh->Levels)
                for (const auto& [mesh, location] : level.Meshes)
                    if (const char* why = mesh ? FindInfluenceCountFault(*mesh) : nullptr) return why;
    return nullptr;
}

// A node that mirrors would show its triangles from behind. So the mirroring is moved from the node to everything in
// it.
void MirrorContent(CPlugModelTree& node)
{
    if (!node.Location.IsMirroring()) return;
    const GmIso4 mirror = GmIso4().SetDiagTrans({ -1, 1, 1 }, {});
    // The mirror is its own inverse, so applying it here and again to the content leaves
    // everything in place. A node with scale (-1, 1, 1) gets the identity, and its content at x =
    // 3 moves to x = -3.
    node.Location.MultRight(mirror);
    for (auto& placed : node.LodMeshes) placed.Location.MultLeft(mirror);
    for (auto& placed : node.Surfaces) placed.Location.MultLeft(mirror);
    for (SPlugModelChildGen& child : node.ChildGens) child.Location.MultLeft(mirror);
    // This can make a child mirror in turn. The walk in PrepareModelTree comes to the child later
    // and passes the mirroring further down, until just the placed content carries it.
    for (const auto& child : node.Childs) child->Location.MultLeft(mirror);
}

void QuantizeNodeMeshes(CPlugModelTree& node, float step)
{
    const GmIso4 nodeLocation = node.GetGlobalLocation();
    for (auto& [lodMesh, lodLocation] : node.LodMeshes) {
        // Copied first, since the mesh may be shared with other nodes, which have other global
        // locations and so would round differently.
        lodMesh = lodMesh->DeepCopy();
        for (SPlugModelLodLevel& level : lodMesh->Levels)
            for (auto& [mesh, location] : level.Meshes)
                if (mesh)
                    QuantizeMeshVertices(*mesh, step, GmIso4(location).MultLeft(lodLocation).MultLeft(nodeLocation));
    }
    for (auto& [mesh, location] : node.Surfaces) {
        mesh = mesh->Copy();
        QuantizeMeshVertices(*mesh, step, GmIso4(location).MultLeft(nodeLocation));
    }
}

void SplitNodeMeshesByGrids(CPlugModelTree& node)
{
    const GmIso4 nodeLocation = node.GetGlobalLocation();
    // The list is emptied before the loop, so the parts can be added to it while the old entries
    // are read from the returned list.
    for (const auto& [lodMesh, location] : std::exchange(node.LodMeshes, {})) {
        if (!lodMesh->IsSplitGridUsed())
            node.LodMeshes.push_back({ lodMesh, location });
        else
            for (const auto& part : SplitLodMeshByGrid(*lodMesh, GmIso4(location).MultLeft(nodeLocation)))
                node.LodMeshes.push_back({ part, location });
    }
}

void MergeNodeSurfaces(CPlugModelTree& node, const SPlugModelMeshTolerances& tolerances)
{
    const float scaleInModel = GetScaleInModel(node.GetGlobalLocation());
    // A null result leaves the surfaces as they are. A merged mesh is already in the space of the
    // node, hence the identity.
    if (const auto merged = MergeSurfaceMeshes(node.Surfaces, tolerances, scaleInModel))
        node.Surfaces = { { merged, {} } };
}

CMwNodRef<CPlugModelTree> PrepareModelTree(CMwNodRef<CPlugModelTree> tree, float quantizeStep,
                                           const SPlugModelConvertParams& params, CFastStringInt* whyIncomplete)
{
    // The assignment also releases the tree as it was before flattening. Otherwise both trees would hold the same
    // meshes, and MergeNodeLodMeshes would have to copy them.
    tree = FlattenModelTree(*tree, params.DamagePartPrefix, whyIncomplete);
    SPlugModelTreeIterator walk(*tree);
    // Parents must come before their children, because MirrorContent hands the mirroring down by
    // one generation at a time. Within a node, quantizing and splitting work on the meshes that
    // merging made.
    while (CPlugModelTree* node = walk.Next()) {
        MirrorContent(*node);
        if (params.IsMergeLodMeshes) MergeNodeLodMeshes(*node, params.Tolerances);
        MergeNodeSurfaces(*node, params.Tolerances);
        // A step of 0 leaves the vertices alone.
        if (quantizeStep > 0x1p-23f) QuantizeNodeMeshes(*node, quantizeStep);
        SplitNodeMeshesByGrids(*node);
    }
    return tree;
}

void ExportChildGen(const SPlugModelChildGen& child, const CPlugModelTree& node, CPlugTree& tree, bool isRooted)
{
    CMwNod* const generatorOrLight = child.GeneratorOrLight.Get();
    // An empty entry is skipped silently, while an unsupported class is logged and skipped.
    // Neither stops the export.
    if (!generatorOrLight) return;
    CMwNodRef<CPlugTree> made;
    if (auto* const ofTree = NodAs<CPlugTreeGenerator>(generatorOrLight)) {
        made = new CPlugTree;
        made->Flags.IsRooted = isRooted;
        made->SetGenerator(ofTree, true);
    } else if (auto* const ofLight = NodAs<CPlugLight>(generatorOrLight)) {
        const CMwNodRef<CPlugTreeLight> light = new CPlugTreeLight;
        // Depending on the light, the tree shares the GxLight of the resource or gets a copy.
        light->SetLight(ofLight);
        made = light.Get();
    } else
        return Log(" while exporting tree(" + node.Id.GetText() + "), gen of unsupported classid ( " +
                   Grouped(generatorOrLight->GetClassId()) + ")");
    made->SetLocation(child.Location);
    made->Name = child.Id;
    tree.AddChild(made.Get());
}

void ExportMeshes(const CPlugModelTree& node, CPlugTree& tree, const SPlugModelConvertParams& params)
{
    // The one mesh must also not be null, because ExportMeshes dereferences it.
    const auto isOnlyMesh = [](const CPlugModelLodMesh& lodMesh) {
        return lodMesh.Levels.size() == 1 && lodMesh.Levels[0].Meshes.size() == 1 && lodMesh.Levels[0].Meshes[0].Nod;
    };
    if (params.IsSingleMeshInNode && node.LodMeshes.size() == 1 && isOnlyMesh(*node.LodMeshes[0].Nod)) {
        const auto& [lodMesh, location] = node.LodMeshes[0];
        const auto& [mesh, meshLocation] = lodMesh->Levels[0].Meshes[0];
        // `tree` already has the location of the node, so the locations of the mesh go into its
        // vertices.
        ExportMeshTrees(*mesh, GmIso4(meshLocation).MultLeft(location), tree, params);
    } else
        for (const auto& [lodMesh, location] : node.LodMeshes) ExportLodMeshTrees(*lodMesh, location, tree, params);
}

// Adds the surfaces of a node. The first surface goes into `tree` itself if it needs no location of its own, or if it
// is the only content of `tree`: then `tree` moves to the location of the surface. All other surfaces go into trees
// below `tree`.
void ExportSurfaces(const CPlugModelTree& node, CPlugTree& tree)
{
    const auto surfaces = BuildSurfaces(node.Surfaces, GetScaleInModel(tree.GetLocationToAncestor()));
    for (const auto& [surface, location] : surfaces) {
        CPlugTree* target = &tree;
        // Moving the tree is allowed only while it has no visual and no children, since they would
        // move along. That is why the surfaces are exported last.
        if (surfaces.size() == 1 && !tree.Visual && tree.GetChilds().empty())
            tree.SetLocation(GmIso4(location).MultLeft(tree.Location));
        else if (&surface != &surfaces[0].Nod || !location.IsNearlyEqual({})) {
            target = new CPlugTree;
            target->SetLocation(location);
            tree.AddChild(target);
        }
        target->Surface = surface;
        target->Flags.IsCollidable = true;
    }
    // Children are complete before their parent gets here, so one collidable tree marks all its
    // ancestors up to the root.
    for (const auto& child : tree.GetChilds())
        if (child->Flags.IsCollidable) tree.Flags.IsCollidable = true;
}

// `tree` must already hang below its parent, because the scales of its ancestors decide which vertices of its meshes
// are near enough to be joined.
void ExportModelTree(CPlugModelTree& node, CPlugTree& tree, const SPlugModelConvertParams& params)
{
    tree.Name = node.Id;
    tree.Flags.IsRooted = params.IsRooted;
    // Must be set before the meshes and surfaces are exported, as both read the scale from the
    // location.
    tree.SetLocation(node.Location);
    if (!node.AuxNods.empty() && node.AuxNods[0]->IsKindOf(ClassIdOf<CFuncTree>))
        tree.FuncTree.SetNod(node.AuxNods[0].Get());
    for (const auto& child : node.Childs) {
        CPlugTree* const childTree = new CPlugTree;
        tree.AddChild(childTree);
        ExportModelTree(*child, *childTree, params);
    }
    for (const SPlugModelChildGen& child : node.ChildGens) ExportChildGen(child, node, tree, params.IsRooted);
    if (!params.IsSurfacesOnly) ExportMeshes(node, tree, params);
    // The visuals are built by now, so the meshes can be released node by node instead of all
    // being held until the end.
    if (params.IsModelUsedUp) node.LodMeshes.clear();
    ExportSurfaces(node, tree);
}

} // namespace

CMwNodRef<CPlugTree> ConvertModelTree(const CPlugModel& model, const SPlugModelConvertParams& params,
                                      CFastStringInt* whyIncomplete)
{
    // The result is never null: a model without a tree gives an empty one.
    CMwNodRef<CPlugTree> result = new CPlugTree;
    if (!model.ModelTree) return result;
    CMwNodRef<CPlugModelTree> tree = CloneTreeAndEmptyUsedUpModel(model, params);
    // Must come before the flattening, which dissolves nodes, because the instances are told apart
    // by the InstanceIndex and the parent of each node.
    LayoutInstanceLightMapUvs(*tree);
    const char* unsupported = FindUnsupported(*tree);
    if (!unsupported && params.IsPrepareTree) {
        tree = PrepareModelTree(std::move(tree), model.VertexPositionsQuantize, params, whyIncomplete);
        // Checked again, because merging and splitting can have made new meshes.
        unsupported = FindUnsupported(*tree);
    }
    // Nothing is exported in this case. `whyIncomplete` must not be null, as the text is appended
    // to it.
    if (unsupported)
        *whyIncomplete += Widen(unsupported);
    else
        ExportModelTree(*tree, *result, params);
    result->PruneVisibilityFlags();
    result->UpdateBBox();
    return result;
}

// Gives a solid even if the conversion fails; its tree is then empty and `whyIncomplete` holds the
// reason.
CMwNodRef<CPlugSolid> ConvertModelToSolid(const CPlugModel& model, const SPlugModelConvertParams& params,
                                          CFastStringInt* whyIncomplete)
{
    CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(ConvertModelTree(model, params, whyIncomplete).Get());
    return solid;
}
