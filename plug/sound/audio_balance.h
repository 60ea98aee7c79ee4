#pragma once

#include "plug/sound/audio.h"

struct SPlugAudioBalanceGroup {
    float Volume = 1; // a linear gain, not decibels
    float Pitch = 1, DistanceFactor = 1, RolloffFactor = 1, DopplerFactor = 1;
};

// How loud each group of sounds is: once for the object that the player follows (Focused), and once for everything else
// (Others). If a listener follows no object, all sounds are focused; without a listener, none are.
class CPlugAudioBalance : public CPlugAudio {
    MW_CLASS(CPlugAudioBalance, CPlugAudio)

    CPlugAudioBalance() { SetDefaultValues(); }
    void SetDefaultValues(); // sets all values except the durations and IsAbsolute

    static constexpr u32 kGroupCount = 13;
    static constexpr u32 IndexOf(EAudioBalanceGroup group) { return u32(group) - 1; } // not to be called for Auto

    SPlugAudioBalanceGroup Focused[kGroupCount], Others[kGroupCount];
    float SceneVolume = 1, RolloffFactor = 1, BalanceExtraReal = 1;
    // How long CAudioPort::TriggerBalance blends this balance in, keeps it, and blends it out, in seconds.
    float AttackDuration = 0.3f, SustainDuration = 0.5f, ReleaseDuration = 0.7f;
    bool IsAbsolute = false;
};
