#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <bit>
#include <optional>

// The values that the shaders of a whole zone get. The zone keeps the clock. Weather, clouds and maps write some of the
// other values. Only renderers know what most of the numbered values mean.
struct SHmsLightingState {
    // `Weight` rises from 0 to 1 while `Level` is above 1, and falls back to 0 while it is not. Either takes
    // `Duration`, in ms. The other times count from the start of the zone's clock.
    struct STransition {
        u32 Duration = 0;
        float LastLevel = 0;
        u32 LastTimeBelow = 0, LastTimeAbove = 0;
        float Weight = 0;

        void UpdateWeight(float level, u32 time);
    };
    // The colour and the emblem of one base of a map. Groups[0] is for what belongs to no base.
    struct SMapBaseLook {
        float Hue = 0, Intensity = 0;
        std::array<float, 4> EmblemAtlasCoords = {};
    };
    using SWind = std::array<float, 12>;
    static constexpr SWind kNoWind = { 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 1 };

    void UpdateTime(u32 now, float dt);
    void UpdateWind(SWind& wind, const std::array<float, 8>* effect) const; // `effect`: the weather's wind, or null

    // clang-format off
    std::array<float, 47> EnvValues = {
        0.5f, 0.6f, 0, 1,
        0.15f, 0.15f, 0.15f, 1, 1, 1,                // two colours for the screen
        0.0196066f, 0.0196066f, 0.0196066f, 1, 1, 1, // the same two colours in linear colour space
        0.9f, 0, 0, 0, 1, 1, 1, -1, 1, 1, 0.1f, // EnvValues from index 16 on
        std::bit_cast<float>(1u),                    // the bits of a whole number
        25000, 50, 0.25f, 5, 0.125f, // EnvValues from index 28 on
        1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 0.75f, 1, 1, 0 // EnvValues from index 33 on
    };
    // clang-format on
    SWind WindOnDecal = kNoWind, WindOnTreeSprite = kNoWind;
    u32 StartTime = 0xFFFFFFFF, Time = 0, ElapsedTime = 0; // in ms; the first update starts the clock
    float DeltaTime = 0;                                   // the length of the frame in seconds
    CMwNodRef<CPlugBitmap> EnvBitmap;
    CMwNodRef<CFuncShaderLayerUV> EnvLayerUV;
    std::array<float, 6> ExtraValues = { 0, 0, 0, 1, 1, 1 };
    GmColor CloudsRgbMin, CloudsRgbMax = { 1, 1, 1 }; // linear; may be brighter than 1; only the menus set them
    CMwNodRef<CMwNod> CloudsNode;
    float Level = -1, LevelAux0 = 0, LevelAux1 = 0, LevelAux2 = 0;
    std::optional<STransition> Transition;
    float BoShieldSizeScale = 1;
    u32 GroupCount = 1;
    std::array<SMapBaseLook, 16> Groups = { SMapBaseLook{ 0, 1, { 1, 1 } } };
    float AuxReal0 = 0, AuxReal1 = 0;
    // SceneFlagA and SceneFlagB are false in the scenes of menus. SceneFlagA is also false while the editor captures an
    // icon.
    bool SceneFlagA = true, SceneFlagB = true;
};
