#pragma once

#include "core/nod_link.h"
#include "hms/zone_elem.h"
#include "plug/sound/audio_environment.h"

// A place that a sound comes from, and how its owner wants the sound to be played. The audio engine only plays sources
// that a zone lists.
class CHmsSoundSource : public CHmsPoc {
    MW_CLASS(CHmsSoundSource, CHmsPoc)

    static constexpr u32 kNone = 0xFFFFFFFF;

    ~CHmsSoundSource() override;
    // Takes the source off the list of its former zone. Only CHmsZone::AddSound() puts the source on the list of the
    // new zone.
    void PlaceInZone(CHmsZone* zone, const GmIso4& location) override;

    void ResetPlayback();
    bool NeedsUpdate() const { return Play || IsActive || IsBusy; }

    CMwNodRef<CPlugSound> PlugSound;
    float PriorityAdjustement = 1;
    bool UseLowQuality = false;
    GmVec3 VolumicSize;
    EAudioBalanceGroup BalanceGroup = EAudioBalanceGroup::Ambiance;
    u32 AudioGroupId = kNone;
    bool Play = false, Stop = false; // asks the audio engine to play the sound, or to stop it

    float Volume = 1, Pitch = 1;
    u32 Variant = kNone;
    float RpmOrSpeed = 0, Accel = 0, Alpha = 0;
    u32 SurfaceId = 0, Impact = 0;
    float SkidIntensity = 0;

    // Members that belong to the audio engine.
    CMwNodLink<CAudioSound> AudioSoundMain, AudioSoundBacking;
    std::vector<CMwNodLink<CAudioSound>> SubSounds; // the sounds that `PlugSound` lists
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

// An ear. The audio engine mixes the 3D sounds of a source for the nearest ear in the source's zone.
class CHmsListener : public CHmsPoc {
    MW_CLASS(CHmsListener, CHmsPoc)

    // How the surroundings of this ear echo. Null unless the ear's camera follows a vehicle.
    CMwNodRef<CPlugAudioEnvironment> AudioEnvironment;
    float InsideCoef = 0, EnclosedCoef = 0, UnderwaterCoef = 0;
    // The group of the sounds that this ear prefers, such as those of the car that the camera follows. With kNone, it
    // prefers all sounds. Preferred sounds are played as CPlugAudioBalance::Focused says, sounds that no ear prefers as
    // Others says.
    u32 AudioGroupIdOfInterrest = CHmsSoundSource::kNone;
    const CMwNodRef<CPlugAudioEnvironment> UnusedEnvironment = new CPlugAudioEnvironment;
};
