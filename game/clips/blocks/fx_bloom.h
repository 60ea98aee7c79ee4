/*
 * Declares the bloom block and its keys, which hold an intensity and a sensitivity. The class
 * names the scene effect that it needs through GetFxClassId, and its base classes supply that
 * effect and the keys to Apply.
 */
#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaBloomKey {
    void SetInterpolated(const SMediaBloomKey& a, const SMediaBloomKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Intensity, Sensitivity); }
    bool operator==(const SMediaBloomKey&) const = default;

    // SetFadedKeys fills keys by position, as time and intensity, so the order of these members
    // matters.
    float Time = 0;
    float Intensity = 1, Sensitivity = 0;
};

// Lets bright colours glow.
class CGameCtnMediaBlockFxBloom : public CGameCtnMediaBlockKeyed<SMediaBloomKey, CGameCtnMediaBlockFx> {
    MW_CLASS(CGameCtnMediaBlockFxBloom, CGameCtnMediaBlockFx)

    CGameCtnMediaBlockFxBloom() { FadeDuration = 1; }
    // A new block lasts from 0 to 1, with full intensity between 0.25 and 0.75.
    void OnCreate() override { SetFadedKeys(0, 1); }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnSwitchOff() override;
    u32 GetFxClassId() const override { return ClassIdOf<CSceneFxBloom>; }
    bool IsFadedByKeys() const override { return true; }

private:
    void SetFadedKeys(float start, float end);
};
