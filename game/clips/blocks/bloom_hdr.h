#pragma once

#include "game/clips/keyed_block.h"

struct SMediaBloomHdrKey {
    void SetInterpolated(const SMediaBloomHdrKey& a, const SMediaBloomHdrKey& b, float t);
    void Archive(CClassicArchive& archive, u32 layout);
    bool operator==(const SMediaBloomHdrKey&) const = default;

    float Time = 0;
    float Intensity = 0.01f, StreaksIntensity = 0.01f, StreaksAttenuation = 0.7f;
};

// Sets how strongly the bright parts of the picture glow, and how their glow is drawn out into streaks.
class CGameCtnMediaBlockBloomHdr : public CGameCtnMediaBlockKeyed<SMediaBloomHdrKey> {
    MW_CLASS(CGameCtnMediaBlockBloomHdr, CGameCtnMediaBlock)

    CGameCtnMediaBlockBloomHdr() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnSwitchOff() override;
};

struct SMediaDirtyLensKey {
    void SetInterpolated(const SMediaDirtyLensKey& a, const SMediaDirtyLensKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, Intensity); }
    bool operator==(const SMediaDirtyLensKey&) const = default;

    float Time = 0;
    float Intensity = 1;
};

// Makes the glow of the bright parts show the dirt on the lens.
class CGameCtnMediaBlockDirtyLens : public CGameCtnMediaBlockKeyed<SMediaDirtyLensKey> {
    MW_CLASS(CGameCtnMediaBlockDirtyLens, CGameCtnMediaBlock)

    CGameCtnMediaBlockDirtyLens() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override { Show(GetKeyAt(time.Time).Intensity); }

protected:
    void OnSwitchOff() override { Show(0); }

private:
    void Show(float intensity) const;
};
