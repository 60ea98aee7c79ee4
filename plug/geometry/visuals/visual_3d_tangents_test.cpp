/*
 * Checks ComputeTangents on surfaces whose tangents are known: a torus with a partly mirrored
 * texture, a constant texture, and a mesh of two frames. The lists from FindVertexData refer to
 * the visual's own data, so the tests change texture coordinates through them, and fetch the
 * tangents anew after each computation.
 */
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

GmVec3 Direction(GmVec3 v)
{
    EXPECT_TRUE(v.Normalize());
    return v;
}

GmVec3 TorusAlongU(GmVec2 at) { return Direction(TorusAt(at.x + 0.001f, at.y) - TorusAt(at.x - 0.001f, at.y)); }
GmVec3 TorusAlongV(GmVec2 at) { return Direction(TorusAt(at.x, at.y + 0.001f) - TorusAt(at.x, at.y - 0.001f)); }

} // namespace

// The texture runs round the torus and back, so that one half shows it mirrored. If only one of the two tangents is
// wanted, it points against the texture on that half.
TEST(Tangents, FollowTheTextureOfATorus)
{
    const auto visual = MakeSurface(64, 48, TorusAt);
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    // Keeps the original coordinates, since the loop overwrites them and the torus directions are
    // still needed at the old places.
    std::vector<GmVec2> at;
    for (GmVec2& uv : uvs) {
        at.push_back(uv);
        // Folds u at the middle: 0.25 and 0.75 both become 0.5, and beyond 0.5 the texture runs
        // backwards.
        uv.x = uv.x <= 0.5f ? 2 * uv.x : 2 - 2 * uv.x;
    }
    for (u32 i = 0; i < uvs.Count; ++i)
        visual->GetVertexArray()[i].Normal = Cross(TorusAlongU(at[i]), TorusAlongV(at[i]));

    const struct {
        bool WantsU, WantsV;
    } cases[] = { { true, true }, { true, false }, { false, true } };
    for (const auto& [wantsU, wantsV] : cases) {
        CFastString report;
        ASSERT_TRUE(visual->ComputeTangents(0, wantsU, wantsV, &report));
        EXPECT_TRUE(report.ends_with("  1.54% of the tangents were mirrored\r\n")) << report; // 49 of 3185 vertices
        const auto tangentsU = visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentU);
        const auto tangentsV = visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentV);
        EXPECT_EQ(tangentsU.Count, wantsU ? uvs.Count : 0);
        EXPECT_EQ(tangentsV.Count, wantsV ? uvs.Count : 0);
        for (u32 i = 0; i < uvs.Count; ++i) {
            // In the column at 0.5, triangles of both halves pull u in opposite directions. The
            // next columns, 1/64 away, are still checked.
            if (std::fabs(at[i].x - 0.5f) < 0.01f) continue;
            const float side = at[i].x < 0.5f ? 1.f : -1.f;
            if (wantsU) {
                // A lone u tangent is Cross(AlongV, normal), and folding u leaves AlongV as it
                // was, so the tangent keeps its direction on both halves. With both wanted,
                // SetTangentFrame turns it to follow the texture.
                ASSERT_GT(Dot(tangentsU[i], TorusAlongU(at[i]) * (wantsV ? side : 1)), 0.99f) << i;
            }
            if (wantsV) {
                // Here the lone tangent comes from AlongU, which the fold reverses, so it flips on
                // the mirrored half.
                ASSERT_GT(Dot(tangentsV[i], TorusAlongV(at[i]) * (wantsU ? 1 : side)), 0.99f) << i;
            }
        }
    }
}

TEST(Tangents, AreZeroIfTextureCoordinatesAreConstant)
{
    const auto visual = MakeSurface(4, 4, TorusAt);
    CFastString report = "as it was";
    EXPECT_FALSE(visual->ComputeTangents(1, true, true, &report));
    ASSERT_TRUE(visual->ComputeTangents(0, true, true, &report));
    EXPECT_EQ(report, "as it was");
    for (GmVec2& uv : visual->FindVertexData<GmVec2>(TexCoordUsage(0))) uv = { 0.5f, 0.5f };
    ASSERT_TRUE(visual->ComputeTangents(0, true, true, &report));
    EXPECT_EQ(report, "  100% of the tangents could not be computed\r\n");
    // SetTangents returns before writing if the sum is nothing, so the zeros that ComputeTangents
    // filled in remain.
    for (const GmVec3& tangent : visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentU))
        EXPECT_EQ(tangent, GmVec3());
}

// The mesh has two frames. They share the indices, but each has vertices of its own.
TEST(Tangents, AreComputedSeparatelyForEachFrame)
{
    const auto visual = MakeSurface(1, 1, [](float u, float v) { return GmVec3{ u, v, 0 }; });
    visual->SetVertexCount(8);
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    const auto vertices = visual->GetVertexArray();
    for (u32 i = 0; i < 4; ++i) {
        uvs[i + 4] = uvs[i];
        vertices[i].Normal = { 0, 0, 1 };
        vertices[i + 4] = { { 0, vertices[i].Pos.y, -vertices[i].Pos.x }, { 1, 0, 0 }, {} };
    }
    // Both frames read indices 0 to 5, but the second adds 4 to each: its index 2 means vertex 6.
    visual->FrameIndexRanges = { { 0, 0, 6 }, { 4, 0, 6 } };
    ASSERT_TRUE(visual->ComputeTangents(0, true, true));
    const auto tangents = visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentU);
    EXPECT_EQ(tangents[0], GmVec3(1, 0, 0));
    EXPECT_EQ(tangents[4], GmVec3(0, 0, -1));
}
