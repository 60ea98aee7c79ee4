#pragma once

#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"

// Plays one of several files. The code that plays the sound can give the file's number as `Variant`. Otherwise, or with
// ForceUseRandom, the file is chosen at random.
class CPlugSoundMulti : public CPlugSound {
    MW_CLASS(CPlugSoundMulti, CPlugSound)

    void OnArchiveRead() override;

    // The files to choose from, each once. PickIndex and LastPlayed count in this list, not in AdditionalSounds.
    std::vector<CPlugFileSnd*> GetFiles() const;
    // Picks the next file at random. Returns 0, for the first file, if none may follow `last`.
    u32 PickIndex(u32 last, float distance) const;
    static constexpr u32 kNoIndex = 0xFFFFFFFF;
    // The index of the file that was played last. The resource remembers it, because each play may have an audio object
    // of its own.
    u32 LastPlayed = kNoIndex;

    CFastBuffer<CMwNodRef<CPlugFileSnd>> AdditionalSounds;
    bool ForceUseRandom = false;
    bool AvoidDuplicates = true;
    bool AlternateParity = false; // a sound with an even index follows one with an odd index, and the reverse
    float PitchVarianceNeg = 0.02f, PitchVariancePos = 0.02f, VolumeVariance = 0.2f;
    bool UseDistances = false;
    // For each file, its weight (z) and, for UseDistances, the distances between which it is preferred (x and y). The
    // first element is for PlugFile, the others are for AdditionalSounds.
    CFastBuffer<GmVec3> PreferedDistances = { kUnsetDistances };

private:
    static constexpr GmVec3 kUnsetDistances = { -1, -1, 1 };

    void AddSound(CPlugFileSnd* file);
    void RemoveSound(u32 index);
    float GetWeight(u32 sound, float distance) const;
};

// The mood of a place: a sound that goes on outside (PlugFile), one that goes on inside, and events that are heard from
// time to time.
class CPlugSoundMood : public CPlugSound {
    MW_CLASS(CPlugSoundMood, CPlugSound)

    CMwNodRef<CPlugFileSnd> InsideFileSnd;
    CFastBuffer<CMwNodRef<CPlugFileSnd>> EventSounds;
    // For each event, the mean time from one play to the next, in seconds. With 0 the event is never heard.
    CFastBuffer<float> EventPeriods;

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
