/*
 * Tests the splitting with small lines and triangles at chosen places along the x axis, where the
 * expected cells are easy to work out. MakeThings builds the meshes; the tests then check the
 * number, order and contents of the parts.
 */
#include "plug/model/mesh/grid_splitting.h"

#include "plug/model/model_lod_mesh.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// A line or a flat triangle around each place on the x axis.
CMwNodRef<CPlugModelMesh> MakeThings(const std::vector<float>& places, bool areLines)
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    for (const float x : places) {
        const u32 first = mesh->GetVertexCount();
        // The offsets along x add up to 0, so the center of the triangle, like the middle of the
        // line between the first two corners, has exactly the given x.
        for (const GmVec3& corner : { GmVec3(-0.25f, 0, 0), GmVec3(0.25f, 0, 0), GmVec3(0, 0, 0.25f) })
            mesh->Positions.push_back(corner + GmVec3(x, 0, 0));
        if (areLines) {
            mesh->Lines.push_back({ first, first + 1 });
            mesh->LineColors.emplace_back();
            continue;
        }
        // The new polygon's corners are the last three of the group, and are filled in from its
        // end.
        mesh->AddPolygon(3);
        for (u32 corner = 0; corner < 3; ++corner)
            *(mesh->PolyGroups[0].VertexIndices.end() - 3 + corner) = first + corner;
    }
    return mesh;
}

} // namespace

// The near level has things in the cells 0, 1 and -1, which are 10 wide, the farther level only in cell 1.
TEST(MeshGridSplitting, MakesOneLodMeshForEachOccupiedCell)
{
    for (const bool areLines : { false, true }) {
        // The places 3 and 4 share cell 0, 13 is in cell 1 and -0.5 in cell -1. Cells are numbered
        // as they are found, so the parts come in the order 0, 1, -1.
        CPlugModelLodMesh lodMesh(MakeThings({ 3, 13, -0.5f, 4 }, areLines).Get());
        lodMesh.Levels.resize(2);
        lodMesh.Levels[0].Distance = 50;
        lodMesh.Levels[1].Meshes.push_back({ MakeThings({ 12 }, areLines), {} });
        // The sizes of 0 leave y and z uncut.
        lodMesh.OptimSplitGridCellSize = { 10, 0, 0 };

        const auto parts = SplitLodMeshByGrid(lodMesh, {});
        ASSERT_EQ(parts.size(), 3u);
        std::vector<float> firstPlaces;
        std::vector<u32> counts;
        for (const auto& part : parts) {
            EXPECT_EQ(part->Levels[0].Distance, 50);
            const CPlugModelMesh& mesh = *part->Levels[0].Meshes[0].Nod;
            // The first corner lies 0.25 before its place, so this restores the place of the first
            // thing in the part.
            firstPlaces.push_back(mesh.Positions[0].x + 0.25f);
            counts.push_back(areLines ? u32(mesh.Lines.size()) : mesh.GetPolyCount());
        }
        EXPECT_EQ(firstPlaces, (std::vector<float>{ 3, 13, -0.5f }));
        EXPECT_EQ(counts, (std::vector<u32>{ 2, 1, 1 }));
        // The farther level has only the thing at 12, in cell 1. The part for cell 0 keeps the
        // slot, but without a mesh.
        EXPECT_FALSE(parts[0]->Levels[1].Meshes[0].Nod);
        EXPECT_TRUE(parts[1]->Levels[1].Meshes[0].Nod);
    }
}

TEST(MeshGridSplitting, GridForPolygonsLiesInTheSpaceOfTheModel)
{
    CPlugModelLodMesh lodMesh(MakeThings({ 3, 4 }, false).Get());
    lodMesh.OptimSplitGridCellSize = { 10, 10, 10 };
    GmIso4 moved;
    // Moves the centers from 3 and 4 to 9.5 and 10.5, on either side of the border at 10. Unmoved,
    // both are in cell 0.
    moved.Transl.x = 6.5f;
    EXPECT_EQ(SplitLodMeshByGrid(lodMesh, {}).size(), 1u);
    EXPECT_EQ(SplitLodMeshByGrid(lodMesh, moved).size(), 2u);
}

TEST(MeshGridSplitting, PolygonsAtNanPositionsGetACellOfTheirOwn)
{
    CPlugModelLodMesh lodMesh(MakeThings({ 3, NAN, 4, NAN }, false).Get());
    lodMesh.OptimSplitGridCellSize = { 10, 0, 0 };
    // The places 3 and 4 share cell 0. Both NaN places are limited to the lowest cell number, so
    // they share the second part.
    EXPECT_EQ(SplitLodMeshByGrid(lodMesh, {}).size(), 2u);
}
