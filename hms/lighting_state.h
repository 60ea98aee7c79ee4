#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

#include <bit>
#include <optional>

// What the shaders of a whole zone get. The zone keeps the clock; weather, clouds, maps and menus write the rest, and
// only renderers know what the numbered values mean.
struct SHmsLightingState {
    // Fades in while the level is above 1, and out while it is not. Times are those since the clock's start.
    struct STransition {
        u32 Duration = 0;
        float LastLevel = 0;
        u32 LastTimeBelow = 0, LastTimeAbove = 0;
        float Weight = 0;

        void Update(float level, u32 time);
    };
    // For the blocks of a map that carry its number.
    struct SGroup {
        float Hue = 0, Intensity = 0;
        std::array<float, 4> AtlasCoords = {};
    };
    using SWind = std::array<float, 12>;
    static constexpr SWind kNoWind = { 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 1 };

    void UpdateTime(u32 now, float dt);
    void UpdateWind(SWind& wind, const std::array<float, 8>* effect) const; // by the weather's, if it has one

    // clang-format off
    std::array<float, 47> EnvValues = {
        0.5f, 0.6f, 0, 1,
        0.15f, 0.15f, 0.15f, 1, 1, 1,                // two colours for the screen
        0.0196066f, 0.0196066f, 0.0196066f, 1, 1, 1, // and in linear form
        0.9f, 0, 0, 0, 1, 1, 1, -1, 1, 1, 0.1f,      // from 16
        std::bit_cast<float>(1u),                    // a whole number
        25000, 50, 0.25f, 5, 0.125f,                 // from 28
        1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 0.75f, 1, 1, 0 // from 33
    };
    // clang-format on
    SWind WindOnDecal = kNoWind, WindOnTreeSprite = kNoWind;
    u32 StartTime = 0xFFFFFFFF, Time = 0, ElapsedTime = 0; // in ms; the first update starts the clock
    float DeltaTime = 0;                                   // of the frame, in seconds
    CMwNodRef<CPlugBitmap> EnvBitmap;
    CMwNodRef<CFuncShaderLayerUV> EnvLayerUV;
    std::array<float, 6> ExtraValues = { 0, 0, 0, 1, 1, 1 };
    CMwNodRef<CMwNod> CloudsNode;
    float Level = -1, LevelAux0 = 0, LevelAux1 = 0, LevelAux2 = 0;
    std::optional<STransition> Transition;
    float BoShieldSizeScale = 1;
    u32 GroupCount = 1;
    std::array<SGroup, 16> Groups = { SGroup{ 0, 1, { 1, 1 } } };
    float AuxReal0 = 0, AuxReal1 = 0;
    bool SceneFlagA = true, SceneFlagB = true; // not in menus
};
