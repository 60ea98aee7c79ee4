/*
 * Checks the fade block in two ways: played in a clip, where the opacity is read back from the
 * shader of its quad, and cut to a shorter range without a scene. The first test follows the quad
 * from the start of the clip until the player is gone.
 */
#include "game/clips/blocks/fade.h"

#include "game/clips/blocks/text.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/fixtures.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

TEST(MediaBlockFade, CoversTheScreenWithTheOpacityOfItsKeys)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockTransitionFade> fade = new CGameCtnMediaBlockTransitionFade;
    fade->OnCreate();
    fade->Color = { 1, 0, 0 };
    clip.Add(*fade);
    clip.Start(1);
    // Mobil is private, so it is fetched by name. Holding a reference keeps the quad alive for the
    // last check, after the player is gone.
    const CMwNodRef<CSceneMobil> quad = Member<CMwNodRef<CSceneMobil>>(*fade, "Mobil");
    ASSERT_TRUE(quad);
    EXPECT_EQ(quad->Scene, clip.Player->GetBlockContext().Scene2d.Get());
    const auto getOpacity = [&] {
        GmColor color;
        float alpha = -1;
        auto& shader = static_cast<CPlugShaderApply&>(*quad->GetTree()->GetShader());
        EXPECT_TRUE(shader.GetGlobalColor(&color, &alpha));
        EXPECT_EQ(color, (GmColor{ 1, 0, 0 }));
        return alpha;
    };
    clip.SeeAt(0.25f);
    EXPECT_TRUE(quad->GetIsVisible());
    EXPECT_GT(quad->GetLocation().Transl.z, CMwNodRef(new CGameCtnMediaBlockText)->GetEffect().Keys.Keys[0].Value.Depth)
        << "texts are seen before it";
    // A quarter of the way from opacity 1 to 0: 1 * 0.75 + 0 * 0.25.
    EXPECT_EQ(getOpacity(), 0.75f);
    clip.SeeAt(2);
    // Time 2 lies behind the last key at 1, so the block has been switched off and its opacity set
    // back.
    EXPECT_FALSE(quad->GetIsVisible());
    EXPECT_EQ(getOpacity(), 1) << "as it begins";
    clip.Player = nullptr;
    EXPECT_FALSE(quad->Scene);
}

TEST(MediaBlockFade, KeepsItsCurveWhenCut)
{
    const CMwNodRef<CGameCtnMediaBlockTransitionFade> fade = new CGameCtnMediaBlockTransitionFade;
    fade->Keys.Keys = { { 0, 1 }, { 1, 0 }, { 3, 1 } };
    fade->CropToRange(0.5f, 2);
    std::vector<std::pair<float, float>> keys;
    for (const SMediaFadeKey& key : fade->Keys.Keys) keys.emplace_back(key.Time, key.Opacity);
    // The cut adds a key at each new end with the blended opacity: 0.5 lies halfway from 1 to 0,
    // and 2 lies halfway from 0 at 1 to 1 at 3. The key at 1 is inside and stays as it is.
    EXPECT_EQ(keys, (std::vector<std::pair<float, float>>{ { 0.5f, 0.5f }, { 1, 0 }, { 2, 0.5f } }));
}
