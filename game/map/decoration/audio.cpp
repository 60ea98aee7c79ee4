/*
 * Stores the sounds, music, environments, balances and reverb settings of a decoration, and gives
 * out its game sounds by index. The chunk table writes the current layouts and still accepts an
 * older one for the environments. Where an older layout has fewer values, the reading methods here
 * fill some of the rest from related values or with a gain of 1, so that users of the object need
 * not know the file's version.
 */
#include "game/map/decoration/audio.h"

#include "core/chunk_rows.h"
#include "plug/physics/surface_id.h"
#include "plug/sound/sound.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnDecorationAudio) = {
    .ClassId = 0x03039000,
    .Factory = MwNew<CGameCtnDecorationAudio>,
    .Members = {
        NODE(Sounds, CPlugSound),
        NODE(Musics, CPlugMusic),
        DECIBELS(CameraWooshVolumedB, CameraWooshGain, -60, 0),
        FIELD(CameraWooshMinSpeedKmh),
        NODE(AudioEnvOutsideOpen, CPlugAudioEnvironment),
        NODE(AudioEnvOutsideEnclosed, CPlugAudioEnvironment),
        NODE(AudioEnvUndergroundOpen, CPlugAudioEnvironment),
        NODE(AudioEnvUndergroundEnclosed, CPlugAudioEnvironment),
        NODE(AudioBalance_Podium, CPlugAudioBalance),
        NODE(AudioBalance_Replay, CPlugAudioBalance),
        NODE(AudioBalance_PlaygroundFewPlayers, CPlugAudioBalance),
        NODE(AudioBalance_PlaygroundAvgPlayers, CPlugAudioBalance),
        NODE(AudioBalance_PlaygroundManyPlayers, CPlugAudioBalance),
        NODE(AudioBalance_Overlay_Underground, CPlugAudioBalance),
        NODE(AudioBalance_Overlay_Far, CPlugAudioBalance),
        NODE(AudioBalance_SK_EvtStartLine, CPlugAudioBalance),
        NODE(AudioBalance_SK_EvtCheckpoint, CPlugAudioBalance),
        NODE(AudioBalance_SK_EvtRespawn, CPlugAudioBalance),
        NODE(AudioBalance_SK_EvtCrash, CPlugAudioBalance),
        NODE(AudioBalance_SK_EvtFlying, CPlugAudioBalance),
        NODE(AudioBalance_BO_EvtSpawn, CPlugAudioBalance),
        NODE(AudioBalance_BO_EvtUnspawn, CPlugAudioBalance),
        NODE(AudioBalance_BO_EvtHit, CPlugAudioBalance),
        NODE(AudioBalance_BO_EvtHitEliminated, CPlugAudioBalance),
        NODE(AudioBalance_BO_EvtFire, CPlugAudioBalance),
        FIELD(ReverbMinBlockDist),
        FIELD(ReverbMaxBlockDist),
        FIELD(ReverbMaterialGains),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(ArchiveGameSounds(archive, it.Sounds, it.Musics))},
        {0x001, kReadOnly, RUNS(it.ArchiveOutsideEnvironments(archive))},
        {0x002, kReadOnly, STORES(1.f)},
        {0x003, kSaved, RUNS(it.ArchiveBalances(archive))},
        {0x004, kSaved, VERSIONED(0, DoFields(archive, it.AudioEnvOutsideOpen, it.AudioEnvOutsideEnclosed,
                                              it.AudioEnvUndergroundOpen, it.AudioEnvUndergroundEnclosed))},
        {0x005, kSaved, VERSIONED(0, it.ArchiveWooshAndReverb(archive))},
    },
};
// clang-format on

CGameCtnDecorationAudio::CGameCtnDecorationAudio() : ReverbMaterialGains(kSurfaceNames.size(), 1.f) {}
CGameCtnDecorationAudio::~CGameCtnDecorationAudio() { DestroyAudioSounds(); }

CPlugSound* CGameCtnDecorationAudio::GetSound(u32 index, EAudioBalanceGroup* group) const
{
    *group = GetGameSoundGroup(index);
    // The group is set for an index out of range too, although the sound is then null. `group`
    // itself must not be null.
    return index < kSoundCount ? Sounds[index].Get() : nullptr;
}

void CGameCtnDecorationAudio::ArchiveOutsideEnvironments(CClassicArchive& archive)
{
    DoFields(archive, AudioEnvOutsideOpen, AudioEnvOutsideEnclosed);
    // This older chunk knows no underground environments, so both get the enclosed one from
    // outside. Chunk 0x004 holds all four.
    if (!archive.IsWriting) AudioEnvUndergroundOpen = AudioEnvUndergroundEnclosed = AudioEnvOutsideEnclosed;
}

void CGameCtnDecorationAudio::ArchiveBalances(CClassicArchive& archive)
{
    // 4 is the newest layout. Each later block depends on this number, so a new balance needs a
    // higher version and its own condition at the end; putting it in between would shift what
    // older files hold.
    u32 version = 4;
    if (!CheckChunkVersion(archive, &version)) return;
    // Version 0 has one balance for the playground, which then serves for all three numbers of
    // players.
    DoFields(archive, AudioBalance_PlaygroundFewPlayers);
    if (version >= 1)
        DoFields(archive, AudioBalance_PlaygroundAvgPlayers, AudioBalance_PlaygroundManyPlayers);
    else
        AudioBalance_PlaygroundAvgPlayers = AudioBalance_PlaygroundManyPlayers = AudioBalance_PlaygroundFewPlayers;
    // These eight are present in all versions.
    DoFields(archive, AudioBalance_Replay, AudioBalance_Podium, AudioBalance_SK_EvtStartLine,
             AudioBalance_SK_EvtCheckpoint, AudioBalance_SK_EvtRespawn, AudioBalance_SK_EvtCrash,
             AudioBalance_SK_EvtFlying, AudioBalance_BO_EvtSpawn);
    // Balances that a version lacks keep the value they had. For example, a file of version 2
    // fills 3 + 8 + 4 = 15 of them and leaves those of BO_EvtFire and BO_EvtHitEliminated alone.
    if (version >= 2)
        DoFields(archive, AudioBalance_Overlay_Underground, AudioBalance_Overlay_Far, AudioBalance_BO_EvtUnspawn,
                 AudioBalance_BO_EvtHit);
    if (version >= 3) DoFields(archive, AudioBalance_BO_EvtFire);
    if (version >= 4) DoFields(archive, AudioBalance_BO_EvtHitEliminated);
}

void CGameCtnDecorationAudio::ArchiveWooshAndReverb(CClassicArchive& archive)
{
    DoFields(archive, CameraWooshGain, CameraWooshMinSpeedKmh, ReverbMinBlockDist, ReverbMaxBlockDist);
    archive.DoArray(&ReverbMaterialGains);
    // A file may have been saved when there were fewer surfaces. The missing gains become 1, as in
    // the constructor: 3 stored gains for 5 surfaces are followed by two of 1. A longer array is
    // not cut.
    if (ReverbMaterialGains.size() < kSurfaceNames.size()) ReverbMaterialGains.resize(kSurfaceNames.size(), 1.f);
}
