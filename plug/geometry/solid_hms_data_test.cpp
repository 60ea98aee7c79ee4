/*
 * Tests the flat triangle data of a solid: how trees are merged and placed, which trees are left
 * out, and whether the box tree finds the right triangles. Small squares give results that can be
 * worked out by hand. The last test uses turned surfaces at random places and compares the box
 * tree with a plain loop over the triangles. A fixed seed makes its numbers the same on each run.
 */
#include "plug/geometry/solid_hms_data.h"

#include "core/gm/gm_random.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_visual_mip.h"
#include "tests/light_mapped.h"
#include "tests/nearly.h"
#include "tests/surfaces.h"

// Four vertices and two triangles, facing +z.
static CMwNodRef<CPlugVisualIndexedTriangles> MakeSquare()
{
    return MakeSurface(1, 1, [](float u, float v) { return GmVec3{ u, v, 0 }; });
}

// The shader reads its light map through `layer`, which need not exist in the visual. The caller
// hands the new tree to a solid or a parent tree.
static CPlugTree* MakeTree(const CMwNodRef<CPlugVisualIndexedTriangles>& visual, s32 layer = 0)
{
    CPlugTree* const tree = new CPlugTree;
    tree->SetVisual(visual.Get(), MakeLightMappedShader(layer).Get());
    return tree;
}

TEST(SolidHmsData, CombinesVerticesAndTrianglesOfAllTrees)
{
    const auto square = MakeSquare(), flat = MakeSquare();
    const auto uvs = square->FindVertexData<GmVec2>(TexCoordUsage(0));
    // These values cover the ends of the range, the middle, a value above 1, a negative one and
    // one that is no number. The last two are expected as 0.
    uvs[0] = { 0, 1 };
    uvs[1] = { 0.5f, 1.5f };
    uvs[2] = { -0.25f, NAN };
    square->GetIndices().push_back(0); // an index that completes no triangle
    flat->SetVertexCount(3);
    flat->GetIndices() = { 0, 1, 2 };
    // Puts the three vertices on one line, so the triangle has no area and its plane stays all
    // zeros.
    flat->GetVertexArray()[2].Pos = { 2, 0, 0 };

    CPlugSolid solid;
    solid.SetTree(MakeTree(flat));
    solid.GetTree()->SetLocation({ GmMat3().SetRotYQuarterTurns(2), { 0, 5, 0 } });
    solid.AddChildTree(MakeTree(square));
    solid.GetTree()->GetChilds()[0]->SetLocation({ {}, { 0, 0, 3 } });
    const CPlugSolid_HmsData data(solid);

    // Children come before the visual of their parent, so the square has the vertices 0 to 3 and
    // the flat triangle 4 to 6.
    ASSERT_EQ(data.Vertices.size(), 7u);
    std::vector<u16> stored;
    for (const auto& [position, u, v] : std::span(data.Vertices).first(3)) stored.insert(stored.end(), { u, v });
    EXPECT_EQ(stored, (std::vector<u16>{ 0, 65535, 32768, 65535, 0, 0 }));
    // The corner 1, 1, 0 moves to z = 3 with its own tree. The half turn about y makes it -1, 1,
    // -3, and the root lifts it by 5.
    EXPECT_NEARLY(data.Vertices[3].Position, (GmVec3{ -1, 6, -3 }));
    ASSERT_EQ(data.Triangles.size(), 3u);
    // The half turn makes the normal point to -z. At z = -3 its product with a point is 3, so the
    // distance term is -3.
    EXPECT_NEARLY(data.Triangles[0].Plane, (GmPlane{ { 0, 0, -1 }, -3 }));
    EXPECT_EQ(data.Triangles[2].Indices, (std::array<u32, 3>{ 4, 5, 6 }));
    EXPECT_EQ(data.Triangles[2].Plane, GmPlane());
}

TEST(SolidHmsData, IncludesOnlyVisibleLightMappedTrees)
{
    CPlugSolid solid;
    CPlugSolid_HmsData data(solid);
    CPlugTree *const hidden = new CPlugTree, *const unlit = new CPlugTree, *const unshaded = new CPlugTree;
    hidden->Flags.IsVisible = false;
    hidden->AddChild(MakeTree(MakeSquare()));
    unlit->SetVisual(MakeSquare().Get());
    // Set directly instead of through SetVisual, for the case of a visual without a shader.
    unshaded->Visual = MakeSquare().Get();
    // Has no levels during the first Build, so the test also covers an empty list of levels.
    CPlugTreeVisualMip* const mip = new CPlugTreeVisualMip;
    // The surfaces only have layer 0. Layer 1 is missing in the visual, and -1 is no layer at all.
    for (CPlugTree* tree : std::initializer_list<CPlugTree*>{ hidden, unlit, unshaded, mip, MakeTree(MakeSquare(), 1),
                                                              MakeTree(MakeSquare(), -1) })
        solid.AddChildTree(tree);
    data.Build(solid.GetTree());
    EXPECT_TRUE(data.Vertices.empty() && data.TriangleTree.Nodes.empty() && data.TriangleTree.Bounds.IsEmpty());

    mip->AddLevel(MakeTree(MakeSquare()), 100);
    mip->AddLevel(MakeTree(MakeSurface(4, 3, TorusAt)), 10);
    data.Build(solid.GetTree());
    // The near level has 4 * 3 squares, so 24 triangles. The far level would add 2 more if it were
    // counted.
    EXPECT_EQ(data.Triangles.size(), 24u);
}

TEST(SolidHmsData, TriangleTreeMatchesASearchOfAllTriangles)
{
    u32 seed = 1;
    const auto random = [&] { return GmRandRealSeeded(&seed, -5, 5); };
    CPlugSolid solid;
    for (u32 i = 0; i < 5; ++i) {
        CPlugTree* const tree = MakeTree(MakeSurface(12, 6, TorusAt));
        tree->SetLocation({ GmMat3().RotateX(random()).RotateY(random()), { random(), random(), random() } });
        solid.AddChildTree(tree);
    }
    const CPlugSolid_HmsData data(solid);
    size_t foundCount = 0;
    for (u32 i = 0; i < 40; ++i) {
        // A centre and a half size, so the box is 2 units wide in each direction.
        const GmBoxAligned box = { { random(), random(), random() }, { 1, 1, 1 } };
        std::vector<u32> byTree, byLoop;
        for (GmBoxTreeBoxQuery query(data.TriangleTree, box); query.Next();) byTree.push_back(query.Current);
        for (u32 k = 0; k < data.Triangles.size(); ++k) {
            GmBoxAligned around;
            for (u32 index : data.Triangles[k].Indices) around.AddBox({ data.Vertices[index].Position, {} });
            if (around.Intersects(box)) byLoop.push_back(k);
        }
        // The query returns hits in the order of the tree, while the loop returns them in
        // ascending order.
        std::ranges::sort(byTree);
        EXPECT_EQ(byTree, byLoop);
        foundCount += byLoop.size();
    }
    // Without this, the comparison could pass on empty results alone.
    EXPECT_GT(foundCount, 100u);
}
