/*
 * Puts one wall of two triangles into the world through a tree and a scene location, then checks
 * what CollectDecalReceivers returns for each way of finding texture coordinates. All checks share
 * the same wall, shader and tree and change them step by step, so their order matters.
 */
#include "plug/geometry/decal_receivers.h"

#include "tests/light_mapped.h"
#include "tests/nearly.h"
#include "tests/surfaces.h"

TEST(DecalReceivers, FollowTheTextureCoordinatesOfTheirShader)
{
    // A wall of 2 by 3 that faces +z. The locations below put its upper right corner at (12, 23, 30) in the world.
    const auto wall = MakeSurface(1, 1, [](float u, float v) { return GmVec3{ 2 * u, 3 * v, 0 }; });
    wall->ComputeNormals();
    const auto shader = MakeLightMappedShader();
    CPlugBitmapApply& sampler = *shader->BitmapApply[0];
    // Among the cases below, only the blended mode applies this scale: 12 * 0.5 is 6 and 23 * 2 is
    // 46. WorldPosXY keeps 12 and 23.
    sampler.Bitmap->DefaultTexCoordScale = { 0.5f, 2 };
    CPlugTree root;
    CPlugTree& tree = *root.AddVisualChild(wall.Get());
    tree.Shader = shader.Get();
    tree.SetLocation({ {}, { 10, 20, 0 } });
    const GmIso4 location = { {}, { 0, 0, 30 } };

    const struct {
        const char* Mode;
        size_t VertexCount;
        GmVec2 Uv;
        GmVec3 Tangent;
    } cases[] = { { nullptr, 4, { 1, 1 }, {} },
                  { "WorldPosXY", 4, { 12, 23 }, { 0, 1, 0 } },
                  { "WorldPosXYblendZY", 6, { 6, 46 }, { 0, 1, 0 } } };
    for (const auto& [mode, vertexCount, uv, tangent] : cases) {
        sampler.GenerateUV = mode ? CMwId(mode) : CMwId();
        const std::vector<SDecalReceiver> receivers = CollectDecalReceivers(root, location);
        ASSERT_EQ(receivers.size(), 1u);
        ASSERT_EQ(receivers[0].Vertices.size(), vertexCount);
        // Going through the indices finds the same corner whether the triangles share 4 vertices
        // or have 6 of their own.
        const SDecalReceiver::SVertex& corner = receivers[0].Vertices[receivers[0].Indices[4]];
        EXPECT_NEARLY(GmVec3(corner.Position).MultIso4(receivers[0].Location), (GmVec3{ 12, 23, 30 }));
        EXPECT_NEARLY(corner.Uv, uv);
        EXPECT_NEARLY(corner.Tangent, tangent);
        EXPECT_TRUE(receivers[0].HasLightMap && corner.LightMapUv == (GmVec2{ 1, 1 }));
    }

    // This mode is not projected, so the wall is refused until ComputeTangents gives it the
    // tangents it lacks.
    sampler.GenerateUV = CMwId("WorldVertex");
    EXPECT_TRUE(CollectDecalReceivers(root, location).empty());
    wall->ComputeTangents(0, true, true);
    EXPECT_EQ(CollectDecalReceivers(root, location).size(), 1u);
    tree.Flags.IsVisible = false;
    EXPECT_TRUE(CollectDecalReceivers(root, location).empty());
}
