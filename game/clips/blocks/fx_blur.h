/*
 * Declares two blocks that blur the picture through effects of the scene. The depth block has keys
 * with a lens size and a focus distance, which Apply passes on, while the motion block has just a
 * start and an end. Each names its effect through GetFxClassId.
 */
#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaBlurKey {
    // Starts as a copy of a, so Time and ForceZ come from the earlier key, and only LensSize and
    // FocusZ are blended.
    void SetInterpolated(const SMediaBlurKey& a, const SMediaBlurKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, LensSize, ForceZ, FocusZ); }
    bool operator==(const SMediaBlurKey&) const = default;

    float Time = 0;
    // New blocks give their keys only a time, so this default and that of FocusZ decide how they
    // look.
    float LensSize = 1.5f;
    bool ForceZ = false; // saved, but without effect on the picture
    float FocusZ = 60;
};

// Blurs what is out of focus.
class CGameCtnMediaBlockFxBlurDepth : public CGameCtnMediaBlockKeyed<SMediaBlurKey, CGameCtnMediaBlockFxBlur> {
    MW_CLASS(CGameCtnMediaBlockFxBlurDepth, CGameCtnMediaBlockFxBlur)

    void OnCreate() override { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    u32 GetFxClassId() const override { return ClassIdOf<CSceneFxDepthOfField>; }
    bool IsFadedByKeys() const override { return true; }
};

// Blurs what moves.
class CGameCtnMediaBlockFxBlurMotion : public CGameCtnMediaBlockRange<CGameCtnMediaBlockFxBlur> {
    MW_CLASS(CGameCtnMediaBlockFxBlurMotion, CGameCtnMediaBlockFxBlur)

    CGameCtnMediaBlockFxBlurMotion() { FadeDuration = 1; }

protected:
    // Gives the effect back the intensity that is set outside of clips, instead of turning it to
    // 0.
    void OnSwitchOff() override;
    u32 GetFxClassId() const override { return ClassIdOf<CSceneFxMotionBlur>; }
};
