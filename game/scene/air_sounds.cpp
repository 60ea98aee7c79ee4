/*
 * Mixes what all heard vehicles report about the air into one woosh, one wind and the short sounds
 * at the start and end of a woosh. `Update` takes the sum made with `operator+=`, turns it into
 * volumes and a mean speed, and looks the sounds up anew on each call.
 */
#include "game/scene/air_sounds.h"

#include "audio/sound_engine.h"
#include "game/current_game.h"
#include "game/map/decoration/audio.h"
#include "game/resources.h"

#include <algorithm>

CAirSounds::SHeard& CAirSounds::SHeard::operator+=(const SHeard& other)
{
    Audibility += other.Audibility;
    WeightedSpeed += other.WeightedSpeed;
    WallWooshVolume += other.WallWooshVolume;
    IsWooshing |= other.IsWooshing;
    return *this;
}

// The map's decoration comes first. The game's usual sounds fill in for each slot that it lacks or
// leaves empty.
static CAudioSound* FindSound(const CGameCtnDecorationAudio& audio, u32 index)
{
    const CGameResources* const usual = CurrentGame().Resources.Get();
    for (const CReadySounds* sounds : { &audio.AudioSounds, usual ? &usual->AudioSounds : nullptr })
        if (sounds && index < sounds->size() && (*sounds)[index]) return (*sounds)[index].Get();
    return nullptr;
}

void CAirSounds::Update(const CGameCtnDecorationAudio& audio, SHeard heard)
{
    constexpr float kSilence = 0.01f;
    // the mean speed of the vehicles that are heard; lower if the sum of their `Audibility` is below 1
    heard.WeightedSpeed /= std::max(heard.Audibility, 1.f);
    // Limited only after the division: two vehicles with audibility 1 at 20 and 30 m/s give 50 / 2
    // = 25, not 50 / 1.
    heard.Audibility = std::min(heard.Audibility, 1.f);
    m_Woosh = FindSound(audio, kSoundWoosh);
    if (m_Woosh) {
        m_Woosh->Volume = std::min(heard.WallWooshVolume, 1.f);
        if (m_Woosh->Volume < kSilence)
            m_Woosh->Stop();
        else if (!m_Woosh->IsPlaying())
            m_Woosh->Play();
    }
    // `std::exchange` stores the new state and returns the old one, so the sound is started once
    // per change and not in each frame.
    if (std::exchange(m_IsWooshing, heard.IsWooshing) != heard.IsWooshing)
        if (CAudioSound* const change = FindSound(audio, heard.IsWooshing ? kSoundWooshStart : kSoundWooshEnd)) {
            change->Volume = heard.Audibility * audio.CameraWooshGain;
            change->Play();
        }
    m_Wind = FindSound(audio, kSoundListenerWind);
    auto* const wind = NodAs<CAudioSoundEngine>(m_Wind.Get());
    if (!wind) return;
    wind->Volume = heard.Audibility;
    // From m/s to km/h: 25 becomes 90.
    wind->Rpm = wind->VehicleSpeed = heard.WeightedSpeed * 3.6f;
    wind->Accel = 0;
    if (!wind->IsPlaying()) wind->Play();
}

CAirSounds::~CAirSounds()
{
    for (CAudioSound* const sound : { m_Woosh.Get(), m_Wind.Get() })
        if (sound) sound->Stop();
}
