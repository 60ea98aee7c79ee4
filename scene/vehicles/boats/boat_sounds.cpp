/*
 * Turns the motion of a boat, the state of its sails and the work of its crew into the volume,
 * pitch and running state of its sound sources. Find fills the table of sources and has to run
 * before the other methods, which do nothing for a sound whose place in the table is null. The
 * update methods work out the wanted states from the current values, and SetSoundState compares
 * them with what plays now, so they can be called again and again.
 */
#include "scene/vehicles/boats/boat_sounds.h"

#include "core/gm/gm_real.h"
#include "plug/geometry/tree.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/sound_source.h"
#include "scene/vehicles/boats/boat_motion.h"
#include "scene/vehicles/boats/head_sail_change.h"

void CBoatSounds::Find(const CSceneMobil& boat)
{
    // The names stand in the order of ESound, because the loop below uses one index for both.
    constexpr std::string_view kNames[Count] = {
        "SoundWind",          "SoundHisserSpi",     "SoundGonflerSpi",    "SoundAffalerSpi",
        "SoundHisserVoile",   "SoundAffalerVoile",  "SoundFaseyage",      "SoundFaseyageSpi",
        "SoundCrack_Border",  "SoundWinch",         "SoundPont",          "SoundMat",
        "SoundCollisionBoat", "SoundCollisionRock", "SoundCollisionSand", "SoundTrainee",
    };
    for (u32 i = 0; i < Count; ++i) {
        const u32 link = boat.FindLinkByObjectId(CMwId(kNames[i]));
        m_Sources[i] =
            link == kNoPlace ? nullptr : dynamic_cast<CSceneSoundSource*>(boat.GetLinks()[link]->Object.Get());
    }
}

void CBoatSounds::SetSoundState(ESound sound, const SSoundState& state)
{
    CSceneSoundSource* const source = m_Sources[sound].Get();
    if (!source) return;
    CHmsSoundSource& played = source->GetHmsSource();
    played.Volume = state.Volume;
    played.Pitch = state.Pitch;
    played.RpmOrSpeed = state.RpmOrSpeed;
    // A source that is still busy is not started again, so a second collision during the sound of
    // the first does not restart it.
    if (state.IsOn && !source->IsBusy())
        source->Play();
    else if (!state.IsOn && source->IsBusy())
        source->Stop();
}

void CBoatSounds::UpdateSailing(const CBoatMotion& motion, const CBoatSailState* mainSail,
                                const CBoatSailState* headSail)
{
    constexpr float kShivers = 0.1f;
    const float speed = std::fabs(float(motion.Speed * kKnotsPerMps)), wind = float(motion.Wind.Tws * kKnotsPerMps);
    // Full strength is reached at about 13.3 knots. At 10 knots the wake is 0.75, which gives a
    // volume of 0.875 and a pitch of 1.025.
    const float wake = ClampReal(speed * 1.5f / 20, 0, 1);
    const float shiver = mainSail ? mainSail->Shiver : 0;
    const float spiShiver = headSail && IsSpinnaker(headSail->GetType()) ? headSail->Shiver : 0;
    SetSoundState(Mast, {});
    SetSoundState(Deck, { .Volume = ClampReal(speed / 20 + 0.5f, 0.5f, 1) });
    SetSoundState(Wake, { .Volume = wake * 0.5f + 0.5f, .Pitch = wake * 0.3f + 0.8f });
    SetSoundState(Shiver, { .IsOn = shiver > kShivers, .Volume = shiver, .Pitch = wind / 30 + 0.7f });
    SetSoundState(ShiverSpi, { .IsOn = spiShiver > kShivers, .Volume = spiShiver, .Pitch = wind / 30 + 0.53f });
    SetSoundState(Wind, { .Volume = ClampReal(motion.Wind.Aws / 40, 0.2f, 1) });
    if (!mainSail) return;
    const bool isSheeted = mainSail->SheetSound != CBoatSailState::Silent;
    // The small exponent keeps the winch fast near the target: a gap of 0.01 still gives 0.63, and
    // a gap of 1 gives 1.
    const float haste = std::pow(std::fabs(mainSail->SheetTarget - mainSail->SailAngle), 0.1f);
    SetSoundState(Winch, { .IsOn = isSheeted, .RpmOrSpeed = isSheeted ? haste : 0 });
}

void CBoatSounds::UpdateManoeuvre(const CHeadSailChange& headSailChange, const CBoatSailState* mainSail)
{
    const CManoeuvre* const manoeuvre = headSailChange.GetManoeuvre();
    const float progress = headSailChange.GetProgress();
    for (const ESound sound : { HoistSpi, FillSpi, LowerSpi, HoistSail }) {
        if (!m_Sources[sound]) continue;
        const CMwId name = m_Sources[sound]->Id;
        // Without a manoeuvre, the four sounds stop. Progress is a share of the duration, so a
        // Sound1Time of 0.5 means halfway through.
        SetSoundState(sound,
                      { .IsOn = manoeuvre && ((manoeuvre->Sound1Id == name && progress > manoeuvre->Sound1Time) ||
                                              (manoeuvre->Sound2Id == name && progress > manoeuvre->Sound2Time)) });
    }
    // While the rope of the sail does not move (Silent), its last sound dies away by itself.
    if (mainSail && mainSail->SheetSound)
        SetSoundState(SheetIn, { .IsOn = mainSail->SheetSound == CBoatSailState::SheetsIn });
}

void CBoatSounds::PlayCollision(bool isWithBoat, ESurfaceId surface)
{
    // A boat without a sound for sand uses the one for rock.
    SetSoundState(isWithBoat ? HitBoat : surface == ESurfaceId::Sand && m_Sources[HitSand] ? HitSand : HitRock, {});
}
