#include "game/map/decoration/audio.h"

#include "audio/engine.h"
#include "core/chunk_rows.h"
#include "plug/physics/surface_id.h"

#include <algorithm>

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
        {0x000, kSaved, RUNS(it.ArchiveSoundLists(archive))},
        {0x001, kReadOnly, RUNS(it.ArchiveOutsideEnvironments(archive))},
        {0x002, kReadOnly, STORES(1.f)},
        {0x003, kSaved, RUNS(it.ArchiveBalances(archive))},
        {0x004, kSaved, VERSIONED(0, DoFields(archive, it.AudioEnvOutsideOpen, it.AudioEnvOutsideEnclosed,
                                              it.AudioEnvUndergroundOpen, it.AudioEnvUndergroundEnclosed))},
        {0x005, kSaved, VERSIONED(0, it.ArchiveGains(archive))},
    },
};
// clang-format on

namespace {

struct SSoundSlot {
    const char* Name;
    EAudioBalanceGroup Group = EAudioBalanceGroup::GameUI;
    bool HasInstance = true; // else whoever wants it makes his own
};
constexpr SSoundSlot kSoundSlots[] = {
    { "Ambient", EAudioBalanceGroup::Ambiance },
    { "RaceVictoryTavok" },
    { "RaceVictoryGold" },
    { "RaceVictorySilver" },
    { "RaceVictoryBronze" },
    { "RaceVictoryFinish" },
    { "RaceVictoryNewRecord" },
    { "RaceDefeat" },
    { "ZoomEditorToRace" },
    { "ZoomRaceToEditor" },
    { "RaceFigure", EAudioBalanceGroup::GameUI, false },
    { "ListenerWind", EAudioBalanceGroup::Ambiance },
    { "Woosh", EAudioBalanceGroup::Ambiance },
    { "WooshStart", EAudioBalanceGroup::Ambiance },
    { "WooshEnd", EAudioBalanceGroup::Ambiance },
};
static_assert(std::size(kSoundSlots) == CGameCtnDecorationAudio::kSoundCount);

constexpr const char* kMusicNames[] = { "MusicRace", "MusicEditor", "MusicReplay" };

template <class T> struct SNamed {
    CMwId Name;
    CMwNodRef<T> Nod;

    void Archive(CClassicArchive& archive) { DoFields(archive, Name, Nod); }
};

// Files name their slots: those that a file does not know stay as they are, and others are dropped.
template <class T, size_t N>
void ArchiveByName(CClassicArchive& archive, SFixedSlots<CMwNodRef<T>, N>& slots, auto getName)
{
    std::vector<SNamed<T>> named;
    if (archive.IsWriting)
        for (u32 i = 0; i < N; ++i) named.push_back({ CMwId(getName(i)), slots[i] });
    DoList(archive, named);
    for (u32 i = 0; i < N; ++i)
        if (const auto found = std::ranges::find(named, CMwId(getName(i)), &SNamed<T>::Name); found != named.end())
            slots[i] = found->Nod;
}

} // namespace

CGameCtnDecorationAudio::CGameCtnDecorationAudio() : ReverbMaterialGains(kSurfaceNames.size(), 1.f) {}
CGameCtnDecorationAudio::~CGameCtnDecorationAudio() { DestroySoundInstances(); }

CPlugSound* CGameCtnDecorationAudio::GetSound(ESound sound, EAudioBalanceGroup* group) const
{
    *group = kSoundSlots[sound].Group;
    return Sounds[sound].Get();
}

void CGameCtnDecorationAudio::CreateSoundInstances()
{
    CAudioPort* const port = CAudioEngine::GetPort();
    if (!port) return;
    DestroySoundInstances();
    SoundInstances.resize(kSoundCount);
    for (u32 i = 0; i < kSoundCount; ++i)
        if (kSoundSlots[i].HasInstance) SoundInstances[i] = port->CreateSound(Sounds[i].Get(), kSoundSlots[i].Group);
}

void CGameCtnDecorationAudio::DestroySoundInstances()
{
    if (CAudioPort* const port = CAudioEngine::GetPort())
        for (const CMwNodLink<CAudioSound>& sound : SoundInstances) port->DestroySound(sound.Get());
    SoundInstances.clear();
}

void CGameCtnDecorationAudio::ArchiveSoundLists(CClassicArchive& archive)
{
    ArchiveByName(archive, Sounds, [](u32 i) { return kSoundSlots[i].Name; });
    ArchiveByName(archive, Musics, [](u32 i) { return kMusicNames[i]; });
}

void CGameCtnDecorationAudio::ArchiveOutsideEnvironments(CClassicArchive& archive)
{
    DoFields(archive, AudioEnvOutsideOpen, AudioEnvOutsideEnclosed);
    if (!archive.IsWriting) AudioEnvUndergroundOpen = AudioEnvUndergroundEnclosed = AudioEnvOutsideEnclosed;
}

void CGameCtnDecorationAudio::ArchiveBalances(CClassicArchive& archive)
{
    u32 version = 4;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, AudioBalance_PlaygroundFewPlayers);
    if (version >= 1)
        DoFields(archive, AudioBalance_PlaygroundAvgPlayers, AudioBalance_PlaygroundManyPlayers);
    else
        AudioBalance_PlaygroundAvgPlayers = AudioBalance_PlaygroundManyPlayers = AudioBalance_PlaygroundFewPlayers;
    DoFields(archive, AudioBalance_Replay, AudioBalance_Podium, AudioBalance_SK_EvtStartLine,
             AudioBalance_SK_EvtCheckpoint, AudioBalance_SK_EvtRespawn, AudioBalance_SK_EvtCrash,
             AudioBalance_SK_EvtFlying, AudioBalance_BO_EvtSpawn);
    if (version >= 2)
        DoFields(archive, AudioBalance_Overlay_Underground, AudioBalance_Overlay_Far, AudioBalance_BO_EvtUnspawn,
                 AudioBalance_BO_EvtHit);
    if (version >= 3) DoFields(archive, AudioBalance_BO_EvtFire);
    if (version >= 4) DoFields(archive, AudioBalance_BO_EvtHitEliminated);
}

void CGameCtnDecorationAudio::ArchiveGains(CClassicArchive& archive)
{
    DoFields(archive, CameraWooshGain, CameraWooshMinSpeedKmh, ReverbMinBlockDist, ReverbMaxBlockDist);
    archive.DoArray(&ReverbMaterialGains);
    if (ReverbMaterialGains.size() < kSurfaceNames.size()) ReverbMaterialGains.resize(kSurfaceNames.size(), 1.f);
}
