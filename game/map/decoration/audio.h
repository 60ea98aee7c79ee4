#pragma once

#include "core/fixed_slots.h"
#include "game/sound_table.h"

// What a map sounds like: its music and sounds, how places echo, and how loud everything is from moment to moment.
class CGameCtnDecorationAudio : public CMwNod {
    MW_CLASS(CGameCtnDecorationAudio, CMwNod)

    static constexpr u32 kSoundCount = kSoundWooshEnd + 1;
    enum EMusic : u32 { MusicRace, MusicEditor, MusicReplay, kMusicCount };

    CGameCtnDecorationAudio();
    ~CGameCtnDecorationAudio() override;

    CPlugSound* GetSound(u32 index, EAudioBalanceGroup* group) const; // null for none
    // Most sounds exist on the audio port, if there is one, while the decoration is current.
    void CreateAudioSounds() { CreateReadySounds(Sounds, AudioSounds); }
    void DestroyAudioSounds() { DestroyReadySounds(AudioSounds); }

    // Reads or writes how places above the ground sound. When reading, also sets this for places below the ground,
    // because old files do not tell it.
    void ArchiveOutsideEnvironments(CClassicArchive& archive);

    SFixedSlots<CMwNodRef<CPlugSound>, kSoundCount> Sounds;
    SFixedSlots<CMwNodRef<CPlugMusic>, kMusicCount> Musics;
    CReadySounds AudioSounds;
    CMwNodRef<CPlugAudioEnvironment> AudioEnvOutsideOpen, AudioEnvOutsideEnclosed, AudioEnvUndergroundOpen,
        AudioEnvUndergroundEnclosed;
    CMwNodRef<CPlugAudioBalance> AudioBalance_PlaygroundFewPlayers, AudioBalance_PlaygroundAvgPlayers,
        AudioBalance_PlaygroundManyPlayers, AudioBalance_Replay, AudioBalance_Podium, AudioBalance_Overlay_Underground,
        AudioBalance_Overlay_Far, AudioBalance_SK_EvtStartLine, AudioBalance_SK_EvtCheckpoint,
        AudioBalance_SK_EvtRespawn, AudioBalance_SK_EvtCrash, AudioBalance_SK_EvtFlying, AudioBalance_BO_EvtSpawn,
        AudioBalance_BO_EvtUnspawn, AudioBalance_BO_EvtHit, AudioBalance_BO_EvtHitEliminated, AudioBalance_BO_EvtFire;
    float CameraWooshGain = 1; // a factor for the volume, not in dB
    float CameraWooshMinSpeedKmh = 75;
    float ReverbMinBlockDist = 0.9f, ReverbMaxBlockDist = 4.5f; // in blocks
    CFastBuffer<float> ReverbMaterialGains; // one gain for each kind of surface; files may hold more

private:
    void ArchiveBalances(CClassicArchive& archive);
    void ArchiveWooshAndReverb(CClassicArchive& archive);
};
