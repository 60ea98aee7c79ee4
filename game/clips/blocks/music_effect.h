/*
 * Declares a block whose keys hold two volume factors that are blended over time; a new block has
 * keys at 0 and 1, both with factors of 1.
 */
#pragma once

#include "game/clips/keyed_block.h"

struct SMediaVolumesKey {
    void SetInterpolated(const SMediaVolumesKey& a, const SMediaVolumesKey& b, float t);
    // Layout 0 holds the time and MusicVolume, layout 1 also GlobalSoundVolume.
    void Archive(CClassicArchive& archive, u32 layout);
    bool operator==(const SMediaVolumesKey&) const = default;

    float Time = 0;
    float MusicVolume = 1, GlobalSoundVolume = 1; // factors, not decibels
};

// Sets how loud the music and the other sounds are.
class CGameCtnMediaBlockMusicEffect : public CGameCtnMediaBlockKeyed<SMediaVolumesKey> {
    MW_CLASS(CGameCtnMediaBlockMusicEffect, CGameCtnMediaBlock)

    CGameCtnMediaBlockMusicEffect() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;

private:
    u32 Dummy = 0;
};
