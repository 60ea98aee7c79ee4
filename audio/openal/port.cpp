/*
 * Plays the sounds of the program through OpenAL. OpenDevice sets up the device, its context, the
 * extensions and the room for reverb, and CloseDevice takes them down in the reverse order.
 * UpdateDevice replaces a device that is lost, while SetRendersInSteps switches to a loopback
 * device, whose output RenderStep collects in memory. Sounds and keepers outlive these changes and
 * only lose their sources and buffers. Sources that end are first silenced and deleted a little
 * later.
 */
#include "audio/openal/port.h"

#include "audio/openal/voice.h"
#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/format.h"
#include "platform/audio_devices.h"
#include "plug/sound/audio_environment.h"
#include "system/config/config.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(COalAudioPort) = {
    .ClassId = 0x10020000,
    .Members = {
        FIELD(OpenALDllPath, .Access = kRead),
        FIELD(DeviceName),
        FIELD(SettingUseEFX),
        FIELD(SettingUseHRTF),
        ACTION(EnumerateDevicesNames_WriteToLog),
        ACTION(EnumerateDevices),
        ACTION(EnumerateDevices_WriteToLog),
        NODE(OalDevices, COalDevice, .Access = kRead),
        VALUE(bool, EFXEnabled, .Access = kRead, GET(IsEfxEnabled)),
        FIELD(Manager_MonoSources, .Access = kRead),
        FIELD(Manager_StereoSources, .Access = kRead),
        VALUE(u32, Manager_AvailableSources, .Access = kRead, GET(GetAvailableSources)),
        NODE(CurrentEnvironment, CPlugAudioEnvironment, .Access = kRead),
        VALUE(CFastString, AnalyzerNbSoundsStr, .Access = kRead, GET(GetSoundCountsText)),
    },
};
MW_CLASS_TABLE(COalAudioBufferKeeper) = {
    .ClassId = 0x10021000,
    .Members = {VALUE(u32, NbUses, .Access = kRead, GET(GetNbUses))},
};
// clang-format on

CMwNodRef<CAudioPort> MakeAudioPort(const CSystemConfig& config)
{
    // The configuration comes before Init, because opening the device depends on its name and
    // settings. If there is no library or no device, the port is dropped and a silent one takes
    // its place.
    const CMwNodRef<COalAudioPort> port = new COalAudioPort;
    port->ApplyConfig(config);
    if (port->Init()) return port.Get();
    const CMwNodRef<CAudioPort> silent = new CAudioPortNull;
    silent->ApplyConfig(config);
    return silent;
}

COalAudioPort::~COalAudioPort() { CloseDevice(); }

void COalAudioPort::ApplyConfig(const CSystemConfig& config)
{
    CAudioPort::ApplyConfig(config);
    // The configuration calls the default device "|Device|Default".
    DeviceName = config.AudioDevice_Oal.starts_with('|') ? "" : config.AudioDevice_Oal;
    SettingUseEFX = config.AudioUseEFX;
    SettingUseHRTF = config.AudioUseHRTF;
}

// Fails without the library or without a device that can be opened.
bool COalAudioPort::Init()
{
    m_Oal = GetOal();
    return m_Oal && OpenDevice(false);
}

// Closes the present device first, even if the new one then cannot be opened. On failure no device
// is left open, and the caller decides whether to try another.
bool COalAudioPort::OpenDevice(bool isLoopback)
{
    CloseDevice();
    m_IsLoopback = isLoopback;
    // CloseDevice leaves m_Extensions as they are, and this line relies on it: the function was
    // found by the device that was open before. A loopback device can therefore not be the first
    // one.
    if (isLoopback)
        m_Device = m_Extensions.LoopbackOpenDevice(nullptr);
    else {
        if (!DeviceName.empty()) m_Device = m_Oal->alcOpenDevice(DeviceName.c_str());
        // Falls back to the default device if none is named or the named one does not open.
        if (!m_Device) m_Device = m_Oal->alcOpenDevice(nullptr);
    }
    if (!m_Device) {
        LogAlcErrorIfAny(*m_Oal, nullptr, "alcOpenDevice");
        return false;
    }

    // A list of pairs of key and value that ends with a single 0. A loopback device also has to be
    // told its format: 16-bit stereo, which RenderStep counts on.
    std::vector<int> attributes = { ALC_FREQUENCY, kSamplesPerSec };
    if (isLoopback)
        attributes.insert(attributes.end(),
                          { ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT });
    if (const int hrtfKey = GetHrtfAttributeKey(*m_Oal, m_Device))
        attributes.insert(attributes.end(), { hrtfKey, SettingUseHRTF });
    attributes.push_back(0);
    m_Context = m_Oal->alcCreateContext(m_Device, attributes.data());
    if (!m_Context || !m_Oal->alcMakeContextCurrent(m_Context)) {
        LogAlcErrorIfAny(*m_Oal, m_Device, "alcCreateContext");
        CloseDevice();
        return false;
    }
    // Has to wait until the context is current, and so do the calls below that begin with "al".
    m_Extensions = ProbeOalExtensions(*m_Oal, m_Device);
    const auto ask = [&](int what) {
        int answer = 0;
        m_Oal->alcGetIntegerv(m_Device, what, 1, &answer);
        return u32(answer);
    };
    Manager_MonoSources = ask(ALC_MONO_SOURCES);
    Manager_StereoSources = ask(ALC_STEREO_SOURCES);

    // The listener always looks along z, because voices pass positions relative to the listener. OpenAL must not weaken
    // sounds by their distance, because the gains already depend on it.
    const float forwardAndUp[] = { 0, 0, 1, 0, 1, 0 };
    m_Oal->alListenerfv(AL_ORIENTATION, forwardAndUp);
    m_Oal->alDistanceModel(AL_NONE);
    // Without a room, SetReverb does nothing. The new room has no reverb set yet, so no
    // environment counts as current.
    if (SettingUseEFX && m_Extensions.HasEfx) m_Room = std::make_unique<COalRoom>(*m_Oal);
    CurrentEnvironment = nullptr;
    return true;
}

// Releases all that belongs to the device. Sounds and BufferKeepers get new sources and buffers from the next device.
void COalAudioPort::CloseDevice()
{
    if (!m_Device) return;
    // OpenAL does not delete a buffer that a source still uses. So the sources go first, including
    // those that wait for their end, and the buffers of the keepers follow.
    for (const CMwNodRef<CAudioSound>& sound : Sounds) static_cast<COalVoice&>(*sound->Voice).ReleaseSources();
    DeleteEndedSources();
    for (const CMwNodRef<CAudioBufferKeeper>& keeper : BufferKeepers)
        static_cast<COalAudioBufferKeeper&>(*keeper).DeleteBuffer();
    m_Room.reset();
    // The deletions above needed the current context. It must be given up before it is destroyed,
    // and destroyed before its device is closed.
    m_Oal->alcMakeContextCurrent(nullptr);
    if (m_Context) m_Oal->alcDestroyContext(m_Context);
    m_Oal->alcCloseDevice(m_Device);
    m_Context = nullptr;
    m_Device = nullptr;
    Manager_MonoSources = 0; // until the next device opens, sounds go on unheard
}

// Silences the source at once and leaves its deletion to DeleteEndedSources. Until then the entry
// carries the keeper and the buffers that belong to the source. The source 0 means that there is
// none.
void COalAudioPort::EndSource(u32 source, const CMwNodRef<CAudioBufferKeeper>& keeper, std::span<const u32> buffers)
{
    if (!source) return;
    m_Oal->alSourcef(source, AL_GAIN, 0);
    m_EndedSources.push_back({ source, GetTimeMs(), keeper, { buffers.begin(), buffers.end() } });
}

// Deletes the sources that ended at least minMs ago; with 0, these are all of them. A source goes
// before its own buffers, because they cannot be deleted while it uses them.
void COalAudioPort::DeleteEndedSources(u32 minMs)
{
    std::erase_if(m_EndedSources, [&](const SEndedSource& source) {
        if (GetTimeMs() - source.EndMs < minMs) return false;
        m_Oal->alDeleteSources(1, &source.Id);
        m_Oal->alDeleteBuffers(s32(source.Buffers.size()), source.Buffers.data());
        return true;
    });
}

// OpenAL ends all sounds of a device that is gone, for example because the player has pulled out a headset. So they go
// on at another one.
void COalAudioPort::UpdateDevice()
{
    constexpr u32 kFade = 50; // in ms: how long a device needs at most until a source is silent
    DeleteEndedSources(kFade);
    constexpr u32 kPause = 5000; // in ms: how long it waits before it tries again if no device can be opened
    const u32 now = MwGetTime(EMwClock::Computer);
    // Begins as true for an open device, so that a device that does not answer the question counts
    // as connected.
    int isConnected = m_Device != nullptr;
    if (m_Device) m_Oal->alcGetIntegerv(m_Device, ALC_CONNECTED, 1, &isConnected);
    // A lost device is replaced at once. If that fails, m_Device is null and the pause applies:
    // after a failure at 10000 ms the next attempt comes at 15000 ms. The unsigned difference
    // stays right when the clock wraps around.
    if (!m_Oal || isConnected || (!m_Device && now - m_LastOpeningTime < kPause)) return;
    m_LastOpeningTime = now;
    OpenDevice(false);
}

std::unique_ptr<CAudioVoice> COalAudioPort::CreateVoice(CAudioSound& sound)
{
    if (sound.IsKindOf(ClassIdOf<CAudioSoundEngine>)) return std::make_unique<COalEngineVoice>(sound, *this);
    return std::make_unique<COalVoice>(sound, *this);
}

CMwNodRef<CAudioBufferKeeper> COalAudioPort::CreateKeeper(CPlugFileSnd& file)
{
    return new COalAudioBufferKeeper(file, *m_Oal);
}

void COalAudioPort::SetRendersInSteps(bool inSteps)
{
    // Does nothing if there is no device, if the mode is already the wanted one, or if the present
    // device offers no loopback.
    if (!m_Device || inSteps == m_IsLoopback || (inSteps && !m_Extensions.HasLoopback())) return;
    m_RenderRest = 0;
    // By now the old device is closed, so a failed loopback device is replaced by an ordinary one.
    if (!OpenDevice(inSteps) && inSteps) OpenDevice(false);
}

void COalAudioPort::SetReverb(const CPlugAudioEnvironment& environment)
{
    if (m_Room) m_Room->SetReverb(environment);
}

void COalAudioPort::RenderStep(u32 ms)
{
    if (!m_IsLoopback || !m_Device) return;
    // Carries the part of a sample that does not fit into this step, in 1/1000 samples. At 44100
    // samples per second, for example, 1 ms gives 44 samples and leaves 100, so ten such steps
    // give exactly 441.
    m_RenderRest += ms * kSamplesPerSec;
    const u32 count = m_RenderRest / 1000;
    m_RenderRest %= 1000;
    const size_t end = m_Captured.size();
    // Makes room for two values for each sample, left and right.
    m_Captured.resize(end + size_t(count) * 2);
    m_Extensions.RenderSamples(m_Device, m_Captured.data() + end, s32(count));
    // The samples are rendered even if nobody captures them, so that the sounds move on in time.
    // Then they are dropped again.
    if (!IsCapturing) m_Captured.resize(end);
}

void COalAudioPort::EnumerateDevices()
{
    if (m_Oal) AddMissingOalDevices(*m_Oal, OalDevices);
}

void COalAudioPort::EnumerateDevicesNames_WriteToLog()
{
    for (const std::string& name : ListAudioDevices(true, true)) Log("[Audio] " + name);
}

void COalAudioPort::EnumerateDevices_WriteToLog()
{
    // Uses the records that exist already. EnumerateDevices has to be called to add devices that
    // appeared later.
    if (OalDevices.empty()) EnumerateDevices();
    for (const CMwNodRef<COalDevice>& device : OalDevices)
        Log(Format("[Audio] %s (%s): %u mono and %u stereo sources, %u Hz%s", device->DeviceSpecifier.c_str(),
                   device->OtherNames.c_str(), device->NbMonoSources, device->NbStereoSources, device->MixFrequency,
                   device->CanCapture ? ", captures" : ""));
}

u32 COalAudioPort::GetAvailableSources() const
{
    const size_t playing = size_t(std::ranges::count_if(Sounds, [](const auto& s) { return s->IsActuallyPlaying(); }));
    // More sounds can be playing than there are sources. The limit keeps the difference from
    // wrapping around: 40 sounds at 32 sources leave 0.
    return Manager_MonoSources - u32(std::min<size_t>(playing, Manager_MonoSources));
}

CFastString COalAudioPort::GetSoundCountsText() const
{
    // The first number is the count of sources in use, so it stays at 32 in that case. The second
    // one counts all sounds.
    return Format("%u / %u", Manager_MonoSources - GetAvailableSources(), u32(Sounds.size()));
}

// Loads the file into an OpenAL buffer at the first call and returns the same buffer from then on.
// A file without samples or without a stream gives 0, and the next call tries again.
u32 COalAudioBufferKeeper::GetOrCreateBuffer()
{
    if (m_Buffer) return m_Buffer;
    const CPlugFileSnd& file = *PlugFileSnd;
    const std::unique_ptr<CPlugSndStream> stream = file.GetSampleCount() ? PlugFileSnd->OpenStream() : nullptr;
    if (!stream) return 0;
    const bool is16Bit = file.BitsPerSample == 16, isStereo = file.Channels == 2;
    // Clears older errors, so that the check at the end reports only those of this upload.
    m_Oal.alGetError();
    m_Oal.alGenBuffers(1, &m_Buffer);
    if (file.Channels > 2) { // with more than two channels, only the first one is played
        const std::vector<s16>& samples = GetMonoLoop();
        AllocSize = u32(samples.size() * sizeof(s16));
        m_Oal.alBufferData(m_Buffer, AL_FORMAT_MONO16, samples.data(), s32(AllocSize), s32(file.SamplesPerSec));
        return m_Buffer;
    }
    std::vector<u8> samples(size_t(file.GetSampleCount()) * file.BlockAlign);
    stream->Read(0, samples);
    AllocSize = u32(samples.size());
    // Sizes other than 16 bits are passed as 8-bit samples.
    const int format = isStereo  ? is16Bit ? AL_FORMAT_STEREO16 : AL_FORMAT_STEREO8
                       : is16Bit ? AL_FORMAT_MONO16
                                 : AL_FORMAT_MONO8;
    m_Oal.alBufferData(m_Buffer, format, samples.data(), s32(samples.size()), s32(file.SamplesPerSec));
    LogAlErrorIfAny(m_Oal, "alBufferData");
    return m_Buffer;
}

// No source may use the buffer any more. The 0 makes the next GetOrCreateBuffer load the file
// again, for example for a new device.
void COalAudioBufferKeeper::DeleteBuffer()
{
    if (m_Buffer) m_Oal.alDeleteBuffers(1, &m_Buffer);
    m_Buffer = 0;
}
