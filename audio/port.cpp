/*
 * Creates, reuses and destroys sounds, gives them voices, and keeps the lists around them: the
 * play list, the balances, the listeners and the keepers of samples. A resource enters through
 * CreateSound or PlayOneShot, gets a sound object of a matching class, and its sound stays in
 * Sounds until DestroySound takes it out. While a sound is in Sounds, it has a voice, and its
 * IndexInPort equals its position there. Times come from GetTimeMs, which follows either the
 * computer's clock or a fixed time that advances in steps. SetFixedTime switches between the two
 * and moves the stored times along.
 */
#include "audio/port.h"

#include "audio/buffer_keeper.h"
#include "audio/sound_engine.h"
#include "audio/sound_kinds.h"
#include "core/commands/clock.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_real.h"
#include "core/log.h"
#include "core/text/format.h"
#include "hms/sound_source.h"
#include "plug/sound/audio_balance.h"
#include "plug/sound/sound_engine.h"
#include "system/config/config.h"
#include "system/fid.h"

#include <algorithm>
#include <cstring>

// clang-format off
MW_CLASS_TABLE(CAudioPort) = {
    .ClassId = 0x10001000,
    .Members = {
        FIELD(IsEnabled),
        DECIBELS(SoundVolume, SoundVolume, -40, 0),
        DECIBELS(MusicVolume, MusicVolume, -40, 0),
        FIELD(SettingQuality),
        FIELD(SettingSoundHdrFactor, .Min = 0, .Max = 1),
        FIELD(SettingDisableDoppler),
        FIELD(SettingUpdatePeriod, .Min = 0, .Max = 1000),
        FIELD(SettingSoundsPerUpdate),
        FIELD(SettingMaxSimultaneousSounds),
        VALUE(u32, NbMaxSounds, .Access = kRead, GET(GetNbMaxSounds)),
        NODE(Sounds, CAudioSound, .Access = kRead),
        NODE(BufferKeepers, CAudioBufferKeeper, .Access = kRead),
        NODE(HmsListeners, CHmsListener, .Access = kRead),
        NODE(CurBalance, CPlugAudioBalance, .Access = kRead),
        FIELD(CurSoundVolumeRms, .Access = kRead),
        FIELD(CurSoundHdrCorrection, .Access = kRead),
        FIELD(IsCapturing, SET(SetIsCapturing)),
        NODE(CapturedFileSnds, CPlugFileSnd, .Access = kRead),
        FIELD(MuteAllSoundsExpectThis),
        ACTION(EdRefreshAllSounds),
        ACTION(LoadExternalSoundParam),
        ACTION(SaveExternalSoundParam),
        ACTION(LoadAndApplyExternalSoundParam),
        VALUE(CFastString, AnalyzerEstimatedVolume, .Access = kRead, GET(GetEstimatedVolume)),
        FIELD(AnalyzerAudioTimePerSec, .Access = kRead),
        FIELD_AS(AnalyzerAudioTimePerSecUpdate, AnalyzerAudioTimePerSec, .Access = kRead),
        VALUE(float, AnalyzerAudioTimePerSecStream, .Access = kRead, GET(GetStreamingTime)),
        VALUE(u32, AnalyzerStreamBytesPerSec, .Access = kRead, GET(GetStreamedBytes)),
        VALUE(u32, AnalyzerAudioLongestSlice, .Access = kRead, GET(GetLongestUpdateMs)),
        VALUE(u32, AnalyzerTotalKeepersMem, .Access = kRead, GET(GetKeepersMem)),
        VALUE(u32, AnalyzerNbFadingSounds, .Access = kRead, GET(GetFadingCount)),
        VALUE(u32, AnalyzerNbAutoDuckedSounds, .Access = kRead, GET(GetUnheardCount)),
        ACTION(AudioEditor_Start),
        ACTION(AudioEditor_Stop),
        ACTION(AudioEditor_NextVariant),
        ACTION(AudioEditor_PrevVariant),
        ACTION(AudioEditor_DeleteVariant),
        FIELD(AudioEditor_EditedIndex),
        VALUE(CPlugFileSnd*, AudioEditor_EditedSnd, .Access = kRead, GET(GetEditedSnd)),
        VALUE(CSystemFid*, AudioEditor_CurVariant, .Access = kRead, GET(GetCurVariant)),
    },
};
MW_CLASS_TABLE(CAudioPortNull) = {.ClassId = 0x10008000};
// clang-format on

CAudioPort::CAudioPort() : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CAudioPort::Update>(*this)))
{
    // With the initial 0, the first update would take the whole clock value for elapsed time.
    m_LastUpdateMs = GetTimeMs();
    m_UpdateCommand->SelectBuffer(kMomentSounds);
    m_UpdateCommand->Start();
}

CAudioPort::~CAudioPort()
{
    // The command is bound to this port, so it has to stop before the members are destroyed.
    m_UpdateCommand->Stop();
    // Other code may still hold the sounds. Without a voice, they stay silent.
    for (const CMwNodRef<CAudioSound>& sound : Sounds) sound->Voice.reset();
}

void CAudioPort::ApplyConfig(const CSystemConfig& config)
{
    IsEnabled = config.AudioEnabled;
    SoundVolume = config.AudioSoundVolume;
    MusicVolume = config.AudioMusicVolume;
    // A value beyond the enumeration counts as the best quality: 7 in the configuration becomes 2,
    // which is High.
    SettingQuality = EQuality(std::min(config.AudioGlobalQuality, u32(EQuality::High)));
    SettingDisableDoppler = config.AudioDisableDoppler;
}

// This voice drives no device. A derived port overrides the method, and may return null to make
// CreateSound fail.
std::unique_ptr<CAudioVoice> CAudioPort::CreateVoice(CAudioSound& sound)
{
    return std::make_unique<CAudioVoice>(sound);
}

CMwNodRef<CAudioBufferKeeper> CAudioPort::CreateKeeper(CPlugFileSnd& file) { return new CAudioBufferKeeper(file); }

// The result has no voice and is not in Sounds yet. CreateSound adds both, while
// SetPlugSoundLoaded uses the bare sound just to find out which files it needs.
CMwNodRef<CAudioSound> CAudioPort::MakeBareSound(CPlugSound& resource)
{
    const auto is = [&](u32 classId) { return resource.IsKindOf(classId); };
    if (is(ClassIdOf<CPlugSoundEngine>) || is(ClassIdOf<CPlugSoundEngine2>))
        return new CAudioSoundEngine(resource, *this);
    if (is(ClassIdOf<CPlugSoundSurface>)) return new CAudioSoundSurface(resource, *this);
    if (is(ClassIdOf<CPlugSoundMulti>)) return new CAudioSoundMulti(resource, *this);
    if (is(ClassIdOf<CPlugSoundMood>)) return new CAudioSoundMood(resource, *this);
    if (is(ClassIdOf<CPlugSoundGauge>)) return new CAudioSoundGauge(resource, *this);
    // Music without additional tracks needs no special class and falls through to the plain
    // CAudioSound.
    if (auto* const music = NodAs<CPlugMusic>(&resource); music && !music->AdditionalTracks.empty())
        return new CAudioMusic(*music, *this);
    return new CAudioSound(resource, *this);
}

CAudioSound* CAudioPort::CreateSound(CPlugSound* resource, EAudioBalanceGroup group, u32 audioGroupId,
                                     bool allowLowQuality)
{
    if (!resource || !CanCreateSounds()) return nullptr;
    const CPlugFileSnd* const file = resource->PlugFile.Get();
    // Music whose file is a fallback is refused too, so that the caller can go on to another
    // piece. Other resources are accepted without a file.
    if (resource->IsKindOf(ClassIdOf<CPlugMusic>) && (!file || file->IsFallback())) return nullptr;
    const CMwNodRef<CAudioSound> sound = MakeBareSound(*resource);
    sound->BalanceGroup = group;
    sound->AudioGroupId = audioGroupId;
    // The caller's permission alone is not enough: at High the full quality is kept, while Low and
    // Normal are treated alike here.
    sound->UseLowQuality = allowLowQuality && SettingQuality != EQuality::High;
    // The voice has to exist before the sound enters Sounds, because other methods use Voice
    // without a check. If there is none, the sound is released on return and the port is
    // unchanged.
    sound->Voice = CreateVoice(*sound);
    if (!sound->Voice) return nullptr;
    // The size before the insertion is the position of the new sound: with three sounds present,
    // it gets index 3.
    sound->IndexInPort = u32(Sounds.size());
    Sounds.push_back(sound);
    if (AutoQueueMusic && group == EAudioBalanceGroup::Music) InsertInPlayList(sound.Get());
    return sound.Get();
}

// Takes the sound out in constant time by moving the last sound into its place, so the order of
// Sounds is not kept. Whoever walks through Sounds while destroying has to allow for that.
void CAudioPort::DestroySound(CAudioSound* sound)
{
    if (!sound) return;
    sound->Stop();
    const u32 index = sound->IndexInPort;
    // A sound that was destroyed before has the index 0xFFFFFFFF and ends here, so a second call
    // merely stops it.
    if (index >= Sounds.size()) return;
    // Sounds may hold the last reference. This one delays the destruction until the return, when
    // the lists are consistent again.
    const CMwNodRef<CAudioSound> last = sound;
    if (MuteAllSoundsExpectThis.Get() == sound) MuteAllSoundsExpectThis = nullptr;
    if (CHmsSoundSource* source = sound->HmsSoundSource.Get()) {
        // The flag is worked out anew: it ends up true if at least one other sound of the source
        // remains after this link is cleared.
        source->IsBusy = false;
        source->ForEachSound([&](CMwNodLink<CAudioSound>& link) {
            if (link.Get() == sound) link = nullptr;
            source->IsBusy |= bool(link);
        });
    }
    // The play list holds plain pointers, so the entry has to go before the sound does.
    RemoveFromPlayList(sound);
    sound->IndexInPort = 0xFFFFFFFF;
    sound->Voice.reset();
    // With five sounds and index 1, the sound at 4 moves to 1 and gets index 1. If the destroyed
    // sound is itself the last, nothing moves, and the check below prevents a write past the end.
    Sounds[index] = Sounds.back();
    Sounds.pop_back();
    if (index < Sounds.size()) Sounds[index]->IndexInPort = index;
}

// Returns an idle one-shot of the same resource if there is one, otherwise a new one, or null if
// the resource was started too recently or plays too often already.
CAudioSound* CAudioPort::GetOneShotIfAllowed(const CPlugSound& resource)
{
    constexpr u32 kUsualLimit = 7, kManyIdle = 8;
    u32 count = 0, playing = 0;
    // A negative interval counts as 0, and then no start is too recent.
    const u32 now = GetTimeMs(), pause = u32(std::max(resource.DuplicatesIntervalMin, 0));
    CAudioSound* idle = nullptr;
    for (const CMwNodRef<CAudioSound>& sound : Sounds) {
        if (!sound->IsOneShot || sound->PlugSound.Get() != &resource) continue;
        ++count;
        // With an interval of 500, a sound started at 1000 blocks further starts until 1499. From
        // 1500 on, the limit on their number decides.
        if (sound->IsPlaying() && now - sound->GetStartTime() < pause) return nullptr;
        if (sound->IsPlaying())
            ++playing;
        else
            idle = sound.Get();
    }
    const u32 limit = resource.MaxDuplicates > 0 ? u32(resource.MaxDuplicates) : kUsualLimit;
    if (playing >= limit) return nullptr;
    if (idle) return idle;
    // No idle one was found, so `count` equals `playing` here. More than eight are reached only if
    // MaxDuplicates is at least 10. The call then clears away idle one-shots of other resources.
    if (count > kManyIdle) DestroyOneShotSounds(false);
    // Auto is provisional, since PlayOneShot sets the real group afterwards. It also keeps a
    // one-shot of the Music group from being added to the play list by CreateSound.
    return CreateSound(const_cast<CPlugSound*>(&resource), EAudioBalanceGroup::Auto);
}

void CAudioPort::PlayOneShot(CPlugSound* resource, u32 variant, EAudioBalanceGroup group, u32 audioGroupId,
                             GmVec3 position, GmVec3 direction)
{
    CAudioSound* const sound = resource ? GetOneShotIfAllowed(*resource) : nullptr;
    if (!sound) return;
    // A reused sound still has the values of its last play, so they are all written again before
    // Play(). IsOneShot is what lets GetOneShotIfAllowed find the sound next time.
    sound->IsOneShot = true;
    sound->BalanceGroup = group;
    sound->AudioGroupId = audioGroupId;
    sound->Position = position;
    sound->Direction = direction;
    if (auto* const multi = NodAs<CAudioSoundMulti>(sound)) multi->Variant = variant;
    sound->Play();
}

void CAudioPort::PlayOneShotVariant(CPlugSound* resource, u32 variant, EAudioBalanceGroup group, u32 audioGroupId)
{
    PlayOneShot(resource, variant, group, audioGroupId, {}, {});
}

void CAudioPort::PlayOneShot2d(CPlugSound* resource, EAudioBalanceGroup group, u32 audioGroupId)
{
    PlayOneShotVariant(resource, CAudioSoundMulti::kAny, group, audioGroupId);
}

void CAudioPort::DestroyOneShotSounds(bool includePlaying, const CPlugSound* onlyThis)
{
    for (size_t i = Sounds.size(); i-- > 0;) { // backwards, because DestroySound() moves the last sound into the gap
        CAudioSound& sound = *Sounds[i];
        if (sound.IsOneShot && (includePlaying || !sound.IsPlaying()) &&
            (!onlyThis || sound.PlugSound.Get() == onlyThis))
            DestroySound(&sound);
    }
}

// Has no effect on a sound that is not playing, so a caller that wants to fade in has to start it
// first.
void CAudioPort::FadeSound(CAudioSound* sound, float from, float to, float seconds, bool stopAtEnd)
{
    constexpr float kNoTime = 0.00001f;
    if (!sound || !sound->IsPlaying()) return;
    if (stopAtEnd) to = 0;
    // Written as a negation so that NaN is caught along with 0 and negative durations, and none of
    // them reaches the division below. A fade-out then stops at once, and other fades leave the
    // level as it is.
    if (!(seconds > kNoTime)) {
        if (stopAtEnd) sound->Stop();
        return;
    }
    // Rate is one divided by the duration, so 4 seconds give 0.25. GetFadingCount regards a sound
    // as fading while its Rate is not 0.
    CAudioSound::SFade& fade = sound->Fade;
    // A sound that is already fading out goes on doing so. Only its level drops to `from`, if it was higher.
    if (fade.StopsAtEnd)
        fade.Level = std::min(fade.Level, from);
    else
        fade = { from, to, 1 / seconds, stopAtEnd };
}

void CAudioPort::FadeIn(CAudioSound* sound, float seconds)
{
    if (!sound) return;
    if (!sound->IsPlaying()) sound->Play();
    FadeSound(sound, 0.001f, 1, seconds, false);
}

// With `release`, the sound may be gone when this returns: if it was silent already, or `seconds`
// is 0, it is destroyed right here. The caller should drop its pointer.
void CAudioPort::FadeOut(CAudioSound* sound, float seconds, bool release)
{
    FadeSound(sound, 1, 0, seconds, true);
    if (!sound || !release) return;
    sound->IsDestroyedAtEnd = true;
    if (!sound->IsPlaying()) DestroySound(sound);
}

void CAudioPort::InsertInPlayList(CAudioSound* sound, u32 position)
{
    // Removing first keeps a sound from being listed twice, and means that `position` counts
    // without it: in A, B, C, inserting A at 1 gives B, A, C. A position past the end, such as
    // kPlayListEnd, appends.
    RemoveFromPlayList(sound);
    if (sound) m_MusicStack.insert(m_MusicStack.begin() + std::min<size_t>(position, m_MusicStack.size()), sound);
}

void CAudioPort::RemoveFromPlayList(CAudioSound* sound) { std::erase(m_MusicStack, sound); }

void CAudioPort::PushBalance(CPlugAudioBalance* balance)
{
    // A change of the stack ends the triggered balances at once, even if `balance` is null and
    // nothing is pushed.
    m_TriggeredBalances.clear();
    if (balance) m_BalanceStack.emplace_back(balance);
}

void CAudioPort::RemoveBalance(CPlugAudioBalance* balance)
{
    m_TriggeredBalances.clear();
    const auto found = std::find(m_BalanceStack.rbegin(), m_BalanceStack.rend(), CMwNodRef<CPlugAudioBalance>(balance));
    // The base of a reverse iterator points one element further on, hence the step by std::next.
    // In menu, race, menu, this erases the entry at 2 and leaves the first one.
    if (found != m_BalanceStack.rend()) m_BalanceStack.erase(std::next(found).base());
}

// Keeps one entry for each balance. Triggering it again while it runs does not restart its attack,
// but only puts off its release.
void CAudioPort::TriggerBalance(CPlugAudioBalance* balance)
{
    if (!balance) return;
    const u32 now = GetTimeMs();
    const auto known =
        std::ranges::find(m_TriggeredBalances, CMwNodRef<CPlugAudioBalance>(balance), &STriggeredBalance::Balance);
    STriggeredBalance& entry =
        known == m_TriggeredBalances.end() ? m_TriggeredBalances.emplace_back(balance, now, now) : *known;
    if (entry.IsOver(now)) entry.StartMs = entry.ReleaseStartMs = now;
    // An attack of 0.5 and a sustain of 2 seconds put the release 2500 ms from now. The upper
    // bound keeps the product at 1e9 ms, which fits into a u32.
    const u32 releaseStart =
        now + u32(ClampReal(balance->AttackDuration + balance->SustainDuration, 0, kLongestBalance) * 1000);
    // If the durations were shortened in the meantime, the release still does not come earlier
    // than planned.
    entry.ReleaseStartMs = std::max(entry.ReleaseStartMs, releaseStart);
}

void CAudioPort::AddHmsListener(CHmsListener* listener)
{
    const auto is = [&](const CMwNodLink<CHmsListener>& known) { return known.Get() == listener; };
    // A second entry would activate the listener twice, although RemoveHmsListener deactivates it
    // once.
    if (!listener || std::ranges::any_of(HmsListeners, is)) return;
    HmsListeners.emplace_back(listener);
    listener->Activate();
}

void CAudioPort::RemoveHmsListener(CHmsListener* listener)
{
    if (!listener) return;
    if (std::erase_if(HmsListeners, [&](const CMwNodLink<CHmsListener>& known) { return known.Get() == listener; }))
        listener->Deactivate();
}

// Sounds that play the same file share one keeper, which is made at the first request.
CMwNodRef<CAudioBufferKeeper> CAudioPort::GetKeeper(CPlugFileSnd& file)
{
    for (const CMwNodRef<CAudioBufferKeeper>& keeper : BufferKeepers)
        if (keeper->PlugFileSnd.Get() == &file) return keeper;
    return BufferKeepers.emplace_back(CreateKeeper(file));
}

// Each call with `load` adds an entry, and each call without it removes one, so the calls have to
// be paired. Unloading what was not loaded does nothing.
void CAudioPort::SetPlugSoundLoaded(bool load, CPlugSound* resource)
{
    if (!resource) return;
    if (!load) {
        const auto found = std::ranges::find(m_Loaded, resource, [](const auto& entry) { return entry.first.Get(); });
        if (found != m_Loaded.end()) m_Loaded.erase(found);
        return;
    }
    std::vector<CMwNodRef<CAudioBufferKeeper>> keepers;
    const auto* const multi = NodAs<CPlugSoundMulti>(resource); // any of its files may be the next that is played
    const CMwNodRef<CAudioSound> sound = MakeBareSound(*resource);
    for (CPlugFileSnd* file : multi ? multi->GetFiles() : CAudioVoice(*sound).CollectFileSnds()) {
        keepers.push_back(GetKeeper(*file));
        keepers.back()->Prepare();
    }
    // These references raise the count of the keepers above 1, which protects them from
    // DropUnusedKeepers.
    m_Loaded.emplace_back(resource, std::move(keepers));
}

void CAudioPort::DropUnusedKeepers()
{
    // A count of 1 means that BufferKeepers itself holds the last reference.
    std::erase_if(BufferKeepers,
                  [](const CMwNodRef<CAudioBufferKeeper>& keeper) { return keeper->GetRefCount() == 1; });
}

std::vector<CPlugSound*> CAudioPort::CollectPlugSounds() const
{
    std::vector<CPlugSound*> resources;
    for (const CMwNodRef<CAudioSound>& sound : Sounds)
        if (CPlugSound* resource = sound->PlugSound.Get();
            resource->Fid && std::ranges::find(resources, resource) == resources.end())
            resources.push_back(resource);
    return resources;
}

// Lists the files that the voices use first, then the main files of the resources, which a voice
// may not be using now. Generated files without a Fid are left out, and none appears twice.
std::vector<CPlugFileSnd*> CAudioPort::CollectSoundFiles() const
{
    std::vector<CPlugFileSnd*> files;
    const auto add = [&](CPlugFileSnd* file) {
        if (file && file->Fid && std::ranges::find(files, file) == files.end()) files.push_back(file);
    };
    for (const CMwNodRef<CAudioSound>& sound : Sounds)
        for (CPlugFileSnd* file : sound->Voice->CollectFileSnds()) add(file);
    for (const CMwNodRef<CAudioSound>& sound : Sounds) add(sound->PlugSound->PlugFile.Get());
    return files;
}

u32 CAudioPort::GetTimeMs() const
{
    return m_FixedTimeMs != kNoFixedTime ? m_FixedTimeMs : MwGetTime(EMwClock::Computer);
}

void CAudioPort::SetFixedTime(u32 ms)
{
    // The remaining time has to be taken from the old clock, before it changes. If a capture ends
    // at 5000 and it is 2000, 3000 ms are left, so after a switch to 0 it ends at 3000.
    const u32 captureLeftMs = m_CaptureEndMs - GetTimeMs();
    m_FixedTimeMs = ms;
    m_LastUpdateMs = GetTimeMs(); // otherwise the sounds would jump from the old time to the new one
    m_CaptureEndMs = m_LastUpdateMs + captureLeftMs;
    // Rendering in steps goes on after a return to the clock if a capture still runs.
    SetRendersInSteps(IsCapturing || ms != kNoFixedTime);
}

void CAudioPort::AdvanceFixedTime(u32 ms)
{
    if (ms == 0) return;
    // The first step starts from 0, so that a first call with 40 updates the sounds by 40 ms.
    if (m_FixedTimeMs == kNoFixedTime) SetFixedTime(0);
    m_FixedTimeMs += ms;
    Update();
}

void CAudioPort::StartCapture(std::u16string_view fileName, u32 durationMs)
{
    if (IsCapturing) return;
    IsCapturing = 1;
    m_CaptureEndMs = GetTimeMs() + durationMs;
    m_CaptureFileName = fileName;
    m_Captured.clear();
    SetRendersInSteps(true);
}

void CAudioPort::StopCapture()
{
    // Clears the flag and returns if no capture was running, so repeated calls are harmless.
    if (!std::exchange(IsCapturing, 0)) return;
    SetRendersInSteps(m_FixedTimeMs != kNoFixedTime);
    // Null if all samples were taken already. Then neither an entry in CapturedFileSnds nor a file
    // is made.
    const CMwNodRef<CPlugFileSnd> sound = TakeCapturedSoFar();
    if (!sound) return;
    CapturedFileSnds.push_back(sound);
    if (!m_CaptureFileName.empty() && !sound->SaveAsWav(m_CaptureFileName))
        Log("[Audio] Failed to save " + ToUtf8(m_CaptureFileName));
}

CMwNodRef<CPlugFileSnd> CAudioPort::TakeCapturedSoFar()
{
    const CMwNodRef<CPlugFileSndGen> sound = new CPlugFileSndGen;
    // The two channels alternate, so 88200 values are 44100 pairs, or one second. If the
    // allocation fails, the samples stay for the next call.
    if (m_Captured.empty() || !sound->AllocPcm(m_Captured.size() / 2, 2, true, kSamplesPerSec)) return nullptr;
    std::memcpy(sound->Samples.data(), m_Captured.data(), sound->Samples.size());
    m_Captured.clear();
    return sound.Get();
}

void CAudioPort::EdRefreshAllSounds()
{
    for (const CMwNodRef<CAudioSound>& sound : Sounds) sound->Voice->RefreshStaticProperties();
}

// A value of 0.5 is shown as -6.0 dB.
CFastString CAudioPort::GetEstimatedVolume() const { return Format("%.1f dB", LinearToDecibels(CurSoundVolumeRms)); }

u32 CAudioPort::GetKeepersMem() const
{
    u32 size = 0;
    for (const CMwNodRef<CAudioBufferKeeper>& keeper : BufferKeepers) size += keeper->GetAllocSize();
    return size;
}

u32 CAudioPort::GetFadingCount() const
{
    return u32(std::ranges::count_if(Sounds, [](const auto& sound) { return sound->Fade.Rate != 0; }));
}
