/*
 * Checks the defaults of the lighting state, and how eight wind parameters become twelve shader
 * values.
 */
#include "hms/lighting_state.h"

#include "plug/shading/effects/weather.h"

#include <gtest/gtest.h>

TEST(LightingState, EnvValuesAndGroupsStartWithTheirDefaults)
{
    const SHmsLightingState state;
    // As a float these bits are a tiny denormal, so they are compared as a whole number.
    EXPECT_EQ(std::bit_cast<u32>(state.EnvValues[27]), 1u);
    EXPECT_EQ(std::tuple(state.EnvValues[16], state.EnvValues[28], state.EnvValues[43]),
              std::tuple(0.9f, 25000, 0.75f));
    for (u32 i = 1; i < 16; ++i) {
        const auto& [hue, intensity, coords] = state.Groups[i];
        EXPECT_TRUE(hue == 0 && intensity == 0 && coords == (std::array<float, 4>{})) << i;
    }
}

TEST(LightingState, WindFollowsTheWindOnDecalEffect)
{
    SHmsLightingState state;
    state.ElapsedTime = 2000;
    const auto expectWind = [&](const SHmsLightingState::SWind& expected) {
        for (u32 i = 0; i < 12; ++i) EXPECT_NEAR(state.WindOnDecal[i], expected[i], 1e-6f) << i;
    };
    CPlugFxWindOnDecal effect;
    // 1 / 5 gives 0.2, 10 / 5 gives a velocity of 2, and the quarter turn puts all of it into
    // element 8.
    effect.Params = { 2, 0.25f, 3, 4, 0.5f, 5, 10, 0.25f };
    state.UpdateWind(state.WindOnDecal, &effect.Params);
    expectWind({ 3, 4, 0.2f, 0.2f, 0.25f, 0.75f, 0.5f, 2, 2, 0, 2, 1 });
    state.UpdateWind(state.WindOnDecal, nullptr);
    expectWind({ 3, 4, 0.2f, 0.2f, 0, 0, 0, 0, 2, 0, 2, 1 });
    // Both -1s and the 2 get clamped, and the divisor 0 makes the velocity 0 despite the 10.
    effect.Params = { -1, 2, 3, 4, -1, 0, 10, 0 };
    state.UpdateWind(state.WindOnDecal, &effect.Params);
    expectWind({ 3, 4, 0, 0, 1, 0, 0, 0, 0, 0, 2, 1 });
}
