/*
 * Connects a sound source in the scene with the CHmsSoundSource that holds its sound and playback
 * state. Switching it on or off also plays or stops the sound, and its sector decides which zone
 * lists it.
 */
#include "scene/pocs/sound_source.h"

#include "core/chunk_rows.h"
#include "hms/zone.h"
#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CSceneSoundSource) = {
    .ClassId = 0x0A00E000,
    .Factory = MwNew<CSceneSoundSource>,
    .Members = {
        ACTION(Play),
        ACTION(Stop),
        VALUE(CPlugSound*, PlugSound, GET(GetSound), SET(ReplaceSound)),
    },
    .Chunks = {{0x000, kSaved, STORES(it.GetHmsSource())}},
};
// clang-format on

CPlugSound* CSceneSoundSource::GetSound() const { return GetHmsSource().PlugSound.Get(); }

void CSceneSoundSource::SetSound(CPlugSound* sound, EAudioBalanceGroup category, u32 audioGroupId)
{
    CHmsSoundSource& source = GetHmsSource();
    source.PlugSound = sound;
    source.BalanceGroup = category;
    source.AudioGroupId = audioGroupId;
}

void CSceneSoundSource::ReplaceSound(CPlugSound* sound)
{
    // Null is ignored, so the old sound stays. The balance group is kept, but the audio group is
    // cleared.
    if (sound) SetSound(sound, GetHmsSource().BalanceGroup, CHmsSoundSource::kNone);
}

void CSceneSoundSource::Activate()
{
    CScenePoc::Activate();
    Play();
}

void CSceneSoundSource::Deactivate()
{
    CScenePoc::Deactivate();
    Stop();
}

void CSceneSoundSource::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    // A change of sector must go through AddToSector, because the base class would only place the
    // sound in the zone without calling AddSound.
    if (sector && sector != GetSector()) return AddToSector(*sector, location);
    CScenePoc::SetLocation(location, nullptr);
}

// Adds the sound to the sector's zone, because only sounds that a zone lists are heard.
void CSceneSoundSource::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    // The location is set first, so that the sound is already in its place when the zone lists it.
    GetHmsSource().SetTargetLocation(location);
    sector.GetZone()->AddSound(GetHmsSource());
}

void CSceneSoundSource::RemoveFromSector(CSceneSector& sector) { sector.GetZone()->RemoveSound(GetHmsSource()); }
