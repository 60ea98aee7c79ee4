/*
 * Tests how the surfaces of a tree are gathered from a small tree of three: a root without a
 * surface, and two trees nested below it, each moved by its own offset. The same root goes through
 * both builders, first while it hides its children and then while it lets them through.
 */
#include "plug/physics/tree_surfaces.h"

#include "plug/physics/surface.h"

#include <gtest/gtest.h>

// The new tree gets a surface and can be collided with. The parent holds the tree, so the plain
// pointer is good only as long as the parent keeps it.
static CPlugTree* AddTree(CPlugTree& parent, const GmVec3& place)
{
    CPlugTree* const tree = new CPlugTree;
    parent.AddChild(tree);
    GmIso4 location;
    location.Transl = place;
    tree->SetLocation(location);
    tree->Flags.IsCollidable = true;
    tree->Surface = new CPlugSurface;
    tree->Surface->OnCreate();
    return tree;
}

TEST(TreeSurfaces, StandWhereTheirTreesDo)
{
    const CMwNodRef<CPlugTree> root(new CPlugTree);
    CPlugTree* const outer = AddTree(*root, { 1, 0, 0 });
    CPlugTree* const inner = AddTree(*outer, { 0, 2, 0 });
    const SPlugPlacedTree placed[] = { { root.Get(), {} } };
    EXPECT_FALSE(BuildSurfacesOfTrees(placed)); // the root is not collidable, which hides all below it
    EXPECT_FALSE(BuildSurfacesOfMovingTree(*root).Surf);

    root->Flags.IsCollidable = true;
    // Only the inner tree still has a shape, so one part is left. Its place is the sum of both
    // offsets: (1, 0, 0) + (0, 2, 0) = (1, 2, 0).
    outer->Surface = new CPlugSurface; // without a shape
    const auto compound = BuildSurfacesOfTrees(placed);
    ASSERT_TRUE(compound);
    ASSERT_EQ(compound->Parts.size(), 1u);
    EXPECT_EQ(compound->Parts[0].Location.Transl, (GmVec3{ 1, 2, 0 }));

    const SPlugTreeSurfaces moving = BuildSurfacesOfMovingTree(*root);
    EXPECT_EQ(moving.Trees, std::vector<const CPlugTree*>{ inner });
    EXPECT_EQ(moving.Surf->Locations[0].Transl, (GmVec3{ 1, 2, 0 }));
}
