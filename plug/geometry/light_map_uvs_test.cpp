/*
 * Checks that one factor scales all given layers, and which layer a shader reports depending on
 * the names of its samplers.
 */
#include "plug/geometry/light_map_uvs.h"

#include "tests/light_mapped.h"
#include "tests/nearly.h"
#include "tests/surfaces.h"

TEST(LightMapUvs, AreScaledTogetherIfSomeLieOutsideTheTexture)
{
    const auto inside = MakeSurface(1, 1, TorusAt), outside = MakeSurface(1, 1, TorusAt);
    const auto lastUv = [](const auto& visual) -> GmVec2& {
        return visual->template FindVertexData<GmVec2>(TexCoordUsage(0))[3];
    };
    // The 2 is the largest coordinate, so the factor is 0.99 / 2 = 0.495. If the layer listed
    // twice were scaled twice, its 1 would end near 0.245.
    lastUv(outside) = { -5, 2 };
    const SPlugVisualUvLayer layers[] = { { inside.Get(), 0 }, { outside.Get(), 0 }, { inside.Get(), 0 } };
    // Alone, the first visual reaches exactly 1, which still fits, so nothing may change.
    NormalizeLightMapUvs(std::span(layers).first(1));
    EXPECT_EQ(lastUv(inside), (GmVec2{ 1, 1 }));
    NormalizeLightMapUvs(layers);
    EXPECT_NEARLY(lastUv(inside), (GmVec2{ 0.495f, 0.495f }));
    EXPECT_NEARLY(lastUv(outside), (GmVec2{ -2.475f, 0.99f }));
}

TEST(LightMapUvs, LieInTheLayerThatTheShaderNames)
{
    EXPECT_EQ(GetShaderLightMapUvLayer(*MakeLightMappedShader(1, "PreLightGen")), std::nullopt);
    EXPECT_EQ(GetShaderLightMapUvLayer(*MakeLightMappedShader(-1, "PreLightGenTx")), -1);
    const auto shader = MakeLightMappedShader(1, "PreLightGenTx");
    EXPECT_EQ(GetShaderLightMapUvLayer(*shader), 1);
    // PreLightGenTx is still there, but the sprite sampler takes precedence over it.
    shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, 0)->Name = CMwId("PreLightGenSprite");
    EXPECT_EQ(GetShaderLightMapUvLayer(*shader), std::nullopt);
}
