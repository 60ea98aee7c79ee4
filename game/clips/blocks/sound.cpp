/*
 * Plays a sound file in step with the film. LoadSound asks the audio port of the clip's owner for
 * a sound, and Apply starts or stops it and sets its volume and place from the keys. The film's
 * time decides what is heard: after a jump, the sound starts again at the matching point. A key's
 * Position means either a point in the world or, for a sound that is not placed there, the pan in
 * its x.
 */
#include "game/clips/blocks/sound.h"

#include "audio/port.h"
#include "core/chunk_rows.h"
#include "core/gm/gm_finite.h"
#include "game/clips/block_context.h"
#include "game/clips/block_services.h"
#include "system/packs/pack_manager.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockSound) = {
    .ClassId = 0x030A7000,
    .Factory = MwNew<CGameCtnMediaBlockSound>,
    .Members = {
        NODE(Sound, CPlugSound, .Access = kRead),
        NODE(AudioSound, CAudioSound, .Access = kRead),
        FIELD(IsBlockPlaying),
        FIELD(IsLooping),
        FIELD(IsMusic),
        FIELD(PlayCount),
        ACTION(OnParamsModified),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoFields(archive, 0.f, 0.f, u32()); it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveSoundFileRef(archive); it.ArchiveKeys(archive, 0u))},
        {0x002, kReadOnly, STORES(it.PlayCount, it.IsLooping)},
        {0x003, kSaved, VERSIONED(0, DoFields(archive, it.PlayCount, it.IsLooping, it.IsMusic))},
        {0x004, kSaved, RUNS(
            u32 version = 1;
            it.ArchiveSoundFileRef(archive);
            DoFields(archive, version);
            it.ArchiveKeys(archive, version))},
    },
};
// clang-format on

void SMediaSoundKey::SetInterpolated(const SMediaSoundKey& a, const SMediaSoundKey& b, float t)
{
    using K = SMediaSoundKey;
    BlendMembers<&K::Volume, &K::Pan, &K::Position>(*this, a, b, t);
    // If only one of the keys `a` and `b` has a position in the world, the sound stays there all the way between them.
    if (a.IsPlacedInWorld() != b.IsPlacedInWorld()) Position = (a.IsPlacedInWorld() ? a : b).Position;
}

void SMediaSoundKey::Archive(CClassicArchive& archive, u32 version)
{
    DoFields(archive, Time, Volume, Pan);
    if (version >= 1)
        DoFields(archive, Position);
    else
        Position = { -Pan, 0, 0 };
}

void CGameCtnMediaBlockSound::ArchiveSoundFileRef(CClassicArchive& archive)
{
    CSystemPackManager::ArchivePackDescRef(archive, &SoundFile, false);
}

void CGameCtnMediaBlockSound::TransformPositions(const SMediaPlacement& place)
{
    // Other keys hold a pan in Position, which must not be moved with the scene.
    for (SMediaSoundKey& key : Keys.Keys)
        if (key.IsPlacedInWorld()) key.Position.MultIso4(place.GetLocation());
}

void CGameCtnMediaBlockSound::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    if (SoundFile) files.push_back(SoundFile);
}

CAudioPort* CGameCtnMediaBlockSound::FindPort() const
{
    const CGameCtnMediaContext* const owner = GetContext() ? GetContext()->Owner.Get() : nullptr;
    return owner ? owner->AudioPort.Get() : nullptr;
}

void CGameCtnMediaBlockSound::LoadSound()
{
    // The former sound goes first, even if no new one can be made afterwards.
    DestroyAudioSound();
    CAudioPort* const port = FindPort();
    if (!port || !port->CanCreateSounds()) return;
    Sound = MakeMediaSoundOrDefault(SoundFile.Get());
    if (!Sound) return;
    // With a PlayCount other than 1 the sound repeats by itself, and PlayOrStop ends it after the
    // last repetition.
    Sound->IsLooping = IsLooping || PlayCount != 1;
    Sound->Mode = EPlugSoundMode::Dynamic2d;
    Sound->RoomFxSend = IsMusic ? EAudioRoomFx::Music : EAudioRoomFx::UI;
    Sound->Volume = 1;
    // All music of films has the same id, so that pieces that overlap are heard together.
    constexpr u32 kMusicOfFilms = CAudioSound::kNoGroup - 1;
    AudioSound = IsMusic ? port->CreateSound(Sound.Get(), EAudioBalanceGroup::Music, kMusicOfFilms)
                         : port->CreateSound(Sound.Get(), EAudioBalanceGroup::GameUI);
}

void CGameCtnMediaBlockSound::DestroyAudioSound()
{
    if (CAudioPort* const port = FindPort()) port->DestroySound(AudioSound.Get());
    AudioSound = nullptr;
}

void CGameCtnMediaBlockSound::OnDetach()
{
    // The playing sound is destroyed before the data that it was made from is released.
    DestroyAudioSound();
    Sound = nullptr;
}

void CGameCtnMediaBlockSound::OnInstall()
{
    PlayIndex = 0;
    // A sound that already exists is used again; it is loaded here after a detach or a failed
    // attempt.
    if (!AudioSound) LoadSound();
}

void CGameCtnMediaBlockSound::OnParamsModified()
{
    LoadSound();
    const float duration = AudioSound && AudioSound->Voice ? AudioSound->Voice->GetDuration() : 0;
    // Without a known duration, or with endless looping, there is no natural end to which the
    // block could be fitted. The negated test also catches a duration that is not a number.
    if (!(duration > 0) || IsLooping) return;
    // A block that starts at 2 with a sound of 3 seconds and a PlayCount of 2 ends at 2 + 3 * 2 =
    // 8. A longer block is cropped there, a shorter one is extended.
    const float end = GetStart() + duration * float(PlayCount);
    end < GetEnd() ? void(CropToRange(GetStart(), end)) : SetEnd(end);
}

bool CGameCtnMediaBlockSound::CanBePlaced() const { return Sound && Sound->PlugFile && Sound->PlugFile->Channels == 1; }

void CGameCtnMediaBlockSound::Stop()
{
    PlayIndex = 0;
    if (AudioSound && AudioSound->IsPlaying()) AudioSound->Stop();
}

// The caller makes sure that AudioSound is not null.
void CGameCtnMediaBlockSound::PlayOrStop(float timeInBlock, float speed)
{
    const float duration = AudioSound->Voice ? AudioSound->Voice->GetDuration() : 0;
    // The number of complete plays so far: 7 seconds into the block, a sound of 3 seconds has been
    // heard twice. An unknown duration counts as 0 plays, so the sound may start.
    const float plays = timeInBlock > 0 && duration > 0 ? std::floor(timeInBlock / duration) : 0;
    // A film that stands still or runs backwards is silent, and so is the time before the block
    // and after the last play.
    if (!(speed > kKeyTolerance && timeInBlock >= 0 && (IsLooping || plays < float(PlayCount)))) return Stop();
    AudioSound->Pitch = speed;
    // A sound that is already running keeps its own cursor; setting it in each frame would
    // interrupt the sound.
    if (AudioSound->IsPlaying()) return;
    // The limit keeps the number within u32, since converting a larger float is undefined.
    PlayIndex = u32(ClampReal(plays, 0, 4e9f));
    // The position within the current play: 7 seconds into the block and 3 seconds long gives 1.
    const float offset = duration > 0 ? WrapRealToRange(timeInBlock, 0, duration) : 0;
    AudioSound->Play();
    // Close to the start, the sound simply plays from its beginning.
    if (offset >= 0.1f) AudioSound->SetPlayCursor(offset);
}

void CGameCtnMediaBlockSound::Apply(const SMediaBlockTime& time)
{
    if (!AudioSound) return;
    // Stopping makes PlayOrStop start the sound again at the new time; otherwise it would go on
    // from its old cursor.
    if (time.Time < std::exchange(m_LastTime, time.Time)) Stop(); // the film has begun again, and so does the sound
    PlayOrStop(time.Time - GetStart(), time.Speed);
    const SMediaSoundKey key = GetKeyAt(time.Time);
    // Only a sound with one channel can have a place or a pan.
    const bool hasPlace = CanBePlaced() && AreFinite(key.Position);
    const bool isPlaced = hasPlace && key.IsPlacedInWorld();
    Sound->Mode = isPlaced ? EPlugSoundMode::In3d : EPlugSoundMode::Dynamic2d;
    AudioSound->Volume = IsRealValid(key.Volume) ? key.Volume : 0; // files may hold infinite numbers
    AudioSound->Position = isPlaced ? key.Position : GmVec3();
    AudioSound->Pan = hasPlace && !isPlaced ? -key.Position.x : 0;
}
