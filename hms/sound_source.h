#pragma once

#include "core/nod_link.h"
#include "hms/zone_elem.h"
#include "plug/sound/audio_environment.h"

// Where a sound comes from, and what its owner wants of it. The audio engine plays those that zones list.
class CHmsSoundSource : public CHmsPoc {
    MW_CLASS(CHmsSoundSource, CHmsPoc)

    static constexpr u32 kNone = 0xFFFFFFFF;

    ~CHmsSoundSource() override;
    void PlaceInZone(CHmsZone* zone, const GmIso4& location) override; // the zone that it leaves no longer lists it

    void ResetPlayback();
    bool NeedsUpdate() const { return Play || IsActive || IsBusy; }

    CMwNodRef<CPlugSound> PlugSound;
    float PriorityAdjustement = 1;
    bool UseLowQuality = false;
    GmVec3 VolumicSize;
    EAudioBalanceGroup BalanceGroup = EAudioBalanceGroup::Ambiance;
    u32 AudioGroupId = kNone;
    bool Play = false, Stop = false; // requests

    float Volume = 1, Pitch = 1;
    u32 Variant = kNone;
    float RpmOrSpeed = 0, Accel = 0, Alpha = 0;
    u32 SurfaceId = 0, Impact = 0;
    float SkidIntensity = 0;

    // Kept by the audio engine.
    CMwNodLink<CAudioSound> AudioSoundMain, AudioSoundBacking;
    std::vector<CMwNodLink<CAudioSound>> SubSounds; // that the resource lists
    bool IsBusy = false;

    void ForEachSound(auto use)
    {
        for (CMwNodLink<CAudioSound>* link : { &AudioSoundMain, &AudioSoundBacking }) use(*link);
        for (CMwNodLink<CAudioSound>& link : SubSounds) use(link);
    }

private:
    friend CHmsZone;
    u32 m_PlaceInSounds = kNoPlace;
};

// The ear for which the audio engine mixes.
class CHmsListener : public CHmsPoc {
    MW_CLASS(CHmsListener, CHmsPoc)

    CMwNodRef<CPlugAudioEnvironment> AudioEnvironment; // imposed on it
    float InsideCoef = 0, EnclosedCoef = 0, UnderwaterCoef = 0;
    u32 AudioGroupIdOfInterrest = CHmsSoundSource::kNone;                              // none: any
    const CMwNodRef<CPlugAudioEnvironment> OwnEnvironment = new CPlugAudioEnvironment; // the audio engine's
};
