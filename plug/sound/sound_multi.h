#pragma once

#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"

// Plays one of several files, chosen at random each time.
class CPlugSoundMulti : public CPlugSound {
    MW_CLASS(CPlugSoundMulti, CPlugSound)

    void OnArchiveRead() override;

    // The files to choose from, each once. PickIndex and LastPlayed count in this list, not in AdditionalSounds.
    std::vector<CPlugFileSnd*> GetFiles() const;
    u32 PickIndex(u32 last, float distance) const; // 0 if nothing else may follow `last`
    static constexpr u32 kNoIndex = 0xFFFFFFFF;
    u32 LastPlayed = kNoIndex; // kept in the resource, because another audio object may play this sound each time

    CFastBuffer<CMwNodRef<CPlugFileSnd>> AdditionalSounds;
    bool ForceUseRandom = false;
    bool AvoidDuplicates = true;
    bool AlternateParity = false; // a sound with an even index follows one with an odd index, and the reverse
    float PitchVarianceNeg = 0.02f, PitchVariancePos = 0.02f, VolumeVariance = 0.2f;
    bool UseDistances = false;
    // For each file, the distances between which it is preferred (x and y), and its weight there (z). The first element
    // is for PlugFile, the others are for AdditionalSounds.
    CFastBuffer<GmVec3> PreferedDistances = { kAnyDistance };

private:
    static constexpr GmVec3 kAnyDistance = { -1, -1, 1 };

    void AddSound(CPlugFileSnd* file);
    void RemoveSound(u32 index);
    float GetWeight(u32 sound, float distance) const;
};

// A place's mood: how it sounds inside, and what is heard from time to time.
class CPlugSoundMood : public CPlugSound {
    MW_CLASS(CPlugSoundMood, CPlugSound)

    CMwNodRef<CPlugFileSnd> InsideFileSnd;
    CFastBuffer<CMwNodRef<CPlugFileSnd>> EventSounds;
    CFastBuffer<float> EventPeriods; // in seconds, one for each event

private:
    void AddEvent(CPlugFileSnd* file);
    void RemoveEvent(u32 index);
    void ArchiveEvents(CClassicArchive& archive);
};

class CPlugMusicType : public CPlugSound {
    MW_CLASS(CPlugMusicType, CPlugSound)

    CPlugMusicType();
};

class CPlugMusic : public CPlugMusicType {
    MW_CLASS(CPlugMusic, CPlugMusicType)

    CFastBuffer<CMwNodRef<CPlugFileSnd>> AdditionalTracks;
};
