#pragma once

#include "core/nod_link.h"
#include "game/clips/keyed_block.h"

struct SMediaSoundKey {
    void SetInterpolated(const SMediaSoundKey& a, const SMediaSoundKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaSoundKey&) const = default;
    // Returns false if Position only holds a pan: x, from -1 for the right to 1 for the left.
    bool IsPlacedInWorld() const { return std::fabs(Position.x) > 1 || Position.y != 0 || Position.z != 0; }

    float Time = 0;
    float Volume = 1;  // a factor, not decibels
    float Pan = 0;     // saved, but Position is used instead
    GmVec3 Position{}; // in the world; if IsPlacedInWorld returns false, x is only a pan
};

// Plays a sound, once or again and again.
class CGameCtnMediaBlockSound : public CGameCtnMediaBlockKeyed<SMediaSoundKey> {
    MW_CLASS(CGameCtnMediaBlockSound, CGameCtnMediaBlock)

    CGameCtnMediaBlockSound() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;
    void TransformPositions(const SMediaPlacement& place) override;
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    // To be called after a change of SoundFile, PlayCount, IsLooping or IsMusic. Makes the block as long as the sound
    // plays, unless the sound plays without end.
    void OnParamsModified();

    bool CanBePlaced() const; // returns true if a mono sound is loaded: keys can place it in the world

    CMwNodRef<CSystemPackDesc> SoundFile;
    u32 PlayCount = 1;
    bool IsLooping = false; // the sound is repeated until the block ends, whatever PlayCount says
    bool IsMusic = false;
    // The repetition of the sound, from 0, in which playing began. It is not always the first one, because a clip may
    // start in the middle of the block. Later repetitions do not change this number.
    u32 PlayIndex = 0;

protected:
    void OnAttach() override { LoadSound(); }
    void OnDetach() override;
    void OnInstall() override;
    void OnSwitchOff() override { Stop(); }

private:
    void ArchiveSoundFileRef(CClassicArchive& archive);
    CAudioPort* FindPort() const;
    void LoadSound();
    void DestroyAudioSound();
    void PlayOrStop(float timeInBlock, float speed);
    void Stop();

    CMwNodRef<CPlugSound> Sound;
    CMwNodLink<CAudioSound> AudioSound;
    bool IsBlockPlaying = false; // only kept for tools: no code uses it
    float m_LastTime = 0;        // the time of the film at the last Apply
};
