/*
 * Blends intensity and speed between keys and feeds them to a shake effect that is registered with
 * the camera master instead of changing the shot of a camera block. Apply relies on OnInstall
 * having created the effect, and does nothing without it.
 */
#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaShakeKey {
    void SetInterpolated(const SMediaShakeKey& a, const SMediaShakeKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Intensity, Speed); }
    bool operator==(const SMediaShakeKey&) const = default;

    float Time = 0;
    float Intensity = 1, Speed = 1;
};

// Shakes whatever camera is shown.
class CGameCtnMediaBlockCameraEffectShake
    : public CGameCtnMediaBlockKeyed<SMediaShakeKey, CGameCtnMediaBlockCameraEffect> {
    MW_CLASS(CGameCtnMediaBlockCameraEffectShake, CGameCtnMediaBlockCameraEffect)

    void OnCreate() override { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnInstall() override;
    void OnSwitchOn() override;
    void OnSwitchOff() override;

private:
    float GetFadeFactor(float time) const; // fades in after the start and out before the end
    s32 GetLastFoundKeyIndex() const { return s32(m_Span.Prev); }

    // Null until OnInstall. The same effect is used again whenever the block is switched on anew.
    CMwNodRef<CGameControlCameraEffectShake> Effect;
};
