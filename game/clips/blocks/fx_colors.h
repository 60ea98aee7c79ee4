/*
 * Declares the colour block and its keys. A key holds a full set of colour values for the picture
 * and another for distant things, together with the distances and strengths that go with them. The
 * keyed base class interpolates them for Apply.
 */
#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"
#include "scene/effects/colour/color_params.h"

struct SMediaColorsKey {
    void SetInterpolated(const SMediaColorsKey& a, const SMediaColorsKey& b, float t);
    // The layout is 0 to 3, after the number of the chunk, and says which members the file holds.
    void Archive(CClassicArchive& archive, u32 layout);
    bool operator==(const SMediaColorsKey&) const = default;

    float Time = 0;
    float Intensity = 1;
    SSceneFxColorParams Colors{}, FarColors{};
    // With an intensity of 0 by default, files that know nothing of distant colours load without
    // them.
    float FarIntensity = 0, FarStartZ = 100, FarStopZ = 1000;
};

// Changes the colours of the picture. Distant things have settings of their own (`FarColors`).
class CGameCtnMediaBlockFxColors : public CGameCtnMediaBlockKeyed<SMediaColorsKey, CGameCtnMediaBlockFx> {
    MW_CLASS(CGameCtnMediaBlockFxColors, CGameCtnMediaBlockFx)

    CGameCtnMediaBlockFxColors() { FadeDuration = 0.2f; }
    void OnCreate() override { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnSwitchOff() override;
    u32 GetFxClassId() const override { return ClassIdOf<CSceneFxColors>; }
    bool IsFadedByKeys() const override { return true; }
};
