/*
 * Gathers the shapes of collidable trees into one compound, in depth-first order with parents
 * before children. Collect adds a part and its tree together, so part i of the result belongs to
 * entry i of the list of trees. Both builders return no shape if nothing was found.
 */
#include "plug/physics/tree_surfaces.h"

#include "plug/physics/surface.h"

static void Collect(const CPlugTree& tree, GmIso4 location, GmSurfCompound& compound,
                    std::vector<const CPlugTree*>& trees)
{
    // This also leaves out the children, even collidable ones.
    if (!tree.Flags.IsCollidable) return;
    // `location` is a copy, so the change reaches the children but not the siblings.
    if (tree.Flags.UseLocation) location = GmIso4().SetMult(tree.Location, location);
    if (const GmSurfRef surf = tree.Surface ? tree.Surface->ShareGmSurf() : nullptr) {
        compound.AddSurface(surf, location);
        trees.push_back(&tree);
    }
    for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) Collect(*child, location, compound, trees);
}

std::shared_ptr<GmSurfCompound> BuildSurfacesOfTrees(std::span<const SPlugPlacedTree> placed)
{
    const auto compound = std::make_shared<GmSurfCompound>();
    std::vector<const CPlugTree*> trees;
    for (const auto& [tree, parentLocation] : placed) Collect(*tree, parentLocation, *compound, trees);
    return compound->Parts.empty() ? nullptr : compound;
}

SPlugTreeSurfaces BuildSurfacesOfMovingTree(const CPlugTree& tree)
{
    SPlugTreeSurfaces result;
    const auto compound = std::make_shared<GmSurfCompound>();
    Collect(tree, {}, *compound, result.Trees);
    if (compound->Parts.empty()) return result;
    result.Surf = std::make_shared<GmSurfCompoundInstance>();
    result.Surf->SetCompound(compound);
    return result;
}
