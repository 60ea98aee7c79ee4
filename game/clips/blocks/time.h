#pragma once

#include "game/clips/keyed_block.h"

struct SMediaTimeKey {
    void SetInterpolated(const SMediaTimeKey& a, const SMediaTimeKey& b, float t);
    void Archive(CClassicArchive& archive);
    bool operator==(const SMediaTimeKey&) const = default;

    float Time = 0;
    float TimeValue = 0;   // the moment of the recorded game that is shown, in seconds
    float TimeTangent = 1; // saved, but not used
};

// Sets which moment of the recorded game is shown at each time of the clip. While this block is active, blocks of the
// kind CGameCtnMediaBlockTimeSpeed have no effect.
class CGameCtnMediaBlockTime : public CGameCtnMediaBlockKeyed<SMediaTimeKey> {
    MW_CLASS(CGameCtnMediaBlockTime, CGameCtnMediaBlock)

    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;
};

struct SMediaTimeSpeedKey {
    void SetInterpolated(const SMediaTimeSpeedKey& a, const SMediaTimeSpeedKey& b, float t);
    void Archive(CClassicArchive& archive);
    bool operator==(const SMediaTimeSpeedKey&) const = default;

    float Time = 0;
    float Speed = 1;
};

// Plays the clip faster or slower. At speed 0 the clip stops for good.
class CGameCtnMediaBlockTimeSpeed : public CGameCtnMediaBlockKeyed<SMediaTimeSpeedKey> {
    MW_CLASS(CGameCtnMediaBlockTimeSpeed, CGameCtnMediaBlock)

    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;
};
