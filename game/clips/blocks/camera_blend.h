#pragma once

#include "game/clips/keyed_block.h"

struct SMediaCameraBlendKey {
    void SetInterpolated(const SMediaCameraBlendKey& a, const SMediaCameraBlendKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Intensity); }
    bool operator==(const SMediaCameraBlendKey&) const = default;

    float Time = 0;
    float Intensity = 1;
};

// Fades from the last picture before this block into the live one, for example from one camera to the next.
class CGameCtnMediaBlockFxCameraBlend : public CGameCtnMediaBlockKeyed<SMediaCameraBlendKey> {
    MW_CLASS(CGameCtnMediaBlockFxCameraBlend, CGameCtnMediaBlock)

    CGameCtnMediaBlockFxCameraBlend() { Keys.Keys = { { 0, 1 }, { 1, 0 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnInstall() override;
    void OnUninstall() override;

private:
    void SetCapture(bool isOn) const;

    CMwNodRef<CSceneFxCameraBlend> m_Fx; // null if the scene has no such effect
    CMwNodRef<CSceneFxNod> m_FxNod;
};
