#pragma once

#include "plug/geometry/tree.h"
#include "plug/physics/gm_surf_compound.h"

// A tree, and the location to which the tree's own location is relative.
struct SPlugPlacedTree {
    const CPlugTree* Tree;
    GmIso4 ParentLocation;
};
// Returns the surfaces in trees that things can collide with, each at its location in the space around the trees.
// Returns null if there are none. A tree that is not collidable hides all below it.
std::shared_ptr<GmSurfCompound> BuildSurfacesOfTrees(std::span<const SPlugPlacedTree> trees);

// The surfaces of one tree whose parts will move, and the tree that each surface comes from. `Surf` is null if there
// are none.
struct SPlugTreeSurfaces {
    std::shared_ptr<GmSurfCompoundInstance> Surf;
    std::vector<const CPlugTree*> Trees;
};
SPlugTreeSurfaces BuildSurfacesOfMovingTree(const CPlugTree& tree);
