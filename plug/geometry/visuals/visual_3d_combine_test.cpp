/*
 * Checks that visuals joined into one keep separate ranges, adapt to a common format and are
 * refused when they cannot fit. MakeSquare builds flat squares whose height serves as a label, so
 * that HeightOf can tell which sub-visual stands where. ExpectWhole compares these heights with
 * the index and vertex ranges, counting on 4 vertices and 6 indices for each square. Several tests
 * change one target step by step, so later expectations rest on earlier calls.
 */
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// Returns a square with sides of length 1, which lies at `height` and has `layers` layers of texture coordinates.
CMwNodRef<CPlugVisualIndexedTriangles> MakeSquare(float height, u32 layers, u32 cells = 1)
{
    auto visual = MakeSurface(cells, cells, [&](float u, float v) { return GmVec3{ u, v, height }; });
    while (visual->GetTexCoordLayerCount() < layers) visual->AddTexCoordLayer();
    visual->ComputeNormals();
    return visual;
}

float HeightOf(const CPlugVisual3D& visual, u32 subVisual)
{
    return visual.GetVertexArray()[visual.SubVisuals[subVisual].FirstVertex].Pos.z;
}

// Checks that the sub-visuals have these heights, and that each triangle only uses vertices of its own sub-visual.
void ExpectWhole(CPlugVisualIndexedTriangles& visual, std::initializer_list<float> heights)
{
    ASSERT_EQ(visual.SubVisuals.size(), heights.size());
    for (u32 i = 0; float height : heights) EXPECT_EQ(HeightOf(visual, i++), height);
    ASSERT_EQ(visual.GetVertexCount(), 4 * heights.size());
    ASSERT_EQ(visual.GetIndexCount(), 6 * heights.size());
    // Index 7 belongs to the second square, since 7 / 6 is 1, so it has to name one of the
    // vertices 4 to 7.
    for (u32 i = 0; i < visual.GetIndexCount(); ++i) EXPECT_EQ(visual.GetIndices()[i] / 4, i / 6u);
    for (const SPlugSubVisual& part : visual.SubVisuals) EXPECT_EQ(part.FirstIndex, part.FirstVertex / 4 * 6);
    EXPECT_TRUE(LoadFile<CPlugVisualIndexedTriangles>(SaveFile(visual)));
}

} // namespace

TEST(Combine, InsertsAndRemovesSubVisuals)
{
    CPlugVisualIndexedTriangles visual;
    const auto square = MakeSquare(0, 1);
    const auto at = [&](float height) {
        SPlugVisualMergeEntry entry{ square.Get() };
        entry.Location.Transl.z = height;
        return entry;
    };
    ASSERT_TRUE(visual.AppendVisual(at(2)));
    ASSERT_TRUE(visual.AppendVisual(at(4)));
    ExpectWhole(visual, { 2, 4 });
    ASSERT_TRUE(visual.InsertVisual(at(3), 1));
    ASSERT_TRUE(visual.InsertVisual(at(1), 0));
    ExpectWhole(visual, { 1, 2, 3, 4 });
    // The box holds its center and half its size: heights from 1 to 4 give 2.5 and 1.5 in z.
    EXPECT_EQ(visual.GetBBox(), GmBoxAligned({ { 0.5f, 0.5f, 2.5f }, { 0.5f, 0.5f, 1.5f } }));
    visual.RemoveSubVisual(1);
    ExpectWhole(visual, { 1, 3, 4 });
    // The last sub-visual has no successor whose start marks its end, so its range runs to the
    // vertex and index counts.
    visual.RemoveSubVisual(2);
    ExpectWhole(visual, { 1, 3 });
}

TEST(Combine, ExistingGeometryBecomesASubVisual)
{
    const auto visual = MakeSquare(1, 1), other = MakeSquare(2, 1);
    // The target has no sub-visuals yet, so its own square must first get an entry starting at
    // index 0 and vertex 0.
    ASSERT_TRUE(visual->AppendVisual({ other.Get() }));
    ExpectWhole(*visual, { 1, 2 });
}

TEST(Combine, KeepsOnlyVertexDataThatAllVisualsHave)
{
    const auto two = MakeSquare(1, 2), one = MakeSquare(2, 1);
    two->ComputeTangents(0, true, true);
    CPlugVisualIndexedTriangles visual;
    SPlugVisualMergeEntry entries[] = { { two.Get() }, { one.Get() } };
    ASSERT_TRUE(visual.MergeVisuals(entries));
    EXPECT_EQ(visual.GetTexCoordLayerCount(), 1u);
    EXPECT_FALSE(visual.FindVertexData<GmVec3>(EPlugVertexUsage::TangentU));
    one->ComputeTangents(0, true, true);
    // A quarter turn about z leaves the heights alone but carries a tangent along x to y.
    entries[0].Location.RotateZ(kPi / 2);
    ASSERT_TRUE(visual.MergeVisuals(entries));
    ExpectWhole(visual, { 1, 2 });
    EXPECT_LT(Length(visual.FindVertexData<GmVec3>(EPlugVertexUsage::TangentU)[0] - GmVec3(0, 1, 0)), 1e-5f);
}

TEST(Combine, RefusesMoreVerticesThanIndicesCanAddress)
{
    const auto large = MakeSquare(1, 1, 200), small = MakeSquare(2, 1); // `large` has 40401 vertices
    CPlugVisualIndexedTriangles visual;
    ASSERT_TRUE(visual.AppendVisual({ large.Get() }));
    const std::vector<u8> before = Save(visual);
    const SPlugVisualMergeEntry entries[] = { { small.Get() }, { large.Get() }, { large.Get() } };
    // Together 4 + 40401 + 40401 = 80806 vertices exceed the limit of 65536. This is checked
    // before the target is cleared, so its saved bytes stay the same.
    EXPECT_FALSE(visual.MergeVisuals(entries));
    EXPECT_FALSE(visual.AppendVisual({ large.Get() }));
    EXPECT_TRUE(Save(visual) == before);
}

// Each visual has its own list of joints, so the combined one has to number them anew.
TEST(Combine, SkinsKeepTheirJoints)
{
    const auto makeSkinned = [](std::vector<const char*> joints) {
        auto visual = MakeSquare(1, 1);
        visual->SetSkinInfluenceCount(2);
        for (const char* name : joints) visual->GetSkin()->Joints.push_back({ CMwId(name), 0 });
        // The first byte of each vertex's 8 is a joint number; here it names the last joint in the
        // list.
        for (size_t i = 0; i < visual->GetSkin()->Vertices.size(); i += 8)
            visual->GetSkin()->Vertices[i] = u8(joints.size() - 1);
        return visual;
    };
    const auto body = makeSkinned({ "Root", "Left" }), hand = makeSkinned({ "Right", "Left", "Right2" });
    const SPlugVisualMergeEntry entries[] = { { body.Get() }, { hand.Get() } };
    CPlugVisualIndexedTriangles merged;
    // The joined list is Root, Left, Right, Right2, so joint 2 of `hand` becomes 3. This merge has
    // to come before the append, which changes `body` itself.
    ASSERT_TRUE(merged.MergeVisuals(entries));
    ASSERT_TRUE(body->AppendVisual({ hand.Get() }));
    for (CPlugVisual3D* visual : { &merged, body.Get() }) {
        const SPlugVisualSkin& skin = *visual->GetSkin();
        for (u32 i = 0; i < 8; ++i)
            EXPECT_EQ(skin.Joints.at(skin.Vertices[i * 8]).Name.GetText(), i < 4 ? "Left" : "Right2") << i;
    }

    const auto plain = MakeSquare(1, 1), crowd = makeSkinned({ "Root" });
    for (u32 i = 0; i < 254; ++i) crowd->GetSkin()->Joints.push_back({ CMwId("Joint" + std::to_string(i)), 0 });
    EXPECT_FALSE(body->AppendVisual({ plain.Get() }));
    // By now `body` has 4 joints and `crowd` has 255, with Root in common: 4 + 254 = 258 is more
    // than 256.
    EXPECT_FALSE(body->AppendVisual({ crowd.Get() }));
}
