#include "audio/port.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/timer.h"
#include "core/gm/gm_real.h"
#include "curve/keys.h"
#include "hms/sound_source.h"
#include "hms/zone.h"
#include "plug/sound/audio_balance.h"

#include <algorithm>
#include <set>

// Plays, stops and moves sounds as the sound sources ask for it, in all zones that have a listener.
void CAudioPort::UpdateSources()
{
    std::erase_if(HmsListeners, [](const CMwNodLink<CHmsListener>& listener) { return !listener; });
    std::set<CHmsZone*> zones;
    for (const CMwNodLink<CHmsListener>& listener : HmsListeners)
        if (listener->Zone) zones.insert(listener->Zone);
    for (CHmsZone* zone : zones)
        for (size_t i = 0; i < zone->Sounds.size(); ++i) UpdateSource(*zone->Sounds[i]);

    for (size_t i = Sounds.size(); i-- > 0;) {
        CAudioSound& sound = *Sounds[i];
        if (sound.BelongsToSource && (!sound.HmsSoundSource || !sound.IsActuallyPlaying())) DestroySound(&sound);
    }
}

// Places the sound at its source, with the offset that the resource gives, and takes over the source's values.
static void Follow(CAudioSound& sound, const CHmsSoundSource& source)
{
    sound.Position = GmVec3(sound.PlugSound->RelativePos).MultIso4(source.Location);
    sound.Direction = GmVec3(sound.PlugSound->RelativeDir).MultMat3(source.Location);
    sound.Velocity = source.Vel;
    sound.Volume = source.Volume;
    sound.Pitch = source.Pitch;
    sound.PriorityAdjustement = source.PriorityAdjustement;
    sound.CopyFurtherValues(source);
}

// Plays `resource` for the source, as one of its sounds. `link` holds that sound.
void CAudioPort::StartSound(CHmsSoundSource& source, CMwNodLink<CAudioSound>& link, CPlugSound* resource,
                            EAudioBalanceGroup group)
{
    if (!link || link->PlugSound.Get() != resource) {
        DestroySound(link.Get());
        link = CreateSound(resource, group, source.AudioGroupId, source.UseLowQuality);
    }
    if (!link) return;
    link->HmsSoundSource = &source;
    link->BelongsToSource = true;
    link->Fade = {}; // the sound may have been fading out
    Follow(*link, source);
    link->Play();
    source.IsBusy = true;
}

// Returns the sound of the source's resource, or the one that the resource has for an object that a listener follows.
CPlugSound* CAudioPort::GetMainSound(const CHmsSoundSource& source) const
{
    CPlugSound* const focused = source.PlugSound->Exprimental_FocusedSound.Get();
    return focused && IsFocused(source.AudioGroupId) ? focused : source.PlugSound.Get();
}

void CAudioPort::PlaySource(CHmsSoundSource& source)
{
    constexpr size_t kMaxSubSounds = 16;
    const CMwNodRef<CPlugSound> sound = source.PlugSound;
    StartSound(source, source.AudioSoundMain, GetMainSound(source), source.BalanceGroup);
    StartSound(source, source.AudioSoundBacking, sound->BackingSound.Get(), EAudioBalanceGroup::BackingDirect);
    const size_t count = std::min(sound->SubSources.size(), kMaxSubSounds);
    for (size_t i = count; i < source.SubSounds.size(); ++i) DestroySound(source.SubSounds[i].Get());
    source.SubSounds.resize(count);
    for (size_t i = 0; i < count; ++i)
        StartSound(source, source.SubSounds[i], sound->SubSources[i].Get(), source.BalanceGroup);
}

void CAudioPort::UpdateSource(CHmsSoundSource& source)
{
    if (std::exchange(source.Play, false) && source.PlugSound) PlaySource(source);
    const bool stops = std::exchange(source.Stop, false);
    if (stops) source.IsBusy = false; // so that the source may play again while its sounds fade out
    source.ForEachSound([&](const CMwNodLink<CAudioSound>& sound) {
        if (!sound) return;
        if (stops) FadeOut(sound.Get(), sound->PlugSound->FadeStopDuration);
        if (sound->IsPlaying()) Follow(*sound, source);
    });
    // A listener may begin or cease to follow the source while an endless sound plays, such as that of an engine.
    const CAudioSound* const main = source.AudioSoundMain.Get();
    const bool goesOn = main && main->IsPlaying() && main->IsEndless() && !main->Fade.StopsAtEnd;
    if (goesOn && source.PlugSound && source.PlugSound->Exprimental_FocusedSound &&
        main->PlugSound.Get() != GetMainSound(source))
        StartSound(source, source.AudioSoundMain, GetMainSound(source), source.BalanceGroup);
}

static void Blend(SPlugAudioBalanceGroup& group, const SPlugAudioBalanceGroup& other, auto blend)
{
    for (auto field :
         { &SPlugAudioBalanceGroup::Volume, &SPlugAudioBalanceGroup::Pitch, &SPlugAudioBalanceGroup::DistanceFactor,
           &SPlugAudioBalanceGroup::RolloffFactor, &SPlugAudioBalanceGroup::DopplerFactor })
        blend(group.*field, other.*field);
}

bool CAudioPort::STriggeredBalance::IsOver(u32 now) const
{
    return now - StartMs >
           ReleaseStartMs - StartMs + u32(ClampReal(Balance->ReleaseDuration, 0, kLongestBalance) * 1000);
}

void CAudioPort::UpdateBalance(u32 now)
{
    std::erase_if(m_TriggeredBalances, [&](const STriggeredBalance& entry) { return entry.IsOver(now); });
    CurBalance = m_BalanceStack.empty() ? nullptr : m_BalanceStack.back();
    if (m_TriggeredBalances.empty()) return;

    const CMwNodRef<CPlugAudioBalance> base = CurBalance;
    CurBalance = new CPlugAudioBalance;
    // Blends the balance `from` into CurBalance. The values of an absolute balance replace those that are there. Any
    // other balance multiplies them, so that the balances before it still apply.
    const auto add = [&](const CPlugAudioBalance& from, bool isAbsolute, float weight) {
        const auto blend = [=](float& value, float other) {
            value += ((isAbsolute ? other : value * other) - value) * weight;
        };
        for (u32 i = 0; i < CPlugAudioBalance::kGroupCount; ++i) {
            Blend(CurBalance->Focused[i], from.Focused[i], blend);
            Blend(CurBalance->Others[i], from.Others[i], blend);
        }
        blend(CurBalance->SceneVolume, from.SceneVolume);
        blend(CurBalance->RolloffFactor, from.RolloffFactor);
    };
    if (base) add(*base, true, 1);
    for (const STriggeredBalance& entry : m_TriggeredBalances) {
        const auto part = [](u32 ms, float seconds) {
            return seconds > 0 ? ClampReal(float(ms) / (seconds * 1000), 0, 1) : 1;
        };
        const bool isReleased = now > entry.ReleaseStartMs;
        add(*entry.Balance, entry.Balance->IsAbsolute,
            isReleased ? 1 - part(now - entry.ReleaseStartMs, entry.Balance->ReleaseDuration)
                       : part(now - entry.StartMs, entry.Balance->AttackDuration));
    }
}

// Blends from one environment to the next within about a second. If no listener has an environment, the listeners are
// in the open at once.
void CAudioPort::UpdateEnvironment(float seconds)
{
    const auto imposing = std::ranges::find_if(
        HmsListeners, [](const CMwNodLink<CHmsListener>& listener) { return listener && listener->AudioEnvironment; });
    if (imposing == HmsListeners.end()) return void(CurrentEnvironment = nullptr);
    const bool isFirst = !CurrentEnvironment;
    if (isFirst) CurrentEnvironment = new CPlugAudioEnvironment;
    const float rate = isFirst ? 1 : std::min(seconds * 3, 1.f);
    if (CurrentEnvironment->BlendTowards(*(*imposing)->AudioEnvironment, rate) || isFirst)
        SetReverb(*CurrentEnvironment);
}

static EAudioBalanceGroup GroupOf(const CAudioSound& sound)
{
    return sound.BalanceGroup == EAudioBalanceGroup::Auto ? sound.PlugSound->BalanceGroup : sound.BalanceGroup;
}

// Returns true if a listener follows the object with these sounds, or follows no object.
bool CAudioPort::IsFocused(u32 audioGroupId) const
{
    return std::ranges::any_of(HmsListeners, [&](const CMwNodLink<CHmsListener>& listener) {
        const u32 wanted = listener ? listener->AudioGroupIdOfInterrest : 0;
        return listener && (wanted == CHmsSoundSource::kNone || wanted == audioGroupId);
    });
}

// Returns null if no balance applies to the sound.
const SPlugAudioBalanceGroup* CAudioPort::FindBalance(const CAudioSound& sound) const
{
    const u32 index = CPlugAudioBalance::IndexOf(GroupOf(sound));
    if (!CurBalance || index >= CPlugAudioBalance::kGroupCount) return nullptr;
    return IsFocused(sound.AudioGroupId) ? &CurBalance->Focused[index] : &CurBalance->Others[index];
}

float CAudioPort::GetGainWithoutDistance(const CAudioSound& sound, const SPlugAudioBalanceGroup* balance) const
{
    if (!IsEnabled || m_MutedMs != 0 || (MuteAllSoundsExpectThis && MuteAllSoundsExpectThis.Get() != &sound)) return 0;
    // The play list begins with the music of menus, races and editors. The music of films, pages and media players
    // follows. Only the last sound of the list that plays is heard, besides those that fade out, and the other music of
    // the same film.
    const auto isDue = [](const CAudioSound* each) {
        const CPlugFileSnd* const file = each->PlugSound->PlugFile.Get();
        return each->IsActuallyPlaying() && !each->Fade.StopsAtEnd && !(file && file->IsFallback());
    };
    if (!sound.Fade.StopsAtEnd && std::ranges::find(m_MusicStack, &sound) != m_MusicStack.end()) {
        const auto heard = std::find_if(m_MusicStack.rbegin(), m_MusicStack.rend(), isDue);
        if (heard == m_MusicStack.rend()) return 0;
        const bool isOfSameFilm =
            sound.AudioGroupId != CAudioSound::kNoGroup && sound.AudioGroupId == (*heard)->AudioGroupId;
        if (*heard != &sound && !isOfSameFilm) return 0;
    }
    const EAudioBalanceGroup group = GroupOf(sound);
    const bool isMusic = group == EAudioBalanceGroup::Music, isOfScene = !isMusic && group != EAudioBalanceGroup::Menus;
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (isOfScene && group != EAudioBalanceGroup::GameUI && (IsSceneMuted || (core && core->IsGamePaused()))) return 0;
    constexpr float kOff = 0.0101f; // the sliders for the volumes end at 0.01, which is -40 dB
    const float volume = isMusic ? std::min(MusicVolume, MaxMusicVolume) : SoundVolume;
    return sound.Volume * sound.PlugSound->Volume * (balance ? balance->Volume : 1) * sound.Fade.Level *
           (CurBalance && isOfScene ? CurBalance->SceneVolume : 1) * (volume > kOff ? volume : 0);
}

// Returns the place from which an ear at `ear` hears the sound. A source with a VolumicSize, such as a river, fills a
// box around the sound, and is heard from the nearest point of the box.
static GmVec3 GetHeardPlace(const CAudioSound& sound, const GmVec3& ear)
{
    const CHmsSoundSource* const source = sound.HmsSoundSource.Get();
    if (!source || source->VolumicSize == GmVec3()) return sound.Position;
    const auto clamp = [](float offset, float size) {
        const float reach = size > 0 && std::isfinite(size) ? size / 2 : 0;
        return ClampReal(offset, -reach, reach);
    };
    const GmVec3 offset = (ear - sound.Position).MultMat3Transposed(source->Location), &size = source->VolumicSize;
    GmVec3 nearest = { clamp(offset.x, size.x), clamp(offset.y, size.y), clamp(offset.z, size.z) };
    return sound.Position + nearest.MultMat3(source->Location);
}

// Returns the listener nearest to the sound, and sets `relativePosition` to where that listener hears it. Returns null
// if nobody listens in the zone of the sound's source.
const CHmsListener* CAudioPort::FindNearestListener(const CAudioSound& sound, GmVec3* relativePosition) const
{
    const CHmsListener* nearest = nullptr;
    *relativePosition = sound.Position;
    for (const CMwNodLink<CHmsListener>& listener : HmsListeners) {
        if (!listener || (sound.HmsSoundSource && sound.HmsSoundSource->Zone != listener->Zone)) continue;
        const GmVec3 heard = GetHeardPlace(sound, listener->Location.Transl).InverseTransform(listener->Location);
        if (nearest && SquaredLength(heard) >= SquaredLength(*relativePosition)) continue;
        nearest = listener.Get();
        *relativePosition = heard;
    }
    return nearest;
}

float CAudioPort::GetDistance(const CAudioSound& sound) const
{
    GmVec3 relativePosition;
    if (sound.PlugSound->Mode >= EPlugSoundMode::In3d) FindNearestListener(sound, &relativePosition);
    return Length(relativePosition);
}

// A directional sound is quieter outside its cone.
static float GetConeGain(const CPlugSound& resource, GmVec3 direction, GmVec3 toListener)
{
    if (resource.SoundKind != EPlugSoundKind::Directional || !direction.Normalize() || !toListener.Normalize())
        return 1;
    // `angle` is in degrees, and doubled because the angles of the cone are measured from side to side.
    const float angle = std::acos(ClampReal(Dot(direction, toListener), -1, 1)) * 360 / kPi;
    const float inside = float(resource.InsideConeAngle), outside = float(resource.OutsideConeAngle);
    const float share = angle <= inside ? 0 : angle >= outside ? 1 : (angle - inside) / (outside - inside);
    return 1 + (resource.ConeOutsideAttenuation - 1) * share;
}

// Returns how much of a sound the room reverberates.
static SAudioFilter GetReverb(const CPlugAudioEnvironment& room, EAudioRoomFx send)
{
    const SAudioFilter sends[] = {
        { 0, 0 },
        { room.RoomFxLowGain, room.RoomFxLowGainHF },
        { room.RoomFxMidGain, room.RoomFxMidGainHF },
        { room.RoomFxHighGain, room.RoomFxHighGainHF },
        { room.RoomFxMusicGain, room.RoomFxMusicGainHF },
        { room.RoomFxUIGain, room.RoomFxUIGainHF },
    };
    return sends[u32(send) < std::size(sends) ? u32(send) : 0];
}

// Works out from where the sound is heard, how loud, how bright, and at which pitch.
CAudioPort::SMixedSound CAudioPort::ComputeMix(CAudioSound& sound)
{
    const CPlugSound& resource = *sound.PlugSound;
    const SPlugAudioBalanceGroup* const balance = FindBalance(sound);
    SAudioVoiceMix mix = { .Gain = GetGainWithoutDistance(sound, balance),
                           .Pitch = std::max(sound.Pitch * resource.Pitch * (balance ? balance->Pitch : 1), 0.f) };
    const CPlugAudioEnvironment* const room = CurrentEnvironment.Get();
    if (room) mix.Reverb = GetReverb(*room, resource.RoomFxSend);
    if (room && resource.UseLowPassFilter) mix.Direct = { room->LowPassGain, room->LowPassGainHF };
    if (resource.Mode < EPlugSoundMode::In3d) {
        const float pan = ClampReal(sound.Pan, -1, 1);
        mix.Position = { -pan, 0, std::sqrt(1 - pan * pan) }; // negative, because x points to the left
    } else {
        const CHmsListener* const listener = FindNearestListener(sound, &mix.Position);
        const float distance = Length(mix.Position);
        if (listener) {
            mix.Velocity = (sound.Velocity - listener->Vel).MultMat3Transposed(listener->Location);
            mix.Gain *= GetConeGain(resource, sound.Direction, listener->Location.Transl - sound.Position);
        }
        const bool hasDoppler = resource.EnableDoppler && !SettingDisableDoppler;
        mix.Velocity *= hasDoppler ? resource.DopplerFactor * (balance ? balance->DopplerFactor : 1) *
                                         (room ? room->DopplerFactor : 1)
                                   : 0;
        if (sound.HmsSoundSource && !listener) mix.Gain = 0; // nobody listens in the zone of the source

        const float reference = std::max(resource.RefDistance * (balance ? balance->DistanceFactor : 1), 0.001f);
        const float rolloff = resource.RolloffFactor * (balance ? balance->RolloffFactor : 1) *
                              (CurBalance ? CurBalance->RolloffFactor : 1);
        const float way = ClampReal(distance, reference, std::max(resource.MaxDistanceOmni, reference));
        mix.Gain *= reference / (reference + rolloff * (way - reference));
        if (resource.VolumeFromDistance) mix.Gain *= resource.VolumeFromDistance->Evaluate(distance);
        constexpr float kHighGainPerMetre = 0.994f; // air takes 0.05 dB of the high tones away for each metre
        mix.Direct.HighGain *=
            std::pow(kHighGainPerMetre, ClampReal(resource.AirAbsorptionFactor, 0, 10) * (way - reference));
        mix.Reverb.Gain *= way / (reference + ClampReal(resource.RoomRolloffFactor, 1, 10) * (way - reference));
        sound.Distance = distance;
    }
    const float priority = mix.Gain * resource.Priority * sound.PriorityAdjustement;
    // Values from files or tools may be infinite or NaN. A sound with such values goes on in silence.
    if (!std::isfinite(priority * mix.Pitch)) return { &sound, {}, 0 };
    return { &sound, mix, priority };
}

void CAudioPort::UpdateFade(CAudioSound& sound, float seconds)
{
    CAudioSound::SFade& fade = sound.Fade;
    const float step = fade.Rate * seconds;
    fade.Level += ClampReal(fade.Target - fade.Level, -step, step);
    if (fade.Level != fade.Target) return;
    fade.Rate = 0;
    if (fade.StopsAtEnd) sound.Stop();
}

void CAudioPort::Solo(u32 ms)
{
    if (m_MutedMs == 0) m_MutedMs = ms;
}

// Runs in every frame, and whenever the fixed time advances.
void CAudioPort::Update()
{
    const u64 start = GetPerfTicks();
    const u32 now = GetTimeMs(), ms = now - std::exchange(m_LastUpdateMs, now);
    const float seconds = float(ms) / 1000;
    m_MutedMs -= std::min(m_MutedMs, ms);
    UpdateDevice();
    UpdateSources();
    UpdateBalance(now);
    UpdateEnvironment(seconds);

    for (size_t i = 0; i < Sounds.size(); ++i) // by index, because OnFrame() may start other sounds
        if (const CMwNodRef<CAudioSound> sound = Sounds[i]; sound->IsPlaying()) sound->OnFrame(seconds);

    m_MixedSounds.clear();
    for (const CMwNodRef<CAudioSound>& sound : Sounds)
        if (sound->IsPlaying()) m_MixedSounds.push_back(ComputeMix(*sound));
    const u32 maxHeard = SettingMaxSimultaneousSounds ? std::min(SettingMaxSimultaneousSounds, GetMaxHeardSounds())
                                                      : GetMaxHeardSounds();
    if (m_MixedSounds.size() > maxHeard)
        std::ranges::nth_element(m_MixedSounds, m_MixedSounds.begin() + maxHeard, std::greater(),
                                 &SMixedSound::Priority);
    m_UnheardCount = 0;
    float power = 0;
    for (u32 i = 0; i < m_MixedSounds.size(); ++i) {
        m_MixedSounds[i].Mix.IsHeard = i < maxHeard && m_MixedSounds[i].Mix.Gain > 0;
        m_UnheardCount += !m_MixedSounds[i].Mix.IsHeard;
        power += m_MixedSounds[i].Mix.Gain * m_MixedSounds[i].Mix.Gain;
    }
    CurSoundVolumeRms = std::sqrt(power);
    // Sounds that are not heard come first, because they free sources for the others.
    for (const bool isHeard : { false, true })
        for (const SMixedSound& mixed : m_MixedSounds)
            if (mixed.Mix.IsHeard == isHeard) mixed.Sound->Voice->SetMix(mixed.Mix);

    if (IsCapturing || m_FixedTimeMs != kNoFixedTime) RenderStep(ms);
    for (const SMixedSound& mixed : m_MixedSounds) {
        CAudioSound& sound = *mixed.Sound;
        sound.Voice->Advance(seconds);
        UpdateFade(sound, seconds);
        if (sound.IsActuallyPlaying()) continue;
        if (sound.IsDestroyedAtEnd)
            DestroySound(&sound);
        else if (sound.IsOneShot)
            sound.Stop();
    }
    if (IsCapturing && IsTimeReached(now, m_CaptureEndMs)) StopCapture();
    DropUnusedKeepers();
    const float took = TicksToSeconds(GetPerfTicks() - start);
    m_LongestUpdate = std::max(m_LongestUpdate, took);
    if (seconds > 0) AnalyzerAudioTimePerSec += (took / seconds - AnalyzerAudioTimePerSec) * 0.05f;
}
