#pragma once

#include "game/clips/keyed_block.h"

struct SMediaCaptureKey {
    void SetInterpolated(const SMediaCaptureKey& a, const SMediaCaptureKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Intensity); }
    bool operator==(const SMediaCaptureKey&) const = default;

    float Time = 0;
    float Intensity = 1;
};

// Fades from the picture that was seen before into the present one.
class CGameCtnMediaBlockFxCameraBlend : public CGameCtnMediaBlockKeyed<SMediaCaptureKey> {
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
