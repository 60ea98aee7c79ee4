#pragma once

#include "game/clips/keyed_block.h"

enum class EMediaFilmCurve : u32 { Disable, Preset1, Preset2, Preset3 };
template <> inline constexpr SMwEnum EnumOf<EMediaFilmCurve> = { "", { "Disable", "Preset1", "Preset2", "Preset3" } };

struct SMediaToneKey {
    void SetInterpolated(const SMediaToneKey& a, const SMediaToneKey& b, float t);
    void Archive(CClassicArchive& archive, u32 layout);
    bool operator==(const SMediaToneKey&) const = default;

    float Time = 0;
    float Exposure = 0; // in stops
    float MaxHDR = 0;
    float LightTrailScale = 8; // saved, but not used
    EMediaFilmCurve FilmCurve = EMediaFilmCurve::Preset3;
};

// Sets how the brightness of the scene is brought to the range of the screen.
class CGameCtnMediaBlockToneMapping : public CGameCtnMediaBlockKeyed<SMediaToneKey> {
    MW_CLASS(CGameCtnMediaBlockToneMapping, CGameCtnMediaBlock)

    CGameCtnMediaBlockToneMapping() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

protected:
    void OnSwitchOff() override;

private:
    void SetExposureCompensation(float stops) const;
};
