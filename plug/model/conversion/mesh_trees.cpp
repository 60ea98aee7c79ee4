/*
 * Turns meshes into CPlugTree nodes with visuals. ExportLodMeshTrees chooses the layout: plain
 * trees for a single level, or a CPlugTreeVisualMip with one tree per level. ExportMeshTrees then
 * splits a mesh into parts and builds their visuals. A tree is hung below its parent before it is
 * filled, because the scale that governs the splitting is read from its ancestors.
 */
#include "plug/model/conversion/mesh_trees.h"

#include "plug/geometry/tree_visual_mip.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/splitting_for_visuals.h"
#include "plug/model/mesh/visuals.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"

namespace {

CPlugTree& AddTree(CPlugTree& parent)
{
    CPlugTree* const tree = new CPlugTree;
    parent.AddChild(tree);
    return *tree;
}

void ExportPlacedMesh(const SPlugPlaced<CPlugModelMesh>& placed, const GmIso4& location, CPlugTree& tree,
                      const SPlugModelConvertParams& params)
{
    // The location goes on the tree and the vertices stay as they are. It must be set before the
    // export, which reads the scale from the tree.
    tree.SetLocation(GmIso4(placed.Location).MultLeft(location));
    ExportMeshTrees(*placed.Nod, {}, tree, params);
}

void ExportLevel(const SPlugModelLodLevel& level, const GmIso4& location, CPlugTree& tree,
                 const SPlugModelConvertParams& params)
{
    // A lone mesh uses the tree of the level itself, which saves a tree in between. Null meshes
    // count here, so one mesh beside a null one still gets its own tree.
    const bool isOne = level.Meshes.size() == 1;
    for (const auto& placed : level.Meshes)
        if (placed.Nod) ExportPlacedMesh(placed, location, isOne ? tree : AddTree(tree), params);
}

} // namespace

void ExportLodMeshTrees(const CPlugModelLodMesh& lodMesh, const GmIso4& location, CPlugTree& tree,
                        const SPlugModelConvertParams& params)
{
    if (lodMesh.Levels.size() == 1) {
        for (const auto& placed : lodMesh.Levels[0].Meshes) {
            // When baking, the location goes into the vertices and the new tree keeps the
            // identity. With several levels the locations always go on the trees.
            if (placed.Nod && params.IsBakeMeshLocations)
                ExportMeshTrees(*placed.Nod, GmIso4(placed.Location).MultLeft(location), AddTree(tree), params);
            else if (placed.Nod)
                ExportPlacedMesh(placed, location, AddTree(tree), params);
        }
    } else if (!lodMesh.Levels.empty()) {
        CPlugTreeVisualMip* const mip = new CPlugTreeVisualMip;
        tree.AddChild(mip);
        for (const SPlugModelLodLevel& level : lodMesh.Levels) {
            CPlugTree* const levelTree = new CPlugTree;
            // The address tells the first level from the others.
            levelTree->Flags.IsCollidable = &level == &lodMesh.Levels[0] && level.Meshes.size() != 1;
            mip->AddLevel(levelTree, level.Distance);
            ExportLevel(level, location, *levelTree, params);
        }
    }
}

void ExportMeshTrees(CPlugModelMesh& source, const GmIso4& location, CPlugTree& treeOrParent,
                     const SPlugModelConvertParams& params)
{
    // Takes in `location` as well as the trees above, as both scale the vertices on their way into
    // the model.
    const float scaleInModel = GetScaleInModel(GmIso4(location).MultLeft(treeOrParent.GetLocationToAncestor()));
    struct SPart {
        CMwNodRef<CPlugVisual3D> Visual; // null if this part of the mesh shows nothing
        SPlugModelMeshMaterial Material;
    };
    // All parts are collected before any tree is made, because their number decides whether the
    // mesh may go into `treeOrParent` itself.
    std::vector<SPart> parts;
    CMeshPartsForVisuals meshes(source, params, scaleInModel);
    while (const auto part = meshes.Next()) {
        const auto material = part->Materials.empty() ? SPlugModelMeshMaterial() : part->Materials[0];
        const CPlugMaterial* const engineMaterial = material.Material.Get();
        // A material that is not visible still needs its visuals if it casts a shadow.
        const bool isHidden =
            engineMaterial && !engineMaterial->Flags.IsVisible && !engineMaterial->Flags.IsShadowCaster;
        const auto visuals = isHidden ? CVisualList() : BuildVisualsOfOneKind(*part, params);
        for (const auto& visual : visuals) parts.push_back({ visual, material });
        // The empty entry keeps the place of a part that shows nothing. If the second of three
        // parts is hidden, the trees are named _0 and _2, and a single visible part beside a
        // hidden one still gets its own tree.
        if (visuals.empty()) parts.emplace_back();
    }

    for (size_t i = 0; i < parts.size(); ++i) {
        const auto& [visual, material] = parts[i];
        if (!visual) continue;
        visual->TransformByLocation(location);
        // Must follow the transformation, so that the box fits the moved vertices.
        visual->ComputeBBox();
        CPlugTree* target = &treeOrParent;
        if (parts.size() > 1 || !params.IsSingleMeshInNode) {
            target = &AddTree(treeOrParent);
            target->Flags.IsRooted = params.IsRooted;
            target->Name.SetName(source.NameId.GetText() + "_" + std::to_string(i));
        }
        // Replaces the numbered name from above, or the name of `treeOrParent` if the visual goes
        // there.
        if (params.IsNameTreeAfterMaterial && material.Name.IsAssigned()) target->Name = material.Name;
        target->SetVisual(visual.Get(), nullptr, material.Material.Get());
        if (material.Material) material.Material->ApplyToTree(*target);
    }
}
