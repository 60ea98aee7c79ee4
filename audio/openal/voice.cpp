#include "audio/openal/voice.h"

#include "audio/sound_engine.h"

#include <algorithm>
#include <cmath>

u32 COalVoice::MakeSource()
{
    u32 source = 0;
    m_Oal.alGetError();
    m_Oal.alGenSources(1, &source);
    if (m_Oal.alGetError() == AL_NO_ERROR) return source;
    m_Port.DeleteEndedSources();
    m_Oal.alGenSources(1, &source);
    return m_Oal.alGetError() == AL_NO_ERROR ? source : 0;
}

void COalVoice::ReleaseSources()
{
    for (const SSource& source : m_Sources) m_Port.EndSource(source.Id, source.Keeper);
    m_Sources.clear();
}

void COalVoice::Stop()
{
    ReleaseSources();
    CAudioVoice::Stop();
}

void COalVoice::SetPlayCursor(float seconds)
{
    CAudioVoice::SetPlayCursor(seconds);
    ReleaseSources(); // the next SetMix makes new sources, which start at `seconds`
}

// Rounds the gains to hundredths, which nobody hears. So most sources keep their filters from one frame to the next.
static SAudioFilter Round(const SAudioFilter& filter)
{
    return { std::round(filter.Gain * 100) / 100, std::round(filter.HighGain * 100) / 100 };
}

void COalVoice::ApplyMix(SSource& source, const SAudioVoiceMix& mix, float gain, float pitch)
{
    m_Oal.alSourcef(source.Id, AL_GAIN, std::max(mix.Gain * gain, 0.f));
    m_Oal.alSourcef(source.Id, AL_PITCH, std::max(mix.Pitch * pitch, 0.001f));
    m_Oal.alSource3f(source.Id, AL_POSITION, mix.Position.x, mix.Position.y, mix.Position.z);
    m_Oal.alSource3f(source.Id, AL_VELOCITY, mix.Velocity.x, mix.Velocity.y, mix.Velocity.z);
    const COalRoom* const room = m_Port.GetRoom();
    const SAudioFilter direct = Round(mix.Direct), reverb = Round(mix.Reverb);
    if (room && std::exchange(source.Direct, direct) != direct) room->SetDirectFilter(source.Id, direct);
    if (room && std::exchange(source.Reverb, reverb) != reverb) room->SetReverbFilter(source.Id, reverb);
}

void COalVoice::PrepareSource(SSource& source, CPlugFileSnd& file)
{
    m_Port.EndSource(source.Id, source.Keeper);
    source = { MakeSource(), m_Port.GetKeeper(file) };
    const u32 buffer = static_cast<COalAudioBufferKeeper&>(*source.Keeper).GetOrCreateBuffer();
    if (!source.Id || !buffer) return;
    m_Oal.alSourcei(source.Id, AL_BUFFER, s32(buffer));
    m_Oal.alSourcei(source.Id, AL_LOOPING, m_Sound.IsEndless());
    m_Oal.alSourcef(source.Id, AL_SEC_OFFSET, std::fmod(m_Cursor, std::max(file.GetDuration(), 0.001f)));
}

void COalVoice::SetMix(const SAudioVoiceMix& mix)
{
    CAudioVoice::SetMix(mix);
    if (!mix.IsHeard || !IsActuallyPlaying()) return ReleaseSources();
    const std::vector<SAudioTrack> tracks = GetTracks();
    m_Sources.resize(std::max(m_Sources.size(), tracks.size()));
    for (size_t i = 0; i < m_Sources.size(); ++i) {
        SSource& source = m_Sources[i];
        CPlugFileSnd* const file = i < tracks.size() ? tracks[i].File : nullptr;
        if (!file) { // this track has nothing to play now
            m_Port.EndSource(source.Id, source.Keeper);
            source = {};
            continue;
        }
        // Tries again for a track that got no source before, because one may be free by now.
        const bool isNew = !source.Id || source.Keeper->PlugFileSnd.Get() != file;
        if (isNew) PrepareSource(source, *file);
        if (!source.Id) continue;
        ApplyMix(source, mix, tracks[i].Gain, tracks[i].Pitch);
        if (isNew) m_Oal.alSourcePlay(source.Id);
    }
}

// Asks the device whether it still plays, because it plays the samples a little after it was given them.
bool COalVoice::HasEnded() const
{
    bool isOnDevice = false;
    for (const SSource& source : m_Sources) {
        if (!source.Id) continue;
        isOnDevice = true;
        int state = 0;
        m_Oal.alGetSourcei(source.Id, AL_SOURCE_STATE, &state);
        if (state == AL_PLAYING) return false;
    }
    return isOnDevice || CAudioVoice::HasEnded();
}

void COalEngineVoice::RefreshStaticProperties()
{
    ReleaseSources();
    static_cast<CAudioSoundEngine&>(m_Sound).ForgetLoops();
}

void COalEngineVoice::ReleaseSources()
{
    if (m_Source.Id) m_Port.EndSource(m_Source.Id, nullptr, m_Buffers);
    m_Source = {};
}

void COalEngineVoice::SetMix(const SAudioVoiceMix& mix)
{
    CAudioVoice::SetMix(mix);
    if (!mix.IsHeard || !IsActuallyPlaying()) return ReleaseSources();
    u32 ready[kBlocks];
    int count = 0;
    if (!m_Source.Id) {
        if (!(m_Source.Id = MakeSource())) return;
        m_Oal.alGenBuffers(kBlocks, m_Buffers);
        std::ranges::copy(m_Buffers, ready);
        count = kBlocks;
    } else {
        m_Oal.alGetSourcei(m_Source.Id, AL_BUFFERS_PROCESSED, &count);
        count = std::min(count, s32(kBlocks));
        if (count > 0) m_Oal.alSourceUnqueueBuffers(m_Source.Id, count, ready);
    }
    ApplyMix(m_Source, mix, 1, 1);
    CAudioSoundEngine& engine = static_cast<CAudioSoundEngine&>(m_Sound);
    for (int i = 0; i < count; ++i) {
        s16 samples[kBlockSize];
        engine.Render(samples);
        m_Oal.alBufferData(ready[i], AL_FORMAT_MONO16, samples, sizeof samples, CAudioSoundEngine::kSamplesPerSec);
        m_Oal.alSourceQueueBuffers(m_Source.Id, 1, &ready[i]);
    }
    int state = 0;
    m_Oal.alGetSourcei(m_Source.Id, AL_SOURCE_STATE, &state);
    // Starts a new source. Also restarts a source that has stopped because a frame took so long that all samples in its
    // buffers were played.
    if (state != AL_PLAYING) m_Oal.alSourcePlay(m_Source.Id);
}
