#pragma once

#include "core/nod_link.h"
#include "game/clips/keyed_block.h"

struct SMediaSoundKey {
    void SetInterpolated(const SMediaSoundKey& a, const SMediaSoundKey& b, float t);
    void Archive(CClassicArchive& archive, u32 version);
    bool operator==(const SMediaSoundKey&) const = default;
    bool IsPlaced() const { return std::fabs(Position.x) > 1 || Position.y != 0 || Position.z != 0; } // no pan

    float Time = 0;
    float Volume = 1;  // linear
    float Pan = 0;     // only kept: the position tells it
    GmVec3 Position{}; // in the world; that of old files comes from the pan and counts from the listener
};

// Plays a sound, once or again and again.
class CGameCtnMediaBlockSound : public CGameCtnMediaBlockKeyed<SMediaSoundKey> {
    MW_CLASS(CGameCtnMediaBlockSound, CGameCtnMediaBlock)

    CGameCtnMediaBlockSound() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;
    void TransformPositions(const SMediaPlacement& place) override;
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void OnParamsModified(); // after a change of the file, or of how often it plays: the block lasts as long as that

    bool CanBePlaced() const; // in the world, by its keys

    CMwNodRef<CSystemPackDesc> SoundFile;
    u32 PlayCount = 1;
    bool IsLooping = false; // without end
    bool IsMusic = false;
    u32 PlayIndex = 0; // how often it had played before

protected:
    void OnAttach() override { LoadSound(); }
    void OnDetach() override;
    void OnInstall() override;
    void OnSwitchOff() override { Stop(); }

private:
    void ArchiveFile(CClassicArchive& archive);
    CAudioPort* FindPort() const;
    void LoadSound();
    void DestroyAudioSound();
    void Play(float time, float speed);
    void Stop();

    CMwNodRef<CPlugSound> Sound;
    CMwNodLink<CAudioSound> AudioSound;
    bool IsBlockPlaying = false; // only kept
};
