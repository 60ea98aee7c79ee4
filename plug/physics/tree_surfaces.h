#pragma once

#include "plug/geometry/tree.h"
#include "plug/physics/gm_surf_compound.h"

// What can be collided with in trees, each surface where it stands in the space around them. Null when there is
// nothing; a tree that is not collidable hides all below it.
struct SPlugPlacedTree {
    const CPlugTree* Tree;
    GmIso4 Location;
};
std::shared_ptr<GmSurfCompound> BuildSurfacesOfTrees(std::span<const SPlugPlacedTree> trees);

// The same for one tree whose parts will move, with the tree that each surface comes from.
struct SPlugTreeSurfaces {
    std::shared_ptr<GmSurfCompoundInstance> Surf;
    std::vector<const CPlugTree*> Trees;
};
SPlugTreeSurfaces BuildMovingSurfacesOfTree(const CPlugTree& tree);
