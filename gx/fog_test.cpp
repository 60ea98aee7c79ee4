/*
 * Checks that GxFogBlender::Blend mixes fogs across midnight after a save and a load, and which
 * fog it takes when keys lack one or share a time.
 */
#include "gx/fog.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

static CMwNodRef<GxFog> FogWith(float value)
{
    const CMwNodRef<GxFog> fog = new GxFog;
    // The first and the last float of GxFog, so that the checks cover both ends of the list.
    fog->FogStart = fog->FogParam8 = value;
    return fog;
}

TEST(GxFog, BlendsFromTheLastKeyOfTheDayToTheFirst)
{
    GxFogBlender saved, blender;
    saved.Keys.Keys = { { 0.75f, FogWith(0) }, { 0.25f, FogWith(1) } }; // files may hold the keys in any order
    ASSERT_TRUE(Load(blender, Save(saved)));

    // At 0.9, 0.15 of the 0.5 from 0.75 to the next day's 0.25 has passed: the first key counts
    // 0.3.
    const struct {
        float Time, ShareOfFirst;
    } cases[] = { { 0.25f, 1 }, { 0.5f, 0.5f }, { 0.75f, 0 }, { 0.9f, 0.3f }, { 0.1f, 0.7f } };
    for (const auto& [time, share] : cases) {
        GxFog fog;
        blender.Blend(fog, time);
        EXPECT_NEAR(fog.FogStart, share, 1e-6f) << time;
        EXPECT_NEAR(fog.FogParam8, share, 1e-6f) << time;
    }
}

TEST(GxFog, BlendSkipsKeysWithoutFog)
{
    const struct {
        CFastBuffer<SFastKey<CMwNodRef<GxFog>>> Keys;
        float Start;
    } cases[] = {
        { {}, -1 },
        { { { 0.4f, FogWith(7) } }, 7 },
        { { { 0.25f, {} }, { 0.75f, FogWith(7) } }, 7 },
        { { { 0.25f, {} }, { 0.75f, {} } }, -1 },
        { { { 0.5f, FogWith(3) }, { 0.500002f, FogWith(7) } }, 7 }, // two keys at one time: the last one counts
    };
    for (const auto& [keys, start] : cases)
        for (const float time : { 0.f, 0.4f, 0.9f }) {
            GxFogBlender blender;
            blender.Mode = 3;
            blender.Keys.Keys = keys;
            // A FogStart of -1 that survives shows that Blend wrote no fog distances.
            const CMwNodRef<GxFog> fog = FogWith(-1);
            blender.Blend(*fog, time);
            EXPECT_EQ(fog->FogStart, start);
            EXPECT_EQ(fog->Mode, 3u);
        }
}
