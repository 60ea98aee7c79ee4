/*
 * Builds shells from the faces of a box and from a long row of quads, and compares records,
 * vertices and tree values with results worked out by hand. The corner normals of one face are
 * changed first, to cover a leaning normal and one that cannot be used.
 */
#include "hms/physics/quad_shell.h"

#include "core/gm/gm_plane.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_quads.h"

#include <gtest/gtest.h>

TEST(QuadShell, GivesEachQuadABox)
{
    const CMwNodRef quads = new CPlugVisualQuads;
    quads->AddBoxFaces({ {}, { 1, 2, 3 } }, {});
    const std::span top = quads->GetVertexArray().subspan(3 * 4, 4);
    top[0].Normal = { 0.6f, 0.8f, 0 };
    top[1].Normal = { 1, 0, 0 }; // this normal lies in the plane of the quad
    SHmsQuadShell shell;
    shell.IsEnabled = true, shell.OutwardThickness = 4, shell.InwardThickness = 1;
    shell.Build(quads.Get());

    const auto& [visual, records] = shell.GroupsByAxis[1];
    ASSERT_EQ(records.size(), 2u);
    // The bottom face lies at y = -2. Going 4 outwards and 1 inwards, its box reaches from -6 to
    // -1.
    EXPECT_EQ(records[0].Box, (GmBoxAligned{ { 0, -3.5f, 0 }, { 1, 2.5f, 3 } }));
    EXPECT_EQ(std::pair(records[1].FirstIndexPair, records[1].FirstVertex), std::pair(18u, 8u));
    EXPECT_EQ(visual->GetIndexCount(), 72u);
    const auto positions = visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    // Vertices 8 to 15 belong to the second box, and its outer corners begin at 12.
    EXPECT_EQ(positions[12], (top[0].Pos + GmVec3{ 3, 4, 0 }));
    EXPECT_EQ(positions[9], (top[1].Pos - GmVec3{ 0, 1, 0 }));
    EXPECT_EQ(visual->FindVertexData<GmPlane>(EPlugVertexUsage::TexCoord0)[12], (GmPlane{ { 0, 1, 0 }, -2 }));
    GmBoxTreeBoxQuery query(shell.Tree, { { 0, 5, 0 }, {} });
    ASSERT_TRUE(query.Next());
    EXPECT_EQ(query.Current, 1u * 4 + 1);

    shell.IsEnabled = false;
    shell.Build(quads.Get());
    EXPECT_TRUE(shell.Tree.Nodes.empty());
}

TEST(QuadShell, DrawsNoMoreQuadsThanIndicesCanAddress)
{
    const CMwNodRef quads = new CPlugVisualQuads;
    quads->SetVertexCount(4 * 8193);
    for (u32 i = 0; i < 8193; ++i) quads->WriteQuad({ float(i), 0, 0 }, 1, 1, {}, 4 * i);
    SHmsQuadShell shell;
    shell.IsEnabled = true;
    shell.Build(quads.Get());
    // The last quad has a record although it is not drawn.
    EXPECT_EQ(shell.GroupsByAxis[1].Quads.size(), 8193u);
    EXPECT_EQ(shell.GroupsByAxis[1].Visual->GetIndexCount(), 8192u * 36);
}
