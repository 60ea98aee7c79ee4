/*
 * Builds sprite trees as quads and as frames, then checks corners, texture coordinates and
 * indices. Several calls work on the same tree, so they also test how the visual of an earlier
 * call is reused, replaced or cut down.
 */
#include "plug/geometry/sprite_tree.h"

#include "plug/geometry/visuals/visual_2d.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "tests/nearly.h"

static GmVec2 GetUv(const CPlugTree& tree, u32 vertex)
{
    return tree.Visual->FindVertexData<GmVec2>(TexCoordUsage(0))[vertex];
}

TEST(SpriteTree, ShowsOneCellOfAnImage)
{
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    CMwNodRef<CPlugTree> tree;
    // The margins leave out half a texel on each side, for an image of 64 by 32 texels.
    ASSERT_TRUE(BuildSpriteTree(
        &tree, image.Get(),
        { .Position = { 1, 2, 0 }, .Cell = 5, .Columns = 4, .Rows = 2, .CellExtension = { -0.5f / 64, -0.5f / 32 } }));
    EXPECT_EQ(tree->Shader->FindSampler("Diffuse")->Bitmap->Image, image);
    EXPECT_TRUE(tree->Shader->RenderFlags.IsAlphaBlended && tree->Visual->GetFlags().UseVertexColor);
    const auto corners = dynamic_cast<CPlugVisualQuads2D&>(*tree->Visual).GetVertexArray();
    ASSERT_EQ(corners.size(), 4u);
    // The default size of 0.1 puts each side 0.05 from the middle. Vertex 0 is on the left of the
    // screen, which is +x.
    EXPECT_NEARLY(corners[0].Pos, (GmVec2{ 1.05f, 1.95f }));
    // Cell 5 in a grid of 4 columns is column 1, row 1, which covers the texels 16 to 32 in both
    // directions.
    EXPECT_NEARLY(GetUv(*tree, 0), (GmVec2{ 16.5f / 64, 16.5f / 32 }));
    EXPECT_NEARLY(GetUv(*tree, 3), (GmVec2{ 31.5f / 64, 31.5f / 32 }));

    const CMwNodRef<CPlugTree> noPicture = tree;
    EXPECT_FALSE(BuildSpriteTree(&tree, noPicture.Get(), {}));
    EXPECT_FALSE(tree->Flags.IsVisible || tree->Visual);
    EXPECT_TRUE(BuildSpriteTree(&tree, image.Get(), {}) && tree->Flags.IsVisible);
}

TEST(SpriteTree, BordersShrinkIfTheFrameIsTooSmall)
{
    const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
    CMwNodRef<CPlugTree> tree;
    // Leaves a visual of quads in the tree, which the first frame must replace by indexed
    // triangles.
    BuildSpriteTree(&tree, shader.Get(), {});
    // The frame is 1 high, but its two borders need 2.
    SPlugSprite frame = { .Size = { 10, 1 },
                          .Position = { 0, 0, 3 },
                          .TextureBordersPercentX = 40,
                          .TextureBordersPercentY = 40,
                          .BorderSize = { 1, 1 } };
    for (frame.SlotInVisual = 0; frame.SlotInVisual < 2; ++frame.SlotInVisual)
        ASSERT_TRUE(BuildSpriteTree(&tree, shader.Get(), frame));
    auto& visual = dynamic_cast<CPlugVisualIndexedTriangles&>(*tree->Visual);
    ASSERT_EQ(visual.GetVertexCount(), 32u);
    ASSERT_EQ(visual.GetIndexCount(), 108u);
    // The last of the nine parts starts at row 2, column 2 of slot 1, which is vertex 16 + 4 * 2 +
    // 2 = 26.
    EXPECT_EQ(std::vector(visual.GetIndices().end() - 6, visual.GetIndices().end()),
              (std::vector<u16>{ 26, 30, 31, 26, 31, 27 }));
    // Both are the vertex at row 1, column 1 of their slot. Along x it is at -5 + 1 = -4, with the
    // share 0.5 - 0.6 / 2 = 0.2. Along y only half of the borders fits, so it is at 0, with the
    // share 0.5 - (0.5 * 0.6 / 2 + 0.5 / 2) = 0.1.
    for (u32 vertex : { 5, 21 }) {
        EXPECT_NEARLY(visual.GetVertexArray()[vertex].Pos, (GmVec3{ -4, 0, 3 }));
        EXPECT_NEARLY(GetUv(*tree, vertex), (GmVec2{ 0.2f, 0.1f }));
    }

    // 16-bit indices reach 65536 vertices, which is 4096 slots of 16, so 4095 is the last slot
    // that works.
    frame.SlotInVisual = 4096;
    EXPECT_FALSE(BuildSpriteTree(&tree, shader.Get(), frame));
    // Building slot 0 cuts the visual back to one frame. `visual` still refers to it, because a
    // visual of the right kind is kept.
    ASSERT_TRUE(BuildSpriteTree(&tree, shader.Get(), { .Size = {}, .TextureBordersPercentX = 40 }));
    EXPECT_EQ(visual.GetVertexCount(), 16u);
    EXPECT_NEARLY(GetUv(*tree, 5), (GmVec2{ 0.2f, 0 }));
}
