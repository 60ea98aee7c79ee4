/*
 * Converts small hand-built models with ConvertModelTree and inspects the trees that come back.
 * One test follows collision surfaces, their locations and their merging; the other checks that
 * mirroring leaves the triangles facing outwards. Children are looked up by position, so the
 * indices in the checks depend on the order of the AddChild calls.
 */
#include "plug/model/conversion/model_to_solid.h"

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_tree.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

// Makes a cube that can serve as a collision mesh. Each of its six sides has a material index, and
// since the list holds a single material, 0 is the only index that fits.
CMwNodRef<CPlugModelMesh> MakeObstacle()
{
    const auto mesh = MakeCube();
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->PolyMaterialIndices.resize(6);
    mesh->Materials = { { {}, GetBareSurfaceMaterial(ESurfaceId::Wood) } };
    return mesh;
}

// A location that only moves along x: the diagonal of ones means no scaling and no mirroring.
GmIso4 At(float x) { return GmIso4().SetDiagTrans({ 1, 1, 1 }, { x, 0, 0 }); }

} // namespace

// The fence has one surface to collide with. The house has a mesh and two surfaces, one beside the other.
TEST(ModelToSolid, TreesGetTheCollisionSurfacesOfTheirNodes)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    model->ModelTree = new CPlugModelTree;
    const CMwNodRef<CPlugModelTree> fence(new CPlugModelTree), house(new CPlugModelTree);
    model->ModelTree->AddChild(fence.Get());
    model->ModelTree->AddChild(house.Get());
    fence->Location = At(3);
    fence->Surfaces = { { MakeObstacle(), At(4) }, {} }; // the second surface is null, as if the file had lost it
    // An entry without a mesh. Like the null surface above, it must neither give a visual nor be
    // reported as an error.
    fence->LodMeshes.emplace_back();
    house->LodMeshes = { { new CPlugModelLodMesh(MakeCube().Get()), {} } };
    house->Surfaces = { { MakeObstacle(), {} }, { MakeObstacle(), At(5) } };

    CFastStringInt error;
    const auto tree = ConvertModelTree(*model, {}, &error);
    EXPECT_TRUE(error.empty()) << ToUtf8(error);
    // The root has no surface of its own but must still carry the flag, because there are surfaces
    // below it.
    EXPECT_TRUE(tree->Flags.IsCollidable);
    ASSERT_EQ(tree->GetChilds().size(), 2u);

    const CPlugTree& fenceTree = *tree->GetChilds()[0];
    EXPECT_TRUE(fenceTree.Surface && fenceTree.GetChilds().empty());
    // The only surface goes into the node's own tree instead of a child, so both locations are
    // combined: 3 + 4 = 7.
    EXPECT_EQ(fenceTree.Location, At(7));
    const CPlugTree& houseTree = *tree->GetChilds()[1];
    EXPECT_TRUE(houseTree.Surface && houseTree.Visual);
    // The surface without an offset shares the tree with the visual. The one at 5 needs another
    // location, so it gets a child tree.
    ASSERT_EQ(houseTree.GetChilds().size(), 1u);
    EXPECT_TRUE(houseTree.GetChilds()[0]->Surface);
    EXPECT_EQ(houseTree.GetChilds()[0]->Location, At(5));

    // With IsPrepareTree, the collision meshes of each node are merged into one.
    const auto prepared = ConvertModelTree(*model, { .IsPrepareTree = true }, &error);
    EXPECT_TRUE(prepared->GetChilds()[1]->Surface && prepared->GetChilds()[1]->GetChilds().empty());
}

// A negative scale turns the corner order of triangles around. The wheel is not mirrored itself
// but inherits this from its parent, so both nodes need the correction.
TEST(ModelToSolid, TrianglesOfMirroredNodesFaceOutwards)
{
    const CMwNodRef<CPlugModel> model(new CPlugModel);
    model->ModelTree = new CPlugModelTree;
    const CMwNodRef<CPlugModelTree> left(new CPlugModelTree), wheel(new CPlugModelTree);
    model->ModelTree->AddChild(left.Get());
    left->AddChild(wheel.Get());
    // An odd number of negative factors mirrors; the 2 adds uneven scaling on top.
    left->Location.SetDiagTrans({ -1, 1, 2 }, { 3, 0, 0 });
    wheel->Location = At(4);
    for (const auto& node : { left, wheel }) node->LodMeshes = { { new CPlugModelLodMesh(MakeCube().Get()), {} } };

    CFastStringInt error;
    const auto tree = ConvertModelTree(*model, { .IsPrepareTree = true }, &error);
    const CPlugTree &leftTree = *tree->GetChilds().at(0), &wheelTree = *leftTree.GetChilds().at(0);
    // The wheel's origin lies at 4 inside the mirrored node, which gives 4 * -1 + 3 = -1 in the
    // root.
    EXPECT_EQ(GmVec3().MultIso4(wheelTree.GetLocationToAncestor()), (GmVec3{ -1, 0, 0 }));
    for (const CPlugTree* part : { &leftTree, &wheelTree }) {
        EXPECT_FALSE(part->Location.IsMirroring());
        const auto& visual = static_cast<const CPlugVisualIndexedTriangles&>(*part->Visual);
        const auto vertices = visual.GetVertexArray();
        const auto corners = visual.GetIndexArray();
        for (size_t i = 0; i < corners.size(); i += 3) {
            const GmVec3 &a = vertices[corners[i]].Pos, &b = vertices[corners[i + 1]].Pos,
                         &c = vertices[corners[i + 2]].Pos;
            // The cross product is the normal that follows from the corner order. In a cube it
            // points outwards if it goes the same way as the line from the centre to a corner.
            EXPECT_GT(Dot(Cross(b - a, c - a), a - part->Visual->GetBBox().Center), 0);
        }
    }
}
