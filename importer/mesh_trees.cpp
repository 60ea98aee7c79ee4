/*
 * Builds the trees that show a mesh, with or without levels of detail. ExportLodMeshTrees gives
 * each mesh of a single level a child tree, and puts several levels under one mip tree. Both ways
 * end in ExportMeshTrees, which works on a copy of the mesh, turns smoothing groups into normals,
 * builds the visuals and hangs them on the given tree. A location goes either onto a tree or into
 * the vertices, never into both.
 */
#include "importer/mesh_trees.h"

#include "core/format.h"
#include "importer/mesh/smoothing_normals.h"
#include "importer/mesh/visuals.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

namespace {

CMwNodRef<CPlugTree> MakeMeshTree(const CPlugModelMesh& mesh, const GmIso4& location,
                                  const SPlugModelConvertParams& params)
{
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetLocation(location);
    // The tree already carries the location, so the vertices get the identity. Passing the
    // location here too would apply it twice.
    ExportMeshTrees(mesh, {}, *tree, params);
    return tree;
}

// A level of one mesh is the mesh's tree itself; a collidable tree holds the trees of several.
CMwNodRef<CPlugTree> MakeLevelTree(const SPlugModelLodLevel& level, const GmIso4& location,
                                   const SPlugModelConvertParams& params, bool isFinest)
{
    const auto makeTree = [&](const auto& placed) {
        return MakeMeshTree(*placed.Nod, GmIso4(placed.Location).MultLeft(location), params);
    };
    // A missing mesh still gives an empty tree, so the level keeps its slot and its distance.
    if (level.Meshes.size() == 1) return level.Meshes[0].Nod ? makeTree(level.Meshes[0]) : new CPlugTree;
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Flags.IsCollidable = isFinest;
    for (const auto& placed : level.Meshes)
        if (placed.Nod) tree->AddChild(makeTree(placed).Get());
    return tree;
}

void ReplaceSmoothingGroupsByNormals(CPlugModelMesh& mesh)
{
    if (!mesh.PolyFormat.IsSmoothingGroup) return;
    SPlugModelMeshPolyFormat format = mesh.PolyFormat;
    // ComputeSmoothingNormals does nothing unless both flags are set, so the groups may only be
    // dropped after it has run. A mesh without groups keeps the normals it has.
    format.IsVertexNormal = true;
    mesh.SetPolyFormat(format);
    ComputeSmoothingNormals(mesh);
    mesh.PolyFormat.IsSmoothingGroup = false;
    mesh.PolySmoothingGroups.clear();
}

} // namespace

void ExportLodMeshTrees(const CPlugModelLodMesh& lodMesh, const GmIso4& location, CPlugTree& tree,
                        const SPlugModelConvertParams& params)
{
    // A lod mesh without any level takes neither branch and adds nothing.
    if (lodMesh.Levels.size() == 1) {
        for (const auto& [mesh, meshLocation] : lodMesh.Levels[0].Meshes) {
            if (!mesh) continue;
            const GmIso4 place = GmIso4(meshLocation).MultLeft(location);
            CMwNodRef<CPlugTree> child;
            // When baking, the place moves the vertices and the child keeps its default location.
            // With several levels the places stay on the trees, whatever this parameter says.
            if (params.IsBakeMeshLocations) {
                child = new CPlugTree;
                ExportMeshTrees(*mesh, place, *child, params);
            } else
                child = MakeMeshTree(*mesh, place, params);
            tree.AddChild(child.Get());
        }
    } else if (!lodMesh.Levels.empty()) {
        const CMwNodRef<CPlugTreeVisualMip> mip = new CPlugTreeVisualMip;
        // The finest level is recognised by its address, so the loop must take references and not
        // copies.
        for (const SPlugModelLodLevel& level : lodMesh.Levels)
            mip->AddLevel(MakeLevelTree(level, location, params, &level == &lodMesh.Levels[0]).Get(), level.Distance);
        tree.AddChild(mip.Get());
    }
}

void ExportMeshTrees(const CPlugModelMesh& source, const GmIso4& location, CPlugTree& tree,
                     const SPlugModelConvertParams& params)
{
    const CMwNodRef<CPlugModelMesh> mesh = source.Copy();
    ReplaceSmoothingGroupsByNormals(*mesh);

    struct SPart {
        CMwNodRef<CPlugVisual3D> Visual; // null: nothing to see
        // Points into the copied mesh, which therefore has to outlive the parts. All parts see the
        // same materials.
        std::span<const SPlugModelMeshMaterial> Materials;
    };
    std::vector<SPart> parts;
    for (const CMwNodRef<CPlugVisual3D>& visual : BuildVisualsFromMesh(*mesh, params))
        parts.push_back({ visual, mesh->Materials });

    for (size_t i = 0; i < parts.size(); ++i) {
        const auto& [visual, materials] = parts[i];
        if (!visual) continue;
        visual->TransformByLocation(location);
        // Has to follow the transformation, or the box would enclose the places where the vertices
        // were before.
        visual->ComputeBBox();
        CPlugTree* target = &tree;
        // A single visual may sit on the given tree itself. Otherwise each gets a child, named
        // "Wheel_0", "Wheel_1" and so on for a mesh "Wheel". Skipped visuals use up their number.
        if (parts.size() > 1 || !params.IsSingleMeshInNode) {
            target = new CPlugTree;
            target->Flags.IsRooted = params.IsRooted;
            target->Name.SetName(source.NameId.GetText() + "_" + std::to_string(i));
            tree.AddChild(target);
        }
        // Replaces the numbered name, or the name of the caller's own tree if the visual sits
        // there. Only the first material counts.
        if (params.IsNameTreeAfterMaterial && !materials.empty() && materials[0].Name.IsAssigned())
            target->Name = materials[0].Name;
        target->SetVisual(visual.Get());
    }
}
