/*
 * Builds small trees of several CPlugTree kinds and checks the points, boxes, counts and flags
 * that result. The frustum tests take a view from LookDown, pass it to UpdateForView and read back
 * the grid that it filled. Where a tree has to survive saving, loading or copying, its saved bytes
 * are compared, which also covers fields that no test names.
 */
#include "core/class_registry.h"
#include "plug/geometry/tree_frustum.h"
#include "plug/geometry/tree_view_dep.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/tree_visual_plane.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/shading/shader.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Returns the view from a height of 10, looking down by an angle in radians.
SPlugTreeView LookDown(float angle)
{
    SPlugTreeView view;
    view.Frustum.SetPerspectiveFovY(60, 1, 0.1f, 100);
    view.Camera.RotateX(angle);
    view.Camera.Transl = { 0, 10, 0 };
    return view;
}

} // namespace

TEST(TreeFrustum, CoversTheGroundInView)
{
    const CMwNodRef<CPlugTreeFrustum> tree(new CPlugTreeFrustum);
    tree->ResetGrid(1, 1, 20, 20);
    auto* const grid = static_cast<CPlugVisualGrid*>(tree->Visual.Get());
    const auto extent = [&] {
        grid->ComputeBBox();
        return grid->GetBBox();
    };

    SPlugTreeView down = LookDown(kPi / 2);
    tree->UpdateForView(down);
    EXPECT_TRUE(down.IsShown);
    // The edge of the view is 30 degrees off its axis, so from a height of 10 it meets the ground
    // 10 * tan 30 = 5.77 away. UpdateForView widens the view by 1.02 in x and 1.2 in z, which
    // gives 5.89 and 6.93.
    EXPECT_NEAR(extent().HalfDiag.x, 10 * std::tan(kPi / 6) * 1.02f, 0.01f);
    EXPECT_NEAR(extent().HalfDiag.z, 10 * std::tan(kPi / 6) * 1.2f, 0.01f);
    const auto uvs = grid->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    for (u32 i = 0; i < uvs.Count; ++i) {
        const GmVec3 point = grid->GetVertexArray()[i].Pos;
        EXPECT_NEAR(point.y, 0, 1e-4f);
        EXPECT_EQ(uvs[i], GmVec2(point.x, point.z));
    }

    SPlugTreeView ahead = LookDown(0); // looks straight ahead, so that the horizon is in the middle of the view
    tree->UpdateForView(ahead);
    EXPECT_TRUE(ahead.IsShown);
    // The upper rays miss the ground, so each far corner lies FarZ = 1000 beyond the near corner
    // on its side. That direction also leads sideways, so the depth is only about 14 + 862 = 876.
    EXPECT_GT(extent().Max().z, 800);

    // All four rays point above the horizon, so UpdateForView returns before it fills the grid.
    SPlugTreeView up = LookDown(-kPi / 2);
    tree->UpdateForView(up);
    EXPECT_FALSE(up.IsShown);
    EXPECT_GT(extent().Max().z, 800) << "the grid stays as it was";
}

TEST(TreeFrustum, ResetGridRoundsAndLimitsPointCounts)
{
    const CMwNodRef<CPlugTreeFrustum> tree(new CPlugTreeFrustum);
    // 0 visuals become 1. The 37 points are shared by 2 visuals: 37 / 2 = 18 each, so 36 in all.
    tree->ResetGrid(0, 2, 50, 37);
    EXPECT_EQ(Member<u32>(*tree, "NbVisualX"), 1u);
    EXPECT_EQ(Member<u32>(*tree, "NbPointZ"), 36u);
    EXPECT_EQ(tree->GetChilds().size(), 2u);
    const std::vector<u8> file = SaveFile(*tree);
    const auto loaded = LoadFile<CPlugTreeFrustum>(file);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(SaveFile(*loaded), file);
    // The total is cut to 1024 before it is shared, so each of the 64 visuals gets 16 points.
    tree->ResetGrid(64, 1, 0xFFFFFFFF, 2);
    EXPECT_EQ(Member<u32>(*tree, "NbPointX"), 1024u) << "each number has its bound, and so have all together";
}

TEST(TreeFrustum, UpdatingACopyLeavesTheOriginalUnchanged)
{
    const CMwNodRef<CPlugTreeFrustum> tree(new CPlugTreeFrustum);
    tree->ResetGrid(1, 1, 4, 4);
    u32 fillCount = 0;
    tree->AfterFillHook = [&](CPlugTreeFrustum&) { ++fillCount; };
    const CMwNodRef<CPlugTree> copy = tree->DeepCopy();
    const std::vector<u8> before = Save(*tree);
    // The copy has the hook too, so filling its grid raises `fillCount`. At 1 radian, about 57
    // degrees, even the upper rays, some 35 degrees higher, meet the ground.
    SPlugTreeView view = LookDown(1);
    copy->UpdateForView(view);
    EXPECT_EQ(fillCount, 1u);
    EXPECT_EQ(ToHex(Save(*tree)), ToHex(before));
}

TEST(TreeVisualPlane, DrawsLinesOverARectangle)
{
    const CMwNodRef<CPlugTreeVisualPlane> tree(new CPlugTreeVisualPlane);
    tree->SetDefault();
    const auto& quads = static_cast<const CPlugVisualQuads&>(*tree->GetChilds()[0]->Visual);
    const auto& lines = static_cast<const CPlugVisualLines&>(*tree->GetChilds()[1]->Visual);
    EXPECT_EQ(lines.GetVertexCount(), 28u);
    EXPECT_EQ(tree->BBox, GmBoxAligned({ {}, { 2.5f, 2.5f, 0 } }));
    for (const auto& vertex : quads.GetVertexArray()) {
        EXPECT_EQ(vertex.Pos.z, -0.01f);
        EXPECT_EQ(vertex.Normal, GmVec3(0, 0, 1));
    }
    CPlugTreeVisualPlane::SPlane plane;
    plane.Margin = { 0.5f, 0 };
    tree->SetPlane(plane);
    // `lines` was taken before SetPlane, so SetPlane has to refill the same visual. Two vertices
    // make a line: 14 lines become 13.
    EXPECT_EQ(lines.GetVertexCount(), 26u);
    EXPECT_EQ(lines.GetVertexArray()[8].Pos, GmVec3(-1, -2.5f, 0));
    EXPECT_EQ(CPlugTreeVisualPlane::GetLineCount(5, 0, 0), 0u);
    EXPECT_TRUE(LoadFile<CPlugTree>(SaveFile(*tree)));

    const CMwNodRef<CPlugTree> grider = NodAs<CPlugTree>(CreateNodByClassId(0x09007000));
    ASSERT_TRUE(grider);
    const CPlugTree& drawn = *grider->GetChilds()[1];
    EXPECT_TRUE(drawn.Shader->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0));
}

TEST(TreeViewDep, RenderBeforeRunsTheCallbackOfTheOwner)
{
    const CMwNodRef<CPlugTreeViewDep> tree(new CPlugTreeViewDep);
    SPlugTreeView view;
    // Without a callback this has to do nothing, because calling an empty std::function would
    // throw.
    tree->RenderBefore(view);
    tree->SetRenderCallback([](CPlugTreeViewDep&, SPlugTreeView& seen) { seen.IsShown = false; });
    EXPECT_TRUE(tree->Flags.UseRenderBefore);
    tree->RenderBefore(view);
    EXPECT_FALSE(view.IsShown);

    // Files hold `tree` as a CPlugTree, because its class has no factory. Copies of `parent` have a CPlugTree in its
    // place, too.
    const CMwNodRef<CPlugTree> parent(new CPlugTree);
    parent->AddChild(tree.Get());
    const std::vector<u8> file = SaveFile(*parent);
    const CMwNodRef<CPlugTree> loaded = LoadFile<CPlugTree>(file);
    ASSERT_TRUE(loaded);
    for (const CMwNodRef<CPlugTree>& copy : { loaded, parent->DeepCopy() })
        EXPECT_EQ(ToHex(SaveFile(*copy)), ToHex(file));

    tree->SetRenderCallback({});
    EXPECT_FALSE(tree->Flags.UseRenderBefore);
}

// In files, a CPlugTreeVisualMip may have up to 1000 levels. More are refused, because each one has to be sorted in.
TEST(TreeVisualMip, RefusesFilesWithMoreThan1000Levels)
{
    // Saving has no limit, so a file with 1001 levels can be written, and Load is what refuses it.
    for (const u32 count : { 1000u, 1001u }) {
        const CMwNodRef<CPlugTreeVisualMip> mip = new CPlugTreeVisualMip;
        for (u32 i = 0; i < count; ++i) mip->AddLevel(new CPlugTree, float(i));
        const CMwNodRef<CPlugTreeVisualMip> loaded = new CPlugTreeVisualMip;
        EXPECT_EQ(Load(*loaded, Save(*mip)), count == 1000);
    }
}
