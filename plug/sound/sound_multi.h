#pragma once

#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"

// Plays one of several files. The code that plays the sound can give the file's number as `Variant`. Otherwise, or with
// ForceUseRandom, the file is chosen at random.
class CPlugSoundMulti : public CPlugSound {
    MW_CLASS(CPlugSoundMulti, CPlugSound)

    void OnArchiveRead() override;

    // Returns PlugFile and the AdditionalSounds, without duplicates. PickIndex returns an index in this list, and
    // LastPlayed holds one.
    std::vector<CPlugFileSnd*> GetFiles() const;
    // Picks the next file at random. Returns 0, for the first file, if none may follow `last`.
    u32 PickIndex(u32 last, float distance) const;
    static constexpr u32 kNoIndex = 0xFFFFFFFF;
    // The index of the file that was played last. This object remembers it, because a new CAudioSoundMulti may be
    // created each time the sound is played.
    u32 LastPlayed = kNoIndex;

    CFastBuffer<CMwNodRef<CPlugFileSnd>> AdditionalSounds;
    bool ForceUseRandom = false;
    bool AvoidDuplicates = true;
    bool AlternateParity = false; // a sound with an even index follows one with an odd index, and the reverse
    float PitchVarianceNeg = 0.02f, PitchVariancePos = 0.02f, VolumeVariance = 0.2f;
    bool UseDistances = false;
    // For each file, z is the weight with which it is chosen at random. With UseDistances, a file is preferred while
    // the distance from the listener is between x and y. The first element is for PlugFile, the others are for
    // AdditionalSounds.
    CFastBuffer<GmVec3> PreferedDistances = { kUnsetDistances };

private:
    static constexpr GmVec3 kUnsetDistances = { -1, -1, 1 };

    void AddSound(CPlugFileSnd* file);
    void RemoveSound(u32 index);
    float GetWeight(u32 sound, float distance) const;
};

// The background sound of a place. PlugFile is heard in the open, InsideFileSnd in closed spaces, and the EventSounds
// from time to time.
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
