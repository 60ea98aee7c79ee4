/*
 * Looks up display flags and sound groups by trying a mobil first as a vehicle and then as a toy
 * character; other mobils give null or kNone.
 */
#include "scene/mobil_owner.h"

#include "audio/engine.h"
#include "hms/sound_source.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/toy_character.h"
#include "scene/vehicles/vehicle.h"

static SCharVisInstance* FindCharVis(const CSceneMobil* mobil)
{
    const auto* const character = NodAs<CSceneToyCharacter>(mobil);
    return character ? character->GetCharVis() : nullptr;
}

SSceneVisItemFlags* FindVisItemFlags(const CSceneMobil* mobil)
{
    if (SVehicleVis* const vehicle = CSceneVehicle::FindVis(mobil)) return &vehicle->Display;
    SCharVisInstance* const character = FindCharVis(mobil);
    return character ? &character->Display : nullptr;
}

void EnsureAudioGroup(u32* group)
{
    // A group that has a number keeps it. Without a port the value stays kNone, so a later call
    // can still fill it.
    CAudioPort* const port = *group == CHmsSoundSource::kNone ? CAudioEngine::GetPort() : nullptr;
    if (port) *group = port->NewAudioGroupId();
}

u32 GetAudioGroup(const CSceneMobil* mobil)
{
    // A vehicle's own value is final, even if it is kNone.
    if (const auto* const vehicle = NodAs<CSceneVehicle>(mobil)) return vehicle->VisParams.Sound.AudioGroupId;
    const SCharVisInstance* const character = FindCharVis(mobil);
    return character ? character->AudioGroupId : CHmsSoundSource::kNone;
}
