/*
 * Declares a block that covers the picture with one colour, while its keys vary the opacity over
 * time. The keyed base class looks after the keys by way of SMediaFadeKey, and the block itself
 * holds the quad and the shader that show the result.
 */
#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

struct SMediaFadeKey {
    void SetInterpolated(const SMediaFadeKey& a, const SMediaFadeKey& b, float t);
    void Archive(CClassicArchive& archive);
    bool operator==(const SMediaFadeKey&) const = default;

    float Time = 0;
    float Opacity = 0;
};

// Covers the screen with a colour.
class CGameCtnMediaBlockTransitionFade : public CGameCtnMediaBlockKeyed<SMediaFadeKey, CGameCtnMediaBlockTransition> {
    MW_CLASS(CGameCtnMediaBlockTransitionFade, CGameCtnMediaBlockTransition)

    ~CGameCtnMediaBlockTransitionFade() override;
    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;

    // One colour serves all keys. Apply reads it anew, so a change shows at the next call.
    GmColor Color{ 0, 0, 0 };

private:
    void OnAttach() override;
    void OnDetach() override;
    void OnSwitchOn() override;
    void OnSwitchOff() override;

    CMwNodRef<CSceneMobil> Mobil; // in the 2D scene of the clip player
    CMwNodRef<CPlugShaderApply> m_Shader;
    float m_StoredAlpha = 1; // saved, but without effect
};
